/*
 * Tests which runs of digits in a text are taken for phone numbers, how they are normalised, and
 * what around them rules them out. A helper parses a text and returns the digits found, with a
 * question mark where letters were read as digits. The last test adds a number directly, as from a
 * link.
 */
#include "content/phones.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

std::vector<std::string> phonesIn(std::string_view text) {
  PHONELIST phones;
  BlockParsePhones(toBlock(text), phones);
  std::vector<std::string> digits;
  // The list has the newest first; inserting at the front restores the order of the text.
  for (const BLOCKPHONE& phone : phones.numbers)
    digits.insert(digits.begin(), phone.digits + (phone.confusable ? "?" : ""));
  return digits;
}

TEST(Phones, AreAddedByTheirShape) {
  // +33 6 12 34 56 78 has 11 digits and a first group of two, so one digit is dropped and
  // 3612345678 stays. The nine digits of 12 3456 789 pass only because of "phone" before them.
  const struct {
    const char *text, *digits;
  } cases[] = {
      {"Call 06 12 34 56 78 now", "0612345678"},
      {"O6 12 34 56 78.", "0612345678?"},
      {"O 612 34 56 78.", "0612345678?"},
      {"Tel: +33 6 12 34 56 78", "3612345678"},
      {"call 1 800 555 1234", "8005551234"},
      {"+441234567890", "441234567890"},
      {"(+44) 20 7946 0958", "2079460958"},
      {"0044 20 7946 0958", "2079460958"},
      {"my phone 12 3456 789", "123456789"},
      {"Your refund 0612345678", "0612345678"},
      {"If you did not order this, call 888-123-4567", "8881234567"},
      {"You have received your license and its reference, so please call us: 888-123-4567", "8881234567"},
      {"0612345678 (bis", "0612345678"},
      {"Call 06 12 34 56 78 or write", "0612345678"},
      {"Call 800-555-1234, I only do", "8005551234"},
      {"Call 06 12 34 56 7O now", "0612345670?"},
  };
  for (const auto& c : cases) EXPECT_THAT(phonesIn(c.text), ElementsAre(c.digits)) << c.text;
}

TEST(Phones, OtherNumbersArePassedOver) {
  // 123456 is shorter than seven bytes, and "<!-- " before a number ends the search in its whole
  // line.
  for (const char* text :
       {"123456", "12 3456 789", "Order ref 0612345678", "Price: $ 1 234 567 890", "(192.168.10.100)",
        "[10.100.200.100]:25", "20 12 2019 10:30:00 UTC", "see http://H/a,0612345678",
        "see https://H/a,0612345678", "2024-01-02 0612345678901234", "<!-- 0612345678 x 0612345678 -->",
        "Received 0612345678", "dsbl x 0612345678", "your id is: 0612345678", "Message du 0612345678",
        "Referenz-Nr. 0612345678"})
    EXPECT_THAT(phonesIn(text), ElementsAre()) << text;
}

TEST(Phones, ListsAndLinesHoldSeveralOnce) {
  EXPECT_THAT(phonesIn("0612345678, 0698765432\r\n0612345678\n0611111111/ 0622222222"),
              ElementsAre("0612345678", "0698765432", "0611111111", "0622222222"));
}

TEST(Phones, TheSchemeOfATelLinkIsNoDigit) {
  PHONELIST phones;
  AddPhone(toBlock("tel:0100"), phones);
  // The digits equal those of the link, whose scheme was skipped, so nothing is added.
  AddPhone(toBlock("0100"), phones);
  ASSERT_EQ(phones.numbers.size(), 1u);
  EXPECT_EQ(phones.numbers[0].digits, "0100");
  EXPECT_EQ(phones.numbers[0].raw.view(), "tel:0100");
  EXPECT_FALSE(phones.numbers[0].confusable);
}

}  // namespace
