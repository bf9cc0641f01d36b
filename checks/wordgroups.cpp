// Groups of words: many weak signs that together tell what a message is about.
#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "checks/scoring.h"
#include "dictionary/keywordsearch.h"
#include "dictionary/wordgroup.h"

namespace {

// Points travel as unsigned numbers, in which -30 is 4294967266. Adding that to 50 wraps round to
// 20, and a sum that leaves the range wraps as well instead of being undefined.
void addTo(int32_t& sum, uint32_t points) {
  sum = static_cast<int32_t>(static_cast<uint32_t>(sum) + points);
}

constexpr uint32_t tipFactor = 2;
constexpr int32_t nearPoints = 50;  // from here on a group that doesn't fire is told of

// What a group finds in a message with one block of its text.
struct Finding {
  bool fires = false;  // the points exceed 99
  int32_t points = 0;
  WordRange words, unsure;  // the block
};

// The same for people.
struct Report {
  STR helpers;  // the subgroups that found something
  STR details;  // a line for each thing found
};

// Tries groups on the words of a message.
class GroupSearch {
 public:
  // `unsure` (or null) are words that perhaps nobody sees. With `allClaims` those that don't count beside a
  // stronger one do, too.
  GroupSearch(const TQXMSG& message, const TBLOCKVECT* unsure, bool allClaims)
      : message_(message),
        allClaims_(allClaims),
        words_(message.body.words),
        unsureWords_(unsure),
        alias_{search(message.body.aliasWords), "AliasWords"},
        subject_{search(message.body.subjectWords), "SubjectWords"},
        body_{search(words_), "BodyWords"} {
    // Without unsure words there is no search for them. Anything that uses unsure_ must therefore
    // ask for it first, or be given an empty unsure block.
    if (unsure && unsure->count()) unsure_.emplace(search(*unsure));
  }

  // With the blocks that say most against the message, or the first that say enough.
  Finding worst(const WordGroup& group) {
    // The block at 0 replaces this empty finding even with negative points, so the result names a
    // block that was really tried. Later blocks must beat it, and the first one that fires ends
    // the search.
    Finding worst;
    for (const WordRange words : blocks(group, words_)) {
      const Finding found = find(group, words, {0, 0});
      if (words.first && found.points <= worst.points) continue;
      worst = found;
      if (worst.fires) return worst;
    }
    if (!unsure_) return worst;
    // Unsure words are tried only beside the best block. Three blocks of text and two unsure ones
    // thus cost at most 3 + 2 = 5 rounds, not one for each pair on top.
    const WordRange block = worst.words;
    for (const WordRange unsure : blocks(group, *unsureWords_)) {
      if (const Finding found = find(group, block, unsure); found.points > worst.points) worst = found;
      if (worst.fires) break;
    }
    return worst;
  }

  // Sets the blocks and the allowance for praise that the functions below read from the members,
  // so one round must end before the next begins. Subgroups run inside the round of their group
  // and draw on the same allowance.
  Finding find(const WordGroup& group, WordRange words, WordRange unsure) {
    block_ = words;
    unsureBlock_ = unsure;
    praiseLeft_ = WordGroup::mostPraise;
    praiseLost_ = 0;
    Finding found{.words = words, .unsure = unsure};
    found.fires = checkWordGroup(group, found.points);
    return found;
  }

  // Searches the block again: few findings are read, and texts cost more than points.
  Report report(const WordGroup& group, WordRange words, WordRange unsure) {
    // The members write into this local report only while find runs; the pointer has to be null
    // again before the function returns.
    Report report;
    report_ = &report;
    find(group, words, unsure);
    report_ = nullptr;
    if (praiseLost_)
      report.details +=
          "[" + group.name + "] " + std::to_string(praiseLost_) + " : too much that speaks for the message\n";
    return report;
  }

  // If a block had 100 words, 250 words would give 0 to 100, 100 to 200 and 200 to 300: the last
  // end may lie beyond the last word. A group that wants all words, or a short text, gets one
  // default range.
  static std::vector<WordRange> blocks(const WordGroup& group, const TBLOCKVECT& words) {
    if (group.allWords || words.count() <= WordGroup::blockWords) return {{}};
    std::vector<WordRange> blocks;
    for (uint32_t first = 0; first < words.count(); first += WordGroup::blockWords)
      blocks.push_back({first, first + WordGroup::blockWords});
    return blocks;
  }

 private:
  // Whether a group fires. Adds its points to `total`.
  bool checkWordGroup(const WordGroup& group, int32_t& total) {
    // Points are added in stages, the costly ones last. For a subgroup `total` already holds the
    // points of its group, so the tests below see both together.
    const Look look{group};
    if (message_.rules.hold(group.off)) {
      // Called for the report alone; the points are dropped and the total stays as it was.
      score({group.off, "-Regex"}, {group, "No-"}, nullptr);
      return false;
    }
    addTo(total, points(group.first, 1, look));
    addTo(total, subgroupPoints(total, group));
    // The second pass only strengthens a suspicion. Where the first pass and the subgroups leave
    // nothing above zero, it is skipped along with the claims.
    if (total <= 0) return false;
    // After this pass, a total of 30 with claims of at most 80 could reach 110, so they are asked;
    // with at most 60 it would end at 90, and they are left out. From 50 points on they are needed
    // anyway, because the group may be told of.
    addTo(total, points(group.second, 2, look));
    // Claims cost the most: they are asked last, and only where they may matter.
    if (allClaims_ || total >= nearPoints || total + int64_t{group.claimsAtMost} > 99)
      addTo(total, claimPoints(group));
    return total > 99;
  }

  struct Words {
    KeywordSearch search;
    const char* title;
  };
  struct Look {
    const WordGroup& group;
    const char* prefix = "";  // of the names of its sections
  };

  KeywordSearch search(const TBLOCKVECT& words) {
    return KeywordSearch(message_.dico, message_.searched(words), message_.mailboxes.firstRecipient.address);
  }

  // `otherWords` weighs words of the sender's name and of the subject that count by the section for the body,
  // for want of one of their own.
  uint32_t points(const WordGroup::Pass& pass, uint32_t otherWords, const Look& look) {
    // A body section that finds 15 points in the subject counts 15 in the first pass and 30 in the
    // second, provided the pass has no section for subjects. Negative points are doubled
    // correctly, too, since the unsigned product wraps.
    uint32_t sum = points(pass.alias, alias_, look);
    sum += points(pass.subject, subject_, look);
    if (!pass.alias.section) sum += otherWords * points(pass.body, alias_, look);
    if (!pass.subject.section) sum += otherWords * points(pass.body, subject_, look);
    sum += bodyPoints(pass.body, look);
    return sum + rulePoints(pass.rules, look);
  }

  uint32_t points(const WordGroup::Pass::Section& keywords, Words& words, const Look& look) {
    // The names and the subject are read up to the size of one block, whichever block of the body
    // is being tried; -1u stands for no end.
    const uint32_t end = look.group.allWords ? -1u : WordGroup::blockWords;
    // The scoring is given the section but not the search, so it has to follow the find at once,
    // before another text is searched for the same section.
    return keywords.section && words.search.find(keywords.section, {0, end})
               ? wordPoints(keywords, look, words)
               : 0;
  }

  uint32_t bodyPoints(const WordGroup::Pass::Section& keywords, const Look& look) {
    if (!keywords.section) return 0;
    // Hits in the unsure block are added to those in the text, and the section is scored once for
    // both. The order matters: findMore continues what find began.
    int found = body_.search.find(keywords.section, block_);
    if (unsureBlock_.end) found += unsure_->findMore(keywords.section, unsureBlock_);
    return found ? wordPoints(keywords, look, body_) : 0;
  }

  // Praise comes as negative points and is limited for the whole round. With 30 left, a section
  // with 40 against and 50 in favour uses up the 30, notes 20 as lost and returns 40 - 30 = 10.
  uint32_t wordPoints(const WordGroup::Pass::Section& keywords, const Look& look, const Words& words) {
    const WordPoints points = score(keywords, look, words.title);
    const int64_t given = -int64_t{static_cast<int32_t>(points.praise)},
                  praise = std::min(given, praiseLeft_);
    praiseLeft_ -= praise;
    praiseLost_ += given - praise;
    return points.against - static_cast<uint32_t>(praise);
  }

  uint32_t rulePoints(const WordGroup::Pass::Section& rules, const Look& look) {
    // Only a section of rules has lines that can be held against the message; any other kind gives
    // nothing.
    if (!rules.section || rules.section->kind != kwRules) return 0;
    uint32_t sum = 0;
    for (const TQKLINE& line : message_.dico->lines(rules.section))
      if (TBLOCK name; message_.rules.holds(*rules.section, line, name))
        sum += static_cast<uint32_t>(line.score);
    // The sum is already known, so the result is ignored and the call serves the report.
    if (sum) score(rules, look, nullptr);
    return sum;
  }

  // Normally only the strongest claim of each section counts, with allClaims_ every one that
  // holds. Claims of 30 and 20 in one section thus give 30 or 50, while claims in different
  // sections add up either way.
  uint32_t claimPoints(const WordGroup& group) {
    uint32_t sum = 0;
    for (const HSTUFF::Member& claims : message_.dico->members(group.claims)) {
      const auto take = [&](const TQKLINE& line, TBLOCK name) {
        sum += static_cast<uint32_t>(line.score);
        // The points are taken before this test, so they don't depend on whether a report is
        // written.
        if (!report_) return;
        STR& details = report_->details;
        details.append("[").append(claims.name.view()).append("] ").append(std::to_string(line.score));
        details.append(" : ").append(name.view()) += '\n';
      };
      if (const Rules::Match claim = message_.rules.strongest(claims.section); claim && !allClaims_)
        take(*claim.line, claim.name);
      if (!allClaims_) continue;
      for (const TQKLINE& line : message_.dico->lines(claims.section))
        if (TBLOCK name; message_.rules.holds(*claims.section, line, name)) take(line, name);
    }
    return sum;
  }

  uint32_t subgroupPoints(int32_t total, const WordGroup& group) {
    if (report_ && !group.subgroups.empty()) endParagraph(report_->details);
    uint32_t sum = 0;
    for (const WordGroup& subgroup : group.subgroups) {
      // Each subgroup starts from the same total, not from what the one before it reached. With a
      // total of 40, one that ends at 55 and one that ends at 30 add 15 - 10 = 5. Whether a
      // subgroup fires by itself is not asked.
      int32_t with = total;
      checkWordGroup(subgroup, with);
      // A subgroup that changed nothing is neither counted nor named.
      if (with == total) continue;
      sum += static_cast<uint32_t>(with) - static_cast<uint32_t>(total);
      if (!report_) continue;
      STR& helpers = report_->helpers;
      // Cuts off the name of the group and one character after it, so a subgroup's name must begin
      // that way. Later subgroups go in front: first "a", then "b-a".
      helpers = subgroup.name.substr(group.name.size() + 1) + (helpers.empty() ? "" : "-") + helpers;
      report_->details += '\n';
    }
    return sum;
  }

  // Makes sure that a blank line follows, but doesn't add a second one.
  static void endParagraph(STR& text) {
    if (text.size() > 2 && text[text.size() - 2] != '\n') text += '\n';
  }

  // The points of what a section found.
  WordPoints score(const WordGroup::Pass::Section& section, const Look& look, const char* title) {
    // Without a report no label is put together, which keeps the many rounds of worst cheap.
    if (!report_) return message_.dico.getSectionScore(section.section, tipFactor);
    STR label = look.prefix + look.group.name + section.end;
    return message_.dico.getSectionScore(section.section, tipFactor, &report_->details, &label, title);
  }

  // The order of the members matters: the searches below are built with message_ and words_, which
  // must be set by then.
  const TQXMSG& message_;
  const bool allClaims_;
  const TBLOCKVECT& words_;
  const TBLOCKVECT* const unsureWords_;
  Words alias_, subject_, body_;
  std::optional<KeywordSearch> unsure_;
  WordRange block_, unsureBlock_;
  int64_t praiseLeft_ = 0, praiseLost_ = 0;  // points
  Report* report_ = nullptr;                 // null: only points are asked for
};

bool checkGroups(const TQXMSG& message, Evidence& evidence, const SectionName& listSection,
                 const TBLOCKVECT* unsure) {
  bool fired = false;
  const TQKSECTION* list = message.dico->sectionByName(listSection);
  if (!list) return false;
  GroupSearch search(message, unsure, false);
  // The groups and the lines of the list are walked in step, so wordGroups has to give one group
  // for each line, in the same order.
  const TQKLINE* line = message.dico->lines(list).begin();
  for (const WordGroup& group : message.dico->wordGroups(list)) {
    const TQKLINE& listed = *line++;
    const Finding found = search.worst(group);
    if (!found.fires && (found.points < nearPoints || !message.scan.isExplained)) continue;
    const Report report = search.report(group, found.words, found.unsure);
    if (!found.fires) {
      // A group that comes near is only noted, for instance with 70 of 100 points. It adds nothing
      // to the score.
      evidence.groupNotes.append(group.name).append(" has ").append(std::to_string(found.points)) +=
          " of 100 points:\n" + report.details;
      continue;
    }
    fired = true;

    // This explains the message better than what was found before.
    if (evidence.spamState == QX_CLEAN && !message.scan.fullCheck) {
      if (!evidence.cause.empty()) {
        evidence.groupNotes.append(group.name) += " stands for what was found before, too:\n";
        // Causes are separated by semicolons, each of which becomes a line end. The one added here
        // ends the last cause as well.
        for (const char c : evidence.cause + ';') evidence.groupNotes += c == ';' ? '\n' : c;
      }
      evidence.clear();
    }
    // A line "loans" with the helper "bank" gives "*loans-bank".
    STR name("*");
    name.add(message.dico->lineText(listed));
    if (!report.helpers.empty()) name += "-" + report.helpers;
    // What counts is the score on the line of the list; the points found only decide whether the
    // group fires.
    evidence.add(listed.score, name);
    for (TBLOCK rest = report.details.block(); !rest.empty();)
      evidence.wordGroup.append(TBLOCK::BlockNextLine(rest));
    // Later groups are left out once the score settles the matter.
    if (message.scan.endsAt(evidence.score)) break;
  }
  return fired;
}

}  // namespace

std::vector<std::string> checkEachBlock(const TQXMSG& message, TBLOCK name, uint32_t opening) {
  uint32_t subgroups = 1000;
  const WordGroup group(message.dico.index(), name, subgroups);
  const TBLOCKVECT& unsure = message.body.unsureWords;
  GroupSearch search(message, &unsure, true);
  // With an opening only that many words are reported, without the unsure ones.
  if (opening) return {search.report(group, {0, opening}, {0, 0}).details};
  std::vector<std::string> findings;
  // Reports each block of the text with each block of unsure words: three and two give six texts.
  // Without unsure words the empty range {0, 0} keeps the inner loop at one round.
  for (const WordRange words : GroupSearch::blocks(group, message.body.words))
    for (const WordRange more :
         unsure.count() ? GroupSearch::blocks(group, unsure) : std::vector{WordRange{0, 0}})
      findings.push_back(search.report(group, words, more).details);
  return findings;
}

// Words that perhaps nobody sees can raise a group here, but only beside the block of text that
// scored best.
bool checkWordGroups(const TQXMSG& message, Evidence& evidence, const SectionName& listSection) {
  return checkGroups(message, evidence, listSection, &message.body.unsureWords);
}

// Judges by the certain words alone, so a group can't fire because of text that may be hidden.
bool checkHonestGroups(const TQXMSG& message, Evidence& evidence, const SectionName& listSection) {
  return checkGroups(message, evidence, listSection, nullptr);
}
