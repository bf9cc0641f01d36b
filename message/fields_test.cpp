/*
 * Checks which values the numbered fields of a message give. The fixture tests set single facts by
 * hand and ask for one field at a time, which settles what missing, empty and repeated values do
 * and in which order values come. The later tests scan two whole messages with a small dictionary;
 * generated rules look up the fields, and the outcome is compared exactly with the text beside
 * each message. The last test compares a scan whose rules ask for a field early with one in which
 * they don't.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "core/lsh.h"
#include "core/spamcause.h"
#include "dictionary/regexfields.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAreArray;

// The fixture is itself a message, so a test can write to its facts and call its methods directly.
// GoogleTest builds a new one for each test, so facts set in one test don't reach the next.
struct Fields : testing::Test, TestMessage {
  using Values = std::vector<std::string>;
};

// Covers the overloads of give and the readers around them: a text gives at most one value, a list
// gives all it holds.
TEST_F(Fields, TextsGiveOneValueListsAll) {
  EXPECT_THAT(field("Subject"), IsEmpty());
  // A view of an empty text has a pointer, unlike the view before it was set, so the field now has
  // one value, which is empty.
  header.hdrSubject = toBlock("");
  EXPECT_THAT(field("Subject"), ElementsAre(""));
  // Far longer than the 4096 characters that NAME lets through, so only the beginning may come
  // back.
  const std::string name(980'000, 'a');
  header.hdrFrom = toBlock(name);
  EXPECT_THAT(field("From"), ElementsAre(name.substr(0, 4096)));

  EXPECT_THAT(field("AdnSubject"), IsEmpty());
  // The field reads the stored shape and doesn't work it out from the subject, so setting it by
  // hand is enough.
  shapes.adnSubject = "a a";
  EXPECT_THAT(field("AdnSubject"), ElementsAre("a a"));
  EXPECT_THAT(field("Hdr"), ElementsAre(""));  // one of those that are always there

  // The empty value and the second "a" have to survive, since lists are passed on without any
  // filter.
  for (const char* word : {"a", "", "a"}) mailboxes.emails.append(toBlock(word));
  EXPECT_THAT(field("Emails"), ElementsAre("a", "", "a"));
  body.tokens.append(toBlock("t"));
  EXPECT_THAT(field("Tokens"), ElementsAre("t"));
  // Words is made from two lists, and the one of the subject has to come first although both are
  // filled here by hand.
  body.subjectWords.append(toBlock("s"));
  body.words.append(toBlock("w"));
  EXPECT_THAT(field("Words"), ElementsAre("s", "w"));

  TBLOCKVECT values;
  // A negative number reads the same field as the positive one, so this adds "s" and "w".
  setRegexFields(-regexField("Words"), {}, values);
  // None of these has a reader: 0 is no field, 23, 31 and 34 are the entries with a null reader,
  // and the next is one past the end of the table. INT32_MIN is the number that can't be negated
  // as an int.
  for (const int id : {0, 23, 31, 34, kRegexFieldCount + 1, INT32_MIN, INT32_MAX})
    setRegexFields(id, {}, values);
  // Still the two values from Words: the calls in the loop have neither added any nor cleared the
  // list.
  EXPECT_EQ(values.count(), 2u);
}

TEST_F(Fields, StateOfTheScan) {
  // 120 and -7 make 113, which is written with at least four digits as "0113". The causes keep
  // their own numbers and the order in which they were added.
  evidence.add(120, "a");
  evidence.add(-7, "b");
  EXPECT_THAT(field("Score"), ElementsAre("0113;0000;0113"));
  EXPECT_THAT(field("SpamCause"), ElementsAre("a (120);b (-7)"));
  EXPECT_THAT(field("SpamState"), ElementsAre("1"));
  // The longest numbers that can occur, eleven characters each. They have to be written in full,
  // sign included, though ordinary scores are padded to four digits.
  evidence.score = evidence.subtotalA = evidence.subtotalB = evidence.spamState = INT32_MIN;
  EXPECT_THAT(field("Score"), ElementsAre("-2147483648;-2147483648;-2147483648"));
  EXPECT_THAT(field("SpamState"), ElementsAre("-2147483648"));
}

// The message and its three parts each hold a header X with a different value, so the value found
// tells where it was looked up.
TEST_F(Fields, HeadersByName) {
  BLOCKPART text, html, other;
  msg.headerLines.append(toBlock("X: m"));
  text.headerLines.append(toBlock("X: t"));
  html.headerLines.append(toBlock("X: h"));
  other.headerLines.append(toBlock("X: o"));
  msg.parts = {&text, &html, &other};
  EXPECT_THAT(field("@x"), ElementsAre("m"));
  // Without a main text the prefix isn't taken off, and the message has no header called "text-x".
  EXPECT_THAT(field("@text-x"), IsEmpty());  // there is no main text
  msg.textPart = &text;
  msg.htmlPart = &html;
  // Asked with a capital on purpose: the case of the prefix makes no difference, nor does that of
  // the header's name.
  EXPECT_THAT(field("@Text-x"), ElementsAre("t"));
  EXPECT_THAT(field("@html-x"), ElementsAre("h"));
  // The part called "other" is the only one that is neither the main text nor the main HTML.
  EXPECT_THAT(field("@other-x"), ElementsAre("o"));
  EXPECT_THAT(field("@all-x"), ElementsAre("m", "t", "h", "o"));
  // Without its hyphen "all" is no prefix but a name handed to findHeaderValues, which answers it
  // with whole header lines, and only with those of the message.
  EXPECT_THAT(field("@all"), ElementsAre("X: m"));
  // The parts are local variables, while the message belongs to the fixture and is destroyed
  // later. The pointers are taken out so that none is left to a part that is gone.
  msg.parts.clear();
  msg.textPart = msg.htmlPart = nullptr;
}

TEST_F(Fields, TheSendersAddress) {
  // The cases cover a capital at the end with nothing behind it, a small letter in front, words of
  // only two letters, and a digit that ends a word. "AbCd" has no "@", so all of it is the user
  // name.
  const struct {
    const char* address;
    const char* user;
    Values words;
  } cases[] = {
      {"JohnSmithX@a.example", "JohnSmithX", {"John", "Smith"}},
      {"jSmith@a.example", "jSmith", {"Smith"}},
      {"AbCd", "AbCd", {}},
      {"Bo2Abc@Example", "Bo2Abc", {"Abc"}},
  };
  for (const auto& c : cases) {
    mailboxes.fromMailbox.address = toBlock(c.address);
    EXPECT_THAT(field("User"), ElementsAre(c.user));
    EXPECT_EQ(field("AddrWords"), c.words) << c.address;
  }
  // A missing address gives a missing user name, and so no value instead of an empty one.
  mailboxes.fromMailbox.address = {};
  EXPECT_THAT(field("User"), IsEmpty());

  // The blanks around "a" go, but the empty line between the two names stays as a value of its
  // own.
  host.smtpAuthUser = toBlock(" a \r\n\r\nb");
  EXPECT_THAT(field("SmtpAuthUser"), ElementsAre("a", "", "b"));
}

TEST_F(Fields, Links) {
  EXPECT_THAT(field("Url"), IsEmpty());
  // Until this pointer is set, the fields of links are empty, as the line before shows. The links
  // added below go into the same list.
  links.linksInUse = &textContext.links;
  // One address of each kind: a scheme in capitals, no scheme, https, and a mail address. The
  // strings aren't const because links.add takes a writable block.
  std::string texts[] = {"HTTP://a.example/p?q", "www.b.example", "https://c.example/", "mailto:d@e.example"};
  const char* labels[] = {"Here", "here", "there", "x"};
  for (int i = 0; i < 4; ++i) {
    WBLOCK url = writable(texts[i]);
    textContext.links.add(url, toBlock(labels[i]), nullptr);
  }
  EXPECT_THAT(field("Url"), ElementsAre("HTTP://a.example/p?q", "www.b.example", "https://c.example/",
                                        "mailto:d@e.example"));
  // The https and mail links are left out, and a scheme is cut off only where one is written.
  EXPECT_THAT(field("Http"), ElementsAre("a.example/p?q", "www.b.example"));
  EXPECT_THAT(field("Host"), ElementsAre("a.example", "www.b.example", "c.example", "e.example"));
  EXPECT_THAT(field("HttpHost"), ElementsAre("a.example", "c.example"));
  // Only the first address has a query; the others add no empty values, since this field asks for
  // "filled".
  EXPECT_THAT(field("UrlParam"), ElementsAre("q"));
  // "here" is the same text as "Here" when case is ignored, so only the first is kept.
  EXPECT_THAT(field("Linktext"), ElementsAre("Here", "there", "x"));
}

TEST_F(Fields, Relays) {
  // Both records are made before rcvd is pointed at one of them below, since a later change of
  // size could move them and leave the pointer dangling.
  relays.received.resize(2);
  relays.received[0].shape = "first relay";
  relays.received[1].shape = "last relay";
  EXPECT_THAT(field("AdnRec"), ElementsAre("last relay", "first relay"));  // as in the header
  EXPECT_THAT(field("AdnRcvd"), IsEmpty());
  relays.rcvd = &relays.received[0];
  EXPECT_THAT(field("AdnRcvd"), ElementsAre("first relay"));
  // The relay is known by now, but its "from" part is still missing, so there is no value yet.
  EXPECT_THAT(field("RcvdFrom"), IsEmpty());
  relays.received[0].fromPart = toBlock("a");
  EXPECT_THAT(field("RcvdFrom"), ElementsAre("a"));
}

// A dictionary written as text, with entries that let the messages below fill their fields.
// "ClusterSize:X-Size", for one, is why the header "X-Size: 7" gives ClusterSize the value 7.
// [^Fields] has to stay last, because the test appends its rules to the end of this text, and
// [^AutoProfils] is searched for by name as the place for early rules.
constexpr const char* fieldRules = R"(
[$TLD]
com
org
[#HdrFieldNames]
F:From
S:Subject
[:HdrAdnContentType]
t:^text/plain
h:^text/html
[:AdnLines]
g:^Dear
[!BodyAnswers]
<0>^Note
[UnsubWords]
unsubscribe
[#RegexFieldByHeader]
ClusterSize:X-Size
[^HeaderSpamCause]
on: (Version=.)
[^AutoProfils]
Shop: (Subject=pills)
[&Groups]
<120>Pills
[Pills-Group]
<100>pills
[#param]
version=7.5
[^Fields]
)";

// What the mail server knows of the delivery, one "name=value" to a line. Param lists these lines,
// and SmtpFrom gives the sender without the angle brackets.
constexpr const char* envelope =
    "inet=192.0.2.7\nhelo=mx.shop.com\nmailfrom=<jo@shop.com>\nrcptto=ann@home.org\nauth_user=jo";

// Turns a cause into the form that the X-Cause header of the first message carries. The plain text
// is expected back as the value of HeaderSpamCause.
std::string coded(const char* cause) {
  STR code;
  QMSpamCause::Crypt(toBlock(cause), code);
  return code;
}

// Messages, and what rules find in each that they didn't in those before: the start of each value, by field.
const struct {
  // "found" has one line for each field, in the order of the rules, with each value in brackets.
  // Long values end where the range [:50] of the rule cuts them, which leaves 51 characters: the
  // first Received value stops at "id B2; M".
  std::string message, found;
} messages[] = {
    {R"(Received: from mx.shop.com by in.home.org with ESMTP id B2; Mon, 1 Jan 2024 10:00:05 +0000
Received: from Pc7 by mx.shop.com with SMTP id A12 for <ann@home.org>; Mon, 1 Jan 2024 10:00:03 +0000
Date: Mon, 1 Jan 2024 10:00:00 +0000
From: "Jo Fox" <JoeFoxy@mail.shop.com>
To: ann@home.org
Cc: bob@home.org
Reply-To: sales@shop.com
Sender: list@shop.com
Subject: [SPAM] Cheap pills
Message-ID: <a12@shop.com>
X-Mailer: Mailer 2
User-Agent: Agent 3
X-MimeOLE: Produced By 4
Thread-Index: AcKhsjNEVWZ3iJmqu8zd7v8AEQ==
Content-Type: text/plain; charset=utf-8; boundary="=_b5"
Content-Transfer-Encoding: 7bit
List-Unsubscribe: <mailto:out@list.com>
Hdr: red
X-Size: 7
X-Cause: )" +
         coded("Ostrel 1;x=y") +
         R"(

Dear +12025550123, to unsubscribe: http://shop.com/a?c=1
---- Note ----
To: a
Cc: b

End
)",
     R"(Hdr [FS@t?0????]
From ["Jo Fox" <JoeFoxy@mail.shop.com>]
FromDom [shop.com]
Domain [shop.com]
Ip [192.0.2.7]
Phone [2025550123]
Emails [JoeFoxy@mail.shop.com] [sales@shop.com] [list@shop.com]
Id [a12@shop.com]
Bound [=_b5]
Subject [Cheap pills]
AdnFrom ["mc ml" <W0cmL@L.L.com>]
Charset [utf-8] [utf-8]
Content [Dear +12025550123, to unsubscribe: http://shop.com/]
FirstLine [Dear +12025550123, to unsubscribe: http://shop.com/]
LastLine [End]
@Hdr [red]
Mailer [Mailer 2]
ContentType [text/plain; charset=utf-8; boundary="=_b5"]
MimeType [text/plain]
Tags [mp]
Host [shop.com]
HttpHost [shop.com]
SpamState [1]
SpamCause [*Pills (120)]
Received [from mx.shop.com by in.home.org with ESMTP id B2; M] [from Pc7 by mx.shop.com with SMTP id A12 for <ann@h]
AdnRec [from host by host with esmtp id;DATE] [from by host with smtp id for <@>;DATE]
Rcvd [from Pc7 by mx.shop.com with SMTP id A12 for <ann@h]
AdnRcvd [from by host with smtp id for <@>;DATE]
Labo [from mx.shop.com by in.home.org with ESMTP id B2; M]
AdnLabo [from host by host with esmtp id;DATE]
AdnId [mmm@]
AdnBound [=_ld]
AdnText [c+d,ll:ze----c----ea:lea:leea]
Unsub [mailto:out@list.com] [http://shop.com/a?c=1]
Thid [AcKhsjNEVWZ3iJmqu8zd7v8AEQ==]
AdnThid [s==]
ById [A12]
AdnById [udd]
Addr [JoeFoxy@mail.shop.com]
Alias [Jo Fox]
User [JoeFoxy]
UrlParam [c=1]
Date [Mon, 1 Jan 2024 10:00:00 +0000]
Agent [Agent 3]
To [ann@home.org]
AdnRecip [qccb=e#e/D]
Counts [H1I0C0P1R2B0G0Z0A0]
AddrWords [Joe] [Foxy]
Replyto [sales@shop.com]
Encoding [7bit]
AdnSubject [cllll lllll]
Ole [Produced By 4]
UrlPath [a]
RcvdFrom [Pc7]
AdnRcvdFrom [s]
RcvdBy [mx.shop.com]
AdnRcvdBy [l.l.l]
RcvdWith [SMTP]
AdnRcvdWith [SMTP]
Words [Cheap] [pills] [Dear] [12025550123,] [to] [unsubscribe] [http://shop.com/a?c=1] [Note] [To] [a] [Cc] [b] [End]
AdnDates [2###9######]
AdnLines [g###0#]
LineWords [412201]
CharCounts [000000000050000000000000000000008000000000011813233]
AdnCharCounts [0000000000x000000000000000000000x0000000000xxxxxxxx]
Lines [Dear +12025550123, to unsubscribe: http://shop.com/] [---- Note ----] [To: a] [Cc: b] [] [End]
Tokens [to] [cc]
Score [0120;0000;0120]
Cc [bob@home.org]
AdnParts [t]
For [ann@home.org]
PartMimeType [text/plain]
LinkTags [#Hw]
Profil [Shop]
Param [inet=192.0.2.7] [helo=mx.shop.com] [mailfrom=<jo@shop.com>] [nb_rcptto=1] [rcptto=ann@home.org] [auth_user=jo]
UnsubText [unsubscribe: ]
Sender [Jo Fox]
AdnSize [0t0]
FromHost [mail.shop.com]
SenderEmail [list@shop.com]
SmtpHelo [mx.shop.com]
SmtpFrom [jo@shop.com]
SmtpTo [ann@home.org]
AdnUrl [llll.com/l?l=d]
AdnUrl2 [llll.com/l?l=d:00]
Url [http://shop.com/a?c=1]
UrlEx [http://shop.com/a?c=8] [http://shop.com/a] [shop.com/a?c=1] [shop.com/a]
Http [shop.com/a?c=1]
QXPattern [4AD524EC25E4FB34EEC38B9EF4192C01]
Tld [com]
AnswerSep [Note]
HeaderSpamCause [Ostrel 1;x=y]
ClusterSize [7]
Source [Received: from mx.shop.com by in.home.org with ESMT]
SourceText [Dear +12025550123, to unsubscribe: http://shop.com/]
RawHdr [FS@t?0???]
UnsubDomain [list.com] [shop.com]
ProtoDomain [shop.com] [shop.com]
AlphaSubject [cheappills]
AlphaAlias [jofox]
QxgniUrl [http://shop.com/a?c=1]
FromUserId [674F33841E2309FFDD24C85DC3B999DE]
ToUserId [375B5F5E8854220DF5C65D1BE92AD7D1]
EmailDomain [shop.com] [shop.com] [shop.com]
WordGroup [[Pills-Group] (SubjectWords) 100 : pills]
SortHdr [FS@t?0????]
Version [7.5 (01.423.00)]
UnsubHeaderUrl [mailto:out@list.com]
UnsubTextUrl [http://shop.com/a?c=1]
SenderPattern [shop.com@192.0.2]
SmtpIp [192.0.2.7]
LoSeHa [a2ee2b7aa228c3a771681022810219b45cca25a52154d5d5262]
DomainPattern [shop.com##]
UnsubEmail [out@list.com]
SmtpAuthUser [jo]
)"},
    {R"(Content-Type: multipart/mixed; boundary=b

--b
Content-Type: text/html

<title>News</title><meta name=generator content=Maker><style>p {color:red}</style><!--hid--><foo>
<table class=c1 name=n1><font color=white>unseen</font> unsubscribe <a href="http://out.com/">here</a>
<a href="http://w.com/go"><img src="http://i.com/x/z.gif" alt=Pic></a><img src="cid:one">
<div itemscope itemtype="http://schema.org/Order"><b itemprop=n>1</b></div>
--b
Content-Type: image/gif
Content-ID: <one>
Content-Transfer-Encoding: base64

R0lGODlhLAEUAAAA
--b
Content-Type: text/html
Content-Disposition: attachment; filename="Info 1.htm"

<a href="http://in.org/">x</a><a href="mailto:me@post.org">y</a>
--b
Content-Type: application/zip
Content-Disposition: attachment; filename="b.zip"
Content-Transfer-Encoding: base64

UEsDBBQAAAAAAAAAIViDFtyMAQAAAAEAAAAEAAAAYS5qc3hQSwECFAAUAAAAAAAAACFYgxbcjAEAAAABAAAABAAAAAAAAAAAAAAAAAAA
AAAAYS5qc1BLBQYAAAAAAQABADIAAAAjAAAAAAA=
--b--
)",
     R"(Cid [one]
Html [/TI/MT/ST/CM/NO/TA/FT,col=white/TX/ft/TX/A/TX/a/A/I]
Table [TA/TX/IM/IM]
Class [c1]
Name [generator] [n1]
Generator [Maker]
Multipart [mixed]
Filename [Info 1.htm] [b.zip]
AdnCid [lll]
AdnHtml [/TI/MT/ST/CM/NO/TA/FT,col=white/TX/ft/TX/A/TX/a/A/I]
AdnTable [TA/TX/IM/IM]
Comments [hid]
HtmlTags [<meta name=generator content=Maker>] [<table class=c1 name=n1>] [<font color=white>] [<a href="http://out.com/">] [<a href="http://w.com/go">] [<img src="http://i.com/x/z.gif" alt=Pic>] [<img src="cid:one">] [<div itemscope itemtype="http://schema.org/Order">] [<b itemprop=n>]
ImgSize [G300x020]
BadTag [<foo>]
AdnFilename [] [clll d.lll] [l.lll]
TagParam [font.color=white] [b.itemprop=n]
AdnTagParam [font.color=white,b.itemprop=n]
ImgPath [x/z.gif]
ImgWeight [0]
AttExt [htm] [js]
Linktext [here] [!%IMG%!]
Invisible [unseen]
Style [p{color:red} ]
AdnAttach [GIF::] [/A/TX/a/A/TX/a] [ZIP:1:JS:L=1:V=0:R=0:F=0]
ImgFile [z.gif] [one]
ImgLink [!z.gif:go]
Zip [@b.zip:0a.js]
ImgDomain [i.com]
Title [News]
AttachUrl [http://in.org/] [mailto:me@post.org]
Img [http://i.com/x/z.gif]
ImgEx [i.com/x/z.gif] [i.com/x]
EmailMarkup [{"@context":"http://schema.org","@type":"Order","n"]
ImgAlt [Pic]
SourceHtml [<title>News</title><meta name=generator content=Mak]
AttachHash [C295C091BF624CF06B0E9C4E8AF72CD3] [1A61B3E4C52157DA592A0F9D305B1464] [A974FB188F53437708AF2F0CCF08A0D2]
AttachEmail [me@post.org]
QxgniImg [http://i.com/x/z.gif]
AttachDomain [in.org]
AttachEmailDomain [post.org]
UnsubHtmlUrl [http://out.com/]
ImgHost [i.com]
AlphaFilename [] [info#htm] [bzip]
)"},
};

// Reads a message in the same way for both tests below. Hashing is prepared and switched on and
// the envelope is handed over before read, so that the reading can already make use of them.
void scan(TestMessage& message, const std::string& text) {
  LshInitFastPermuts();
  message.scan.lshEnabled = true;
  message.setParams(envelope);
  message.read(text);
  // The word group and the cause are put in by hand after the reading. They account for the
  // expected values of WordGroup, for "*Pills (120)" in SpamCause and for "0120;0000;0120" in
  // Score.
  message.evidence.wordGroup.append(toBlock("[Pills-Group] (SubjectWords) 100 : pills"));
  message.evidence.add(120, "*Pills");
}

// Numbers of fields start at 1, so adding that of MSOFMacro to begin() ends the range just behind
// this name and takes it in.
TEST(FieldsInRules, EachIsFound) {
  // The fields that these messages were written for; newer ones are tested with their facts.
  std::set<std::string_view> missing(regexFieldNames.begin(),
                                     regexFieldNames.begin() + regexField("MSOFMacro"));
  // "missing" is carried from one message to the next. Fields found in the first get no rule for
  // the second, which is why the second list holds only new ones.
  for (const auto& m : messages) {
    std::string rules = fieldRules;
    // Writes a rule such as "Subject: (Subject[:50]=^)", named after its field. The pattern "^"
    // fits any text, even an empty one, so the rule holds as soon as the field has a value. That
    // is how AdnFilename can show an empty value as "[]".
    for (const std::string_view name : regexFieldNames)
      if (missing.contains(name)) rules.append(name).append(": (").append(name).append("[:50]=^)\n");
    TestMessage message(rules);
    scan(message, m.message);

    std::string found;
    // The pointer is used without a test, which relies on the dictionary having this section.
    const TQKSECTION& section = *message.dico->sectionByName("Fields");
    for (const TQKLINE& line : message.dico->lines(&section)) {
      TBLOCK name;
      TBLOCKVECT values;
      // Besides the answer, this fills in the name of the rule, which is also that of the field,
      // and the values that fitted. Fields without a value are passed over and stay in "missing".
      if (!message.rules.holds(section, line, name, &values)) continue;
      found.append(name.view());
      for (const std::string& value : texts(values)) found += " [" + value + ']';
      found += '\n';
      missing.erase(name.view());
    }
    // The whole list is compared as one text, so a changed value, an extra field or another order
    // makes the test fail.
    EXPECT_EQ(found, m.found);
  }
  // Three of the past, one that no header can fill, and texts of documents that aren't read yet.
  EXPECT_THAT(missing, ElementsAre("AdnTab", "AttachText", "Lang", "List", "Locu", "MSOFMacro"));
}

// Rules of this section are asked when only the header is known, and again in the end.
TEST(FieldsInRules, AskingEarlyChangesNoFact) {
  constexpr std::string_view section = "[^AutoProfils]\n";
  // The position just behind the section's title line, so that the rule put in there becomes the
  // first of that section.
  const size_t place = std::string_view(fieldRules).find(section) + section.size();
  for (const auto& m : messages) {
    // "all" is scanned once with the plain dictionary and serves as the measure. "asked" is set up
    // again with Init for each field, because its dictionary changes each time.
    TestMessage all(fieldRules), asked;
    scan(all, m.message);
    for (const std::string_view view : regexFieldNames) {
      // Puts in a rule such as "a: (Subject=.)", whose only purpose is to have the field read
      // while the scan is still going on.
      const std::string name(view), source = std::string(fieldRules).insert(place, "a: (" + name + "=.)\n");
      asked.Init(nullptr, testDictionary(source.c_str()), nullptr);
      scan(asked, m.message);
      // The order of the values is left open on purpose; each value has to be there, and as often
      // as in the other scan.
      EXPECT_THAT(asked.field(name.c_str()), UnorderedElementsAreArray(all.field(name.c_str()))) << name;
    }
  }
}

}  // namespace
