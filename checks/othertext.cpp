#include "checks/othertext.h"

#include <algorithm>
#include <array>
#include <span>

#include "checks/scoring.h"
#include "dictionary/regexfields.h"
#include "message/readings.h"

namespace {

// Points of groups: what one may lack beside the other text that speaks for the message, and have for links.
constexpr int32_t kForgone = 50, kOfLinks = 30;

constexpr std::array kTextFields = {regexField("Content"),  regexField("Lines"),      regexField("FirstLine"),
                                    regexField("LastLine"), regexField("Words"),      regexField("Phone"),
                                    regexField("Emails"),   regexField("EmailDomain")};
constexpr std::array kLinkFields = {regexField("Url"),  regexField("Host"),   regexField("HttpHost"),
                                    regexField("Http"), regexField("Domain"), regexField("UrlPath")};

// Whether a rule, or one that it asks for by name, asks for one of the fields.
bool asksFor(std::span<const int> fields, const TQEXPR* rule, TQXDICO& dico, int levels = 4) {
  const auto isAmong = [=](int field) { return std::ranges::find(fields, field) != fields.end(); };
  const auto isFound = [&](const TQEXPR* inner) {
    return levels && asksFor(fields, inner, dico, levels - 1);
  };
  for (; rule; rule = rule->right.get())
    if (isAmong(rule->field) || isAmong(rule->field2) || isFound(rule->left.get()) ||
        std::ranges::any_of(rule->rules, [&](const TQKLINE* line) {
          return isFound(dico.compiled(*rule->section, *line).rule.get());
        }))
      return true;
  return false;
}

// The most points that one rule gives for these fields.
int32_t mostPoints(std::span<const int> fields, TQXDICO& dico) {
  int32_t most = 0;
  for (const SectionName& name :
       {SectionName("=SpamRegexBeforeWhite"), SectionName("=SpamRegex"), SectionName("=UceRegex")}) {
    const TQKSECTION* const section = dico->sectionByName(name);
    for (const TQKLINE& line : dico->lines(section))
      if (line.score > most && asksFor(fields, dico.compiled(*section, line).rule.get(), dico))
        most = line.score;
  }
  return most;
}

// Whether somebody keeps lists of bad links or phone numbers.
bool hasLists(const TQXMSG& message, bool ofLinks) {
  if (message.dico->sectionByName("BlackPhones")) return true;
  const QxConfig* const own = message.config;
  return ofLinks && (message.dico->sectionByName("BlackHost") ||
                     (own && (own->blackDomains.count() || own->blackUrls.count())));
}

}  // namespace

bool mayCondemn(const TQXMSG& message, const Evidence& evidence, const ShownTexts& reading) {
  const News news = newsIn(message, reading);
  if (!news.isMuch || !news.isPlain) return news.isMuch;
  if (hasLists(message, news.hasLinks)) return true;
  int32_t ofRules = mostPoints(kTextFields, message.dico), ofGroups = evidence.groupPoints + kForgone;
  if (news.hasLinks) {
    ofRules = std::max(ofRules, mostPoints(kLinkFields, message.dico));
    ofGroups += kOfLinks;
  }
  const int32_t lacking = kSpamScore - std::max(evidence.score, ofGroups);
  return evidence.score + ofRules >= kSpamScore || lacking <= 0 ||
         pointsAgainst(message, news.words) >= lacking;
}
