#include "mime/mailbox.h"

#include <gtest/gtest.h>

#include <string>

#include "core/testing.h"

namespace {

TMAILBOX parsed(std::string_view s) {
  return ParseMailBox(toBlock(s), nullptr);
}

TMAILBOX box(std::string_view address) {
  TMAILBOX b;
  b.address = toBlock(address);
  return b;
}

TEST(MailBox, FindsNameAndAddress) {
  const struct {
    const char *text, *name, *address, *adn;
    uint32_t flags = 0;
    int32_t scheme = 0;
  } cases[] = {
      {"\"John Smith\" <john.smith@d.com>", "John Smith", "john.smith@d.com", "qsb", 3, 1},
      {"John Smith <js@d.com>", "John Smith", "js@d.com", "sb", 1, 6},
      {"John <john@d.com>", "John", "john@d.com", "fb", 1},
      {"john <john@d.com>", "john", "john@d.com", "lb", 1},
      {"John <John@d.com>", "John", "John@d.com", "cb", 1},
      {"JOHN DOE <x@d.com>", "JOHN DOE", "x@d.com", "uub", 1},
      {"x@d.com (John)", "John", "x@d.com", "ce"},
      {"x@d.com", "", "x@d.com", "e"},
      // Remarks behind the address.
      {"A <x@d.com> (x)", "A", "x@d.com", "ub", 1},
      {"x@d.com (A (b))", "A (b)", "x@d.com", "ule"},
      {"x@d.com (A) (b)", "A", "x@d.com", "ue"},
      {"A <b\xE4@d.com>", "A", "b\xE4@d.com", "ub", 1},
      {" ,<x@d.com>, ", "", "x@d.com", "b", 1},
      {"A <x@d.com> b> c>", "A", "x@d.com", "ub", 1},
      {"A <b> <x@d.com>", "A <b>", "x@d.com", "ulb", 1},
      {"\"\" <x@d.com>", "", "x@d.com", "b", 3},
      {"' \" 'A'\" ' <\"x y\"@d.com>", "A", "\"x y\"@d.com", "qub", 3},
      {"undisclosed-recipients:;", "undisclosed-recipients:;", "", "u"},
      {"Doe, John <j@d.com>", "Doe, John", "j@d.com", "ccb", 1},
      {"a@d.com, b@d.com", "", "a@d.com", "e"},
      // Malformed ones, as mail programs read them.
      {"<x@nodot>", "", "x@nodot", "b", 1},
      {"A <x,y@%d_e,com>", "A", "x,y@%d_e,com", "ub", 1},
      {"A <x@d.com>;", "A", "x@d.com", "ub", 1},
      {"A <x@d.com> b", "A", "x@d.com", "ub", 1},
      {"A <x@d.com", "A", "x@d.com", "ub", 1},
      {"\"A <x@d.com>", "\"A", "x@d.com", "ub", 1},
      {"<x@d.com> A", "A", "x@d.com", "ub", 1},
      {"A: b <x@d.com>;", "A: b", "x@d.com", "clb", 1},
      {"A,(<x@d.com>)", "A", "x@d.com", "ub", 1},
      {"\"y@d.com\", <x@d.com>", "y@d.com", "x@d.com", "qlb", 3},
      {"A (y@d.com, b) <x@d.com>", "A (y@d.com, b)", "x@d.com", "ullb", 1},
      {"A < (b) x @ d(\"c\").com. >", "A", "x@d.com", "ub", 1},
      {"A <x@d.com (buy B)>", "A", "x@d.com", "ub", 1},
      {"A <mailto:x@d.com>", "A", "x@d.com", "ub", 1},
      {"A <@b.com,@c.com:x@d.com>", "A", "x@d.com", "ub", 1},
      {"A <'x@d.com'>", "A", "x@d.com", "ub", 1},
      {"A: x@d.com;", "A", "x@d.com", "ue"},
      {"[x@d.com] A", "A", "x@d.com", "ue"},
      {"x@nodot", "x@nodot", "", "l"},
      {"a (b", "a (b", "", "ll"},
      {"a b)", "a b)", "", "ll"},
      {"A ()", "A", "", "u"},
      {">", ">", "", "l", 1},
      {"aB x@d.com <x@d.com>", "aB x@d.com", "x@d.com", "wlb", 1},
      {"", "", "", ""},
      {" , ", "", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    std::string text = c.text;
    const TMAILBOX b = parsed(text);
    EXPECT_EQ(text, c.text);  // others read it, too
    EXPECT_EQ(b.name.view(), c.name);
    EXPECT_EQ(b.address.view(), c.address);
    EXPECT_STREQ(b.adn, c.adn);
    EXPECT_EQ(b.flags, c.flags);
    EXPECT_EQ(b.scheme, c.scheme);
  }
  const TMAILBOX b = parsed("A <\"x@y\"@mail.d.com>>, B");
  EXPECT_EQ(b.text.view(), "A <\"x@y\"@mail.d.com>");
  EXPECT_EQ(b.host.view(), "mail.d.com");
  EXPECT_EQ(b.domain.view(), "d.com");
  EXPECT_EQ(std::string(parsed(std::string(80, 'a') + " b" + std::string(80, ' ') +
                               "c d e f g h i j k l m n o p q r s t u v w x y z a b c d e f g h <x@d.com>")
                            .adn),
            std::string(30, 'l'));
}

TEST(MailBox, TellsHowTheNameBecameTheAddress) {
  const struct {
    const char* text;
    int scheme;
  } cases[] = {
      {"John Smith <johnsmi.99@d.com>", 1},
      {"John Smith <johnsmith@d.com>", 1},
      {"John Smith <Smith-John@d.com>", 2},
      {"John Smithson <smithers@d.com>", 4},
      {"John Dean <deanery@d.com>", 3},
      {"John Dean <xydean@d.com>", 5},
      {"John Smith <js@d.com>", 6},
      {"John Smith <sj@d.com>", 7},
      {"John Smith <jsh@d.com>", 8},
      {"Ann John Smith <jsmi@d.com>", 1},
      {"John Smith <other@d.com>", 0},
      {"John Smith <smitabc@d.com>", 0},
      {"John Smith <jxs@d.com>", 0},
      {"John Lee <xyzuvlee@d.com>", 0},
      {"John L <jll@d.com>", 0},
      {"john.smith <john.smith@d.com>", 0},
      {"John <johnny@d.com>", 0},
      {"John Smith john.smith@d.com <john.smith@d.com>", 0},
  };
  for (const auto& c : cases) EXPECT_EQ(parsed(c.text).scheme, c.scheme) << c.text;
}

TEST(MailBox, TakesLinearTimeForLongNames) {
  const std::string word(1 << 19, 'a');
  EXPECT_EQ(parsed(word + " " + word + "b <" + word + "c@d.com>").scheme, 1);
  std::string words;
  for (int i = 0; i < 100; ++i) words += word.substr(0, 1 << 13) + "b ";
  EXPECT_EQ(parsed(words + "<" + word + "c@d.com>").scheme, 4);
  EXPECT_TRUE(parsed(repeated("()) ")).address.empty());
}

TEST(MailBoxVector, KeepsRecordsInOrder) {
  TMAILBOXVECT boxes;
  EXPECT_TRUE(boxes.get(0).address.empty());
  const auto addresses = [&] {
    std::string all;
    for (const TMAILBOX& b : boxes) all += b.address.view();
    return all;
  };
  boxes.add(box("b"));
  boxes.ins(box("a"), 0);
  boxes.ins(box("c"), 7);
  EXPECT_EQ(addresses(), "abc");
  boxes.del(1);
  boxes.del(5);
  boxes.set(box("d"), 0);
  boxes.set(box("e"), 2);
  EXPECT_EQ(addresses(), "dc");
  EXPECT_EQ(boxes.pos(box("C")), 1);
  EXPECT_EQ(boxes.pos(box("e")), -1);
  boxes.add(TMAILBOX());
  EXPECT_EQ(boxes.pos(TMAILBOX()), -1);
}

TEST(MailBoxList, IsSplitAtCommas) {
  TMAILBOXVECT boxes;
  EXPECT_EQ(
      ParseEmailAddresses(toBlock("a@d.com, \"Smith, J\" <b@d.com>, , Doe, John <c@d.com>,"), boxes, nullptr),
      4u);
  EXPECT_EQ(boxes.get(1).name.view(), "Smith, J");
  EXPECT_EQ(boxes.get(2).name.view(), "Doe");
  STR shapes = "x";
  EXPECT_EQ(ParseEmailAddressesWithAdn(toBlock("a@d.com, <b@d.com>"), boxes, shapes, nullptr), 6u);
  EXPECT_EQ(shapes, "e,b");

  TBLOCKVECT texts;
  for (const char* s : {"a@d.com, b@d.com", "", "c@d.com"}) texts.append(toBlock(s));
  EXPECT_EQ(ParseEmailAddresses(texts, boxes, nullptr), 2u);
  EXPECT_EQ(boxes.get(7).address.view(), "c@d.com");
}

TEST(MailBoxList, TellsSortedRecipients) {
  const struct {
    const char *recipients, *sender;
    bool sorted;
  } cases[] = {
      {"a@d.com,b@d.com,c@d.com,d@d.com,e@d.com", "x@e.com", true},
      {"a@d.com,b@d.com,c@d.com,d@d.com,e@d.com", "C@d.com", true},
      {"a@d.com,b@d.com,c@d.com,d@d.com,e@d.com", "x@D.com", false},
      {"a@d.com,c@d.com,b@d.com,d@d.com,e@d.com", "x@e.com", false},
      {"jo1@d.com,jo2@d.org,jo3@d.com,jo4@d.com,jo5@d.com", "x@d.com", true},
      {"jab@d.com,ja@d.com,jb@d.com,jc@d.com,jd@d.com", "x@d.com", true},
      {"a@.com,b@.com,c@.com,d@.com,e@.com", "x@e.com", false},
      {"a@d.com,b@d.com,c@d.com,d@d.com,D@d.com", "x@e.com", false},
      {"a@d.com,b@d.com,c@d.com,d@d.com", "x@e.com", false},
      {"info@a.com,info@b.com,info@c.com,info@d.com,info@e.com", "x@a.com", true},
      {"a@d.com,b@d.com,c@d.com,d@d.com,Undisclosed", "x@e.com", false},
  };
  for (const auto& c : cases) {
    TMAILBOXVECT boxes;
    ParseEmailAddresses(toBlock(c.recipients), boxes, nullptr);
    EXPECT_EQ(CheckSortedRecips(boxes, box(c.sender)), c.sorted) << c.recipients << " from " << c.sender;
  }
  TMAILBOXVECT boxes;  // hosts without a dot are told from shared local parts
  for (const char* s : {"x@l", "x@m", "x@n", "x@p", "x@q"}) boxes.add(box(s));
  EXPECT_FALSE(CheckSortedRecips(boxes, box("y@z.com")));
}

}  // namespace
