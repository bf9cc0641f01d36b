/*
 * Turns CSS declarations into numbered properties with plain integer values, from which it can be
 * judged whether text is hidden or shown. Style::read() cleans the text in place, parts it with
 * GetNextStyleProp() and passes name and value to declare(), which finds the rows of that name in
 * kProperties and lets their readers turn the value into a number. set() keeps the value of the
 * highest rank, and the later one among equals. What can't be read for certain ends as bits in
 * doubts. An empty Value leaves earlier declarations standing, while kNoValue replaces them.
 */
#include "content/htmlstyle.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <string_view>

#include "content/cssnumber.h"
#include "content/styledoubts.h"
#include "content/url.h"
#include "core/asciirun.h"
#include "core/byteset.h"
#include "core/compare.h"

namespace {

constexpr int16_t FontSizes[] = {7, 10, 12, 14, 18, 24, 36};  // of the sizes 1 to 7 of HTML
// Runs parallel to FontSizes: readFontSize() uses one index for both, so they need the same length
// and order.
constexpr const char* FontSizeWords[] = {"xx-small", "x-small", "small",   "medium",
                                         "large",    "x-large", "xx-large"};
constexpr int32_t kFarthest = 100'000'000;

// The address in "url(...)"; false when the value has none.
bool cutImageUrl(TBLOCK value, TBLOCK& url) {
  constexpr std::string_view opening = "url(";
  const int64_t at = syntax::find(value, opening);
  // The caller's url stays as it was when there is no address.
  if (at < 0) return false;
  value.advance(static_cast<uint32_t>(at + opening.size()));
  const auto isStop = [](uint8_t c) { return BitChars[c] & (bitParenthesis | bitWhiteSpace); };
  while (!value.empty() && isStop(value.front())) value.advance(1);
  // Within double quotes blanks and parentheses belong to the address. After the opening of url("a
  // b.png") the scan passes the blank, stops at the closing parenthesis, and the quotes are
  // stripped below, which leaves a b.png.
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
  // The length test keeps a lone quote from counting as both opening and closing one.
  if (style.len > 1 && style.front() == style.back() && BitChars[style.front()] & bitQuote)
    style = style.first(style.len - 1).from(1);
}

// --- Values: none for a declaration that browsers pass over, as some are but on old pages ---

using Value = std::optional<int32_t>;

Value readColor(TBLOCK value, bool isOldPage) {
  // The declaration counts but names no colour of its own, so it gives kNoValue and not an empty
  // Value, and replaces an earlier colour.
  if (syntax::isSame(value, "currentcolor")) return kNoValue;
  // Hexadecimal digits without "#", such as "ff0000", are a colour on old pages alone; elsewhere
  // the declaration is passed over.
  const int32_t color = isOldPage || !value.all(bitHexa) ? ParseCssColor(value) : -1;
  return color < 0 ? Value() : color;
}

// The next word; blanks in parentheses part none.
TBLOCK cutWord(TBLOCK& value) {
  value = value.leftTrimmed();
  int32_t depth = 0;
  return cutBefore(value, [&](uint8_t c) {
    // In "rgb(1, 2, 3) none" the depth is 1 at the inner blanks, so the first word is "rgb(1, 2,
    // 3)". A stray closing parenthesis makes the depth negative, where blanks still part words.
    depth += (c == '(') - (c == ')');
    return depth <= 0 && BitChars[c] & bitWhiteSpace;
  });
}

bool isOfBackground(TBLOCK word) {
  word = textBefore(word, '/');  // "center/cover"
  // What doesn't start with a letter, such as "50%" or a comma, passes as a position, a size or a
  // separator. So it is mostly unknown words that make a background unknown.
  return word.empty() || !isAny(word.front(), bitAlpha) || syntax::beginsWith(word, "url(") ||
         syntax::isAnyOf(
             word, {"no-repeat", "repeat", "repeat-x", "repeat-y",   "space",       "round",       "scroll",
                    "fixed",     "local",  "top",      "left",       "right",       "bottom",      "center",
                    "auto",      "cover",  "contain",  "border-box", "padding-box", "content-box", "none"});
}

struct Background {
  // The default matters: declareBackground() sets it for a "background" without a colour, which so
  // takes back an earlier background colour.
  int32_t color = kClearColor;
  bool hasColor = false, isUnknown = false;
};

Background readBackground(TBLOCK value) {
  Background background;
  for (TBLOCK word; !(word = cutWord(value)).empty();) {
    // A word that starts with a digit is a position or size, as "0" or "50%", and must not be
    // tried as a colour.
    const int32_t color = isAny(word.front(), bitDigit) ? -1 : ParseCssColor(word);
    if (color >= 0)
      background = {color, true, background.isUnknown};
    else
      background.isUnknown |= !isOfBackground(word);
  }
  return background;
}

// Relative units have a fixed worth, since the surroundings aren't known here: an em counts as 16
// points and 100% as 1000 points. The empty name stands for numbers without unit.
struct Unit {
  std::string_view name;
  int32_t size;  // in hundredths of a point
};
constexpr Unit kUnits[] = {{"px", 100},    {"pt", 100},   {"em", 1600}, {"%", 1000},  {"rem", 1600},
                           {"vw", 1000},   {"vh", 1000},  {"in", 9600}, {"cm", 3780}, {"mm", 378},
                           {"pc", 1600},   {"q", 94},     {"ex", 800},  {"ch", 800},  {"", 100},
                           {"vmin", 1000}, {"vmax", 1000}};

// In points.
Value sizeOf(const CssNumber& number, bool isOldPage = false) {
  // Without a unit just zero is a length, except on old pages, where "12" means 12 points.
  if (number.unit.empty() && number.thousandths && !isOldPage) return std::nullopt;
  const auto* const unit =
      std::ranges::find_if(kUnits, [&](const Unit& u) { return number.hasUnit(u.name); });
  if (unit == std::end(kUnits)) return std::nullopt;
  // Thousandths times hundredths make the divisor 100,000, and adding half of it with the sign of
  // the number rounds to the nearest point. "2em" is 2000 * 1600 + 50,000 = 3,250,000, which gives
  // 32. The product needs 64 bits.
  const int64_t size =
      (int64_t{number.thousandths} * unit->size + (number.thousandths < 0 ? -50'000 : 50'000)) / 100'000;
  // A tiny size must not become zero, which would mean nothing at all: "0.3px" comes to 80,000 /
  // 100,000 = 0 and is raised to 1.
  return number.thousandths > 0 && !size ? 1 : static_cast<int32_t>(std::min<int64_t>(size, kFarthest));
}

// The number that is all of a value, also in "calc(1px)".
std::optional<CssNumber> readNumber(TBLOCK value) {
  constexpr std::string_view function = "calc(";
  if (!value.empty() && value.back() == ')' && syntax::beginsWith(value, function.data()))
    value = value.first(value.len - 1).from(function.size()).rightTrimmed();
  const auto number = cutCssNumber(value);
  // Anything left behind the number makes the value no number, so a sum such as "calc(1px + 2px)"
  // gives none and is left to mayMeanSomething().
  return value.empty() ? number : std::nullopt;
}

Value readLength(TBLOCK value, bool isOldPage) {
  // A number decides at once: with an unknown unit sizeOf() gives none, and the words below aren't
  // tried.
  if (const auto number = readNumber(value)) return sizeOf(*number, isOldPage);
  if (syntax::isAnyOf(value, {"auto", "none", "stretch"})) return kNoValue;
  for (const std::string_view vendor : {"-webkit-", "-moz-"})
    if (syntax::beginsWith(value, vendor)) value.advance(static_cast<uint32_t>(vendor.size()));
  const bool isKnown =
      syntax::isAnyOf(value, {"fit-content", "min-content", "max-content", "fill-available", "available"});
  return isKnown ? Value(kNoValue) : std::nullopt;
}

// Of a box. A share of an unknown height is none.
Value readSize(TBLOCK value, bool isOldPage) {
  const Value size = readLength(value, isOldPage);
  // Browsers refuse negative sizes. kNoValue is excepted so that "auto" passes, whatever number it
  // is.
  return size && *size < 0 && *size != kNoValue ? Value() : size;
}

Value readHeight(TBLOCK value, bool isOldPage) {
  if (value.empty() || value.back() != '%') return readSize(value, isOldPage);
  const auto number = readNumber(value);
  // A small share gives kAnyValue, which declare() turns into kSmallBox; a larger one, or one that
  // can't be read, says nothing of the height.
  return number && number->share() < 200 ? kAnyValue : kNoValue;
}

// Even a share of nothing may be enough.
Value readLeastHeight(TBLOCK value, bool isOldPage) {
  return !value.empty() && value.back() == '%' ? kAnyValue : readSize(value, isOldPage);
}

// What "1px 2px 3px 4px" says of a side, counted from the top on.
template <uint32_t side>
Value readSide(TBLOCK value, bool isOldPage) {
  // A single word holds for all sides. A function with blanks inside goes on below, where
  // cutWord() keeps it whole.
  if (!value.any(bitWhiteSpace)) return readLength(value, isOldPage);
  TBLOCK sides[4];
  uint32_t count = 0;
  for (TBLOCK next; count < 4 && !(next = cutWord(value)).empty();) sides[count++] = next;
  // Sides count from 0 for the top, clockwise to 3 for the left. A missing side takes that of the
  // one opposite: with "1px 2px 3px" the left has index 3, which isn't below the count, so 3 % 2 =
  // 1 gives the 2px of the right. A single word is used for each side.
  return readLength(sides[side < count ? side : count == 1 ? 0 : side % 2], isOldPage);
}

// "translate(1px, 2px)"
struct Function {
  TBLOCK name;
  // An argument that is no number, such as "auto", has an empty place here but is counted all the
  // same.
  std::optional<CssNumber> numbers[4];  // of its arguments
  uint32_t count = 0;                   // of these
};

// Without a name when there is none, or more than one.
Function readFunction(TBLOCK value) {
  Function function;
  const TBLOCK name = TBLOCK::BlockBeforeChar(value, '(');
  // The first closing parenthesis has to be the last character. "translate(1px) scale(2)" fails
  // this and comes back without a name, so that callers treat it as not understood.
  if (value.empty() || value.find(')') + 1 != value.len) return function;
  --value.len;
  // Arguments beyond the fourth are left unread, and the count stays at 4.
  while (function.count < std::size(function.numbers)) {
    TBLOCK argument = nextWord(value, bitWhiteSpace | bitComma);
    if (argument.empty()) break;
    function.numbers[function.count++] = cutCssNumber(argument);
  }
  function.name = name;
  return function;
}

// Whether a box is moved off the page, or made nothing.
Value readTransform(TBLOCK value, bool) {
  const Function function = readFunction(value);
  const bool isScale = syntax::isAnyOf(function.name, {"scale", "scalex", "scaley", "scale3d"});
  // Other functions, such as "rotate(45deg)", give none here. Their parenthesis then lets
  // mayMeanSomething() report them as possible, and declare() adds doubts.
  if (!isScale && !syntax::isAnyOf(function.name, {"translate", "translatex", "translatey", "translate3d"}))
    return syntax::isSame(value, "none") ? Value(0) : std::nullopt;
  // The result is 0 for a box that stays, kAnyValue for one that may be out of sight, and 1 for
  // one that surely is. One argument is enough for 1, whatever the others before it gave.
  Value moved = 0;
  for (const auto& number : function.numbers) {
    if (!number) continue;
    const int32_t size = isScale ? number->thousandths : sizeOf(*number).value_or(0);
    // "translate(-100%)" is taken as -1000 points and so is off the page. A scale is compared in
    // thousandths, so "scale(0.04)" is 40 and leaves nothing to see.
    if (isScale ? size < 50 : size <= -900) return 1;
    if (isScale ? size < 700 || size > 1500 : std::abs(size) > kNearby) moved = kAnyValue;
  }
  return moved;
}

// Whether nothing is left of a box.
Value readClip(TBLOCK value, bool isOldPage) {
  const Function function = readFunction(value);
  const auto& numbers = function.numbers;
  const auto size = [&](uint32_t i) {
    // Counting what can't be read as very far keeps an "auto" at the right or bottom from making
    // the box look empty.
    return numbers[i] ? sizeOf(*numbers[i], isOldPage).value_or(kFarthest) : kFarthest;
  };
  bool isNothing = false;
  if (syntax::isSame(function.name, "rect"))
    isNothing =
        function.count == 4 && numbers[0] && numbers[3] && (size(1) - size(3) <= 1 || size(2) - size(0) <= 1);
  else if (syntax::isSame(function.name, "inset"))
    isNothing = function.count == 1 && numbers[0] && numbers[0]->hasUnit("%") && numbers[0]->share() >= 500;
  else
    isNothing = syntax::isSame(function.name, "circle") && size(0) <= 1;
  if (isNothing) return 1;
  // Other shapes give none, and their parenthesis makes declare() treat them as doubtful.
  return syntax::isAnyOf(value, {"none", "auto"}) ? Value(0) : std::nullopt;
}

// Whether letters or words run into each other, or out of sight.
template <int32_t least, int32_t most>
Value readGap(TBLOCK value, bool) {
  const auto number = readNumber(value);
  if (!number) return syntax::isSame(value, "normal") ? Value(0) : std::nullopt;
  const Value size = sizeOf(*number);
  return size ? Value(*size < least || *size > most) : size;
}

Value readLineHeight(TBLOCK value, bool) {
  constexpr int32_t least = 5, most = 300, leastShare = 500, mostShare = 10'000;
  const auto number = readNumber(value);
  if (!number) return syntax::isSame(value, "normal") ? Value(0) : std::nullopt;
  if (number->thousandths < 0) return std::nullopt;
  // These are multiples of the font size, so the share is judged instead of points. In other units
  // "4px" is below the 5 points needed and gives 1.
  if (number->unit.empty() || number->hasUnit("%") || number->hasUnit("em"))
    return number->share() < leastShare || number->share() > mostShare;
  const Value size = sizeOf(*number);
  return size ? Value(*size < least || *size > most) : size;
}

// Sizes from 0 up are points, negative ones are percent of the size around the element: "smaller"
// is -83, and a size of 50% becomes -50. mayHide() and onlyHides() rely on the sign.
Value readFontSize(TBLOCK value, bool isOldPage) {
  for (uint32_t i = 0; i < std::size(FontSizes); ++i)
    if (syntax::isSame(value, FontSizeWords[i])) return FontSizes[i];
  if (syntax::isSame(value, "smaller")) return -83;
  if (syntax::isSame(value, "larger")) return -120;
  const auto number = readNumber(value);
  if (!number) return syntax::isAnyOf(value, {"xxx-large", "math"}) ? Value(kNoValue) : std::nullopt;
  if (number->thousandths < 0) return std::nullopt;
  const bool isRelative = number->hasUnit("%") || number->hasUnit("em") || number->hasUnit("ex");
  // Division by 10 turns the share into percent. A share of zero gives 0, which reads as a size of
  // no points and comes to the same.
  if (isRelative) return -std::min(number->share() / 10, 10'000);
  const Value size = sizeOf(*number, isOldPage);
  return size ? Value(std::min(*size, kLargestFont)) : size;
}

// The size in "bold 12px/1.5 Arial".
Value readFont(TBLOCK value, bool) {
  if (syntax::isAnyOf(value, {"caption", "icon", "menu", "message-box", "small-caption", "status-bar"}))
    return 13;
  for (TBLOCK word; !(word = nextWord(value, bitWhiteSpace)).empty();) {
    word = textBefore(word, '/');
    // The first word that reads as a size decides, but it counts only with a family behind it, as
    // browsers demand. Passing false makes a weight fail as a size: in "700 12px Arial" the 700
    // has no unit and is skipped. "0/0 a" is cut to "0" and gives 0.
    if (const Value size = readFontSize(word, false)) return value.trimmed().empty() ? std::nullopt : size;
  }
  return std::nullopt;
}

Value readDisplay(TBLOCK value, bool) {
  if (value.empty()) return std::nullopt;
  // Has to come before the test for "inline-" below, which would make it an inline block.
  if (syntax::isSame(value, "inline-table")) return sdInlineTable;
  // The beginning also covers "table-column-group". Browsers show no content of columns.
  if (syntax::isSame(value, "none") || syntax::beginsWith(value, "table-column")) return sdNone;
  if (syntax::isSame(value, "table-cell")) return sdCell;
  if (syntax::isAnyOf(value, {"table", "table-row", "table-row-group", "table-header-group"})) return sdTable;
  if (syntax::beginsWithAny(value, {"inline-", "-webkit-inline-"})) return sdInlineBlock;
  if (syntax::isAnyOf(value, {"-webkit-box", "-webkit-flex"})) return sdBlock;
  bool isBlock = false, isInline = false;
  // Takes one word or several: "inline flex" sets both flags and gives an inline block,
  // "flow-root" alone a block. Words without a block, "initial" and "unset" among them, end as
  // inline, so readCommon() isn't asked about these two. One unknown word spoils the whole value.
  for (TBLOCK word; !(word = nextWord(value, bitWhiteSpace)).empty();) {
    const bool isOfBlocks = syntax::isAnyOf(word, {"block", "flex", "grid", "list-item", "flow-root"});
    isBlock |= isOfBlocks;
    isInline |= syntax::isSame(word, "inline");
    if (!isOfBlocks &&
        !syntax::isAnyOf(word, {"inline", "contents", "flow", "ruby", "math", "initial", "unset"}))
      return std::nullopt;
  }
  if (!isBlock) return sdInline;
  return isInline ? sdInlineBlock : sdBlock;
}

Value readOpacity(TBLOCK value, bool) {
  const auto number = readNumber(value);
  // A number with a unit other than "%" is no opacity, and browsers pass over it.
  return number && (number->unit.empty() || number->hasUnit("%")) ? Value(number->share()) : std::nullopt;
}

struct Word {
  std::string_view word;
  int32_t value;
};
constexpr Word kVisibilities[] = {{"visible", 0}, {"hidden", 1}, {"collapse", 1}};
constexpr Word kOverflows[] = {{"visible", 0}, {"hidden", 1}, {"clip", 1}, {"auto", 1}, {"scroll", 1}};
// 0 leaves a box in its place, 1 may shift it while its place is kept, and 2 takes it out of the
// flow.
constexpr Word kPositions[] = {{"static", 0}, {"relative", 1}, {"sticky", 1}, {"absolute", 2}, {"fixed", 2}};
constexpr Word kFloats[] = {{"none", 0}, {"left", 1}, {"right", 1}};
constexpr Word kDirections[] = {{"ltr", 0}, {"rtl", 1}};
constexpr Word kWraps[] = {{"normal", 0},       {"pre-wrap", 0}, {"pre-line", 0},
                           {"break-spaces", 0}, {"nowrap", 1},   {"pre", 0}};
constexpr Word kTextWraps[] = {{"wrap", 0}, {"nowrap", 1}, {"balance", 0}, {"pretty", 0}, {"stable", 0}};
// Has the same words as kWraps, since "white-space" is read with both tables. A word missing from
// one would be taken for an unknown value there and raise doubts.
constexpr Word kOwnLines[] = {{"normal", 0},       {"pre-wrap", 0}, {"pre-line", 0},
                              {"break-spaces", 0}, {"nowrap", 0},   {"pre", 1}};
constexpr Word kOverrides[] = {{"normal", 0},    {"embed", 0},         {"isolate", 0},
                               {"plaintext", 0}, {"bidi-override", 1}, {"isolate-override", 1}};

// Having the table as a template argument makes a plain function for each table, which fits the
// pointer in Property.
template <const auto& words>
Value readWord(TBLOCK value, bool) {
  for (const Word& known : words)
    if (syntax::equal(value, toBlock(known.word))) return known.value;
  return std::nullopt;
}

// --- Properties ---

struct Property {
  std::string_view name;
  StyleProp prop;
  // Null for "background" and "background-image", whose values set more than a single number and
  // go to declareBackground(). Whoever calls it must test for null first.
  Value (*read)(TBLOCK value, bool isOldPage);
  int32_t initial = kNoValue;  // where elements have it from those around them
  // Tells mayMeanSomething() that an unknown word may be a value newer than the table, and not
  // just a mistake.
  bool hasWords = false;       // for values
};
// Lines of one name stand together.
constexpr Property kProperties[] = {
    {"color", spColor, readColor, 0},
    {"background", spBackground, nullptr},
    {"background-image", spImage, nullptr},
    {"background-color", spBackground, readColor},
    {"font-size", spFontSize, readFontSize, 16},
    {"font", spFontSize, readFont, 16},
    {"display", spDisplay, readDisplay},
    {"visibility", spInvisible, readWord<kVisibilities>, 0, true},
    {"opacity", spOpacity, readOpacity},
    {"height", spHeight, readHeight},
    {"max-height", spMaxHeight, readHeight},
    {"min-height", spMinHeight, readLeastHeight},
    {"width", spWidth, readSize},
    {"max-width", spMaxWidth, readSize},
    {"min-width", spMinWidth, readSize},
    {"left", spLeft, readLength},
    {"top", spTop, readLength},
    {"right", spRight, readLength},
    {"bottom", spBottom, readLength},
    {"inset", spLeft, readSide<3>},
    {"inset", spTop, readSide<0>},
    {"margin-left", spMarginLeft, readLength},
    {"margin-inline-start", spMarginLeft, readLength},
    {"margin-inline", spMarginLeft, readSide<0>},
    {"margin-inline", spMarginRight, readSide<1>},
    {"margin-right", spMarginRight, readLength},
    {"margin-inline-end", spMarginRight, readLength},
    {"margin-top", spMarginTop, readLength},
    {"margin-block-start", spMarginTop, readLength},
    {"margin-block", spMarginTop, readSide<0>},
    {"margin-bottom", spMarginBottom, readLength},
    {"margin-block-end", spMarginBottom, readLength},
    {"margin", spMarginLeft, readSide<3>},
    {"margin", spMarginRight, readSide<1>},
    {"margin", spMarginTop, readSide<0>},
    {"margin", spMarginBottom, readSide<2>},
    {"padding-left", spPaddingLeft, readLength},
    {"padding-right", spPaddingRight, readLength},
    {"padding-bottom", spPaddingBottom, readLength},
    {"padding-inline", spPaddingLeft, readSide<0>},
    {"padding-inline", spPaddingRight, readSide<1>},
    {"padding", spPaddingLeft, readSide<3>},
    {"padding", spPaddingRight, readSide<1>},
    {"padding", spPaddingBottom, readSide<2>},
    {"text-indent", spIndent, readLength},
    {"overflow", spCuts, readWord<kOverflows>, kNoValue, true},
    {"overflow-x", spCuts, readWord<kOverflows>, kNoValue, true},
    {"overflow-y", spCuts, readWord<kOverflows>, kNoValue, true},
    {"transform", spMovedOff, readTransform},
    {"clip", spClipped, readClip},
    {"clip-path", spMovedOff, readClip},
    {"position", spPosition, readWord<kPositions>, kNoValue, true},
    {"float", spFloat, readWord<kFloats>, kNoValue, true},
    {"direction", spRightToLeft, readWord<kDirections>, 0, true},
    {"unicode-bidi", spOverride, readWord<kOverrides>, kNoValue, true},
    {"letter-spacing", spLetterGap, readGap<-2, 40>, 0},
    {"word-spacing", spWordGap, readGap<-2, 100>, 0},
    {"line-height", spLineGap, readLineHeight, 0},
    {"white-space", spNoWrap, readWord<kWraps>, 0, true},
    {"white-space", spOwnLines, readWord<kOwnLines>, 0, true},
    {"text-wrap", spNoWrap, readWord<kTextWraps>, 0, true},
    {"text-wrap-mode", spNoWrap, readWord<kTextWraps>, 0, true},
};

// What a word says of any property.
Value readCommon(const Property& property, TBLOCK value) {
  if (syntax::isSame(value, "initial")) return property.initial;
  const bool isKnown = syntax::isAnyOf(value, {"inherit", "unset", "revert", "revert-layer"});
  return isKnown ? Value(kNoValue) : std::nullopt;
}

// Colours that a host's desktop has.
constexpr std::string_view kSystemColors[] = {"accentcolor",
                                              "accentcolortext",
                                              "activeborder",
                                              "activecaption",
                                              "activetext",
                                              "appworkspace",
                                              "background",
                                              "buttonborder",
                                              "buttonface",
                                              "buttonhighlight",
                                              "buttonshadow",
                                              "buttontext",
                                              "canvas",
                                              "canvastext",
                                              "captiontext",
                                              "field",
                                              "fieldtext",
                                              "graytext",
                                              "highlight",
                                              "highlighttext",
                                              "inactiveborder",
                                              "inactivecaption",
                                              "infobackground",
                                              "infotext",
                                              "inactivecaptiontext",
                                              "linktext",
                                              "mark",
                                              "marktext",
                                              "menu",
                                              "menutext",
                                              "scrollbar",
                                              "selecteditem",
                                              "threedface",
                                              "selecteditemtext",
                                              "threeddarkshadow",
                                              "threedhighlight",
                                              "threedlightshadow",
                                              "threedshadow",
                                              "visitedtext",
                                              "window",
                                              "windowframe"};

// Whether browsers may know a value that isn't understood here. They pass over colours of no name and lengths
// without unit.
bool mayMeanSomething(const Property& property, TBLOCK value) {
  // Functions such as "var(--x)" can stand for any value.
  if (value.find('(') >= 0) return true;
  if (value.empty() || value.front() == '#' || !isAscii(value)) return false;
  // A leading "-" marks colours of a browser vendor, which have no fixed value here.
  if (property.read == readColor) return value.front() == '-' || syntax::isAnyOf(value, kSystemColors);
  const auto number = cutCssNumber(value);
  // True for a number with a unit that sizeOf() doesn't know. A bare "12" is false, so the
  // declaration is passed over as browsers do.
  if (number) return value.empty() && !number->unit.empty() && !sizeOf(*number);
  // The overflow properties may have two words, one for each direction, as in "hidden auto".
  const bool isOneWord = !value.any(bitWhiteSpace) || property.prop == spCuts;
  return property.read == readDisplay || (property.hasWords && isOneWord);
}

// By length and first letter one behind the first property, 0 for none: so most others are passed over.
constexpr auto firstProperties = [] {
  // The second index is the low five bits of the letter, which are the same for upper and lower
  // case. The longest name has 19 characters, so 20 rows suffice; a longer one would stop
  // compilation and needs a larger array. Places are bytes, so the table may have up to 255 rows.
  std::array<std::array<uint8_t, 32>, 20> places{};
  // Going backwards leaves the first row of each length and letter. "max-height", "min-height" and
  // "margin-top" share a place, which points to "max-height", and declare() searches on from
  // there.
  for (size_t i = std::size(kProperties); i > 0; --i) {
    const std::string_view name = kProperties[i - 1].name;
    places[name.size()][name.front() & 31] = static_cast<uint8_t>(i);
  }
  return places;
}();

bool movesBox(StyleProp prop) {
  switch (prop) {
    case spLeft:
    case spTop:
    case spRight:
    case spBottom:
    case spMarginLeft:
    case spMarginTop:
    case spMarginBottom:
    case spMovedOff:
    case spPosition:
      return true;
    default:
      return false;
  }
}

// Whether a value helps to hide text, alone or with others.
bool mayHide(StyleProp prop, int32_t value) {
  constexpr int32_t smallFont = 6, smallShare = 60, smallBox = 200, faint = 500;
  switch (prop) {
    case spColor:
    // Whether a colour hides text depends on the one it is seen against, so none can be ruled out
    // here.
    case spBackground:
      return true;
    case spDisplay:
      return value == sdNone;
    case spFontSize:
      // A negative value is percent: -50 is above -60 and may hide, -83 is not. Points hide up to
      // 6.
      return value < 0 ? value > -smallShare : value <= smallFont;
    case spOpacity:
      return value < faint;
    case spHeight:
    case spMaxHeight:
    case spWidth:
    case spMaxWidth:
      return value < smallBox;
    case spMarginLeft:
    case spMarginTop:
    case spMarginBottom:
      return value < -kNearby || value > kFarAway;
    case spMinHeight:
    case spMinWidth:
    case spPaddingLeft:
    case spPaddingRight:
    case spPaddingBottom:
    case spMarginRight:
    case spFloat:
    case spRightToLeft:
      return false;
    case spIndent:
      return std::abs(value) > kNearby;
    default:
      // For offsets from the sides the distance counts in both directions. The others left here,
      // such as visibility, clipping, position and gaps, are flags where anything but 0 may hide.
      return movesBox(prop) && prop != spMovedOff && prop != spPosition ? std::abs(value) > kNearby
                                                                        : value != 0;
  }
}

// Whether a value hides text whatever else is declared, so that it shows none that is hidden already.
bool onlyHides(StyleProp prop, int32_t value) {
  constexpr int32_t unseen = 1, transparent = 50;
  switch (prop) {
    case spDisplay:
      return value == sdNone;
    case spFontSize:
      // A relative size is negative and left out, because what it comes to depends on the size
      // around it.
      return value >= 0 && value <= unseen;
    case spOpacity:
      return value < transparent;
    case spInvisible:
      return value != 0;
    default:
      return false;
  }
}

// Whether a declaration is understood, and can't hide text.
bool isNeutral(TBLOCK name, TBLOCK value) {
  const auto* const property = std::ranges::find_if(
      kProperties, [=](const Property& p) { return p.read && syntax::equal(name, toBlock(p.name)); });
  if (property == std::end(kProperties)) return false;
  const Value read = property->read(value, false);
  // kNoValue counts as understood and harmless, kAnyValue does not, since it means the effect
  // isn't known.
  return read && *read != kAnyValue && (*read == kNoValue || !mayHide(property->prop, *read));
}

// Cuts off "!important".
bool cutImportant(TBLOCK& value) {
  const int64_t mark = value.find('!');
  // Nothing but blanks may stand around the word: "red ! important" becomes "red", while with
  // other text behind the mark the value stays whole.
  if (mark < 0 || !syntax::isSame(value.from(static_cast<uint32_t>(mark) + 1).trimmed(), "important"))
    return false;
  value = value.first(static_cast<uint32_t>(mark)).rightTrimmed();
  return true;
}

}  // namespace

bool IsStyleValue(TBLOCK name, TBLOCK value) {
  // Judges by the rules for new pages. Rows without a reader are skipped, so "background" itself
  // is never confirmed.
  return std::ranges::any_of(kProperties, [&](const Property& property) {
    return property.read && syntax::equal(name, toBlock(property.name)) && property.read(value, false);
  });
}

// Returns the text before the first stop outside quotes and brackets, and leaves the stop at the
// front of text. From "url(a;b);color:red" with ";" it cuts "url(a;b)". Without a stop it takes
// everything.
TBLOCK CutStyleText(TBLOCK& text, std::string_view stops) {
  const uint8_t *end = text.begin(), *const last = text.end();
  // The search halts at these characters alone, so a stop that isn't among them would never be
  // noticed.
  for (uint32_t depth = 0; (end = std::find_if(end, last, oneOf<",;\"'()[]{}\\">)) != last; ++end) {
    const uint8_t c = *end;
    if (!depth && std::ranges::find(stops, static_cast<char>(c)) != stops.end()) break;
    if (c == '"' || c == '\'')
      end = std::find(end + 1, last, c);
    else if (c == '\\')
      ++end;
    else if (c != ';' && c != ',')
      depth = oneOf<"([{">(c) ? depth + 1 : std::max(depth, 1u) - 1;
    // An open quote or a backslash at the very end has brought the scan to the end of the text,
    // and the loop's own step would go beyond it.
    if (end >= last) break;
  }
  const TBLOCK before = TBLOCK::between(text.begin(), std::min(end, last));
  text.advance(before.len);
  return before;
}

bool GetFirstStyleProp(StyleCursor& style, TBLOCK& name, TBLOCK& value) {
  unwrap(style);
  return GetNextStyleProp(style, name, value);
}

// Moves the cursor past one declaration. False means that this one has no name, not that the text
// is at its end, so Style::read() goes on until the cursor is empty.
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
  const TBLOCK declaration = CutStyleText(rest, ";");
  rest.advance(1);
  name = textBefore(declaration, ':');
  // Has to use the length of the name before it is trimmed; afterwards the offset would no longer
  // lead to the colon.
  value = declaration.from(name.len + 1).trimmed();
  name = name.trimmed();
  return !name.empty();
}

void Style::set(StyleProp prop, int32_t value, uint32_t rank) {
  // An equal rank passes, so the later of two like declarations wins. One bit of set_ stands for
  // each property, so their numbers must stay below 64.
  if (set_ >> prop & 1 && ranks_[prop] > rank) return;
  set_ |= uint64_t{1} << prop;
  values_[prop] = value;
  ranks_[prop] = rank;
}

void Style::add(const Style& other, uint32_t rank) {
  doubts |= other.doubts;
  // Each turn clears the lowest bit that is set: from binary 1010 come the properties 1 and 3.
  for (uint64_t rest = other.set_; rest; rest &= rest - 1) {
    const auto prop = static_cast<StyleProp>(std::countr_zero(rest));
    set(prop, other.values_[prop], other.ranks_[prop] | rank);
  }
}

// Gives up all values and keeps what they might do, for a style of which it isn't sure that it
// applies. One value may leave both doubts: a small font can hide text, or enlarge what was
// smaller still.
void Style::makeDoubtful() {
  for (uint64_t rest = set_; rest; rest &= rest - 1) {
    const auto prop = static_cast<StyleProp>(std::countr_zero(rest));
    if (!has(prop) || !onlyHides(prop, values_[prop]))
      doubts |= prop == spDisplay ? ldShows | ldDisplay : ldShows;
    if (has(prop) && mayHide(prop, values_[prop])) doubts |= movesBox(prop) ? ldHides | ldMoves : ldHides;
  }
  set_ = 0;
}

void Style::read(WBLOCK declarations, uint32_t rank, bool isOldPage) {
  // Writes into the caller's text, as does the next step, so the block must be writable and may
  // look different afterwards.
  BlankComments(declarations);
  TBLOCK text = WithoutEscapes(declarations), name, value;
  unwrap(text);
  for (StyleCursor rest(text); !rest.empty();)
    if (GetNextStyleProp(rest, name, value)) declare(name, value, rank, isOldPage);
}

// The name must not be empty, as its first letter is read at once; GetNextStyleProp() returning
// true ensures this. For "all" each row of the table is meant.
void Style::declare(TBLOCK name, TBLOCK value, uint32_t rank, bool isOldPage) {
  const bool isAll = syntax::isSame(name, "all");
  const size_t place = name.len < firstProperties.size() ? firstProperties[name.len][name.front() & 31] : 0;
  const auto isMeant = [&](const Property& p) {
    return isAll || (p.name.size() == name.len && syntax::equal(name, toBlock(p.name)));
  };
  const auto* property = isAll   ? kProperties
                         : place ? std::find_if(kProperties + place - 1, std::end(kProperties), isMeant)
                                 : std::end(kProperties);
  // The mark has to go before the value is read, or no reader would understand "none !important".
  if (cutImportant(value)) rank |= kImportantStyle;
  if (property == std::end(kProperties)) return declareOther(name, value);
  // One name may have several rows, as "margin" has four, one for each side. The loop ends at the
  // first row of another name, which is why rows of one name must be neighbours.
  for (; property != std::end(kProperties) && isMeant(*property); ++property) {
    if (!isAll && !property->read) return declareBackground(value, rank, property->prop == spBackground);
    Value read = isAll ? Value() : property->read(value, isOldPage);
    if (!read) read = readCommon(*property, value);
    if (!read && mayMeanSomething(*property, value)) read = kAnyValue;
    if (read == kAnyValue) {
      // Relies on the order of StyleProp, where the sizes of a box lie between these two. An
      // unclear size is taken for a small box, while other unclear values are dropped and leave
      // doubts.
      const bool isSize = property->prop >= spHeight && property->prop <= spMinWidth;
      read = isSize ? kSmallBox : kNoValue;
      if (!isSize) doubts |= ldHides | ldShows;
      if (property->prop == spDisplay) doubts |= ldDisplay;
      if (movesBox(property->prop)) doubts |= ldMoves;
    }
    if (property->prop == spDisplay && syntax::isSame(value, "contents")) doubts |= ldShows;  // it has no box
    // An empty result leaves an earlier value in force, as when browsers pass over a declaration.
    if (read) set(property->prop, *read, rank);
  }
}

void Style::declareOther(TBLOCK name, TBLOCK value) {
  // Kept as text, since quotes and "attr(" can bring words onto the page that the markup doesn't
  // show as text.
  if (syntax::isSame(name, "content") && (value.any(bitQuote) || syntax::contains(value, "attr("))) {
    content = value;
  } else if (const uint8_t known = DoubtsOfStyle(name, value)) {
    // What changes nothing by itself may take back what hides.
    const TBLOCK plain = WithoutVendor(name);
    const bool isNothing =
        syntax::isAnyOf(value, {"none", "normal", "auto", "initial", "unset", "inherit"}) ||
        (plain.len < name.len && isNeutral(plain, value));
    doubts |= isNothing ? uint8_t{ldShows} : known;
  }
}

void Style::declareBackground(TBLOCK value, uint32_t rank, bool isWhole) {
  // Of what can't be read no more is known than of an image.
  const Background read = isWhole ? readBackground(value) : Background();
  const bool hasUrl = cutImageUrl(value, imageUrl), isDrawn = syntax::contains(value, "gradient(");
  // A value with a parenthesis but neither colour nor address, such as "var(--x)", may turn out to
  // be anything.
  const bool isUnknown = read.isUnknown || (!read.hasColor && !hasUrl && value.find('(') >= 0);
  if (isDrawn || isUnknown || IsEmbedded(imageUrl)) doubts |= ldHides;
  set(spImage, hasUrl || isDrawn || isUnknown, rank);
  // "background-image" leaves the colour alone, while "background" resets it even when it names
  // none.
  if (isWhole) set(spBackground, read.color, rank);
}

// Keeps one style per place, so a repeated text isn't parsed again. The reference holds until
// another text falls on the same place and overwrites it.
const Style& KnownStyles::get(WBLOCK text, bool isOldPage) {
  uint32_t hash = text.len;
  // Takes the length and eight characters spread evenly, so long texts cost no more than short
  // ones. For length 16 these are 0, 2, 4 and so on to 14. Unlike texts can share a hash, hence
  // the full comparison below. The 64 bits keep the product from overflowing.
  for (uint32_t i = 0; i < 8 && text.len; ++i) hash = hash * 31 + text[uint64_t{text.len} * i / 8];
  Entry& entry = entries_[(hash ^ hash >> 8) % entries_.size()];
  if (!entry.text.equals(text) || entry.isOldPage != isOldPage) {
    // Assigning the whole entry also empties the style, to which read() would otherwise add. The
    // kind of page belongs to the key, because the same text can read differently on old pages.
    entry = {text, {}, isOldPage};
    entry.style.read(text, kInlineStyle, isOldPage);
  }
  return entry.style;
}

// Works in place: what is written is never longer than what was read, so the output can't overtake
// the input. The result may be shorter than the block passed in.
WBLOCK WithoutEscapes(WBLOCK style) {
  constexpr uint32_t mostDigits = 6;
  const auto isOfName = [](uint32_t c) {
    return c < 0x80 && (isAny(static_cast<uint8_t>(c), bitAlpha | bitDigit) || c == '-' || c == '_');
  };
  if (TBLOCK(style).find('\\') < 0) return style;
  uint8_t* out = style.ptr;
  for (TBLOCK rest = style; !rest.empty();) {
    if (rest.front() != '\\') {
      *out++ = rest.front();
      rest.advance(1);
      continue;
    }
    uint32_t c = 0, length = 1;
    // CSS allows up to six hexadecimal digits, and one blank after them belongs to the escape. In
    // "\63olor" the digits end at the "o", and 0x63 is "c", which makes "color".
    for (; length <= mostDigits && length < rest.len && isAny(rest[length], bitHexa); ++length)
      c = c << 4 | TBLOCK::Hexatable[rest[length]];
    if (length > 1)
      length += length < rest.len && rest[length] == ' ';
    else if (rest.len > 1)
      c = rest[length++];
    // Other characters keep their escape. A bare quote, colon or semicolon in its place would part
    // the declarations differently, while CutStyleText() steps over an escaped one.
    if (isOfName(c))
      *out++ = static_cast<uint8_t>(c);
    else
      out = std::copy_n(rest.begin(), length, out);
    rest.advance(length);
  }
  // Wipes the leftover letters behind the shortened text: "\63olor" becomes "color" and two
  // blanks.
  std::fill(out, style.end(), ' ');
  return WBLOCK::between(style.ptr, out);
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

// Reads a size of 1 to 7, or one relative to 3: "+1" is 4 and gives 14. Size keeps its value when
// the text is empty or has anything but digits behind the sign.
void ParseHtmlFontSize(TBLOCK text, int16_t& size) {
  const bool relative = !text.empty() && BitChars[text.front()] & bitSign;
  const TBLOCK digits = text.from(relative);
  if (digits.empty() || !digits.all(bitDigit)) return;
  const int64_t index = int64_t{TBLOCK::BlockToInt(text)} + (relative ? 3 : 0);
  // Sizes out of range go to the nearest one, so "9" gives 36 and "-5" gives 7.
  size = FontSizes[std::clamp<int64_t>(index, 1, std::size(FontSizes)) - 1];
}
