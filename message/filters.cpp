/*
 * Scores a message by running checks in a fixed order and stopping once it has bailed out. The
 * table maps a filter number to its check and to the two dictionary sections that can cancel what
 * the check did. checkHeaderFilter and checkBlack walk lists of these numbers through checkFilter.
 * checkSpam puts the exempting rules first, then the black checks, and then the white ones if the
 * score calls for them. All share the message's score and state, so the order of calls affects the
 * result.
 */
#include "message/filters.h"

#include <algorithm>
#include <iterator>

#include "message/scoringstate.h"
#include "message/tqxmsg.h"

namespace {

struct Arguments {
  const QXGLOBALSETUP* global;
  const QXUSERSETUP* user;
  bool stop;  // at the bail-out threshold
};
using Check = void (*)(TQXMSG&, const Arguments&);

template <auto check>
constexpr Check plain = [](TQXMSG& message, const Arguments&) { (message.*check)(); };
// For checks that can end in the middle of their rules; they get only the stop flag.
template <auto check>
constexpr Check stopping = [](TQXMSG& message, const Arguments& a) { (message.*check)(a.stop); };

// Both sizes count a NUL, so one is dropped: "No-" (4) and "Tld" (4) give 7 characters, six
// letters and the NUL that comes with the name.
template <size_t P, size_t N>
consteval SectionName joined(const char (&prefix)[P], const char (&name)[N]) {
  char text[P + N - 1] = {};
  std::copy_n(name, N, std::copy_n(prefix, P - 1, text));
  return SectionName(text);
}

// Built at compile time from a row such as {"Tld"}, which yields the section names "No-Tld" and
// "Only-Tld". A dictionary need not have either section.
struct Filter {
  template <size_t N>
  consteval Filter(const char (&name)[N], Check run = nullptr)
      : check(run), no(joined("No-", name)), only(joined("Only-", name)) {}

  Check check;  // null: not built yet
  SectionName no, only;
};

// By FilterNumber.
constexpr Filter filters[] = {
    {"Dates"},
    {"From"},
    {"To"},
    {"Subject"},
    {"Received"},
    {"Header", plain<&TQXMSG::checkHeader>},
    {"MessageId"},
    {"Boundary"},
    {"Subst"},
    {"MsgStructure"},
    {"ThreadIndex"},
    {"NonLatin"},
    {"HtmlContext"},
    {"Html"},
    {"LinkText"},
    {"BlackLinks"},
    {"HiddenUrl"},
    {"Scam", [](TQXMSG& message, const Arguments&) { message.checkWordGroups("ScamGroups"); }},
    {"Phishing"},
    {"Javascript"},
    {"TipsWords"},
    {"Wordgroups", [](TQXMSG& message, const Arguments&) { message.checkWordGroups("BlackWordGroups"); }},
    {"BlackWords"},
    {"AntiBayes"},
    {"Tld"},
    {"Regex", stopping<&TQXMSG::checkRegex>},
    {"Summer"},
    {"ForgedMailer"},
    {"Cid"},
    {"Phone"},
    {"MailSpring"},
    {"BlackAndWhite", plain<&TQXMSG::checkBlackAndWhite>},
    {"Hdr", plain<&TQXMSG::checkSpamHdr>},
    {"HeaderRegex", stopping<&TQXMSG::checkHeaderRegex>},
    {"SpamCause"},
    {""},
};
// checkFilter takes row number - 1, so rows must follow the order of FilterNumber. This compares
// only the count: two swapped rows would still compile.
static_assert(std::size(filters) == fLoSeHa);

constexpr FilterNumber headerFilters[] = {fHdr, fReceived, fMessageId, fHeaderRegex};

// In the order they run, which decides what is still scored when a message bails out early.
// Numbers whose row has no check cost nothing and add 0.
constexpr FilterNumber contentFilters[] = {
    fNonLatin, fHeader,    fSummer,    fDates,        fForgedMailer, fCid,         fBoundary,   fThreadIndex,
    fTo,       fSubject,   fSpamCause, fMsgStructure, fHtml,         fHtmlContext, fJavascript, fTld,
    fPhone,    fHiddenUrl, fAntiBayes, fMailSpring,   fBlackLinks,   fLinkText,    fFrom,       fLoSeHa,
    fRegex,    fPhishing,  fSubst,     fTipsWords,    fScam,         fWordgroups,  fBlackWords,
};

}  // namespace

// Returns the points that the filter added: 0 for a number outside 1 to fLoSeHa, for a row without
// a check, and for a result that was undone.
int32_t TQXMSG::checkFilter(int number, const QXGLOBALSETUP* global, const QXUSERSETUP* user, bool stop) {
  if (number < 1 || number > fLoSeHa) return 0;
  const Filter& filter = filters[number - 1];
  if (!filter.check) return 0;

  const int32_t before = score;
  const TQKSECTION *no = dico->sectionByName(filter.no), *only = dico->sectionByName(filter.only);
  // Without either section nothing can be undone, so the state needs no copy.
  if (!no && !only) {
    filter.check(*this, {global, user, stop});
    return score - before;
  }
  // Taken before the check runs, since undoing must also bring back the causes, the subtotals and
  // the spam state, not just the score.
  const ScoringState saved(*this);
  filter.check(*this, {global, user, stop});
  // The rules are asked only after a change of score. A "No-" section that holds undoes it, and so
  // does an "Only-" section that exists but doesn't hold; a missing "Only-" section forbids
  // nothing.
  if (score != before && (testRuleSection(filter.no) || (only && !testRuleSection(filter.only))))
    saved.restore(*this);
  return score - before;
}

void TQXMSG::checkHeaderFilter() {
  if (headerFilterDone) return;
  // Set before the first way out, so a message that "No-Spam" exempts isn't examined again either.
  headerFilterDone = true;
  if (testRuleSection("No-Spam")) return;
  checkWhiteRecip();
  for (const FilterNumber filter : headerFilters) {
    if (bailedOut()) return;
    checkFilter(filter, nullptr, nullptr, !fullCheck);
  }
}

void TQXMSG::checkBlack(const QXGLOBALSETUP& global, const QXUSERSETUP& user) {
  for (const FilterNumber filter : contentFilters) {
    if (bailedOut()) return;
    checkFilter(filter, &global, &user, !fullCheck);
  }
}

// Returns the score at whichever step ends the checks. "No-Spam" leaves it as it was, and an
// "EverWhiteRegex" rule adds its own points, labelled as in "EverWhite--friend", before anything
// black is looked at.
int32_t TQXMSG::checkSpam(const QXGLOBALSETUP& global, const QXUSERSETUP& user) {
  if (testRuleSection("No-Spam", nullptr, nullptr, true)) return score;
  TBLOCK rule;
  int32_t points = 0;
  if (testRuleSection("EverWhiteRegex", &rule, &points)) {
    STR label = "EverWhite--";
    TBLOCK::AppendBlockToStr(rule, label);
    addToSpamScore(points, label.c_str());
    return score;
  }
  checkRuleSection("=SpamRegexBeforeWhite", !fullCheck);
  if (bailedOut()) return score;
  checkBlack(global, user);
  if (bailedOut()) return score;
  // White checks can only matter to mail that would count as spam, so a score of 99 skips them
  // unless a full check is wanted.
  if (fullCheck || score > 99) checkWhite();
  // Judged after the white checks: 100 points less 50 are no longer spam here. A state that was
  // set earlier stays.
  if (!spamState && score > 99) spamState = QX_SPAM;
  return score;
}

void TQXMSG::checkWhite() {
  // Directs the points below to the white subtotal. The flag has to be cleared at the end, or
  // later black points would be counted there; a return added in between must clear it too.
  subtotalSelect = true;
  checkHeaderFields("HamHeaderField", nullptr);
  checkAttach();
  checkEmails(true);
  checkHtmlMeta("WhiteHtmlMeta", false);
  checkHtmlMeta("WhiteHtmlMetaSilent", true);
  checkRuleSection("=WhiteRegex", false);

  // Words that stand among others to deceive are no evidence.
  checkKeywordBlockList("WhiteSubjectWords", subjectWords, 0, false, "=%s in subject");
  if (!subjectAntiBayes)
    checkKeywordBlockList("NoAntibayesWhitewords", subjectWords, -20, false, "=%s in subject");
  checkKeywordBlockList("Whitewords", subjectWords, -20, false, " in subject");
  checkKeywordBlockList("WhiteWords", words, 0, false, "");
  if (!bodyAntiBayes) checkKeywordBlockList("NoAntiBayesWhiteWords", words, 0, false, "");

  checkCond(checkMailingList(), -100, "MailingList");
  checkResit();
  subtotalSelect = false;
}
