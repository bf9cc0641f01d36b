/*
 * Builds multipart messages with a chosen Message-ID, Content-IDs and boundary, runs checkPartsCid
 * over them and compares the single cause it may give. oleId makes ids with a given time and
 * address, and causesOfIds wraps them into a message. Times are set relative to kSent, some
 * milliseconds, seconds or hours apart, so that a rule is met or just missed.
 */
#include "checks/testcheck.h"
#include "shapes/teststamp.h"

namespace {

constexpr int64_t kSent = 1'704'103'200;  // Mon, 1 Jan 2024 10:00:00 +0000
// In the 100-nanosecond ticks of a file time.
constexpr uint64_t kMillisecond = 10'000;

// An id of Outlook's form; the address is written backwards.
std::string oleId(int64_t seconds, uint64_t milliseconds, const char* address = "08080808",
                  const char* host = "host") {
  return "0001" + stampText(seconds, "$", milliseconds * kMillisecond) + "$" + address + "@" + host;
}

std::string causesOfIds(const std::string& messageId, std::initializer_list<std::string> contentIds,
                        const std::string& fields = "", std::string boundary = "b") {
  // The zone +0200 matters: the check of the hour subtracts it.
  std::string text = "Date: Mon, 1 Jan 2024 10:00:00 +0200\r\nMessage-ID: <" + messageId + ">\r\n" + fields +
                     "Content-Type: multipart/related; boundary=\"" + boundary + "\"\r\n\r\n";
  for (const std::string& id : contentIds)
    text += "--" + boundary + "\r\nContent-Type: image/png\r\nContent-ID: <" + id + ">\r\n\r\nx\r\n";
  return causesOf(checkPartsCid, text + "--" + boundary + "--\r\n");
}

TEST(ContentIds, FitTheMessageId) {
  const std::string id = oleId(kSent, 500);
  const struct {
    std::initializer_list<std::string> contentIds;
    const char* causes;
  } cases[] = {
      {{}, ""},
      {{"image1"}, ""},
      {{oleId(kSent, 100)}, ""},
      {{"0001$zz$08080808@host"}, "Forged cid2 (300)"},
      {{oleId(kSent, 500)}, "Forged cid3 (300)"},
      {{oleId(kSent, 470)}, "Forged cid6 (300)"},
      {{oleId(kSent, 400)}, ""},
      {{oleId(kSent, 475)}, ""},
      {{oleId(kSent, 100, "04040808")}, "Forged cid4 (300)"},
      {{oleId(kSent, 100, "0100000a")}, ""},
      {{oleId(kSent, 100, "0100000a"), oleId(kSent, 101, "0200000a")}, "Forged cid5 (300)"},
      {{oleId(kSent, 100), "HOST", oleId(kSent, 101)}, ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOfIds(id, c.contentIds), c.causes) << c.contentIds.begin()->c_str();

  EXPECT_EQ(causesOfIds(id, {oleId(kSent, 100, "04040808")},
                        "X-MimeOLE: Produced By Microsoft MimeOLE V6.00.2800\r\n"),
            "");
  EXPECT_EQ(causesOfIds("Ab.1@host", {"image1", "aB.1@HOST"}), "Forged cid11 (300)");
  // News servers write such ids: they have no time.
  EXPECT_EQ(causesOfIds("l5k6mb$h1s$1@news.example", {"l5k6mb$h1s$2@news.example", oleId(kSent, 100)}), "");
}

TEST(ContentIds, FitTheBoundary) {
  const auto withBoundary = [](const std::string& id, const std::string& contentId) {
    return causesOfIds(id, {contentId}, "", "----=_NextPart_000_0001_" + stampText(kSent, "."));
  };
  // Two hours are the sender's zone.
  EXPECT_EQ(withBoundary("1@host", oleId(kSent - 2 * kHour, 0)), "");
  // 09:00 UTC against the boundary's 10:00, which less two hours gives 08:00. One millisecond
  // more, as below, and the two times no longer belong together.
  EXPECT_EQ(withBoundary("1@host", oleId(kSent - kHour, 0)), "Forged cid7 (300)");
  EXPECT_EQ(withBoundary("1@host", oleId(kSent - kHour, 1)), "");

  EXPECT_EQ(withBoundary(oleId(kSent, 500), oleId(kSent - 7, 0)), "");
  // Boundary and Content-ID both lie on a full second; with equal fractions, a domain other than
  // the Message-ID's is enough.
  EXPECT_EQ(withBoundary(oleId(kSent, 500), oleId(kSent - 7, 0, "08080808", "other")), "Forged cid11 (300)");
  EXPECT_EQ(withBoundary(oleId(kSent, 500), "l5k6mb$h1s$2@news.example"), "");  // has no time
}

}  // namespace
