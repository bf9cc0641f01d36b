/*
 * Tells which doubts a declaration of a style raises: whether it may hide text, show it, move it
 * or draw much around it. The name loses its vendor's prefix and is looked up in a hash table that
 * is built at compile time from three lists, one for each kind of effect. The value can then
 * weaken that effect, by its length or by being known to do nothing. A name in none of the lists
 * raises no doubts, so a property left out there passes as harmless.
 */
#include "content/styledoubts.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "content/cssnumber.h"
#include "content/look.h"
#include "core/ascii.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

// The first three are indexes into kNamesOf and must keep its order. The last has no list: it is
// only a result.
enum class Effect : uint8_t { any, ownText, noneWhenShort, none };

// The properties of browsers, without the prefix of a vendor, that can hide text or show it. All others do
// neither.
constexpr std::string_view kAny =
    "all animation animation-name animation-range animation-timeline animation-trigger background "
    "background-color background-image border-image-source border-shape bottom box-reflect clip clip-path "
    "color direction display filter float font font-size grid grid-area grid-auto-columns grid-auto-flow "
    "grid-auto-rows grid-column grid-column-end grid-column-start grid-row grid-row-end grid-row-start "
    "grid-template grid-template-areas grid-template-rows height inset inset-block inset-block-end "
    "inset-block-start inset-inline inset-inline-end inset-inline-start left letter-spacing line-height "
    "margin margin-after margin-before margin-block margin-block-end margin-block-start margin-bottom "
    "margin-inline margin-inline-start margin-left margin-start margin-top marquee max-height max-width "
    "min-height min-width offset offset-anchor offset-distance offset-path offset-position offset-rotate "
    "opacity overflow overflow-x overflow-y overlay padding padding-bottom padding-left padding-right "
    "position position-area position-try position-try-fallbacks position-visibility right rotate scale "
    "shape-image-threshold shape-margin shape-outside text-indent text-stroke text-wrap text-wrap-mode top "
    "transform translate unicode-bidi visibility white-space width window-drag word-spacing z-index zoom";
// These touch no text but that of their element.
constexpr std::string_view kOfOwnText =
    "aspect-ratio backdrop-filter background-blend-mode background-clip block-size box-direction "
    "box-ordinal-group color-filter column-count column-width columns contain container container-type "
    "content content-visibility flex-direction flex-flow flow-into font-palette font-size-adjust inline-size "
    "line-box-contain line-clamp logical-height logical-width mask mask-box-image mask-box-image-outset "
    "mask-box-image-repeat mask-box-image-slice mask-box-image-source mask-box-image-width mask-clip "
    "mask-composite mask-image mask-mode mask-origin mask-position mask-position-x mask-position-y "
    "mask-repeat mask-size mask-type max-block-size max-inline-size max-logical-height max-logical-width "
    "min-block-size min-inline-size min-logical-height min-logical-width mix-blend-mode object-view-box "
    "order "
    "overflow-block overflow-inline text-combine text-combine-upright text-fill-color text-fit text-security "
    "writing-mode";
// These can be drawn over other text, or move their own out of sight, when they are large.
constexpr std::string_view kHarmlessWhenShort =
    "baseline-shift border border-after border-after-width border-before border-before-width border-block "
    "border-block-end border-block-end-width border-block-start border-block-start-width border-block-width "
    "border-bottom border-bottom-width border-end border-end-width border-image border-image-outset "
    "border-inline border-inline-end border-inline-end-width border-inline-start border-inline-start-width "
    "border-inline-width border-left border-left-width border-right border-right-width border-start "
    "border-start-width border-top border-top-width border-width box-shadow initial-letter margin-end "
    "margin-inline-end outline outline-offset outline-width padding-after padding-before padding-block "
    "padding-block-end padding-block-start padding-end padding-inline padding-inline-end "
    "padding-inline-start "
    "padding-start padding-top text-shadow text-stroke-width transform-origin transform-origin-x "
    "transform-origin-y transform-origin-z vertical-align";
constexpr std::string_view kNamesOf[] = {kAny, kOfOwnText, kHarmlessWhenShort};  // by Effect

// A property: its place in the names of its effect.
struct Name {
  // Offsets and lengths are cast to these types without a check, so a list must stay below 65536
  // bytes and a name below 256.
  uint16_t start = 0;
  uint8_t length = 0;  // 0 in a free slot
  Effect effect = Effect::any;
  constexpr std::string_view view() const {
    return kNamesOf[static_cast<size_t>(effect)].substr(start, length);
  }
};

// Names are found by a hash.
constexpr uint32_t kSlots = 1024;
// Letters are lowered so that a name finds its slot in whatever case a style writes it. The modulo
// keeps only the lowest ten bits, so the shift mixes higher ones into them.
constexpr uint32_t slotOf(std::string_view name) {
  uint32_t hash = 0;
  for (const char c : name) hash = hash * 31 + static_cast<uint8_t>(toLower(c));
  return (hash ^ hash >> 11) % kSlots;
}

// A name whose slot is taken moves on to the next free one, from the last slot round to the first.
// Some slots must stay free, since only a free one ends the search for an unknown name.
constexpr auto kNames = [] {
  std::array<Name, kSlots> names{};
  for (size_t effect = 0; effect < std::size(kNamesOf); ++effect) {
    const std::string_view all = kNamesOf[effect];
    for (size_t start = 0, end = 0; end < all.size(); start = end + 1) {
      // Behind the last name no blank is found, and min() turns that into the end of the list.
      // Where a list is continued in another literal, the blank at the seam is needed, or two
      // names would become one.
      end = std::min(all.find(' ', start), all.size());
      uint32_t slot = slotOf(all.substr(start, end - start));
      while (names[slot].length) slot = (slot + 1) % kSlots;
      names[slot] = {static_cast<uint16_t>(start), static_cast<uint8_t>(end - start),
                     static_cast<Effect>(effect)};
    }
  }
  return names;
}();

// What is known of a name, or nothing.
const Name* findName(TBLOCK name) {
  // Other names may lie in between, so the search goes on until the name or a free slot turns up.
  for (uint32_t slot = slotOf(name.view()); kNames[slot].length; slot = (slot + 1) % kSlots)
    if (syntax::isSame(name, kNames[slot].view())) return &kNames[slot];
  return nullptr;
}

// Whether no length in a value is longer, in points.
bool isShort(TBLOCK value, int32_t most) {
  // Words end at commas, too, as lists of shadows have them. Those that are no numbers don't
  // matter, and an empty value is short.
  for (TBLOCK word; !(word = nextWord(value, bitWhiteSpace | bitComma)).empty();) {
    if (word.find('(') >= 0) {
      // Other functions, such as calc(), can yield any length, so they count as long.
      if (!syntax::beginsWithAny(word, {"rgb", "hsl", "url("})) return false;
      // Of "rgb(0, 0, 0)" the word is only "rgb(0"; the rest is dropped up to the bracket, lest
      // its parts be read as lengths.
      if (word.back() != ')') TBLOCK::BlockBeforeChar(value, ')', true);
      continue;
    }
    const auto number = cutCssNumber(word);
    const bool isInLetters = number && (number->hasUnit("em") || number->hasUnit("rem"));
    // An em counts as 1000 / 60, about 16 points, so 2em are 2000 / 60 = 33. Fractions are
    // dropped, and a negative length counts by its size.
    if (number && std::abs(number->thousandths) / (isInLetters ? 60 : 1000) > most) return false;
  }
  return true;
}

// With these values properties do nothing.
struct HarmlessValue {
  std::string_view name, value;
};
// The whole value has to match: "0" is harmless for text-stroke, while "0 red" keeps its doubts.
constexpr HarmlessValue kHarmlessValues[] = {{"flex-direction", "row"},
                                             {"flex-direction", "column"},
                                             {"flex-flow", "row wrap"},
                                             {"zoom", "1"},
                                             {"background-clip", "border-box"},
                                             {"background-clip", "padding-box"},
                                             {"zoom", "100%"},
                                             {"text-stroke", "0"},
                                             {"writing-mode", "horizontal-tb"}};

Effect effectOf(const Name& known, TBLOCK value) {
  // Returned as it is, because the caller measures the value against two limits.
  if (known.effect == Effect::noneWhenShort) return known.effect;
  const bool isHarmless = std::ranges::any_of(kHarmlessValues, [&](const HarmlessValue& harmless) {
    return known.view() == harmless.name && syntax::isSame(value, harmless.value);
  });
  if (isHarmless) return Effect::none;
  // Only what is pushed behind all others can lie behind its page.
  if (known.view() == "z-index") return value.find('-') < 0 ? Effect::none : Effect::any;
  if (known.view() != "filter") return known.effect;
  // This comes before the search for "shadow", which the name of such an old filter may contain.
  if (syntax::containsAny(value, {"progid:", "alpha("})) return Effect::none;  // of an old browser
  return syntax::containsAny(value, {"shadow", "url("}) ? Effect::any : Effect::ownText;
}

}  // namespace

TBLOCK WithoutVendor(TBLOCK name) {
  // Custom properties like --x pass this test, too, but match no prefix and stay whole.
  if (!name.view().starts_with('-')) return name;
  for (const std::string_view vendor : {"-webkit-", "-moz-", "-ms-", "-o-", "-apple-", "-epub-"})
    if (syntax::beginsWith(name, vendor)) return name.from(static_cast<uint32_t>(vendor.size()));
  return name;
}

// With a border of 1em, 16 points, the result is 0; 2em, 33 points, give only ldDraws; 20em, 333
// points, exceed a paragraph and give the same bits as a property that can do anything.
uint8_t DoubtsOfStyle(TBLOCK name, TBLOCK value) {
  constexpr int32_t paragraph = 300, line = 16;  // in points
  // ldDisplay is in neither set, so even the property display doesn't raise it here.
  constexpr uint8_t ownText = ldHides | ldShows, any = ownText | ldMoves;
  const Name* const known = findName(WithoutVendor(name));
  switch (known ? effectOf(*known, value) : Effect::none) {
    case Effect::none:
      return 0;
    case Effect::noneWhenShort:
      // isShort() uses up its own copy of the value, so the second call measures it from the start
      // again.
      if (isShort(value, line)) return 0;
      return isShort(value, paragraph) ? uint8_t{ldDraws} : any;
    case Effect::ownText:
      return ownText;
    case Effect::any:
      break;
  }
  return any;
}
