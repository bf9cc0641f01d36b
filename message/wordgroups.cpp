// Words of a message against the keyword sections of the dictionary, alone and in groups.
#include <cstdlib>

#include "dictionary/keywordsearch.h"
#include "dictionary/wordgroup.h"
#include "message/tqxmsg.h"

namespace {

SectionName switchOf(TBLOCK section) {
  STR name("No-");
  name.add(section);
  return SectionName(name.block());
}

void addTo(int32_t& sum, uint32_t points) {
  sum = static_cast<int32_t>(static_cast<uint32_t>(sum) + points);
}

// The sum of use(section) over the keyword sections that a name stands for. Those that a "No-" section
// switches off are left out.
template <class Use>
int32_t sumKeywordSections(TQXMSG& message, TBLOCK name, bool countLines, const Use& use) {
  TQXDICO& dico = message.dico;
  const TQKSECTION* section = dico->sectionByName(name);
  if (!section || message.testRuleSection(switchOf(name))) return 0;
  if (section->kind == kwKeywords) return use(section);
  if (section->kind != kwSectionList || !message.mayOpen(section)) return 0;

  message.openSections.push_back(section);
  int32_t sum = 0;
  for (const TQKLINE& line : dico->lines(section)) {
    const int32_t part = sumKeywordSections(message, dico->lineText(line), countLines, use);
    if (countLines) dico.counters(line).match += static_cast<uint16_t>(std::abs(int64_t{part}));
    addTo(sum, static_cast<uint32_t>(part));
  }
  message.openSections.pop_back();
  return sum;
}

}  // namespace

int32_t TQXMSG::checkKeywordBlockList(const char* section, const TBLOCKVECT& list, int32_t bonus,
                                      bool tipsOnly, const char* suffix) {
  return sumKeywordSections(*this, toBlock(section), true, [&](const TQKSECTION* keywords) {
    const bool found = dico.findKeywords(keywords, list, firstRecipient.address, 0, tipsOnly) != 0;
    return found ? addSectionScore(keywords, bonus, suffix) : 0;
  });
}

int32_t TQXMSG::findKeywords(const char* section, const TBLOCKVECT& list, uint32_t maxWords, bool tipsOnly) {
  return sumKeywordSections(*this, toBlock(section), false, [&](const TQKSECTION* keywords) {
    return dico.findKeywords(keywords, list, firstRecipient.address, maxWords, tipsOnly);
  });
}

namespace {

constexpr uint32_t tipFactor = 2;
constexpr uint32_t groupWords = 150;  // looked at in each list of words

// Tries groups on the words of a message.
class GroupSearch {
 public:
  explicit GroupSearch(TQXMSG& message)
      : message_(message),
        alias_{search(message.aliasWords), "AliasWords"},
        subject_{search(message.subjectWords), "SubjectWords"},
        body_{search(message.words), "BodyWords"} {}

  // Whether a group fires: its points, added to `total`, then exceed 99. `label` receives the subgroups that
  // helped, `details` a line for each thing found.
  bool checkWordGroup(const WordGroup& group, int32_t& total, STR& label, STR& details) {
    Look look{group, details};
    if (message_.testRuleSection(group.off)) {
      report({group.off, "-Regex"}, {group, details, "No-"}, nullptr);
      return false;
    }
    addTo(total, points(group.first, 1, look));
    addTo(total, subgroupPoints(total, label, look));
    if (total <= 0) return false;
    addTo(total, points(group.second, 2, look));
    return total > 99;
  }

 private:
  struct Words {
    KeywordSearch search;
    const char* title;
  };
  struct Look {
    const WordGroup& group;
    STR& details;
    const char* prefix = "";  // of the names of its sections
  };

  KeywordSearch search(const TBLOCKVECT& words) {
    return KeywordSearch(message_.dico, words, message_.firstRecipient.address);
  }

  // `otherWords` weighs words of the sender's name and of the subject that count by the section for the body,
  // for want of one of their own.
  uint32_t points(const WordGroup::Pass& pass, uint32_t otherWords, const Look& look) {
    uint32_t sum = points(pass.alias, alias_, look);
    sum += points(pass.subject, subject_, look);
    if (!pass.alias.section) sum += otherWords * points(pass.body, alias_, look);
    if (!pass.subject.section) sum += otherWords * points(pass.body, subject_, look);
    sum += points(pass.body, body_, look);
    return sum + rulePoints(pass.rules, look);
  }

  uint32_t points(const WordGroup::Pass::Section& keywords, Words& words, const Look& look) {
    const bool found =
        keywords.section && words.search.find(keywords.section, look.group.allWords ? 0 : groupWords);
    return found ? report(keywords, look, words.title) : 0;
  }

  uint32_t rulePoints(const WordGroup::Pass::Section& rules, const Look& look) {
    if (!rules.section || rules.section->kind != kwRules) return 0;
    uint32_t sum = 0;
    for (const TQKLINE& line : message_.dico->lines(rules.section))
      if (TBLOCK name; message_.checkRule(*rules.section, line, name))
        sum += static_cast<uint32_t>(line.score);
    if (sum) report(rules, look, nullptr);
    return sum;
  }

  uint32_t subgroupPoints(int32_t total, STR& label, const Look& look) {
    const auto& [group, details, prefix] = look;
    if (!group.subgroups.empty() && details.size() > 2 && details[details.size() - 2] != '\n')
      details += '\n';
    uint32_t sum = 0;
    for (const WordGroup& subgroup : group.subgroups) {
      int32_t with = total;
      checkWordGroup(subgroup, with, label, details);
      if (with == total) continue;
      label = subgroup.name.substr(group.name.size() + 1) + (label.empty() ? "" : "-") + label;
      details += '\n';
      sum += static_cast<uint32_t>(with) - static_cast<uint32_t>(total);
    }
    return sum;
  }

  // Tells what a section found, and its points.
  uint32_t report(const WordGroup::Pass::Section& section, const Look& look, const char* title) {
    STR label = look.prefix + look.group.name + section.end;
    return static_cast<uint32_t>(
        message_.dico.getSectionScore(section.section, tipFactor, look.details, &label, title));
  }

  TQXMSG& message_;
  Words alias_, subject_, body_;
};

}  // namespace

bool TQXMSG::checkWordGroups(const SectionName& listSection) {
  bool fired = false;
  const TQKSECTION* list = dico->sectionByName(listSection);
  if (!list) return false;
  GroupSearch search(*this);
  const TQKLINE* line = dico->lines(list).begin();
  for (const WordGroup& group : dico->wordGroups(list)) {
    const TQKLINE& listed = *line++;
    int32_t total = 0;
    STR label, details;
    if (!search.checkWordGroup(group, total, label, details)) continue;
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
