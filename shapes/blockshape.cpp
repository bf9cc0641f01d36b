/*
 * Scans a text from left to right and appends a code for each piece it meets. At a letter or digit
 * the main loop tries known texts, then the e-mails, links and IP addresses that the flags ask
 * for, then kept words; what none of them takes goes to WordShape. That tells digits, hexadecimal
 * digits, letters and mixtures apart, with the time stamps among them. The first test to succeed
 * decides, so another order of tests gives other shapes. A mixed word may be split, and its parts
 * are then written without a reference time.
 */
#include "shapes/blockshape.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <string>
#include <vector>

#include "content/wordkind.h"
#include "core/compare.h"
#include "core/runs.h"
#include "core/scanlimits.h"
#include "shapes/signaturetokens.h"

namespace {

// Thirty days, not a calendar month. The limits made from it are one second shorter, so a time
// exactly 30 days away is already outside.
constexpr int64_t kMonth = 30 * kDay;

// Cuts off the bytes that a text begins, or ends, with.
TBLOCK cutStart(TBLOCK& text, uint32_t classes) {
  return cutBefore(text, [=](uint8_t c) { return !isAny(c, classes); });
}
TBLOCK cutEnd(TBLOCK& text, uint32_t classes) {
  const uint8_t* start = text.end();
  while (start != text.begin() && isAny(start[-1], classes)) --start;
  const TBLOCK run = TBLOCK::between(start, text.end());
  text.len -= run.len;
  return run;
}

// Writes the letters of words.
class WordShape {
 public:
  WordShape(STR& shape, uint32_t flags, mailtime_t reference)
      : shape_(shape), flags_(flags), given_{reference} {}
  void write(TBLOCK word) { write(word, given_); }

 private:
  struct Reference {
    mailtime_t time;  // 0 none
    char month[7] = {};

    // Times are compared in 32 bits, as they are kept.
    bool isWithin(int64_t seconds, uint32_t other) const {
      // The difference wraps in 32 bits and is then read as signed, which gives the shorter way
      // round between the two times. It is widened before std::abs because -2^31 has no positive
      // counterpart in 32 bits.
      return std::abs(int64_t{static_cast<int32_t>(other - static_cast<uint32_t>(time))}) <= seconds;
    }
    bool isWithin(int64_t seconds, const char* pattern, TBLOCK word) const {
      mailtime_t date;
      return DecodeDateBlock(pattern, word, date) && isWithin(seconds, static_cast<uint32_t>(date));
    }
    bool beginsWithMonth(TBLOCK word) {
      // The month's digits are made at the first need and kept for all later words; an empty first
      // character means they are still to be made.
      if (!*month) tt2YYYYMM(&time, month);
      return word.first(6).view() == month;
    }
  };

  void put(char letter, uint32_t n) { shape_.append(flags_ & sfEachCharacter ? n : 1, letter); }
  void write(TBLOCK word, Reference& reference);
  void writeParts(TBLOCK first, TBLOCK second) {
    // none_ has no time, so a number cut out of a word is not taken for a time stamp.
    write(first, none_);
    write(second, none_);
  }
  static bool isHexadecimalTime(TBLOCK word, const Reference& reference);
  static bool isBase36Time(TBLOCK word, const Reference& reference);
  static char digitsKind(TBLOCK digits, Reference& reference);
  void writeLetters(TBLOCK word);
  bool splitNumber(TBLOCK word);
  bool splitHexadecimal(TBLOCK word);

  STR& shape_;
  const uint32_t flags_;
  Reference given_, none_{0};
};

// Eight capital digits: seconds since 1970 or since 1904.
bool WordShape::isHexadecimalTime(TBLOCK word, const Reference& reference) {
  constexpr uint32_t from1904To1970 = 2082844800;
  if (word.len != 8 || !word.all(bitHexa) || word.any(bitLower)) return false;
  uint32_t value = 0;
  const std::string_view digits = word.view();
  std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
  // A day less one second either way: 65F043C0 + 86,399 still counts, one second more does not.
  // For the count from 1904, E215F440 less 2,082,844,800 is 65F043C0 again.
  return reference.isWithin(kDay - 1, value) || reference.isWithin(kDay - 1, value - from1904To1970);
}

// Six digits to the base of 36, of which the first three are those of the reference.
bool WordShape::isBase36Time(TBLOCK word, const Reference& reference) {
  constexpr char digits[] = "0123456789abcdefghijklmnopqrstuvwxyz";
  if (word.len != 6 || !word.all(bitDigit | bitLower)) return false;
  // Dropping the last three digits leaves steps of 46,656 seconds, about 13 hours. 1710244800
  // gives 36656, whose digits are 28, 10 and 8, or "sa8". Unlike the other tests this one compares
  // steps, not distances, so two close times on either side of a step differ.
  uint32_t rest = static_cast<uint32_t>(reference.time) / (36 * 36 * 36);
  for (int i = 2; i >= 0; --i, rest /= 36)
    if (word[static_cast<uint32_t>(i)] != digits[rest % 36]) return false;
  return true;
}

char WordShape::digitsKind(TBLOCK digits, Reference& reference) {
  // The length chooses the reading: 8, 12 and so on are tried as dates with a four-digit year,
  // while 10, 13 and 16 are tried as seconds and then as a date with a two-digit year. Other
  // lengths have only the month test at the end.
  if (reference.time) switch (digits.len) {
      case 8:
      case 12:
      case 14:
      case 15:
      case 17:
      case 18:
        // The usual order of month and day goes first and has the wider limit. With a reference of
        // 12 March 2024, 20241203 read this way is 3 December and too far, so the next line reads
        // it as 12 March and gives 'g'.
        if (reference.isWithin(3 * kMonth - 1, "yyyymmdd", digits)) return 'f';
        if (reference.isWithin(kMonth - 1, "yyyyddmm", digits)) return 'g';
        break;
      case 10:
      case 13:
      case 16:
        // Only the first ten digits count, so 1710244800123 with its milliseconds is as near as
        // 1710244800.
        if (reference.isWithin(kMonth - 1, static_cast<uint32_t>(TBLOCK::BlockToInt(digits.first(10)))))
          return 'b';
        if (reference.isWithin(kMonth - 1, "yymmddhhnn", digits)) return 'f';
    }
  return digits.len >= 6 && reference.beginsWithMonth(digits) ? 'f' : 'd';
}

void WordShape::writeLetters(TBLOCK word) {
  if (word.all(bitLowerA)) return put('l', word.len);
  if (word.all(bitUpperA)) return put('u', word.len);
  TBLOCK rest = word;
  // This takes all leading capitals, not just one, so "HEllo" is written like "Hello". Words under
  // four letters, such as "He", stay mixed.
  cutStart(rest, bitUpperA);
  if (word.len >= 4 && rest.all(bitLowerA)) {
    shape_ += 'c';
    if (flags_ & sfEachCharacter) put('l', word.len - 1);
    return;
  }
  // Only words of mixed case get this far, so "qzXwvk" can become 'r' but "Qzxwvk" is 'c' even
  // with sfRandomWords.
  put(flags_ & sfRandomWords && IsRandomSignatureToken(word) ? 'r' : 'a', word.len);
}

// A long number in front of a word, or a plain word in front of a number.
bool WordShape::splitNumber(TBLOCK word) {
  TBLOCK rest = word;
  const TBLOCK front = cutStart(rest, bitDigit);
  if (front.len >= 5) {
    writeParts(front, rest);
    return true;
  }
  TBLOCK letters = word;
  const TBLOCK digits = cutEnd(letters, bitDigit);
  if (digits.empty() || letters.any(bitDigit)) return false;
  const auto isPlainLower = [](uint8_t c) { return TBLOCK::LowerConvTable[c] == c; };
  // Fewer than four digits are split off only behind letters in one case or a capital with no
  // other capital after it: "Pq12" is split, "pQr12" is not. Four digits or more are split off
  // whatever the case, as in "pQr1234".
  if (digits.len < 4 && !letters.all(bitLowerA) && !letters.all(bitUpperA) &&
      !(isAny(letters.front(), bitUpperA) && std::all_of(letters.begin() + 1, letters.end(), isPlainLower)))
    return false;
  write(letters, none_);
  put('d', digits.len);
  return true;
}

// Letters of one case beside a hexadecimal number.
bool WordShape::splitHexadecimal(TBLOCK word) {
  if (word.len < 10) return false;
  const auto areParts = [](TBLOCK letters, TBLOCK number) {
    return letters.len >= 5 && number.all(bitHexa) && number.any(bitDigit) && number.any(bitAlpha) &&
           !(number.any(bitLower) && number.any(bitUpper));
  };
  for (const uint32_t letterCase : {bitLower, bitUpper}) {
    TBLOCK number = word;
    // The letters take as much as they can, even hexadecimal ones: "a1b2c3d4e5fghijk" parts into
    // "a1b2c3d4e5" and "fghijk", which gives "xl".
    const TBLOCK letters = cutEnd(number, letterCase);
    if (!areParts(letters, number)) continue;
    writeParts(number, letters);
    return true;
  }
  for (const uint32_t letterCase : {bitLower, bitUpper}) {
    TBLOCK number = word;
    const TBLOCK letters = cutStart(number, letterCase);
    if (!areParts(letters, number)) continue;
    writeParts(letters, number);
    return true;
  }
  return false;
}

void WordShape::write(TBLOCK word, Reference& reference) {
  if (word.empty()) return;
  const uint32_t n = word.len;
  if (reference.time && isHexadecimalTime(word, reference)) return put('t', n);
  if (word.all(bitDigit)) return put(digitsKind(word, reference), n);
  // This comes before the letters, so "cafe" is 'x' and not 'l'. Shorter words such as "a1" are
  // too weak a sign and go on as mixtures.
  if (n >= 4 && word.all(bitHexa)) {
    if (!word.any(bitLower)) return put('h', n);
    if (!word.any(bitUpper)) return put('x', n);
  }
  if (!word.any(bitDigit)) return writeLetters(word);
  if (reference.time && isBase36Time(word, reference)) return put('j', n);
  if (flags_ & sfRandomWords) {
    if (splitNumber(word) || splitHexadecimal(word)) return;
    if (IsRandomSignatureToken(word)) return put('r', n);
  }
  put(word.all(bitDigit | bitUpperA) ? 'v' : word.all(bitDigit | bitLowerA) ? 'm' : 's', n);
}

bool skipIpAddress(TBLOCK& text) {
  TBLOCK rest = text;
  for (int i = 0; i < 4; ++i) {
    if (i && (rest.empty() || rest.front() != '.')) return false;
    if (i) rest.advance(1);
    const TBLOCK group = cutStart(rest, bitDigit);
    if (group.empty() || group.len > 3 || TBLOCK::BlockToInt(group) > 255) return false;
  }
  // The caller's text moves only after four good groups, so a failed try leaves the word to the
  // next test. What follows the fourth group is not looked at: "1.2.3.4.5" gives "i.d".
  text = rest;
  return true;
}

}  // namespace

void AdnFromBlock(TBLOCK text, STR& shape, const char* keep, uint32_t flags, mailtime_t reference,
                  const TBLOCKVECT* known, const HSTUFF* dico) {
  std::vector<TBLOCK> knownTexts;
  if (known)
    for (TBLOCK block : *known) {
      // Texts are compared only where a word begins, so separators in front would keep them from
      // matching. One without a letter or digit becomes empty but stays in the list, because the
      // index is what gets written.
      cutBefore(block, [](uint8_t c) { return isAny(c, bitLetter | bitDigit); });
      knownTexts.push_back(block);
    }
  TBLOCKVECT kept;
  if (keep) kept.fillFromBigBlock(toBlock(keep), ',', false);
  WordShape words(shape, flags, reference);
  UrlRun urlRun;
  shape.clear();

  // The limit on length bounds the work at each word. Without it a long known text that nearly
  // matches everywhere would make the time grow with the square of the text.
  const auto beginsText = [&](TBLOCK block) {
    return !block.empty() && block.len <= ScanLimits::addressLength &&
           TBLOCK::EqualFolded(text.first(block.len), block);
  };
  while (true) {
    // Control characters other than the line feed and bytes from 0x80 are dropped here, while 0x7F
    // stays.
    for (const uint8_t c : cutBefore(text, [](uint8_t x) { return isAny(x, bitLetter | bitDigit); })) {
      if (c == '\n')
        shape += 'e';
      else if ((c > ' ' && c < 0x80) || (c == ' ' && !(flags & sfNoBlanks)))
        shape += static_cast<char>(c);
    }
    if (text.empty()) return;

    TBLOCK word;
    if (const auto found = std::find_if(knownTexts.begin(), knownTexts.end(), beginsText);
        found != knownTexts.end()) {
      shape += std::to_string(found - knownTexts.begin());
      text.advance(found->len);
    } else if (flags & sfEmails && CheckWordMail(text, word, dico)) {
      shape += '@';
    } else if (flags & sfLinks && CheckWordUrl(text, word, urlRun)) {
      const bool www = syntax::beginsWith(word, "www") || syntax::beginsWith(word, "http://www");
      shape += www ? 'w' : 'z';
    } else if (flags & sfIpAddresses && skipIpAddress(text)) {
      shape += 'i';
    } else {
      word = cutStart(text, bitLetter | bitDigit);
      // The first match in the list wins, and the list's own spelling is written, stars included.
      const TBLOCK* const item =
          std::find_if(kept.begin(), kept.end(), [&](TBLOCK x) { return TBLOCK::BlockMatchBuf(word, x); });
      if (item != kept.end())
        shape.add(*item);
      else
        words.write(word);
    }
  }
}

void AdnFromSubBlock(STR& shape, TBLOCK word, uint32_t flags, mailtime_t reference) {
  WordShape(shape, flags, reference).write(word);
}

bool IsRandomSignatureToken(TBLOCK word) {
  return IsBlockRandomSignature(word);
}

int FollowingConsonnantCount(TBLOCK b) {
  int longest = 0, run = 0;
  for (const uint8_t c : b) {
    run = isAny(c, bitConsonant) ? run + 1 : 0;
    longest = std::max(longest, run);
  }
  return longest;
}

int BlockCharStats(TBLOCK b, int mode, const char*) {
  if (mode != 1) return 0;
  int repeated = 0;
  // Starting from 0 means that a zero byte at the very beginning counts as a repetition.
  uint8_t last = 0;
  for (const uint8_t c : b) {
    repeated += c == last;
    last = c;
  }
  return repeated;
}
