/*
 * Runs the checks for words, phone numbers and disguised letters on short letters and compares the
 * causes they leave. `causesOf` takes a check, a whole letter and a dictionary, so these tests go
 * through the reading of the message, too. Because the causes are compared as one text, the order
 * of the searches and each score are tested along with the hits. `checkGuiltyWords` leaves no
 * cause, and its test looks at the changed message instead.
 */
#include "checks/testcheck.h"

namespace {

// "casino" gives 50 + 20 in the Subject and 50 in the text, while "prize" is listed for the
// Subject alone and gets no bonus. The praise of "minutes" grows likewise, from -30 to -50. In the
// last check 280 + 20 = 300 ends the scan, so the same word in the text isn't told.
TEST(Words, AreScoredWhereTheyStand) {
  const char* dictionary =
      "[Blackwords]\n<50>casino\n<-30>minutes\n[BlackSubjectWords]\n<10>prize\n[TipsWords]\n(~)<80>paypal\n";
  const struct {
    const char *header, *body, *causes;
  } cases[] = {
      {"Subject: hello", "See you at the station", ""},
      {"Subject: casino prize", "the casino", "casino in subject (70);prize in subject (10);casino (50)"},
      {"Subject: minutes", "the minutes", "minutes in subject (-50);minutes (-30)"},
      {"From: My Casino <a@b.com>", "hello", "casino in alias (50)"},
      {"Content-Type: text/html", "<p>hello<img src=a.gif alt='the casino'>", "casino in alt (50)"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkBlackWords, std::string(c.header) + "\r\n\r\n" + c.body, dictionary), c.causes);

  // Written plainly, the word is no hit; only the disguised forms below are.
  EXPECT_EQ(causesOf(checkTipsWords, "Subject: paypal\r\n\r\npaypal", dictionary), "");
  EXPECT_EQ(causesOf(checkTipsWords, "Subject: p@ypal\r\nFrom: Paypa1 <a@b.com>\r\n\r\npaypa1", dictionary),
            "paypal [tips] in subject (80);paypal [tips] (80);paypal [tips] in alias (80)");

  // The threshold ends the search between two places.
  EXPECT_EQ(causesOf(checkBlackWords, "Subject: casino\r\n\r\ncasino", "[Blackwords]\n<280>casino\n"),
            "casino in subject (300)");
}

// A word in pieces scores what its line in `SadWords` says, a padded one 200. "lev itra" is found
// though its line reads "cheap levitra", which makes 100 + 100 with "viag ra". Small words between
// the pieces don't help, but pieces that lie far apart in a sentence aren't joined.
TEST(Words, InPiecesOrPadded) {
  const char* dictionary = "[#SadWords]\n<100>viagra\n<100>cheap levitra\n[HardWords]\nviagra\nvigra\n";
  const struct {
    const char *body, *causes;
  } cases[] = {
      {"Buy vi ag ra today", "Sad words (100)"},
      {"Buy vi or ag or ra today", "Sad words (100)"},
      {"V E R Y G O O D V I A G R A", "Sad words (100)"},
      {"V I L L A G E F A I R : G R A N D O P E N I N G", ""},
      {"viag ra and lev itra", "Sad words (200)"},
      {"viagr a is one letter short of it", ""},  // the first piece is short
      {"vi and a few more words of this text and of that one and then ag, and so on to ra", ""},
      {"VIaGRA", "Sad words (100);Hard word VIGRA (200)"},  // also as "VIa GRA"
      {"VIxAGRA", "Hard word VIAGRA (200)"},
      {"VIxAGRAxxx", "Hard word VIAGRA (200)"},
      {"VIxxxxAGRA VIAGRA Viagra", ""},
  };
  for (const auto& c : cases) {
    const std::string body = std::string("Subject: x\r\n\r\n") + c.body;
    EXPECT_EQ(causesOf(checkBlackWords, body, dictionary), c.causes) << c.body;
  }
  // The pieces alone would give 100; the rule that holds in `^No-SadWords` turns the search off.
  EXPECT_EQ(causesOf(checkBlackWords, "Subject: x\r\n\r\nvi ag ra",
                     std::string(dictionary) + "[^No-SadWords]\nalways: Version=.\n"),
            "");
  // What perhaps nobody sees counts, too.
  EXPECT_EQ(
      causesOf(checkBlackWords, "Content-Type: text/html\r\n\r\nHello <b style='opacity:.3'>VIxAGRA</b> Ann",
               dictionary),
      "Hard word VIAGRA (200)");
}

TEST(Words, ListedPhoneNumbers) {
  const char* dictionary = "[$BlackPhones]\n<100>8005550100\n";
  // Brackets, blank and dash don't matter, but each digit does: the next number differs in the
  // last one only.
  EXPECT_EQ(causesOf(checkPhone, "Subject: x\r\n\r\nCall (800) 555-0100 now", dictionary), "AGB (100)");
  EXPECT_EQ(causesOf(checkPhone, "Subject: x\r\n\r\nCall (800) 555-0101 now", dictionary), "");
}

TEST(Words, HostsMayLookForOtherDisguises) {
  const std::string text = "Subject: meeeedicine\r\n\r\n";
  // One word in the Subject and one in the text reach the least of two together; below, the
  // Subject's alone is too few.
  EXPECT_EQ(causesOf(checkDuplicateLetter, text + "pillllls"), "2 words with duplicate lowers (40)");
  EXPECT_EQ(causesOf(checkDuplicateLetter, text + "pills"), "");

  TestMessage message("[#GuiltyWords]\nviagra\n");
  // The letter has to be read first, since the check works on the Subject and text that reading
  // leaves in the message. The "Re:" in front must not keep the word behind it from being found.
  message.read("Subject: Re: v.i.a.g.r.a\r\n\r\nbuy v-i-a-g-r-a here");
  checkGuiltyWords(message);
  EXPECT_TRUE(message.header.hdrSubject.view().find("viagra") != std::string_view::npos);
  EXPECT_TRUE(message.body.content.view().find("viagra") != std::string_view::npos);
  // The words are put together but not scored.
  EXPECT_EQ(message.causes(), "");
}

}  // namespace
