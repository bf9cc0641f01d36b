// Groups of words: many weak signs that together tell what a message is about.
#include "checks/scoring.h"
#include "dictionary/keywordsearch.h"
#include "dictionary/wordgroup.h"

namespace {

void addTo(int32_t& sum, uint32_t points) {
  sum = static_cast<int32_t>(static_cast<uint32_t>(sum) + points);
}

constexpr uint32_t tipFactor = 2;
constexpr int32_t nearPoints = 50;    // from here on a group that doesn't fire is remembered
constexpr uint32_t groupWords = 150;  // looked at in each list of words

// Tries groups on the words of a message.
class GroupSearch {
 public:
  explicit GroupSearch(const TQXMSG& message)
      : message_(message),
        alias_{search(message.body.aliasWords), "AliasWords"},
        subject_{search(message.body.subjectWords), "SubjectWords"},
        body_{search(message.body.words), "BodyWords"},
        unsure_(search(message.body.unsureWords)) {}

  // Whether a group fires: its points, added to `total`, then exceed 99. `label` receives the subgroups that
  // helped, `details` a line for each thing found.
  bool checkWordGroup(const WordGroup& group, int32_t& total, STR& label, STR& details) {
    Look look{group, details};
    if (message_.rules.hold(group.off)) {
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
    return KeywordSearch(message_.dico, message_.searched(words), message_.mailboxes.firstRecipient.address);
  }

  // `otherWords` weighs words of the sender's name and of the subject that count by the section for the body,
  // for want of one of their own.
  uint32_t points(const WordGroup::Pass& pass, uint32_t otherWords, const Look& look) {
    uint32_t sum = points(pass.alias, alias_, look);
    sum += points(pass.subject, subject_, look);
    if (!pass.alias.section) sum += otherWords * points(pass.body, alias_, look);
    if (!pass.subject.section) sum += otherWords * points(pass.body, subject_, look);
    sum += bodyPoints(pass.body, look);
    return sum + rulePoints(pass.rules, look);
  }

  uint32_t points(const WordGroup::Pass::Section& keywords, Words& words, const Look& look) {
    const bool found =
        keywords.section && words.search.find(keywords.section, look.group.allWords ? 0 : groupWords);
    return found ? report(keywords, look, words.title) : 0;
  }

  uint32_t bodyPoints(const WordGroup::Pass::Section& keywords, const Look& look) {
    if (!keywords.section) return 0;
    int found = body_.search.find(keywords.section, look.group.allWords ? 0 : groupWords);
    if (message_.body.unsureWords.count()) found += unsure_.findMore(keywords.section);
    return found ? report(keywords, look, body_.title) : 0;
  }

  uint32_t rulePoints(const WordGroup::Pass::Section& rules, const Look& look) {
    if (!rules.section || rules.section->kind != kwRules) return 0;
    uint32_t sum = 0;
    for (const TQKLINE& line : message_.dico->lines(rules.section))
      if (TBLOCK name; message_.rules.holds(*rules.section, line, name))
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

  const TQXMSG& message_;
  Words alias_, subject_, body_;
  KeywordSearch unsure_;  // perhaps nobody sees these words
};

}  // namespace

bool checkWordGroups(const TQXMSG& message, Evidence& evidence, const SectionName& listSection) {
  bool fired = false;
  const TQKSECTION* list = message.dico->sectionByName(listSection);
  if (!list) return false;
  GroupSearch search(message);
  const TQKLINE* line = message.dico->lines(list).begin();
  for (const WordGroup& group : message.dico->wordGroups(list)) {
    const TQKLINE& listed = *line++;
    int32_t total = 0;
    STR label, details;
    if (!search.checkWordGroup(group, total, label, details)) {
      if (total >= nearPoints)
        evidence.nearGroups.append(group.name).append(" has ").append(std::to_string(total)) +=
            " of 100 points:\n" + details;
      continue;
    }
    fired = true;

    // This explains the message better than what was found before.
    if (evidence.spamState == QX_CLEAN && !message.scan.fullCheck) evidence.clear();
    STR name("*");
    name.add(message.dico->lineText(listed));
    if (!label.empty()) name += "-" + label;
    evidence.add(listed.score, name);
    for (TBLOCK rest = details.block(); !rest.empty();)
      evidence.wordGroup.append(TBLOCK::BlockNextLine(rest));
    if (message.scan.endsAt(evidence.score)) break;
  }
  return fired;
}
