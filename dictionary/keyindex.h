// What keeps the search for keywords short: the lines of a section by the key of their first word, and the
// letters that each term needs.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "compiler/kwimage.h"

// Letters that a word must have for a term to match from there on. The test costs next to nothing and rules
// out most words.
class NeededLetters {
 public:
  NeededLetters() = default;
  explicit NeededLetters(const TQKFILE& image, const TQKTERM& term);
  // For a line with these tolerances.
  NeededLetters with(uint32_t options) const {
    // The rest of a split word stands in the next one.
    return NeededLetters(options & moSplit ? 0 : options & moMissing ? letters_ : letters_ | kNoLetter);
  }
  // Needs no more than what two terms both need.
  NeededLetters common(NeededLetters other) const { return NeededLetters(letters_ & other.letters_); }
  uint32_t rarest() const;  // the letter needed that fewest words have; 0 without any
  // Needs what no word has.
  static NeededLetters impossible() { return NeededLetters(~0u); }
  // Against the letters of a word, from lettersOf. One may be missing, which a line that doesn't tolerate it
  // spends on kNoLetter.
  bool in(uint32_t wordLetters) const {
    const uint32_t missing = letters_ & ~wordLetters;
    return !(missing & (missing - 1));
  }

 private:
  static constexpr uint32_t kNoLetter = 1u << 26;
  explicit NeededLetters(uint32_t letters) : letters_(letters) {}
  uint32_t letters_ = 0;
};

// The letters that a word's characters may stand for, disguises included.
uint32_t lettersOf(TBLOCK word);

// Of a word of letters alone, whatever their case and accents: keywords without disguises that differ in it
// don't fit. 0 for other words.
uint32_t hashOfLetters(TBLOCK word);

struct KeyedLine {
  uint32_t line;          // index in the line table
  NeededLetters letters;  // of the word where the line begins
};

class KeyIndex {
 public:
  // terms: the letters of the image's terms.
  KeyIndex(const TQKFILE& image, const TQKSECTION& section, std::span<const NeededLetters> terms);

  // Lines of one key. Where it has many, those that need the same rare letter: few words have it.
  struct Group {
    uint32_t first, count;
    NeededLetters letters;  // that all need: rules out most words at once
    uint8_t key;
    bool hashed;  // for words of letters alone, forHash finds these lines
  };
  std::span<const Group> groups() const { return groups_; }  // by key
  std::span<const Group> groups(uint8_t key) const;
  // The lines of neighbouring groups, in their order within each.
  std::span<const KeyedLine> lines(std::span<const Group> groups) const {
    if (groups.empty()) return {};
    const Group& last = groups.back();
    return {lines_.data() + groups.front().first, lines_.data() + last.first + last.count};
  }
  std::span<const KeyedLine> lines(const Group& group) const {
    return {lines_.data() + group.first, group.count};
  }

  // Calls use(line) with each line that may begin at a word with this hash, by its index in the line table.
  template <class Use>
  void forHash(uint32_t hash, Use use) const {
    if (hashes_.empty()) return;
    const uint32_t bucket = hash % static_cast<uint32_t>(kBuckets);
    for (uint32_t i = buckets_[bucket]; i < buckets_[bucket + 1]; ++i)
      if (hashes_[i].hash == hash) use(hashes_[i].line);
  }

 private:
  static constexpr size_t kBuckets = 4096;
  struct HashedLine {
    uint32_t hash, line;
    bool operator==(const HashedLine&) const = default;
  };
  // Whether the line's first words are known by their hashes, which it adds then.
  bool addHashes(const TQKFILE& image, const TQKLINE& line);
  void sortHashes();

  std::vector<Group> groups_;
  std::vector<KeyedLine> lines_;
  std::vector<HashedLine> hashes_;  // by bucket
  std::vector<uint32_t> buckets_;   // where each begins, and the last ends
};
