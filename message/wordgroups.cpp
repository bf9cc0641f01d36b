// Words of a message against the keyword sections of the dictionary, alone and in groups.
#include <cstdlib>

#include "message/tqxmsg.h"

namespace {

SectionName joined(const char* prefix, TBLOCK name, const char* suffix = "") {
  STR text(prefix);
  text.add(name);
  text += suffix;
  return SectionName(text.block());
}

}  // namespace

// The sum of use(section) over the keyword sections that a name stands for. Those that a "No-" section
// switches off are left out.
template <class Use>
int32_t TQXMSG::sumKeywordSections(TBLOCK name, bool countLines, const Use& use) {
  const TQKSECTION* section = dico->sectionByName(name);
  if (!section || testRuleSection(joined("No-", name))) return 0;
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

// The ends of the names of a group's sections. A group is looked at twice: for what makes it worth trying,
// and for what proves it.
struct GroupPass {
  const char *alias, *subject, *body, *rules;
  uint32_t otherWords;  // weight of the body's section where one for the name or the subject is missing
};
constexpr GroupPass firstPass{"-AliasGroup", "-SubjectGroup", "-Group", "-GroupRegex", 1};
constexpr GroupPass secondPass{"-AliasWords", "-SubjectWords", "-Words", "-Regex", 2};

constexpr uint32_t tipFactor = 2;
constexpr uint32_t groupWords = 150;  // looked at in each list of words

uint32_t groupPoints(TQXMSG& message, TBLOCK group, const GroupPass& pass, uint32_t maxWords, STR& details) {
  TQXDICO& dico = message.dico;
  const auto find = [&](const char* end) { return dico->sectionByName(joined("", group, end)); };
  const auto report = [&](const TQKSECTION* section, const char* end, const char* title) {
    STR label(group);
    label += end;
    return static_cast<uint32_t>(dico.getSectionScore(section, tipFactor, details, &label, title));
  };
  const auto points = [&](const TQKSECTION* section, const char* end, const TBLOCKVECT& words,
                          const char* title) {
    const bool found = section && dico.findKeywords(section, words, message.firstRecipient.address, maxWords);
    return found ? report(section, end, title) : 0;
  };

  const TQKSECTION *alias = find(pass.alias), *subject = find(pass.subject), *body = find(pass.body);
  uint32_t sum = points(alias, pass.alias, message.aliasWords, "AliasWords");
  sum += points(subject, pass.subject, message.subjectWords, "SubjectWords");
  if (!alias) sum += pass.otherWords * points(body, pass.body, message.aliasWords, "AliasWords");
  if (!subject) sum += pass.otherWords * points(body, pass.body, message.subjectWords, "SubjectWords");
  sum += points(body, pass.body, message.words, "BodyWords");

  const TQKSECTION* rules = find(pass.rules);
  if (!rules || rules->kind != kwRules) return sum;
  uint32_t ruleSum = 0;
  for (const TQKLINE& line : dico->lines(rules))
    if (TBLOCK name; message.checkRule(*rules, line, name)) ruleSum += static_cast<uint32_t>(line.score);
  if (ruleSum) report(rules, pass.rules, nullptr);
  return sum + ruleSum;
}

}  // namespace

bool TQXMSG::checkWordGroup(TBLOCK group, int32_t& total, STR& label, STR& details) {
  const bool allWords = !group.empty() && group.front() == '+';
  if (allWords) group.advance(1);
  const uint32_t maxWords = allWords ? 0 : groupWords;
  if (const SectionName off = joined("No-", group, "-Regex"); testRuleSection(off)) {
    STR name = "No-" + STR(group) + "-Regex";
    dico.getSectionScore(dico->sectionByName(off), tipFactor, details, &name, nullptr);
    return false;
  }
  const auto add = [&](uint32_t points) {
    total = static_cast<int32_t>(static_cast<uint32_t>(total) + points);
  };
  add(groupPoints(*this, group, firstPass, maxWords, details));

  const TQKSECTION* subgroups = dico->sectionByName(group);
  if (subgroups && subgroups->kind == kwSectionList) {
    if (details.size() > 2 && details[details.size() - 2] != '\n') details += '\n';
    uint32_t sum = 0;
    for (const TQKLINE& line : dico->lines(subgroups)) {
      TBLOCK name = dico->lineText(line);
      const bool all = !name.empty() && name.front() == '+';
      if (all) name.advance(1);
      STR path = all || allWords ? "+" : "";
      path.add(group);
      path += '\\';
      path.add(name);
      int32_t with = total;
      checkWordGroup(path.block(), with, label, details);
      if (with == total) continue;
      label.insert(0, std::string(name.view()) + (label.empty() ? "" : "-"));
      details += '\n';
      sum += static_cast<uint32_t>(with) - static_cast<uint32_t>(total);
    }
    add(sum);
  }
  if (total <= 0) return false;
  add(groupPoints(*this, group, secondPass, maxWords, details));
  return total > 99;
}

bool TQXMSG::checkWordGroups(const SectionName& listSection) {
  bool fired = false;
  for (const TQKLINE& line : dico->lines(dico->sectionByName(listSection))) {
    const TBLOCK group = dico->lineText(line);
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
    name.add(group);
    if (!label.empty()) name += "-" + label;
    addToSpamScore(line.score, name.c_str());
    for (TBLOCK rest = details.block(); !rest.empty();) wordGroup.append(TBLOCK::BlockNextLine(rest));
    if (bailedOut()) break;
  }
  return fired;
}
