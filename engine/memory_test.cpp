// What happens to hosts whose memory runs out, and what threads keep of it.
#include <malloc.h>

#include <cstdlib>
#include <new>

#include "engine/testhost.h"
#include "fingerprints/testoffice.h"

namespace {

thread_local int64_t allocationsLeft = INT64_MAX;  // the one behind them fails

}  // namespace

// Inlined they look mismatched to the compiler.
[[gnu::noinline]] void* operator new(size_t n, const std::nothrow_t&) noexcept {
  return allocationsLeft-- ? std::malloc(n ? n : 1) : nullptr;
}
[[gnu::noinline]] void* operator new(size_t n) {
  void* const memory = operator new(n, std::nothrow);
  if (!memory) throw std::bad_alloc();
  return memory;
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
  std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept {
  std::free(memory);
}

namespace {

// Scans a message with less and less memory missing. Whatever the host has, the verdict is right or none.
void runOutWith(const std::string& mail, int64_t step) {
  TestHost host;
  host.context = QxCreateSpeedupContext();
  host.message = QxCreateMessageContext();
  const int verdict = host.scan(mail);
  const int32_t score = host.record.score;
  const std::string cause = host.cause;

  int failures = 0;
  for (int64_t n = 0;; n += step) {
    allocationsLeft = n;
    const int status = host.scan(mail);
    if (std::exchange(allocationsLeft, INT64_MAX) >= 0) break;  // it was enough
    failures += status == QX_ERROR;
    EXPECT_TRUE(status == QX_ERROR || host.cause == cause) << n << ": " << host.cause;
    EXPECT_EQ(host.scan(mail), verdict) << n;
    EXPECT_EQ(host.record.score, score) << n;
  }
  EXPECT_GT(failures, 10);
  QxReleaseMessageContext(host.message);
  QxReleaseSpeedupContext(host.context);
}

// A context with less than all of it would judge wrongly until it is released.
TEST(Memory, RunsOutBeforeThereIsAContext) {
  bool enough = false;
  for (int64_t n = 1; !enough; n += 500) {
    allocationsLeft = n;
    RO_CONTEXT* const context = QxCreateSpeedupContext();
    enough = std::exchange(allocationsLeft, INT64_MAX) >= 0;
    char status[256] = "";
    QxContextStatus(context, status, sizeof status);
    EXPECT_EQ(std::string_view(status).find("warning"), std::string_view::npos) << n << ": " << status;
    EXPECT_TRUE(context || !enough);
    QxReleaseSpeedupContext(context);
  }
}

TEST(Memory, RunsOutWithoutAWrongVerdict) {
  runOutWith(
      "From: \"Ann\" <ann@a.example>\r\nSubject: =?utf-8?q?Cheap_Viagra?=\r\nContent-Type: text/html\r\n\r\n"
      "<p style=\"color:red\">Viagra and <b>Cialis</b> without prescription: "
      "<a href=\"http://h.example/?id=YW5uQGEuZXhhbXBsZQ==\">order now</a>",
      5);
}

TEST(Memory, RunsOutInDocuments) {
  const std::string project = testProject("Sub AutoOpen()\nShell \"powershell\"");
  const std::string document =
      testZip({{"[Content_Types].xml", "x"}, {"word/document.xml", "x"}, {"word/vbaProject.bin", project}})
          .bytes;
  runOutWith("From: Ann <ann@a.example>\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n" +
                 testAttachment("a.doc", project) +
                 testAttachment("a.zip", testZip({{"a.docm", document}}).bytes) +
                 testAttachment("a.pdf", "%PDF-1.4 1 0 obj<</URI(http://h.example/)/JS(a)%\n>>endobj"),
             31);
}

size_t allocatedBytes() {
  const struct mallinfo2 info = mallinfo2();
  return info.uordblks + info.hblkhd;
}

// Each of these makes other buffers large.
TEST(Memory, BuffersDontKeepWhatHostileMailNeeded) {
  TestHost host;
  host.context = QxCreateSpeedupContext();
  host.message = QxCreateMessageContext();
  const std::string from = "From: Ann <ann@a.example>\r\n", page = "Content-Type: text/html\r\n\r\n";
  const std::string usual = from + page + "<a href=http://a.example/>Hello</a>";
  host.scan(usual);
  const std::string cause = host.cause;
  const size_t before = allocatedBytes();

  const struct {
    std::string start, piece;  // with a number behind it
  } cases[] = {
      {page, "<a href=http://a.example/"},
      {page, "<img alt=a src=http://a.example/"},
      {page, "<p class=a"},
      {"\r\n", " Hello"},
      {"Subject: ", "a "},
      {"Content-Type: multipart/alternative; boundary=b\r\n\r\n--b\r\n\r\nHello\r\n--b\r\n" + page, "><b>a"},
  };
  for (const auto& c : cases) {
    {
      std::string mail = from + c.start;
      for (int i = 0; mail.size() < 1 << 20; ++i) mail += c.piece + std::to_string(i) + '>';
      for (int i = 0; i < 2; ++i) host.scan(mail);
    }
    host.scan(usual);
    EXPECT_EQ(host.cause, cause) << c.piece;
    EXPECT_LT(allocatedBytes(), before + (1 << 20)) << c.piece;
  }
  // Usual mail makes them keep what ostrel.h says, even when its largest letters come together.
  for (const auto& c : cases) {
    std::string mail = from + c.start;
    for (int i = 0; mail.size() < 100000; ++i) mail += c.piece + std::to_string(i) + "> Hello, Ann. ";
    host.scan(mail);
    EXPECT_LT(allocatedBytes(), before + mail.capacity() + (5 << 20)) << c.piece;
  }
  QxReleaseMessageContext(host.message);
  QxReleaseSpeedupContext(host.context);
}

}  // namespace
