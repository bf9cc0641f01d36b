#include "lint/kwcheck.h"

#include <algorithm>
#include <set>

#include "compiler/knownsections.h"
#include "dictionary/hstuff.h"
#include "dictionary/tqexpr.h"

namespace {

// What stands behind a word group's name in the names of its sections.
constexpr std::string_view kGroupEnds[] = {"-aliasgroup", "-subjectgroup", "-group", "-groupregex",
                                           "-aliaswords", "-subjectwords", "-words", "-regex"};

class Checker {
 public:
  Checker(const KwSource& source, const HSTUFF& dictionary, std::vector<KwReport>& reports)
      : source_(source), dictionary_(dictionary), file_(dictionary.image()), reports_(reports) {}

  void run() {
    for (uint32_t i = 0; i < file_.sectionCount; ++i) {
      const TQKSECTION& section = file_.sections()[i];
      if (section.hasDigests()) continue;
      for (uint32_t n = section.firstLine; n < section.firstLine + section.lineCount; ++n)
        checkLine(section, file_.lines()[n]);
    }
    for (uint32_t i = 0; i < file_.sectionCount; ++i) checkSection(i);
  }

 private:
  void warn(const TQKLINE& line, std::string text) {
    reports_.push_back({source_.placeOfLine(line.id), std::move(text), false});
  }

  void checkLine(const TQKSECTION& section, const TQKLINE& line) {
    const TBLOCK text = file_.lineText(line);
    if (section.kind == kwSectionList) return checkListed(section, line, text);
    const CompiledLine compiled = dictionary_.compile(section, line);
    if (const std::string fault = faultOf(section, compiled); !fault.empty()) {
      // The dictionary to which the image is added may have a section that it hasn't.
      const bool elsewhere = fault.find("empty section") != std::string::npos;
      reports_.push_back({source_.placeOfLine(line.id), fault, !elsewhere});
    }
    if (section.kind == kwNamedRegexes) {
      TBLOCK pattern = text;
      TQEXPR::ParseRuleName(pattern);
      checkStart(line, pattern);
    }
    if (section.kind != kwRules) return;
    if (compiled.rule) noteSections(line, *compiled.rule);
    if (compiled.name.empty() || compiled.name.front() != '@') return;
    const TBLOCK name = compiled.name.from(1);
    named_.insert(KwSource::folded(name));
    const TQKSECTION* const opened = dictionary_.sectionByName(name);
    if (!opened || opened->kind != kwRules) warn(line, "opens no section of rules");
  }

  // Blanks behind a colon or an operator aren't skipped.
  void checkStart(const TQKLINE& line, TBLOCK pattern) {
    if (pattern.view().starts_with(" ^"))
      warn(line, "never fits: the blank before \"^\" belongs to the pattern");
  }

  static std::string faultOf(const TQKSECTION& section, const CompiledLine& line) {
    const bool needsName = section.kind == kwRules || section.kind == kwNamedRegexes;
    if (line.rule && line.rule->failed) return line.rule->error.empty() ? "not a rule" : line.rule->error;
    if (line.pattern && line.pattern->failed()) return line.pattern->getError();
    return needsName && line.name.empty() ? "line without a name" : "";
  }

  void checkListed(const TQKSECTION& list, const TQKLINE& line, TBLOCK name) {
    if (!source_.hasSectionOrGroup(name)) warn(line, "no section " + std::string(name.view()));
    if (!name.empty() && name.front() == '+') name.advance(1);
    named_.insert(KwSource::folded(name));
    const KnownSection* const known = knownSection(nameOf(list));
    if (known && *known->line == '<' && !line.score)
      warn(line, "without a score it takes a message's score away");
  }

  // The sections that the criteria of a rule name.
  void noteSections(const TQKLINE& line, const TQEXPR& rule) {
    for (const TQEXPR* criterion = &rule; criterion; criterion = criterion->right.get()) {
      if (criterion->left) noteSections(line, *criterion->left);
      if (!criterion->section) {
        checkStart(line, criterion->value);
        continue;
      }
      named_.insert(source_.nameOfSection(static_cast<uint32_t>(criterion->section - file_.sections())));
      if (criterion->field && sortOf(criterion->section->kind) != ofTexts)
        warn(line, "never holds: a section of words or rules is compared with no text");
      if (!criterion->field && !hasRule(*criterion->section, criterion->value))
        warn(line, "no rule " + std::string(criterion->value.view()) + " in the section");
    }
  }

  // Whether a section of rules, or a patch of it, has one whose name fits.
  bool hasRule(const TQKSECTION& section, TBLOCK pattern) const {
    return std::any_of(file_.sections(), file_.sections() + file_.sectionCount, [&](const TQKSECTION& s) {
      const TQKLINE* const lines = file_.lines() + s.firstLine;
      return s.kind == kwRules && nameOf(s) == nameOf(section) &&
             std::any_of(lines, lines + s.lineCount, [&](const TQKLINE& line) {
               TBLOCK text = file_.lineText(line);
               return TBLOCK::BlockMatchBuf(TQEXPR::ParseRuleName(text), pattern);
             });
    });
  }

  void checkSection(uint32_t i) {
    const TQKSECTION& section = file_.sections()[i];
    const auto report = [&](std::string text) {
      reports_.push_back({source_.placeOfSection(i), std::move(text), false});
    };
    if (const KnownSection* const known = knownSection(nameOf(section)))
      if (sortOf(*known->header) != sortOf(section.kind))
        report("the engine asks for [" + std::string(known->header) + ']');
    // What a patch changes lies elsewhere.
    if (!(section.flags & kwPatch) && !isAskedFor(section, source_.nameOfSection(i)))
      report("neither the engine nor a line asks for this section");
  }

  enum Sort { ofRules, ofWords, ofTexts };
  static Sort sortOf(uint16_t kind) {
    return kind == kwRules ? ofRules : kind == kwKeywords || kind == kwSectionList ? ofWords : ofTexts;
  }
  static Sort sortOf(char mark) {
    if (mark == '^') return ofRules;
    return std::string_view("!#$%*:@").find(mark) == std::string_view::npos ? ofWords : ofTexts;
  }

  bool isAskedFor(const TQKSECTION& section, const std::string& name) const {
    return knownSection(nameOf(section)) || named_.contains(name) || isOfGroup(name) || isSwitch(name);
  }

  bool isOfGroup(std::string_view name) const {
    return std::ranges::any_of(kGroupEnds, [&](std::string_view end) {
      if (!name.ends_with(end)) return false;
      const std::string_view group = name.substr(0, name.size() - end.size());
      return named_.contains(std::string(group.substr(group.find_last_of('\\') + 1)));
    });
  }

  // Rules that switch off a filter, a section of words or a group.
  bool isSwitch(std::string_view name) const {
    const bool off = name.starts_with("no-");
    if (!off && !name.starts_with("only-")) return false;
    const std::string what(name.substr(name.find('-') + 1));
    const auto isFilter = [&](std::string_view filter) { return KwSource::folded(toBlock(filter)) == what; };
    if (std::ranges::any_of(filterNames, isFilter)) return true;
    const TQKSECTION* const own = dictionary_.sectionByName(toBlock(what));
    const KnownSection* const known = knownSection(SectionName(toBlock(what)).digest());
    return off && (isOfGroup(what) || (own && sortOf(own->kind) == ofWords) ||
                   (known && sortOf(*known->header) == ofWords));
  }

  std::array<uint8_t, 16> nameOf(const TQKSECTION& section) const {
    std::array<uint8_t, 16> name;
    std::ranges::copy(file_.text(section.nameOffset, 16), name.begin());
    return name;
  }

  const KwSource& source_;
  const HSTUFF& dictionary_;
  const TQKFILE& file_;
  std::vector<KwReport>& reports_;
  std::set<std::string> named_;  // sections and groups that lines name, folded
};

}  // namespace

void checkKeywords(const KwSource& source, const BLOCK& image, std::vector<KwReport>& reports) {
  BLOCK copy;
  copy.add(image.block());
  if (const auto dictionary = HSTUFF::load(std::move(copy)))
    Checker(source, *dictionary, reports).run();
  else
    reports.push_back({"image", "not valid"});
}
