#include "dictionary/ruleneeds.h"

#include <algorithm>

#include "dictionary/regexfields.h"
#include "dictionary/tqexpr.h"

namespace {

struct Condition {
  int field = 0;
  TBLOCK header;
  std::vector<std::string> literals;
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

// Of the patterns in a section one must be found.
std::vector<std::string> neededBySection(const HSTUFF& index, const TQKSECTION& section) {
  std::vector<std::string> needed;
  for (const TQKLINE& line : index.lines(&section)) {
    const CompiledLine compiled = index.compile(section, line);
    const auto literals = compiled.pattern ? compiled.pattern->neededLiterals() : std::vector<std::string>{};
    if (literals.empty()) return {};
    needed.insert(needed.end(), literals.begin(), literals.end());
  }
  return needed;
}

constexpr int maxAlternatives = 64;
Condition neededBy(const TQEXPR* rule, int alternatives);

Condition neededByCriterion(const TQEXPR& criterion) {
  if (criterion.left) return neededBy(criterion.left.get(), maxAlternatives);
  const bool wantsMatch = criterion.op == TQEXPR::countMatching || criterion.op == TQEXPR::allMatch;
  if (!wantsMatch || !criterion.countMin || !criterion.field || criterion.field2 ||
      (criterion.section && criterion.section->kind != kwRegexes) ||
      std::ranges::count(changingFields, criterion.field) ||
      !std::ranges::count(partFunctions, criterion.function))
    return {};
  // Of hundreds of tags a pattern asks only the start: that is quicker than a search.
  if (criterion.field == regexField("HtmlTags")) return {};
  Condition condition{criterion.field, criterion.variable,
                      criterion.section ? neededBySection(*criterion.index, *criterion.section)
                                        : criterion.regex.neededLiterals()};
  if (condition.field != regexField("@Hdr")) condition.header = {};
  const bool tooShort = std::ranges::any_of(
      condition.literals, [](const std::string& literal) { return literal.size() < LiteralSet::shortest; });
  return tooShort ? Condition{} : condition;
}

Condition neededBy(const TQEXPR* rule, int alternatives) {
  // Of several criteria that must all hold the first counts that needs something.
  Condition needed = neededByCriterion(*rule);
  while (needed.literals.empty() && rule->right && rule->join != '|') {
    rule = rule->right.get();
    needed = neededByCriterion(*rule);
    if (std::ranges::count(costlyFields, needed.field)) needed = {};
  }
  if (needed.literals.empty() || !rule->right || rule->join != '|') return needed;
  const Condition rest = alternatives ? neededBy(rule->right.get(), alternatives - 1) : Condition{};
  if (rest.literals.empty() || !needed.isOf(rest.field, rest.header)) return {};
  needed.literals.insert(needed.literals.end(), rest.literals.begin(), rest.literals.end());
  return needed;
}

}  // namespace

void RuleNeeds::add(uint32_t line, const TQEXPR& rule) {
  if (rule.failed) return;
  Condition condition = neededBy(&rule, maxAlternatives);
  if (condition.literals.empty()) return;
  const auto source = std::ranges::find_if(
      sources_, [&](const Source& known) { return condition.isOf(known.field, known.header); });
  const auto number = static_cast<uint32_t>(source - sources_.begin());
  if (source == sources_.end()) sources_.push_back({condition.field, condition.header, {}});
  LiteralSet& literals = sources_[number].literals;
  needs_[line] = {number, literals.count(), static_cast<uint32_t>(condition.literals.size())};
  for (std::string& literal : condition.literals) literals.add(std::move(literal));
}

void RuleNeeds::build() {
  uint32_t first = 0;
  for (Source& source : sources_) {
    source.literals.build();
    source.first = first;
    first += source.literals.count();
  }
  for (Need& need : needs_)
    if (need.count) need.first += sources_[need.source].first;
}

uint32_t RuleNeeds::literalCount() const {
  return sources_.empty() ? 0 : sources_.back().first + sources_.back().literals.count();
}
