#include "mime/maildate.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <limits>
#include <optional>
#include <string_view>
#include <utility>

#include "core/asciirun.h"

namespace {

struct Name {
  std::string_view name;
  int32_t value;
};

constexpr Name kDays[] = {
    {"sunday", 1},   {"monday", 2},   {"tuesday", 3}, {"wednesday", 4}, {"thursday", 5}, {"friday", 6},
    {"saturday", 7}, {"dimanche", 1}, {"lundi", 2},   {"mardi", 3},     {"mercredi", 4}, {"jeudi", 5},
    {"vendredi", 6}, {"samedi", 7},   {"sun", 1},     {"mon", 2},       {"tue", 3},      {"wed", 4},
    {"thu", 5},      {"fri", 6},      {"sat", 7},     {"dim", 1},       {"lun", 2},      {"mar", 3},
    {"mer", 4},      {"jeu", 5},      {"ven", 6},     {"sam", 7},
};

// Where a text only has to begin with a name the first one counts, so whole names stand before short ones.
constexpr Name kMonths[] = {
    {"january", 1},  {"janvier", 1},  {"february", 2},  {"fevrier", 2},   {"march", 3},     {"mars", 3},
    {"april", 4},    {"avril", 4},    {"mai", 5},       {"may", 5},       {"june", 6},      {"juin", 6},
    {"juillet", 7},  {"july", 7},     {"august", 8},    {"aout", 8},      {"september", 9}, {"septembre", 9},
    {"october", 10}, {"octobre", 10}, {"november", 11}, {"novembre", 11}, {"december", 12}, {"decembre", 12},
    {"jan", 1},      {"feb", 2},      {"mar", 3},       {"apr", 4},       {"jun", 6},       {"jul", 7},
    {"aug", 8},      {"sep", 9},      {"oct", 10},      {"okt", 10},      {"nov", 11},      {"dec", 12},
};

// Hours from UTC.
constexpr Name kZones[] = {
    {"GMT", 0},  {"UT", 0},   {"EDT", -4}, {"EST", -5}, {"CDT", -5}, {"CST", -6},
    {"MDT", -6}, {"MST", -7}, {"PDT", -7}, {"PST", -8}, {"UTC", 0},
};

template <size_t N>
std::optional<int32_t> valueOf(const Name (&names)[N], TBLOCK word) {
  for (const Name& n : names)
    if (TBLOCK::EqualFolded(word, toBlock(n.name))) return n.value;
  return {};
}

bool isNumber(TBLOCK b) {
  return !b.empty() && b.all(bitDigit);
}

int currentYear() {
  const time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  return local.tm_year + 1900;
}

// Seconds since 1970 of a UTC date; days past the month's end go on into the next. False, out -1, when they
// don't fit.
bool utcTime(int year, int month, int day, int hour, int minute, int second, mailtime_t& out) {
  using namespace std::chrono;
  const sys_days monthStart{std::chrono::year(year) / month / 1};
  const int64_t days = monthStart.time_since_epoch().count() + day - 1;
  const int64_t time = ((days * 24 + hour) * 60 + minute) * 60 + second;
  using Limits = std::numeric_limits<mailtime_t>;
  out = time >= Limits::min() && time <= Limits::max() ? static_cast<mailtime_t>(time) : -1;
  return out != -1;
}

// Two digits name a year up to the next one.
int32_t yearOf(int32_t n) {
  if (n < 0 || n > 99) return n;
  return n + (n <= currentYear() % 100 + 1 ? 2000 : 1900);
}

// Behind the brackets that begin text; false when none does.
bool skipBrackets(TBLOCK& text) {
  constexpr std::string_view open = "(<[", close = ")>]";
  const size_t kind = open.find(static_cast<char>(text.front()));
  if (kind == open.npos) return false;
  TBLOCK::BlockBeforeChar(text, close[kind], true);
  return true;
}

// Reads the words of a date in any order.
class DateReader {
 public:
  explicit DateReader(BLOCKDATE& date) : date_(date) {}

  void read(TBLOCK text) {
    while (!text.empty() && !complete()) {
      text = text.leftTrimmed();
      if (text.empty() || !skipBrackets(text)) take(nextWord(text));
    }
    place();
  }

 private:
  bool hasDate() const { return day_ && month_ && year_; }
  bool complete() const { return hasDate() && clock_ && hasZone_; }

  // A dash separates the parts of the date, and later begins a zone.
  TBLOCK nextWord(TBLOCK& text) const {
    const uint32_t separators = bitComma | bitWhiteSpace | bitDot | (hasDate() ? 0 : bitDash);
    const auto isSeparator = [=](uint8_t c) { return (BitChars[c] & separators) != 0; };
    const uint8_t* const start = std::find_if_not(text.begin(), text.end(), isSeparator);
    const uint8_t* const end = std::find_if(start, text.end(), isSeparator);
    const TBLOCK word = TBLOCK::between(start, end);
    text.advance(static_cast<uint32_t>(end - text.begin()) + 1);
    return word;
  }

  void take(TBLOCK word) {
    if (word.len == 1 && BitChars[word.front()] & bitSign) return;
    if (!word.empty() && word.all(bitAlpha))
      takeName(word);
    else if (!(isNumber(word) ? takeNumber(TBLOCK::BlockToInt(word))
                              : takeClock(word) || takeSlashDate(word) || takeZone(word)))
      date_.invalid = true;
  }

  void takeName(TBLOCK word) {
    if (!month_ && (month_ = valueOf(kMonths, word))) return;
    if (const auto month = mayBeDay_ && !day_ ? valueOf(kMonths, word) : std::nullopt) {
      day_ = std::exchange(month_, month);
      return;
    }
    if (!date_.weekday && (date_.weekday = valueOf(kDays, word).value_or(0))) return;
    if (!clock_) return;
    if (const auto hours = hasZone_ ? std::nullopt : valueOf(kZones, word)) {
      date_.zone = *hours * 100;
      hasZone_ = true;
    } else if (*clock_ < kHalfDay && TBLOCK::BlockCompareStr(word, "pm")) {
      *clock_ += kHalfDay;
    } else if (*clock_ >= kHalfDay && *clock_ < kHalfDay + 3600 && TBLOCK::BlockCompareStr(word, "am")) {
      *clock_ -= kHalfDay;
    }
  }

  // False when the date is there already.
  bool takeNumber(int32_t n) {
    const bool isMonth = !month_ && n >= 1 && n <= 12;
    if (isMonth && !day_ && yearFirst_) {
      month_ = n;
      mayBeDay_ = true;
    } else if (!day_ && n >= 1 && n <= 31) {
      day_ = n;
    } else if (isMonth) {
      month_ = n;
    } else if (!year_) {
      yearFirst_ = !day_ && !month_ && n > 999;
      year_ = yearOf(n);
    } else {
      return !hasDate();
    }
    return true;
  }

  // h:m or h:m:s
  bool takeClock(TBLOCK word) {
    if (clock_) return false;
    uint32_t parts[3] = {}, count = 0;
    for (; word.ptr; ++count) {
      const TBLOCK part = TBLOCK::BlockBeforeChar(word, ':');
      if (count == 3 || !isNumber(part)) return false;
      parts[count] = static_cast<uint32_t>(TBLOCK::BlockToInt(part));
    }
    const auto [hour, minute, second] = parts;
    if (count == 3 && (hour > 23 || minute > 59 || second > 60)) return false;
    clock_ = static_cast<int32_t>(hour * 3600 + minute * 60 + second);
    if (!day_ || !month_ || (count == 2 && !year_)) date_.invalid = true;
    return true;
  }

  // dd/mm/yy or dd/mm/yyyy
  bool takeSlashDate(TBLOCK word) {
    if (day_ || month_ || year_ || (word.len != 8 && word.len != 10)) return false;
    const TBLOCK day = word.first(2), month = word.from(3).first(2), year = word.from(6);
    if (word[2] != '/' || word[5] != '/' || !isNumber(day) || !isNumber(month) || !isNumber(year))
      return false;
    day_ = TBLOCK::BlockToInt(day);
    month_ = TBLOCK::BlockToInt(month);
    year_ = TBLOCK::BlockToInt(year);
    if (*year_ < 100) *year_ += 2000;
    return true;
  }

  // +hhmm, behind a time also +hh:mm
  bool takeZone(TBLOCK word) {
    if (hasZone_ || word.len < 5 || !(BitChars[word.front()] & bitSign)) return false;
    const bool colon = clock_ && word.len == 6 && word[3] == ':';
    const TBLOCK hours = word.from(1).first(2), minutes = word.from(colon ? 4 : 3);
    if (minutes.len != 2 || !isNumber(hours) || !isNumber(minutes)) return false;
    const int32_t zone = TBLOCK::BlockToInt(hours) * 100 + TBLOCK::BlockToInt(minutes);
    if (zone > 2399) return false;
    date_.zone = word.front() == '-' ? -zone : zone;
    hasZone_ = true;
    if (!clock_) date_.invalid = true;
    return true;
  }

  // 29 February is there in every year, and is 1 March in some.
  bool isDay() const {
    constexpr int8_t lengths[] = {31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return hasDate() && *year_ >= 1970 && *year_ <= 2037 && *month_ >= 1 && *month_ <= 12 && *day_ >= 1 &&
           *day_ <= lengths[*month_ - 1];
  }

  void place() {
    mailtime_t midnight;
    if (!isDay() || !utcTime(*year_, *month_, *day_, 0, 0, 0, midnight)) {
      date_.invalid = true;
      return;
    }
    date_.utc = date_.local = midnight;
    if (!clock_) return;
    date_.zoneSeconds = date_.zone / 100 * 3600 + date_.zone % 100 * 60;
    // Hours have no limit in h:m, so the sum may wrap.
    const uint32_t local = static_cast<uint32_t>(midnight) + static_cast<uint32_t>(*clock_);
    date_.local = static_cast<mailtime_t>(local);
    date_.utc = static_cast<mailtime_t>(local - static_cast<uint32_t>(date_.zoneSeconds));
  }

  static constexpr int32_t kHalfDay = 12 * 3600;

  BLOCKDATE& date_;
  std::optional<int32_t> day_, month_, year_;
  std::optional<int32_t> clock_;  // seconds of the day
  bool hasZone_ = false;
  bool yearFirst_ = false;  // as in 2024-01-31
  bool mayBeDay_ = false;   // the month behind such a year, as in "2024 31 Jan"
};

struct Moment {
  int32_t year = 1970, month = 1, day = 1, hour = 0, minute = 0, second = 0;
};

struct PatternField {
  const char* name;  // with as many letters as the number has digits
  int32_t Moment::*value;
  int32_t least, most;
};

// The first one that the pattern begins with counts.
constexpr PatternField kDateFields[] = {
    {"yyyy", &Moment::year, 0, 9999}, {"yy", &Moment::year, 0, 99},   {"mm", &Moment::month, 1, 12},
    {"dd", &Moment::day, 1, 31},      {"d", &Moment::day, 0, 9},      {"hh", &Moment::hour, 0, 23},
    {"h", &Moment::hour, 0, 9},       {"nn", &Moment::minute, 0, 59}, {"ss", &Moment::second, 0, 59},
};

bool readMonthName(TBLOCK& text, int32_t& month) {
  for (const Name& n : kMonths) {
    if (!TBLOCK::EqualFolded(text.first(static_cast<uint32_t>(n.name.size())), toBlock(n.name))) continue;
    text.advance(static_cast<uint32_t>(n.name.size()));
    month = n.value;
    return true;
  }
  return false;
}

// Reads what the pattern begins with, and moves both behind it.
bool readField(TBLOCK& pattern, TBLOCK& text, Moment& moment) {
  if (TBLOCK::IsBlockPrefixedByStr(pattern, "mon")) {
    pattern.advance(3);
    return readMonthName(text, moment.month);
  }
  for (const PatternField& f : kDateFields) {
    if (!TBLOCK::IsBlockPrefixedByStr(pattern, f.name)) continue;
    const auto digits = static_cast<uint32_t>(std::strlen(f.name));
    int32_t& value = moment.*f.value;
    if (!ReadDateNumber(pattern, text, digits, value) || value < f.least || value > f.most) return false;
    if (f.most == 99) value += value < 70 ? 2000 : 1900;
    return true;
  }
  if (text.empty() || text.front() != pattern.front()) return false;
  pattern.advance(1);
  text.advance(1);
  return true;
}

}  // namespace

void BLOCKDATE::parseFrom(TBLOCK text) {
  clear();
  dateText = text;
  if (text.empty()) return;
  utc = local = -1;
  STR buffer;
  text = PlainDate(text, buffer).leftTrimmed();
  if (!text.empty() && text.back() == ')')
    if (const size_t comment = text.view().rfind('('); comment != std::string_view::npos)
      text.len = static_cast<uint32_t>(comment);
  DateReader(*this).read(text);
}

TBLOCK PlainDate(TBLOCK date, STR& buffer) {
  if (isAscii(date)) return date;
  buffer = STR(date);
  for (char& c : buffer) c = static_cast<char>(TBLOCK::AsciiConvTable[static_cast<uint8_t>(c)]);
  return buffer.block();
}

bool DecodeDateBlock(const char* pattern, TBLOCK text, mailtime_t& out) {
  out = 0;
  if (!pattern) return false;
  TBLOCK rest = toBlock(pattern);
  if (rest.len > text.len) return false;
  Moment at;
  while (!rest.empty())
    if (!readField(rest, text, at)) return false;
  return utcTime(at.year, at.month, at.day, at.hour, at.minute, at.second, out);
}

bool ReadDateNumber(TBLOCK& pattern, TBLOCK& text, uint32_t n, int32_t& value) {
  const TBLOCK digits = text.first(n);
  if (digits.len < n || !isNumber(digits)) return false;
  value = TBLOCK::BlockToInt(digits);
  text.advance(n);
  pattern.advance(n);
  return true;
}

char* tt2YYYYMM(const mailtime_t* time, char* buffer) {
  if (!time || !buffer) return nullptr;
  const time_t t = *time;
  std::tm local{};
  localtime_r(&t, &local);
  std::strftime(buffer, 7, "%Y%m", &local);
  return buffer;
}
