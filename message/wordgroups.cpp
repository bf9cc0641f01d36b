// Words of a message against the keyword sections of the dictionary, alone and in groups.
#include <cstdlib>

#include "dictionary/wordgroup.h"
#include "message/tqxmsg.h"

namespace {

SectionName switchOf(TBLOCK section) {
  STR name("No-");
  name.add(section);
  return SectionName(name.block());
}

}  // namespace

// The sum of use(section) over the keyword sections that a name stands for. Those that a "No-" section
// switches off are left out.
template <class Use>
int32_t TQXMSG::sumKeywordSections(TBLOCK name, bool countLines, const Use& use) {
  const TQKSECTION* section = dico->sectionByName(name);
  if (!section || testRuleSection(switchOf(name))) return 0;
  if (section->kind == kwKeywords) return use(section);
  if (section->kind != kwSectionList || !mayOpen(section)) return 0;

  openSections.push_back(section);
  int32_t sum = 0;
  for (const TQKLINE& line : dico->lines(section)) {
    const int32_t part = sumKeywordSections(dico->lineText(line), countLines, use);
    if (countLines) dico.counters(line).match += static_cast<uint16_t>(std::abs(part));
    sum += part;
  }
  openSections.pop_back();
  return sum;
}

int32_t TQXMSG::checkKeywordBlockList(const char* section, const TBLOCKVECT& list, int32_t bonus,
                                      bool tipsOnly, const char* suffix) {
  return sumKeywordSections(toBlock(section), true, [&](const TQKSECTION* keywords) {
    const bool found = dico.findKeywords(keywords, list, firstRecipient.address, 0, tipsOnly) != 0;
    return found ? addSectionScore(keywords, bonus, suffix) : 0;
  });
}

int32_t TQXMSG::findKeywords(const char* section, const TBLOCKVECT& list, uint32_t maxWords, bool tipsOnly) {
  return sumKeywordSections(toBlock(section), false, [&](const TQKSECTION* keywords) {
    return dico.findKeywords(keywords, list, firstRecipient.address, maxWords, tipsOnly);
  });
}

namespace {

constexpr uint32_t tipFactor = 2;
constexpr uint32_t groupWords = 150;  // looked at in each list of words

// Adds what a look at a group finds. `otherWords` weighs words of the sender's name and of the subject that
// count by the section for the body, for want of one of their own.
class GroupLook {
 public:
  GroupLook(TQXMSG& message, const WordGroup& group, STR& details)
      : message_(message), group_(group), details_(details) {}

  uint32_t points(const WordGroup::Pass& pass, uint32_t otherWords) {
    uint32_t sum = points(pass.alias, message_.aliasWords, "AliasWords");
    sum += points(pass.subject, message_.subjectWords, "SubjectWords");
    if (!pass.alias.section) sum += otherWords * points(pass.body, message_.aliasWords, "AliasWords");
    if (!pass.subject.section) sum += otherWords * points(pass.body, message_.subjectWords, "SubjectWords");
    return sum + points(pass.body, message_.words, "BodyWords") + rulePoints(pass.rules);
  }

 private:
  uint32_t points(const WordGroup::Pass::Section& keywords, const TBLOCKVECT& words, const char* title) {
    const bool found = keywords.section &&
                       message_.dico.findKeywords(keywords.section, words, message_.firstRecipient.address,
                                                  group_.allWords ? 0 : groupWords);
    return found ? report(keywords, title) : 0;
  }

  uint32_t rulePoints(const WordGroup::Pass::Section& rules) {
    if (!rules.section || rules.section->kind != kwRules) return 0;
    uint32_t sum = 0;
    for (const TQKLINE& line : message_.dico->lines(rules.section))
      if (TBLOCK name; message_.checkRule(*rules.section, line, name))
        sum += static_cast<uint32_t>(line.score);
    if (sum) report(rules, nullptr);
    return sum;
  }

  uint32_t report(const WordGroup::Pass::Section& section, const char* title) {
    STR label = group_.name + section.end;
    return static_cast<uint32_t>(
        message_.dico.getSectionScore(section.section, tipFactor, details_, &label, title));
  }

  TQXMSG& message_;
  const WordGroup& group_;
  STR& details_;
};

void addTo(int32_t& sum, uint32_t points) {
  sum = static_cast<int32_t>(static_cast<uint32_t>(sum) + points);
}

}  // namespace

bool TQXMSG::checkWordGroup(const WordGroup& group, int32_t& total, STR& label, STR& details) {
  if (testRuleSection(group.off)) {
    STR name = "No-" + group.name + "-Regex";
    dico.getSectionScore(group.off, tipFactor, details, &name, nullptr);
    return false;
  }
  GroupLook look(*this, group, details);
  addTo(total, look.points(group.first, 1));

  if (!group.subgroups.empty() && details.size() > 2 && details[details.size() - 2] != '\n') details += '\n';
  uint32_t ofSubgroups = 0;
  for (const WordGroup& subgroup : group.subgroups) {
    int32_t with = total;
    checkWordGroup(subgroup, with, label, details);
    if (with == total) continue;
    label = subgroup.name.substr(group.name.size() + 1) + (label.empty() ? "" : "-") + label;
    details += '\n';
    ofSubgroups += static_cast<uint32_t>(with) - static_cast<uint32_t>(total);
  }
  addTo(total, ofSubgroups);
  if (total <= 0) return false;
  addTo(total, look.points(group.second, 2));
  return total > 99;
}

bool TQXMSG::checkWordGroups(const SectionName& listSection) {
  bool fired = false;
  const TQKSECTION* list = dico->sectionByName(listSection);
  const TQKLINE* line = dico->lines(list).begin();
  for (const WordGroup& group : dico->wordGroups(list)) {
    const TQKLINE& listed = *line++;
    int32_t total = 0;
    STR label, details;
    if (!checkWordGroup(group, total, label, details)) continue;
    fired = true;

    if (spamState == QX_CLEAN && !fullCheck) {  // this explains the message better than what was found before
      score = subtotalA = subtotalB = 0;
      subtotalSelect = false;
      cause.empty();
      causeSaved.empty();
    }
    STR name("*");
    name.add(dico->lineText(listed));
    if (!label.empty()) name += "-" + label;
    addToSpamScore(listed.score, name.c_str());
    for (TBLOCK rest = details.block(); !rest.empty();) wordGroup.append(TBLOCK::BlockNextLine(rest));
    if (bailedOut()) break;
  }
  return fired;
}
