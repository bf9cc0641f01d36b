#include <gtest/gtest.h>

#include <string>

#include "content/url.h"

namespace {

TEST(DecodeUrl, DecodesInPlaceAndCountsDisguises) {
  const struct {
    std::string url, decoded;
    int disguised = 0;
    bool decodeReserved = false;
  } cases[] = {
      {" /a/%41%42\r\n", "/a/AB", 1},
      {"/a?x=1%26y=2", "/a?x=1%26y=2"},
      {"/a?x=1%26y=2", "/a?x=1&y=2", 0, true},
      {"/a/%00%2%g1%2", "/a/%00%2%g1%2"},
      {"/a\tb\r\nc", "/abc"},
      {"a\\b", "a\\b"},
      {"a/\\b", "a//b", 1},
      {"\\/x", "//x", 1},
      {"file:/\\x", "file://x"},
      {"/?a=1&amp;b=2&c", "/?a=1&b=2&c"},
      {"/&#104;ome", "/home", 1},
      {"/%6D@x", "/m@x"},
      {"http://TicketMaster.example/%6D", "http://TicketMaster.example/m"},
      // Only the host's own "@" ends the name of a user.
      {"http://a.example%2f%23@b.example/%2F", "http://a.example%2f%23@b.example//", 0, true},
      {"a%2Fb@c", "a/b@c", 0, true},
      {"&#1;h&#10;t&shy;tp:%23%5c", "http:%23%5c"},
      {"http://%EF%BD%81%E3%80%82com/%EF", "http://a.com/\xEF"},
      {"%C3%A9", "\xC3\xA9"},
      {"  ", ""},
      {"", ""},
  };
  for (const auto& c : cases) {
    std::string url = c.url;
    int32_t disguised = 0;
    const TBLOCK decoded = DecodeUrl(writable(url), disguised, c.decodeReserved);
    EXPECT_EQ(decoded.view(), c.decoded) << c.url;
    EXPECT_EQ(disguised, c.disguised) << c.url;
    // What was freed is blank.
    if (!decoded.empty()) {
      const size_t end = static_cast<size_t>(decoded.end() - toBlock(url).ptr);
      EXPECT_EQ(url.find_first_not_of(' ', end), std::string::npos) << c.url;
    }
  }
}

}  // namespace
