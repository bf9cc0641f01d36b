/*
 * Runs the sender and recipient checks on short raw messages and compares the causes they leave.
 * Each case pairs a message with the exact causes expected, where an empty string means that the
 * check adds nothing. One dictionary serves all cases of a call, so a case can also show that
 * listed words don't match.
 */
#include "checks/testcheck.h"

namespace {

struct SenderCase {
  const char *text, *causes;
};

void expectCauses(void (*check)(const TQXMSG&, Evidence&), std::initializer_list<SenderCase> cases,
                  const char* dictionary = "") {
  // Prints the message when a case fails, since all cases share this line.
  for (const SenderCase& c : cases) EXPECT_EQ(causesOf(check, c.text, dictionary), c.causes) << c.text;
}

TEST(Recipients, AreMissingOrSorted) {
  // "X: y" alone doesn't pass for a mail, so no field is missed in it. Swapping the first two of
  // five sorted recipients is enough to lose the points.
  expectCauses(checkTo, {{"From: a@b.com\r\n\r\n", "missing TO field (30)"},
                         {"To: a@b.com\r\n\r\n", ""},
                         {"X: y\r\n\r\n", ""},
                         {"From: x@e.com\r\nTo: a@b.com, b@b.com, c@b.com, d@b.com, e@b.com\r\n\r\n",
                          "Sorted recips (40)"},
                         {"From: x@e.com\r\nTo: b@b.com, a@b.com, c@b.com, d@b.com, e@b.com\r\n\r\n", ""}});
}

TEST(Sender, IsMissingOrListed) {
  // The capitals cut "BestCasino" into words, of which "casino" is listed; "bestcasino" stays one
  // word and doesn't match.
  expectCauses(checkFrom,
               {{"To: a@b.com\r\n\r\n", "missing FROM field (49)"},
                {"X: y\r\n\r\n", ""},
                {"From: Help Desk <x@b.com>\r\n\r\n", "Alias:help desk (60)"},
                {"From: Cheap Pills <x@b.com>\r\n\r\n", "pills in sender (20)"},
                {"From: x <BestCasino@b.com>\r\n\r\n", "casinoEmail words (30)"},
                {"From: x <bestcasino@b.com>\r\n\r\n", ""}},
               "[$BlackAlias]\n<60>help desk\n[SenderWords]\n<20>pills\n[AddrWords]\n<30>casino\n");
}

TEST(Sender, IsPutTogetherFromNames) {
  // Both "john" and "johnna" are listed, which the case with the longest name needs. "Unknown" is
  // absent from the list, so that sender isn't judged at all.
  expectCauses(
      checkFrom,
      {{"From: Ann Miller <JohnxySmith@b.com>\r\n\r\n", "$FE3 (300)"},
       {"From: \"Dr. Ann Miller\" <JohnxySmith@b.com>\r\n\r\n", "$FE3 (300)"},
       {"From: Ann Miller <JohnxSmith@b.com>\r\n\r\n", ""},
       {"From: Ann Miller <JohnandSmith@b.com>\r\n\r\n", ""},
       {"From: Ann Miller <JohnnaxSmith@b.com>\r\n\r\n", ""},  // the longest name counts
       {"From: Ann Unknown <JohnxySmith@b.com>\r\n\r\n", ""},
       {"From: Ann Miller <AnnMiller@b.com>\r\n\r\n", ""},
       {"From: Ann Miller <AnnabelSmith@b.com>\r\n\r\n", ""},  // long forms, and a wife's or husband's name
       {"From: Bill Smith <JohnathanSmith@b.com>\r\n\r\n", ""}},
      "[$EmailNames]\nann\nbill\njohn\njohnna\nmiller\nsmith\n");
}

TEST(Sender, IsMadeUpAndNotNamedInTheText) {
  // The second text names the same address in capitals, which still counts as named. The third
  // address follows from an ordinary name and isn't taken for a forged one.
  expectCauses(checkMailSpring, {{"From: Joe <xqzkvwpt@b.com>\r\n\r\nHello", "Mail Spring (30)"},
                                 {"From: Joe <xqzkvwpt@b.com>\r\n\r\nWrite to XQZKVWPT@b.com", ""},
                                 {"From: Joe <joe.miller@b.com>\r\n\r\nHello", ""}});
}

}  // namespace
