#include "dictionary/keywordword.h"

#include <algorithm>

namespace {

// Longer words are compared by their start: nobody reads a word through that much filling, and it would cost
// each keyword its time.
constexpr uint32_t kMaxWord = 256;
// Kinds of counted tolerances that one word may need.
constexpr int kMaxKinds = 2;

constexpr const CharTable<uint8_t>& lower = TBLOCK::LowerConvTable;

bool is(uint8_t c, uint32_t classes) {
  return BitChars[c] & classes;
}

bool notCapital(uint8_t c) {
  return !is(c, bitUpper);
}

// Equal but for case and accents.
bool alike(uint8_t a, uint8_t b) {
  return a == b || lower[a] == lower[b];
}

// Whether the text's character t is the keyword's k. Only t is folded: a capital asks for a capital.
bool fits(uint8_t t, uint8_t k) {
  return t == k || lower[t] == k || TBLOCK::UpperToLower[t] == k;
}

// Walks a word and a keyword side by side.
class Comparison {
 public:
  Comparison(TBLOCK word, TBLOCK keyword, uint32_t options, bool prefix)
      : word_(word), text_(word), keyword_(keyword), given_(options), options_(options), prefix_(prefix) {}

  // False when the two differ. Else one of them is used up, the keyword's rest is for the next word.
  bool run() {
    while (!keyword_.empty() && !text_.empty())
      if (!step() || kinds_ > kMaxKinds) return keyword_.empty();
    return true;
  }
  TBLOCK keyword() const { return keyword_; }
  uint32_t options() const { return options_; }

  // With the keyword used up: the result, by what is left of the word.
  uint32_t end();
  // Whether nothing but an allowed plural is left of it.
  bool atEnd() {
    skipPlural();
    return text_.empty();
  }

 private:
  bool step();
  bool number();
  bool tolerate(uint8_t t, uint8_t k);
  bool isFillingBar() const;
  void skipPlural();

  bool skip(uint32_t textCount, uint32_t keywordCount) {
    text_.advance(textCount);
    keyword_.advance(keywordCount);
    if (keywordCount) escaped_ = false;
    return true;
  }
  // A tolerance that counts rules others out when it is first used.
  void use(uint32_t tolerance, uint32_t excluded) {
    result_ |= tolerance;
    if (counted_ & tolerance) return;
    counted_ |= tolerance;
    ++kinds_;
    options_ &= ~excluded;
  }

  const TBLOCK word_;
  TBLOCK text_, keyword_;  // what is left of them
  const uint32_t given_;
  uint32_t options_;
  const bool prefix_;
  bool escaped_ = false;  // the keyword's next character has no meaning of its own
  uint8_t previous_ = 0;  // the last character that matched as it is
  uint32_t result_ = 0, counted_ = 0;
  int kinds_ = 0;  // counted
};

bool Comparison::step() {
  const uint8_t t = text_.front(), k = keyword_.front();
  if (k == '\\' && !escaped_) {
    keyword_.advance(1);
    return escaped_ = true;
  }
  if (fits(t, k) || (k == '~' && !escaped_)) {
    if (options_ & moCheatAccent && t != k && TBLOCK::CharStateTable[t] & TBLOCK::csCheatAccent)
      result_ |= moCheatAccent;
    previous_ = t;
    return skip(1, 1);
  }
  if (k == '#' && !escaped_) return number();
  if (is(t, bitUseless) || t == 0xAF) {
    result_ |= moBroken;
    return skip(1, 0);
  }
  return is(k, bitAlpha) && given_ & moTips && tolerate(t, k);
}

// Digits with their separators; a capital O passes for a zero.
bool Comparison::number() {
  if (is(text_.front(), bitSign)) text_.advance(1);
  if (text_.empty() || !(is(text_.front(), bitDigit) || text_.front() == 'O')) return false;
  while (!text_.empty() && (is(text_.front(), bitDigit | bitNumSep) || text_.front() == 'O')) {
    if (text_.front() == 'O') use(moNear, moPermut | moUseless);
    text_.advance(1);
  }
  return skip(0, 1);
}

bool Comparison::tolerate(uint8_t t, uint8_t k) {
  const bool more = text_.len > 1;
  const bool longer = more && text_.len > keyword_.len;

  if (options_ & moPermut && more && keyword_.len > 1 && alike(t, keyword_[1]) && alike(text_[1], k)) {
    use(moPermut, moMissing | moUseless);
    return skip(2, 2);
  }
  if (t == '|' && isFillingBar()) {
    result_ |= moBroken;
    return skip(1, 0);
  }
  if (options_ & moNear && TBLOCK::IsNear(k, t)) {
    use(moNear, t == '|' ? 0 : moMissing | moPermut);
    return skip(1, 1);
  }
  if (options_ & moDouble && text_.ptr != word_.ptr && lower[t] == lower[previous_]) {
    use(moDouble, moMissing | moUseless);
    return skip(1, 0);
  }
  if (options_ & moUseless && longer && alike(text_[1], k)) {
    use(moUseless, moUseless | moPermut | moMissing);
    return skip(1, 0);
  }
  const bool small = is(t, bitLower);
  if (small && word_.len >= 6 && std::ranges::count_if(word_, notCapital) == 1) {  // CREDxIT
    result_ |= moUseless;
    return skip(1, 0);
  }
  if (small && given_ & moUseless && !(result_ & moUseless) && longer && is(previous_, bitUpper) &&
      (text_[1] == TBLOCK::UpperConvTable[k] || TBLOCK::IsNear(k, text_[1]))) {
    use(moUseless, moUseless | moPermut | moMissing);
    return skip(1, 0);
  }
  if (options_ & moMissing && keyword_.len > 1 && alike(t, keyword_[1])) {
    result_ |= moMissing;
    options_ &= ~moTips;
    return skip(0, 1);
  }
  return false;
}

// A bar may stand for a letter. It only fills when the word has more characters left than the keyword.
bool Comparison::isFillingBar() const {
  if (prefix_ || text_.len <= keyword_.len) return false;
  uint32_t room = keyword_.len + (options_ & moPlural && lower[text_.back()] == 's');
  for (uint8_t c : text_)
    if (!is(c, bitUseless) && !room--) return true;
  return false;
}

void Comparison::skipPlural() {
  if (!(options_ & moPlural)) return;
  if (text_.len > 1 && text_.front() == '\'') text_.advance(1);
  if (text_.empty()) return;
  const uint8_t t = text_.front();
  if (t == 's' || t == 'S' || t == '$') text_.advance(1);
}

uint32_t Comparison::end() {
  if (prefix_ || atEnd()) return result_ | moFound;
  const uint8_t t = text_.front();
  if (t == '-' || t == '_' || t == '\'') return result_ | moFound;
  if (text_.len == 1 && (is(t, bitUseless) || t == '|')) return result_ | moFound;
  if (options_ & moDouble && text_.ptr != word_.ptr && text_.ptr[-1] == t &&
      std::ranges::all_of(text_, [&](uint8_t c) { return c == t; }))
    return result_ | moDouble | moFound;
  if (options_ & moFinalUseless && text_.len == 1 && is(t, bitAlpha) && lower[t] != 's')
    return result_ | moFinalUseless | moFound;
  return 0;
}

// An "&" at the end of a keyword allows its plural.
uint32_t takePlural(TBLOCK& keyword) {
  uint32_t option = 0;
  for (; !keyword.empty() && keyword.back() == '&'; --keyword.len) option = moPlural;
  return option;
}

// Whether the word has the keyword in it, without tolerances; at its end with `last`.
bool contains(TBLOCK word, TBLOCK keyword, bool last) {
  const uint32_t options = takePlural(keyword);
  if (keyword.empty()) return true;
  const uint8_t k = keyword.front();
  const bool plain = k != '\\' && k != '~' && k != '#';
  for (uint32_t i = last && word.len > kMaxWord ? word.len - kMaxWord : 0; i < word.len; ++i) {
    if (plain && !fits(word[i], k)) continue;
    Comparison comparison(word.from(i).first(kMaxWord), keyword, options, true);
    if (comparison.run() && comparison.keyword().empty() && (!last || comparison.atEnd())) return true;
  }
  return false;
}

}  // namespace

uint32_t BlockCompareKeyword(TBLOCK text, TBLOCK keyword, uint32_t options, bool prefix,
                             const TBLOCKVECT* words, uint32_t* index) {
  options |= takePlural(keyword);
  uint32_t place = index ? *index : 0;
  // Each letter may stand in a word of its own, behind a word of filling.
  for (uint32_t parts = 2 * keyword.len; parts && !text.empty(); --parts) {
    Comparison comparison(text.first(kMaxWord), keyword, options, prefix);
    if (!comparison.run()) return 0;
    keyword = comparison.keyword();
    if (keyword.empty()) {
      const uint32_t result = comparison.end();
      if (result && index) *index = place;
      return result;
    }
    options = comparison.options();
    if (!(options & moSplit) || !words || !index) return 0;
    text = (*words)[++place];
  }
  return 0;
}

uint32_t BlockCompareStarKeyword(TBLOCK text, TBLOCK keyword, uint32_t options, const TBLOCKVECT* words,
                                 uint32_t* index) {
  const int64_t star = keyword.find('*');
  if (star < 0) return BlockCompareKeyword(text, keyword, options, false, words, index);
  const TBLOCK start = keyword.first(static_cast<uint32_t>(star));
  TBLOCK rest = keyword.from(static_cast<uint32_t>(star) + 1);
  if (text.empty()) return 0;
  if (!start.empty()) {
    if (rest.empty()) return BlockCompareKeyword(text, start, options, true, words, index);
    return BlockCompareKeyword(text, start, 0, true) && contains(text, rest, true) ? moFound : 0;
  }
  const bool open = !rest.empty() && rest.back() == '*';
  if (open) --rest.len;
  return contains(text, rest, !open) ? moFound : 0;
}
