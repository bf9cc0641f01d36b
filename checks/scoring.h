// What checks share: sections of the dictionary that score.
#pragma once

#include <string>
#include <vector>

#include "message/tqxmsg.h"

// Scores the rules of a section that hold, each under "^" and its name; with `stop` only until the score
// reaches the threshold. How many hold.
int32_t checkRuleSection(const TQXMSG& message, Evidence& evidence, const SectionName& section, bool stop);

// Scores of each rule section that a list names only the rule with the most points that holds: what anybody
// can claim for nothing doesn't add up.
void checkClaims(const TQXMSG& message, Evidence& evidence, const SectionName& listSection);

// A section of keywords, or a list of such sections, and the rules that switch it off.
struct KeywordSection {
  template <uint32_t N>
  consteval KeywordSection(const char (&text)[N]) : name(text), off("No-", text) {}
  explicit KeywordSection(TBLOCK text);
  SectionName name, off;
};

// Words, and those that perhaps nobody sees: lines with points above 0 that only these match count once each.
struct SoughtWords {
  SoughtWords(const TBLOCKVECT& words) : sure(words) {}
  explicit SoughtWords(const BodyFacts& body) : sure(body.words), unsure(&body.unsureWords) {}
  bool empty() const { return !sure.count() && !(unsure && unsure->count()); }
  const TBLOCKVECT& sure;
  const TBLOCKVECT* unsure = nullptr;
};

// Scores the lines of a keyword section, or of the sections that a list names, that match words. `suffix`
// stands behind each label. The sum.
int32_t checkKeywordBlockList(const TQXMSG& message, Evidence& evidence, const KeywordSection& section,
                              const SoughtWords& words, int32_t bonus, bool tipsOnly, const char* suffix);
// Only counts the matches, in the first maxWords words (0: all). For hosts: no scan asks.
OSTREL_EXPORT int32_t findKeywords(const TQXMSG& message, const char* section, const TBLOCKVECT& words,
                                   uint32_t maxWords, bool tipsOnly);
// Scores the lines of a section that matched so far, each `bonus` further from zero. The sum.
int32_t addSectionScore(const TQXMSG& message, Evidence& evidence, const TQKSECTION* section, int32_t bonus,
                        const char* suffix);

// Tries the groups of words that a section lists, and scores each that fires; whether one did
// (wordgroups.cpp).
bool checkWordGroups(const TQXMSG& message, Evidence& evidence, const SectionName& listSection);
// The same for groups that speak for a message: words that perhaps nobody sees don't count.
bool checkHonestGroups(const TQXMSG& message, Evidence& evidence, const SectionName& listSection);
// What one group finds with each block of the text, a line for each thing, or with so many words that open
// it: for those who write groups.
std::vector<std::string> checkEachBlock(const TQXMSG& message, TBLOCK group, uint32_t opening);

// Points of the lines "field=pattern" that fit the header of a part; null: the message's own
// (headerscore.cpp).
int32_t getHeaderScore(const TQXMSG& message, const SectionName& section, const BLOCKPART* part);
bool checkHeaderFields(const TQXMSG& message, Evidence& evidence, const char* section, const BLOCKPART* part);
