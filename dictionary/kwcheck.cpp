/*
 * Looks through a compiled keyword image for lines that can't work and reports each fault with its
 * place in the source. The image is first loaded as a dictionary; if that fails, this is the only
 * report. Names in section lists are then looked up in the source, and rules and expressions are
 * parsed for their errors.
 */
#include "dictionary/kwcheck.h"

#include <algorithm>

#include "dictionary/hstuff.h"
#include "dictionary/tqexpr.h"

namespace {

// What is wrong with one line; empty when nothing is.
std::string faultOf(const HSTUFF& dictionary, const TQKSECTION& section, TBLOCK text) {
  switch (section.kind) {
    case kwRules: {
      const TBLOCK name = TQEXPR::ParseRuleName(text);
      TQEXPR rule(&dictionary, nullptr);
      // An empty string means no fault, so a failure without a message needs one here.
      if (!rule.ParseRule(text)) return rule.error.empty() ? "not a rule" : rule.error;
      return name.empty() ? "rule without a name" : "";
    }
    case kwNamedRegexes:
      if (TQEXPR::ParseRuleName(text).empty()) return "expression without a name";
      [[fallthrough]];
    case kwRegexes: {
      const REGEX pattern(text);
      return pattern.failed() ? pattern.getError() : "";
    }
  }
  return {};
}

}  // namespace

void checkKeywords(const KwSource& source, const BLOCK& image, std::vector<KwReport>& reports) {
  // Loading takes its block over, and the caller keeps the image.
  BLOCK copy;
  copy.add(image.block());
  const auto dictionary = HSTUFF::load(std::move(copy));
  if (!dictionary) {
    reports.push_back({"image", "not valid"});
    return;
  }
  const TQKFILE& file = dictionary->image();
  const TQKSECTION* const end = file.sections() + file.sectionCount;
  // Patches may speak of sections that only the patched dictionary has, and what wasn't read may have some.
  const bool partial = source.failed() || std::any_of(file.sections(), end,
                                                      [](const TQKSECTION& s) { return s.flags == kwPatch; });

  for (const TQKSECTION* section = file.sections(); section != end; ++section) {
    if (section->hasDigests()) continue;
    // Counts through the lines of the whole image, as placeOfLine expects.
    for (uint32_t i = section->firstLine; i < section->firstLine + section->lineCount; ++i) {
      const TBLOCK text = file.lineText(file.lines()[i]);
      if (section->kind == kwSectionList && !source.hasSectionOrGroup(text))
        reports.push_back({source.placeOfLine(i), "no section " + std::string(text.view()), !partial});
      const std::string fault = faultOf(*dictionary, *section, text);
      if (fault.empty()) continue;
      // Goes by the wording of the rule parser's message, so the two must change together.
      const bool elsewhere = partial && fault.find("empty section") != std::string::npos;
      reports.push_back({source.placeOfLine(i), fault, !elsewhere});
    }
  }
}
