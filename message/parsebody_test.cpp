/*
 * Checks the facts that parsing a body yields, by reading small messages and comparing named
 * fields, tags or counts with what is expected. Most messages are put together by text(), html(),
 * parts() and part(), which share one sender and one boundary, and are read with a small
 * dictionary that decides which separators, footers and top-level domains are known. Two tests
 * bring dictionaries of their own. Some set envelope values between the two halves of the parse,
 * repeat a sampling, or time large bodies that are built to be slow.
 */
#include <gmock/gmock.h>

#include "message/stages.h"
#include "message/testmessage.h"

using testing::ElementsAre;

namespace {

// Expected values below depend on these lines. The letters before the colons show up in shapes: a
// multipart with a plain and an HTML part gives "mph" in AdnParts, and a link text "click here"
// puts the c of ^click into AdnUrl2. Both "example" and "co.example" are listed, so that a test
// can tell whether the longer ending wins. A change here can break cases far below.
constexpr const char* dictionary = R"(
[$TLD]
com
example
co.example
[!BodyAnswers]
<100>(?i)^original message
<0>^Note
[!BodyUseless]
<1>^List footer
[#AntiVirusLines]
--
no wirus here
scanned for viruses
no virus
[:HdrAdnContentType]
p:^text/plain
h:^text/html
m:^multipart/
g:^image/
[:AdnLines]
g:^Dear
[:AdnUrlText]
c:^click
)";

// The extra header lines stand between the fixed Message-ID and From and must bring their own line
// ends. A case that gives one of these fields itself therefore has it twice: its Message-ID comes
// after the fixed one, its From before.
std::string text(const std::string& body, const std::string& header = "") {
  return "Message-ID: <1@id>\r\n" + header + "From: Jo <fox@mail.sender.com>\r\n\r\n" + body;
}
std::string html(const std::string& body, const std::string& header = "") {
  return text(body, "Content-Type: text/html\r\n" + header);
}
// Adds the closing delimiter, so the body must consist of pieces from part(), which use the same
// boundary b. Text before the first piece becomes the preamble.
std::string parts(const std::string& body, const std::string& type = "mixed") {
  return text(body + "--b--\r\n", "Content-Type: multipart/" + type + "; boundary=b\r\n");
}
// The header is given without its last line end, since the empty line is added here. With an empty
// header, the first line end already closes the header and the second one becomes a blank line at
// the top of the part's body.
std::string part(const std::string& header, const std::string& body) {
  return "--b\r\n" + header + "\r\n\r\n" + body + "\r\n";
}

// Begins with a line end so that the separator gets a line of its own behind any text. It must be
// defined above the cases, whose messages are built from it when the program starts.
const std::string answer = "\r\n---- Original message ----\r\nold\r\n";

const struct {
  const char* what;
  std::string message;
  // Each list is the whole content of its field, so order and repeated values count: UnsubDomain
  // expects l.com twice. An empty list means that the field must be empty, and fields that aren't
  // named aren't checked.
  std::vector<std::pair<const char*, std::vector<std::string>>> fields;
} cases[] = {
    {"The HTML of an alternative is analysed",
     parts(part("Content-Type: text/plain", "plain") + part("Content-Type: text/html", "<b>rich</b>"),
           "alternative"),
     {{"Content", {"rich"}}, {"AdnParts", {"mph"}}}},
    {"But none that shows nothing",
     parts(part("Content-Type: text/plain", "plain") + part("Content-Type: text/html", "<p hidden>rich</p>"),
           "alternative"),
     {{"Content", {"plain"}}}},
    {"Several texts are analysed as readers see them",
     parts(part("Content-Type: text/plain", "<1>\r\nwww.a.com") +
           part("Content-Type: text/html", "<font color=white>2<!-- ") +
           part("Content-Type: text/html", "<a href=http://b.com>3")),
     {{"Content", {"<1>\r\nwww.a.com\r\n3"}}, {"Url", {"www.a.com", "http://b.com"}}}},
    {"Blank lines around the text are none of its lines",
     text("\r\n \r\none\r\n   \r\ntwo \r\n\r\n"),
     {{"Lines", {"one", "   ", "two"}}, {"FirstLine", {"one"}}, {"LastLine", {"two"}}}},
    {"Control bytes part no words",
     text("a\x01"
          "b\tc"),
     {{"Content", {"ab\tc"}}}},
    {"Or they do, when they move what follows",
     text("one two\vthree\tfour\v"
          "five\xE9 six"),
     {{"Content", {"one two three\tfour five\xE9 six"}}}},

    {"Answers are listed, however much new text stands before them",
     text(std::string(3000, 'x') + answer),
     {{"Lines", {std::string(3000, 'x'), "---- Original message ----", "old"}},
      {"AnswerSep", {"Original message"}}}},
    {"Separators that nobody sees are none",
     html("<!--" + std::string(3000, 'x') + answer + "-->new<br>---- Note -- ----"),
     {{"AnswerSep", {"Note"}}, {"FirstLine", {"new"}}}},
    {"Trailers are cut off wherever they begin",
     text("new\r\n---\r\nList footer\r\n"),
     {{"Content", {"new"}}}},
    {"Unless a link stands in them",
     html("new<br>--- List footer <a href='http://a.com/'>here</a>"),
     {{"LastLine", {"--- List footer here"}}, {"Url", {"http://a.com/"}}}},
    {"Or many lines",
     text("new\r\n---\r\nList footer\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8\r\n9"),
     {{"LastLine", {"9"}}}},
    {"Marks of direction turn letters round",
     text("\u202EargaiV\r\nok", "Content-Type: text/plain; charset=utf-8\r\n"),
     {{"Content", {"Viagra\r\nok"}}}},
    {"In HTML up to the end of its line",
     text("\u202Ear<b>ga</b>iV<br>ok", "Content-Type: text/html; charset=utf-8\r\n"),
     {{"Content", {"Viagra\r\nok"}}}},
    {"Text with five known tags is HTML",
     text("<p>a<br><b>b</b> &lt;i</p>"),
     {{"Content", {"a\r\nb <i"}}, {"Html", {"/P/TX/BR/B/TX/b/TX/p"}}}},

    {"Footers of virus scanners are cut off",
     text("new\r\n\r\n--\r\nNo wirus here\r\n\r\n-- \r\nScanned for viruses\r\n"),
     {{"Content", {"new"}}, {"Lines", {"new"}}}},
    {"But not with other lines among them",
     text("new\r\n\r\n-- \r\nBuy pills\r\nno virus"),
     {{"LastLine", {"no virus"}}}},
    {"Signatures aren't", text("new\r\n--\r\nJo"), {{"LastLine", {"Jo"}}}},
    {"Nor what begins before the last eight lines",
     text("new\r\n--\r\nvirus\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8"),
     {{"LastLine", {"8"}}}},
    {"Nor a body of one line", text("-- no virus"), {{"Content", {"-- no virus"}}}},

    {"Header-like lines are tokens",
     text("From: a\r\nSent On: b\r\n\r\nX: one alone\r\n\r\nA:b\r\nc:d\r\n"),
     {{"Tokens", {"from", "senton"}}}},
    {"At the end there must be three", text("A: a\r\nB-1: b\r\nC: c"), {{"Tokens", {"a", "b1", "c"}}}},

    {"Links of text and Subject",
     text("See http://www.SHOP.com/x and www.two.example", "Subject: shop.com/offer\r\n"),
     {{"Url", {"http://www.SHOP.com/x", "www.two.example", "shop.com/offer"}},
      {"Linktext", {"HttpInSubject"}},
      {"Domain", {"shop.com", "two.example"}},
      {"Tld", {"com", "example"}},
      {"LinkTags", {"#HUaUw"}},
      {"DomainPattern", {"shop.com,two.example##"}}}},
    {"Home pages of virus scanners are no links",
     text("http://WWW.avg.com http://www.avg.com/"),
     {{"Url", {"http://www.avg.com/"}}}},
    {"The forms of a URL",
     text("http://www.Shop.com/Dir/page?Q#top"),
     {{"UrlEx",
       {"http://www.Shop.com/Dir/page?Q", "http://www.shop.com/dir/page?q", "http://www.shop.com/dir/page",
        "shop.com/dir/page?q", "shop.com/dir/page", "shop.com/dir"}}}},
    {"The shapes of a URL",
     html("before <a href='http://www.ab.co.example/x1.HTML'>click here</a>"),
     {{"AdnUrl", {"www.ll.co.example/mm.uuuu"}}, {"AdnUrl2", {"www.ll.co.example/mm.html:c?"}}}},
    {"Only web links have forms", text("mailto:a@b.com ftp://c.com/d"), {{"UrlEx", {}}, {"AdnUrl", {}}}},
    {"Addresses of links",
     html("<a href='mailto:a@b.com?subject=x'>a</a>"),
     {{"Emails", {"fox@mail.sender.com", "a@b.com"}}, {"EmailDomain", {"sender.com", "b.com"}}}},

    {"Images",
     html("<img src='http://I.com/a/b/C.png?x=1'><img src=cid:one><a href='http://i.example/go?x'>"
          "<img src='http://i.com/d.gif'></a><img src='data:,x'>"),
     {{"ImgDomain", {"i.com"}},
      {"Cid", {"one"}},
      {"ImgLink", {"=d.gif:go?"}},
      {"ImgEx",
       {"http://i.com/a/b/c.png?x=1", "http://i.com/a/b/c.png", "i.com/a/b/c.png?x=1", "i.com/a/b/c.png",
        "i.com/a", "i.com/a/b", "i.com/d.gif"}}}},

    {"Images tell the start of a long link",
     html("<a href='http://a.example/" + std::string(2000, 'a') + "'><img src='http://i.com/d.gif'></a>"),
     {{"ImgLink", {"!d.gif:" + std::string(1024, 'a')}}}},

    {"Parts and attachments",
     parts(part("Content-Type: text/plain", "text") +
           part("Content-Type: a/b; name=PHOTO.JPG\r\nContent-Disposition: attachment",
                std::string(4096, 'x')) +
           part("Content-Type: image/gif\r\nContent-ID: <x>\r\nContent-Transfer-Encoding: base64",
                "R0lGODlhLAEUAAAA")),
     {{"AdnSize", {"4p0?4g0"}},
      {"Cid", {"x"}},
      {"ImgSize", {"G300x020"}},
      {"ImgWeight", {"0"}},
      {"AttachHash", {"20439F79E4E9DC95BE34B21029221F80", "C295C091BF624CF06B0E9C4E8AF72CD3"}},
      {"Counts", {"H0I0C0P3R0B1G2Z0A1"}}}},
    {"Attached HTML gives its links",
     parts(part("Content-Type: text/html", "main") +
           part("Content-Type: text/html; name=a.htm\r\nContent-Disposition: attachment",
                "<a href='http://A.com/%41'>x</a>")),
     {{"AttachUrl", {"http://A.com/A"}},
      {"AttachDomain", {"a.com"}},
      {"AdnAttach", {"/A/TX/a"}},
      {"Url", {}}}},

    {"Ways to unsubscribe",
     text("x",
          "List-Unsubscribe: (a \\) comment) <mailto:out@l.com?subject=x>,\r\n <http://W.l.com/u>, plain, "
          ",\r\n"),
     {{"UnsubHeaderUrl", {"mailto:out@l.com?subject=x", "http://W.l.com/u", "plain"}},
      {"Unsub", {"mailto:out@l.com?subject=x", "http://W.l.com/u", "plain"}},
      {"UnsubEmail", {"out@l.com"}},
      {"UnsubDomain", {"l.com", "l.com"}}}},
    {"Parameters of tags are quoted where they must",
     html("<font face='a b' size=1 color=red>x</font>"),
     {{"AdnTagParam", {"\"font.face=a b\",font.size=1,font.color=red"}}}},

    {"Names that repeat the Subject, the domain or the body",
     text("x", "From: Cheap Pills <a@b.com>\r\nSubject: cheap pills\r\n"),
     {{"Sender", {"Cheap Pills"}}}},
    {"or what perhaps nobody sees",
     html("x <b style='opacity:.3'>cheap pills</b> x", "From: Cheap Pills <a@b.com>\r\n"),
     {{"Sender", {"Cheap Pills"}}}},
    {"Lines by their words",
     text("Dear Sir\r\n\r\nnew pills here"),
     {{"LineWords", {"203"}}, {"AdnLines", {"g0#"}}}},
};

TEST(ParseBody, FillsFields) {
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A new message for each case, so that no fact is left over from the one before.
    TestMessage message(dictionary);
    message.read(c.message);
    for (const auto& [field, values] : c.fields) EXPECT_EQ(message.field(field), values) << field;
  }
}

// The tags of a message that is plain text with one link to "//b.com", changed in one point each.
TEST(ParseBody, TagsFacts) {
  // The whole string is compared, so a tag too many fails as well as a missing one. Several cases
  // come in pairs that differ in one point. A link to a.com around an image from b.com gives I,
  // but not if both are on a.com. The Message-ID 20240101120000 gives Z beside a Date of 12:00
  // +0200, which is 10:00 in UTC, but not beside 12:00 +0000, where both times agree.
  const struct {
    const char* tags;
    std::string message;
  } messages[] = {
      {"", text("text")},
      {"T", text("")},
      {"H", html("text")},
      {"T", html("")},
      {"HG", html("<body background=x.gif>text")},
      {"HLT", html("<div hidden>" + repeated("<span>", 6000) + "text")},
      {"f", text("I am jo@sender.com", "From: <Jo@sender.com>\r\n")},
      {"f", text("Dear Miller", "From: J Millers Miller <kq@b.com>\r\n")},
      {"E", text("text", "Content-ID: x\r\n")},
      {"B", text("eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4", "Content-Transfer-Encoding: base64\r\n")},
      {"P", parts("preamble\r\n" + part("", "text"))},
      {"", parts("This is a multi-part message in MIME format.\r\n\r\n" + part("", "text"))},
      {"U", text("text", "Message-ID: <1@fox>\r\n")},
      {"ut", text("text", "Message-ID: <1fox@fox.com>\r\nFrom: fox@fox.com\r\n")},
      {"u", text("text", "Message-ID: <1.fox@fox.com>\r\nFrom: fox@fox.com\r\n")},
      {"u", text("text", "Message-ID: <1@mail.sender.com>\r\n")},
      {"A", text("text", "To: Ann <a@b.com>\r\n")},
      {"9", text("text", "User-Agent: X\r\nX-Mailer: x\r\n")},
      {"Z", text("text", "Message-ID: 20240101120000\r\nDate: Mon, 1 Jan 2024 12:00:00 +0200\r\n")},
      {"", text("text", "Message-ID: 20240101120000\r\nDate: Mon, 1 Jan 2024 12:00:00 +0000\r\n")},
      {"HI", html("<a href=http://a.com>x</a><img src=http://b.com/i>")},
      {"H", html("<a href=http://a.com>x</a><img src=http://a.com/i>")},
      {"p", text("http://www.sender.example")},
      {"S", text("new" + answer)},
      {"V", text("new\r\n--\r\nno virus")},
  };
  for (const auto& m : messages) {
    TestMessage message(dictionary);
    message.read(m.message);
    EXPECT_EQ(message.marks.tags, m.tags) << m.message;
  }
}

TEST(ParseBody, TagsLinks) {
  const struct {
    const char *link, *tags;
  } links[] = {
      {"<a href=http://www.a.com/x>y</a>", "H"},  {"<a href=https://a.com>a.com</a>", "Swat"},
      {"<a href=http://a.com/></a>", "Hwbe"},     {"<a href=http://www.a.com/?x>y</a>", "Hc"},
      {"<a href=http://foxy.com/x>y</a>", "HwF"}, {"<a href=tel:12345678>x</a>", "T"},
      {"<a href=mailto:x@a.com>y</a>", "Mwa"},
  };
  for (const auto& l : links) {
    TestMessage message(dictionary);
    message.read(html(l.link));
    EXPECT_EQ(message.marks.linkTags, l.tags) << l.link;
  }
}

TEST(ParseBody, KnowsTopLevelDomains) {
  // The ending is taken from the host, not from the path: "/x.com" doesn't count, and co.example
  // wins over example. A bare ending is its own answer, and for an address the part behind the @
  // counts. Unlisted endings, IP addresses, file links and a host with a port but no scheme give
  // an empty result.
  const struct {
    const char *text, *tld;
  } texts[] = {
      {"http://www.shop.co.example/x.com", "co.example"},
      {"www.shop.example?x", "example"},
      {"com", "com"},
      {"mailto:a@b.c.com?x", "com"},
      {"a@b.com", "com"},
      {"a.com:80", ""},
      {"a.none", ""},
      {"file://a.com", ""},
      {"http://1.2.3.4", ""},
      {"ipv6:1::2", ""},
      {"", ""},
  };
  // No message is loaded, since only its dictionary is needed.
  TestMessage message(dictionary);
  for (const auto& t : texts)
    EXPECT_EQ(extractUrlTld(message.dico.index(), toBlock(t.text)).view(), t.tld) << t.text;
}

TEST(ParseBody, ListsEnvelopeDomains) {
  TestMessage message(dictionary);
  message.load(text("x"));
  message.parseHeader();
  // The envelope is set after parseHeader() and before parseBody(), so the domains must come from
  // values read in the second half. mx.One.com is reduced to one.com. In the sender, the @ inside
  // the quotes belongs to the local part, so the domain starts behind the closing quote; the
  // address after the comma adds nothing.
  message.host.smtpHelo = toBlock("mx.One.com");
  message.host.smtpFrom = toBlock("\"a@b\"@mail.two.example,other@c.com");
  message.parseBody();
  EXPECT_THAT(message.field("ProtoDomain"), ElementsAre("one.com", "two.example"));
}

TEST(ParseBody, ListedFootersHaveNoOtherLines) {
  // The second footer differs only by the line "Jo", which no entry covers. That one line is
  // enough to keep the whole block, so nothing is counted as removed.
  const std::pair<const char*, int> footers[] = {{"scanned for viruses", 1},
                                                 {"scanned for viruses\r\nJo", 0}};
  for (const auto& [lines, removed] : footers) {
    TestMessage message("[#AntiVirusLines]\n--\nscanned*\n");
    message.read(text("new\r\n--\r\n" + std::string(lines)));
    EXPECT_EQ(message.body.footersRemoved, removed) << lines;
  }
}

TEST(ParseBody, CutsMarkupOfVirusScanners) {
  // The first pattern has to run twice, as each match takes out one of the two empty links. The
  // second one matches with an empty group, which must neither cut anything nor keep the passes
  // going.
  TestMessage message("[!AntiVirusAdnHtml]\n/P(/A/a)\n(x*)\n");
  message.read(html("<p><a></a><a></a>x"));
  EXPECT_THAT(message.field("Html"), ElementsAre("/P/TX"));
}

// One URL of each domain comes before any second one.
TEST(ParseBody, SamplesUrlsByDomain) {
  // Repeated because the order may differ from one reading to the next. With two domains, the
  // first URLs of both fill the first two places, so the only one of b.com must be in one of them,
  // whichever domain leads.
  for (int i = 0; i < 20; ++i) {
    TestMessage message(dictionary);
    message.read(text("http://a.com/1 http://a.com/2 http://a.com/3 http://b.com"));
    const auto urls = message.field("QxgniUrl");
    // Stops the test if URLs are missing, since the elements read next would not exist.
    ASSERT_EQ(urls.size(), 4u);
    EXPECT_TRUE(urls[0] == "http://b.com" || urls[1] == "http://b.com");
  }
}

// Bodies of 1 MB, each of which makes a plain reader compare all with all.
TEST(ParseBody, ReadsHostileBodiesInLinearTime) {
  constexpr size_t size = 1 << 20;
  // Pieces with a number each, up to that size.
  const auto filled = [](const std::string& before, const std::string& after) {
    std::string text;
    // The size is checked before a piece is added, so the result can pass 1 MiB by part of a
    // piece. The running number makes the pieces differ, so that links, domains or addresses can't
    // be merged as duplicates and the lists really grow long.
    for (int i = 0; text.size() < size; ++i) text += before + std::to_string(i) + after;
    return text;
  };
  std::string words, joinedWords;
  // The same words are used as sender name and as Subject, so comparing each word of one with each
  // of the other would take 4096 * 4096, about 16.8 million, steps.
  for (int i = 0; i < 4096; ++i) words += "a ";
  // Words that change case at each letter, for stages that split or join words at such changes.
  for (int i = 0; i < 4095; ++i) joinedWords += "aAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaAaA ";
  for (const std::string& message : {
           html(filled("<a href=http://", ".com/?u=http://a.com>")),
           html(filled("<img src=//", ".com>")),
           html(filled("mailto:a", "@b.com ")),
           html(filled("aaaa ", "")) + "\r\n--\r\n",
           html(filled("a ", ""), "From: \"" + words + "\" <a@b.com>\r\nSubject: " + words + "\r\n"),
           text("", "From: \"" + joinedWords + "\" <a@b.com>\r\nSubject: " + joinedWords + "\r\n"),
           parts(filled("--b\r\nContent-ID: ", "\r\n\r\n")),
           text("", filled("List-Unsubscribe: <a", ">\r\n")),
       }) {
    TestMessage hostile(dictionary);
    hostile.load(message);
    // Only parse() is timed; loading is done before. A failure shows the first 100 characters,
    // enough to tell which message it was without printing a megabyte.
    EXPECT_LT(secondsFor([&] { hostile.parse(); }), 20) << message.substr(0, 100);
  }
}

}  // namespace
