// Grades of mail that isn't spam: transactional, community, commercial, suspect. One that applies replaces
// the evidence by its own.
#include "checks/checks.h"
#include "checks/scoring.h"

namespace {

// Whether the host wants a grade: by its switches, or by a profile word for this message.
bool isWanted(const TQXMSG& message, int32_t check, const char* profileWord) {
  // Either source is enough, so a profile word grants a grade even with all switches off. When
  // `check` holds several bits, one that is on will do; checkTransactional relies on this.
  return message.scan.isOn(check) || message.host.profil.patternStrCount(profileWord);
}

// One rule of `section` is all the evidence; whether one holds.
bool gradeByRule(const TQXMSG& message, Evidence& evidence, const SectionName& section, int32_t points,
                 int32_t status) {
  // If no rule holds, the evidence stays as it was, so callers can try one section after another
  // and the last that holds wins.
  const std::optional<STR> rule = message.rules.name(section);
  if (!rule) return false;
  evidence.clear();
  evidence.add(points, *rule);
  evidence.spamState = status;
  return true;
}

// The three scans add to the same evidence, so their points sum up before the caller looks at the
// score.
void scoreKeywords(const TQXMSG& message, Evidence& evidence, const KeywordSection& section) {
  const BodyFacts& body = message.body;
  checkKeywordBlockList(message, evidence, section, body.aliasWords, 0, false, " in alias");
  checkKeywordBlockList(message, evidence, section, body.subjectWords, 0, false, " in subject");
  checkKeywordBlockList(message, evidence, section, SoughtWords(body), 0, false, "");
}

}  // namespace

// Returns whether the groups hold, even when the transactional grade itself is off and the
// evidence is put back. With just the community switch on, an order still gives true but keeps its
// old causes.
bool checkTransactional(const TQXMSG& message, Evidence& evidence) {
  // Without other grades nobody needs the answer.
  constexpr int32_t grades = QX_CHECK_TRANSACTIONAL | QX_CHECK_COMMUNITY | QX_CHECK_COMMERCIAL;
  if (!isWanted(message, grades, "Check*")) return false;
  // The groups must be judged on empty evidence, so the earlier scoring is kept here for
  // restore().
  const Scoring before = evidence;
  evidence.clear();
  const bool found = checkHonestGroups(message, evidence, "TransactionalWordGroups");
  if (found && isWanted(message, QX_CHECK_TRANSACTIONAL, "CheckTR"))
    evidence.spamState = QX_TRANSACTIONAL;
  else
    evidence.restore(before);
  return found;
}

// True means that a community rule holds, not that the evidence was replaced; that also takes a
// switch or profile word.
bool checkCommunity(const TQXMSG& message, Evidence& evidence) {
  constexpr int32_t noticePoints = 10;
  STR rule;
  Rules::Run run;
  run.limit = 0;
  // The run writes the rule's name through this pointer, so `rule` must live until it is added
  // below.
  run.label = &rule;
  if (!message.rules.run(message.dico->sectionByName("Community"), run)) return false;
  // Taking the notices bit out of the mask keeps that switch from granting all community mail.
  // With CheckSN alone, a rule of 10 points is reported and one of 15 leaves the evidence alone.
  if (isWanted(message, QX_CHECK_COMMUNITY & ~QX_CHECK_NOTICES, "CheckCO") ||
      (run.points == noticePoints && isWanted(message, QX_CHECK_NOTICES, "CheckSN"))) {
    evidence.clear();
    evidence.add(run.points, rule);
    evidence.spamState = QX_COMMUNITY;
  }
  return true;
}

bool checkCommercial(const TQXMSG& message, Evidence& evidence) {
  if (!isWanted(message, QX_CHECK_COMMERCIAL, "CheckCE")) return false;
  // If a No-CE rule holds, nothing is touched, and the result depends on the status the evidence
  // came with.
  if (!message.rules.hold("No-CE")) {
    const Scoring before = evidence;
    evidence.clear();
    bool found = checkWordGroups(message, evidence, "CommercialWordGroups");
    if (found)
      evidence.spamState = QX_COMMERCIAL_MCE;
    else
      found = gradeByRule(message, evidence, "MCE-Regex", 17, QX_COMMERCIAL_MCE);
    // This needs no earlier hit and overrides one: its 107 points replace the 17 of an MCE rule.
    if (gradeByRule(message, evidence, "DCE-Regex", 107, QX_COMMERCIAL_DCE)) return true;
    // A PCE rule just regrades mail already found commercial, turning 17 points into 7; on its own
    // it changes nothing.
    if (found)
      gradeByRule(message, evidence, "PCE-Regex", 7, QX_COMMERCIAL);
    else
      evidence.restore(before);
  }
  return evidence.spamState != QX_CLEAN;
}

void checkSuspect(const TQXMSG& message, Evidence& evidence) {
  if (!isWanted(message, QX_CHECK_SUSPECT, "CheckSuspect") || message.rules.hold("No-SuspectEmail")) return;
  const Scoring before = evidence;
  evidence.clear();
  scoreKeywords(message, evidence, "SuspectEmail-Group");
  // Legitimate words are asked for just when there is something to outweigh: 35 suspect points and
  // -40 give -5, which leads to the rules below.
  if (evidence.score > 0) scoreKeywords(message, evidence, "LegitEmail-Words");
  if (evidence.score <= 0) {
    evidence.clear();
    // Without a positive word score the rules decide alone. With one they are not asked, and a
    // word group has to confirm the words.
    checkRuleSection(message, evidence, "SuspectEmail-Regex", false);
  } else if (!checkWordGroups(message, evidence, "SuspectEmailGroups")) {
    evidence.clear();
  }
  // Covers all the ways above: whatever failed or came to zero or less gives the earlier evidence
  // back.
  if (evidence.score > 0)
    evidence.spamState = QX_SUSPECT;
  else
    evidence.restore(before);
}

void checkSpamType(const TQXMSG& message, Evidence& evidence) {
  if (!isWanted(message, QX_CHECK_SPAM_TYPE, "CheckSpamType")) return;
  // The score of the first matching line is used as the status, not as points, so score and causes
  // stay the same.
  if (const Rules::Match match = message.rules.first("SpamType")) evidence.spamState = match.line->score;
}

void checkResit(const TQXMSG& message, Evidence& evidence) {
  // The result is not needed: the words below score whether or not a group holds.
  checkHonestGroups(message, evidence, "ResitWordGroups");
  checkKeywordBlockList(message, evidence, "ResitWords", message.body.subjectWords, 0, false, " in subject");
  checkKeywordBlockList(message, evidence, "ResitWords", message.body.words, 0, false, "");
}
