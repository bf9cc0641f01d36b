/*
 * Works out how an element changes the look of its text, whether that text can be seen and how it
 * is parted from the text around it. A style is gathered from the tag and its attributes, then
 * from the style sheets, then from the element's own style attribute; SetLook turns the result
 * into settings of the element. The colors of text and links and the merged attributes of HTML and
 * BODY are shared by the whole document, so beginDocument has to come first and readPageTag before
 * the other tags.
 */
#include "content/taglook.h"

#include <algorithm>

#include "content/tagparams.h"
#include "content/url.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

constexpr size_t kMostPageParams = 50;  // of each of the tags HTML and BODY
constexpr int32_t kNoSize = 1;          // a box up to this size shows nothing
constexpr int32_t kOffPage = -900;      // so far to the left or above nothing is seen
constexpr int32_t kGap = 4;             // that a reader takes for a blank
constexpr int32_t kNoGap = 2;           // drawn back by so much a blank is none

// In hundredths of the size around them; 0 for other tags.
int32_t headingSize(THTMLTAG tag) {
  switch (tag) {
    case htH1:
      return 225;
    case htH2:
      return 150;
    case htH3:
      return 113;
    case htH4:
      return 100;
    case htH5:
      return 75;
    case htH6:
      return 63;
  }
  return 0;
}

bool isImage(THTMLTAG tag) {
  return tag == htImg || tag == htImage;
}

// Whether nothing is left of a box.
bool isNothing(const Style& style, bool isReplaced) {
  // A side is nothing if its size or its maximum is at most 1 and neither minimum nor padding
  // holds it open. Sizes not given count as 2, so they never vanish. With height 0 and a bottom
  // padding of 20 the box stays: max(0, 20) is above 1.
  const auto isNone = [&](StyleProp size, StyleProp most, StyleProp least, StyleProp padding) {
    return std::min(style.get(size, kNoSize + 1), style.get(most, kNoSize + 1)) <= kNoSize &&
           std::max(style.get(least, 0), style.get(padding, 0)) <= kNoSize;
  };
  if (style.get(spPosition, 0) == 2 && style.get(spClipped, 0)) return true;
  // Images shrink to their size without being told to cut, hence the default. One vanished side is
  // enough.
  return style.get(spCuts, isReplaced) && (isNone(spHeight, spMaxHeight, spMinHeight, spPaddingBottom) ||
                                           isNone(spWidth, spMaxWidth, spMinWidth, spPaddingRight));
}

// Whether a box, or text in the line, lies off the page.
bool isOffPage(const Style& style, bool isBox) {
  const auto isOff = [&](StyleProp offset) { return style.get(offset, 0) <= kOffPage; };
  // The near offset decides if it is given; only without it does the far one push the box. So
  // right:2000px alone is off the page, being at least 1800, but not together with left:0.
  const auto isFar = [&](StyleProp near, StyleProp far) {
    return style.has(near) ? isOff(near) : style.get(far, 0) >= -2 * kOffPage;
  };
  // Margins move text in the line too, whereas the indent below counts for boxes only.
  if (isOff(spMarginLeft) || isOff(spMarginTop)) return true;
  if (style.get(spPosition, 0) && (isFar(spLeft, spRight) || isFar(spTop, spBottom))) return true;
  return isBox && (isOff(spIndent) || style.get(spMovedOff, 0));
}

// Whether a box may lie where it covers other text, or is covered itself.
bool isElsewhere(const Style& style) {
  const auto isMoved = [&](StyleProp offset) { return std::abs(style.get(offset, 0)) > kNearby; };
  const int32_t position = style.get(spPosition, 0);
  // A box out of the flow counts wherever it lies. Margins count only when negative, and the left
  // one is allowed twice as much as those above and below.
  return position == 2 || style.get(spMarginLeft, 0) < -2 * kNearby || style.get(spMarginTop, 0) < -kNearby ||
         style.get(spMarginBottom, 0) < -kNearby ||
         (position && (isMoved(spLeft) || isMoved(spTop) || isMoved(spRight) || isMoved(spBottom)));
}

// Whether so large a gap stands before the text of a box that it may lie off the page.
bool isFarAway(const Style& style) {
  const auto isWide = [&](StyleProp gap) { return std::abs(style.get(gap, 0)) > kFarAway; };
  return isWide(spPaddingLeft) || isWide(spPaddingRight) || isWide(spMarginLeft) || isWide(spMarginRight) ||
         isWide(spMarginTop) || isWide(spIndent);
}

// Up to which length of the text a box shows it that begins at some length.
uint32_t roomIn(const Style& style, uint32_t textStart) {
  constexpr int32_t lineHeight = 10, letterWidth = 4, pageWidth = 1000;
  const int32_t height = std::min(style.get(spHeight, INT32_MAX), style.get(spMaxHeight, INT32_MAX));
  const int32_t width =
      std::min({style.get(spWidth, pageWidth), style.get(spMaxWidth, pageWidth), pageWidth});
  // So small a box that cuts shows nothing, so its room ends where its text begins.
  if (style.get(spCuts, 0) && std::min(width, height) <= kSmallBox) return textStart;
  // Without a height the box grows with its text; this largest value stands for no limit.
  if (height == INT32_MAX) return UINT32_MAX;
  // A rough estimate: height 25 and width 200 give 25 / 10 + 1 = 3 lines of 200 / 4 = 50 letters,
  // so 150 letters from the start of the text.
  const auto lines = static_cast<uint64_t>(std::max(height, 0) / lineHeight + 1);
  const uint64_t room = textStart + lines * static_cast<uint64_t>(std::max(width, 0) / letterWidth);
  // Great heights exceed 32 bits, which is why the product is made in 64 and cut back here;
  // wrapped around, it would make a large box look full.
  return static_cast<uint32_t>(std::min<uint64_t>(room, UINT32_MAX));
}

// Images and the like that have nothing to show take no room.
bool isBare(const THITEM& tag) {
  if (!isImage(tag.tag) && tag.tag != htEmbed && tag.tag != htObject) return false;
  TBLOCK value;
  // One source is enough, whichever of these names it has.
  for (const std::string_view source : {"src", "data", "srcset"})
    if (GetTagParamValue(tag, source, value)) return false;
  return true;
}

struct Strain {
  StyleProp prop;
  LookStrain strain;
};
constexpr Strain kStrains[] = {{spLetterGap, lsLetters},
                               {spWordGap, lsWords},
                               {spLineGap, lsLines},
                               {spNoWrap, lsNoWrap},
                               {spOwnLines, lsOwnLines}};

}  // namespace

// Expects the flags of the element to be set, as they give the defaults for layout and display.
// First comes how the element parts the text, then what changes in its look; the checks for hidden
// or moved boxes run only if there is any style.
void SetLook(const Style& style, const THITEM& tag, uint32_t textStart, Element& element) {
  element.textStart = textStart;
  element.layout = element.flags & tiLayout;
  const int32_t display = style.get(spDisplay, element.layout ? sdBlock : sdInline);
  const bool isOut = style.get(spPosition, 0) == 2 || style.get(spFloat, 0);
  const bool isBox = display != sdNone && (isOut || display != sdInline);
  const bool isEmpty = element.flags & tiEmpty;
  // Relies on the order of the display values. A DIV set to inline loses its break, and a SPAN set
  // to block gains one. Elements without content keep their own layout unless they are gone or
  // shown as cells.
  if (display == sdNone || (display < sdCell && !isEmpty))
    element.layout = 0;
  else if (display == sdCell)
    element.layout = tiSpace;
  else if (!element.layout && !isEmpty)
    element.layout = tiLineBreak;
  // A sum, so a negative margin eats up padding: -3 and 5 leave 2, which is less than a gap.
  const int32_t room = style.get(spMarginLeft, 0) + style.get(spPaddingLeft, 0) +
                       style.get(spPaddingRight, 0) + style.get(spMarginRight, 0);
  const bool hasGap = room >= kGap;
  element.isAside = isOut;
  element.isDrawnBack = room <= -kNoGap || style.has(spMovedOff) || style.get(spPosition, 0) == 1;
  element.isGap = !isOut && (hasGap || (isBox && style.get(spWidth, 0) >= kGap));
  element.isApart = !isEmpty && display != sdNone &&
                    (isOut || (!element.layout && (hasGap || (isBox && style.has(spWidth)))));
  // An element that stands apart is marked by that alone and no longer by its layout.
  if (element.isApart) element.layout = 0;

  LookChange& change = element.change;
  change.color = style.get(spColor, kSameColor);
  change.bgColor = style.get(spBackground, kSameColor);
  change.hasImage = style.get(spImage, 0) != 0;
  // Negative sizes are hundredths of the size around the element, so -100 leaves it as it is.
  change.fontSize = static_cast<int16_t>(style.get(spFontSize, -100));
  // -1 means that nothing was said, which differs from 0: an element may state that it is visible
  // inside an invisible one.
  change.isInvisible = static_cast<int8_t>(style.get(spInvisible, -1));
  change.isRightToLeft = static_cast<int8_t>(style.get(spRightToLeft, -1));
  change.overridesDirection = style.get(spOverride, 0) != 0;
  change.isBlock = isBox;
  change.isGone = display == sdNone || element.flags & tiUnseen;
  // Comes before the return below, so that it also holds for images without any style.
  if (isBare(tag)) element.layout = 0;
  if (style.empty()) return;

  // Sizes don't limit such boxes, so they are left out of the checks for vanished boxes and of the
  // room.
  const bool isTable = display == sdTable || display == sdInlineTable || display == sdCell ||
                       (element.flags & tiTable && !style.has(spDisplay));  // grows with its text
  const bool hasNoSize = isBox && !isTable && isNothing(style, isImage(element.tag));
  change.isCutOff = hasNoSize || isOffPage(style, isBox && !isTable);
  change.opacity = static_cast<int16_t>(std::clamp(style.get(spOpacity, 1000), 0, 1000));
  // One set of bits tells what the style mentions, the other what it turns on. A property given as
  // 0 is thus in the first only, which lets it end what an outer element began.
  for (const auto& [prop, strain] : kStrains) {
    if (style.has(prop)) change.setStrains |= strain;
    if (style.get(prop, 0)) change.strains |= strain;
  }
  if (change.setStrains & lsLines) change.setStrains |= lsInnerLines;
  if (change.strains & lsLines && !isBox) {  // the lines around it are as high as before
    change.setStrains &= ~lsLines;
    // The loop sets only the first of these two bits here, so flipping both moves the strain from
    // one to the other.
    change.strains ^= lsLines | lsInnerLines;
  }
  if (isBox && !isTable) change.room = roomIn(style, textStart);
  // ldDraws is of use only here, for the check below whether a box without size covers something
  // after all.
  change.doubts = style.doubts & ~ldDraws;
  if (isElsewhere(style)) change.doubts |= ldHides | ldShows;
  // What has no size covers nothing.
  if (isElsewhere(style) && (!hasNoSize || style.doubts & ldDraws)) change.doubts |= ldMoves;
  if (isFarAway(style)) change.doubts |= ldHides;
  if (change.isCutOff && isImage(element.tag)) element.layout = 0;
}

// The text isn't set, so this fits openElement but not openTag, which looks at the text.
THITEM tagOf(THTMLTAG tag) {
  THITEM item;
  item.kind = hikOpen;
  item.tag = tag;
  return item;
}

// The colors are reset because readPageTag writes them only if a page names them; otherwise those
// of the last document would stay.
void TagLooks::beginDocument(bool isOldPage) {
  isOldPage_ = isOldPage;
  textColor_ = 0;
  linkColor_ = 0x0000FF;
  pageParams_.clear();
  // Two calls add at most 50 each, so the vector never grows beyond this and the view handed out
  // for the first tag survives the second call.
  pageParams_.reserve(2 * kMostPageParams);  // views into it last
}

THITEM TagLooks::readPageTag(THTMLTAG tag, std::span<const THITEM> document) {
  // Keeps the two page tags apart in the shared vector: names are compared only with those of the
  // same call.
  const size_t first = pageParams_.size();
  const auto merged = [&] { return std::span(pageParams_).subspan(first); };
  const auto hasName = [&](TBLOCK name) {
    return std::ranges::any_of(merged(), [=](const TagParam& p) { return syntax::equal(p.name, name); });
  };
  // The first value of a name wins across repeated tags: bgcolor=red, then bgcolor=blue with
  // text=green, gives red and green.
  for (const THITEM& item : document)
    if (item.kind == hikOpen && item.tag == tag)
      for (const TagParam& param : item.params)
        if (merged().size() < kMostPageParams && !hasName(param.name)) pageParams_.push_back(param);
  THITEM page = tagOf(tag);
  page.setParams(merged());
  TBLOCK value;
  if (GetTagParamValue(page, "link", value)) linkColor_ = ParseHtmlColor(value);
  if (GetTagParamValue(page, "text", value)) textColor_ = ParseHtmlColor(value);
  return page;
}

// What attributes say, which any style sheet overrides.
void TagLooks::readAttributes(const THITEM& tag, uint32_t tagFlags, Style& style) const {
  TBLOCK value;
  // Each call may overwrite the shared value, so it must be used before the next one.
  const auto has = [&](std::string_view name) { return GetTagParamValue(tag, name, value); };
  // Negative, hence relative: H1 gives -225, which is 2.25 times the size around it.
  if (const int32_t size = headingSize(tag.tag)) style.set(spFontSize, -size, 0);
  if (tag.tag == htFont) {
    if (has("color")) style.set(spColor, ParseHtmlColor(value), 0);
    // Stays negative if no size is read, and then the font keeps its size.
    int16_t size = -1;
    if (has("size")) ParseHtmlFontSize(value, size);
    if (size >= 0) style.set(spFontSize, size, 0);
  }
  // Without an address it is no link and keeps the color around it.
  if (tag.tag == htA && has("href")) style.set(spColor, linkColor_, 0);
  if (tag.tag == htButton || tag.tag == htTextarea) {  // look the same everywhere
    style.set(spColor, 0, 0);
    style.set(spFontSize, 13, 0);
  }
  if (tag.tag == htBody || tagFlags & tiTable) {
    // An image takes precedence: with both attributes the background color isn't read.
    if (has("background")) {
      style.imageUrl = value;
      style.set(spImage, 1, 0);
      if (IsEmbedded(value)) style.doubts |= ldHides;
    } else if (has("bgcolor")) {
      style.set(spBackground, ParseHtmlColor(value), 0);
    }
  }
  if (isImage(tag.tag)) {
    if (has("width")) style.set(spWidth, TBLOCK::BlockToInt(value, kNoSize + 1), 0);
    if (has("height")) style.set(spHeight, TBLOCK::BlockToInt(value, kNoSize + 1), 0);
  }
  // On old pages tables don't inherit from what is around them.
  if (tag.tag == htBody || (tag.tag == htTable && isOldPage_)) style.set(spColor, textColor_, 0);
  if (tag.tag == htTable && isOldPage_) style.set(spFontSize, Look().fontSize, 0);
  if (has("dir") && syntax::isAnyOf(value, {"ltr", "rtl"}))
    style.set(spRightToLeft, syntax::isSame(value, "rtl"), 0);
  if (tag.tag == htBdo) style.set(spOverride, 1, 0);
  // These attributes count by being there, whatever their value, so even hidden=false hides.
  const auto isSet = [&](std::string_view name) { return FindTagParam(tag, name) != nullptr; };
  const bool isShut = tagFlags & tiShut && !isSet("open");
  const bool isRaw = tag.tag == htTitle || tag.tag == htScript || tag.tag == htStyle;
  // In foreign content neither the names of these tags nor the hidden attribute hide anything, as
  // a TITLE there may be part of a drawing.
  if (isShut || (!(tagFlags & tiForeign) && (isRaw || isSet("hidden"))) ||
      (tag.tag == htInput && has("type") && syntax::isSame(value, "hidden")))
    style.set(spDisplay, sdNone, 0);
  if (tag.tag == htNobr || (tagFlags & tiTable && isSet("nowrap"))) style.set(spNoWrap, 1, 0);
  // Not all programs have what browsers show in place of such texts.
  if (isShut || tagFlags & tiUnseen) style.doubts |= ldHides | ldShows | ldDisplay;
  if (tagFlags & (tiDoubtful | tiForeign) || isSet("popover")) style.doubts |= ldHides | ldShows;
}

Style TagLooks::readStyle(const THITEM& tag, const std::vector<Element>& outer, Element& element) {
  Style style;
  readAttributes(tag, element.flags, style);
  // The names are needed for matching alone, so without rules they stay empty.
  if (!rules_.empty()) {
    GetTagParamValue(tag, "class", element.names.classes);
    GetTagParamValue(tag, "id", element.names.id);
    element.names.params = tag.params;
    rules_.find(element.names, outer, style);
  }
  if (TBLOCK value; GetTagParamValue(tag, "style", value)) {
    WBLOCK text = source_.at(value);
    // The lexer has decoded what stands in quotes.
    if (!isAny(value.ptr[-1], bitQuote) && value.find('&') >= 0) text = DecodeBlockEntities(text);
    const Style& own = knownStyles_.get(text, isOldPage_);
    style.add(own);
    // An image named in the style attribute replaces one found before; if it names none, the
    // earlier one stays.
    style.imageUrl = own.imageUrl.empty() ? style.imageUrl : own.imageUrl;
  }
  return style;
}
