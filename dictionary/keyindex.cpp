#include "dictionary/keyindex.h"

#include <algorithm>
#include <array>

namespace {

constexpr uint32_t kAllLetters = (1u << 26) - 1;
// Longer words are taken to have every letter, and longer keywords and terms to need none.
constexpr uint32_t kLongWord = 64;
constexpr uint32_t kMaxAlternatives = 64;

constexpr uint32_t letterBit(uint8_t c) {
  return BitChars[c] & bitAlpha ? 1u << ((c | 0x20) - 'a') : 0;
}

constexpr auto kStandsFor = [] {
  CharTable<uint32_t> letters{};
  for (int c = 0; c < 256; ++c) {
    letters[c] = letterBit(TBLOCK::LowerConvTable[c]) | letterBit(TBLOCK::UpperToLower[c]);
    for (int i = 0; i < 26; ++i)
      if (TBLOCK::IsNear(static_cast<uint8_t>('a' + i), static_cast<uint8_t>(c))) letters[c] |= 1u << i;
  }
  return letters;
}();

uint32_t lettersOfFirstWord(const TQKFILE& image, const TQKALT& alternative) {
  if (!alternative.count) return 0;
  const TBLOCK word = image.word(image.words()[alternative.first]);
  // One that ends in "?" may be left out.
  if (word.empty() || word.back() == '?' || word.len > kLongWord) return 0;
  uint32_t letters = 0;
  for (const uint8_t c : word) letters |= letterBit(c);
  return letters;
}

}  // namespace

NeededLetters::NeededLetters(const TQKFILE& image, const TQKTERM& term) {
  if (term.count > kMaxAlternatives) return;
  letters_ = kAllLetters;
  for (uint32_t i = 0; i < term.count; ++i)
    letters_ &= lettersOfFirstWord(image, image.alternatives()[term.first + i]);
}

uint32_t lettersOf(TBLOCK word) {
  if (word.len > kLongWord) return kAllLetters;
  uint32_t letters = 0;
  for (const uint8_t c : word) letters |= kStandsFor[c];
  return letters;
}

KeyIndex::KeyIndex(const TQKFILE& image, const TQKSECTION& section, std::span<const NeededLetters> terms) {
  const std::span<const TQKLINE> lines(image.lines() + section.firstLine, section.lineCount);
  std::array<uint32_t, 256> count{};
  for (const TQKLINE& line : lines) ++count[line.key];
  std::array<uint32_t, 256> next;
  for (uint32_t key = 0, first = 0; key < 256; first += count[key++]) {
    next[key] = first;
    if (count[key])
      groups_.push_back({first, count[key], NeededLetters::impossible(), static_cast<uint8_t>(key)});
  }
  lines_.resize(lines.size());
  for (const TQKLINE& line : lines) {
    KeyedLine& keyed = lines_[next[line.key]++];
    keyed.line = line.id;
    const bool anchored =
        !(line.flags & KWLINEFLAGSTRING) && line.count && image.terms()[line.first].op != ',';
    if (anchored) keyed.letters = terms[line.first].with(line.flags);
  }
  for (Group& group : groups_)
    for (const KeyedLine& keyed : this->lines(group)) group.letters = group.letters.common(keyed.letters);
}

const KeyIndex::Group* KeyIndex::group(uint8_t key) const {
  const auto found = std::ranges::lower_bound(groups_, key, {}, &Group::key);
  return found != groups_.end() && found->key == key ? &*found : nullptr;
}
