/*
 * Runs small made-up documents through the whole analysis and compares the identifiers of the
 * findings. One test tries each check at and beside its limits, the other tries the settings that
 * choose what is looked for.
 */
#include <gmock/gmock.h>

#include "pdf/testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The identifiers are copied into strings because the document ends with this function. `change`
// may alter the settings for the analysis.
std::vector<std::string> found(const std::string& text,
                               const std::function<void(pdf_config_s&)>& change = {}) {
  std::vector<std::string> identifiers;
  const auto document = analysed(text, change);
  for (const auto& vulnerability : document->vulnerabilities)
    identifiers.emplace_back(vulnerability.identifier);
  return identifiers;
}

TEST(PdfVulnerabilities, AreFound) {
  // Byte 327 is 1 and thus not zero, as the check wants; cutting the font to 327 bytes takes just
  // that byte away.
  std::string font(400, '\1');
  font.replace(236, 4, "SING");
  // Escaped twice: eight backslashes here are four in the file and two in the string's value, the
  // start of a server path.
  const std::string page = "<</AA<</O<</S/GoToR/F(\\\\\\\\10.0.0.1\\\\a)>>>>>>";
  // With 5000 bytes of filler even 1000 markers exceed the check's minimum size, so the count
  // alone decides.
  const auto bitmap = [](size_t times) {
    return streamObject(1, "/A 1", copies("AAL/AAAC/wAAAv8A", times) + std::string(5000, 'x'));
  };
  const struct {
    std::string text, identifier;
  } cases[] = {
      {object(1, "<</URI(mailto:a%../../windows/system32/calc.exe)>>"), "CVE-2007-5020"},
      {object(1, "<</Colors 1073741824>>"), "CVE-2009-3459"},
      {object(1, "<</Colors 99999999999>>"), "CVE-2009-3459"},
      {object(1, "<</Colors 16777216>>"), ""},
      {streamObject(1, "/A 1", font), "CVE-2010-2883"},
      {streamObject(1, "/A 1", font.substr(0, 327)), ""},
      {bitmap(1001), "CVE-2013-2729"},
      {bitmap(1000), ""},
      {object(1, page), "CVE-2018-4993"},
      {object(1, "<</AA<</C<</S /GoToE/F(https://a.b/c)>>>>>>"), "CVE-2018-4993"},
      {object(1, "<</AA<</O<</S/GoToR/F(local.pdf)>>>>>>"), ""},
      {object(1, "<</JS(util.printf\\(\\))>>"), ""},  // not looked for
  };
  for (const auto& c : cases) {
    const auto identifiers = found(c.text);
    EXPECT_EQ(identifiers.empty() ? "" : identifiers[0], c.identifier) << c.text.substr(0, 80);
    EXPECT_LE(identifiers.size(), 1u);
  }
}

TEST(PdfVulnerabilities, AreThoseThatTheSettingsLeave) {
  const std::string text = object(1, "<</JS(util.printf\\(\\);media.newPlayer)>>") +
                           streamObject(2, "/A 1", "gotoURL launchURL") + object(3, "<</Colors 20000000>>");
  const auto all = [](pdf_config_s& c) { c.disabledVulnerabilities.clear(); };
  // Objects come before scripts, so the stream of object 2 and the dictionary of object 3 precede
  // the script of object 1. "launchURL" adds nothing, as it is sought in scripts and stands in a
  // stream here.
  EXPECT_THAT(found(text, all),
              ElementsAre("CVE-2017-10951", "CVE-2009-3459", "CVE-2008-2992", "CVE-2009-4324"));
  EXPECT_THAT(found(text, [](pdf_config_s& c) { c.detectVulnerabilities = false; }), IsEmpty());
}

}  // namespace
