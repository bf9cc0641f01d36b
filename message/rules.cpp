/*
 * Evaluates dictionary rules for one message and returns what they found. A section is walked by
 * run, first or strongest; each line goes through holds, which uses the remembered answer or else
 * asks the filter and then evaluates the expression criterion by criterion. A criterion can itself
 * count the rules of a section, which leads back into run. Buffers and open sections are therefore
 * kept as stacks. Call settle once the message's facts are fixed, and open before they change
 * again.
 */
#include "message/rules.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "core/compare.h"
#include "core/scanlimits.h"
#include "message/tqxmsg.h"

namespace {

// Wraps on overflow, which would be undefined with signed numbers.
int32_t sum(int32_t a, int32_t b) {
  return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

}  // namespace

void Rules::open() {
  filter_.open();
  openSections_.clear();
  // Only the count goes back to zero; the buffers stay for later evaluations.
  evaluationsInUse_ = 0;
}

void Rules::settle() {
  filter_.settle(message_.dico->ruleNeeds());
}

void Rules::forget(const TQKSECTION* section) const {
  if (section) message_.dico.clearUseCount(section);
}

Rules::Match Rules::first(const SectionName& section) const {
  return first(message_.dico->sectionByName(section));
}

Rules::Match Rules::first(const TQKSECTION* section) const {
  if (!section || section->kind != kwRules) return {};
  for (const TQKLINE& line : message_.dico->lines(section))
    if (TBLOCK name; holds(*section, line, name)) return {&line, name};
  return {};
}

Rules::Match Rules::strongest(const TQKSECTION* section) const {
  Match strongest;
  if (!section || section->kind != kwRules) return strongest;
  // Taken as 64 bits because the absolute value of the smallest int32_t doesn't fit into 32. No
  // rule yet weighs -1, so that one with a score of 0 can still be chosen.
  const auto weight = [](const TQKLINE* line) { return line ? std::abs(int64_t{line->score}) : -1; };
  // The weight is compared before the rule is asked, so lighter rules aren't evaluated. Of two
  // equal weights the earlier rule stays.
  for (const TQKLINE& line : message_.dico->lines(section))
    if (TBLOCK name; weight(&line) > weight(strongest.line) && holds(*section, line, name))
      strongest = {&line, name};
  return strongest;
}

std::optional<STR> Rules::name(const SectionName& section) const {
  STR name;
  Run run;
  run.limit = 0;
  // Each match is judged by its own points. With -5 for white and 1 for black, black ends the run,
  // whereas a sum would stand at -4 and go on.
  run.eachAlone = true;
  run.label = &name;
  // No match gives nullopt, which callers can tell from a rule whose name is empty.
  if (!this->run(message_.dico->sectionByName(section), run)) return std::nullopt;
  return name;
}

bool Rules::holds(const TQKSECTION& section, const TQKLINE& line, TBLOCK& name, TBLOCKVECT* values) const {
  const CompiledLine& compiled = message_.dico.compiled(section, line);
  name = compiled.name;
  KwCounters& memo = message_.dico.counters(line);
  if (memo.use) return memo.match != 0;
  // A rule that comes back to itself, through sections that it asks about, finds that it doesn't hold.
  memo.use = 1;
  memo.match = 0;
  // A positive score marks the rule as speaking against the message, which lets its criteria see
  // unsure values too. If the filter refuses, `values` stays untouched.
  memo.match = filter_.mayHold(message_, line) && evaluate(compiled.rule.get(), line.score > 0, values);
  return memo.match != 0;
}

bool Rules::evaluate(const TQEXPR* rule, bool against, TBLOCKVECT* values) const {
  // A criterion that counts a section evaluates other rules while this evaluation is still in use,
  // so each level takes its own buffer. The deque matters: adding to its end leaves references to
  // existing elements valid, which a vector wouldn't do.
  if (evaluationsInUse_ == evaluations_.size()) evaluations_.emplace_back();
  Evaluation& evaluation = evaluations_[evaluationsInUse_++];
  evaluation.matched.empty();
  evaluation.last = nullptr;
  evaluation.against = against;
  const bool result = holds(rule, '|', evaluation);
  --evaluationsInUse_;
  if (values) std::swap(*values, evaluation.matched);
  return result;
}

// `op` joins the rule to the criterion evaluated last.
bool Rules::holds(const TQEXPR* rule, char op, Evaluation& evaluation) const {
  // Strictly from left to right: in a|b&c a true a settles the whole chain, and neither b nor c is
  // asked.
  for (;; op = rule->join, rule = rule->right.get()) {
    if (!rule || rule->failed) return false;
    // A group starts with '|', so its first criterion reads its field in full even if the group
    // itself follows an "&".
    const bool result =
        rule->left ? holds(rule->left.get(), '|', evaluation) : criterionHolds(*rule, op, evaluation);
    if (!rule->right || result == (rule->join == '|')) return result;
  }
}

bool Rules::criterionHolds(const TQEXPR& criterion, char op, Evaluation& evaluation) const {
  auto& [matched, values, last, against] = evaluation;
  // Taken and cleared in one step, so that only a criterion on a single field, which sets it again
  // below, can be narrowed by the next one.
  const TQEXPR* const before = std::exchange(last, nullptr);
  if (!criterion.field && criterion.section && criterion.section->kind == kwRules) {
    matched.empty();
    Run inner;
    // The names can go straight into this rule's buffer because the rules inside use evaluations
    // of their own.
    inner.names = &matched;
    const auto count = static_cast<uint32_t>(run(criterion.section, inner, 0, &criterion.rules));
    return criterion.countMin <= count && count <= criterion.countMax;
  }

  values.empty();
  // Narrowing needs the same field and the same variable as well as "&". The earlier matches then
  // become the values to search, and the field isn't read again.
  const bool narrows = op == '&' && before && before->field == criterion.field &&
                       syntax::equal(before->variable, criterion.variable);
  if (narrows)
    std::swap(values, matched);
  else
    message_.setRegexFields(criterion.field, criterion.variable, values);
  // Unsure values are added only where more values can help the criterion to hold. One that asks
  // for absence, such as 0=Content=viagra, would otherwise fail because of text that perhaps
  // nobody sees.
  if (against && criterion.isMetByMoreValues())
    for (const int field : {criterion.field, criterion.field2}) message_.addUnsureValues(field, values);
  if (criterion.field2)
    message_.setRegexFields(criterion.field2, criterion.variable2, values);
  else
    last = &criterion;
  return criterion.checkBlockList(values, matched, scratch_) > 0;
}

bool Rules::mayOpen(const TQKSECTION* section) const {
  return section && openSections_.size() < ScanLimits::sectionDepth &&
         std::ranges::find(openSections_, section) == openSections_.end();
}

int32_t Rules::run(const TQKSECTION* section, Run& run, int32_t bonus,
                   const std::vector<const TQKLINE*>* chosen) const {
  // A limit of 0 passes this check on purpose: name() relies on it to get as far as the first
  // match without negative points.
  if (!section || section->kind != kwRules || (run.limit > 0 && run.points >= run.limit)) return 0;
  const size_t prefix = run.label ? run.label->size() : 0;
  const auto setLabel = [&](TBLOCK name, const char* after) {
    if (!run.label) return;
    run.label->resize(prefix);
    TBLOCK::AppendBlockToStr(name, *run.label);
    *run.label += after;
  };

  openSections_.push_back(section);
  int32_t total = 0;
  const HSTUFF::Lines all = message_.dico->lines(section);
  // The chosen lines replace the whole section here, but an opened section is walked in full
  // because `chosen` isn't passed on.
  const size_t count = chosen ? chosen->size() : static_cast<size_t>(all.last - all.first);
  for (size_t i = 0; i < count; ++i) {
    const TQKLINE& line = chosen ? *(*chosen)[i] : all.first[i];
    TBLOCK name;
    if (!holds(*section, line, name)) continue;
    const int32_t points = sum(line.score, bonus);

    int32_t matches = 1;
    if (!name.empty() && name.front() == '@') {  // the rule opens a section
      name.advance(1);
      // Kept so that an opened section without a match leaves no trace. Otherwise the label would
      // end in "None--" instead of the name matched before.
      const STR before = run.label ? *run.label : STR();
      setLabel(name, "--");
      const TQKSECTION* const inner = message_.dico->sectionByName(name);
      matches = mayOpen(inner) ? this->run(inner, run, points) : 0;
      if (!matches && run.label) *run.label = before;
    } else {
      setLabel(name, "");
      // `points` already contains the bonus of the rule that opened this section, so a nested
      // match is judged with it in both modes.
      run.points = run.eachAlone ? points : sum(run.points, points);
      if (run.names && !name.empty()) run.names->append(name);
      if (run.evidence && run.label) run.evidence->add(points, *run.label);
    }
    total += matches;
    // A nested run that ended at the limit ends this one too, because it shares `run` and returned
    // at least one match.
    if (matches && run.limit != -1 && run.points >= run.limit) break;
  }
  openSections_.pop_back();
  return total;
}
