/*
 * Finds literals in a text by a hash table over four neighbouring bytes. `build` chooses for each
 * literal the four bytes whose slot is least filled and sorts the entries by slot; `find` moves a
 * window of four bytes over the text and compares a whole literal only where the window agrees.
 * `build` has to follow the last `add`, since `find` relies on its tables.
 */
#include "dictionary/literalset.h"

#include <algorithm>
#include <bit>

namespace {

constexpr uint32_t kFewLiterals = 8;  // that are found sooner one by one

// Of ASCII letters only: the tables of TBLOCK fold signs too.
uint32_t lowerAscii(uint8_t c) {
  return c >= 'A' && c <= 'Z' ? c | 0x20 : c;
}

}  // namespace

void LiteralSet::add(std::string literal, uint32_t mark) {
  literals_.push_back({std::move(literal), mark});
}

void LiteralSet::build() {
  constexpr uint32_t slotsPerLiteral = 8;
  // Nine literals give bit_width(73) = 7, thus 128 slots and a shift of 25. The + 1 leaves one bit
  // even for an empty set, as a shift by 32 would be undefined.
  const auto bits = static_cast<uint32_t>(std::bit_width(count() * slotsPerLiteral + 1));
  shift_ = 32 - bits;
  std::vector<uint32_t> sizes(size_t{1} << bits);

  // Each literal is looked for by those of its bytes that the fewest others have chosen.
  std::vector<Entry> entries;
  for (uint32_t i = 0; i < count(); ++i) {
    Entry best;
    uint32_t bytes = 0;
    const std::string& text = literals_[i].text;
    for (uint32_t place = 0; place < text.size(); ++place) {
      bytes = bytes << 8 | static_cast<uint8_t>(text[place]);
      if (place + 1 < shortest) continue;
      // The first full window is taken unseen, because `best` has no bytes before it; later ones
      // must be in a slot with strictly fewer entries.
      if (place + 1 == shortest || sizes[slotOf(bytes)] < sizes[slotOf(best.bytes)]) best = {bytes, place, i};
    }
    ++sizes[slotOf(best.bytes)];
    entries.push_back(best);
  }

  std::ranges::stable_sort(entries, {}, [this](const Entry& entry) { return slotOf(entry.bytes); });
  entries_ = std::move(entries);
  starts_.assign(1, 0);
  for (const uint32_t size : sizes) starts_.push_back(starts_.back() + size);
}

// `found` needs room for the highest mark and must be zeroed by the caller: a mark already set is
// kept and its literals aren't compared.
void LiteralSet::find(TBLOCK text, uint8_t* found) const {
  if (text.len < shortest || entries_.empty()) return;
  if (count() <= kFewLiterals) {
    for (const Literal& literal : literals_)
      if (!found[literal.mark]) found[literal.mark] = TBLOCK::FindFolded(text, toBlock(literal.text)) >= 0;
    return;
  }
  uint32_t bytes = 0;
  for (uint32_t i = 0; i < text.len; ++i) {
    bytes = bytes << 8 | lowerAscii(text[i]);
    const uint32_t slot = slotOf(bytes);
    for (uint32_t n = starts_[slot]; n < starts_[slot + 1]; ++n) {
      const Entry& entry = entries_[n];
      // With place 5 and i 3 the literal would have to begin before the text.
      if (entry.bytes != bytes || entry.place > i) continue;
      const auto& [literal, mark] = literals_[entry.literal];
      if (found[mark]) continue;
      const TBLOCK there = text.from(i - entry.place).first(static_cast<uint32_t>(literal.size()));
      // The literal is in lower case already. Its chars pass through uint8_t, since a signed \xE9
      // would become a huge number and never equal the text's byte.
      found[mark] = std::ranges::equal(there, literal, {}, lowerAscii,
                                       [](char c) { return uint32_t{static_cast<uint8_t>(c)}; });
    }
  }
}
