// What each tag does when it opens and closes.
#include <array>

#include "content/htmlcontext.h"
#include "content/htmlstyle.h"
#include "content/tagparams.h"
#include "core/compare.h"

using namespace std::literals;

namespace {

using Action = void (*)(THTMLCONTEXT&, const THITEM&);

TBLOCK valueOf(const THITEM& tag, std::string_view attribute) {
  TBLOCK value;
  GetTagParamValue(tag, attribute, value);
  return value;
}

// --- Structure ---

void openDiv(THTMLCONTEXT& context, const THITEM& tag) {
  if (context.emailMarkup.empty() && syntax::beginsWith(valueOf(tag, "itemtype"), kMarkupVocabulary))
    context.parseEmailMarkup(tag);
}

template <uint32_t flag>
void set(THTMLCONTEXT& context, const THITEM&) {
  context.setFlag(flag, true);
}

template <uint32_t flag>
void clear(THTMLCONTEXT& context, const THITEM&) {
  context.setFlag(flag, false);
}

void openTablePart(THTMLCONTEXT& context, const THITEM& tag) {
  context.parseBackgroundImg(tag);
}

void openBody(THTMLCONTEXT& context, const THITEM& tag) {
  if (syntax::find(valueOf(tag, "onload"), "open(") > 0) ++context.popupCount;
  if (context.flags & hcfBodyOpened) return;
  context.clearInvisible();
  context.parseBackgroundImg(tag);
  context.setFlag(hcfBodyOpened, true);
}

void drawRule(THTMLCONTEXT& context, const THITEM&) {
  if (!context.elements.look().hasBox()) return;
  if (context.text.len > context.lineStart) context.setFlag(hcfPendingLine, true);
  context.doSpaceAndLine();
  context.appendText(toBlock("----"));
}

// --- Links and embedded objects ---

// False when the tag has no such URL.
bool addLink(THTMLCONTEXT& context, const THITEM& tag, const char* attribute) {
  const WBLOCK url = context.parseUrl(tag, attribute);
  if (!url.empty()) context.addUrl(url, {}, true);
  return !url.empty();
}

void openAnchor(THTMLCONTEXT& context, const THITEM& tag) {
  WBLOCK url = context.parseUrl(tag, "href");
  if (url.empty() && tag.flags & hifForeign) url = context.parseUrl(tag, "xlink:href");
  if (!url.empty()) context.openAnchor(url);
  if (const TBLOCK title = valueOf(tag, "title"); !title.empty()) context.titles.append(title);
}

void closeAnchor(THTMLCONTEXT& context, const THITEM&) {
  context.closeAnchor();
}

void openArea(THTMLCONTEXT& context, const THITEM& tag) {
  context.linkCount += addLink(context, tag, "href");
  if (const TBLOCK alt = valueOf(tag, "alt"); !alt.empty()) context.titles.append(alt);
}

void openForm(THTMLCONTEXT& context, const THITEM& tag) {
  ++context.formCount;
  context.linkCount += addLink(context, tag, "action");
}

void openButton(THTMLCONTEXT& context, const THITEM& tag) {
  context.linkCount += addLink(context, tag, "formaction");
}

void openFrame(THTMLCONTEXT& context, const THITEM& tag) {
  context.setFlag(tag.tag == htEmbed ? hcfEmbed : hcfIFrame, true);
  addLink(context, tag, "src");
}

void openObject(THTMLCONTEXT& context, const THITEM& tag) {
  if (IsAbsoluteUrl(valueOf(tag, "data"))) context.setFlag(hcfHttpObject, true);
}

void openLink(THTMLCONTEXT& context, const THITEM& tag) {
  constexpr uint32_t suffixLength = 4;
  const TBLOCK type = valueOf(tag, "type");
  if (type.len >= suffixLength && syntax::isSame(type.from(type.len - suffixLength), "/css"))
    context.setFlag(hcfStyleSheet, true);
  if (IsEmbedded(valueOf(tag, "href"))) context.isCovered = true;  // by a style sheet that isn't read
}

void openImage(THTMLCONTEXT& context, const THITEM& tag) {
  context.doImage(tag);
}

// A list ends where another one or a field begins, or a part of the table around it.
void openList(THTMLCONTEXT& context, const THITEM& tag) {
  context.setFlag(hcfVoidText, !(context.flags & hcfVoidText) && !(tag.flags & hifForeign));
}

void openInput(THTMLCONTEXT& context, const THITEM& tag) {
  openButton(context, tag);
  context.setFlag(hcfVoidText, false);
  if (syntax::isSame(valueOf(tag, "type"), "image")) context.doImage(tag);
}

// Counts tags that don't exist, but neither addresses in brackets nor what has attributes, nor what programs
// print: "#include <vector>".
void countBadTag(THTMLCONTEXT& context, const THITEM& tag) {
  if (context.flags & hcfPreformatted) return;
  if (tag.text.find('@') < 0 && tag.text.find('=') < 0) context.badTags.incBlockCount(tag.text);
}

struct TagAction {
  THTMLTAG tag;
  Action open, close;
};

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
    {htTextarea, clear<hcfVoidText>, nullptr},
    {htHr, drawRule, nullptr},

    {htA, openAnchor, closeAnchor},
    {htArea, openArea, nullptr},
    {htForm, openForm, nullptr},
    {htButton, openButton, nullptr},
    {htIframe, openFrame, nullptr},
    {htEmbed, openFrame, nullptr},
    {htObject, openObject, nullptr},
    {htLink, openLink, nullptr},
    {htImg, openImage, nullptr},
    {htImage, openImage, nullptr},
    {htInput, openInput, nullptr},
    {htUnknown, countBadTag, nullptr},
};

constexpr std::array<TagAction, kTagCount> actionsByTag = [] {
  std::array<TagAction, kTagCount> actions{};
  for (const TagAction& action : kActions) actions[static_cast<uint32_t>(action.tag)] = action;
  return actions;
}();

// Texts that programs show in place of an image, or in a field.
struct ShownAttribute {
  THTMLTAG tag;
  std::string_view name;
};
constexpr ShownAttribute kShownAttributes[] = {
    {htImg, "alt"},      {htImage, "alt"},      {htInput, "value"},          {htInput, "alt"},
    {htOption, "label"}, {htOptgroup, "label"}, {htTextarea, "placeholder"}, {htInput, "placeholder"},
};

}  // namespace

void THTMLCONTEXT::addShownAttributes(const THITEM& tag) {
  const Element& element = elements.all().back();
  if (element.look.isGone && !(element.look.doubts & ldShows)) return;
  const auto add = [&](std::string_view attribute) {
    addUnsureText(valueOf(tag, attribute));
    if (element.layout) joinsUnsure = joinsSurer = false;
  };
  for (const ShownAttribute& shown : kShownAttributes)
    if (shown.tag == tag.tag) add(shown.name);
  for (const TBLOCK attribute : shownAttributes) add(attribute.view());
}

void THTMLCONTEXT::openTag(const THITEM& tag) {
  const bool isElement = tag.tag != htHtml && tag.tag != htHead && tag.tag != htBody && tag.text[1] != '?';
  if (flags & hcfVoidText && TagInfos[tag.tag].flags & tiTable && elements.isInTable())
    setFlag(hcfVoidText, false);
  const bool isOpen = isElement && openElement(tag);
  if (const Action action = actionsByTag[static_cast<uint32_t>(tag.tag)].open) action(*this, tag);
  if (const TBLOCK value = valueOf(tag, "class"); !value.empty()) classes.append(value);
  for (const std::string_view attribute : {"name"sv, "id"sv})
    if (const TBLOCK value = valueOf(tag, attribute); !value.empty()) names.append(value);
  addTag(tag);
  if (!isOpen) return;
  const Element& element = elements.all().back();
  partText(element.parts());
  addShownAttributes(tag);
  if (element.flags & tiEmpty) elements.closeTop();
}

void THTMLCONTEXT::closeTag(const THITEM& tag) {
  if (flags & hcfVoidText && TagInfos[tag.tag].flags & tiTable && elements.isInTable())
    setFlag(hcfVoidText, false);
  if (const Action action = actionsByTag[static_cast<uint32_t>(tag.tag)].close) action(*this, tag);
  closeElement(tag);
}
