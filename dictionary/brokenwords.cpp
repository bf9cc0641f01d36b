// Words of string sections, found in texts where they are written broken or without their vowels.
#include <algorithm>

#include "core/ascii.h"
#include "core/runs.h"
#include "dictionary/tqxdico.h"

namespace {

constexpr const CharTable<uint8_t>& lowered = TBLOCK::LowerConvTable;

bool isBreak(uint8_t c) {
  return BitChars[c] & (bitWordBreak | bitWhiteSpace | bitNonBreaking | bitUseless);
}

bool isConsonant(uint8_t c) {
  return BitChars[c] & bitConsonant;
}

void skipBreaks(TBLOCK& text) {
  cutBefore(text, [](uint8_t c) { return !isBreak(c); });
}

bool atWordEnd(TBLOCK text) {
  return text.empty() || isBreak(text.front());
}

// Skips an "s" that ends the word, also one that stands apart.
void skipPlural(TBLOCK& text) {
  const auto isS = [](TBLOCK b) { return !b.empty() && (b.front() == 's' || b.front() == 'S'); };
  TBLOCK apart = text;
  skipBreaks(apart);
  if (isS(apart) && atWordEnd(apart.from(1))) text = apart;
  if (isS(text)) text.advance(1);
}

// Compares the start of a text with a keyword, letter by letter, past what disguises it.
class BrokenWord {
 public:
  // The keyword ends in no break.
  BrokenWord(TBLOCK text, TBLOCK keyword) : start_(text), text_(text), keyword_(keyword) {}

  // The length of what spells the keyword; 0 when the text doesn't begin with it.
  uint32_t find(bool plural) {
    while (!keyword_.empty()) {
      if (isBreak(keyword_.front())) {
        skipBreaks(keyword_);
        skipBreaks(text_);
      }
      if (text_.empty()) return 0;
      if (isBreak(text_.front())) {
        // The repair spares the last letter.
        if (hidesLetter()) return broken_ = true, length() + keyword_.len - 1;
        passBreak();
      } else {
        passDigit();
        if (text_.empty() || !passLetter()) return 0;
      }
    }
    if (plural) skipPlural(text_);
    return atWordEnd(text_) ? length() : 0;
  }
  bool isBroken() const { return broken_; }

 private:
  uint32_t length() const { return static_cast<uint32_t>(text_.ptr - start_.ptr); }

  // "v*agra": the break stands for one letter, and the others follow.
  bool hidesLetter() const {
    const uint32_t n = keyword_.len;
    return n > 2 && n <= text_.len && length() + n > 4 && !(BitChars[text_.front()] & bitWhiteSpace) &&
           TBLOCK::EqualFolded(text_.first(n).from(1), keyword_.from(1)) && atWordEnd(text_.from(n));
  }

  // "v.iagra", and "v!agra", where it is a letter.
  void passBreak() {
    const uint8_t k = lowered[keyword_.front()];
    if (text_.len >= 4 && text_.front() == '!' && (k == 'i' || k == 'l')) {
      ++substitutions_;
      keyword_.advance(1);
    } else {
      broken_ = true;
    }
    text_.advance(1);
  }

  // "via7gra", but not "v1agra".
  void passDigit() {
    if (!isDigit(text_.front()) || digits_ >= letters_ || TBLOCK::IsNear(keyword_.front(), text_.front()))
      return;
    ++digits_;
    broken_ = true;
    text_.advance(1);
  }

  // The letter, one that looks like it, or the last one again behind a break: "Vi.i.agra".
  bool passLetter() {
    const uint8_t k = keyword_.front(), t = text_.front();
    if (lowered[t] == lowered[k]) {
      ++letters_;
      keyword_.advance(1);
    } else if (substitutions_ < letters_ && TBLOCK::IsNear(k, t)) {
      keyword_.advance(1);
    } else if (text_.len > 1 && length() > 2 && isBreak(text_.ptr[-1]) &&
               BitChars[start_.front()] & bitUpper && t == text_.ptr[-2]) {
      ++substitutions_;
    } else {
      return false;
    }
    text_.advance(1);
    return true;
  }

  const TBLOCK start_;
  TBLOCK text_, keyword_;       // what is left of them
  bool broken_ = false;         // something was skipped inside the word
  uint32_t letters_ = 0;        // of the keyword, found as they are
  uint32_t substitutions_ = 0;  // "!" for a letter, and repeated ones
  uint32_t digits_ = 0;         // skipped
};

// Whether a word has the consonants of a skeleton, which may end in a star.
bool fitsSkeleton(TBLOCK word, TBLOCK skeleton) {
  for (; !skeleton.empty() && !word.empty(); skeleton.advance(1), word.advance(1)) {
    if (skeleton.front() == '*') return true;
    if (isConsonant(skeleton.front())) cutBefore(word, isConsonant);
    if (word.empty() || word.front() != skeleton.front()) return false;
  }
  return std::ranges::none_of(word, isConsonant) && (skeleton.empty() || skeleton.front() == '*');
}

}  // namespace

bool TQXDICO::brokenSearch(WBLOCK text, const SectionName& name, uint32_t maxWords) {
  const HSTUFF::Lines lines = index().lines(index().sectionByName(name));
  // Looks for a word of the section at the start of the text and repairs it there.
  const auto repair = [&](TBLOCK at) {
    for (const TQKLINE& line : lines) {
      TBLOCK keyword = index().lineText(line).rightTrimmed();
      const bool plural = !keyword.empty() && keyword.back() == '&';
      while (!keyword.empty() && isBreak(keyword.back())) --keyword.len;
      BrokenWord word(at, keyword);
      const uint32_t length = keyword.empty() ? 0 : word.find(plural);
      if (!length) continue;
      if (word.isBroken()) {
        addMatch(line);
        uint8_t* const written = text.at(at.ptr);
        for (uint32_t i = 0; i < length; ++i)
          written[i] = i < keyword.len && keyword[i] != '&' ? keyword[i] : ' ';
      }
      return true;
    }
    return false;
  };

  bool found = false;
  uint32_t words = 0;
  for (TBLOCK rest = text; !rest.empty();) {
    TBLOCK line = TBLOCK::BlockNextLine(rest);
    skipBreaks(line);
    while (!line.empty()) {
      if (maxWords && ++words > maxWords) return found;
      found |= repair(line);
      do {
        cutBefore(line, isBreak);
        skipBreaks(line);
      } while (TBLOCK::IsBlockPrefixedByStr(line, "re:") || TBLOCK::IsBlockPrefixedByStr(line, "tr:"));
    }
  }
  return found;
}

const TQKLINE* TQXDICO::checkConsonantSection(const SectionName& name, const TBLOCKVECT& words) const {
  for (const TQKLINE& line : index().lines(index().sectionByName(name))) {
    const TBLOCK skeleton = index().lineText(line);
    if (skeleton.empty()) continue;
    for (const TBLOCK word : words)
      if (fitsSkeleton(word, skeleton)) return &line;
  }
  return nullptr;
}
