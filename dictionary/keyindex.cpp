#include "dictionary/keyindex.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <string>
#include <string_view>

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

constexpr uint32_t kFewLines = 8;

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

uint32_t NeededLetters::rarest() const {
  for (const char c : std::string_view("zqjxkvbywgpfmcuhdlsrtnaioe"))
    if (letters_ & letterBit(static_cast<uint8_t>(c))) return static_cast<uint32_t>(c);
  return 0;
}

uint32_t lettersOf(TBLOCK word) {
  if (word.len > kLongWord) return kAllLetters;
  uint32_t letters = 0;
  for (const uint8_t c : word) letters |= kStandsFor[c];
  return letters;
}

uint32_t hashOfLetters(TBLOCK word) {
  if (word.len > kLongWord) return 0;
  uint32_t hash = 2166136261u;
  for (const uint8_t c : word) {
    const uint8_t letter = TBLOCK::LowerConvTable[c];
    if (letter < 'a' || letter > 'z') return 0;
    hash = (hash ^ letter) * 16777619u;
  }
  return hash | 1;
}

bool KeyIndex::addHashes(const TQKFILE& image, const TQKLINE& line) {
  const size_t before = hashes_.size();
  const auto add = [&](uint32_t hash) {
    const auto first = hashes_.begin() + static_cast<ptrdiff_t>(before);
    if (std::find(first, hashes_.end(), HashedLine{hash, line.id}) == hashes_.end())
      hashes_.push_back({hash, line.id});
  };
  const TQKTERM& term = image.terms()[line.first];
  bool known = !(line.flags & KWLINEFLAGMATCH) && term.op == '+' && term.count <= kMaxAlternatives;
  for (uint32_t i = 0; known && i < term.count; ++i) {
    const TQKALT& alternative = image.alternatives()[term.first + i];
    TBLOCK word = alternative.count ? image.word(image.words()[alternative.first]) : TBLOCK{};
    const bool plural = !word.empty() && word.back() == '&';
    if (plural) --word.len;
    const std::string text(word.view());
    known = !text.empty() && text.size() < kLongWord &&
            std::ranges::all_of(text, [](char c) { return c >= 'a' && c <= 'z'; });
    if (!known) break;
    add(hashOfLetters(word));
    if (plural) add(hashOfLetters(toBlock(text + 's')));
  }
  if (!known) hashes_.resize(before);
  return known;
}

void KeyIndex::sortHashes() {
  const auto bucket = [](const HashedLine& line) { return line.hash % kBuckets; };
  std::ranges::stable_sort(hashes_, {}, bucket);
  buckets_.assign(kBuckets + 1, 0);
  for (const HashedLine& line : hashes_) ++buckets_[bucket(line) + 1];
  std::partial_sum(buckets_.begin(), buckets_.end(), buckets_.begin());
}

KeyIndex::KeyIndex(const TQKFILE& image, const TQKSECTION& section, std::span<const NeededLetters> terms) {
  const std::span<const TQKLINE> lines(image.lines() + section.firstLine, section.lineCount);
  std::array<uint32_t, 256> count{};
  for (const TQKLINE& line : lines) ++count[line.key];

  struct Placed {
    uint32_t group;
    KeyedLine line;
  };
  std::vector<Placed> placed;
  placed.reserve(lines.size());
  for (const TQKLINE& line : lines) {
    KeyedLine keyed{line.id, {}};
    const bool anchored =
        !(line.flags & KWLINEFLAGSTRING) && line.count && image.terms()[line.first].op != ',';
    if (anchored) keyed.letters = terms[line.first].with(line.flags);
    const uint32_t rare = count[line.key] > kFewLines ? keyed.letters.rarest() : 0;
    const bool hashed = anchored && lines.size() > kFewLines && addHashes(image, line);
    placed.push_back({uint32_t{line.key} << 9 | uint32_t{hashed} << 8 | rare, keyed});
  }
  if (!hashes_.empty()) sortHashes();
  std::ranges::stable_sort(placed, {}, &Placed::group);
  lines_.reserve(lines.size());
  for (uint32_t last = ~0u; const auto& [group, line] : placed) {
    if (group != last)
      groups_.push_back({static_cast<uint32_t>(lines_.size()), 0, NeededLetters::impossible(),
                         static_cast<uint8_t>(group >> 9), (group >> 8 & 1) != 0});
    last = group;
    lines_.push_back(line);
    ++groups_.back().count;
    groups_.back().letters = groups_.back().letters.common(line.letters);
  }
}

std::span<const KeyIndex::Group> KeyIndex::groups(uint8_t key) const {
  const auto found = std::ranges::equal_range(groups_, key, {}, &Group::key);
  return {found.begin(), found.end()};
}
