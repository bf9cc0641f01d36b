/*
 * Decides whether another text of a message could lift it to kSpamScore, so that a full judgement
 * is needed only then. mayCondemn works out how many points are lacking, lets newsIn collect what
 * the text adds, and turns small plain news away early. Then it goes from questions about rules,
 * lists and links to parsing and scoring the words. WordsAgainst tells newsIn which words matter
 * and notes heavy ones on the way, so its flag means something only after newsIn has run.
 */
#include "checks/othertext.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "checks/scoring.h"
#include "content/wordkind.h"
#include "core/words.h"
#include "dictionary/keyindex.h"
#include "dictionary/regexfields.h"
#include "dictionary/wordgroup.h"
#include "message/readings.h"

namespace {

// So many points more may a group have when the other text is judged with all that belongs to it.
constexpr int32_t kOfForm = 30;
constexpr int32_t kHeavy = 30;  // points of a line that needs few others

constexpr std::array kTextFields = {regexField("Content"),  regexField("Lines"),      regexField("FirstLine"),
                                    regexField("LastLine"), regexField("Words"),      regexField("Phone"),
                                    regexField("Emails"),   regexField("EmailDomain")};
constexpr std::array kLinkFields = {regexField("Url"),  regexField("Host"),   regexField("HttpHost"),
                                    regexField("Http"), regexField("Domain"), regexField("UrlPath")};
// A rule that also asks for one of these is passed over by mayGive, however many points it has.
constexpr std::array kPageFields = {regexField("HtmlTags"), regexField("TagParam")};

// Whether a rule, or one that it asks for by name, asks for one of the fields.
bool asksFor(std::span<const int> fields, const TQEXPR* rule, TQXDICO& dico, int levels = 4) {
  const auto isAmong = [=](int field) { return std::ranges::find(fields, field) != fields.end(); };
  // Each step into a left branch or a rule asked for by name uses up one level, while going along
  // `right` is free. With 4 the search ends four steps down, so rules that name each other in a
  // circle can't keep it running.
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

// Whether some rule gives so many points for these fields of a plain text.
bool mayGive(int32_t points, std::span<const int> fields, TQXDICO& dico) {
  // Nothing is lacking any more, so no rule has to be found.
  if (points <= 0) return true;
  for (const SectionName& name :
       {SectionName("=SpamRegexBeforeWhite"), SectionName("=SpamRegex"), SectionName("=UceRegex")}) {
    const TQKSECTION* const section = dico->sectionByName(name);
    for (const TQKLINE& line : dico->lines(section)) {
      // One line must give all the points alone; those of several lines aren't added up.
      if (line.score < points) continue;
      const TQEXPR* const rule = dico.compiled(*section, line).rule.get();
      if (asksFor(fields, rule, dico) && !asksFor(kPageFields, rule, dico)) return true;
    }
  }
  return false;
}

// Whether somebody keeps lists of bad links or phone numbers.
bool hasLists(const TQXMSG& message, bool ofLinks) {
  // Sections of the dictionary need only exist, while the lists in `own` must have entries. A list
  // of phone numbers counts whether or not there are links.
  if (message.dico->sectionByName("BlackPhones")) return true;
  const QxConfig* const own = message.config;
  return ofLinks && (message.dico->sectionByName("BlackHost") ||
                     (own && (own->blackDomains.count() || own->blackUrls.count())));
}

// Tells which words may speak against a message: those with which a line of that kind begins.
class WordsAgainst {
 public:
  explicit WordsAgainst(const HSTUFF& dico) : dico_(dico) {
    add(dico.sectionByName("TipsWords"));
    add(dico.sectionByName("Blackwords"));
    for (const SectionName& list : {SectionName("ScamGroups"), SectionName("BlackWordGroups")})
      add(dico.wordGroups(dico.sectionByName(list)));
  }

  // Also sets hadHeavy_, so it visits all matching lines instead of stopping at the first with
  // points. A line of 80 points makes a word count and be heavy, one of 5 only makes it count;
  // KWLINEFLAGMATCH keeps a line from being heavy.
  bool has(TBLOCK word) {
    const WordMarks marks(word);
    const WordSections sections = dico_.sectionMarks().of(marks);
    bool found = false;
    for (const KeyIndex* const lines : lines_)
      if (lines->isIn(sections))
        lines->forLines(marks, sections, {}, [&](uint32_t id) {
          const TQKLINE& line = dico_.image().lines()[id];
          found |= line.score > 0;
          hadHeavy_ |= line.score >= kHeavy && !(line.flags & KWLINEFLAGMATCH);
        });
    return found;
  }
  // Whether one of those asked about begins a heavy line.
  bool hadHeavy() const { return hadHeavy_; }

 private:
  // An index reached twice, say through two groups, is listed once, so its lines aren't visited
  // twice for a word.
  void add(const TQKSECTION* section) {
    const KeyIndex* const lines = dico_.keyIndex(section);
    if (lines && std::ranges::find(lines_, lines) == lines_.end()) lines_.push_back(lines);
    for (const HSTUFF::Member& member : dico_.members(section)) add(member.section);
  }
  void add(std::span<const WordGroup> groups) {
    for (const WordGroup& group : groups) {
      add(group.first.body.section);
      add(group.second.body.section);
      add(group.subgroups);
    }
  }

  const HSTUFF& dico_;
  std::vector<const KeyIndex*> lines_;
  bool hadHeavy_ = false;
};

}  // namespace

bool mayCondemn(const TQXMSG& message, const Evidence& evidence, const ShownTexts& reading) {
  const int32_t lacking = kSpamScore - evidence.score;
  // For ownTexts a single rule on the text must be able to give what is lacking; otherwise a word
  // counts only if WordsAgainst knows it.
  const bool anyCounts = reading.kind != ShownTexts::ownTexts || mayGive(lacking, kTextFields, message.dico);
  WordsAgainst against(message.dico.index());
  // When anyCounts holds, has() isn't called and hadHeavy() stays false, so only news.isMuch can
  // carry plain news past the next line.
  const News news = newsIn(message, reading, [&](TBLOCK word) { return anyCounts || against.has(word); });
  if (!news.isPlain || !(news.isMuch || against.hadHeavy())) return !news.isPlain;
  if (anyCounts || hasLists(message, news.hasLinks) ||
      (news.hasLinks && mayGive(lacking, kLinkFields, message.dico)))
    return true;
  TBLOCKVECT words;
  for (const HtmlDocument& document : reading.documents) {
    TBLOCK text = document.text;
    ParseBlockWords(text, words, nullptr, nullptr, &message.dico.index());
  }
  ParseDashWords(words, 0);
  // Evidence of its own, so that the points of these words alone are measured against `lacking`.
  Evidence ofWords;
  checkKeywordBlockList(message, ofWords, "TipsWords", words, 0, true, "");
  checkKeywordBlockList(message, ofWords, "Blackwords", words, 0, false, "");
  // Groups are measured against the whole kSpamScore less 30, not against `lacking`.
  return ofWords.score >= lacking || mostGroupPoints(message, words) + kOfForm >= kSpamScore;
}
