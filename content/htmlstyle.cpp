#include "content/htmlstyle.h"

#include <algorithm>
#include <bit>
#include <iterator>
#include <optional>
#include <string_view>

#include "content/cssnumber.h"
#include "core/compare.h"

using namespace std::literals;

namespace {

constexpr int16_t FontSizes[] = {7, 10, 12, 14, 18, 24, 36};  // of the sizes 1 to 7 of HTML
constexpr const char* FontSizeWords[] = {"xx-small", "x-small", "small",   "medium",
                                         "large",    "x-large", "xx-large"};
constexpr int32_t kLargestFont = 72;
constexpr int32_t kPageWidth = 1000;

using Value = std::optional<int32_t>;  // none: a browser passes over the declaration

// The address in "url(...)"; false when the value has none.
bool cutImageUrl(TBLOCK value, TBLOCK& url) {
  constexpr std::string_view opening = "url(";
  const int64_t at = TBLOCK::FindFolded(value, toBlock(opening));
  if (at < 0) return false;
  value.advance(static_cast<uint32_t>(at + opening.size()));
  const auto isStop = [](uint8_t c) { return BitChars[c] & (bitParenthesis | bitWhiteSpace); };
  while (!value.empty() && isStop(value.front())) value.advance(1);
  bool quoted = false;
  const uint8_t* stop = std::find_if(value.begin(), value.end(), [&](uint8_t c) {
    quoted ^= c == '"';
    return isStop(c) && !quoted;
  });
  url = value.first(static_cast<uint32_t>(stop - value.begin()));
  while (!url.empty() && BitChars[url.front()] & (bitWhiteSpace | bitQuote)) url.advance(1);
  while (!url.empty() && BitChars[url.back()] & (bitWhiteSpace | bitQuote)) --url.len;
  return true;
}

// Trims a style text and removes the quotes around it.
void unwrap(TBLOCK& style) {
  style = style.trimmed();
  if (style.len > 1 && style.front() == style.back() && BitChars[style.front()] & bitQuote)
    style = style.first(style.len - 1).from(1);
}

// --- Values ---

Value readColor(TBLOCK value) {
  if (isAnyOf(value, {"inherit", "currentcolor", "unset"})) return kSameColor;
  const int32_t color = ParseCssColor(value);
  return color < 0 ? Value() : color;
}

// The next word; blanks in parentheses part none.
TBLOCK cutWord(TBLOCK& value) {
  value = value.leftTrimmed();
  int32_t depth = 0;
  return cutBefore(value, [&](uint8_t c) {
    depth += (c == '(') - (c == ')');
    return depth <= 0 && BitChars[c] & bitWhiteSpace;
  });
}

// The colour among the words of a background.
Value findColor(TBLOCK background) {
  for (TBLOCK word; !(word = cutWord(background)).empty();)
    if (const int32_t color = BitChars[word.front()] & bitDigit ? -1 : ParseCssColor(word); color >= 0)
      return color;
  return std::nullopt;
}

Value readLength(TBLOCK value) {
  const auto number = cutCssNumber(value);
  if (!number || !value.empty()) return std::nullopt;
  const int32_t points = number->thousandths / 1000;
  if (number->hasUnit("%") || number->hasUnit("vw")) return points * (kPageWidth / 100);
  if (number->hasUnit("em") || number->hasUnit("rem")) return number->thousandths / 1000 * 16;
  return number->thousandths > 0 && !points ? 1 : points;
}

// What "1px 2px 3px 4px" says of a side, counted from the top on.
template <uint32_t side>
Value readSide(TBLOCK value) {
  TBLOCK sides[4];
  uint32_t count = 0;
  for (TBLOCK next; count < 4 && !(next = nextWord(value, bitWhiteSpace)).empty();) sides[count++] = next;
  return count ? readLength(sides[side < count ? side : count == 1 ? 0 : side % 2]) : std::nullopt;
}

// The number in the first place behind a parenthesis.
std::optional<CssNumber> firstArgument(TBLOCK value) {
  const int64_t open = value.find('(');
  value = value.from(static_cast<uint32_t>(open + 1));
  return open < 0 ? std::nullopt : cutCssNumber(value);
}

// Whether a box is moved off the page, or made nothing.
Value readTransform(TBLOCK value) {
  const auto number = firstArgument(value);
  if (!number) return 0;
  if (TBLOCK::IsBlockPrefixedByStr(value, "scale")) return number->thousandths < 50;
  return TBLOCK::IsBlockPrefixedByStr(value, "translate") && number->thousandths <= -900'000;
}

// Whether nothing is left of a box.
Value readClip(TBLOCK value) {
  const auto number = firstArgument(value);
  if (!number) return 0;
  if (TBLOCK::IsBlockPrefixedByStr(value, "inset")) return number->hasUnit("%") && number->share() >= 500;
  return isAnyOf(textBefore(value, '('), {"rect", "circle"}) && number->thousandths <= 1000;
}

Value readFontSize(TBLOCK value) {
  for (uint32_t i = 0; i < std::size(FontSizes); ++i)
    if (TBLOCK::BlockCompareStr(value, FontSizeWords[i])) return FontSizes[i];
  if (TBLOCK::BlockCompareStr(value, "smaller")) return -83;
  if (TBLOCK::BlockCompareStr(value, "larger")) return -120;
  const auto number = cutCssNumber(value);
  if (!number || !value.empty() || number->thousandths < 0) return std::nullopt;
  const bool isRelative = number->hasUnit("%") || number->hasUnit("em") || number->hasUnit("ex");
  if (isRelative) return -std::min(number->share() / 10, 10'000);
  const int32_t scale = number->hasUnit("rem") ? 16 : 1;
  return std::min((std::min(number->thousandths, 100'000) * scale + 500) / 1000, kLargestFont);
}

// The size in "bold 12px/1.5 Arial".
Value readFont(TBLOCK value) {
  for (TBLOCK word; !(word = nextWord(value, bitWhiteSpace)).empty();) {
    word = textBefore(word, '/');
    const Value size = readFontSize(word);
    if (size && (*size <= 0 || !word.all(bitDigit))) return size;  // other numbers alone are weights
  }
  return std::nullopt;
}

Value readDisplay(TBLOCK value) {
  if (TBLOCK::BlockCompareStr(value, "none")) return sdNone;
  if (isAnyOf(value, {"inline", "contents", "initial", "unset"})) return sdInline;
  if (TBLOCK::IsBlockPrefixedByStr(value, "inline-")) return sdInlineBlock;
  if (TBLOCK::BlockCompareStr(value, "table-cell")) return sdCell;
  if (isAnyOf(value, {"block", "flex", "grid", "list-item", "flow-root"}) ||
      TBLOCK::IsBlockPrefixedByStr(value, "table"))
    return sdBlock;
  return std::nullopt;
}

Value readOpacity(TBLOCK value) {
  const auto number = cutCssNumber(value);
  return number ? Value(number->share()) : std::nullopt;
}

struct Word {
  std::string_view word;
  int32_t value;
};
constexpr Word kVisibilities[] = {{"visible", 0}, {"hidden", 1}, {"collapse", 1}, {"inherit", -1}};
constexpr Word kOverflows[] = {{"visible", 0}, {"hidden", 1}, {"clip", 1}, {"auto", 1}, {"scroll", 1}};
constexpr Word kPositions[] = {{"static", 0}, {"relative", 1}, {"sticky", 1}, {"absolute", 2}, {"fixed", 2}};
constexpr Word kFloats[] = {{"none", 0}, {"left", 1}, {"right", 1}};
constexpr Word kDirections[] = {{"ltr", 0}, {"rtl", 1}, {"inherit", -1}};
constexpr Word kOverrides[] = {{"normal", 0},    {"embed", 0},         {"isolate", 0},
                               {"plaintext", 0}, {"bidi-override", 1}, {"isolate-override", 1}};

template <const auto& words>
Value readWord(TBLOCK value) {
  for (const Word& known : words)
    if (TBLOCK::EqualFolded(value, toBlock(known.word))) return known.value;
  return std::nullopt;
}

// --- Properties ---

struct Property {
  std::string_view name;
  StyleProp prop;
  Value (*read)(TBLOCK);
};
constexpr Property kProperties[] = {
    {"color", spColor, readColor},
    {"background-color", spBackground, readColor},
    {"font-size", spFontSize, readFontSize},
    {"font", spFontSize, readFont},
    {"display", spDisplay, readDisplay},
    {"visibility", spInvisible, readWord<kVisibilities>},
    {"opacity", spOpacity, readOpacity},
    {"height", spHeight, readLength},
    {"max-height", spMaxHeight, readLength},
    {"width", spWidth, readLength},
    {"max-width", spMaxWidth, readLength},
    {"left", spLeft, readLength},
    {"top", spTop, readLength},
    {"margin-left", spMarginLeft, readLength},
    {"margin", spMarginLeft, readSide<3>},
    {"margin-right", spGap, readLength},
    {"padding", spGap, readSide<1>},
    {"padding-left", spGap, readLength},
    {"padding-right", spGap, readLength},
    {"margin-top", spMarginTop, readLength},
    {"text-indent", spIndent, readLength},
    {"overflow", spCuts, readWord<kOverflows>},
    {"overflow-x", spCuts, readWord<kOverflows>},
    {"overflow-y", spCuts, readWord<kOverflows>},
    {"transform", spMovedOff, readTransform},
    {"clip", spClipped, readClip},
    {"clip-path", spClipped, readClip},
    {"position", spPosition, readWord<kPositions>},
    {"float", spFloat, readWord<kFloats>},
    {"direction", spRightToLeft, readWord<kDirections>},
    {"unicode-bidi", spOverride, readWord<kOverrides>},
};
constexpr std::string_view kBackground = "background", kBackgroundImage = "background-image";

// Whether a property of that length begins with that letter, by which most others are passed over.
constexpr auto startsByLength = [] {
  std::array<uint32_t, 17> starts{};
  const auto add = [&](std::string_view name) { starts[name.size()] |= 1u << (name.front() & 31); };
  for (const Property& property : kProperties) add(property.name);
  add(kBackground);
  add(kBackgroundImage);
  return starts;
}();

// Cuts off "!important".
bool cutImportant(TBLOCK& value) {
  const int64_t mark = value.find('!');
  if (mark < 0 ||
      !TBLOCK::BlockCompareStr(value.from(static_cast<uint32_t>(mark) + 1).trimmed(), "important"))
    return false;
  value = value.first(static_cast<uint32_t>(mark)).rightTrimmed();
  return true;
}

}  // namespace

bool GetFirstStyleProp(StyleCursor& style, TBLOCK& name, TBLOCK& value) {
  unwrap(style);
  return GetNextStyleProp(style, name, value);
}

bool GetNextStyleProp(StyleCursor& style, TBLOCK& name, TBLOCK& value) {
  TBLOCK& rest = style;
  rest = rest.leftTrimmed();
  while (!rest.empty() && rest.front() == ';') rest = rest.from(1).leftTrimmed();
  while (rest.view().starts_with("/*")) {
    const size_t end = style.noCommentEnd ? std::string_view::npos : rest.view().find("*/");
    style.noCommentEnd = end == std::string_view::npos;
    rest.advance(style.noCommentEnd ? 2 : static_cast<uint32_t>(end) + 2);
  }
  unwrap(rest);
  const int64_t end = rest.findUnquoted(';');
  const TBLOCK declaration = end < 0 ? rest : rest.first(static_cast<uint32_t>(end));
  rest.advance(declaration.len + 1);
  name = textBefore(declaration, ':');
  value = declaration.from(name.len + 1).trimmed();
  name = name.trimmed();
  return !name.empty();
}

void Style::set(StyleProp prop, int32_t value, uint32_t rank) {
  if (has(prop) && ranks_[prop] > rank) return;
  set_ |= 1u << prop;
  values_[prop] = value;
  ranks_[prop] = rank;
}

void Style::add(const Style& other, uint32_t rank) {
  for (uint32_t rest = other.set_; rest; rest &= rest - 1) {
    const auto prop = static_cast<StyleProp>(std::countr_zero(rest));
    set(prop, other.values_[prop], other.ranks_[prop] | rank);
  }
}

void Style::read(WBLOCK declarations, uint32_t rank) {
  BlankComments(declarations);
  TBLOCK text = declarations, name, value;
  unwrap(text);
  for (StyleCursor rest(text); !rest.empty();)
    if (GetNextStyleProp(rest, name, value)) declare(name, value, rank);
}

void Style::declare(TBLOCK name, TBLOCK value, uint32_t rank) {
  if (name.len >= startsByLength.size() || !(startsByLength[name.len] >> (name.front() & 31) & 1)) return;
  if (cutImportant(value)) rank |= kImportantStyle;
  const bool isBackground = TBLOCK::EqualFolded(name, toBlock(kBackground));
  if (isBackground || TBLOCK::EqualFolded(name, toBlock(kBackgroundImage))) {
    // Of what can't be read no more is known than of an image.
    const Value color = isBackground ? findColor(value) : std::nullopt;
    const bool hasImage = cutImageUrl(value, imageUrl) || TBLOCK::BlockContainsStr(value, "gradient(");
    set(spImage, hasImage || (!color && value.find('(') >= 0), rank);
    if (isBackground) set(spBackground, color.value_or(kClearColor), rank);
    return;
  }
  const auto* const property = std::ranges::find_if(
      kProperties, [&](const Property& p) { return TBLOCK::EqualFolded(name, toBlock(p.name)); });
  if (property == std::end(kProperties)) return;
  if (const Value read = property->read(value)) set(property->prop, *read, rank);
}

const Style& KnownStyles::get(WBLOCK text) {
  uint32_t hash = text.len;
  for (uint32_t i = 0; i < 8 && text.len; ++i) hash = hash * 31 + text[uint64_t{text.len} * i / 8];
  Entry& entry = entries_[(hash ^ hash >> 8) % entries_.size()];
  if (!entry.text.equals(text)) {
    entry = {text, {}};
    entry.style.read(text, kInlineStyle);
  }
  return entry.style;
}

void KnownStyles::clear() {
  for (Entry& entry : entries_) entry.text = {};
}

void BlankComments(WBLOCK style) {
  constexpr auto npos = std::string_view::npos;
  const std::string_view text = style.view();
  for (size_t start = 0; (start = text.find("/*", start)) != npos;) {
    const size_t close = text.find("*/", start + 2), end = close == npos ? text.size() : close + 2;
    std::fill(style.ptr + start, style.ptr + end, ' ');
    start = end;
  }
}

void ParseHtmlFontSize(TBLOCK text, int16_t& size) {
  const bool relative = !text.empty() && BitChars[text.front()] & bitSign;
  const TBLOCK digits = text.from(relative);
  if (digits.empty() || !digits.all(bitDigit)) return;
  const int64_t index = int64_t{TBLOCK::BlockToInt(text)} + (relative ? 3 : 0);
  size = FontSizes[std::clamp<int64_t>(index, 1, std::size(FontSizes)) - 1];
}
