/*
 * Works out for each rule the literals of which a field must hold one, so that a search can
 * exclude the rule early. Conditions walks a rule's expression and returns a Condition on one
 * field, or an empty one if nothing is certain. The constructor of RuleNeeds turns conditions into
 * marks, where a mark stands for a set of literals in one source, that is, a field and its header.
 * In doubt the condition must stay empty: a missing one only costs time, a wrong one would
 * suppress a rule that holds.
 */
#include "dictionary/ruleneeds.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "dictionary/hstuff.h"
#include "dictionary/regexfields.h"
#include "dictionary/tqexpr.h"

namespace {

// A field must hold one of these literals, or one of those of some sections.
struct Condition {
  // 0 is no field, since fields are numbered from 1.
  int field = 0;
  TBLOCK header;
  std::vector<std::string> literals;
  std::vector<const TQKSECTION*> sections;

  bool empty() const { return literals.empty() && sections.empty(); }
  bool isOf(int otherField, TBLOCK otherHeader) const {
    return field == otherField && TBLOCK::EqualFolded(header, otherHeader);
  }
};

// Functions that give a part of the value.
constexpr TQEXPR::Function partFunctions[] = {TQEXPR::fnNone, TQEXPR::fnBefat, TQEXPR::fnAftat,
                                              TQEXPR::fnUniq, TQEXPR::fnHost,  TQEXPR::fnDomain};

// Fields that take long to work out: they aren't asked before what stands in front of them in a rule holds.
constexpr int costlyFields[] = {regexField("AdnText"), regexField("AdnUrl"), regexField("Content"),
                                regexField("Html"),    regexField("LoSeHa"), regexField("TagParam"),
                                regexField("Unsub")};

// Bounds the recursion over a chain of alternatives: 65 can still give a condition, while a 66th
// leaves the rule without one.
constexpr int maxAlternatives = 64;

// One short literal spoils the set. Leaving it out instead would hide a way in which the rule can
// hold.
bool areLongEnough(const std::vector<std::string>& literals) {
  return std::ranges::none_of(
      literals, [](const std::string& literal) { return literal.size() < LiteralSet::shortest; });
}

class Conditions {
 public:
  explicit Conditions(const HSTUFF& index) : index_(index) {}

  Condition of(const TQEXPR& rule, int alternatives = maxAlternatives) {
    // Of several criteria that must all hold the first counts that needs something.
    const TQEXPR* last = &rule;
    Condition needed = ofCriterion(rule);
    // In "(From=x)+(TagParam=font)+(Subject=cheap)" x is too short and TagParam is costly, so
    // Subject gives the condition. A costly field is accepted only as the first criterion.
    while (needed.empty() && last->right && last->join != '|') {
      last = last->right.get();
      needed = ofCriterion(*last);
      if (std::ranges::count(costlyFields, needed.field)) needed = {};
    }
    if (needed.empty() || !last->right || last->join != '|') return needed;
    const Condition rest = alternatives ? of(*last->right, alternatives - 1) : Condition{};
    // Alternatives can be merged only if all ask the same field and header; otherwise the rule
    // could hold through the other field.
    if (rest.empty() || !needed.isOf(rest.field, rest.header)) return {};
    needed.literals.insert(needed.literals.end(), rest.literals.begin(), rest.literals.end());
    needed.sections.insert(needed.sections.end(), rest.sections.begin(), rest.sections.end());
    return needed;
  }

  // Of the patterns in a section one must be found. Many rules may ask about it.
  const std::vector<std::string>& ofSection(const TQKSECTION& section) {
    // An empty result is remembered as well, so a section without usable literals is gone through
    // once. References into a std::map stay valid when others are added.
    const auto [known, isNew] = sections_.try_emplace(&section);
    std::vector<std::string>& needed = known->second;
    if (!isNew) return needed;
    for (const TQKLINE& line : index_.lines(&section)) {
      const auto& pattern = index_.compiled(line)->pattern;
      const auto literals = pattern ? pattern->neededLiterals() : std::vector<std::string>{};
      // Any pattern may be the one that matches, so a single one without usable literals voids
      // what the others gave.
      if (literals.empty() || !areLongEnough(literals)) {
        needed.clear();
        break;
      }
      needed.insert(needed.end(), literals.begin(), literals.end());
    }
    return needed;
  }

 private:
  Condition ofCriterion(const TQEXPR& criterion) {
    if (criterion.left) return of(*criterion.left);
    const bool wantsMatch = criterion.op == TQEXPR::countMatching || criterion.op == TQEXPR::allMatch;
    // A minimum of 0 is met without a match, and a changing field may differ by the time the rule
    // is evaluated. Functions outside partFunctions may alter the text, so that a literal of the
    // result needn't stand in the field.
    if (!wantsMatch || !criterion.countMin || !criterion.field || criterion.field2 ||
        (criterion.section && criterion.section->kind != kwRegexes) ||
        std::ranges::count(changingFields, criterion.field) ||
        !std::ranges::count(partFunctions, criterion.function))
      return {};
    // Of hundreds of tags a pattern asks only the start: that is quicker than a search.
    if (criterion.field == regexField("HtmlTags")) return {};
    Condition condition{criterion.field, {}, {}, {}};
    if (condition.field == regexField("@Hdr")) condition.header = criterion.variable;
    if (!criterion.section)
      condition.literals = criterion.regex.neededLiterals();
    else if (!ofSection(*criterion.section).empty())
      condition.sections = {criterion.section};
    // For a section the literals here are empty and pass the test; ofSection has checked the
    // lengths already.
    return areLongEnough(condition.literals) ? condition : Condition{};
  }

  const HSTUFF& index_;
  std::map<const TQKSECTION*, std::vector<std::string>> sections_;
};

}  // namespace

// Lines that are no rules, or whose rule failed or has no condition, keep a count of 0.
RuleNeeds::RuleNeeds(const HSTUFF& index) : needs_(index.image().lineCount) {
  Conditions conditions(index);
  std::map<std::pair<uint32_t, const TQKSECTION*>, uint32_t> marksOfSections;  // by their sources, too
  const auto add = [&](uint32_t line, const TQEXPR& rule) {
    const Condition condition = conditions.of(rule);
    if (condition.empty()) return;
    const uint32_t source = sourceOf(condition.field, condition.header);
    const auto first = static_cast<uint32_t>(marks_.size());
    if (!condition.literals.empty()) marks_.push_back(addMark(source, condition.literals));
    for (const TQKSECTION* section : condition.sections) {
      const auto [known, isNew] = marksOfSections.try_emplace({source, section});
      if (isNew) known->second = addMark(source, conditions.ofSection(*section));
      marks_.push_back(known->second);
    }
    // Take a: Url$=Hosts, then b: (Url$=Hosts)|(Url=cheap). Rule a creates mark 0 for Hosts; b
    // creates mark 1 for cheap and reuses 0. marks_ is then 0, 1, 0, with first 0 and count 1 for
    // a, first 1 and count 2 for b.
    needs_[line] = {source, first, static_cast<uint32_t>(marks_.size()) - first};
  };
  const TQKSECTION* const sections = index.image().sections();
  for (const TQKSECTION& section : std::span(sections, index.image().sectionCount))
    for (const TQKLINE& line : index.lines(&section))
      if (const auto& rule = index.compiled(line)->rule; rule && !rule->failed) add(line.id, *rule);
  // Only now have all rules added their literals to the sources they share.
  for (Source& source : sources_) source.literals.build();
}

uint32_t RuleNeeds::sourceOf(int field, TBLOCK header) {
  const auto isSame = [&](const Source& known) {
    return known.field == field && TBLOCK::EqualFolded(known.header, header);
  };
  const auto source = std::ranges::find_if(sources_, isSame);
  // Taken before push_back, which may invalidate the iterator. For a new source it equals the old
  // size, which becomes its index.
  const auto number = static_cast<uint32_t>(source - sources_.begin());
  if (source == sources_.end()) sources_.push_back({field, header, {}});
  return number;
}

// All the literals get the same mark, so finding any of them is enough. Numbers run on across
// sources, so a mark is unique without its source.
uint32_t RuleNeeds::addMark(uint32_t source, const std::vector<std::string>& literals) {
  for (const std::string& literal : literals) sources_[source].literals.add(literal, markCount_);
  return markCount_++;
}
