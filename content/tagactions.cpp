// What each tag does when it opens and closes.
#include <array>

#include "content/emailmarkup.h"
#include "content/htmlwalk.h"
#include "content/tagparams.h"
#include "core/asciirun.h"
#include "core/compare.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

constexpr uint32_t kMaxTags = 1000;   // of which the text is kept
constexpr uint32_t kMaxMarkups = 16;  // that are looked into for microdata

using Action = void (*)(HtmlWalk&, const THITEM&);

// The result of the lookup is dropped, so callers go by whether the value is empty and can't tell
// a missing attribute from an empty one.
TBLOCK valueOf(const THITEM& tag, std::string_view attribute) {
  TBLOCK value;
  GetTagParamValue(tag, attribute, value);
  return value;
}

// --- Structure ---

void openDiv(HtmlWalk& walk, const THITEM& tag) {
  // The order of the conditions matters: the counter rises only for a DIV of the right type while
  // no markup has been found, so the limit is one on attempts, not on DIVs.
  if (walk.page.emailMarkup.empty() && syntax::beginsWith(valueOf(tag, "itemtype"), kMarkupVocabulary) &&
      walk.markupCount++ < kMaxMarkups)
    walk.page.emailMarkup = parseEmailMarkup(walk.page.items, tag);
}

// With the flag as a template argument, each use is a plain function that fits the table, such as
// set<hcfHtmlOpened>.
template <uint32_t flag>
void set(HtmlWalk& walk, const THITEM&) {
  walk.page.setFlag(flag, true);
}

template <uint32_t flag>
void clear(HtmlWalk& walk, const THITEM&) {
  walk.page.setFlag(flag, false);
}

void openTablePart(HtmlWalk& walk, const THITEM& tag) {
  walk.images.parseBackgroundImg(tag);
}

void openBody(HtmlWalk& walk, const THITEM& tag) {
  // Stands before the check below, so that later BODY tags are looked at for this too.
  if (syntax::find(valueOf(tag, "onload"), "open(") > 0) ++walk.page.popupCount;
  // What follows is for the first BODY tag alone; a second one in the middle of the text must not
  // clear what has been gathered since.
  if (walk.page.flags & hcfBodyOpened) return;
  walk.page.clearInvisible();
  walk.images.parseBackgroundImg(tag);
  walk.page.setFlag(hcfBodyOpened, true);
}

void drawRule(HtmlWalk& walk, const THITEM&) {
  // openTag opens the element before it calls the action, so the look asked for already includes
  // the rule's own style.
  if (walk.elements.look().hasBox()) walk.text.addRule();
}

// --- Links and embedded objects ---

void openAnchor(HtmlWalk& walk, const THITEM& tag) {
  walk.links.openAnchor(tag);
  if (const TBLOCK title = valueOf(tag, "title"); !title.empty()) walk.page.titles.append(title);
}

void closeAnchor(HtmlWalk& walk, const THITEM&) {
  walk.links.closeAnchor();
}

void openArea(HtmlWalk& walk, const THITEM& tag) {
  // addLink decides by its result how much the link counts; openFrame adds a link as well but
  // drops that result.
  walk.page.linkCount += walk.links.addLink(tag, "href");
  if (const TBLOCK alt = valueOf(tag, "alt"); !alt.empty()) walk.page.titles.append(alt);
}

void openForm(HtmlWalk& walk, const THITEM& tag) {
  ++walk.page.formCount;
  walk.page.linkCount += walk.links.addLink(tag, "action");
}

void openButton(HtmlWalk& walk, const THITEM& tag) {
  walk.page.linkCount += walk.links.addLink(tag, "formaction");
}

void openFrame(HtmlWalk& walk, const THITEM& tag) {
  walk.page.setFlag(tag.tag == htEmbed ? hcfEmbed : hcfIFrame, true);
  walk.links.addLink(tag, "src");
}

void openObject(HtmlWalk& walk, const THITEM& tag) {
  if (IsAbsoluteUrl(valueOf(tag, "data"))) walk.page.setFlag(hcfHttpObject, true);
}

void openLink(HtmlWalk& walk, const THITEM& tag) {
  constexpr uint32_t suffixLength = 4;
  const TBLOCK type = valueOf(tag, "type");
  // The length is checked first, as the subtraction would wrap for a type shorter than the suffix.
  // For "text/css", 8 - 4 leaves "/css" to compare.
  if (type.len >= suffixLength && syntax::isSame(type.from(type.len - suffixLength), "/css"))
    walk.page.setFlag(hcfStyleSheet, true);
  if (IsEmbedded(valueOf(tag, "href"))) walk.page.isCovered = true;  // by a style sheet that isn't read
}

void openImage(HtmlWalk& walk, const THITEM& tag) {
  walk.images.doImage(tag, walk.elements);
}

// A list ends where another one or a field begins, or a part of the table around it.
void openList(HtmlWalk& walk, const THITEM& tag) {
  // A SELECT within an open list finds the flag set and so clears it instead of nesting. A tag
  // marked as foreign leaves it cleared in either case.
  walk.page.setFlag(hcfVoidText, !(walk.page.flags & hcfVoidText) && !(tag.flags & hifForeign));
}

void openInput(HtmlWalk& walk, const THITEM& tag) {
  openButton(walk, tag);
  walk.page.setFlag(hcfVoidText, false);
  if (syntax::isSame(valueOf(tag, "type"), "image")) openImage(walk, tag);
}

// Counts tags that don't exist, but neither addresses in brackets nor what has attributes, nor what programs
// print: "#include <vector>".
void countBadTag(HtmlWalk& walk, const THITEM& tag) {
  if (walk.page.flags & hcfPreformatted) return;
  if (tag.text.find('@') < 0 && tag.text.find('=') < 0) walk.page.badTags.incBlockCount(tag.text);
}

// A null action means that nothing is done. The names in shown are filled from the front, as
// reading stops at the first empty one.
struct TagAction {
  THTMLTAG tag;
  Action open, close;
  std::array<std::string_view, 3> shown{};  // attributes that stand for an image, or in a field
};

// A tag may have one row only: a second would replace the first when the table by tag is made.
// Otherwise the order of rows is free.
constexpr TagAction kActions[] = {
    {htDiv, openDiv, nullptr},
    {htTable, openTablePart, nullptr},
    {htTr, openTablePart, nullptr},
    {htTd, openTablePart, nullptr},
    {htTh, openTablePart, nullptr},
    {htHtml, set<hcfHtmlOpened>, set<hcfHtmlClosed>},
    {htBody, openBody, set<hcfBodyClosed>},
    {htPre, set<hcfPreformatted>, clear<hcfPreformatted>},
    {htSelect, openList, clear<hcfVoidText>},
    {htOption, nullptr, nullptr, {"label"}},
    {htOptgroup, nullptr, nullptr, {"label"}},
    {htTextarea, clear<hcfVoidText>, nullptr, {"placeholder"}},
    {htHr, drawRule, nullptr},

    {htA, openAnchor, closeAnchor},
    {htArea, openArea, nullptr},
    {htForm, openForm, nullptr},
    {htButton, openButton, nullptr},
    {htIframe, openFrame, nullptr},
    {htEmbed, openFrame, nullptr},
    {htObject, openObject, nullptr},
    {htLink, openLink, nullptr},
    {htImg, openImage, nullptr, {"alt"}},
    {htImage, openImage, nullptr, {"alt"}},
    {htInput, openInput, nullptr, {"value", "alt", "placeholder"}},
    {htUnknown, countBadTag, nullptr},
};

// Built at compile time and indexed by the tag's number. Tags without a row keep null actions and
// no shown attributes, so lookups need no search.
constexpr std::array<TagAction, kTagCount> actionsByTag = [] {
  std::array<TagAction, kTagCount> actions{};
  for (const TagAction& action : kActions) actions[static_cast<uint32_t>(action.tag)] = action;
  return actions;
}();

}  // namespace

// The order counts: a list that ends here must not swallow the new element, actions need the
// element open, and its attributes are shown before an element without content is closed again.
void HtmlWalk::openTag(const THITEM& tag) {
  // HTML, HEAD, BODY and tags such as "<?xml" put nothing on the stack here, though the actions of
  // those tags still run.
  const bool isElement = tag.tag != htHtml && tag.tag != htHead && tag.tag != htBody && tag.text[1] != '?';
  endListAt(tag);
  const bool isOpen = isElement && openElement(tag);
  if (const Action action = actionsByTag[static_cast<uint32_t>(tag.tag)].open) action(*this, tag);
  if (const TBLOCK value = valueOf(tag, "class"); !value.empty()) page.classes.append(value);
  for (const std::string_view attribute : {"name"sv, "id"sv})
    if (const TBLOCK value = valueOf(tag, attribute); !value.empty()) page.names.append(value);
  addTag(tag);
  // Without an element of its own, the last one on the stack would belong to another tag.
  if (!isOpen) return;
  const Element& element = elements.all().back();
  text.partText(element.parts());
  addShownAttributes(tag);
  if (element.flags & tiEmpty) elements.closeTop();
}

void HtmlWalk::closeTag(const THITEM& tag) {
  endListAt(tag);
  // Runs before closeElement, which then hands on the anchor's start as closeAnchor has left it.
  if (const Action action = actionsByTag[static_cast<uint32_t>(tag.tag)].close) action(*this, tag);
  closeElement(tag);
}

// An unclosed SELECT in a cell would otherwise void the rest of the table: the next table tag,
// opening or closing, ends it. Outside a table such tags change nothing.
void HtmlWalk::endListAt(const THITEM& tag) {
  if (page.flags & hcfVoidText && TagInfos[tag.tag].flags & tiTable && elements.isInTable())
    page.setFlag(hcfVoidText, false);
}

// Returns false if the stack takes no such element. A missing table part is opened by a call of
// this same method, so it asks for its own missing part in turn, until there is none.
bool HtmlWalk::openElement(const THITEM& tag) {
  const bool isPage = tag.tag == htBody || tag.tag == htHtml;
  Element element(tag);
  if (!isPage && !elements.makeRoom(tag.tag, element.flags)) return false;
  // Style sheets see parts of tables that no tag has opened.
  if (element.flags & tiTable && !sheets_.styles.empty())
    if (const THTMLTAG part = elements.missingPart(tag.tag); part != htUnknown) openElement(tagOf(part));

  // The element isn't on the stack yet, so the rules see there only what is around it.
  const Style style = looks_.readStyle(tag, elements.all(), element);
  SetLook(style, tag, page.text.len, element);
  if (!style.imageUrl.empty()) page.addStyleImage(style.imageUrl, valueOf(tag, "alt"));
  // HTML and BODY change the look of the page as a whole and are not pushed, so they skip the
  // checks below.
  if (isPage) {
    elements.changePage(element);
    return true;
  }
  element.owed = page.flags & hcfSeparators;
  const Element& opened = elements.open(element);
  const TSTYLEITEMVECT& styles = sheets_.styles;
  // Long threads and tags that nobody closes are honest: they hide nothing.
  page.isOverfull |=
      styles.wasCut() || elements.forgotHidden() || (elements.wasFull() && styles.asksForOuter());
  // What is seen in a hidden box lies where that does.
  const uint8_t doubts = element.change.isInvisible == 0 ? opened.look.doubts : element.change.doubts;
  // Once set, this stays set for the page. A moved box that is gone or invisible can't cover other
  // text, so it doesn't count.
  page.isCovered |= doubts & ldMoves && !opened.look.isGone && !opened.look.isInvisible;
  // A column has its cells elsewhere.
  page.isCovered |= (tag.tag == htCol || tag.tag == htColgroup) && element.change.isInvisible > 0;
  text.openElement(opened);
  return true;
}

void HtmlWalk::closeElement(const THITEM& tag) {
  const bool isParagraph = tag.tag == htP || tag.tag == htBr;
  // Browsers end embedded SVG or MathML at these close tags, so this has to come before the search
  // for the element to close.
  if (isParagraph) elements.leaveForeign();
  // Kept as a copy, because the element leaves the stack. No flags mean that no element was
  // closed.
  const Element closed = elements.close(tag, TagFlags(tag));
  // Such a close tag without its element is an empty paragraph, or a line break.
  const bool isBreak = isParagraph && !closed.flags && !elements.look().isGone;
  text.closeElement(closed, isBreak, links.anchorStart());
}

void HtmlWalk::addShownAttributes(const THITEM& tag) {
  const Element& element = elements.all().back();
  // A hidden element still shows its attributes if there is doubt that it is hidden everywhere.
  if (element.look.isGone && !(element.look.doubts & ldShows)) return;
  const auto add = [&](std::string_view attribute) {
    text.addUnsure(valueOf(tag, attribute), elements.look());
    if (element.layout) text.endUnsureWord();
  };
  for (const std::string_view attribute : actionsByTag[static_cast<uint32_t>(tag.tag)].shown) {
    if (attribute.empty()) break;
    add(attribute);
  }
  // The names come without their selectors, so each is looked up on every element that gets this
  // far, not just on those its rule matches.
  for (const TBLOCK attribute : sheets_.shownAttributes) add(attribute.view());
}

void HtmlWalk::addTag(const THITEM& tag) {
  const WBLOCK text = source_.at(tag.text);
  // Line breaks are overwritten in the source itself, one blank for each character, so lengths and
  // other views into it stay right.
  for (uint8_t* p = text.begin(); (p = text.at(skipPrinted(p, text.end()))) != text.end(); ++p)
    if (*p == '\r' || *p == '\n') *p = ' ';
  // An unknown tag without any blank, such as "<foo>", isn't kept; "<foo bar>" is.
  const bool isBare = tag.tag == htUnknown && !tag.text.any(bitWhiteSpace);
  if (page.tags.count() < kMaxTags && !isBare) page.tags.append(tag.text);
}
