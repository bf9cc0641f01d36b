/*
 * Turns an address text into a pattern, word by word. Separators are copied or dropped, then each
 * word loses the earlier words at its ends, and the remaining middle is written out or reduced to
 * runs. SeenWords links the steps: it holds the remainders of earlier words, and a reference is
 * the index in that list. The middle goes between the references for front and back, so the
 * pattern keeps the order of the text.
 */
#include "shapes/emailpattern.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/byteset.h"
#include "core/runs.h"
#include "core/scanlimits.h"

namespace {

constexpr ByteSet copied(std::string_view(" ,;.:!?\"&=<>(){}[]/\\+*~@#"));

// The words met so far, by which later ones are told.
class SeenWords {
 public:
  void add(TBLOCK word) {
    // Two bytes are the least that the keys can read. Once the list is full, later words are still
    // compared with it but no longer added, which bounds the work for each word.
    if (word.len >= 2 && words_.size() < ScanLimits::patternWords)
      words_.push_back({word, key(word.ptr), key(word.end() - 2)});
  }

  // Cuts seen words off both ends of a word, and appends what refers to them to `front` and `back`.
  void cut(TBLOCK& word, STR& front, STR& back) const {
    for (size_t i = 0; i < words_.size() && word.len >= 2; ++i) {
      const Seen& seen = words_[i];
      if (seen.first == key(word.ptr) && isSame(word.first(seen.text.len), seen.text)) {
        front += reference(word.first(seen.text.len), i);
        word.advance(seen.text.len);
      }
      if (word.len >= seen.text.len && seen.last == key(word.end() - 2) &&
          isSame(word.from(word.len - seen.text.len), seen.text)) {
        // Each further cut at the end lies deeper inside the word, so its reference goes in front
        // of those already there.
        back = reference(word.from(word.len - seen.text.len), i) + back;
        word.len -= seen.text.len;
      }
    }
  }

 private:
  struct Seen {
    TBLOCK text;
    uint16_t first, last;  // its ends: nearly all others differ in them
  };

  static uint16_t key(const uint8_t* p) {
    return static_cast<uint16_t>(TBLOCK::LowerConvTable[p[0]] << 8 | TBLOCK::LowerConvTable[p[1]]);
  }
  static bool isSame(TBLOCK a, TBLOCK b) { return TBLOCK::EqualFolded(a, b); }
  std::string reference(TBLOCK part, size_t i) const {
    // Words in lower case get 'w' even when equal, so "john" after "john" is "w0"; "42" after "42"
    // is "W0".
    const bool exact = part.equals(words_[i].text) && !part.all(bitLowerA);
    return (exact ? 'W' : 'w') + std::to_string(i);
  }

  std::vector<Seen> words_;
};

void writeRuns(TBLOCK word, STR& pattern) {
  constexpr struct {
    uint32_t start, run;
    char letters[4];  // for one, two and more
  } kinds[] = {{bitUpper, bitUpper, "muU"}, {bitLower, bitLowerA, "clL"}, {bitDigit, bitDigit, "ndD"}};
  while (!word.empty()) {
    const auto kind = std::find_if(std::begin(kinds), std::end(kinds),
                                   [&](const auto& k) { return isAny(word.front(), k.start); });
    if (kind == std::end(kinds)) {
      word.advance(1);
      continue;
    }
    const TBLOCK run = cutBefore(word, [&](uint8_t c) { return !isAny(c, kind->run); });
    pattern += kind->letters[std::min(run.len, 3u) - 1];
  }
}

void writeLowerCase(TBLOCK word, STR& pattern) {
  for (const uint8_t c : word) pattern += static_cast<char>(TBLOCK::UpperToLower[c]);
}

}  // namespace

void GetEmailRegex(TBLOCK text, const HSTUFF& dico, STR& pattern) {
  const TQKSECTION* const tlds = dico.sectionByName("TLD");
  const TQKSECTION* const users = dico.sectionByName("AdnEmailUsers");
  SeenWords seen;
  pattern.clear();
  for (text = text.trimmed();;) {
    for (const uint8_t c :
         cutBefore(text, [](uint8_t x) { return isAny(x, bitLowerA | bitUpper | bitDigit); }))
      if (copied(c)) pattern += static_cast<char>(c);
    if (text.empty()) return;
    TBLOCK word = cutBefore(text, [](uint8_t c) { return !isAny(c, bitLetter | bitDigit); });
    STR back;
    seen.cut(word, pattern, back);
    // Adding comes after cutting, or the word would find itself. What is stored is only the
    // remainder: in "johnxsmith" after "John Smith" that is "x", too short to be kept.
    seen.add(word);

    // The end of the text counts as a blank, so a domain there can still end in a top-level
    // domain.
    const uint8_t next = text.empty() ? ' ' : text.front();
    const bool isTld = pattern.ends_with('.') && (next == ' ' || next == '>') && dico.hashedFind(tlds, word);
    if (isTld || (next == '@' && dico.hashedFind(users, word)))
      writeLowerCase(word, pattern);
    else
      writeRuns(word, pattern);
    pattern += back;
  }
}
