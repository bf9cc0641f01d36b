/*
 * Turns what the dictionary finds in a message into points and labels in the evidence. For
 * keywords, sumKeywordSections goes down from a list to its keyword sections and hands each to a
 * callback, which searches and so sets the match counters of the lines; addSectionScore then reads
 * these counters, so it has to run after the search. Rule sections go to message.rules instead,
 * which gets the score so far.
 */
#include "checks/scoring.h"

#include <cstdlib>

#include "core/saturated.h"

namespace {

// The sum of use(section) over the keyword sections that a name stands for, but for those that are switched
// off.
template <class Use>
int32_t sumKeywordSections(const TQXMSG& message, const KeywordSection& names, bool countLines,
                           const Use& use) {
  TQXDICO& dico = message.dico;
  const TQKSECTION* section = dico->sectionByName(names.name);
  // Lists come through here again for each section they name, so a "No-" rule can switch off the
  // whole list or a single section in it.
  if (!section || message.rules.hold(names.off)) return 0;
  if (section->kind == kwKeywords) return use(section);
  if (section->kind != kwSectionList) return 0;

  return message.rules.within(section, [&] {
    // Unsigned, because a sum that overflows then wraps instead of being undefined.
    uint32_t sum = 0;
    for (const TQKLINE& line : dico->lines(section)) {
      const int32_t part = sumKeywordSections(message, KeywordSection(dico->lineText(line)), countLines, use);
      // The line of the list gets the size of its section's sum as matches, so -120 counts as 120.
      // Widening comes first since the lowest int32_t has no positive counterpart.
      if (countLines) dico.addMatch(line, static_cast<uint16_t>(std::abs(int64_t{part})));
      sum += static_cast<uint32_t>(part);
    }
    return static_cast<int32_t>(sum);
  });
}

}  // namespace

KeywordSection::KeywordSection(TBLOCK text) : name(text), off(toBlock("No-" + STR(text))) {}

int32_t checkRuleSection(const TQXMSG& message, Evidence& evidence, const SectionName& section, bool stop) {
  STR label = "^";
  Rules::Run run;
  run.points = evidence.score;
  // The run starts from the score of the whole message, so points from earlier checks count
  // towards the limit too.
  run.limit = stop ? message.scan.bailout : -1;
  run.label = &label;
  run.evidence = &evidence;
  return message.rules.run(message.dico->sectionByName(section), run);
}

void checkClaims(const TQXMSG& message, Evidence& evidence, const SectionName& listSection) {
  // Each member section adds one claim at most, and none if no rule in it holds.
  for (const HSTUFF::Member& claims : message.dico->members(message.dico->sectionByName(listSection)))
    if (const Rules::Match claim = message.rules.strongest(claims.section))
      evidence.add(claim.line->score, "^" + STR(claim.name));
}

int32_t addSectionScore(const TQXMSG& message, Evidence& evidence, const TQKSECTION* section, int32_t bonus,
                        const char* suffix) {
  // The sign of the bonus doesn't matter: with 20 or -20, a line of 100 gives 120, one of -100
  // gives -120 and one of 0 gives 20.
  const int64_t more = std::abs(int64_t{bonus});
  int32_t sum = 0;
  STR label;
  for (const TQKLINE& line : message.dico->lines(section)) {
    const uint16_t matches = message.dico.counters(line).match;
    if (!matches) continue;
    label.clear();
    message.dico->getLineText(line, false, label);
    label += suffix;
    const int32_t points = saturated(line.score < 0 ? line.score - more : line.score + more);
    // Adds up what the evidence returns, not the points of the line, since a line can match more
    // than once.
    sum = saturated(int64_t{sum} + evidence.add(points, label, matches));
  }
  return sum;
}

int32_t checkKeywordBlockList(const TQXMSG& message, Evidence& evidence, const KeywordSection& section,
                              const SoughtWords& words, int32_t bonus, bool tipsOnly, const char* suffix) {
  const auto search = [&](const TBLOCKVECT& list) {
    return KeywordSearch(message.dico, message.searched(list), message.mailboxes.firstRecipient.address,
                         tipsOnly);
  };
  return sumKeywordSections(message, section, true, [&](const TQKSECTION* keywords) {
    // Both searches come before the scoring, so that a line is scored once with the matches of
    // both. `unsure` is null when the caller passed a plain list of words.
    int found = search(words.sure).find(keywords);
    if (words.unsure && words.unsure->count()) found += search(*words.unsure).findMore(keywords);
    return found ? addSectionScore(message, evidence, keywords, bonus, suffix) : 0;
  });
}

int32_t findKeywords(const TQXMSG& message, const char* section, const TBLOCKVECT& words, uint32_t maxWords,
                     bool tipsOnly) {
  // Here the callback returns matches rather than points, and the counters of the list's own lines
  // stay as they are.
  return sumKeywordSections(
      message, KeywordSection(toBlock(section)), false, [&](const TQKSECTION* keywords) {
        return message.dico.findKeywords(keywords, message.searched(words),
                                         message.mailboxes.firstRecipient.address, maxWords, tipsOnly);
      });
}
