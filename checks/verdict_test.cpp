/*
 * Checks the verdict on whole raw mails: what checkMessage leaves in the evidence as causes, state
 * and score. Each case builds a new TestMessage from a small dictionary written as text, so no
 * result carries over to the next one. judge then loads the mail, sets the depth of the check and
 * returns the causes, while the state stays readable in the message. The rules give round scores,
 * so that a sum such as 150 tells which reading or which inner message they came from.
 */
#include "checks/verdict.h"

#include "core/scanlimits.h"
#include "message/testmessage.h"

namespace {

// The subject alone gives 150 points, enough for spam without any other sign. The second section
// has a rule on the version, which the tests use as one that holds for any mail.
constexpr const char* pillsAreSpam =
    "[^=SpamRegex]\n<150>pills: (Subject=pills)\n[^CheckEmbedded]\non: (Version=.)\n";

// One part for withParts: its delimiter line must name the same boundary, b. The subject belongs
// to the inner message, so a rule on subjects meets it only when that message is examined itself.
std::string attached(const std::string& subject) {
  return "--b\r\nContent-Type: message/rfc822\r\n\r\nSubject: " + subject + "\r\n\r\nText\r\n";
}

// Several tests edit the result in place. "Subject: " has nine characters, so "fwd" stands at
// offset 9 with length 3, and "mixed" occurs first in the Content-Type. Changing the start of this
// header breaks those tests.
std::string withParts(const std::string& parts) {
  return "Subject: fwd\r\nMIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n" + parts +
         "--b--\r\n";
}

// The empty default for the list means that no sender is listed. The message is changed, so that
// callers can look at its evidence and body afterwards.
std::string judge(TestMessage& message, std::string text, bool full = false, TBLOCK list = {}) {
  message.load(std::move(text));
  message.scan.fullCheck = full;
  checkMessage(message, list);
  return message.causes();
}

TEST(Verdict, WhatHasNoHeaderIsNoMail) {
  TestMessage message;
  EXPECT_EQ(judge(message, "just text"), "This is not a mail (200)");
  EXPECT_EQ(message.evidence.spamState, QX_SPAM);
}

TEST(Verdict, LeavesTheBodyOutOnceTheHeaderDecided) {
  // The 300 points of the header rule settle the matter. A short check must then stop before it
  // parses the body, while a full one goes on, hence parsed equals full with the same causes.
  for (const bool full : {false, true}) {
    TestMessage message("[^=HeaderRegex]\n<300>all: (From=.)\n");
    EXPECT_EQ(judge(message, "From: a@b.example\r\n\r\nText", full), "^all (300)");
    EXPECT_EQ(message.body.parsed, full);
  }
}

TEST(Verdict, ScoresBeyondAllDoubtEndTheChecks) {
  // The sign before the address chooses between plus and minus 5000 points. In a full check the
  // subject adds its 150, but -5000 + 150 is still far below zero, so the listed sender stays
  // clean although the spam rule fired.
  const struct {
    const char* list;
    bool full;
    const char* causes;
    int32_t status;
  } cases[] = {
      {"-a@*", false, "From=a@* (5000)", QX_SPAM},
      {"-a@*", true, "From=a@* (5000);^pills (150)", QX_SPAM},
      {"+a@*", false, "From=a@* (-5000)", QX_CLEAN},
      {"+a@*", true, "From=a@* (-5000);^pills (150)", QX_CLEAN},
  };
  for (const auto& c : cases) {
    TestMessage message(pillsAreSpam);
    EXPECT_EQ(judge(message, "From: a@b.example\r\nSubject: pills\r\n\r\n", c.full, toBlock(c.list)),
              c.causes);
    EXPECT_EQ(message.evidence.spamState, c.status);
  }
}

TEST(Verdict, AVirusStaysOneWhateverItsMessageSays) {
  // The virus rule and the spam rule match the same subject. Even the full check may name only the
  // virus: neither the 150 points nor their cause may show up beside it.
  TestMessage message(pillsAreSpam + std::string("[^=AlwaysRegexVirus]\nOwn: Subject=pills\n"));
  // The switch is set for the host and for the user alike, so that neither of them keeps the virus
  // check off.
  message.scan.global.switches = message.scan.user.switches = QX_CHECK_VIRUS;
  EXPECT_EQ(judge(message, "From: a@b.example\r\nSubject: pills\r\n\r\n", true), "VIRUS Own");
  EXPECT_EQ(message.evidence.spamState, QX_VIRUS);
}

TEST(Verdict, AMessageInsideCanBeTheSpam) {
  // The spam sits in the second of two letters, in a mail that is nothing but a letter, and in
  // plain text after a line that announces a forwarded mail. The last case lacks such a line, so
  // its "Subject: pills" is ordinary text.
  const struct {
    std::string text;
    const char* causes;
  } cases[] = {
      {withParts(attached("hello") + attached("pills")), "^pills (150)"},
      {withParts(attached("hello")), ""},
      {"Subject: fwd\r\nContent-Type: message/rfc822\r\n\r\nSubject: pills\r\n\r\nText\r\n", "^pills (150)"},
      {"Subject: fwd\r\n\r\nSee:\r\n--- Passed on ---\r\n\r\n  \r\nSubject: pills\r\n\r\nText\r\n",
       "^pills (150)"},
      {"Subject: fwd\r\n\r\nSubject: pills\r\n\r\nText\r\n", ""},
  };
  for (const auto& c : cases) {
    // The entry "passed on" has to be found in "--- Passed on ---", thus within a line and
    // whatever the case of its letters.
    TestMessage message(std::string(pillsAreSpam) + "[#Forward]\nnever\npassed on\n");
    EXPECT_EQ(judge(message, c.text), c.causes) << c.text;
    EXPECT_EQ(message.evidence.spamState, *c.causes ? QX_SPAM : QX_CLEAN);
    // Exactly 150 shows that the inner message counts once and that the outer one adds nothing of
    // its own.
    EXPECT_EQ(message.evidence.score, *c.causes ? 150 : 0);
  }
}

TEST(Verdict, WhatOneProgramReadsIsEnough) {
  constexpr const char* rules = "[^=SpamRegex]\n<150>pills: (Content=pills)\n";
  // Each mail can be read in two ways, and only one shows the pills. A lone CR may or may not end
  // a line, so base64 may or may not apply; the second text is declared as base64 but is plain; in
  // the third an open HTML comment hides the words unless the type belongs to the text; in the
  // last the words stand among the header lines.
  for (const char* text :
       {"X: y\rContent-Transfer-Encoding: base64\r\n\r\nBuy pills",
        "Content-Transfer-Encoding: base64\r\n\r\nBuy pills, as many as you can get hold of",
        "X: y\r\n\rContent-Type: text/html\r\n\r\n<!-- x\r\nBuy pills", "X: y\r\nBuy pills\r\n\r\nHello"}) {
    TestMessage message(rules);
    judge(message, "From: a@b.example\r\n" + std::string(text));
    EXPECT_EQ(message.evidence.spamState, QX_SPAM) << text;
  }
}

TEST(Verdict, WhatIsReadAgainIsExaminedAsTheHostWants) {
  // The file is readable only without decoding. Thus in the first mail the second encoding, 7bit,
  // shows the PDF, and in the second mail only the inner message has it.
  const std::string type = "Content-Type: application/pdf; name=a.pdf\r\n",
                    encoding = "Content-Transfer-Encoding: ",
                    file = "\r\n%PDF-1.4\n1 0 obj<</S/JavaScript/JS(app.alert(1))>>endobj\n";
  for (const std::string& text : {type + encoding + "base64\r\n" + encoding + "7bit\r\n" + file,
                                  "Content-Type: message/rfc822\r\n\r\n" + type + file})
    for (const bool isExamined : {false, true}) {
      TestMessage message(
          "[^=SpamRegex]\n<150>script: (AdnAttach=^PDF:[a-z]+J)\n[^CheckEmbedded]\non: (Version=.)\n");
      // The host's choice must reach the second reading and the inner message, too. When it is
      // lost there, one of the two values of isExamined gives the wrong state.
      message.scan.pdfEnabled = isExamined;
      judge(message, "From: a@b.example\r\n" + text);
      EXPECT_EQ(message.evidence.spamState, isExamined ? QX_SPAM : QX_CLEAN) << text;
    }
}

TEST(Verdict, AReturnedHeaderIsNotToBlameForItsMissingBody) {
  // The header ends without a blank line, with an empty body, or after naming a type whose page
  // never comes. The rule gives 60 points, which leave a mail clean; points for a missing body on
  // top could tip it.
  for (const std::string rest : {"", "\r\n\r\n", "Content-Type: text/html\r\n"}) {
    TestMessage message("[^=SpamRegex]\n<60>all: (Version=.)\n[^CheckEmbedded]\non: (Version=.)\n");
    judge(message, withParts("--b\r\nContent-Type: text/rfc822-headers\r\n\r\nFrom: a@b.example\r\n" + rest));
    EXPECT_EQ(message.evidence.spamState, QX_CLEAN) << message.causes();
  }
}

TEST(Verdict, MessagesInsideAreScannedToSomeDepth) {
  std::string inner = "Subject: pills\r\n\r\nText\r\n";
  // Each round wraps the mail once more, and only the innermost subject has the word. With a limit
  // of 3, say, four wrappers would still give spam and five would not, so the loop runs one step
  // past the last depth that is read.
  for (uint32_t depth = 1; depth <= ScanLimits::embedDepth + 2; ++depth) {
    inner.insert(0, "Subject: fwd\r\nContent-Type: message/rfc822\r\n\r\n");
    TestMessage message(pillsAreSpam);
    judge(message, inner);
    EXPECT_EQ(message.evidence.spamState, depth <= ScanLimits::embedDepth + 1 ? QX_SPAM : QX_CLEAN) << depth;
  }
}

TEST(Verdict, MoreTextThanPeopleSendIsSpam) {
  const auto letters = [](int count, const std::string& text) {
    std::string all;
    while (count--) all += attached("hello") + text + "\r\n";
    return all;
  };
  // Size and number both matter. The digest has 200 letters of 33,000 bytes, about 6.6 million,
  // and passes; ten letters of 900,000 bytes, 9 million, don't, nor do 2000 tiny ones. The last
  // page is short, but its repeated type and lone CR allow several readings, each of which costs
  // its length again.
  const struct {
    const char* what;
    std::string parts;
    bool isTooMuch;
  } cases[] = {
      {"a digest", letters(200, repeated("and so on\r\n", 3'000)), false},
      {"long letters with links", letters(10, repeated("a.example ", 90'000)), true},
      {"many letters", letters(2000, ""), true},
      {"a long page in three encodings",
       "--b\r\nContent-Type: text/html\r\nContent-Type: text/html; a=b\r\n\r\nx\ry" +
           std::string(500'000, '.'),
       true},
  };
  for (const auto& c : cases) {
    TestMessage message(pillsAreSpam);
    EXPECT_EQ(judge(message, withParts(c.parts)), c.isTooMuch ? "Too many texts (100)" : "") << c.what;
  }
  TestMessage forwarded(pillsAreSpam);  // by a host that reads long mails whole
  forwarded.setParams("maxmsgsize=9000000");
  // 150 letters of 33,000 bytes make about 4.95 million, below the 9,000,000 that the parameter
  // allows.
  EXPECT_EQ(judge(forwarded, withParts(letters(150, repeated("and so on\r\n", 3'000)))), "");
}

TEST(Verdict, WhatOtherMailProgramsShowCountsToo) {
  const std::string spam = "Buy our very cheap pills today";
  const struct {
    const char* subject;
    std::string parts;
    bool isSpam;
  } cases[] = {
      {"fwd", "--b\r\n\r\n" + spam + "\r\n--b\r\nContent-Type: text/html\r\n\r\nHello\r\n", true},
      {"fwd", "--b\r\n\r\nHello\r\n--b\r\nContent-Type: message/rfc822\r\n\r\n\r\n" + spam, true},
      {"report", "--b\r\n\r\nHello\r\n--b\r\nContent-Type: message/rfc822\r\n\r\n\r\n" + spam, false},
      // What speaks for a reading doesn't for another one.
      {"fwd", "--b\r\n\r\nOur minutes say nothing new\r\n--b\r\nContent-Type: text/html\r\n\r\n" + spam,
       true},
  };
  for (const auto& c : cases) {
    TestMessage message(
        "[^=SpamRegex]\n<150>pills: (Content=pills)\n<-100>minutes: "
        "(Content=minutes)\n[^No-Letters]\nreport: "
        "(Subject=report)\n");
    std::string text = withParts(c.parts).replace(9, 3, c.subject);
    // As alternatives the parts are versions of one text, of which a mail program shows just one.
    text.replace(text.find("mixed"), 5, "alternative");
    EXPECT_EQ(judge(message, text), c.isSpam ? "^pills (150)" : "") << text;
    EXPECT_EQ(message.evidence.spamState, c.isSpam ? QX_SPAM : QX_CLEAN);
  }
}

TEST(Verdict, OwnSectionsJudgeWhatOtherProgramsShow) {
  for (const bool isFilled : {false, true}) {
    // The pattern finds a placeholder that nobody filled in, such as %FIRST_NAME%. It stands in
    // the plain version while the page says only Hello, so the section has to be tried on both.
    TestMessage message("[!SubstRegex]\n<150>%[A-Z]+_[A-Z]+%\n");
    std::string text =
        withParts("--b\r\n\r\nDear " + std::string(isFilled ? "Ann" : "%FIRST_NAME%") +
                  ", here are your minutes\r\n--b\r\nContent-Type: text/html\r\n\r\n<p>Hello\r\n");
    judge(message, text.replace(text.find("mixed"), 5, "alternative"));
    EXPECT_EQ(message.evidence.spamState, isFilled ? QX_CLEAN : QX_SPAM) << message.causes();
  }
}

TEST(Verdict, FilesMayBeInAnyScriptButNoSpam) {
  const std::string foreign =
                        "Здравствуйте, отправляю вам подписанный договор. Сообщите, пожалуйста, удобную дату "
                        "следующей встречи.",
                    spam = "Buy our very cheap pills";
  // The string attached hides the function of that name in this test. A file is known by its
  // disposition or just by a name in its type; without either the part is text to be read, and
  // there the foreign script counts.
  const std::string type = "Content-Type: text/plain; charset=utf-8", name = "; name=a.txt",
                    attached = "\r\nContent-Disposition: attachment; filename=a.txt";
  const struct {
    std::string file;
    bool isSpam;
  } cases[] = {
      {type + attached + "\r\n\r\n" + foreign, false},
      {type + name + "\r\n\r\n" + foreign, false},
      {type + "\r\n\r\n" + foreign, true},
      {type + attached + "\r\n\r\n" + spam, true},
      {type + name + "\r\n\r\n" + spam, true},
  };
  for (const auto& c : cases) {
    TestMessage message("[^=SpamRegex]\n<150>pills: (Content=pills)\n");
    // The greeting comes first, so that the part under test is not the first text of the mail.
    judge(message, withParts("--b\r\n" + type + "\r\n\r\nHello Ann\r\n--b\r\n" + c.file + "\r\n"));
    EXPECT_EQ(message.evidence.spamState, c.isSpam ? QX_SPAM : QX_CLEAN) << c.file << message.causes();
  }
}

TEST(Verdict, OutlookMayShowAnotherPage) {
  std::string page = "Subject: x\r\nContent-Type: text/html\r\n\r\n<!--[if !mso]><!-->";
  // The harmless page has 60 times 28, thus 1680 characters, and earns -100. Outlook shows only
  // the block for mso, which is a comment to others. Scored together the two would give 50 instead
  // of 150.
  for (int i = 0; i < 60; ++i) page += "The minutes of our meeting. ";
  page +=
      "<!--<![endif]--><!--[if mso]>Buy our very cheap pills today, as many as you can get hold of, and "
      "tell all your friends<![endif]-->";
  TestMessage message("[^=SpamRegex]\n<150>pills: (Content=pills)\n<-100>minutes: (Content=minutes)\n");
  EXPECT_EQ(judge(message, page), "^pills (150)");
}

TEST(Verdict, LettersInsideAreSpamOneByOne) {
  const auto letter = [](const std::string& text) {
    return "--b\r\nContent-Type: message/rfc822\r\n\r\nSubject: x\r\n\r\n" + text + "\r\n";
  };
  const std::string hello = "--b\r\n\r\nHello\r\n";
  for (const bool isSpam : {false, true}) {
    // The rule needs both words. In the clean mail "cheap" is in one letter and "pills" in the
    // other, so it would fire only if the texts of the letters were joined.
    TestMessage message("[^=SpamRegex]\n<150>both: (Content=cheap)+(Content=pills)\n");
    judge(message,
          withParts(hello + letter("A cheap bicycle") + letter(isSpam ? "cheap pills" : "Take your pills")));
    EXPECT_EQ(message.evidence.spamState, isSpam ? QX_SPAM : QX_CLEAN);
  }
}

TEST(Verdict, WhatComesBackMayBeInAnyScript) {
  const std::string letter =
      "--b\r\nContent-Type: message/rfc822\r\n\r\nSubject: hello\r\n"
      "Content-Type: text/plain; charset=utf-8\r\n\r\nЗдравствуйте, отправляю договор.\r\n";
  for (const char* subject : {"undelivered", "fwd"}) {
    // Both mails hold the same Cyrillic letter. When the subject tells of a returned mail, the
    // script of what came back must not turn the notification into spam.
    TestMessage message("[^CheckEmbedded]\non: (Version=.)\n[NOTIFICATION-SUBJECT]\nundelivered\n");
    message.scan.global.switches = message.scan.user.switches = QX_CHECK_NOTIFICATION;
    const bool returned = *subject == 'u';
    // The subjects differ in length from "fwd", which does no harm because nothing in the mail
    // depends on offsets.
    judge(message, withParts(letter).replace(9, 3, subject));
    EXPECT_EQ(message.evidence.spamState, returned ? QX_NOTIFICATION : QX_SPAM) << message.causes();
  }
}

}  // namespace
