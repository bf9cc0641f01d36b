/*
 * Runs small messages through checkMessageId, and at the end through checkForgedMailer, and
 * compares the causes found with the expected text. A case gives the id and whatever differs from
 * a plain message; textOf() builds the message from it and expectCauses() checks a whole table,
 * with a dictionary if the check needs one. Most tables set a case that counts beside near misses
 * that differ in one detail, so that each condition is seen to matter. Times in the ids are tied
 * to the Date of the case: who changes one has to work out the other again.
 */
#include "checks/messageid.h"

#include "checks/testcheck.h"

namespace {

// From Ann Miller to Joe, on Monday, 1 July 2024, at 10:00:01 UTC, unless the case says otherwise.
struct IdCase {
  // The causes are written as "Name (points)" and joined by ";" in the order in which they are
  // found. An empty text means that nothing may be found.
  const char *id, *causes;
  const char* more = "";  // fields
  const char* from = "Ann Miller <ann@a.com>";
  const char* date = "Mon, 01 Jul 2024 10:00:01 +0000";
};

// Every field in "more" must bring its own line end: the "\r\n" behind it makes the empty line
// that closes the header.
std::string textOf(const IdCase& c) {
  return std::string("From: ") + c.from + "\r\nTo: joe@b.com\r\nDate: " + c.date + "\r\nMessage-ID: <" +
         c.id + ">\r\n" + c.more + "\r\nHello\r\n";
}

void expectCauses(std::initializer_list<IdCase> cases, const char* dictionary = "") {
  for (const IdCase& c : cases)
    EXPECT_EQ(causesOf(checkMessageId, textOf(c), dictionary), c.causes) << c.id << '\n' << c.more << c.from;
}

TEST(MessageId, HasTheWrongHost) {
  constexpr char apple[] = "X-Mailer: Apple Mail (2.1)\r\n";
  constexpr char viaList[] =
      "X-Mailer: Apple Mail (2.1)\r\nList-Post: <mailto:talk@a.com>\r\nReply-To: Joe <joe@b.com>\r\n";
  constexpr char relay[] =
      "Received: from 8.8.4.4 (HELO pc.a.com) by b.com with esmtp () id 1AbcDe for joe@b.com; "
      "Mon, 01 Jul 2024 10:00:01 +0000\r\n";
  // The first group has Joe write to himself, the second is on Apple Mail. In the third, the id at
  // "Ann" counts only with both the relay and a name that begins with Ann; in the last, the case
  // of the user part decides.
  expectCauses({
      {"1.2@a.com", ""},
      {"1ab2joe@b.com", "SMI (300)", "", "joe@b.com"},
      {"joe@b.com", "", "", "joe@b.com"},
      {"1.ab2joe@b.com", "", "", "joe@b.com"},
      {"1ab2joe@b.com", ""},
      {"01234567-89AB-CDEF-0123-456789ABCDEF@b.com", "Fgd AMI (300)", apple},
      {"01234567-89AB-CDEF-0123-456789ABCDEF@a.com", "", apple},
      {"01234567-89AB-CDEF-0123-456789ABCDEF@b.com", "", apple, "joe@b.com"},
      {"01234567-89AB-CDEF-0123-456789ABCDEF@b.com", "", viaList, "Joe via talk <talk@a.com>"},
      {"01234567-89AB-CDEF-0123-456789ABCDEF@b.com", "Fgd AMI (300)", viaList, "Joe <other@a.com>"},
      {"000501dacb9d$6f645000$0a01a8c0@Ann", "SMI2 (300)", relay, "Ann Miller <ann@a.com>"},
      {"000501dacb9d$6f645000$0a01a8c0@Ann", "", "", "Ann Miller <ann@a.com>"},
      {"000501dacb9d$6f645000$0a01a8c0@Ann", "", relay, "Joe Miller <ann@a.com>"},
      {"word.Ann@c.com", "SMI4 (300)", "", "Ann <Ann@a.com>"},
      {"word.Ann@c.com", "", "", "Ann <ann@a.com>"},
  });
}

TEST(MessageId, HasTheShapeOfATool) {
  // The expression is matched with the shape of the id, not with the id: "123456@" fits "d+@"
  // though it has no d. The name before the colon ends up in the cause.
  constexpr char tools[] = "[:AdnIdRegex]\nTool:^d+@\n";
  expectCauses({{"123456@a.com", "AdnId-Tool (300)"}, {"x123456@a.com", ""}}, tools);
}

TEST(MessageId, HasTheSendersUserAsHost) {
  constexpr char names[] = "[$EmailNames]\nann\nmiller\n", id[] = "0123456789ABCDEF0123456789ABCDEF@joe7";
  // The host "joe7" is the user part in all cases but the last. The others vary the last name
  // (known, missing, unknown) and add an In-Reply-To, which stops the check.
  expectCauses(
      {
          {id, "SMI3 (300)", "", "Ann Miller <joe7@a.com>"},
          {id, "LowSMI3 (50)", "", "Ann <joe7@a.com>"},
          {id, "", "", "Ann Unknown <joe7@a.com>"},
          {id, "", "In-Reply-To: <1@b.com>\r\n", "Ann Miller <joe7@a.com>"},
          {id, "", "", "Ann Miller <ann7@a.com>"},
      },
      names);
}

// Ids and boundaries of Outlook hold the time in two words: steps of 100 nanoseconds since 1601.
#define TEN_O_CLOCK "01dacb9d$6ffce680"
// Half an hour is 18,000,000,000 steps, in hex 4 and 30e23400. Added to the words of ten o'clock,
// this gives a0df1a80 in the low word and turns 9d into a1 in the high one.
#define HALF_PAST_TEN "01dacba1$a0df1a80"
// Two hours are 10 and c388d000 in hex. The low words add up to more than 32 bits, so one is
// carried: 9d + 10 + 1 = ae.
#define TWELVE "01dacbae$3385b680"
// The bytes stand in reverse: 0a, 01, a8, c0 read from the back are 192, 168, 1 and 10.
#define ADDRESS "$0a01a8c0@"  // 192.168.1.10

TEST(MessageId, IsMalformed) {
  constexpr char thread[] = "Thread-Index: AdrLnW/85oBXd6cZSV+SmXRBhbE6ww==\r\n";
  // The "z" puts a letter that is no hex digit into the time. That counts in In-Reply-To as well,
  // whereas the address ffffffff counts only in the message's own id. A Thread-Index excuses the
  // bad time.
  expectCauses({
      {"0005" TEN_O_CLOCK ADDRESS "pc", ""},
      {"0005z1dacb9d$6ffce680" ADDRESS "pc", "Vonty2 (500)"},
      {"0005z1dacb9d$6ffce680" ADDRESS "pc", "", thread},
      {"0005" TEN_O_CLOCK "$ffffffff@pc", "Vonty2 (500)"},
      {"1.2@a.com", "Vonty2 (500)", "In-Reply-To: <0005z1dacb9d$6ffce680" ADDRESS "pc>\r\n"},
      {"1.2@a.com", "", "In-Reply-To: <0005" TEN_O_CLOCK "$ffffffff@pc>\r\n"},
      {"0005" TEN_O_CLOCK "$04030205@pc", "Vonty2 low (50)"},
  });
  // Built by hand, since expectCauses() can't set another recipient: this To, with a display name,
  // stands before the one from textOf(). The id that costs 500 above then yields no cause.
  TestMessage message;
  message.read("To: Joe Miller <joe.miller@b.com>\r\n" + textOf({"0005z1dacb9d$6ffce680" ADDRESS "pc", ""}));
  checkMessageId(message, message.evidence);
  EXPECT_EQ(message.causes(), "");
}

TEST(MessageId, DiffersFromOutlooksBoundary) {
// The next test uses this macro, too.
#define OUTLOOK "X-Mailer: Microsoft Outlook Express 6.00\r\n"
#define PARTS(kind, boundary) \
  "Content-Type: multipart/" kind "; boundary=\"----=_NextPart_000_" boundary "\"\r\n"
  // 70957D00 is 989680 in hex, or 10,000,000 steps, above 6FFCE680: that boundary is one second
  // younger than the id. Ids with "0005" pass with it and fail with an equal or older time; those
  // with "0000" fail with it under "alternative", or under "mixed" when the zone is -0500.
  expectCauses({
      {"0005" TEN_O_CLOCK ADDRESS "pc", "", OUTLOOK PARTS("mixed", "0002_01DACB9D.70957D00")},
      {"0005" TEN_O_CLOCK ADDRESS "pc", "Qrt (300)", OUTLOOK PARTS("mixed", "0002_01DACB9D.6FFCE680")},
      {"0005" HALF_PAST_TEN ADDRESS "pc", "Qrt (300)", OUTLOOK PARTS("mixed", "0002_01DACB9D.6FFCE680"),
       "Ann <ann@a.com>", "Mon, 01 Jul 2024 10:30:01 +0000"},
      {"0005" TEN_O_CLOCK ADDRESS "pc", "", PARTS("mixed", "0002_01DACB9D.6FFCE680")},
      {"0000" TEN_O_CLOCK ADDRESS "pc", "Qrt2 (300)", OUTLOOK PARTS("alternative", "0001_01DACB9D.70957D00")},
      {"0000" TEN_O_CLOCK ADDRESS "pc", "", OUTLOOK PARTS("mixed", "0001_01DACB9D.70957D00")},
      {"0000" TEN_O_CLOCK ADDRESS "pc", "Wox (300)", OUTLOOK PARTS("mixed", "0001_01DACB9D.70957D00"),
       "Ann <ann@a.com>", "Mon, 01 Jul 2024 05:00:01 -0500"},
  });
}

TEST(MessageId, HasAnotherTimeThanTheDate) {
  constexpr char ann[] = "Ann <ann@a.com>",
                 from[] = "Received: from abc12 by b.com; Mon, 1 Jul 2024 10:00:01 +0000\r\n";
  // 12:00:01 +0200 is 10:00:01 UTC, so an id of twelve o'clock UTC holds the local time as if it
  // were UTC. For Vonty6 the seconds between id and Date matter: 7199 and 7198, almost two full
  // hours, count, but 7197 don't, nor do 61.
  expectCauses({
      {"0005" TWELVE ADDRESS "pc", "Vonty4 (300);Vonty6 (300)", "", ann, "Mon, 01 Jul 2024 12:00:01 +0200"},
      {"0005" TEN_O_CLOCK ADDRESS "pc", "", "", ann, "Mon, 01 Jul 2024 12:00:01 +0200"},
      {"1000" TEN_O_CLOCK ADDRESS "pc", "Vonty4 (300)", OUTLOOK},
      {"1000" TEN_O_CLOCK ADDRESS "pc", ""},
      {"0000" TEN_O_CLOCK ADDRESS "abc12", "Vonty5 (300)"},
      {"0000" TEN_O_CLOCK ADDRESS "abc12", "", from},
      {"0001" TEN_O_CLOCK ADDRESS "abc12", ""},
      {"0005" TWELVE ADDRESS "pc", "Vonty6 (300)"},
      {"0005" TWELVE ADDRESS "pc", "Vonty6 (300)", "", ann, "Mon, 01 Jul 2024 10:00:02 +0000"},
      {"0005" TWELVE ADDRESS "pc", "", "", ann, "Mon, 01 Jul 2024 10:00:03 +0000"},
      {"0005" TEN_O_CLOCK ADDRESS "pc", "", "", ann, "Mon, 01 Jul 2024 10:01:01 +0000"},
      // No time is read from short ones.
      {"l5k6mb$h1s$1@news.a.com", "", "", ann, "Mon, 01 Jul 2024 10:00:00 +0000"},
  });
}

TEST(MessageId, BeginsWithTheTimeOrHasItInside) {
  constexpr char list[] = "X-Mailer: Mozilla 4.7\r\nList-Id: <l.a.com>\r\n";
  // 66827E21 is 1719828001 in hex, the very second of the Date; 66811E91 is 90000 seconds, or 25
  // hours, earlier. The Squirrel id with 1719428001 is 400000 seconds off, and the one with "x"
  // has no time at all.
  expectCauses(
      {
          {"66827E21.1040600@a.com", "", "X-Mailer: Mozilla 4.7\r\n"},
          {"66811E91.1040600@a.com", "Mirta (300)", "X-Mailer: Mozilla 4.7\r\n"},
          {"66811E91.1040600@a.com", "Mirta (300)", "User-Agent: Thunderbird 1.5\r\n"},
          {"66811E91.1040600@a.com", "", "User-Agent: Thunderbird 1.5\r\nIn-Reply-To: <1@b.com>\r\n"},
          {"66811E91.1040600@a.com", "", list},
          {"66811E91.1040600@a.com", ""},
          {"1.1719828001.squirrel@a.com", ""},
          {"1.1719428001.squirrel@a.com", "Forged Squirrel Id (200)"},
          {"1.x.squirrel@a.com", "Forged Squirrel Id (200)"},
      },
      "[!HdrMailingList]\n<10>^List-Id\n");
  // A rule of this name in the dictionary switches the cause off for ids that it fits.
  expectCauses({{"1.x.squirrel@a.com", ""}}, "[^No-FdgSquirrelId]\nx: Id=x\n");
}

TEST(MessageId, HidesTheRecipient) {
  // Upper case matters in the first kind, and a single changed character spoils either kind. More
  // characters may follow the first kind, but the second must not lose its last one.
  expectCauses({
      {"056F746A456733687472@a.com", "Pelvo (300)"},
      {"056F746A456733687472AB$1@a.com", "Pelvo (300)"},
      {"056F746A456733687473@a.com", ""},
      {"056f746a456733687472@a.com", ""},
      {"YW05bFFHSXVZMjl0@a.com", "Pelvo2 (300)"},
      {"YW05bFFHSXVZMjl@a.com", ""},
      {"YW05bFFHSXVZMjl1@a.com", ""},
  });
}

TEST(ForgedMailer, IsSylpheed) {
  const struct {
    const char* id;
    bool forged;
    const char* mailer = "Sylpheed 3.7";
  } cases[] = {
      {"20240701100000.1a2b3c4d.ann@a.com", false},
      {"20240701100000.1A2B3C4D.ann@a.com", true},
      {"20240701100000.1x.ann@a.com", true},
      {"20240615100000.1a2b3c4d.ann@a.com", true},
      {"20249901100000.1a2b3c4d.ann@a.com", true},
      {"2024070110000.1A2B3C4D.ann@a.com", false},
      {"20240701100000@a.com", false},
      {"20240701100000.1X.ann@a.com", false, "Claws Mail 4"},
  };
  // The id needs 14 digits of time before its form is judged: with 13, even upper case passes.
  // After them, capitals, an "x", a day 16 days before the Date or a month 99 give it away, but
  // only if the mailer is Sylpheed.
  for (const auto& c : cases) {
    // The string needs a name of its own, since the case keeps just a pointer into it.
    const std::string mailer = std::string("X-Mailer: ") + c.mailer + "\r\n";
    EXPECT_EQ(causesOf(checkForgedMailer, textOf({c.id, "", mailer.c_str()})),
              c.forged ? "Fgd Sylpheed (300)" : "")
        << c.id;
  }
}

}  // namespace
