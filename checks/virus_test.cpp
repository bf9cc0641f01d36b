/*
 * Tests two ways to find viruses. virusIn reads a mail with a small dictionary, gives it some
 * points first and runs checkVirus, so that each case also shows what happens to earlier evidence.
 * The last test parses mails without any scan and calls the functions for hosts, which look for
 * signatures by line number.
 */
#include "checks/testcheck.h"
#include "checks/virusscan.h"
#include "fingerprints/eicar.h"
#include "toolkit/testzip.h"

namespace {

// The first two are risky in one section, iso in the other. Extensions such as txt, wav and zip
// are in neither, which several cases rely on.
constexpr const char* kExtensions = "[$HiVirusExt]\ncom\nexe\n[$LoVirusExt]\niso\n";

// What is found by checkVirus, after another check has scored.
std::string virusIn(const std::string& text, const std::string& sections = "",
                    int32_t switches = QX_CHECK_VIRUS) {
  TestMessage message(kExtensions + sections);
  message.scan.global.switches = message.scan.user.switches = switches;
  message.read(text);
  // The 50 points stand for an earlier check. A virus must replace them, giving 9999 and not
  // 10049, and without one they must remain as they were.
  message.evidence.add(50, "before");
  checkVirus(message, message.evidence);
  const bool found = message.evidence.spamState == QX_VIRUS;
  EXPECT_EQ(message.evidence.score, found ? 9999 : 50);
  EXPECT_EQ(message.evidence.subtotalB, found ? 0 : 50);
  return found ? message.causes() : "";
}

// The file is the second part, after a greeting. `fields` goes in front of the Content-Type, so
// each of its lines needs its own line end.
std::string withAttachment(const std::string& file, const std::string& content,
                           const std::string& type = "multipart/mixed", const std::string& fields = "",
                           const std::string& fileType = "application/octet-stream") {
  return fields + "Content-Type: " + type + "; boundary=b\r\n\r\n--b\r\n\r\nHello\r\n--b\r\n" +
         "Content-Type: " + fileType + "\r\nContent-Disposition: attachment; filename=" + file + "\r\n\r\n" +
         content + "\r\n--b--\r\n";
}

TEST(Virus, TestFileOfScanners) {
  const std::string eicar = eicarText();
  EXPECT_EQ(virusIn(withAttachment("a.com", eicar)), "VIRUS EICAR");
  EXPECT_EQ(virusIn(withAttachment("a.com", eicar), "", 0), "");
  EXPECT_EQ(virusIn(withAttachment("a.com", eicar), "[^No-Virus]\nalways: Version=.\n"), "");
  EXPECT_EQ(virusIn(withAttachment("a.com", eicar), "[^=RegexNoVirus]\nalways: Version=.\n"), "");
  // Only multipart/mixed is searched for the test file.
  EXPECT_EQ(virusIn(withAttachment("a.com", eicar, "multipart/related")), "");
  // The whole content is compared, so one more character makes it another file.
  EXPECT_EQ(virusIn(withAttachment("a.com", eicar + ".")), "");
  EXPECT_EQ(virusIn(withAttachment("a.com", "Hello")), "");
  // A neutral type such as octet-stream leaves the decision to the extension, and txt isn't risky.
  // With text/plain, as below, the file is examined whatever its name.
  EXPECT_EQ(virusIn(withAttachment("a.txt", eicar)), "");
  for (const char* name : {"a.txt", "a.iso"})
    EXPECT_EQ(virusIn(withAttachment(name, eicar, "multipart/mixed", "", "text/plain")), "VIRUS EICAR");
  EXPECT_EQ(virusIn(withAttachment("a.zip", eicar)), "VIRUS EICAR");  // in name only
  // The test file is the second member and has no extension: members are chosen by their size and
  // compared by content. With one more byte, as in the last case, the size already differs.
  EXPECT_EQ(virusIn(withAttachment("a.zip", testZip({{"a.txt", "Hello"}, {"b", eicar}}).bytes)),
            "VIRUS EICAR");
  EXPECT_EQ(virusIn(withAttachment("a.zip", testZip({{"a.txt", "Hello"}, {"b", eicar + "."}}).bytes)), "");
}

TEST(Virus, ProgramThatTheTextShows) {
  // Two things must come together: a risky extension, and a cid link in the page that names the
  // part. The declared type audio/x-wav doesn't matter, and the id "One@a" matches "one@a" because
  // case is ignored.
  const auto shown = [](const char* file, const char* link) {
    return virusIn(std::string("Content-Type: multipart/related; boundary=b\r\n\r\n--b\r\n"
                               "Content-Type: text/html\r\n\r\n<p>Hello<iframe src=\"") +
                   link + "\"></iframe>\r\n--b\r\nContent-Type: audio/x-wav; name=" + file +
                   "\r\nContent-ID: <One@a>\r\n\r\nx\r\n--b--\r\n");
  };
  EXPECT_EQ(shown("a.exe", "cid:one@a"), "VIRUS unknown");
  EXPECT_EQ(shown("a.iso", "cid:one@a"), "VIRUS unknown");
  EXPECT_EQ(shown("a.wav", "cid:one@a"), "");
  EXPECT_EQ(shown("a.exe", "cid:two@a"), "");
  EXPECT_EQ(shown("a.exe", "http://a.com/"), "");
}

TEST(Virus, RulesForMailToOnePerson) {
  // A rule in this section counts only if mayBeSentByVirus agrees; the same rule in
  // AlwaysRegexVirus, tried at the end of the loop, needs no such consent.
  const char* rules = "[^=RegexVirus]\nWorm: AttExt=exe\n";
  const struct {
    const char *type, *to;
    bool found;
  } cases[] = {
      {"multipart/mixed", "jo@a.com", true},
      {"multipart/mixed", "jo <12jo34@a.com>", true},
      {"multipart/mixed", "Contact <jo@a.com>", true},
      {"multipart/mixed", "Jo Fox <jo@a.com>", false},
      {"multipart/mixed", "jo <jo@a.com>, JO <ann@a.com>", true},
      {"multipart/mixed", "jo <jo@a.com>, ann <ann@a.com>", false},
      {"multipart/mixed", "jo@a.com, ann@a.com", false},
      {"multipart/alternative", "jo@a.com", false},
  };
  for (const auto& c : cases) {
    const std::string text = withAttachment("a.exe", "x", c.type, std::string("To: ") + c.to + "\r\n");
    EXPECT_EQ(virusIn(text, rules), c.found ? "VIRUS Worm" : "") << c.type << ' ' << c.to;
    EXPECT_EQ(virusIn(text, "[^=AlwaysRegexVirus]\nAny: AttExt=exe\n"), "VIRUS Any");
  }
}

TEST(Virus, HostsCanLookForSignatures) {
  // Lines are counted from 1 and "none" is the first, so First is 2 and Second is 3. A line
  // without "=" has no signature but still counts.
  auto dictionary = testDictionary("[#Signatures]\nnone\nFirst=evil bytes\nSecond=worse bytes\n");
  TQXDICO dico(dictionary);
  const TQKSECTION* section = dico->sectionByName("Signatures");
  const std::string inner = withAttachment("a.bin", "some worse bytes");
  const std::string received = "Received: from a\r\n", blank = "\r\n";
  std::string deep = received + inner;
  // Seven wrappers and the mail with the file make eight messages within the outer one, as many as
  // are searched. The last case adds a ninth, and the signature is no longer reached.
  for (int i = 0; i < 7; ++i) deep = received + blank + deep;
  const struct {
    std::string text;
    uint32_t line;
  } cases[] = {
      {withAttachment("a.bin", "evil bytes"), 2},
      {withAttachment("a.bin", "EVIL BYTES"), 0},
      {"Subject: x\r\n\r\nevil bytes", 0},  // the text itself may talk of them
      {"Content-Type: message/rfc822\r\n\r\n" + inner, 3},
      {"Subject: x\r\n\r\nReturned:\r\n\r\n" + deep, 3},
      {"Subject: x\r\n\r\nReturned:\r\n\r\n" + received + blank + deep, 0},
  };
  for (const auto& c : cases) {
    BLOCKMSG msg;
    msg.parse(toBlock(c.text));
    EXPECT_EQ(VirusScanMsg(&dico, section, &msg), c.line) << c.text;
  }
  EXPECT_EQ(GetVirusName(&dico, section, 3).view(), "Second");
  // These are no line at all, a line without a name and a line past the end.
  for (const uint32_t line : {0, 1, 4}) EXPECT_TRUE(GetVirusName(&dico, section, line).empty());
}

}  // namespace
