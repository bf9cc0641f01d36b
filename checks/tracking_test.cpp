/*
 * Builds messages whose links or images are tied to the recipient and compares the code that
 * checkTracking returns. Near misses that must give 0 stand beside the hits. The first mark found
 * decides the code, so a case must not hold one that is looked for earlier.
 */
#include "checks/tracking.h"

#include "message/testmessage.h"

namespace {

int32_t codeOf(const std::string& text) {
  TestMessage message("[$Tld]\nexample\ntv\n");
  message.read(text);
  return checkTracking(message);
}

TEST(Tracking, FindsTheRecipientInLinks) {
  constexpr const char* mail = "joe.miller@big-host.example";
  const struct {
    const char *recipient, *link;
    int code;
  } cases[] = {
      {mail, "http://a.example/?joe.miller!big-host.example", 1},
      {mail, "http://a.example/x/JOE.MILLER!BIG-HOST.EXAMPLE", 1},
      {mail, "http://a.example/joe.miller!big-host.example/x", 0},  // only at the end of a path
      {mail, "http://a.example/joe.miller!big-host.example?x", 0},  // and when nothing follows
      {"joe.miller@big-host.example, ann@a.example", "http://a.example/?joe.miller!big-host.example", 0},
      // "joe.7z@host.example": what has no letter may be anything.
      {"joe.7z@host.example", "http://a.example/?aVf,12.cVRQ,fMjXUYf", 2},
      {"joe.7z@host.example", "http://a.example/?aVf,12.cVRQ,fMjXUYg", 0},
      {"joe-m@host.example", "http://a.example/?EzJaBdGzvubJqNByCJ", 3},
      {"joe1234567890123456@h.example", "http://a.example/?Ezjxxxxxxxxxxxxxxxxdgbjqnbcyj", 0},
      {mail, "http://a.example/big-host.example.-joe.miller/x", 7},
      {mail, "http://a.example/?joe.miller@big-host.example", 0},
  };
  for (const auto& c : cases)
    EXPECT_EQ(codeOf(std::string("To: ") + c.recipient + "\r\n\r\n" + c.link + "\r\n"), c.code) << c.link;
}

TEST(Tracking, FindsIds) {
  const std::string header =
      "To: joe@host.example\r\nMessage-ID: <abcdefghij0123456789kl@a.example>\r\n"
      "Content-Type: text/html; boundary=\"b_abcdefghij0123456789kl\"\r\n\r\n<html><body>";
  // Code 8 needs all 22 signs before the "@" of the ID, in a link to the ID's domain. Code 4 needs
  // an image name of at least 20 signs that is in both the ID and the boundary; the one with "b_"
  // is in the boundary alone.
  const struct {
    const char* body;
    int code;
  } cases[] = {
      {"<a href=\"http://www.a.example/x-abcdefghij0123456789kl-y\">x</a>", 8},
      {"<a href=\"http://www.b.example/x-abcdefghij0123456789kl-y\">x</a>", 0},
      {"<a href=\"http://www.a.example/x-abcdefghij0123456789\">x</a>", 0},
      {"<img src=\"http://b.example/x/abcdefghij0123456789.gif\">", 4},
      {"<img src=\"http://b.example/x/abcdefghij012345678.gif\">", 0},
      {"<img src=\"http://b.example/x/abcdefghij012345678x.gif\">", 0},
      {"<img src=\"http://b.example/x/b_abcdefghij0123456789.gif\">", 0},
      {"<img src=\"cid:abcdefghij0123456789.gif\">", 0},
  };
  for (const auto& c : cases) EXPECT_EQ(codeOf(header + c.body), c.code) << c.body;
}

TEST(Tracking, LooksAtTheStartOfLongBoundaries) {
  // The name has 24 signs. Behind 1000 others it ends at 1024 and is still read whole; behind 1001
  // its last sign is cut off.
  for (const auto& [length, code] : {std::pair(1000, 4), {1001, 0}})
    EXPECT_EQ(
        codeOf("To: joe@host.example\r\nMessage-ID: <abcdefghij0123456789klmn@a.example>\r\n"
               "Content-Type: text/html; boundary=\"" +
               std::string(static_cast<size_t>(length), 'b') +
               "abcdefghij0123456789klmn\"\r\n\r\n<html><img src=http://b.example/abcdefghij0123456789klmn>"),
        code);
}

TEST(Tracking, FindsParametersMadeForARecipient) {
  const struct {
    const char* query;
    int code;
  } cases[] = {
      {"u=3abcnefgYij", 5},  // check characters of 3 behind the places of "@" and "."
      {"u=3abcnefgyij", 0},
      {"u=34567890123", 0},
      {"u=kpe_ipsu.fy", 5},  // shifted by one
      {"u=jpe_ipsu.fy", 0},
      {"id=MTIzNDU2Nzg5MDEyMzQ1Njc4", 5},  // 123456789012345678
      {"id=MTIzNDU2Nzg5MDEy", 0},          // too short
      {"id=YWJjZGVmZ2hpamtsbW5vcHFy", 0},  // letters
      {"me=aBcdefghij1234", 5},
      {"ME=aBcdefghij1234", 5},
      {"me=abcdefghij1234", 0},
      {"you=aBcdefghij1234", 0},
      {"a=1&b=&me=aBcdefghij1234", 5},
  };
  // Links and images are searched separately, so each query is tried in both.
  for (const auto& c : cases)
    for (const char* link :
         {"<a href=\"http://a.example/x?%\">x</a>", "<img src=\"http://a.example/x?%\">"}) {
      std::string body = link;
      body.replace(body.find('%'), 1, c.query);
      EXPECT_EQ(codeOf("To: joe@hos.tv\r\nContent-Type: text/html\r\n\r\n<html>" + body), c.code) << body;
    }
}

TEST(Tracking, FindsBase64InPlainTexts) {
  const std::string link = "http://a.example/", base64 = link + "?am9lQGhvc3QuZXhhbXBsZQ ",
                    dashed = link + "x/joe--host.example/y ";
  const std::string plain = "To: joe@host.example\r\n\r\n",
                    html = "To: joe@host.example\r\nContent-Type: text/html\r\n\r\n<html><body>";
  EXPECT_EQ(codeOf(plain + base64), 6);
  EXPECT_EQ(codeOf(plain + dashed), 6);
  EXPECT_EQ(codeOf(plain + base64 + link + "1 " + link + "2"), 6);
  // The fourth link is one too many for a mark in a plain text.
  EXPECT_EQ(codeOf(plain + base64 + link + "1 " + link + "2 " + link + "3"), 0);
  EXPECT_EQ(codeOf(html + dashed), 0);
}

TEST(Tracking, HostileLinksAreSoonRead) {
  // Every place of the link may begin the mark.
  const std::string recipient = std::string(150, 'a') + "1" + std::string(150, 'a') + "2@a.example";
  // The first cipher writes "j" for "a", so the mark's longest literal, 150 times "j", is found
  // again and again while the whole mark never fits. Mark::isIn gives up after 64 tries; without
  // that limit the answer would be the same, but much later.
  std::string text = "To: " + recipient + "\r\n\r\nhttp://a.example/?" + std::string(900000, 'j');
  EXPECT_EQ(codeOf(text), 0);
}

}  // namespace
