#include "dictionary/keywordsearch.h"

#include <algorithm>
#include <utility>

#include "core/purse.h"
#include "core/words.h"
#include "dictionary/keywordword.h"

namespace {

constexpr uint32_t kNearWords = 21;   // ">" looks at the next word and the 20 behind it
constexpr uint32_t kLook = 2;         // is paid for a look at a word
constexpr uint32_t kComparison = 16;  // and for comparing it
constexpr uint32_t kBatch = 4096;     // of work that is paid for at once
constexpr uint16_t kMaxMatches = 3;   // of a line in one search

bool isEmail(TBLOCK word) {
  TBLOCK local;
  return IsMailAddress(word, &local) && !local.empty();
}

bool equalsName(TBLOCK word, TBLOCK name) {
  return !name.empty() && TBLOCK::EqualFolded(word, name);
}

// Whether the word is the part of an address before its "@".
bool MatchName(TBLOCK word, TBLOCK reference) {
  const int64_t sign = reference.find('@');
  return sign > 0 && equalsName(word, reference.first(static_cast<uint32_t>(sign)));
}

// True for the keywords "@", "@@" and "?"; `matched` tells then whether the word is what they stand for.
bool MatchSpecial(TBLOCK word, TBLOCK keyword, TBLOCK reference, bool& matched) {
  const std::string_view special = keyword.view();
  if (special == "@")
    matched = equalsName(word, reference);
  else if (special == "@@")
    matched = isEmail(word);
  else if (special == "?")
    matched = MatchName(word, reference);
  else
    return false;
  return true;
}

// "word?" may be left out, "*?" stands for any word or none.
bool isOptional(TBLOCK keyword) {
  return keyword.len > 1 && keyword.back() == '?';
}

// Whether one of the lines may match from a word on.
bool mayBeginLines(const KeyIndex& lines, const WordMarks& word) {
  return std::ranges::any_of(word.keys, [&](uint8_t key) {
    return std::ranges::any_of(lines.groups(key), [&](const KeyIndex::Group& group) {
      return group.mayBe(word) &&
             std::ranges::any_of(lines.lines(group), [&](const KeyedLine& line) { return line.mayBe(word); });
    });
  });
}

}  // namespace

bool MayBeginKeywords(const HSTUFF& dico, const TQKSECTION* section, const WordMarks& word) {
  const KeyIndex* const lines = dico.keyIndex(section);
  return (lines && mayBeginLines(*lines, word)) ||
         std::ranges::any_of(dico.members(section), [&](const HSTUFF::Member& member) {
           return MayBeginKeywords(dico, member.section, word);
         });
}

void SearchedWords::learn(uint32_t place) const {
  if (!count_) known_.reserve(words_->count());  // what was answered stays where it is
  for (; count_ <= place; ++count_) known_.emplace_back((*words_)[count_]);
}

void SearchedWords::mark(uint32_t count, const SectionMarks& marks) const {
  at(count - 1);
  for (; marked_ < count; ++marked_) known_[marked_].sections = marks.of(known_[marked_]);
}

KeywordSearch::KeywordSearch(TQXDICO& dico, const SearchedWords& words, TBLOCK reference, bool tipsOnly)
    : dico_(dico),
      image_(dico->image()),
      termLetters_(dico->termLetters()),
      spellings_(dico->spellings()),
      known_(words),
      words_(words.words()),
      reference_(reference),
      tipsOnly_(tipsOnly),
      number_(dico.nextSearch()) {}

// The flags of a comparison of the word at `place`, which moves on when the keyword goes on in the next word.
// `spelling` is the one that the keyword needs.
uint32_t KeywordSearch::compare(TBLOCK keyword, uint64_t spelling, uint32_t options, uint32_t& place) const {
  if (const uint64_t other = known_.at(place).spelling; spelling && other && !options)
    return spelling == other ? moFound : 0;
  bool matched;
  if (MatchSpecial(words_[place], keyword, reference_, matched)) return matched ? moFound : 0;
  return BlockCompareStarKeyword(words_[place], keyword, options, &words_, &place);
}

void KeywordSearch::payFor(uint32_t work) {
  if ((work_ += work) >= kBatch) Purse::pay(std::exchange(work_, 0));
}

// Fits the alternative's words to those from `place` on and moves it behind them.
bool KeywordSearch::fitsAlternative(const TQKALT& alternative, uint32_t options, uint32_t& place,
                                    bool& tips) {
  uint32_t at = place, found = 0;
  bool maySkip = false;
  const TQKWORD* const words = image_.words() + alternative.first;
  for (const TQKWORD* word = words; word != words + alternative.count; ++word) {
    TBLOCK keyword = image_.word(*word);
    if (at >= words_.count()) {
      if (isOptional(keyword)) continue;
      return false;
    }
    if (keyword.view() == "*?") {
      maySkip = true;
      continue;
    }
    const bool optional = isOptional(keyword);
    if (optional) --keyword.len;
    const bool retry = std::exchange(maySkip, false) && at + 1 < words_.count();
    const uint64_t spelling = spellings_[word - image_.words()];
    uint32_t next = at;
    payFor(kComparison);
    uint32_t flags = compare(keyword, spelling, options, next);
    if (!flags && retry) flags = compare(keyword, spelling, options, next = at + 1);
    if (flags)
      at = next + 1;
    else if (!optional)
      return false;
    found |= flags;
  }
  place = at;
  tips |= (found & moTips) != 0;
  return alternative.count;
}

// Fits the term to the words from `place` on and moves it behind them.
bool KeywordSearch::fitsTerm(const TQKTERM& term, uint32_t options, uint32_t& place, bool& tips) {
  if (place >= words_.count()) return false;
  payFor(kLook);
  if (!termLetters_[&term - image_.terms()].with(options).in(known_.at(place).letters)) return false;
  const TQKALT* const alternatives = image_.alternatives() + term.first;
  for (uint32_t i = 0; i < term.count; ++i)
    if (fitsAlternative(alternatives[i], options, place, tips)) return true;
  return false;
}

// The same at the first word from `place` up to `end` where it can begin. Starts that are near each other,
// and the blocks of a text, ask for the same words again.
bool KeywordSearch::fitsNext(const TQKTERM& term, uint32_t end, uint32_t options, uint32_t& place,
                             bool& tips) {
  const auto number = static_cast<uint32_t>(&term - image_.terms());
  NextFit& next = next_.try_emplace(number, NextFit{place, place}).first->second;
  if (place < next.from || place > next.at) next = {place, place};
  const NeededLetters letters = termLetters_[number].with(options);
  for (; !next.fits && next.at < end; next.at += !next.fits) {
    payFor(kLook);
    if (!letters.in(known_.at(next.at).letters)) continue;
    next.behind = next.at;
    next.fits = fitsTerm(term, options, next.behind, next.tips);
  }
  if (!next.fits || next.at >= end) return false;
  place = next.behind;
  tips |= next.tips;
  return true;
}

KeywordSearch::Fit KeywordSearch::fits(const TQKLINE& line, uint32_t start) {
  KwCounters& count = dico_.counters(line);
  if (count.match && (!(line.flags & KWLINEFLAGMULTI) || count.match >= kMaxMatches)) return no;
  if (count.failedSearch == number_) return no;
  if (line.flags & KWLINEFLAGSTRING || !line.count || line.count > words_.count()) return no;
  const uint32_t options = line.flags & KWLINEFLAGMATCH;
  uint32_t place = start;
  bool tips = false, anywhere = false;
  const TQKTERM* const terms = image_.terms() + line.first;
  for (const TQKTERM* term = terms; term != terms + line.count; ++term) {
    anywhere |= term->op == ',';
    if (term->op == ',') place = 0;
    const uint32_t end = std::min(term->op == ',' ? -1u : place + kNearWords, words_.count());
    const bool found =
        term->op == '+' ? fitsTerm(*term, options, place, tips) : fitsNext(*term, end, options, place, tips);
    if (found && (tips || !tipsOnly_)) continue;
    // From a term that may stand anywhere on, every start gives the same.
    if (anywhere) count.failedSearch = number_;
    return no;
  }
  return tips ? tolerant : plain;
}

void KeywordSearch::count(const TQKLINE& line, Fit fit) {
  dico_.addMatch(line);
  KwCounters& count = dico_.counters(line);
  ++count.use;
  if (fit == tolerant) ++count.tip;
}

bool KeywordSearch::match(const TQKLINE& line, uint32_t start) {
  const Fit fit = fits(line, start);
  if (fit != no) count(line, fit);
  return fit != no;
}

// The sum of matches(line, place) over the lines that may begin at the given words.
template <class Matches>
int KeywordSearch::sum(const KeyIndex& lines, WordRange starts, const Matches& matches) {
  int sum = 0;
  number_ = dico_.nextSearch();
  const uint32_t end = std::min(starts.end, words_.count());
  const auto known = known_.first(end, dico_->sectionMarks());
  static const WordMarks none;
  for (uint32_t place = starts.first; place < end; ++place) {
    const SearchedWords::Known& word = known[place];
    if (!lines.isIn(word.sections) || words_[place].empty()) continue;
    const WordMarks& next = place + 1 < words_.count() ? known_.at(place + 1) : none;
    lines.forLines(word, word.sections, next,
                   [&](uint32_t line) { sum += matches(image_.lines()[line], place); });
  }
  return sum;
}

int KeywordSearch::find(const TQKSECTION* section, WordRange starts) {
  int matches = 0;
  for (const HSTUFF::Member& member : dico_->members(section)) matches += find(member.section, starts);
  const KeyIndex* const lines = dico_->keyIndex(section);
  if (!lines) return matches;

  dico_.clearMatchCount(section);
  return matches +
         sum(*lines, starts, [&](const TQKLINE& line, uint32_t place) { return match(line, place); });
}

int KeywordSearch::findMore(const TQKSECTION* section, WordRange starts) {
  int matches = 0;
  for (const HSTUFF::Member& member : dico_->members(section)) matches += findMore(member.section, starts);
  const KeyIndex* const lines = dico_->keyIndex(section);
  if (!lines) return matches;
  return matches + sum(*lines, starts, [&](const TQKLINE& line, uint32_t place) {
           return line.score > 0 && !dico_.counters(line).match && match(line, place);
         });
}

const TQKLINE* KeywordSearch::firstMatch(const TQKSECTION* section, uint32_t n) {
  const KeyIndex* const lines = dico_->keyIndex(section);
  if (!lines) return nullptr;
  const TQKLINE* first = nullptr;
  Fit how = no;
  const auto matchGroup = [&](const KeyIndex::Group& group, uint32_t start) {
    const WordMarks& word = known_.at(start);
    if (!group.mayBe(word)) return;
    for (const KeyedLine& keyed : lines->lines(group)) {
      if (first && first->id <= keyed.line) return;
      if (!keyed.mayBe(word)) continue;
      const TQKLINE& line = image_.lines()[keyed.line];
      const Fit fit = fits(line, start);
      if (fit == no) continue;
      first = &line;
      how = fit;
      return;
    }
  };
  const auto known = known_.first(n, dico_->sectionMarks());
  for (uint32_t start = 0; start < n; ++start) {
    if (!lines->isIn(known[start].sections)) continue;
    for (const uint8_t key : known_.at(start).keys.plain())
      for (const KeyIndex::Group& group : lines->groups(key)) matchGroup(group, start);
  }
  if (first) count(*first, how);
  return first;
}

// --- Searches of whole sections ---

bool TQXDICO::matchLine(const TQKLINE& line, const SearchedWords& words, uint32_t start, TBLOCK reference,
                        bool tipsOnly) {
  return KeywordSearch(*this, words, reference, tipsOnly).match(line, start);
}

int TQXDICO::findKeywords(const TQKSECTION* section, const SearchedWords& words, TBLOCK reference, uint32_t n,
                          bool tipsOnly) {
  return KeywordSearch(*this, words, reference, tipsOnly).find(section, {0, n ? n : -1u});
}

const TQKLINE* TQXDICO::findFirstKeyword(const SectionName& name, const SearchedWords& words) {
  const TQKSECTION* section = index().sectionByName(name);
  clearMatchCount(section);
  return KeywordSearch(*this, words).firstMatch(section, words.words().count());
}

const TQKLINE* TQXDICO::beginByKeywords(const SectionName& name, const SearchedWords& words) {
  const TQKSECTION* section = index().sectionByName(name);
  clearMatchCount(section);
  return KeywordSearch(*this, words).firstMatch(section, std::min(words.words().count(), 1u));
}
