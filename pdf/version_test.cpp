/*
 * Checks what the analysis makes of a PDF's version and end marker, by feeding short texts to
 * analysed() and comparing the outcome with tables of expected values. expectFlags compares just
 * the flags that a test names, so a row need not list others that such fragments may raise.
 */
#include <gtest/gtest.h>

#include "pdf/testing.h"

namespace {

struct Case {
  std::string text;
  FlagSet<PdfFlag> flags;
};

// Whether exactly these of the looked-for flags are set.
template <size_t count>
void expectFlags(const Case& c, const PdfFlag (&lookedFor)[count]) {
  const auto document = analysed(c.text);
  for (const PdfFlag flag : lookedFor)
    EXPECT_EQ(document->flags.has(flag), c.flags.has(flag)) << c.text << static_cast<int>(flag);
}

TEST(PdfVersion, IsTheHeadersOrAHigherOneOfACatalog) {
  using Flag = PdfFlag;
  // The keyword then fills bytes 1019 to 1023 and the digits start at 1024, which is expected to
  // count as no header and version 0.0.
  const std::string junk(1019, 'x');
  const struct {
    std::string text, version;
    FlagSet<Flag> flags = {};
  } cases[] = {
      {"%PDF-1.4", "1.4"},
      {"junk %PDF-1.7", "1.7"},
      {"%PDF-2.0", "2.0", Flag::documentVersion2},
      {"%PDF-2.1", "2.1", {Flag::documentVersion2, Flag::invalidVersion}},
      {"%PDF-0.9", "0.9", Flag::invalidVersion},
      {"%PDF-1.8", "1.8", Flag::invalidVersion},
      {junk + "%PDF-1.4", "0.0", Flag::headerNotPresent},
      {"%PDF-1.4 " + object(1, "<</Type/Catalog/Version 1.7>>"), "1.7"},
      {"%PDF-1.4 " + object(1, "<</Type/Catalog/Version /1.7>>"), "1.4"},
      {"%PDF-1.4 " + object(1, "<</Type/Catalog/Version 1.3>>"), "1.4"},
  };
  for (const auto& c : cases) {
    const auto document = analysed(c.text);
    EXPECT_EQ(std::to_string(document->versionMajor) + "." + std::to_string(document->versionMinor),
              c.version)
        << c.text;
    expectFlags({c.text, c.flags}, {Flag::headerNotPresent, Flag::invalidVersion, Flag::documentVersion2});
  }
}

TEST(PdfVersion, ToldFeaturesMustBeOfIt) {
  using Flag = PdfFlag;
  const std::string xfa = object(1, "<</XFA 2 0 R>>"), crypt = streamObject(1, "/Filter/JPXDecode", "ab");
  // The same feature is a mismatch under 1.2 and none under 1.5. Without a header no mismatch is
  // expected.
  const Case cases[] = {
      {"%PDF-1.2 " + xfa, Flag::mismatchVersionFeature},
      {"%PDF-1.5 " + xfa, {}},
      {"%PDF-2.0 " + xfa, {}},
      {xfa, {}},
      {"%PDF-1.4 " + crypt, Flag::mismatchVersionFeature},
      {"%PDF-1.0 trailer<</ID[]>>", Flag::mismatchVersionFeature},
  };
  for (const Case& c : cases) expectFlags(c, {Flag::mismatchVersionFeature});
}

TEST(PdfVersion, EndMarkersStandAtTheEnd) {
  using Flag = PdfFlag;
  // A line end behind the last marker is no data, but letters after it are. With 1020 spaces the
  // text has 1025 bytes, so the marker starts just outside the last 1024.
  const Case cases[] = {
      {"x%%EOF\r\n", {}},
      {"%%EOF x %%EOF", {}},
      {"%%EOF\r\nab", Flag::dataAfterEof},
      {"%%EOF" + std::string(1020, ' '), Flag::eofNotFound},
  };
  for (const Case& c : cases) expectFlags(c, {Flag::eofNotFound, Flag::dataAfterEof});
}

}  // namespace
