// Rules of the dictionary, evaluated for a message.
#include <algorithm>

#include "dictionary/tqexpr.h"
#include "message/scanlimits.h"
#include "message/tqxmsg.h"

// Sets ruleName before it looks at the remembered answer, so callers get the name even when
// nothing is evaluated. The answer stays in the dictionary's counters until clearUseCount is
// called for the section, even if the message changes meanwhile.
bool TQXMSG::checkRule(const TQKSECTION& section, const TQKLINE& line, TBLOCK& ruleName) {
  const CompiledLine& compiled = dico.compiled(section, line);
  ruleName = compiled.name;
  KwCounters& memo = dico.counters(line);
  if (memo.use) return memo.match != 0;
  // A rule that comes back to itself, through sections that it asks about, finds that it doesn't hold.
  memo.use = 1;
  memo.match = 0;
  // The filter is asked first because it is cheaper than evaluation. Its refusal is remembered
  // like any other negative answer.
  memo.match = ruleFilter.mayHold(*this, line) && checkRule(compiled.rule.get());
  return memo.match != 0;
}

// Goes through the chain from left to right, with no operator binding tighter than another. A
// false part ends it unless "|" follows, and a true part ends it if "|" follows. So in
// none&cheap|cheap the first part is false before "&", and the "|" is never reached. A missing or
// failed expression counts as false.
bool TQXMSG::checkRule(const TQEXPR* expr, char op) {
  for (;; op = expr->join, expr = expr->right.get()) {
    if (!expr || expr->failed) return false;
    const bool holds = expr->left ? checkRule(expr->left.get()) : checkCriterion(*expr, op);
    if (!expr->right || holds == (expr->join == '|')) return holds;
  }
}

// Passes state to the next criterion through members: ruleState is the last criterion if it asked
// about a single field, and regexFieldValues are the values that it matched. Both are meaningful
// only while one rule is evaluated from left to right.
bool TQXMSG::checkCriterion(const TQEXPR& criterion, char op) {
  const TQEXPR* before = ruleState;
  ruleState = nullptr;
  if (!criterion.field && criterion.section && criterion.section->kind == kwRules) {
    // The names are gathered in a local list because the rules of the section evaluate criteria of
    // their own, which overwrite regexFieldValues and ruleState. That is also why ruleState is
    // reset again after the run.
    TBLOCKVECT names;
    RuleRun run;
    run.names = &names;
    const auto count = static_cast<uint32_t>(checkRuleSection(criterion.section, run, 0, &criterion.value));
    ruleState = nullptr;
    std::swap(regexFieldValues, names);
    return criterion.countMin <= count && count <= criterion.countMax;
  }

  ruleValues.empty();
  // With tokens one, two and three, (Tokens=^t) leaves two and three. A following &(Tokens=^o)
  // looks at just these and fails, whereas +(Tokens=^o) reads the field again and finds one.
  const bool narrows = op == '&' && before && before->field == criterion.field &&
                       TBLOCK::EqualFolded(before->variable, criterion.variable);
  if (narrows)
    std::swap(ruleValues, regexFieldValues);
  else
    setRegexFields(criterion.field, criterion.variable, ruleValues);
  // After a criterion on two fields ruleState stays null, since its matches can't be assigned to
  // one field. A following "&" then reads its field afresh.
  if (criterion.field2)
    setRegexFields(criterion.field2, criterion.variable2, ruleValues);
  else
    ruleState = &criterion;
  return criterion.checkBlockList(ruleValues, regexFieldValues, ruleText) > 0;
}

// Keeps sections that name each other from recursing without end: one that is already open is
// refused, and so is any beyond the depth limit.
bool TQXMSG::mayOpen(const TQKSECTION* section) const {
  return section && openSections.size() < ScanLimits::sectionDepth &&
         std::ranges::find(openSections, section) == openSections.end();
}

// Returns how many rules hold, including those of opened sections. A positive limit that is
// already reached gives 0 at once. A limit of 0 passes this check but ends the run at the first
// match that leaves the points at 0 or more, and -1 never ends it.
int32_t TQXMSG::checkRuleSection(const TQKSECTION* section, RuleRun& run, int32_t bonus,
                                 const TBLOCK* namePattern) {
  if (!section || section->kind != kwRules || (run.limit > 0 && run.points >= run.limit)) return 0;
  const size_t prefix = run.label ? run.label->size() : 0;
  // Cuts the label back to its length on entry before adding a name, so that each match replaces
  // the one before it. A nested run has the longer text, such as "^Inner--", as its own prefix.
  const auto setLabel = [&](TBLOCK name, const char* after) {
    if (!run.label) return;
    run.label->resize(prefix);
    TBLOCK::AppendBlockToStr(name, *run.label);
    *run.label += after;
  };

  openSections.push_back(section);
  int32_t total = 0;
  for (const TQKLINE& line : dico->lines(section)) {
    TBLOCK name;
    // Names are compared before evaluation, so rules that don't fit the pattern are neither
    // evaluated nor remembered. The pattern isn't handed to opened sections.
    if (namePattern && !TBLOCK::BlockMatchBuf(dico.compiled(*section, line).name, *namePattern)) continue;
    if (!checkRule(*section, line, name)) continue;
    // Added as unsigned numbers because signed overflow is undefined; an extreme score wraps
    // instead.
    const auto points =
        static_cast<int32_t>(static_cast<uint32_t>(line.score) + static_cast<uint32_t>(bonus));

    int32_t matches = 1;
    if (!name.empty() && name.front() == '@') {  // the rule opens a section
      name.advance(1);
      setLabel(name, "--");
      const TQKSECTION* inner = dico->sectionByName(name);
      // The opening rule's points travel inward as the bonus: <45>@Inner with <5>a in it scores 50
      // once, under a. A section that can't be opened counts as no match.
      matches = mayOpen(inner) ? checkRuleSection(inner, run, points) : 0;
    } else {
      setLabel(name, "");
      run.points = static_cast<int32_t>(static_cast<uint32_t>(run.points) + static_cast<uint32_t>(points));
      if (run.names && !name.empty()) run.names->append(name);
      if (run.scoring && run.label) addToSpamScore(points, run.label->c_str());
    }
    total += matches;
    // An inner run that reached the limit also ends this one, since it returned matches and the
    // points are shared.
    if (matches && run.limit != -1 && run.points >= run.limit) break;
  }
  openSections.pop_back();
  return total;
}

int32_t TQXMSG::checkRuleSection(const SectionName& name, bool stopAtThreshold) {
  STR label = "^";
  RuleRun run;
  // Starts from the score so far, so the threshold applies to the message as a whole and not to
  // this section alone.
  run.points = score;
  run.limit = stopAtThreshold ? bailout : -1;
  run.scoring = true;
  run.label = &label;
  return checkRuleSection(dico->sectionByName(name), run);
}

int32_t TQXMSG::matchRuleSection(const SectionName& name, STR& ruleName) {
  ruleName.clear();
  RuleRun run;
  // Stops as soon as the sum isn't negative. With scores -1, 1 and 1 the sum is -1, then 0, so the
  // second rule is named and 2 is returned.
  run.limit = 0;
  run.label = &ruleName;
  return checkRuleSection(dico->sectionByName(name), run);
}

// When no rule holds, value is 0 but ruleName keeps what the caller had in it.
bool TQXMSG::testRuleSection(const TQKSECTION* section, TBLOCK* ruleName, int32_t* value,
                             bool resetUseCounts) {
  if (value) *value = 0;
  if (!section || section->kind != kwRules) return false;
  if (resetUseCounts) dico.clearUseCount(section);
  for (const TQKLINE& line : dico->lines(section)) {
    TBLOCK found;
    if (!checkRule(*section, line, found)) continue;
    if (ruleName) *ruleName = found;
    if (value) *value = line.score;
    return true;
  }
  return false;
}

void TQXMSG::checkHeaderRegex(bool stopAtThreshold) {
  checkRuleSection("=HeaderRegex", stopAtThreshold);
}

bool TQXMSG::checkRegex(bool stopAtThreshold) {
  // Run in a statement of its own because the operands of + have no fixed order, and both sections
  // add to the same score. If this one reaches the threshold, the other returns 0 at once.
  const int32_t spam = checkRuleSection("=SpamRegex", stopAtThreshold);
  return checkRuleSection("=UceRegex", stopAtThreshold) + spam != 0;
}

// Rebuilds the profile words, first those of the host and then those that rules give. Host words
// may repeat, while a rule's word is added only if it isn't there yet.
void TQXMSG::buildProfils() {
  profil.empty();
  profiles = STR(profiles.block().trimmed());
  for (TBLOCK rest = profiles.block(); !rest.empty();) {
    const TBLOCK word = TBLOCK::BlockBeforeChar(rest, ',', true);
    if (!word.empty()) profil.append(word);
  }
  ruleFilter.settle(dico->ruleNeeds());  // the profile words end each stage of parsing
  // One after the other: rules of the second may ask for what the first gave.
  for (const SectionName& name : {SectionName("AutoProfils"), SectionName("Profils")}) {
    const TQKSECTION* section = dico->sectionByName(name);
    if (!section || section->kind != kwRules) continue;
    // Drops the answers of an earlier pass; otherwise rules would keep words that no longer fit
    // the message.
    dico.clearUseCount(section);
    for (const TQKLINE& line : dico->lines(section))
      if (TBLOCK word; checkRule(*section, line, word)) profil.addUnique(word, false, true);
  }
}
