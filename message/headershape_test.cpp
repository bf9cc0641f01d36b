/*
 * Checks the letters that sum up a header: one for each counted field, then "@" and one for each
 * classified value. The fixture's dictionary assigns the letters, and most tests load a header,
 * parse it and compare the raw shape. Others add the charset letter, sort a shape or look for tabs
 * behind the colon.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "message/stages.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;

// The rules for the Message-ID and the boundary are matched with the shape of the value, not the
// value: "123@a" has the shape "ddd@l", which "^d+@" fits. The other rules see the value itself.
constexpr const char* letterRules = R"(
[#HdrFieldNames]
D:Date
F:From
S:Subject
T:To
I:Message-ID
R:Received
A:X-Anything
u:User-Agent
X:X-*
[:HdrAdnContentType]
t:^text/plain
[:HdrAdnEncoding]
8:^8bit
[:HdrAdnId]
d:^d+@
[:HdrAdnBound]
n:^nextpart
[:HdrAdnMailer]
m:^Mail
[:HdrAdnUserAgent]
a:^Agent
[:HdrCharset]
l:^iso
)";

struct HeaderShape : testing::Test, TestMessage {
  HeaderShape() : TestMessage(letterRules) {}
  // The returned reference is to the message's own shape, so the next call changes it.
  const STR& read(const std::string& text) {
    clear();
    load(text + "\r\n\r\n");
    parseHeader();
    return shapes.rawHdr;
  }
  // Lines of these names.
  static std::string lines(std::initializer_list<const char*> names) {
    std::string text;
    for (const char* name : names) text += std::string(name) + ": 1\r\n";
    // Drops the last line break, because read() adds the one that ends the last field. Needs at
    // least one name.
    return text.substr(0, text.size() - 2);
  }
};

TEST_F(HeaderShape, HasALetterForEachField) {
  // A Received field clears the letters before it until a field of the sender's program has been
  // seen: X-a and X-b go, X-c stays, and the Received after Date clears nothing.
  EXPECT_EQ(read(lines({"X-a", "Received", "X-b", "received", "X-c", "Date", "Received", "From", "Other",
                        "To", "X-Spam-Level", "X-Anything", "User-Agent", "Subject", "Message-Id"})),
            "XDFTSI@00?00?");
  // The To field gives no letter as it names nobody, yet it counts as the sender's, so the
  // Received after it doesn't clear the first X.
  EXPECT_EQ(read("X-a: 1\r\nTo: Undisclosed-Recipients:;\r\nReceived: 1\r\nX-a: 1\r\nMessage-ID: 1"),
            "XXI@00?000");
  EXPECT_EQ(read(""), "@000000");
}

TEST_F(HeaderShape, LeavesOutWhatARelayAdded) {
  const struct {
    std::initializer_list<const char*> names;
    const char* letters;
  } cases[] = {
      {{"From", "To", "Subject", "Date"}, "FTSD"},
      {{"From", "To", "Subject", "Date", "Message-ID"}, "FTS"},
      {{"Message-ID", "Date", "From", "To", "Subject"}, "FTS"},
      {{"From", "To", "Subject", "Message-ID", "Date", "Subject"}, "FTSS"},
      {{"Message-ID", "From", "Date"}, "FD"},
      {{"From", "Message-ID"}, "F"},
      {{"From", "Message-ID", "Subject"}, "FS"},
      {{"From", "Message-ID", "From"}, "FIF"},
  };
  for (const auto& c : cases) {
    std::string text = lines(c.names);
    // "Message-ID: " has 12 characters, so the remark lands at the start of the value and marks
    // the ID as added by a relay. That is also why its class is "0", as if it were missing.
    if (const size_t id = text.find("Message-ID: 1"); id != text.npos) text.insert(id + 12, "(added by a)");
    EXPECT_EQ(read(text), c.letters + std::string("@000000"));
  }
}

TEST_F(HeaderShape, ClassifiesValues) {
  // A value is "0" when empty and "?" when no rule knows it. An ID in the known program's format
  // gets "=" instead, or "!" if something in it is odd.
  const struct {
    const char *text, *letters;
  } cases[] = {
      {"Content-Type: text/plain; charset=a\r\nContent-Transfer-Encoding: 8bit", "t80000"},
      {"Content-Type: text/html\r\nContent-Transfer-Encoding: x", "??0000"},
      {"Message-ID: 123@a", "00d000"},
      {"Message-ID: a@a", "00?000"},
      {"Message-ID: 000501bdd8e4$0100a8c0$@a", "00?000"},
      {"Message-ID: 000501c4479d$f1e2d3c4$0101a8c0@a", "00=000"},
      {"Message-ID: 000501c4479d$f1e2d3c4$ffffffff@a", "00!000"},
      {"Content-Type: a/b; boundary=NextPart_1", "?00n00"},
      {"Content-Type: a/b; boundary=x", "?00?00"},
      {"X-Mailer: Mail 1\r\nUser-Agent: Agent", "0000ma"},
  };
  for (const auto& c : cases) {
    const STR& shape = read(c.text);
    EXPECT_EQ(shape.substr(shape.find('@') + 1), c.letters) << c.text;
  }
}

TEST_F(HeaderShape, GetsTheCharsetOnce) {
  read("Subject: =?iso-8859-1?q?a?=");
  addCharsetToHdr(*this, shapes.hdr);
  // The second call finds seven letters behind "@" instead of six and adds nothing.
  addCharsetToHdr(*this, shapes.hdr);
  EXPECT_THAT(field("Hdr"), ElementsAre("S@000000l"));
  EXPECT_THAT(field("RawHdr"), ElementsAre("S@000000"));
  read("Subject: =?utf-8?q?a?=\r\nContent-Type: text/plain; charset=ISO-1");
  addCharsetToHdr(*this, shapes.hdr);
  EXPECT_EQ(shapes.hdr, "S@t00000?");
  read("Subject: a");
  addCharsetToHdr(*this, shapes.hdr);
  EXPECT_EQ(shapes.hdr, "S@0000000");
}

TEST_F(HeaderShape, SortedHasEachLetterTwiceAtMost) {
  // Only the part before "@" is sorted, or all of it if there is no "@". Four X shrink to two, but
  // the limit is for letters and digits: three dashes stay.
  constexpr const char* cases[][2] = {{"XSXXFX==@ba", "==FSXX@ba"}, {"zyx@cba", "xyz@cba"}, {"bbbaa", "aabb"},
                                      {"a--b-@", "---ab@"},         {"BA", "AB"},           {"", ""}};
  for (const auto& [shape, sorted] : cases) {
    STR out;
    sortHeaderShape(shape, out);
    EXPECT_EQ(out, sorted);
  }
}

TEST_F(HeaderShape, TabsTellFieldsToo) {
  // The tab must follow the colon directly, so "To: " with a space doesn't count. "Other" has a
  // tab but no letter, and "From" has no colon.
  for (const char* line : {"Subject:\ta", "To: \tb", "X-a:\t", "Other:\tc", "From"})
    msg.headerLines.append(toBlock(line));
  EXPECT_EQ(rareShapes().adnTab, "SX");
}

}  // namespace
