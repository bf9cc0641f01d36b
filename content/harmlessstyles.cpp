#include "content/harmlessstyles.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string_view>

#include "core/ascii.h"
#include "core/compare.h"

namespace {

// Without the prefix of a vendor. Some are no property at all, but real mail has them.
constexpr std::string_view kHarmless[] = {"accent-color",
                                          "align",
                                          "align-content",
                                          "align-items",
                                          "align-self",
                                          "alignment-baseline",
                                          "alt",
                                          "animation-delay",
                                          "animation-duration",
                                          "animation-timing-function",
                                          "ansi-language",
                                          "appearance",
                                          "azimuth",
                                          "background-attachment",
                                          "background-origin",
                                          "background-position",
                                          "background-position-y",
                                          "background-repeat",
                                          "background-size",
                                          "behavior",
                                          "bgcolor",
                                          "bidi-language",
                                          "block-indent",
                                          "border",
                                          "border-block",
                                          "border-block-color",
                                          "border-block-end",
                                          "border-block-start",
                                          "border-bottom",
                                          "border-bottom-color",
                                          "border-bottom-left-radius",
                                          "border-bottom-right-radius",
                                          "border-bottom-style",
                                          "border-bottom-width",
                                          "border-collapse",
                                          "border-color",
                                          "border-horizontal-spacing",
                                          "border-image",
                                          "border-inline",
                                          "border-left",
                                          "border-left-color",
                                          "border-left-style",
                                          "border-left-width",
                                          "border-radius",
                                          "border-right",
                                          "border-right-color",
                                          "border-right-style",
                                          "border-right-width",
                                          "border-spacing",
                                          "border-style",
                                          "border-top",
                                          "border-top-color",
                                          "border-top-left-radius",
                                          "border-top-right-radius",
                                          "border-top-style",
                                          "border-top-width",
                                          "border-vertical-spacing",
                                          "border-width",
                                          "box-align",
                                          "box-orient",
                                          "box-pack",
                                          "box-sizing",
                                          "break-after",
                                          "break-before",
                                          "break-inside",
                                          "caret-color",
                                          "cell-padding",
                                          "cell-spacing",
                                          "cellpadding",
                                          "cellspacing",
                                          "charset",
                                          "class",
                                          "clear",
                                          "color-adjust",
                                          "color-scheme",
                                          "cols",
                                          "column-gap",
                                          "cursor",
                                          "empty-cells",
                                          "face",
                                          "fill",
                                          "flex-wrap",
                                          "font-color",
                                          "font-display",
                                          "font-famaddressy",
                                          "font-family",
                                          "font-feature-settings",
                                          "font-kerning",
                                          "font-language-override",
                                          "font-optical-sizing",
                                          "font-smooth",
                                          "font-smoothing",
                                          "font-stretch",
                                          "font-style",
                                          "font-synthesis",
                                          "font-variant",
                                          "font-variant-alternates",
                                          "font-variant-caps",
                                          "font-variant-east-asian",
                                          "font-variant-ligatures",
                                          "font-variant-numeric",
                                          "font-variant-position",
                                          "font-variation-settings",
                                          "font-weight",
                                          "forced-color-adjust",
                                          "frame",
                                          "gap",
                                          "grid-gap",
                                          "grid-template-columns",
                                          "hanging-punctuation",
                                          "href",
                                          "hspace",
                                          "hyphenate-character",
                                          "hyphens",
                                          "image-rendering",
                                          "interpolation-mode",
                                          "justify-content",
                                          "justify-items",
                                          "justify-self",
                                          "layout-grid-mode",
                                          "line-break",
                                          "line-height-alt",
                                          "line-height-rule",
                                          "list-style",
                                          "list-style-image",
                                          "list-style-position",
                                          "list-style-type",
                                          "margin-after",
                                          "margin-before",
                                          "margin-right",
                                          "marks",
                                          "moz-border-radius",
                                          "moz-osx-font-smoothing",
                                          "nbsp-mode",
                                          "nowrap",
                                          "object-fit",
                                          "object-position",
                                          "orphans",
                                          "osx-font-smoothing",
                                          "outline-color",
                                          "outline-style",
                                          "overflow-anchor",
                                          "overflow-wrap",
                                          "overscroll-behavior",
                                          "padding-alt",
                                          "padding-block",
                                          "padding-inline",
                                          "padding-top",
                                          "page",
                                          "page-break-after",
                                          "page-break-before",
                                          "page-break-inside",
                                          "panose-1",
                                          "paragraph-type",
                                          "pointer-events",
                                          "print-color-adjust",
                                          "punctuation-trim",
                                          "punctuation-wrap",
                                          "quotes",
                                          "resize",
                                          "row-gap",
                                          "rows",
                                          "ruby-align",
                                          "ruby-position",
                                          "rules",
                                          "scroll-behavior",
                                          "size",
                                          "speak",
                                          "src",
                                          "stop-color",
                                          "stroke",
                                          "stroke-width",
                                          "supported-color-schemes",
                                          "tab-interval",
                                          "tab-size",
                                          "table-layout",
                                          "table-width",
                                          "tap-highlight-color",
                                          "target",
                                          "target-name",
                                          "target-new",
                                          "text-align",
                                          "text-align-last",
                                          "text-autospace",
                                          "text-decoration",
                                          "text-decoration-color",
                                          "text-decoration-line",
                                          "text-decoration-skip",
                                          "text-decoration-skip-ink",
                                          "text-decoration-style",
                                          "text-decoration-thickness",
                                          "text-emphasis",
                                          "text-justify",
                                          "text-kashida-space",
                                          "text-raise",
                                          "text-rendering",
                                          "text-size-adjust",
                                          "text-transform",
                                          "text-underline",
                                          "text-underline-color",
                                          "text-underline-offset",
                                          "text-underline-position",
                                          "title",
                                          "touch-action",
                                          "touch-callout",
                                          "transition",
                                          "transition-delay",
                                          "transition-duration",
                                          "transition-property",
                                          "transition-timing-function",
                                          "type",
                                          "unicode-range",
                                          "user-drag",
                                          "user-modify",
                                          "user-select",
                                          "user-zoom",
                                          "v-text-anchor",
                                          "valign",
                                          "viewport",
                                          "vspace",
                                          "webkit-border-radius",
                                          "widows",
                                          "will-change",
                                          "word-break",
                                          "word-wrap"};

// Found by a hash of their names.
constexpr uint32_t kSlots = 1024;

constexpr uint32_t slotOf(std::string_view name) {
  uint32_t hash = 0;
  for (const char c : name) hash = hash * 31 + toLower(c);
  return (hash ^ hash >> 10) % kSlots;
}

constexpr auto harmlessBySlot = [] {
  std::array<uint8_t, kSlots> places{};  // one behind
  static_assert(std::size(kHarmless) < 256);
  for (uint8_t i = 0; i < std::size(kHarmless); ++i) {
    uint32_t slot = slotOf(kHarmless[i]);
    while (places[slot]) slot = (slot + 1) % kSlots;
    places[slot] = static_cast<uint8_t>(i + 1);
  }
  return places;
}();

bool isListed(TBLOCK name) {
  for (uint32_t slot = slotOf(name.view()); const uint8_t place = harmlessBySlot[slot];
       slot = (slot + 1) % kSlots)
    if (syntax::isSame(name, kHarmless[place - 1])) return true;
  return false;
}

// These are harmless with some values.
struct HarmlessValue {
  std::string_view name, value;
};
constexpr HarmlessValue kHarmlessValues[] = {
    {"flex-direction", "row"}, {"flex-direction", "column"},      {"zoom", "1"},
    {"zoom", "100%"},          {"background-clip", "border-box"}, {"background-clip", "padding-box"},
    {"text-wrap", "balance"},  {"text-wrap", "pretty"},           {"text-wrap", "wrap"},
    {"z-index", "1"},          {"text-overflow", "ellipsis"},     {"text-stroke-width", "0px"},
    {"text-stroke", "0"}};

// These can be drawn over other text, or away from their own, when they are large.
constexpr std::string_view kFarReaching[] = {"box-shadow",    "outline",     "outline-offset",
                                             "outline-width", "text-shadow", "vertical-align"};

// Whether no length is longer than two digits of pixels.
bool isShort(TBLOCK value) {
  uint32_t digits = 0;
  for (const uint8_t c : value) {
    if (!isDigit(static_cast<char>(c)) && digits > 1 && (digits > 2 || toLower(static_cast<char>(c)) == 'e'))
      return false;
    digits = isDigit(static_cast<char>(c)) ? digits + 1 : 0;
  }
  return digits < 3;
}

}  // namespace

bool IsHarmlessStyle(TBLOCK name, TBLOCK value) {
  if (isListed(name)) return true;
  if (name.view().starts_with('-')) {
    // Browsers know some prefixes of vendors, and "--" for variables.
    constexpr std::string_view prefixes[] = {"-webkit-", "-moz-", "-ms-", "-o-", "-apple-", "-epub-"};
    const auto* const prefix =
        std::ranges::find_if(prefixes, [=](auto known) { return syntax::beginsWith(name, known); });
    if (prefix == std::end(prefixes)) return true;
    name.advance(static_cast<uint32_t>(prefix->size()));
    if (isListed(name)) return true;
  }
  if (syntax::isAnyOf(name, kFarReaching))
    return value.find('(') >= 0 || value.find('#') >= 0 || isShort(value);
  // Of Word, of an old browser, and what changes nothing.
  return syntax::beginsWith(name, "mso-") || syntax::beginsWith(value, "progid:") ||
         syntax::beginsWith(name, "scrollbar-") ||
         syntax::isAnyOf(value, {"none", "normal", "auto", "initial", "unset", "inherit"}) ||
         std::ranges::any_of(kHarmlessValues, [=](const HarmlessValue& harmless) {
           return syntax::isSame(name, harmless.name) && syntax::isSame(value, harmless.value);
         });
}
