// The part of TKwObj that compiles source text.
#include <algorithm>
#include <charconv>

#include "compiler/tkwobj.h"
#include "core/ascii.h"

namespace {

struct SectionMark {
  char mark;
  KwKind kind;
  uint16_t flags;
};
// A name with none of these characters is a section of keyword lines, since kwKeywords is 0 and
// AddSection starts with a zeroed record. '#' and '$' both give kwStrings and differ only in
// kwHashed.
constexpr SectionMark kSectionMarks[] = {
    {'!', kwRegexes, 0},      {'#', kwStrings, 0},       {'$', kwStrings, kwHashed},
    {'%', kwLiterals, 0},     {'&', kwSectionList, 0},   {'*', kwDigests, kwHashed},
    {':', kwNamedRegexes, 0}, {'@', kwSortedDigests, 0}, {'^', kwRules, 0},
};

const SectionMark* markOf(TBLOCK name) {
  const auto* mark =
      std::find_if(std::begin(kSectionMarks), std::end(kSectionMarks),
                   [&](const SectionMark& m) { return !name.empty() && m.mark == name.front(); });
  return mark == std::end(kSectionMarks) ? nullptr : mark;
}

// The next run of bytes with no bit of `separators`; `rest` moves behind it. Empty at the end.
TBLOCK nextPiece(TBLOCK& rest, uint32_t separators) {
  while (!rest.empty() && BitChars[rest.front()] & separators) rest.advance(1);
  uint32_t n = 0;
  while (n < rest.len && !(BitChars[rest[n]] & separators)) ++n;
  const TBLOCK piece = rest.first(n);
  rest.advance(n);
  return piece;
}

bool beginsScore(TBLOCK line) {
  return line.len > 1 && line.front() == '<' && isDigit(line[1]);
}

constexpr uint32_t kWordSeparators = bitDash | bitWhite | bitQuote;

// `text` is a copy, so nextPiece moves only that and the caller's view stays put. Text made of
// separators alone, like "-" or "||", has no words.
bool hasWords(TBLOCK text) {
  return !nextPiece(text, kWordSeparators | bitPipe).empty();
}

// True for "(~-)", where the first character outside the set is the ")" at index 3; false for
// "()", where it stands at index 1.
bool beginsOptions(TBLOCK line) {
  if (line.empty() || line.front() != '(') return false;
  const size_t end = line.view().find_first_not_of("-%&+/^~!=", 1);
  return end != std::string_view::npos && end > 1 && line.view()[end] == ')';
}

// "(" letters ")" at the start of a keyword line.
uint16_t parseLineOptions(TBLOCK& line) {
  if (line.empty() || line.front() != '(') return 0;
  const int64_t close = line.find(')');
  if (close < 0) return 0;
  uint32_t options = 0;
  // The "(" is among these characters but matches no case. Neither does an unknown letter, which
  // is cut off with the rest and sets nothing.
  for (const uint8_t c : line.first(static_cast<uint32_t>(close))) {
    switch (c) {
      case '-':
        options |= moMissing;
        break;
      case '%':
        options |= moPermut;
        break;
      case '&':
        options |= moDouble;
        break;
      case '+':
        options |= moUseless;
        break;
      case '/':
        options |= moSplit;
        break;
      case '^':
        options |= moFinalUseless;
        break;
      case '~':
        options |= moNear;
        break;
      // '!' and '=' set the whole value instead of adding to it, so their place counts: "(+=)"
      // gives 0x330, without moUseless, and "(=+)" gives 0x370, with it.
      case '!':
        options = moTips;
        break;
      case '=':
        options = moPermut | moNear | moDouble | moBroken;
        break;
    }
  }
  line = line.from(static_cast<uint32_t>(close) + 1).leftTrimmed();
  return static_cast<uint16_t>(options);
}

// Reads items like "text",$4d,77. False at the first malformed one.
bool parseLiteral(TBLOCK text, std::string& bytes) {
  while (!text.empty()) {
    const uint8_t c = text.front();
    if (BitChars[c] & bitQuote) {
      text.advance(1);
      // Only the same quote character ends the text, so "it's" in double quotes keeps its
      // apostrophe. An unclosed quote takes the rest of the line.
      const int64_t end = text.find(c);
      const TBLOCK quoted = end < 0 ? text : text.first(static_cast<uint32_t>(end));
      bytes += quoted.view();
      text.advance(quoted.len + 1);
    } else if (c == '$') {
      text.advance(1);
      uint32_t value = 0, digits = 0;
      for (; digits < 2 && !text.empty() && BitChars[text.front()]; ++digits, text.advance(1))
        value = value * 16 + TBLOCK::Hexatable[text.front()];
      if (!digits) return false;
      bytes += static_cast<char>(value);
    } else if (isDigit(c)) {
      uint32_t value = 0;
      for (; !text.empty() && isDigit(text.front()); text.advance(1)) {
        value = value * 10 + (text.front() - '0');
        // Tested after each digit, so `value` can't overflow: "300" fails at its third digit.
        if (value > 255) return false;
      }
      bytes += static_cast<char>(value);
    } else if (c == ',' || c == '#') {
      text.advance(1);
    } else {
      return false;
    }
  }
  return true;
}

// The key of a keyword line by its first word; 0 when the word may begin with anything.
uint8_t keyOf(TBLOCK word) {
  const bool isOptional = !word.empty() && word.back() == '?';  // or a name
  if (word.empty() || word.equals(toBlock("@")) || word.equals(toBlock("@@")) || isOptional) return 0;
  // For a word like "\*star" the key comes from the character behind the backslash; a lone
  // backslash is its own key.
  const uint8_t key = KeyTable[word.front() == '\\' && word.len > 1 ? word[1] : word.front()];
  return key == '*' || key == '~' ? 0 : key;
}

}  // namespace

TBLOCK NameWithoutKind(TBLOCK name) {
  return markOf(name) ? name.from(1) : name;
}

// `signAlone` is the value of a lone "+" or "-". `value` is written only when the result is true,
// so a caller's default survives a failure.
bool TKwObj::ReadNumber(TBLOCK text, int32_t signAlone, int32_t& value) {
  if (text.empty()) return false;
  const bool negative = text.front() == '-';
  const std::string_view digits = text.from(negative || text.front() == '+').view();
  if (digits.empty()) {
    value = signAlone;
    return true;
  }
  // from_chars accepts a minus by itself: without this test "--5" would pass and give 5.
  if (!isDigit(static_cast<uint8_t>(digits.front()))) return false;
  int64_t number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  // Anything behind the digits fails too. The limit is tested before the sign is applied, so
  // 2147483647 passes with either sign and -2147483648 is refused.
  if (error != std::errc() || end != digits.data() + digits.size() || number > INT32_MAX) return false;
  value = static_cast<int32_t>(negative ? -number : number);
  return true;
}

// Returns the number of source lines, including those that were dropped as malformed. 0 can mean a
// refused name or an empty patch, but also an empty section, which is added all the same.
uint32_t TKwObj::AddSection(TBLOCK name, const TBLOCKVECT& lines, bool patch) {
  remarks_.clear();
  if (name.empty() || (patch && !lines.count())) return 0;
  TQKSECTION section{};
  if (const SectionMark* mark = markOf(name)) {
    section.kind = mark->kind;
    section.flags = mark->flags;
  }
  const SectionName digest(NameWithoutKind(name));
  if (!digest.valid()) return 0;

  patchMode_ = patch;
  // A patch loses the flags of its kind, so one for a "$" section isn't kwHashed, and its name
  // doesn't go into names_.
  if (patch)
    section.flags = kwPatch;
  else
    names_.insert(digest.digest());
  section.nameOffset = AddBlock({16, digest.digest().data()});
  section.nameLength = 16;
  const bool digestArray = section.kind == kwSortedDigests && !patch;
  // The name's digest went into the pool just before, so the array begins behind it. Taking the
  // offset any earlier would make the name its first entry.
  section.firstLine = digestArray ? static_cast<uint32_t>(pool_.size()) : lineCount();

  // The counter is a member so that a remark made deep in the line methods can tell its line.
  for (currentLine_ = 0; currentLine_ < lines.count(); ++currentLine_) {
    const TBLOCK line = lines[currentLine_];
    if (section.kind == kwKeywords)
      AddPatternLine(line);
    else if (section.kind == kwLiterals)
      AddLitteralLine(line);
    else if (digestArray)
      AddSortedMd5Line(line);
    else
      AddStringLine(line, static_cast<KwKind>(section.kind));
  }

  if (digestArray) {
    section.lineCount = lines.count();
    auto* digests = reinterpret_cast<Digest*>(pool_.data() + section.firstLine);
    // AddSortedMd5Line puts 16 bytes into the pool for each line and nothing else, so the array
    // has no gaps and can be sorted in place.
    std::sort(digests, digests + section.lineCount);
  } else {
    // Counted from the line table and not from the source, because a malformed literal leaves no
    // record.
    section.lineCount = lineCount() - section.firstLine;
  }
  sections_.push_back(section);
  // One entry for each section, so both vectors share their index.
  origins_.push_back(images_);
  return lines.count();
}

// What all lines begin with: the patch action and the escapes. `line` becomes a view of the resolved text,
// good until the next line.
TQKLINE TKwObj::BeginLine(TBLOCK& line) {
  TQKLINE record{};
  // The index that the record gets if it is the next one added. No other line may be added in
  // between: setupKeywords refuses an image whose ids differ from the indexes.
  record.id = lineCount();
  if (patchMode_) {
    record.patchAction = GetPatchDicoAction(line);
    if (!record.patchAction) Remember(Remark::noPatchAction);
  }
  // The trimmed text serves only this test. The line keeps its blanks, so " <5>abc" has no score
  // and "<5>" stays in its text.
  const TBLOCK text = line.leftTrimmed();
  if (text.len != line.len && (text.view().starts_with('#') || beginsScore(text)))
    Remember(Remark::blankInFront);
  line = UnspecialiseLine(line);
  return record;
}

void TKwObj::EndStringLine(TQKLINE& record, TBLOCK text) {
  if (text.empty()) Remember(Remark::noText);
  record.flags |= KWLINEFLAGSTRING;
  record.first = AddBlock(text);
  record.count = text.len;
  lines_.push_back(record);
}

// Drops one backslash before "#", "$" or "[" at the very start, and the one in each "\;":
// "(a=\;b\;)" becomes "(a=;b;)". Other backslashes stay.
TBLOCK TKwObj::UnspecialiseLine(TBLOCK line) {
  if (line.len > 1 && line[0] == '\\' && (line[1] == '#' || line[1] == '$' || line[1] == '['))
    line.advance(1);
  lineText_.clear();
  for (uint32_t i = 0; i < line.len; ++i)
    if (line[i] != '\\' || i + 1 == line.len || line[i + 1] != ';') lineText_ += static_cast<char>(line[i]);
  return toBlock(lineText_);
}

// "<" score ">" at the start of a line. One that can't be read stays part of the text.
bool TKwObj::ParseLineScore(TBLOCK& line, TQKLINE& record) const {
  if (line.empty() || line.front() != '<') return true;
  const int64_t close = line.find('>');
  // Without a ">", "<5 free" counts as a score that can't be read, but "<b" as plain text.
  if (close < 0) return !beginsScore(line);
  TBLOCK value = line.first(static_cast<uint32_t>(close)).from(1);
  const bool multi = !value.empty() && value.front() == '&';
  if (multi) value.advance(1);
  if (!ReadNumber(value, 100, record.score)) {
    const auto named = values.find(value.view());
    if (value.empty() || named == values.end()) return false;
    record.score = named->second;
  }
  // Set only after the score was read, so a failure leaves the record as it was.
  if (multi) record.flags |= KWLINEFLAGMULTI;
  line = line.from(static_cast<uint32_t>(close) + 1).leftTrimmed();
  return true;
}

void TKwObj::AddStringLine(TBLOCK line, KwKind kind) {
  TQKLINE record = BeginLine(line);
  // Patches of sorted digests get here too. They take no score, since AddSortedMd5Line hashes
  // "<5>c" as a whole and the digests have to agree.
  if (kind != kwSortedDigests && !ParseLineScore(line, record)) Remember(Remark::unreadScore);
  if (kind == kwDigests || kind == kwSortedDigests) {
    const Digest digest = MD5::digest(line);
    EndStringLine(record, {16, digest.data()});
  } else {
    EndStringLine(record, line);
  }
}

bool TKwObj::AddLitteralLine(TBLOCK line) {
  TQKLINE record = BeginLine(line);
  if (!ParseLineScore(line, record)) Remember(Remark::unreadScore);
  std::string bytes;
  // Bytes read before the malformed item are dropped with the line.
  if (!parseLiteral(line, bytes)) {
    Remember(Remark::droppedLine);
    return false;
  }
  EndStringLine(record, toBlock(bytes));
  return true;
}

void TKwObj::AddSortedMd5Line(TBLOCK line) {
  // Called for the escapes and remarks alone. The record is thrown away, as these digests have no
  // lines.
  BeginLine(line);
  const Digest digest = MD5::digest(line);
  AddBlock({16, digest.data()});
}

void TKwObj::AddPatternLine(TBLOCK line) {
  TQKLINE record = BeginLine(line);
  record.score = 100;
  // Options and line flags share this field. Options begin at 0x10, and ParseLineScore adds
  // KWLINEFLAGMULTI below them: "(~-)<&40>" gives 0x91. Assigned after the score, they would wipe
  // out that bit.
  record.flags = parseLineOptions(line);
  // A "(" that is still in front was never closed or opens a second group. Such a line isn't
  // reported as lateOptions as well.
  const bool unread = !line.empty() && line.front() == '(';
  if (unread) Remember(Remark::unreadOptions);
  if (!ParseLineScore(line, record)) Remember(Remark::unreadScore);
  if (!unread && beginsOptions(line)) Remember(Remark::lateOptions);
  record.first = static_cast<uint32_t>(terms_.size());

  bool oneStart = true;
  uint8_t op = '+';
  while (!line.empty()) {
    uint32_t n = 0;
    while (n < line.len && !(BitChars[line[n]] & bitKeyword)) ++n;
    const TBLOCK term = line.first(n);
    if (hasWords(term)) {
      // `op` changes only behind a term with words, so the first operator of a run counts:
      // "2nd,+>money" joins with ','. Operators before the first words are skipped, and the first
      // term gets '+'.
      const bool same = AddAnd(term, record.count ? op : '+');
      // Only the first term decides whether the line can have a key; the result for later terms is
      // ignored.
      if (!record.count++) oneStart = same;
      if (n < line.len) op = line[n];
    }
    line.advance(n + 1);
  }
  if (!record.count) Remember(Remark::noText);
  if (oneStart) record.key = LineKey(record);
  lines_.push_back(record);
}

// Adds a term; whether all its alternatives begin with the same character.
bool TKwObj::AddAnd(TBLOCK term, uint8_t op) {
  TQKTERM record{static_cast<uint32_t>(alternatives_.size()), 0, op, {}};
  bool same = true;
  uint8_t start = 0;
  for (TBLOCK alternative; !(alternative = nextPiece(term, bitPipe)).empty();) {
    if (!hasWords(alternative)) continue;
    // Compares the first characters themselves, quotes included. Accents don't matter: "eclair"
    // and "\xC9pice" both begin with 'E'.
    const uint8_t first = TBLOCK::UpperConvTable[alternative.front()];
    if (record.count && first != start) same = false;
    start = first;
    AddOr(alternative);
    ++record.count;
  }
  terms_.push_back(record);
  return same;
}

void TKwObj::AddOr(TBLOCK alternative) {
  TQKALT record{static_cast<uint32_t>(words_.size()), 0};
  // The count grows with words_, so the words of an alternative stand in a row from record.first.
  for (TBLOCK word; !(word = nextPiece(alternative, kWordSeparators)).empty(); ++record.count)
    words_.push_back({AddBlock(word), word.len});
  alternatives_.push_back(record);
}

// The key that the first words of all alternatives share, 0 for none.
uint8_t TKwObj::LineKey(const TQKLINE& line) const {
  // Without terms, line.first points behind the table or, later, at a term of another line.
  if (!line.count) return 0;
  const TQKTERM& term = terms_[line.first];
  // -1 means that no alternative was seen yet; 0 is a real result. "'free|'cheap" passes AddAnd
  // because both begin with a quote, but the keys F and C differ here, which gives 0.
  int key = -1;
  for (uint32_t i = 0; i < term.count; ++i) {
    const TQKALT& alternative = alternatives_[term.first + i];
    const uint8_t own = alternative.count
                            ? keyOf(Text(words_[alternative.first].offset, words_[alternative.first].length))
                            : 0;
    if (key >= 0 && own != key) return 0;
    key = own;
  }
  return key < 0 ? 0 : static_cast<uint8_t>(key);
}
