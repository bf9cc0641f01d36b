/*
 * Compiles the lines of a dictionary into rules and regexes. `compile` does one line, with its
 * name split off; `precompile` does all sections but patches, lets the patterns share one pool and
 * stores the results by line id for `compiled` to look up. The rule needs are built last, when the
 * finished table is in place.
 */
#include <algorithm>

#include "dictionary/hstuff.h"
#include "dictionary/ruleneeds.h"
#include "dictionary/tqexpr.h"

namespace {

// What is wrong with a compiled line; empty when nothing is.
std::string errorOf(const CompiledLine& line) {
  // A regex's message goes out as it is, while a rule's gets its name in front, as in "Bad-1 -
  // Unknown variable : -> Nothing".
  if (line.pattern && line.pattern->failed()) return line.pattern->getError();
  if (!line.rule || line.rule->error.empty()) return {};
  STR text;
  TBLOCK::AppendBlockToStr(line.name, text);
  return text + " - " + line.rule->error;
}

// Sections whose lines are "field=pattern", for header fields.
constexpr SectionName kFieldSections[] = {"SpamHeaderField", "HamHeaderField", "AttachHeader"};

bool isFieldSection(TBLOCK digest) {
  return std::ranges::any_of(
      kFieldSections, [&](const SectionName& name) { return std::ranges::equal(name.digest(), digest); });
}

}  // namespace

// Null tells the caller that there is no table yet. The line must be of this image, as its id is
// the index.
const CompiledLine* HSTUFF::compiled(const TQKLINE& line) const {
  return precompiled() ? &compiled_[line.id] : nullptr;
}

CompiledLine HSTUFF::compile(const TQKSECTION& section, const TQKLINE& line, const HSTUFF& named,
                             const REGEXPOOL* pool, REGEXPOOL* share) const {
  CompiledLine compiled;
  // Parsing a name takes it off the front of `text`, and the rest is what gets compiled:
  // "Good:From=x" leaves "From=x".
  TBLOCK text = lineText(line);
  if (text.empty()) return compiled;
  switch (section.kind) {
    case kwRules:
      compiled.name = TQEXPR::ParseRuleName(text);
      compiled.rule = std::make_unique<TQEXPR>(&named, pool, share);
      compiled.rule->ParseRule(text);
      break;
    case kwNamedRegexes:
      compiled.name = TQEXPR::ParseRuleName(text);
      [[fallthrough]];
    case kwRegexes:
      // Named regexes fall through to here with their name set, so the kind is tested again;
      // otherwise a "=" in their pattern could be taken for the end of a field name.
      if (section.kind == kwRegexes && isFieldSection(image_->text(section.nameOffset, section.nameLength)))
        compiled.name = TBLOCK::BlockBeforeChar(text, '=');
      compiled.pattern = std::make_unique<REGEX>();
      if (share)
        compiled.pattern->share(text, *share);
      else
        compiled.pattern->set(text, pool);
      break;
  }
  return compiled;
}

void HSTUFF::precompile(std::vector<std::string>* problems) {
  // What depends on something else goes first: the needs were made from the compiled lines, and
  // these share patterns through the pool, which is replaced last.
  ruleNeeds_.reset();
  compiled_.clear();
  patterns_ = std::make_unique<REGEXPOOL>();
  // One element for every line of the image, so ids stay valid as indexes; lines of patches and
  // empty ones keep a blank element.
  std::vector<CompiledLine> all(image_->lineCount);
  for (const TQKSECTION *section = image_->sections(), *end = section + image_->sectionCount; section != end;
       ++section) {
    if (section->flags & kwPatch) continue;
    for (const TQKLINE& line : lines(section)) {
      CompiledLine& compiled = all[line.id] = compile(*section, line, *this, nullptr, patterns_.get());
      if (!problems) continue;
      if (std::string error = errorOf(compiled); !error.empty()) problems->push_back(std::move(error));
    }
  }
  compiled_ = std::move(all);
  ruleNeeds_ = std::make_unique<RuleNeeds>(*this);
}
