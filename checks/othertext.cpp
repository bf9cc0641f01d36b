#include "checks/othertext.h"

#include <algorithm>
#include <array>
#include <span>

#include "checks/scoring.h"
#include "content/wordkind.h"
#include "core/words.h"
#include "dictionary/regexfields.h"
#include "message/readings.h"

namespace {

// So many points more may a group have when the other text is judged with all that belongs to it.
constexpr int32_t kOfForm = 30;

constexpr std::array kTextFields = {regexField("Content"),  regexField("Lines"),      regexField("FirstLine"),
                                    regexField("LastLine"), regexField("Words"),      regexField("Phone"),
                                    regexField("Emails"),   regexField("EmailDomain")};
constexpr std::array kLinkFields = {regexField("Url"),  regexField("Host"),   regexField("HttpHost"),
                                    regexField("Http"), regexField("Domain"), regexField("UrlPath")};
constexpr std::array kPageFields = {regexField("HtmlTags"), regexField("TagParam")};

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

// The most points that one rule gives for these fields of a plain text.
int32_t mostPoints(std::span<const int> fields, TQXDICO& dico) {
  int32_t most = 0;
  for (const SectionName& name :
       {SectionName("=SpamRegexBeforeWhite"), SectionName("=SpamRegex"), SectionName("=UceRegex")}) {
    const TQKSECTION* const section = dico->sectionByName(name);
    for (const TQKLINE& line : dico->lines(section))
      if (line.score > most) {
        const TQEXPR* const rule = dico.compiled(*section, line).rule.get();
        if (asksFor(fields, rule, dico) && !asksFor(kPageFields, rule, dico)) most = line.score;
      }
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
  const int32_t ofRules = std::max(mostPoints(kTextFields, message.dico),
                                   news.hasLinks ? mostPoints(kLinkFields, message.dico) : 0);
  TBLOCKVECT words;
  for (const HtmlDocument& document : reading.documents) {
    TBLOCK text = document.text;
    ParseBlockWords(text, words, nullptr, nullptr, &message.dico.index());
  }
  ParseDashWords(words, 0);
  Evidence ofWords;
  checkKeywordBlockList(message, ofWords, "TipsWords", words, 0, true, "");
  checkKeywordBlockList(message, ofWords, "Blackwords", words, 0, false, "");
  return evidence.score + ofRules + ofWords.score >= kSpamScore ||
         mostGroupPoints(message, words) + kOfForm >= kSpamScore;
}
