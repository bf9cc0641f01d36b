#include "shapes/antibayes.h"

#include <algorithm>

#include "core/runs.h"

namespace {

constexpr uint32_t kWordEnd = bitWhiteSpace | bitDot;
constexpr uint32_t kLowerWord = bitLower | bitEquals;  // "=" is left of quoted-printable text

// For each pair of letters, in the order of the alphabet behind the edge of a word, how much it speaks for
// words from a dictionary of English, French and the like: 'm' for nothing.
constexpr uint32_t kPairRow = 27;
constexpr char kLetterPairs[] =
#include "shapes/longwords_table.inc"
    ;
// And how much for words of any language, not random letters.
constexpr char kUsualPairs[] =
#include "shapes/anywords_table.inc"
    ;
static_assert(sizeof kLetterPairs == kPairRow * kPairRow + 1 && sizeof kUsualPairs == sizeof kLetterPairs);

// What a byte is to small words. Of most texts each byte is asked.
enum LetterKind : uint8_t { smallLetter = 0, otherSign = 1, wordEnd = 2 };
constexpr CharTable<uint8_t> kLetterKinds = [] {
  CharTable<uint8_t> kinds{};
  for (int c = 0; c < 256; ++c)
    kinds[c] = BitChars[c] & kWordEnd ? wordEnd : BitChars[c] & kLowerWord ? smallLetter : otherSign;
  return kinds;
}();

// Cuts off the next word; empty when there is none.
struct CutWord {
  explicit CutWord(TBLOCK& line) {
    const uint8_t *p = line.begin(), *const end = line.end();
    while (p != end && kLetterKinds[*p] == wordEnd) ++p;
    const uint8_t* const start = p;
    uint32_t kinds = 0;
    for (uint8_t kind; p != end && (kind = kLetterKinds[*p]) != wordEnd; ++p) kinds |= kind;
    text = TBLOCK::between(start, p);
    isSmall = kinds == smallLetter;
    line = TBLOCK::between(p, end);
  }
  TBLOCK text;
  bool isSmall;
};

// Words in a row, as they stand in their text.
struct WordRun {
  int32_t count = 0;
  TBLOCK text;

  void add(TBLOCK word) { text = TBLOCK::between(count++ ? text.ptr : word.ptr, word.end()); }

  // Whether a dictionary of English, French and the like may have them, or no language has. In many other
  // languages the words of a sentence look like padding, since all of them are long.
  bool mayBePadding() const {
    int32_t sum = 0, usual = 0, pairs = 0;
    uint32_t last = 0;
    const auto add = [&](uint32_t letter) {
      if (last || letter) {
        sum += kLetterPairs[last * kPairRow + letter] - 'm';
        usual += kUsualPairs[last * kPairRow + letter] - 'm';
        ++pairs;
      }
      last = letter;
    };
    for (const uint8_t c : text) add(BitChars[c] & bitAlpha ? (c & 0x1F) : 0);
    add(0);
    return 10 * sum > 3 * pairs || 2 * usual < -5 * pairs;
  }
};

bool isRandomLetters(TBLOCK line) {
  constexpr uint32_t shortest = 41, fewest = 6;
  if (line.len < shortest || !line.all(bitLower | bitQuote)) return false;
  const uint8_t last = line.back();
  while (!line.empty() && line.back() == last) --line.len;
  return TBLOCK::BlockCountChars(line) >= fewest;
}

// "word word, word word . word, word . "
bool isWordSalad(TBLOCK line) {
  constexpr uint32_t fewestWords = 10, fewestCommas = 2;
  if (!line.all(bitLower | bitComma | bitDot | bitWhiteSpace | bitQuote)) return false;
  uint32_t words = 0, commas = 0, sentences = 0;
  while (!nextWord(line, bitComma | bitDot | bitWhiteSpace).empty()) {
    ++words;
    if (line.view().starts_with(", ")) ++commas;
    if ((line.view().starts_with(" . ") || line.view() == " .") && ++sentences != commas) return false;
  }
  return words >= fewestWords && commas >= fewestCommas && sentences == commas;
}

// The number of words in runs of at least minRun. Capitals are of the class `upper`.
int32_t wordsInRuns(TBLOCK text, uint32_t separators, uint32_t minLen, uint32_t maxLen, int32_t minRun,
                    uint32_t upper) {
  int32_t total = 0;
  WordRun run;
  TBLOCK word;
  do {
    word = nextWord(text, separators);
    if (word.len >= minLen && word.len <= maxLen && (word.all(kLowerWord) || word.all(upper))) {
      run.add(word);
    } else {
      if (run.count >= minRun && run.mayBePadding()) total += run.count;
      run = {};
    }
  } while (!word.empty());
  return total;
}

}  // namespace

bool checkBodyAntiBayes2006(const TBLOCKVECT& lines) {
  constexpr uint32_t lastLines = 10;
  const uint32_t n = lines.count();
  return std::any_of(lines.begin() + (n > lastLines ? n - lastLines : 0), lines.end(),
                     [](TBLOCK line) { return isRandomLetters(line) || isWordSalad(line); });
}

int32_t bodyAntiBayesState(TBLOCK text) {
  constexpr uint32_t mostWords = 200, shortest = 3, longest = 20, midWord = 5, longWord = 7;
  constexpr int32_t usualRun = 5, longLine = 16, usualLine = 8, chance = 3;
  int32_t state = 0;
  WordRun runLong, runMid;
  // Ends a run; whether it was longer than usual.
  const auto close = [&](WordRun& run) {
    const int32_t excess = std::max(run.count - usualRun, 0);
    if (excess && run.mayBePadding()) state += excess;
    run = {};
    return excess > 0;
  };
  const auto closeLong = [&] {
    if (close(runLong)) runMid = {};  // the same words
  };

  uint32_t words = 0;
  while (!text.empty() && words <= mostWords) {
    TBLOCK line = TBLOCK::NextHeaderLine(text);
    const TBLOCK whole = line;
    int32_t lineRun = 0;  // -1: it isn't all words of that kind with a blank between them
    int32_t shortWords = 0;
    runLong = runMid = {};
    while (words <= mostWords) {
      const auto [word, isSmall] = CutWord(line);
      if (word.empty()) break;
      if (word.len < shortest || word.len > longest || !isSmall) {
        lineRun = -1;
        closeLong();
        close(runMid);
        continue;
      }
      ++words;
      const bool blankFollows = line.empty() || line.front() == ' ';
      lineRun = blankFollows && lineRun >= 0 ? lineRun + 1 : -1;
      if (word.len >= longWord)
        runLong.add(word);
      else
        closeLong();
      if (word.len >= midWord) {
        runMid.add(word);
      } else {
        close(runMid);
        ++shortWords;
      }
    }
    // A sentence without capitals has short words among the others.
    const bool isSentence = 10 * shortWords >= 3 * lineRun && 10 * shortWords <= 9 * lineRun;
    if (lineRun >= longLine && !isSentence && WordRun{lineRun, whole}.mayBePadding())
      state += lineRun - usualLine;
  }
  close(runMid);
  close(runLong);
  return state > chance ? state : 0;
}

int32_t subjectAntiBayesState(TBLOCK subject) {
  return wordsInRuns(subject, bitWhiteSpace, 4, 19, 10, bitUpper | bitEquals);
}

int32_t checkAntiBayesBlock(TBLOCK text, uint32_t minLen, uint32_t maxLen, int32_t minRun) {
  return wordsInRuns(text, kWordEnd, minLen, maxLen, minRun, bitUpper);
}
