/*
 * Checks which links and e-mail addresses the analysis takes from small PDF texts, and which flags
 * and counts it leaves beside them. The first test calls find_email directly and holds it against
 * the e-mail pattern. The others build objects or streams as text, pass them to analysed() and
 * compare lists of the document: uris for links as they stand, furtherUris for joined or surplus
 * ones and those of other actions, and emailsInUris and emailsInStreams for addresses. The numbers
 * in the limit tests rest on the default settings, so a changed default needs changed tests.
 */
#include <gmock/gmock.h>

#include "pdf/findings.h"
#include "pdf/patterns.h"
#include "pdf/testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The pattern is the yardstick: for random texts find_email must give the pattern's first match,
// or an empty view where there is none.
TEST(PdfAddresses, EmailsAreThoseOfThePattern) {
  const std::string_view pieces[] = {"a", "B", "7", ".",  "-",    "+",    "_",
                                     "@", "@", " ", ".c", ".com", "\xE9", "%"};
  // Beside "a" or "ab" a run of 62 letters grows to 63 or 64, so lengths just above 62 come up as
  // well as sums of several runs.
  const std::string run(62, 'a');
  const std::string_view longPieces[] = {"a", "ab", "b.", ".", "@", "7", run, run, run};
  // The fixed seed gives the same sequence of numbers in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    // Three of four texts ask for 2 to 24 short pieces. Where i is a multiple of 4 the long pieces
    // are used, with an even count from 2 to 10: i = 4 asks for 6.
    const std::string text =
        i % 4 ? shuffled(pieces, 2 + i % 23, random) : shuffled(longPieces, 2 + i % 10, random);
    const auto match = pdf_regexp_get(PdfPattern::email).find(text);
    // Views compare by content, so this doesn't check where in the text the address was found.
    EXPECT_EQ(find_email(text), match ? match->whole : std::string_view()) << text;
  }
}

TEST(PdfAddresses, LinksAreReadAsAReaderSeesThem) {
  using Flag = PdfFlag;
  const struct {
    std::string text;
    std::vector<std::string> uris;
    FlagSet<Flag> flags;  // of those about links
  } cases[] = {
      {object(1, "<</S/URI/URI(http://a.b/?q=(1))>>"), {"http://a.b/?q=(1)"}, Flag::uriFound},
      {object(1, "<</URI(http://a)/B<</URI (http://b)>>>>"), {"http://a", "http://b"}, Flag::uriFound},
      {object(1, "<</URI 2 0 R>>") + object(2, "(ftp://a)") + object(2, "(ftp://b)"),
       {"ftp://a", "ftp://b"},
       Flag::uriFound},
      {object(1, "<</URI 2 0 R>>") + object(2, "%\n(http:/\\/a)"), {"http://a"}, Flag::uriFound},  // once
      {object(1, " (https://a)") + object(2, "(ftp://b)") + object(3, "(http://"),
       {"https://a"},
       Flag::uriFound},
      {object(1, "<</URI<687474703A2F2F61>>>"), {"http://a"}, Flag::uriFound},
      {object(1, "<</URI(http\\72\\057\\057a)>>"), {"http://a"}, {Flag::uriFound, Flag::octalEncodedString}},
      {object(1, "<</URI(ht\\\r\ntp:\\\n//a\\.b)>>"), {"http://a.b"}, {Flag::uriFound, Flag::splitUriFound}},
      {object(1, "<</URI(textedit:///etc)>>"), {}, Flag::texteditUriFound},
      {object(1, "<</URI(mailto:a.b@c.org?x)>>"),
       {"mailto:a.b@c.org?x"},
       {Flag::uriFound, Flag::emailFoundInUri}},
      {object(1, "<</URI(mailto:a@b)>>"), {"mailto:a@b"}, {Flag::uriFound, Flag::malformedEmail}},
      // None of these hides a link from readers.
      {object(1, "<</A 1%>>\n/URI(http://a)>>") + object(2, "%<<>>\n[<<>>(])<</URI 3 0 R>>]") +
           object(3, "4 0 R") + object(4, "(b:stream/endobj)"),
       {"http://a", "b:stream/endobj"},
       Flag::uriFound},
      {object(1, "<</URI(http://a)/Encrypt 3 0 R>>") + object(2, "(http://b)"),
       {"http://a", "http://b"},
       Flag::uriFound},
      {object(1, "<</URI 9 0 R/URI 1 0 R/URI 2 0 R/URI()/URI(http://a)>>") + object(2, "5"),
       {"", "http://a"},
       Flag::uriFound},
      {std::string("1%a\n0 obj<</URI\0(http://a)>>endobj", 34), {"http://a"}, Flag::uriFound},
      {"1 0obj<</URI<FEFF0061003A>/URI(\\376\\377\\0b)>>endobj", {"a:", "b"}, Flag::uriFound},
      {object(1, "<</URI(\xEF\xBB\xBF\\150ttp://a)>>"), {"http://a"}, Flag::uriFound},
      {object(1, "<</T(" + std::string(15000, ' ') + ")/URI(http://a)>>"), {"http://a"}, Flag::uriFound},
      {object(1, "<</URI<687474703A2F2F61E9>/URI 2 0 R>>") + object(2, "%a\n<687474703A2F2F62>"),
       {"http://a\xE9", "http://b"},
       Flag::uriFound},
      {object(1, "<</URI(http://a.com)/URI(\x93\x12\xF1\x02\x81\x94\x77\x81)>>") + object(2, "<</V 2>>") +
           "trailer<</Encrypt 2 0 R>>",
       {"http://a.com"},
       Flag::uriFound},
  };
  for (const auto& c : cases) {
    const auto document = analysed(c.text);
    // Order and number count here as well: a link listed twice, or in another place, fails the
    // case.
    EXPECT_EQ(document->uris, c.uris) << c.text;
    // Flags that a case doesn't list must be unset, so each case also guards against false alarms.
    for (const Flag flag : {Flag::uriFound, Flag::octalEncodedString, Flag::splitUriFound,
                            Flag::texteditUriFound, Flag::emailFoundInUri, Flag::malformedEmail}) {
      EXPECT_EQ(document->flags.has(flag), c.flags.has(flag)) << c.text << static_cast<int>(flag);
    }
  }
  const auto document = analysed(object(1, "<</URI(\\150\\164tp://a)>>"));
  EXPECT_EQ(document->octalUriEscapes, 2u);
  EXPECT_EQ(document->octalPercent, 25u);
  // The address is kept without "mailto:" and without the query behind the question mark.
  EXPECT_THAT(analysed(object(1, "<</URI(mailto:a.b@c.org?x)>>"))->emailsInUris, ElementsAre("a.b@c.org"));
}

// The base is reached through a reference and is listed in uris itself. "/x" stays there as
// written, while its joined form goes to furtherUris. "mailto:b" has a scheme of its own and isn't
// joined, and /BaseFont must not pass for /Base.
TEST(PdfAddresses, RelativeLinksStandBehindTheBase) {
  const auto document =
      analysed(object(1, "<</URI<</Base 2 0 R>>/BaseFont/A>>") + object(2, "%\n(http:/\\/a)") +
               object(3, "<</URI(/x)>>") + object(4, "<</URI(mailto:b)>>"));
  EXPECT_THAT(document->uris, ElementsAre("http://a", "/x", "mailto:b"));
  EXPECT_THAT(document->furtherUris, ElementsAre("http://a/x"));
}

// Forty links behind a base of 100,000 bytes make about 4,000,000 bytes of joined text. The test
// wants more than four times that, 16,000,000, taken from a purse of 67,108,864.
TEST(PdfAddresses, PayForWhatTheyKeepOfALongBase) {
  constexpr uint64_t kRoom = 64 << 20, kLength = 100'000, kLinks = 40;
  std::string text = object(1, "<</Base(" + std::string(kLength, 'a') + ")>>");
  // The link objects all carry the number 2, and each must still yield its link.
  for (uint64_t i = 0; i < kLinks; ++i) text += object(2, "<</URI(" + std::to_string(i) + ")>>");
  Purse purse(kRoom);
  EXPECT_TRUE(purse.spendOn([&] { EXPECT_EQ(analysed(text)->furtherUris.size(), kLinks); }));
  // The test no longer holds the document here, so the purse has to show what was spent, not what
  // is still in use.
  EXPECT_LT(purse.left(), kRoom - 4 * kLinks * kLength);
}

// Web addresses in /F and /UF go to furtherUris and leave uris empty. The scheme may be in
// capitals and is kept so, but "http.doc" merely starts like one and is a plain file name.
TEST(PdfAddresses, OtherActionsOpenFilesOfTheWeb) {
  const auto document = analysed(object(1, "<</S/GoToR/F<</FS/URL/F(HTTP://a)/UF(https://b)>>>>") +
                                 object(2, "<</F(http.doc)>>"));
  EXPECT_THAT(document->uris, IsEmpty());
  EXPECT_THAT(document->furtherUris, ElementsAre("HTTP://a", "https://b"));
}

TEST(PdfAddresses, StopAtTheirLimits) {
  const std::string link = object(1, "<</URI(http://a)>>");
  // One link more than the default limit of 100: the surplus one moves to furtherUris and the flag
  // is set. Exactly 100 links leave the flag unset.
  const auto many = analysed(copies(link, 101));
  EXPECT_EQ(many->uris.size(), 100u);
  EXPECT_THAT(many->furtherUris, ElementsAre("http://a"));
  EXPECT_TRUE(many->flags.has(PdfFlag::uriCountLimitReached));
  EXPECT_FALSE(analysed(copies(link, 100))->flags.has(PdfFlag::uriCountLimitReached));

  // Those of one stream are all kept.
  const std::string text = copies("ab@c.org ", 40);
  // The default limit is 30, yet the 40 addresses of the first stream stay. It takes effect
  // between streams, so the address of the second is dropped and the flag set.
  const auto document = analysed(streamObject(1, "/A 1", text) + streamObject(2, "/A 1", "cd@e.org"));
  EXPECT_EQ(document->emailsInStreams.size(), 40u);
  EXPECT_TRUE(document->flags.has(PdfFlag::emailStreamCountLimitReached));
}

TEST(PdfAddresses, EmailsInStreamsAreFoundAroundTheirSigns) {
  // The wide gaps put the signs far apart, so the search has to go on past an "@" that yields
  // nothing, such as the first one or that of "x@".
  const std::string far(300, ' ');
  EXPECT_THAT(
      analysed(streamObject(1, "/A 1", "@" + far + "a@b.org" + far + "x@ @ c.d@e.com."))->emailsInStreams,
      ElementsAre("a@b.org", "c.d@e.com"));
  // Streams of images aren't searched for addresses.
  EXPECT_THAT(analysed(streamObject(1, "/Subtype/Image", "a@b.org"))->emailsInStreams, IsEmpty());
}

}  // namespace
