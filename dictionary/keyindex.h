// What keeps the search for keywords short: the lines of a section by the key of their first word, and the
// letters that each term needs.
#pragma once

#include <algorithm>
#include <array>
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
  // Against the letters of a word, from its WordMarks. One may be missing, which a line that doesn't tolerate
  // it spends on kNoLetter.
  bool in(uint32_t wordLetters) const {
    const uint32_t missing = letters_ & ~wordLetters;
    return !(missing & (missing - 1));
  }

 private:
  static constexpr uint32_t kNoLetter = 1u << 26;
  explicit NeededLetters(uint32_t letters) : letters_(letters) {}
  uint32_t letters_ = 0;
};

// Key of a word: see KeyTable; 0 for a word of signs only.
uint8_t GetWordKey(TBLOCK word);

// The keys under which lines are looked up that may begin with a word: 0, the word's own (if any) and, for a
// longer word, what its first character may stand for.
class WordKeys {
 public:
  static constexpr uint32_t most = 4;
  WordKeys() = default;
  explicit WordKeys(TBLOCK word);
  const uint8_t* begin() const { return keys_; }
  const uint8_t* end() const { return keys_ + count_; }
  bool empty() const { return !count_; }
  // Without disguises.
  std::span<const uint8_t> plain() const { return {keys_, std::min<size_t>(count_, 2)}; }

 private:
  uint8_t count_ = 0, keys_[most] = {};
};

// What tells most words of a text apart from those that keywords need.
struct WordMarks {
  WordMarks() = default;
  explicit WordMarks(TBLOCK word);
  // A word of letters alone as a number, whatever their case and accents; 0 for other words. Only words of 14
  // letters and more can share one, and chance doesn't make them.
  uint64_t spelling = 0;
  uint64_t stem = 0;     // the spelling without an "s" at the end
  uint32_t letters = 0;  // that its characters may stand for, disguises included
  uint32_t head = 0;     // its first three characters, folded; 0 when keywords pass over one
  WordKeys keys;
};

// The spelling that a word must have to fit a keyword without tolerances; 0 when others may fit, too.
uint64_t neededSpelling(TBLOCK keyword);

// What a word must have for a line to begin there.
struct Beginning {
  NeededLetters letters;
  uint32_t head = 0;  // 0 for any
  bool mayBe(const WordMarks& word) const {
    return letters.in(word.letters) && (head == word.head || !head || !word.head);
  }
};

// What a word must have to be the second of a line; 0 for any.
struct Second {
  uint64_t stem = 0;
  uint32_t head = 0;
  bool mayBe(const WordMarks& word) const {
    return (stem == word.stem || !stem || !word.stem) && (head == word.head || !head || !word.head);
  }
  bool operator==(const Second&) const = default;
};

struct KeyedLine : Beginning {
  uint32_t line;  // index in the line table
  Second next;
};

// In which sections a line may begin at a word, a bit for each: lines known by the spellings of their first
// words, and others.
struct WordSections {
  uint64_t spelled = 0, others = 0;
};

// One look at a word's sections spares those into most of them.
class SectionMarks {
 public:
  WordSections of(const WordMarks& word) const {
    uint64_t marks = others;
    const Lines& lines = word.spelling ? unspelled_ : all_;
    for (const uint8_t key : word.keys) {
      const Headless& headless = lines.headless[key];
      if (!word.head)
        marks |= lines.byKey[key];
      else if (headless.letters.in(word.letters))
        marks |= headless.sections;
    }
    if (word.head) marks |= lines.byHead[word.head % kHeads];
    return {word.spelling ? others | bySpelling_[word.spelling % kSpellings] : 0, marks};
  }

 private:
  friend class KeyIndex;                                 // each adds its lines under a bit of its own
  static constexpr uint64_t others = uint64_t{1} << 63;  // sections from the 64th on, which all words have
  static constexpr size_t kHeads = 4093, kSpellings = 8191;
  struct Headless {
    uint64_t sections = 0;
    NeededLetters letters = NeededLetters::impossible();  // that all need
  };
  struct Lines {
    std::array<uint64_t, 256> byKey{};
    std::array<Headless, 256> headless;  // those that need no head, too
    std::array<uint64_t, kHeads> byHead{};
    void add(uint8_t key, const Beginning& line, uint64_t mark) {
      byKey[key] |= mark;
      if (line.head)
        byHead[line.head % kHeads] |= mark;
      else
        headless[key] = {headless[key].sections | mark, headless[key].letters.common(line.letters)};
    }
  };
  uint64_t next_ = 1;
  Lines all_, unspelled_;  // all lines, and those that aren't known by their spellings
  std::array<uint64_t, kSpellings> bySpelling_{};
};

class KeyIndex {
 public:
  // terms: the letters of the image's terms.
  KeyIndex(const TQKFILE& image, const TQKSECTION& section, std::span<const NeededLetters> terms,
           SectionMarks& marks);

  // Whether a line may begin at a word of these sections.
  bool isIn(const WordSections& sections) const {
    return ((sections.spelled | sections.others) & mark_) != 0;
  }

  // Lines of one key. Where it has many, those that need the same head or the same rare letter. What all need
  // rules out most words at once.
  struct Group : Beginning {
    uint32_t first, count;
  };
  std::span<const Group> groups(uint8_t key) const {
    return {groups_.data() + firstGroup_[2 * key], groups_.data() + firstGroup_[2 * key + 2]};
  }
  // The lines of neighbouring groups, in their order within each.
  std::span<const KeyedLine> lines(std::span<const Group> groups) const {
    if (groups.empty()) return {};
    const Group& last = groups.back();
    return {lines_.data() + groups.front().first, lines_.data() + last.first + last.count};
  }
  std::span<const KeyedLine> lines(const Group& group) const {
    return {lines_.data() + group.first, group.count};
  }

  // Calls use(line) with each line that may begin at a word, which is of these sections, and go on in the
  // next, by its index in the line table.
  template <class Use>
  void forLines(const WordMarks& word, const WordSections& sections, const WordMarks& next, Use use) const {
    if (sections.spelled & mark_ && !spelled_.empty()) {
      const size_t bucket = word.spelling % kBuckets;
      const SpelledLine* line = spelled_.data() + buckets_[bucket];
      const SpelledLine* const end = spelled_.data() + buckets_[bucket + 1];
      const auto tryLine = [&] {
        if (line->spelling == word.spelling && line->next.mayBe(next)) use(line->line);
      };
      for (; line != end && !line->next.stem; ++line) tryLine();
      if (next.stem)
        line = std::ranges::lower_bound(line, end, next.stem, {},
                                        [](const SpelledLine& l) { return l.next.stem; });
      for (; line != end && (!next.stem || line->next.stem == next.stem); ++line) tryLine();
    }
    if (!(sections.others & mark_)) return;
    const uint32_t kinds = word.spelling ? 1 : 2;
    for (const uint8_t key : word.keys) {
      const uint32_t end = firstGroup_[2 * key + kinds];
      for (uint32_t i = firstGroup_[2 * key]; i < end; ++i) {
        if (!groups_[i].mayBe(word)) continue;
        for (const KeyedLine& line : lines(groups_[i]))
          if (line.mayBe(word) && line.next.mayBe(next)) use(line.line);
      }
    }
  }

 private:
  static constexpr size_t kBuckets = 4096;
  struct SpelledLine {
    uint64_t spelling;  // of its first word
    Second next;
    uint32_t line;
  };
  // Whether the line's first words are known by their spellings, which it adds then.
  bool addSpellings(const TQKFILE& image, const TQKLINE& line);
  void sortSpellings();
  void addTo(SectionMarks& marks) const;

  const uint64_t mark_;
  std::vector<Group> groups_;
  std::array<uint32_t, 513> firstGroup_{};  // two a key: of all its groups, of those with spelled lines
  std::vector<KeyedLine> lines_;
  std::vector<SpelledLine> spelled_;  // by bucket, then by the second word's stem
  std::vector<uint32_t> buckets_;     // where each begins, and the last ends
};
