// Words in pieces, "vi ag ra", and words padded with small letters, "VIaGRA".
#include <algorithm>
#include <iterator>
#include <optional>
#include <span>

#include "checks/checks.h"
#include "core/runs.h"
#include "core/saturated.h"

namespace {

// Whether the first words of a text spell a word in pieces with few others between them; nothing when they
// don't spell it. A heading in spaced letters spells another word, however many of these are in it.
std::optional<bool> isSliced(TBLOCK word, const TBLOCKVECT& words) {
  constexpr uint32_t firstWords = 100, longestFirst = 4, longestLater = 7, manyGaps = 5;
  TBLOCK rest = word;
  uint32_t pieces = 0, gaps = 0;
  for (const TBLOCK piece : std::span(words.begin(), std::min(words.count(), firstWords))) {
    const auto goesOn = [&] { return TBLOCK::EqualFolded(piece, rest.first(piece.len)); };
    const bool areLetters = rest.len + pieces == word.len;
    if (areLetters && piece.len == 1 && isAny(piece.front(), bitLetter) && !goesOn()) {
      rest = word;
      pieces = gaps = 0;
    }
    if (!piece.empty() && piece.len <= (pieces ? longestLater : longestFirst) && goesOn()) {
      ++pieces;
      rest.advance(piece.len);
      if (rest.empty()) return gaps / pieces < manyGaps;
    } else if (pieces) {
      ++gaps;
    }
  }
  return {};
}

// The first word of a line that the text spells decides.
bool isSlicedLine(TBLOCK line, const TBLOCKVECT& words) {
  for (TBLOCK word; !(word = nextWord(line, bitWordSep)).empty();)
    if (const std::optional<bool> sliced = isSliced(word, words)) return *sliced;
  return false;
}

// The capitals of a word that one to three small letters pad; empty for others.
STR paddedWord(TBLOCK word) {
  constexpr size_t fewest = 5, mostSmall = 3;
  const auto isOf = [](uint32_t letters) { return [=](uint8_t c) { return (BitChars[c] & letters) != 0; }; };
  while (!word.empty() && !(BitChars[word.back()] & bitUpper)) --word.len;
  const auto small = static_cast<size_t>(std::ranges::count_if(word, isOf(bitLower)));
  STR capitals;
  if (!small || small > mostSmall) return capitals;
  std::ranges::copy_if(word, std::back_inserter(capitals), isOf(bitUpper));
  if (capitals.size() < fewest) capitals.clear();
  return capitals;
}

// The capitals of the first padded word that the dictionary lists; empty without one.
STR findHardWord(const TQXMSG& message, const TBLOCKVECT& words) {
  constexpr uint32_t firstWords = 50;
  for (uint32_t i = 0; i < words.count() && i < firstWords; ++i)
    if (STR hidden = paddedWord(words[i]);
        !hidden.empty() && message.dico->matchBlock("HardWords", hidden.block()))
      return hidden;
  return {};
}

}  // namespace

void checkSliceAndDice(const TQXMSG& message, Evidence& evidence) {
  const TBLOCKVECT &words = message.body.words, &unsure = message.body.unsureWords;
  int64_t points = 0;
  int32_t hits = 0;
  for (const TQKLINE& line : message.dico->lines(message.dico->sectionByName("SadWords"))) {
    const TBLOCK sought = message.dico->lineText(line);
    if (!isSlicedLine(sought, words) && !isSlicedLine(sought, unsure)) continue;
    points += line.score;
    if (++hits == 3) break;
  }
  if (points && !message.rules.hold("No-SadWords")) evidence.add(saturated(points), "Sad words");

  STR hidden = findHardWord(message, words);
  if (hidden.empty()) hidden = findHardWord(message, unsure);
  if (!hidden.empty()) evidence.add(200, "Hard word " + hidden);
}
