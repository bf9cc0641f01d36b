/*
 * Judges one declaration of a style by what it could do to the text that is seen: DoubtsOfStyle
 * returns flags for hiding, showing, moving or drawing over text, or 0. It cuts off a vendor's
 * prefix, finds the name in a hash table that is built while compiling, and has effectOf weigh the
 * value where that matters. kOfBrowsers puts the names into the table, and the lists after it
 * replace the effect that they start with. So a property in no other list raises doubts unless
 * effectOf knows its value, while a name that isn't in the table raises none.
 */
#include "content/harmlessstyles.h"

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

// All properties that browsers have, without the prefix of a vendor: those in document.body.style for which
// CSS.supports(name, "inherit"). What isn't judged below may do anything.
constexpr std::string_view kOfBrowsers =
#include "content/cssproperties.inc"
    ;
// For these the value isn't even read. A name here, as in the two lists below, counts only if
// kOfBrowsers has it in the same spelling; otherwise its judgement lands in a free slot, which
// findName never returns. Every line but the last needs a blank at its end, or two names would
// merge into one.
constexpr std::string_view kHarmless =
    "accent-color align-content align-items align-self alignment-baseline anchor-name anchor-scope "
    "animation-composition animation-delay animation-direction animation-duration animation-fill-mode "
    "animation-iteration-count animation-play-state animation-range-end animation-range-start "
    "animation-timing-function app-region appearance backface-visibility background-attachment "
    "background-origin background-position background-position-x background-position-y background-repeat "
    "background-size baseline-source border-after-color border-after-style border-before-color "
    "border-before-style border-block-color border-block-end-color border-block-end-style "
    "border-block-start-color border-block-start-style border-block-style border-bottom-color "
    "border-bottom-left-radius border-bottom-right-radius border-bottom-style border-collapse border-color "
    "border-end-color border-end-end-radius border-end-start-radius border-end-style "
    "border-horizontal-spacing border-image-repeat border-image-slice border-image-width "
    "border-inline-color border-inline-end-color border-inline-end-style border-inline-start-color "
    "border-inline-start-style border-inline-style border-left-color border-left-style border-radius "
    "border-right-color border-right-style border-spacing border-start-color border-start-end-radius "
    "border-start-start-radius border-start-style border-style border-top-color border-top-left-radius "
    "border-top-right-radius border-top-style border-vertical-spacing box-align box-decoration-break "
    "box-flex box-orient box-pack box-sizing break-after break-before break-inside buffered-rendering "
    "caption-side caret-animation caret-color caret-shape clear clip-rule color-adjust color-interpolation "
    "color-interpolation-filters color-rendering color-scheme column-break-after column-break-before "
    "column-break-inside column-fill column-gap column-height column-rule column-rule-break "
    "column-rule-color column-rule-inset column-rule-inset-cap column-rule-inset-cap-end "
    "column-rule-inset-cap-start column-rule-inset-end column-rule-inset-junction "
    "column-rule-inset-junction-end column-rule-inset-junction-start column-rule-inset-start "
    "column-rule-style column-rule-visibility-items column-rule-width column-span column-wrap "
    "contain-intrinsic-block-size contain-intrinsic-height contain-intrinsic-inline-size "
    "contain-intrinsic-size contain-intrinsic-width container-name corner-block-end-shape "
    "corner-block-start-shape corner-bottom-left-shape corner-bottom-right-shape corner-bottom-shape "
    "corner-end-end-shape corner-end-start-shape corner-inline-end-shape corner-inline-start-shape "
    "corner-left-shape corner-right-shape corner-shape corner-start-end-shape corner-start-start-shape "
    "corner-top-left-shape corner-top-right-shape corner-top-shape counter-increment counter-reset "
    "counter-set cursor cx cy d dominant-baseline dynamic-range-limit empty-cells field-sizing fill "
    "fill-opacity fill-rule flex flex-basis flex-grow flex-line-count flex-shrink flex-wrap float-edge "
    "flood-color flood-opacity font-family font-feature-settings font-kerning font-language-override "
    "font-optical-sizing font-smoothing font-stretch font-style font-synthesis font-synthesis-position "
    "font-synthesis-small-caps font-synthesis-style font-synthesis-weight font-variant "
    "font-variant-alternates font-variant-caps font-variant-east-asian font-variant-emoji "
    "font-variant-ligatures font-variant-numeric font-variant-position font-variation-settings font-weight "
    "force-broken-image-icon forced-color-adjust frame-sizing gap grid-column-gap grid-gap grid-row-gap "
    "grid-template-columns hyphenate-character hyphenate-limit-chars hyphens image-orientation "
    "image-rendering ime-mode interactivity interest-delay interest-delay-end interest-delay-start "
    "interpolate-size isolation justify-content justify-items justify-self lighting-color line-break "
    "list-style list-style-image list-style-position list-style-type locale margin-right margin-trim marker "
    "marker-end marker-mid marker-start math-depth math-shift math-style object-fit object-position orient "
    "orphans outline-color outline-style overflow-anchor overflow-clip-margin overflow-wrap "
    "overscroll-behavior overscroll-behavior-block overscroll-behavior-inline overscroll-behavior-x "
    "overscroll-behavior-y page page-break-after page-break-before page-break-inside page-margin-safety "
    "page-orientation paint-order perspective perspective-origin perspective-origin-x perspective-origin-y "
    "place-content place-items place-self pointer-events position-anchor position-try-order "
    "print-color-adjust quotes r reading-flow reading-order resize row-gap row-rule row-rule-break "
    "row-rule-color row-rule-inset row-rule-inset-cap row-rule-inset-cap-end row-rule-inset-cap-start "
    "row-rule-inset-end row-rule-inset-junction row-rule-inset-junction-end row-rule-inset-junction-start "
    "row-rule-inset-start row-rule-style row-rule-visibility-items row-rule-width rtl-ordering ruby-align "
    "ruby-overhang ruby-position rule rule-break rule-color rule-inset rule-inset-cap rule-inset-end "
    "rule-inset-junction rule-inset-start rule-overlap rule-style rule-visibility-items rule-width rx ry "
    "scroll-axis-lock scroll-behavior scroll-initial-target scroll-margin scroll-margin-block "
    "scroll-margin-block-end scroll-margin-block-start scroll-margin-bottom scroll-margin-inline "
    "scroll-margin-inline-end scroll-margin-inline-start scroll-margin-left scroll-margin-right "
    "scroll-margin-top scroll-marker-group scroll-padding scroll-padding-block scroll-padding-block-end "
    "scroll-padding-block-start scroll-padding-bottom scroll-padding-inline scroll-padding-inline-end "
    "scroll-padding-inline-start scroll-padding-left scroll-padding-right scroll-padding-top "
    "scroll-snap-align scroll-snap-stop scroll-snap-type scroll-target-group scroll-timeline "
    "scroll-timeline-axis scroll-timeline-name scrollbar-color scrollbar-gutter scrollbar-width "
    "shape-rendering size speak stop-color stop-opacity stroke stroke-dasharray stroke-dashoffset "
    "stroke-linecap stroke-linejoin stroke-miterlimit stroke-opacity stroke-width tab-size table-layout "
    "tap-highlight-color text-align text-align-last text-anchor text-autospace text-box text-box-edge "
    "text-box-trim text-decoration text-decoration-color text-decoration-inset text-decoration-line "
    "text-decoration-skip-ink text-decoration-style text-decoration-thickness text-decorations-in-effect "
    "text-emphasis text-emphasis-color text-emphasis-position text-emphasis-style text-justify "
    "text-orientation text-overflow text-rendering text-size-adjust text-spacing-trim text-stroke-color "
    "text-transform text-underline-offset text-underline-position text-wrap-style timeline-scope "
    "timeline-trigger timeline-trigger-activation-range timeline-trigger-activation-range-end "
    "timeline-trigger-activation-range-start timeline-trigger-active-range "
    "timeline-trigger-active-range-end timeline-trigger-active-range-start timeline-trigger-name "
    "timeline-trigger-source touch-action transform-box transform-style transition transition-behavior "
    "transition-delay transition-duration transition-property transition-timing-function trigger-scope "
    "user-drag user-modify user-select vector-effect view-timeline view-timeline-axis view-timeline-inset "
    "view-timeline-name view-transition-class view-transition-group view-transition-name "
    "view-transition-scope white-space-collapse widows will-change word-break word-wrap x y";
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
    "padding-inline-start padding-start padding-top text-shadow text-stroke-width transform-origin "
    "transform-origin-x transform-origin-y transform-origin-z vertical-align";
// These can hide the text of their element, or show it, but touch no other.
constexpr std::string_view kOfOwnText =
    "aspect-ratio backdrop-filter background-blend-mode background-clip block-size box-direction "
    "box-ordinal-group color-filter column-count column-width columns contain container container-type "
    "content content-visibility flex-direction flex-flow flow-into font-palette font-size-adjust "
    "inline-size line-box-contain line-clamp logical-height logical-width mask mask-box-image "
    "mask-box-image-outset mask-box-image-repeat mask-box-image-slice mask-box-image-source "
    "mask-box-image-width mask-clip mask-composite mask-image mask-mode mask-origin mask-position "
    "mask-position-x mask-position-y mask-repeat mask-size mask-type max-block-size max-inline-size "
    "max-logical-height max-logical-width min-block-size min-inline-size min-logical-height "
    "min-logical-width mix-blend-mode object-view-box order overflow-block overflow-inline text-combine "
    "text-combine-upright text-fill-color text-fit text-security writing-mode";

constexpr std::string_view cutName(std::string_view& names) {
  const std::string_view name = names.substr(0, names.find(' '));
  // The last name has no blank behind it, so the cut is limited to what is left: "gap size" gives
  // "gap" and leaves "size", then the smaller of 5 and 4 leaves nothing.
  names.remove_prefix(std::min(name.size() + 1, names.size()));
  return name;
}

// What a property may do: anything, also to text outside its element; hide or show its own text;
// nothing as long as its lengths are small; or nothing at all.
enum class Effect : uint8_t { any, ownText, noneWhenShort, none };

// A property: its name in kOfBrowsers.
struct Name {
  // An offset into kOfBrowsers, which therefore has to stay below 65536 bytes: the cast that fills
  // this field would cut a larger one without a word.
  uint16_t start = 0;
  uint8_t length = 0;  // 0 in a free slot
  // The cautious default: a property that nobody has judged may do anything.
  Effect effect = Effect::any;
  constexpr std::string_view view() const { return kOfBrowsers.substr(start, length); }
};

// Names are found by a hash.
constexpr uint32_t kSlots = 2048;
constexpr uint32_t slotOf(std::string_view name) {
  uint32_t hash = 0;
  // Small letters are hashed, so a name written in capitals starts its search at the same slot. An
  // overflow just wraps around, as the type is unsigned.
  for (const char c : name) hash = hash * 31 + static_cast<uint8_t>(toLower(c));
  // The remainder keeps only the low 11 bits, so higher ones are mixed into them first. For "cx"
  // the hash is 99 * 31 + 120 = 3189; with 3189 >> 11 = 1 it becomes 3188, and the slot is 1140.
  return (hash ^ hash >> 11) % kSlots;
}

// All names are entered before any is judged. The other way round, entering a name would set its
// effect back to any, and a judgement would find no entry to change.
constexpr auto kNames = [] {
  std::array<Name, kSlots> names{};
  // Gives the slot that holds the name, or else the free one where it belongs. Names that meet at
  // a slot move on to the next, and behind the last slot the search goes on at 0.
  const auto find = [&](std::string_view name) -> Name& {
    uint32_t slot = slotOf(name);
    while (names[slot].length && names[slot].view() != name) slot = (slot + 1) % kSlots;
    return names[slot];
  };
  for (std::string_view rest = kOfBrowsers; !rest.empty();) {
    // The rest is always the tail of kOfBrowsers, so the difference in size is where the name
    // starts.
    const size_t start = kOfBrowsers.size() - rest.size();
    const std::string_view name = cutName(rest);
    find(name) = {static_cast<uint16_t>(start), static_cast<uint8_t>(name.size())};
  }
  const auto judge = [&](std::string_view list, Effect effect) {
    while (!list.empty()) find(cutName(list)).effect = effect;
  };
  // If a name stood in more than one list, the last of these calls would win.
  judge(kHarmless, Effect::none);
  judge(kHarmlessWhenShort, Effect::noneWhenShort);
  judge(kOfOwnText, Effect::ownText);
  return names;
}();

// What is known of a name, or nothing.
const Name* findName(TBLOCK name) {
  // Follows the same path as find above, so both must step alike. The first free slot proves that
  // the name is missing, because no name is ever taken out. The table holds names without a
  // prefix, so the caller has to remove it first.
  for (uint32_t slot = slotOf(name.view()); kNames[slot].length; slot = (slot + 1) % kSlots)
    if (syntax::isSame(name, kNames[slot].view())) return &kNames[slot];
  return nullptr;
}

// Whether no length in a value is longer, in points.
bool isShort(TBLOCK value, int32_t most) {
  // Words without a number, such as "solid", don't count, and a value without any length is short.
  for (TBLOCK word; !(word = nextWord(value, bitWhiteSpace | bitComma)).empty();) {
    if (word.find('(') >= 0) {
      // What other functions result in, calc() for example, can't be told from their text, so the
      // value counts as long.
      if (!syntax::beginsWithAny(word, {"rgb", "hsl", "url("})) return false;
      // Words end at blanks and commas, so of "rgb(1, 2, 3)" only "rgb(1" was taken. The other
      // arguments have to go too, or they would be read as lengths.
      if (word.back() != ')') TBLOCK::BlockBeforeChar(value, ')', true);
      continue;
    }
    const auto number = cutCssNumber(word);
    const bool isInLetters = number && (number->hasUnit("em") || number->hasUnit("rem"));
    // Dividing thousandths by 60 counts an em as about 16 points: 1em gives 1000 / 60 = 16, which
    // still passes a limit of 16, while 1.1em gives 18 and doesn't. Fractions are dropped, so 16.9
    // passes as well. The sign is ignored, because a large negative length moves things just as
    // far.
    if (number && std::abs(number->thousandths) / (isInLetters ? 60 : 1000) > most) return false;
  }
  return true;
}

// With these values properties do nothing.
struct HarmlessValue {
  std::string_view name, value;
};
// The whole value has to match, so "row" is listed but "row-reverse" keeps the effect of its
// property. Names stand here without a prefix and as kOfBrowsers spells them. An entry for a
// property of kHarmless or kHarmlessWhenShort would never be reached, since effectOf returns
// before it looks here.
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
  // The lists settle these two, and for the second DoubtsOfStyle measures the lengths itself.
  if (known.effect == Effect::none || known.effect == Effect::noneWhenShort) return known.effect;
  const bool isHarmless = std::ranges::any_of(kHarmlessValues, [&](const HarmlessValue& harmless) {
    return known.view() == harmless.name && syntax::isSame(value, harmless.value);
  });
  if (isHarmless) return Effect::none;
  // Only what is pushed behind all others can lie behind its page.
  if (known.view() == "z-index") return value.find('-') < 0 ? Effect::none : Effect::any;
  if (known.view() != "filter") return known.effect;
  // This has to come first: a value with "progid:" may also contain "shadow", which would
  // otherwise raise every doubt of the next line.
  if (syntax::containsAny(value, {"progid:", "alpha("})) return Effect::none;  // of an old browser
  // A shadow can fall on text outside the element, and what a url() refers to isn't known here.
  // Other filters, such as opacity(0), change just the element they belong to.
  return syntax::containsAny(value, {"shadow", "url("}) ? Effect::any : Effect::ownText;
}

}  // namespace

TBLOCK WithoutVendor(TBLOCK name) {
  if (!name.view().starts_with('-')) return name;
  // At most one prefix is cut: "-webkit-box-flex" becomes "box-flex". A name that begins with "-"
  // but with none of these comes back as it is.
  for (const std::string_view vendor : {"-webkit-", "-moz-", "-ms-", "-o-", "-apple-", "-epub-"})
    if (syntax::beginsWith(name, vendor)) return name.from(static_cast<uint32_t>(vendor.size()));
  return name;
}

uint8_t DoubtsOfStyle(TBLOCK name, TBLOCK value) {
  constexpr int32_t paragraph = 300, line = 16;  // in points
  // ldDraws is in neither set: it is returned alone, for lengths between the two limits.
  constexpr uint8_t ownText = ldHides | ldShows, any = ownText | ldMoves;
  const Name* const known = findName(WithoutVendor(name));
  // Browsers ignore a property they don't know, so an unknown name is treated like a harmless one.
  switch (known ? effectOf(*known, value) : Effect::none) {
    case Effect::none:
      return 0;
    case Effect::noneWhenShort:
      // Two limits make three results. A border of 10px raises no doubt, one of 100px may be drawn
      // over a neighbouring line, and one of 500px may do anything. A value that isShort can't
      // measure fails both tests and ends up with the last.
      if (isShort(value, line)) return 0;
      return isShort(value, paragraph) ? uint8_t{ldDraws} : any;
    case Effect::ownText:
      return ownText;
    case Effect::any:
      break;
  }
  // Reached by the break above, for properties without a judgement and for values such as a
  // negative z-index.
  return any;
}
