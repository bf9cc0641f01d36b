// ParseHtml: cuts a body into items, then interprets them in order.
#include "content/htmlwalk.h"

#include <algorithm>

#include "content/emailmarkup.h"
#include "content/htmlmeta.h"
#include "content/outlookview.h"
#include "content/tagparams.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

// This bounds only what an HR adds to textLimit in readItems; a longer HR tag counts with its own
// length instead.
constexpr uint32_t kLongestRule = 8;   // what an HR writes: four dashes between line ends
constexpr int kLittleText = 200;       // letters
constexpr size_t kMostLinks = 60'000;  // of one page, and as many images: nobody writes so many

// Whether a comment is a DOCTYPE of pages that keep to today's standards.
bool isDoctypeOfToday(TBLOCK comment) {
  // "<!DOCTYPE html>" passes because it has no "public". With "public" it must name XHTML 1, or
  // HTML 4.01 together with "http"; HTML 4.01 without an address makes an old page.
  if (!syntax::beginsWith(comment, "<!doctype html")) return false;
  const auto has = [=](const char* part) { return syntax::contains(comment, part); };
  return !has("public") || has("xhtml 1") || (has("html 4.01") && has("http"));
}

// What a tag has told of its document.
constexpr uint32_t kDocumentFlags = hcfHtmlOpened | hcfHtmlClosed | hcfBodyOpened | hcfBodyClosed;

// "<!-- text -->" without its marks.
TBLOCK commentText(TBLOCK comment) {
  // From "<!-- a -->" the first trim leaves "!-- a --", the step of one drops the "!", and the
  // second trim leaves " a " with its blanks.
  TBLOCK::BlockTrimChars(comment, "<>");
  comment.advance(1);
  TBLOCK::BlockTrimChars(comment, "-");
  return comment;
}

// What stands between the tags of an element.
TBLOCK elementText(TBLOCK element) {
  const int64_t open = element.find('>');
  if (open < 0) return {};
  element.advance(static_cast<uint32_t>(open) + 1);
  // The last '<' is taken for the closing tag, so tags in between stay in the text. With no '<'
  // behind the opening tag the result is empty.
  const size_t close = element.view().rfind('<');
  return close == std::string_view::npos ? TBLOCK{} : element.first(static_cast<uint32_t>(close));
}

// What Outlook shows of a comment like "<!--[if mso]>text<![endif]-->".
TBLOCK textForOutlook(TBLOCK comment) {
  if (!syntax::beginsWith(comment, kConditional.data())) return {};
  comment.advance(kConditional.size());
  const bool isShown = cutOutlookCondition(comment).value_or(false);
  const bool isSettings = syntax::beginsWith(comment.leftTrimmed(), "<xml");
  if (!isShown || isSettings) return {};
  // Without an end mark rfind gives npos, and the smaller of that and the length keeps the whole
  // rest.
  return comment.first(static_cast<uint32_t>(std::min<size_t>(comment.view().rfind("<!["), comment.len)));
}

// Appends the items of one document and then an end item, by which doItem finds the next document.
// The parameter spans of the items can't be used until the overload below has set them, since the
// vector that holds the parameters may move as it grows.
void readItems(const HtmlDocument& document, WBLOCK source, THTMLCONTEXT& page) {
  // The text of a message with a known charset was converted with the message.
  TCharset none;
  TCharset& decoding = document.charset && document.charset->family != csUnknown ? none : page.charset;
  const bool hasMarks = document.charset && document.charset->hasDirectionMarks;
  HtmlCursor cursor(document.isPlain ? TBLOCK{} : document.text);
  // The cursor goes on filling the page's own vector, so that the parameters of all documents lie
  // in one row; the swap at the end hands it back.
  cursor.params.swap(page.params);
  THITEM item;
  if (document.isPlain) {
    item.text = document.text;
    item.kind = hikText;
    page.items.push_back(item);
    page.textLimit += item.text.len;
  }
  for (bool more = GetFirstHtmlItem(cursor, item); more; more = GetNextHtmlItem(cursor, item)) {
    const bool isOpen = item.kind == hikOpen;
    decoding.directionMarks = dmKept;
    if (item.kind == hikText) DecodeText(source, item, decoding, page.flags & hcfPreformatted, hasMarks);
    if (isOpen && (item.tag == htA || item.tag == htDiv || item.tag == htImg || item.tag == htImage ||
                   item.text.find('&') >= 0 || item.text.find(0) >= 0))
      DecodeTag(source, item, decoding, false);
    // This has to happen while items are still being cut: a charset found here holds for the text
    // items behind the META, while those before it are decoded already.
    if (isOpen && item.tag == htMeta) parseMeta(item, source, page);
    page.items.push_back(item);
    // No tag but HR writes more than its own length.
    page.textLimit += isOpen && item.tag == htHr ? std::max(item.text.len, kLongestRule) : item.text.len;
  }
  page.textLimit += crlfBlock.len;  // before the next document
  page.items.push_back(item);       // the end
  cursor.params.swap(page.params);
}

void readItems(std::span<const HtmlDocument> documents, WBLOCK source, THTMLCONTEXT& page) {
  for (const HtmlDocument& document : documents) readItems(document, source, page);
  TagParam* next = page.params.data();  // where they have come to rest
  // Parameters lie in the order of the items, so sizes of 2, 0 and 3 give the offsets 0, 2 and 2.
  // Items of an earlier call are set again too, because the vector may have moved since.
  for (THITEM& item : page.items) {
    item.params = {next, item.params.size()};
    next += item.params.size();
  }
}

// Reads the text for Outlook in comments where there is little else to read.
void addOutlookText(HtmlWalk& walk, WBLOCK source, const TCharset* given) {
  THTMLCONTEXT& page = walk.page;
  int letters = 0;
  // The 201st letter ends the search; a page with exactly 200 is still looked through.
  for (const uint8_t c : page.text)
    if (isAny(c, bitLetter) && ++letters > kLittleText) return;
  std::vector<HtmlDocument> hidden;
  // The texts are gathered first because readItems appends to page.items, which would invalidate
  // this loop.
  for (const THITEM& item : page.items)
    if (const TBLOCK shown = item.kind == hikComment ? textForOutlook(item.text) : TBLOCK{}; !shown.empty())
      hidden.push_back({shown, given});
  if (hidden.empty()) return;
  // There is room for it, since the comments were counted.
  const uint32_t limit = page.textLimit, found = page.flags & kDocumentFlags;
  const bool wasCovered = page.isCovered;  // nobody else sees its boxes
  const size_t first = page.items.size();
  readItems(hidden, source, page);
  page.textLimit = limit;
  walk.doItem(first);
  // beginDocument and the tags of the added text have changed these flags. Clearing them all
  // before setting `found` leaves just what the page itself has told.
  page.setFlag(kDocumentFlags, false);
  page.setFlag(found, true);
  page.isCovered = wasCovered;
}

}  // namespace

// A single document is its own source, so the caller's bytes are written over although `html` is
// passed as a plain block.
uint32_t QxHtmlParse(TBLOCK html, THTMLCONTEXT& context, TQXDICO* dico, const TCharset* charset) {
  return ParseHtml(asWritable(html), {{HtmlDocument{html, charset}}}, context, dico);
}

uint32_t ParseHtml(WBLOCK source, std::span<const HtmlDocument> documents, THTMLCONTEXT& context,
                   TQXDICO* dico) {
  context.links.dico = context.images.dico = &dico->index();
  context.links.most = context.images.most = kMostLinks;
  readItems(documents, source, context);
  // The walk is made after readItems because PageText needs the items to know how long its text
  // can be.
  HtmlWalk walk(context, source);
  walk.doItem();
  if (!documents.empty()) addOutlookText(walk, source, documents.front().charset);
  walk.endParsing();
  context.isOverfull |= context.links.isFull() || context.images.isFull();
  return context.text.len;
}

// Members are initialised in the order of the header: `links` takes `text`, `images` takes both,
// and `looks_` keeps to the styles of `sheets_`. Moving a declaration there could pass on
// something not yet built.
HtmlWalk::HtmlWalk(THTMLCONTEXT& context, WBLOCK source)
    : page(context),
      text(page, source),
      links(page, source, text),
      images(page, source, text, links),
      source_(source),
      sheets_(page, source, text),
      looks_(sheets_.styles, source) {}

void HtmlWalk::beginDocument(const THITEM* first) {
  text.beginDocument();
  links.beginDocument();
  elements.clear();
  page.setFlag(kDocumentFlags | hcfVoidText | hcfPreformatted, false);
  const auto isBefore = [](const THITEM& item) { return item.kind == hikComment || item.flags & hifWhite; };
  bool isOldPage = true;
  // Blank text and comments may stand before the DOCTYPE. The first other item ends the search,
  // and the page then counts as old.
  for (const THITEM* item = first; isBefore(*item) && isOldPage; ++item)
    isOldPage = !isDoctypeOfToday(item->text);
  sheets_.beginDocument(isOldPage);
  looks_.beginDocument(isOldPage);
  // These count for all of a document, wherever they stand.
  const THITEM* end = first;
  for (; end->kind != hikEnd; ++end)
    if (end->kind == hikStyle)
      sheets_.parseStyle(*end);
    else if (end->kind == hikOpen && end->tag == htBase)
      links.readBase(*end);
  // HTML and BODY open before the first item, wherever their tags stand: in "a<body
  // style='visibility:hidden'>b" the "a" is hidden too. Style sheets have to be read by now, as
  // they may match these two.
  for (const THTMLTAG tag : {htHtml, htBody})
    if (const THITEM all = looks_.readPageTag(tag, {first, end});
        !all.params.empty() || !sheets_.styles.empty())
      openElement(all);
}

void HtmlWalk::doItem(size_t first) {
  if (first < page.items.size()) beginDocument(&page.items[first]);
  for (THITEM& item : std::span(page.items).subspan(first)) {
    TBLOCK value;
    switch (item.kind) {
      case hikText:
        if (page.flags & hcfVoidText) {
          item.flags |= hifHidden;
          text.addUnsure(item.text, elements.look());  // some programs know no lists
          continue;
        }
        addText(item);
        break;
      case hikOpen:
        openTag(item);
        break;
      case hikClose:
        closeTag(item);
        break;
      case hikComment:
        // Comments count before the HTML tag and from the BODY tag on; those of the head are left
        // out, as are conditional ones.
        if (page.flags & hcfBodyOpened || !(page.flags & hcfHtmlOpened)) {
          const TBLOCK comment = commentText(item.text);
          if (!syntax::contains(comment, "[if ") && !syntax::contains(comment, "<xml>"))
            page.comments.append(comment);
        }
        break;
      case hikTitle: {
        TBLOCK& title = page.title = elementText(item.text);
        // Zero bytes are squeezed out in the source itself, so the title stays a view and merely
        // gets shorter.
        title.len =
            static_cast<uint32_t>(std::remove(source_.at(title.ptr), source_.at(title.end()), 0) - title.ptr);
        addRawText(item);
        break;
      }
      case hikStyle:
        addRawText(item);
        break;
      case hikScript:
        addRawText(item);
        // An encoded script isn't read as markup, even if its type is "application/ld+json".
        if (GetTagParamValue(item, "language", value) && syntax::beginsWith(value, "jscript.encode"))
          page.setFlag(hcfEncodedScript, true);
        else if (GetTagParamValue(item, "type", value) && syntax::isSame(value, "application/ld+json"))
          page.emailMarkup = parseEmailMarkup(page.items, item);
        break;
      case hikEnd:
        // Every document has an end item; just the last one has no document behind it.
        if (&item != &page.items.back()) beginDocument(&item + 1);
        break;
    }
  }
}

void HtmlWalk::addText(const THITEM& item) {
  if (!(item.flags & hifTurned)) return links.addItemLinks(text.doText(item, elements.look()));
  for (TBLOCK rest = item.text; !rest.empty();) {
    THITEM piece = item;
    // Each piece ends before a mark, which is one byte here, and is written before the mark takes
    // effect. White flags are found anew, since those of the item speak for its whole text.
    piece.text = cutBefore(rest, isDirectionMark);
    if (piece.text.all(bitWhite)) piece.flags |= hifWhite | hifWhiteSpace;
    links.addItemLinks(text.doText(piece, elements.look()));
    if (rest.empty()) break;
    text.turnAt(rest.front(), elements.look());
    rest.advance(1);
  }
}

// Such an element is passed over unless a style gives it a display other than none, or leaves that
// in doubt. Its entities are decoded in a copy, so the source keeps its bytes.
void HtmlWalk::addRawText(const THITEM& element) {
  Element raw(element);
  const Style style = looks_.readStyle(element, elements.all(), raw);
  if (style.get(spDisplay, sdNone) == sdNone && !(style.doubts & ldDisplay)) return;
  std::string shown(elementText(element.text).view());
  text.addUnsureLine(DecodeBlockEntities(writable(shown)), elements.look());
}

// Addresses are searched last, when the text is complete and the last anchor closed.
void HtmlWalk::endParsing() {
  text.endParsing();
  links.closeAnchor();
  links.addHiddenLinks();
}
