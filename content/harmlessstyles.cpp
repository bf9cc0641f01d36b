#include "content/harmlessstyles.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "content/cssnumber.h"
#include "core/ascii.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

// Names without the prefix of a vendor. Some are no property at all, but real mail has them.
constexpr std::string_view kHarmless =
    "accent-color align align-content align-items align-self alignment-baseline animation-delay "
    "animation-duration animation-timing-function ansi-language appearance azimuth background-attachment "
    "background-origin background-position background-position-y background-repeat background-size "
    "behavior bgcolor bidi-language block-indent border-block-color border-bottom-color "
    "border-bottom-left-radius border-bottom-right-radius border-bottom-style border-collapse "
    "border-color border-horizontal-spacing border-image border-left-color border-left-style "
    "border-radius border-right-color border-right-style border-spacing border-style border-top-color "
    "border-top-left-radius border-top-right-radius border-top-style border-vertical-spacing box-align "
    "box-orient box-pack box-sizing break-after break-before break-inside caret-color cell-padding "
    "cell-spacing cellpadding cellspacing clear color-adjust color-scheme column-gap cursor empty-cells "
    "fill flex-wrap font-color font-display font-famaddressy font-family font-feature-settings "
    "font-kerning font-language-override font-optical-sizing font-smooth font-smoothing font-stretch "
    "font-style font-synthesis font-variant font-variant-alternates font-variant-caps "
    "font-variant-east-asian font-variant-ligatures font-variant-numeric font-variant-position "
    "font-variation-settings font-weight forced-color-adjust gap grid-gap grid-template-columns "
    "hanging-punctuation hyphenate-character hyphens image-rendering interpolation-mode justify-content "
    "justify-items justify-self layout-grid-mode line-break line-height-alt line-height-rule list-style "
    "list-style-image list-style-position list-style-type margin-right marks moz-border-radius "
    "moz-osx-font-smoothing nbsp-mode object-fit object-position orphans osx-font-smoothing "
    "outline-color outline-style overflow-anchor overflow-wrap overscroll-behavior padding-alt page "
    "page-break-after page-break-before page-break-inside panose-1 paragraph-type pointer-events "
    "print-color-adjust punctuation-trim punctuation-wrap quotes resize row-gap ruby-align ruby-position "
    "scroll-behavior size speak src stop-color stroke stroke-width supported-color-schemes tab-interval "
    "tab-size table-layout table-width tap-highlight-color target-name target-new text-align "
    "text-align-last text-autospace text-decoration text-decoration-color text-decoration-line "
    "text-decoration-skip text-decoration-skip-ink text-decoration-style text-decoration-thickness "
    "text-emphasis text-justify text-kashida-space text-raise text-rendering text-size-adjust "
    "text-transform text-underline text-underline-color text-underline-offset text-underline-position "
    "touch-action touch-callout transition transition-delay transition-duration transition-property "
    "transition-timing-function unicode-range user-drag user-modify user-select user-zoom v-text-anchor "
    "valign viewport webkit-border-radius widows will-change word-break word-wrap";
// These can be drawn over other text, or move their own out of sight, when they are large.
constexpr std::string_view kHarmlessWhenShort =
    "border border-bottom border-bottom-width border-left border-left-width border-right "
    "border-right-width border-top border-top-width border-width box-shadow outline outline-offset "
    "outline-width padding-top text-shadow vertical-align";

constexpr std::string_view cutName(std::string_view& names) {
  const std::string_view name = names.substr(0, names.find(' '));
  names.remove_prefix(std::min(name.size() + 1, names.size()));
  return name;
}

// Names are found by a hash.
constexpr uint32_t kSlots = 1024;
constexpr uint32_t slotOf(std::string_view name) {
  uint32_t hash = 0;
  for (const char c : name) hash = hash * 31 + static_cast<uint8_t>(toLower(c));
  return (hash ^ hash >> 10) % kSlots;
}

struct Name {
  std::string_view name;
  bool isWhenShort = false;
};
constexpr auto kNames = [] {
  std::array<Name, kSlots> names{};
  for (std::string_view list : {kHarmless, kHarmlessWhenShort})
    for (const bool isWhenShort = list == kHarmlessWhenShort; !list.empty();) {
      const std::string_view name = cutName(list);
      uint32_t slot = slotOf(name);
      while (!names[slot].name.empty()) slot = (slot + 1) % kSlots;
      names[slot] = {name, isWhenShort};
    }
  return names;
}();

// What is known of a name, or nothing.
const Name* findName(TBLOCK name) {
  for (uint32_t slot = slotOf(name.view()); !kNames[slot].name.empty(); slot = (slot + 1) % kSlots)
    if (syntax::isSame(name, kNames[slot].name)) return &kNames[slot];
  return nullptr;
}

// Whether no length in a value reaches out of a paragraph.
bool isShort(TBLOCK value) {
  constexpr int32_t most = 300'000, mostLetters = 20'000;  // in thousandths
  for (TBLOCK word; !(word = nextWord(value, bitWhiteSpace | bitComma)).empty();) {
    if (word.find('(') >= 0 && !syntax::beginsWithAny(word, {"rgb", "hsl"})) return false;
    const auto number = cutCssNumber(word);
    const bool isInLetters = number && (number->hasUnit("em") || number->hasUnit("rem"));
    if (number && std::abs(number->thousandths) > (isInLetters ? mostLetters : most)) return false;
  }
  return true;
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

}  // namespace

bool IsHarmlessStyle(TBLOCK name, TBLOCK value) {
  const Name* known = findName(name);
  if (!known && name.view().starts_with('-')) {
    // Browsers know some prefixes of vendors, and "--" for variables.
    constexpr std::string_view prefixes[] = {"-webkit-", "-moz-", "-ms-", "-o-", "-apple-", "-epub-"};
    const auto* const prefix =
        std::ranges::find_if(prefixes, [=](auto vendor) { return syntax::beginsWith(name, vendor); });
    if (prefix == std::end(prefixes)) return true;
    name.advance(static_cast<uint32_t>(prefix->size()));
    known = findName(name);
  }
  if (known) return !known->isWhenShort || isShort(value);
  // Of Word, and of an old browser.
  return syntax::beginsWith(name, "mso-") || syntax::beginsWith(name, "scrollbar-") ||
         syntax::beginsWith(value, "progid:") ||
         std::ranges::any_of(kHarmlessValues, [=](const HarmlessValue& harmless) {
           return syntax::isSame(name, harmless.name) && syntax::isSame(value, harmless.value);
         });
}
