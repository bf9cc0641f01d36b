/*
 * Narrows a dictionary section down to the lines that may begin at a word of a text. Words and
 * keywords are reduced to the same marks, which compare as numbers; a head or stem of 0 rules
 * nothing out. The KeyIndex constructor derives the marks from each line's first words, orders the
 * lines in groups by key and enters its bit in the SectionMarks it shares with other indexes.
 * Marks only exclude, so a line that passes must still be compared in full.
 */
#include "dictionary/keyindex.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <string>
#include <string_view>
#include <utility>

namespace {

constexpr uint32_t kAllLetters = (1u << 26) - 1;
// Longer words are taken to have every letter, and longer keywords and terms to need none.
constexpr uint32_t kLongWord = 64;
constexpr uint32_t kMaxAlternatives = 64;

constexpr uint32_t letterBit(uint8_t c) {
  return BitChars[c] & bitAlpha ? 1u << ((c | 0x20) - 'a') : 0;
}

// From 1 on, whatever their case and accents; 0 for other characters.
constexpr auto kLetterNumbers = [] {
  CharTable<uint8_t> numbers{};
  for (int c = 0; c < 256; ++c)
    if (const uint8_t letter = TBLOCK::LowerConvTable[c]; letter >= 'a' && letter <= 'z')
      numbers[c] = static_cast<uint8_t>(letter - 'a' + 1);
  return numbers;
}();

constexpr uint32_t kNoSpelling = 1u << 31;  // of other characters than letters

constexpr auto kStandsFor = [] {
  CharTable<uint32_t> letters{};
  for (int c = 0; c < 256; ++c) {
    letters[c] = letterBit(TBLOCK::LowerConvTable[c]) | letterBit(TBLOCK::UpperToLower[c]);
    if (!kLetterNumbers[c]) letters[c] |= kNoSpelling;
    for (int i = 0; i < 26; ++i)
      if (TBLOCK::IsNear(static_cast<uint8_t>('a' + i), static_cast<uint8_t>(c))) letters[c] |= 1u << i;
  }
  return letters;
}();

// What the first character of a longer word may stand for.
constexpr auto kDisguisedKeys = [] {
  // Unused places stay 0, which WordKeys skips. The index is the character as written: 'l' has an
  // entry, 'L' has none.
  CharTable<std::array<uint8_t, 2>> keys{};
  keys['0'] = {'O'};
  keys['1'] = {'I', 'L'};
  keys['3'] = {'E'};
  keys['4'] = {'A'};
  keys['5'] = {'S'};
  keys['6'] = {'B', 'G'};
  keys['@'] = {'A'};
  keys['$'] = {'S'};
  keys['|'] = {'L'};
  keys[0xC7] = {'E'};
  keys['O'] = {'#'};
  keys['l'] = {'I'};
  return keys;
}();

constexpr uint32_t kFewLines = 8;

TBLOCK firstWord(const TQKFILE& image, const TQKALT& alternative) {
  return alternative.count ? image.word(image.words()[alternative.first]) : TBLOCK{};
}

uint32_t lettersOfFirstWord(const TQKFILE& image, const TQKALT& alternative) {
  const TBLOCK word = firstWord(image, alternative);
  // One that ends in "?" may be left out.
  if (word.empty() || word.back() == '?' || word.len > kLongWord) return 0;
  uint32_t letters = 0;
  for (const uint8_t c : word) letters |= letterBit(c);
  return letters;
}

constexpr uint32_t kHeadLength = 3;
constexpr uint8_t kPassedOver = 1;

// What a character counts for in a head: 0 where a keyword may end before it.
constexpr auto kHeadLetters = [] {
  CharTable<uint8_t> letters = TBLOCK::LowerConvTable;
  for (const char c : std::string_view("-_'|")) letters[static_cast<uint8_t>(c)] = 0;
  for (int c = 0; c < 256; ++c)
    if (BitChars[c] & bitUseless || c == 0xAF) letters[c] = kPassedOver;
  return letters;
}();

// Packs up to three folded characters, the first in the lowest byte: "Mail" gives 'm' | 'a' << 8 |
// 'i' << 16 = 0x69616D, "my" gives 0x796D.
uint32_t headOf(TBLOCK word) {
  if (word.len >= kHeadLength) {
    const uint32_t a = kHeadLetters[word[0]], b = kHeadLetters[word[1]], c = kHeadLetters[word[2]];
    if (a > kPassedOver && b > kPassedOver && c > kPassedOver) return a | b << 8 | c << 16;
  }
  uint32_t head = 0, shift = 0;
  for (const uint8_t c : word.first(kHeadLength)) {
    const uint32_t letter = kHeadLetters[c];
    if (letter == kPassedOver) return 0;
    if (!letter) break;
    head |= letter << shift;
    shift += 8;
  }
  return head;
}

// The head that a word must have to fit a keyword without tolerances.
uint32_t neededHead(TBLOCK keyword) {
  const auto isPlain = [](uint8_t c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '%' || c == '$';
  };
  // A sign such as "*" or "&" among the first three leaves the head open: "mai*" needs "mai", but
  // "ma*" gives 0.
  const bool known =
      !keyword.empty() && keyword.back() != '?' && std::ranges::all_of(keyword.first(kHeadLength), isPlain);
  return known ? headOf(keyword) : 0;
}

Second neededSecond(TBLOCK keyword) {
  // Taken before the "&" is cut off: in "my&" it is the third character and makes the head 0,
  // while the head of "my" would exclude "mys".
  const uint32_t head = neededHead(keyword);
  if (keyword.view().ends_with("s&")) return {0, head};  // "pas&" fits "pas" and "pass": their stems differ
  if (!keyword.empty() && keyword.back() == '&') --keyword.len;
  return {neededSpelling(keyword) ? WordMarks(keyword).stem : 0, head};
}

// What must follow the first word of an alternative of the line's first term.
Second neededSecond(const TQKFILE& image, const TQKLINE& line, const TQKALT& alternative) {
  const TBLOCK first = firstWord(image, alternative);
  if (first.empty() || first.back() == '?') return {};  // may be left out
  if (alternative.count > 1) return neededSecond(image.word(image.words()[alternative.first + 1]));
  if (line.count < 2) return {};
  const TQKTERM& next = image.terms()[line.first + 1];
  // Only a "+" term must follow directly, and several alternatives have no single second word in
  // common.
  const bool known = next.op == '+' && next.count == 1;
  return known ? neededSecond(firstWord(image, image.alternatives()[next.first])) : Second{};
}

}  // namespace

uint8_t GetWordKey(TBLOCK word) {
  for (const uint8_t c : word)
    if (!(BitChars[c] & bitSign)) return KeyTable[c];
  return 0;
}

// Keeps the letters that the alternatives share: "list" and "silo" leave i, l and s. Above the
// limit letters_ stays 0, and any word passes.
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

// keys_[0] stays 0, so lines of key 0 are looked up for every word. The word's own key must come
// next, because plain() takes the first two places; two disguises fill the array.
WordKeys::WordKeys(TBLOCK word) : count_(1) {
  const uint8_t own = GetWordKey(word);
  if (!own) return;
  keys_[count_++] = own;
  if (word.len > 3)
    for (const uint8_t key : kDisguisedKeys[word.front()])
      if (key) keys_[count_++] = key;
}

WordMarks::WordMarks(TBLOCK word) : keys(word) {
  for (const uint8_t c : word.first(kLongWord)) {
    letters |= kStandsFor[c];
    // Trails the spelling by one letter: "as" gives 1 * 27 + 19 = 46 and the stem 1, which is the
    // spelling of "a".
    stem = spelling;
    spelling = spelling * 27 + kLetterNumbers[c];
  }
  // Must be read before kNoSpelling is masked off below.
  const bool spelled = word.len <= kLongWord && !(letters & kNoSpelling);
  letters &= kAllLetters;
  if (word.len > kLongWord) letters = kAllLetters;
  head = headOf(word);
  if (!spelled) spelling = 0;
  if (!spelled || word.empty() || TBLOCK::LowerConvTable[word.back()] != 's') stem = spelling;
}

// A capital, digit or sign in the keyword gives 0. "mail" gives ((13 * 27 + 1) * 27 + 9) * 27 + 12
// = 256863.
uint64_t neededSpelling(TBLOCK keyword) {
  const auto isSmall = [](uint8_t c) { return c >= 'a' && c <= 'z'; };
  return std::ranges::all_of(keyword, isSmall) ? WordMarks(keyword).spelling : 0;
}

bool KeyIndex::addSpellings(const TQKFILE& image, const TQKLINE& line) {
  const size_t before = spelled_.size();
  const auto add = [&](TBLOCK word, Second next) {
    const uint64_t spelling = neededSpelling(word);
    // Searches this line's own entries only, so that no spelling offers a line twice. Alternatives
    // that begin alike but go on differently share one entry, with its second word left open.
    const auto same = std::find_if(spelled_.begin() + static_cast<ptrdiff_t>(before), spelled_.end(),
                                   [=](const SpelledLine& other) { return other.spelling == spelling; });
    if (same == spelled_.end())
      spelled_.push_back({spelling, next, line.id});
    else if (same->next != next)
      same->next = {};
    return spelling != 0;
  };
  const TQKTERM& term = image.terms()[line.first];
  bool known = !(line.flags & KWLINEFLAGMATCH) && term.op == '+' && term.count <= kMaxAlternatives;
  for (uint32_t i = 0; known && i < term.count; ++i) {
    const TQKALT& alternative = image.alternatives()[term.first + i];
    const TBLOCK word = firstWord(image, alternative);
    const Second next = neededSecond(image, line, alternative);
    if (word.empty() || word.back() != '&') {
      known = add(word, next);
    } else {
      // "mail&" is entered as "mail" and "mails". Entries hold numbers only, so the string needn't
      // outlive them.
      std::string plural(word.view());
      plural.back() = 's';
      known = add(word.first(word.len - 1), next) && add(toBlock(plural), next);
    }
  }
  // One alternative without a spelling makes the whole line unknown. Entries left behind would
  // offer it a second time, besides its group.
  if (!known) spelled_.resize(before);
  return known;
}

// Within a bucket, forLines needs the entries with stem 0 first and the others ascending, for its
// binary search. Counts are stored one place further on, so that the running sum turns 0, 2, 3
// into the limits 0, 2, 5.
void KeyIndex::sortSpellings() {
  const auto bucket = [](const SpelledLine& line) { return line.spelling % kBuckets; };
  std::ranges::stable_sort(spelled_, {},
                           [&](const SpelledLine& line) { return std::pair(bucket(line), line.next.stem); });
  buckets_.assign(kBuckets + 1, 0);
  for (const SpelledLine& line : spelled_) ++buckets_[bucket(line) + 1];
  std::partial_sum(buckets_.begin(), buckets_.end(), buckets_.begin());
}

KeyIndex::KeyIndex(const TQKFILE& image, const TQKSECTION& section, std::span<const NeededLetters> terms,
                   SectionMarks& marks)
    : mark_(marks.next_) {
  // Sections from the 64th on share the last bit; shifting it once more would leave them none.
  if (marks.next_ != SectionMarks::others) marks.next_ <<= 1;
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
    KeyedLine keyed{{}, line.id, {}};
    // A first term with "," is searched from the start of the text, so its letters say nothing
    // about the word where the line is tried.
    const bool anchored =
        !(line.flags & KWLINEFLAGSTRING) && line.count && image.terms()[line.first].op != ',';
    if (anchored) {
      keyed.letters = terms[line.first].with(line.flags);
      if (const TQKTERM& term = image.terms()[line.first];
          term.count == 1 && !(line.flags & KWLINEFLAGMATCH)) {
        const TQKALT& only = image.alternatives()[term.first];
        keyed.head = neededHead(firstWord(image, only));
        keyed.next = neededSecond(image, line, only);
      }
    }
    // addSpellings also fills spelled_, so the conditions before it decide which lines may get
    // there.
    const bool spelled = anchored && lines.size() > kFewLines && addSpellings(image, line);
    const uint32_t needed = keyed.head ? keyed.head >> 8 & 0xFF : keyed.letters.rarest();
    const uint32_t group = count[line.key] > kFewLines ? needed : 0;
    // Sorts by key, then spelled lines last, then letter. Key 77, spelled, with 'a' gives 77 << 9
    // | 1 << 8 | 97 = 39777; shifted right by 8 that is 155 = 2 * 77 + 1, its place in
    // firstGroup_.
    placed.push_back({uint32_t{line.key} << 9 | uint32_t{spelled} << 8 | group, keyed});
  }
  if (!spelled_.empty()) sortSpellings();
  // Stable, because KeywordSearch::firstMatch leaves a group at its first fit and so relies on the
  // lines' order.
  std::ranges::stable_sort(placed, {}, &Placed::group);
  lines_.reserve(lines.size());
  for (uint32_t last = ~0u; const auto& [group, line] : placed) {
    if (group != last) {
      // Starts with every bit set, so that common() can only take letters away. The head is the
      // first line's, and drops to 0 for good once another line differs.
      groups_.push_back({{NeededLetters::impossible(), line.head}, static_cast<uint32_t>(lines_.size()), 0});
      ++firstGroup_[(group >> 8) + 1];
    }
    last = group;
    lines_.push_back(line);
    ++groups_.back().count;
    groups_.back().letters = groups_.back().letters.common(line.letters);
    if (groups_.back().head != line.head) groups_.back().head = 0;
  }
  std::partial_sum(firstGroup_.begin(), firstGroup_.end(), firstGroup_.begin());
  addTo(marks);
}

void KeyIndex::addTo(SectionMarks& marks) const {
  // Groups are ordered by key, so the key only moves forward, past those without groups.
  for (uint32_t i = 0, key = 0; i < groups_.size(); ++i) {
    while (i >= firstGroup_[2 * key + 2]) ++key;
    const bool spelled = i >= firstGroup_[2 * key + 1];
    for (const KeyedLine& line : lines(groups_[i])) {
      marks.all_.add(static_cast<uint8_t>(key), line, mark_);
      if (!spelled) marks.unspelled_.add(static_cast<uint8_t>(key), line, mark_);
    }
  }
  // Spellings that collide here merely set a bit too many; forLines compares the full number.
  for (const SpelledLine& line : spelled_) marks.bySpelling_[line.spelling % marks.kSpellings] |= mark_;
}
