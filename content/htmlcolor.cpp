/*
 * Turns colour texts into numbers and judges whether one colour can be told from another behind
 * it. ParseHtmlColor takes attributes and falls back on parseLegacyColor, which makes a number of
 * whatever it gets, while ParseCssColor takes style texts and answers -1 for what it can't read.
 * Both look up names in one sorted table and share the reading of short hex digits. Only style
 * texts yield transparency, in the bits above the red; MixColors resolves it against the
 * background before ColorCompare and IsNearColor compare red, green and blue one by one.
 */
#include "content/htmlcolor.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "content/cssnumber.h"
#include "core/compare.h"

namespace {

struct HTMLCOLOR {
  // In lower case, because namedColor folds the text before it searches; a name with a capital
  // would never be found.
  std::string_view name;
  int32_t color;
};

// In alphabetical order.
constexpr HTMLCOLOR HtmlColors[] = {
    {"aliceblue", 0xF0F8FF},
    {"antiquewhite", 0xFAEBD7},
    {"aqua", 0x00FFFF},
    {"aquamarine", 0x7FFFD4},
    {"azure", 0xF0FFFF},
    {"beige", 0xF5F5DC},
    {"bisque", 0xFFE4C4},
    {"black", 0x000000},
    {"blanchedalmond", 0xFFEBCD},
    {"blue", 0x0000FF},
    {"blueviolet", 0x8A2BE2},
    {"brown", 0xA52A2A},
    {"burlywood", 0xDEB887},
    {"cadetblue", 0x5F9EA0},
    {"chartreuse", 0x7FFF00},
    {"chocolate", 0xD2691E},
    {"coral", 0xFF7F50},
    {"cornflowerblue", 0x6495ED},
    {"cornsilk", 0xFFF8DC},
    {"crimson", 0xDC143C},
    {"cyan", 0x00FFFF},
    {"darkblue", 0x00008B},
    {"darkcyan", 0x008B8B},
    {"darkgoldenrod", 0xB8860B},
    {"darkgray", 0xA9A9A9},
    {"darkgreen", 0x006400},
    {"darkgrey", 0xA9A9A9},
    {"darkkhaki", 0xBDB76B},
    {"darkmagenta", 0x8B008B},
    {"darkolivegreen", 0x556B2F},
    {"darkorange", 0xFF8C00},
    {"darkorchid", 0x9932CC},
    {"darkred", 0x8B0000},
    {"darksalmon", 0xE9967A},
    {"darkseagreen", 0x8FBC8F},
    {"darkslateblue", 0x483D8B},
    {"darkslategray", 0x2F4F4F},
    {"darkslategrey", 0x2F4F4F},
    {"darkturquoise", 0x00CED1},
    {"darkviolet", 0x9400D3},
    {"deeppink", 0xFF1493},
    {"deepskyblue", 0x00BFFF},
    {"dimgray", 0x696969},
    {"dimgrey", 0x696969},
    {"dodgerblue", 0x1E90FF},
    {"feldspar", 0xD19275},
    {"firebrick", 0xB22222},
    {"floralwhite", 0xFFFAF0},
    {"forestgreen", 0x228B22},
    {"fuchsia", 0xFF00FF},
    {"gainsboro", 0xDCDCDC},
    {"ghostwhite", 0xF8F8FF},
    {"gold", 0xFFD700},
    {"goldenrod", 0xDAA520},
    {"gray", 0x808080},
    {"green", 0x008000},
    {"greenyellow", 0xADFF2F},
    {"grey", 0x808080},
    {"honeydew", 0xF0FFF0},
    {"hotpink", 0xFF69B4},
    {"indianred", 0xCD5C5C},
    {"indigo", 0x4B0082},
    {"ivory", 0xFFFFF0},
    {"khaki", 0xF0E68C},
    {"lavender", 0xE6E6FA},
    {"lavenderblush", 0xFFF0F5},
    {"lawngreen", 0x7CFC00},
    {"lemonchiffon", 0xFFFACD},
    {"lightblue", 0xADD8E6},
    {"lightcoral", 0xF08080},
    {"lightcyan", 0xE0FFFF},
    {"lightgoldenrodyellow", 0xFAFAD2},
    {"lightgray", 0xD3D3D3},
    {"lightgreen", 0x90EE90},
    {"lightgrey", 0xD3D3D3},
    {"lightpink", 0xFFB6C1},
    {"lightsalmon", 0xFFA07A},
    {"lightseagreen", 0x20B2AA},
    {"lightskyblue", 0x87CEFA},
    {"lightslateblue", 0x8470FF},
    {"lightslategray", 0x778899},
    {"lightslategrey", 0x778899},
    {"lightsteelblue", 0xB0C4DE},
    {"lightyellow", 0xFFFFE0},
    {"lime", 0x00FF00},
    {"limegreen", 0x32CD32},
    {"linen", 0xFAF0E6},
    {"magenta", 0xFF00FF},
    {"maroon", 0x800000},
    {"mediumaquamarine", 0x66CDAA},
    {"mediumblue", 0x0000CD},
    {"mediumorchid", 0xBA55D3},
    {"mediumpurple", 0x9370D8},
    {"mediumseagreen", 0x3CB371},
    {"mediumslateblue", 0x7B68EE},
    {"mediumspringgreen", 0x00FA9A},
    {"mediumturquoise", 0x48D1CC},
    {"mediumvioletred", 0xC71585},
    {"midnightblue", 0x191970},
    {"mintcream", 0xF5FFFA},
    {"mistyrose", 0xFFE4E1},
    {"moccasin", 0xFFE4B5},
    {"navajowhite", 0xFFDEAD},
    {"navy", 0x000080},
    {"oldlace", 0xFDF5E6},
    {"olive", 0x808000},
    {"olivedrab", 0x6B8E23},
    {"orange", 0xFFA500},
    {"orangered", 0xFF4500},
    {"orchid", 0xDA70D6},
    {"palegoldenrod", 0xEEE8AA},
    {"palegreen", 0x98FB98},
    {"paleturquoise", 0xAFEEEE},
    {"palevioletred", 0xD87093},
    {"papayawhip", 0xFFEFD5},
    {"peachpuff", 0xFFDAB9},
    {"peru", 0xCD853F},
    {"pink", 0xFFC0CB},
    {"plum", 0xDDA0DD},
    {"powderblue", 0xB0E0E6},
    {"purple", 0x800080},
    {"rebeccapurple", 0x663399},
    {"red", 0xFF0000},
    {"rosybrown", 0xBC8F8F},
    {"royalblue", 0x4169E1},
    {"saddlebrown", 0x8B4513},
    {"salmon", 0xFA8072},
    {"sandybrown", 0xF4A460},
    {"seagreen", 0x2E8B57},
    {"seashell", 0xFFF5EE},
    {"sienna", 0xA0522D},
    {"silver", 0xC0C0C0},
    {"skyblue", 0x87CEEB},
    {"slateblue", 0x6A5ACD},
    {"slategray", 0x708090},
    {"slategrey", 0x708090},
    {"snow", 0xFFFAFA},
    {"springgreen", 0x00FF7F},
    {"steelblue", 0x4682B4},
    {"tan", 0xD2B48C},
    {"teal", 0x008080},
    {"thistle", 0xD8BFD8},
    {"tomato", 0xFF6347},
    {"turquoise", 0x40E0D0},
    {"violet", 0xEE82EE},
    {"violetred", 0xD02090},
    {"wheat", 0xF5DEB3},
    {"white", 0xFFFFFF},
    {"whitesmoke", 0xF5F5F5},
    {"windowtext", 0x000000},
    {"yellow", 0xFFFF00},
    {"yellowgreen", 0x9ACD32},
};
// A colour that is added or removed must be counted here too, or the file doesn't compile.
static_assert(std::size(HtmlColors) == 152);
// The binary search in namedColor relies on this order.
static_assert(std::ranges::is_sorted(HtmlColors, {}, &HTMLCOLOR::name));
// Taken from the table, so that the buffer in namedColor grows with a longer name.
constexpr size_t kLongestColor =
    std::ranges::max(HtmlColors, {}, [](const HTMLCOLOR& c) { return c.name.size(); }).name.size();

// Components must lie in 0 to 255: nothing is masked here, so a larger or negative one would spill
// into its neighbours or the transparency.
int32_t rgb(int32_t red, int32_t green, int32_t blue) {
  return static_cast<int32_t>(static_cast<uint32_t>(red) << 16 | static_cast<uint32_t>(green) << 8 |
                              static_cast<uint32_t>(blue));
}

// As browsers read any text: in three components of equal length, of which two digits count. What is no digit
// counts as 0.
int32_t parseLegacyColor(TBLOCK text) {
  constexpr uint32_t longestText = 128, longestComponent = 8;
  text = text.first(longestText);
  // Rounded up, and at least 1 so that an empty text, as behind a lone "#", gives black.
  // "123456789" has size 3, with the components 123, 456 and 789, and becomes 0x124578.
  const uint32_t size = std::max((text.len + 2) / 3, 1u);
  const auto digit = [=](uint32_t component, uint32_t i) -> int32_t {
    // The last component may reach past the end of the text; the digits lacking there count as 0
    // as well.
    const uint32_t at = component * size + i;
    return at < text.len && isAny(text[at], bitHexa) ? TBLOCK::Hexatable[text[at]] : 0;
  };
  // Of long components only the last 8 digits are looked at. Then leading digits go as long as
  // they are 0 in all three and more than two remain, so the components keep the same scale.
  uint32_t first = size - std::min(size, longestComponent);
  while (size - first > 2 && !digit(0, first) && !digit(1, first) && !digit(2, first)) ++first;
  int32_t components[3];
  for (uint32_t i = 0; i < 3; ++i)
    components[i] = size - first > 1 ? digit(i, first) << 4 | digit(i, first + 1) : digit(i, first);
  return rgb(components[0], components[1], components[2]);
}

int32_t namedColor(TBLOCK text) {
  // Keeps the copy below within its buffer; a longer text can't be a name anyway.
  if (text.len > kLongestColor) return -1;
  char folded[kLongestColor];
  std::transform(text.begin(), text.end(), folded,
                 [](uint8_t c) { return static_cast<char>(syntax::fold[c]); });
  const std::string_view name(folded, text.len);
  // This finds the first name that isn't less than the text, so it must still be compared: "re"
  // would end at "rebeccapurple".
  const HTMLCOLOR* found = std::ranges::lower_bound(HtmlColors, name, {}, &HTMLCOLOR::name);
  return found != std::end(HtmlColors) && found->name == name ? found->color : -1;
}

int32_t withTransparency(int32_t color, int32_t opacity) {  // in thousandths
  // An opacity of 250 gives 75 hundredths of transparency. At most 100 is stored above the red, so
  // the sign bit stays clear and the result can't be mistaken for -1.
  return color | (100 - std::clamp(opacity, 0, 1000) / 10) << 24;
}

// "#RGB", "#RGBA", "#RRGGBB" or "#RRGGBBAA", without the '#'.
int32_t parseCssDigits(TBLOCK digits) {
  // 1 for three or four digits, 2 for six or eight. It is 0 for fewer than three, which are
  // refused before anything is divided by it.
  const uint32_t size = digits.len / 3;  // of a component
  if (digits.len < 3 || digits.len > 8 || digits.len == 5 || digits.len == 7) return -1;
  // Without digits for it, the fourth component leaves the colour opaque.
  int32_t components[4] = {0, 0, 0, 255};
  for (uint32_t i = 0; i < digits.len / size; ++i) {
    const uint8_t high = TBLOCK::Hexatable[digits[i * size]];
    // A single digit is doubled. "1238" gives 0x112233 and an opacity of 0x88, which is 533
    // thousandths and so 47 hundredths of transparency.
    components[i] = high << 4 | (size == 1 ? high : TBLOCK::Hexatable[digits[i * size + 1]]);
  }
  return withTransparency(rgb(components[0], components[1], components[2]), components[3] * 1000 / 255);
}

// Hue in degrees, the others in thousandths.
int32_t hslColor(int32_t hue, int32_t saturation, int32_t lightness) {
  // How far a component can move from the lightness. It exceeds neither the lightness nor its
  // distance from 1000, so components stay within 0 to 1000 before they are scaled to 255.
  const int32_t reach = saturation * std::min(lightness, 1000 - lightness) / 1000;
  const auto component = [&](int32_t shift) {
    // Adding 360 brings a negative hue into the circle: -60 becomes 300.
    const int32_t k = (shift + (hue % 360 + 360) % 360) % 360;
    // The clamped part runs from -30 to 30 and moves the component by up to the full reach. For
    // hue 120, full saturation and half lightness, red has k = 120 and gets 500 - 500 = 0, green
    // has k = 0 and gets 500 + 500 = 1000, thus 255.
    return (lightness - reach * std::clamp(std::min(k - 90, 270 - k), -30, 30) / 30) * 255 / 1000;
  };
  return rgb(component(0), component(240), component(120));
}

// "rgb(1, 2, 3)", "rgba(1 2 3 / 50%)" and the same with hue, saturation and lightness.
int32_t parseCssFunction(TBLOCK name, TBLOCK arguments) {
  const bool isHsl = syntax::beginsWith(name, "hsl");
  if (!isHsl && !syntax::beginsWith(name, "rgb")) return -1;
  int32_t values[4] = {0, 0, 0, 1000};
  uint32_t count = 0;
  for (; count < 4; ++count) {
    // Spaces, commas and slashes are skipped alike, in any number, so both ways of writing the
    // arguments take the same path.
    cutBefore(arguments, [](uint8_t c) { return !(BitChars[c] & (bitWhiteSpace | bitComma)) && c != '/'; });
    const auto number = cutCssNumber(arguments);
    if (!number) break;
    // The fourth value is the opacity, for which ".5" and "50%" mean the same.
    const bool isShare = count == 3 || number->hasUnit("%");
    // With commas, saturation needs its percent sign: "hsl(120,100,50)" is refused at the 100,
    // since a comma still follows it.
    if (isHsl && count && !isShare && arguments.find(',') >= 0) return -1;
    values[count] = isShare ? std::clamp(number->share(), 0, 1000) : number->thousandths / 1000;
    // Red, green and blue end within 0 to 255 as rgb() needs them: 300 becomes 255, and 50%
    // becomes 500 * 255 / 1000 = 127. A hue isn't clamped, as hslColor wraps it.
    if (count < 3 && !isHsl)
      values[count] = std::clamp(isShare ? values[count] * 255 / 1000 : values[count], 0, 255);
    else if (count && !isShare)
      values[count] = std::clamp(values[count], 0, 100) * 10;
  }
  arguments = arguments.trimmed();
  // Behind the numbers only the closing parenthesis may stand, and even that may be missing. A
  // fifth number or other text makes the whole invalid.
  if (count < 3 || arguments.len > 1 || (!arguments.empty() && arguments.front() != ')')) return -1;
  const int32_t color =
      isHsl ? hslColor(values[0], values[1], values[2]) : rgb(values[0], values[1], values[2]);
  return withTransparency(color, values[3]);
}

// Whether all components differ by less than a limit.
bool isWithin(int32_t limit, int32_t a, int32_t b) {
  // The masks leave out the transparency, so callers mix it in beforehand.
  const auto isNear = [=](int shift) { return std::abs((a >> shift & 0xFF) - (b >> shift & 0xFF)) < limit; };
  return isNear(16) && isNear(8) && isNear(0);
}

}  // namespace

int32_t ParseHtmlColor(TBLOCK text) {
  text = text.trimmed();
  if (text.empty() || syntax::isSame(text, "transparent")) return -1;
  // Names go first, since the legacy reading would make 0x000E0D of "red".
  if (const int32_t color = namedColor(text); color >= 0) return color;
  if (text.front() != '#') return parseLegacyColor(text);
  // Only "#" with exactly three hex digits is read in the short form; four or eight digits go the
  // legacy way and give no transparency.
  return text.len == 4 && text.from(1).all(bitHexa) ? parseCssDigits(text.from(1))
                                                    : parseLegacyColor(text.from(1));
}

int32_t ParseCssColor(TBLOCK text) {
  text = text.trimmed();
  if (text.empty()) return -1;
  // Unlike in attributes, a wrong digit or number of digits gives no colour at all.
  if (text.front() == '#') return text.from(1).all(bitHexa) ? parseCssDigits(text.from(1)) : -1;
  if (syntax::isSame(text, "transparent")) return kClearColor;
  if (const int64_t open = text.find('('); open >= 0)
    return parseCssFunction(text.first(static_cast<uint32_t>(open)),
                            text.from(static_cast<uint32_t>(open) + 1));
  return text.all(bitHexa) ? parseCssDigits(text) : namedColor(text);
}

int32_t MixColors(int32_t color, int32_t behind) {
  const int32_t clear = color < 0 ? 0 : color >> 24;
  // Opaque colours and the negative special values come back unchanged.
  if (!clear) return color;
  // With no known colour behind, the one that contributes more stands for the mixture; the result
  // may then be negative.
  if (behind < 0) return clear < 50 ? color & 0xFFFFFF : behind;
  const auto mixed = [&](int shift) {
    // The weights add up to 100, so the result is an opaque colour: black at 50 on white gives 255
    // * 50 / 100 = 127 in each component.
    return ((color >> shift & 0xFF) * (100 - clear) + (behind >> shift & 0xFF) * clear) / 100;
  };
  return rgb(mixed(16), mixed(8), mixed(0));
}

bool ColorCompare(int32_t color, int32_t background) {
  constexpr int32_t invisible = 90;  // hundredths of transparency
  if (color < 0) return false;
  // Asked before the background, because such text is hard to see even on an image or an unset
  // background.
  if (color >> 24 >= invisible) return true;
  if (background < 0) return false;
  color = MixColors(color, background);
  // On pure white, light greys count as well when each component lies in 0xE0 to 0xEF: 0xE5 is 26
  // away from 0xFF and would miss the limit of 24.
  return isWithin(24, color, background) || (background == 0xFFFFFF && (color & 0xF0F0F0) == 0xE0E0E0);
}

bool IsNearColor(int32_t color, int32_t background) {
  // A wider limit than in ColorCompare. Fully transparent text counts too, as mixing makes it
  // equal to the background.
  return color >= 0 && background >= 0 && isWithin(40, MixColors(color, background), background);
}
