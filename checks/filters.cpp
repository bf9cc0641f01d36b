/*
 * Runs the named checks that score a message, from tables whose order is the order of running.
 * Before each check runAll asks whether the score already ends the scan; run then calls the check
 * and takes back its result if the rule sections demand it. They share the Evidence passed
 * through, which run copies beforehand so that it can be restored. checkWhite stands apart: it
 * calls its checks directly and books their points under the other subtotal.
 */
#include "checks/filters.h"

#include <algorithm>

#include "checks/checks.h"
#include "checks/scoring.h"
#include "compiler/knownsections.h"

namespace {

using Check = void (*)(const TQXMSG& message, Evidence& evidence);

struct Filter {
  template <size_t N>
  consteval Filter(const char (&name)[N], Check run) : check(run), no("No-", name), only("Only-", name) {
    // The constructor is consteval, so reaching the throw stops the compilation; a new filter must
    // be entered in filterNames as well.
    if (std::ranges::find(filterNames, std::string_view(name)) == std::end(filterNames))
      throw "its name is missing in compiler/knownsections.h";
  }

  Check check;
  SectionName no, only;
};

constexpr Filter headerFilters[] = {
    {"Hdr", checkSpamHdr},
    {"Received", checkReceived},
    {"MessageId", checkMessageId},
    {"HeaderRegex", checkHeaderRegex},
};

constexpr Filter contentFilters[] = {
    {"NonLatin", checkNonLatin},
    {"Header", checkHeader},
    {"Summer", checkSpamDomains},
    {"Dates", checkDates},
    {"ForgedMailer", checkForgedMailer},
    {"Cid", checkPartsCid},
    {"Boundary", checkBoundary},
    {"ThreadIndex", checkThreadIndex},
    {"To", checkTo},
    {"Subject", checkSubject},
    {"SpamCause", checkSpamCause},
    {"MsgStructure", checkMsgStructure},
    {"Html", checkHtml},
    {"HtmlContext", checkHtmlContext},
    {"Javascript", checkJavascript},
    {"Tld", checkTld},
    {"Phone", checkPhone},
    {"HiddenUrl", checkHiddenUrl},
    {"AntiBayes", checkAntiBayes},
    {"MailSpring", checkMailSpring},
    {"BlackLinks", checkBlackLinks},
    {"LinkText", checkLinkText},
    {"From", checkFrom},
    {"", checkLoSeHa},
    {"Regex", checkRegex},
    {"Phishing", checkPhishing},
    {"Subst", checkSubst},
    {"TipsWords", checkTipsWords},
    {"Scam",
     [](const TQXMSG& message, Evidence& evidence) { checkWordGroups(message, evidence, "ScamGroups"); }},
    {"Wordgroups", [](const TQXMSG& message,
                      Evidence& evidence) { checkWordGroups(message, evidence, "BlackWordGroups"); }},
    {"BlackWords", checkBlackWords},
};

// Not in a table, so that runAll's look at the score can't skip it.
constexpr Filter clientLists = {"BlackAndWhite", checkBlackAndWhite};

void run(const Filter& filter, const TQXMSG& message, Evidence& evidence) {
  const TQKSECTION *no = message.dico->sectionByName(filter.no),
                   *only = message.dico->sectionByName(filter.only);
  // Without either section nothing can be undone, and the copy is saved.
  if (!no && !only) return filter.check(message, evidence);
  const Scoring before = evidence;
  filter.check(message, evidence);
  // The rules are asked only after a change of score. An Only- section that exists but doesn't
  // hold undoes the result, a missing one doesn't, hence the test of the pointer first.
  if (evidence.score != before.score && (message.rules.hold(no) || (only && !message.rules.hold(only))))
    evidence.restore(before);
}

template <size_t N>
void runAll(const Filter (&filters)[N], const TQXMSG& message, Evidence& evidence) {
  for (const Filter& filter : filters) {
    // Asked before each filter, so the one that crosses the threshold still finishes, and none
    // runs if the score was there from the start.
    if (message.scan.endsAt(evidence.score)) return;
    run(filter, message, evidence);
  }
}

}  // namespace

void checkHeaderFilters(const TQXMSG& message, Evidence& evidence) {
  if (message.rules.hold("No-Spam")) return;
  checkWhiteRecip(message, evidence);
  runAll(headerFilters, message, evidence);
}

void checkBlack(const TQXMSG& message, Evidence& evidence) {
  runAll(contentFilters, message, evidence);
}

void checkClientLists(const TQXMSG& message, Evidence& evidence) {
  run(clientLists, message, evidence);
}

void checkHeaderRegex(const TQXMSG& message, Evidence& evidence) {
  checkRuleSection(message, evidence, "=HeaderRegex", !message.scan.fullCheck);
}

void checkRegex(const TQXMSG& message, Evidence& evidence) {
  // Both sections belong to one filter, so No-Regex undoes them together. The last argument ends
  // the rules at the threshold unless a full check is wanted.
  checkRuleSection(message, evidence, "=SpamRegex", !message.scan.fullCheck);
  checkRuleSection(message, evidence, "=UceRegex", !message.scan.fullCheck);
}

void checkWhite(const TQXMSG& message, Evidence& evidence) {
  const TBLOCKVECT &subject = message.body.subjectWords, &words = message.body.words;
  // While this is set, points are booked as subtotalA. It has to be cleared at the end, so a
  // return in between would book later points wrongly.
  evidence.subtotalSelect = true;
  checkHeaderFields(message, evidence, "HamHeaderField", nullptr);
  checkAttach(message, evidence);
  checkEmails(message, evidence, true);
  checkHtmlMeta(message, evidence, "WhiteHtmlMeta", false);
  checkHtmlMeta(message, evidence, "WhiteHtmlMetaSilent", true);
  checkRuleSection(message, evidence, "=WhiteRegex", false);
  checkClaims(message, evidence, "WhiteClaims");

  // Words that stand among others to deceive are no evidence.
  checkKeywordBlockList(message, evidence, "WhiteSubjectWords", subject, 0, false, " in subject");
  if (!message.subjectAntiBayes())
    checkKeywordBlockList(message, evidence, "NoAntiBayesWhiteWords", subject, -20, false, " in subject");
  // The -20 is added to the entry's own score: an entry of -10 gives -30 in the subject and -10 in
  // the body.
  checkKeywordBlockList(message, evidence, "WhiteWords", subject, -20, false, " in subject");
  checkKeywordBlockList(message, evidence, "WhiteWords", words, 0, false, "");
  if (!message.bodyAntiBayes())
    checkKeywordBlockList(message, evidence, "NoAntiBayesWhiteWords", words, 0, false, "");

  if (checkMailingList(message)) evidence.add(-100, "MailingList");
  checkResit(message, evidence);
  evidence.subtotalSelect = false;
}
