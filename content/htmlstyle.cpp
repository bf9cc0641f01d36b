#include "content/htmlstyle.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <string_view>

#include "content/tagparams.h"
#include "core/compare.h"

namespace {

constexpr int16_t FontSizes[] = {7, 10, 12, 14, 18, 24, 36};  // of the sizes 1 to 7 of HTML
constexpr const char* FontSizeWords[] = {"xx-small", "x-small", "small",   "medium",
                                         "large",    "x-large", "xx-large"};
constexpr double kLargestFont = 72;

bool cutSuffix(TBLOCK& b, const char* suffix) {
  const uint32_t n = static_cast<uint32_t>(std::char_traits<char>::length(suffix));
  if (b.len < n || !TBLOCK::BlockCompareStr(b.from(b.len - n), suffix)) return false;
  b.len -= n;
  return true;
}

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

// The colour of a background; -2 when it can't be read, unless that is none or white, as the page is.
int32_t parseBackground(TBLOCK value) {
  constexpr int32_t white = 0xFFFFFF;
  const int32_t color = ParseHtmlColor(value);
  if (color != -1 || isAnyOf(value, {"none", "transparent", "inherit", "initial"})) return color;
  return ColorCompare(ParseHtmlColor(value.firstWord()), white) ? -1 : -2;
}

// Trims a style text and removes the quotes around it.
void unwrap(TBLOCK& style) {
  style = style.trimmed();
  if (style.len > 1 && style.front() == style.back() && BitChars[style.front()] & bitQuote)
    style = style.first(style.len - 1).from(1);
}

// Hands the declarations to accept(name, value) until it answers true.
template <class Accept>
bool findDeclaration(TBLOCK style, Accept accept) {
  unwrap(style);
  StyleCursor rest(style);
  TBLOCK name, value;
  while (!rest.empty()) {
    GetNextStyleProp(rest, name, value);
    if (accept(name, value)) return true;
  }
  return false;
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
  value = TBLOCK::BlockBeforeUnquotedChar(rest, ';');
  name = TBLOCK::BlockBeforeChar(value, ':', true);
  value = value.trimmed();
  return !name.empty();
}

bool GetStyleProp(TBLOCK style, const char* name, TBLOCK& value) {
  TBLOCK found;
  const bool has = findDeclaration(style, [&](TBLOCK declared, TBLOCK declaredValue) {
    found = declaredValue;
    return TBLOCK::BlockCompareStr(declared, name);
  });
  value = has ? found : TBLOCK{};
  return has;
}

bool GetInlineStyleProp(TBLOCK tag, const char* name, TBLOCK& value) {
  TBLOCK style;
  GetTagParamValue(tag, "style", style);
  return GetStyleProp(style, name, value);
}

StyleProps::StyleProps(TBLOCK style) {
  const struct {
    std::string_view name;
    std::optional<TBLOCK>& value;
    bool lastCounts = false;
  } known[] = {
      {"color", color},
      {"background", background},
      {"background-color", backgroundColor},
      {"background-image", backgroundImage},
      // These decide whether there is text at all, so they are read as browsers do.
      {"display", display, true},
      {"font-size", fontSize, true},
  };
  findDeclaration(style, [&](TBLOCK name, TBLOCK value) {
    for (const auto& prop : known)
      if ((!prop.value || prop.lastCounts) && TBLOCK::EqualFolded(name, toBlock(prop.name)))
        prop.value = value;
    return false;
  });
}

bool GetStyleColor(const StyleProps& style, int32_t& color) {
  if (style.color) color = ParseHtmlColor(*style.color);
  return style.color.has_value();
}

void GetStyleBackgroundColor(const StyleProps& style, int32_t& color, TBLOCK& url) {
  if (style.backgroundImage && cutImageUrl(*style.backgroundImage, url))
    color = -2;
  else if (style.backgroundColor)
    color = parseBackground(*style.backgroundColor);
  else if (style.background)
    color = cutImageUrl(*style.background, url) ? -2 : parseBackground(*style.background);
}

void GetStyleFontSize(const StyleProps& style, int16_t& size) {
  if (style.display && TBLOCK::BlockCompareStr(*style.display, "none")) {
    size = 0;
    return;
  }
  if (!style.fontSize || style.fontSize->empty() || style.fontSize->back() == '%') return;
  TBLOCK text = *style.fontSize;
  for (uint32_t i = 0; i < std::size(FontSizes); ++i) {
    if (TBLOCK::BlockCompareStr(text, FontSizeWords[i])) {
      size = FontSizes[i];
      return;
    }
  }
  if (!cutSuffix(text, "px")) cutSuffix(text, "pt");
  const int multiplier = cutSuffix(text, "em") ? 10 : 1;
  const bool negative = !text.empty() && text.front() == '-';
  if (!text.empty() && BitChars[text.front()] & bitSign) text.advance(1);
  if (!text.all(bitDigit | bitNumSep) || !text.any(bitDigit)) return;
  double value = 0;
  if (text.find('.') < 0)
    value = TBLOCK::BlockToInt(text, -1);
  else
    std::from_chars(text.view().data(), text.view().data() + text.len, value, std::chars_format::fixed);
  size = negative ? 0
                  : static_cast<int16_t>(std::clamp(std::floor(value * multiplier + 0.5), 0.0, kLargestFont));
}

void GetTagColor(TBLOCK tag, int32_t& color) {
  TBLOCK value;
  if (GetTagParamValue(tag, "color", value)) color = ParseHtmlColor(value);
}

void GetTagBackgroundColor(TBLOCK tag, int32_t& color, TBLOCK& url) {
  TBLOCK value;
  if (GetTagParamValue(tag, "background", value)) {
    url = value;
    color = -2;
  } else if (GetTagParamValue(tag, "bgcolor", value)) {
    color = ParseHtmlColor(value);
  }
}

void GetTagFontSize(TBLOCK tag, const char* attribute, int16_t& size) {
  TBLOCK value;
  if (GetTagParamValue(tag, attribute, value)) ParseHtmlFontSize(value, size);
}

void ParseHtmlFontSize(TBLOCK text, int16_t& size) {
  const bool relative = !text.empty() && BitChars[text.front()] & bitSign;
  const TBLOCK digits = text.from(relative);
  if (digits.empty() || !digits.all(bitDigit)) return;
  const int64_t index = int64_t{TBLOCK::BlockToInt(text)} + (relative ? 3 : 0);
  size = FontSizes[std::clamp<int64_t>(index, 1, std::size(FontSizes)) - 1];
}
