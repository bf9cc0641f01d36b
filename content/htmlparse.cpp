// ParseHtml: cuts a body into items, then interprets them in order.
#include <algorithm>

#include "content/htmlcontext.h"
#include "content/outlookview.h"
#include "content/tagparams.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

constexpr uint32_t kLongestRule = 8;  // what an HR writes: four dashes between line ends
constexpr int kLittleText = 200;      // letters

// Whether a comment is a DOCTYPE of pages that keep to today's standards.
bool isDoctypeOfToday(TBLOCK comment) {
  if (!syntax::beginsWith(comment, "<!doctype html")) return false;
  const auto has = [=](const char* part) { return syntax::contains(comment, part); };
  // A plain "<!DOCTYPE html>" has no "public" and counts. With "public", XHTML 1 counts, and HTML
  // 4.01 does if an address ("http") is given too.
  return !has("public") || has("xhtml 1") || (has("html 4.01") && has("http"));
}

// What a tag has told of its document.
constexpr uint32_t kDocumentFlags = hcfHtmlOpened | hcfHtmlClosed | hcfBodyOpened | hcfBodyClosed;

// "<!-- text -->" without its marks.
TBLOCK commentText(TBLOCK comment) {
  // On "<!-- a -->" the steps leave "!-- a --", then "-- a --", then " a ".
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
  // The last "<" is taken, so inner tags stay: "<title></b></TITLE>" gives "</b>".
  const size_t close = element.view().rfind('<');
  return close == std::string_view::npos ? TBLOCK{} : element.first(static_cast<uint32_t>(close));
}

// What Outlook shows of a comment like "<!--[if mso]>text<![endif]-->".
TBLOCK textForOutlook(TBLOCK comment) {
  if (!syntax::beginsWith(comment, kConditional.data())) return {};
  comment.advance(kConditional.size());
  // Moves `comment` behind the condition; a condition without an answer counts as not shown.
  const bool isShown = cutOutlookCondition(comment).value_or(false);
  const bool isSettings = syntax::beginsWith(comment.leftTrimmed(), "<xml");
  if (!isShown || isSettings) return {};
  // Without an end mark rfind gives npos, and the minimum takes the whole rest.
  return comment.first(static_cast<uint32_t>(std::min<size_t>(comment.view().rfind("<!["), comment.len)));
}

}  // namespace

// The text is decoded in place, so the bytes behind `html` must be writable and are changed.
uint32_t QxHtmlParse(TBLOCK html, THTMLCONTEXT& context, TQXDICO* dico, const TCharset* charset) {
  return ParseHtml(asWritable(html), {{HtmlDocument{html, charset}}}, context, dico);
}

uint32_t ParseHtml(WBLOCK source, std::span<const HtmlDocument> documents, THTMLCONTEXT& context,
                   TQXDICO* dico) {
  context.source = source;
  context.dico = dico;
  context.links.dico = context.images.dico = &dico->index();
  // Goes first, because it adds up `textLimit`, by which the buffer is reserved next.
  context.readItems(documents);
  // Reserved at once, so that views into the text last.
  BLOCK& buffer = context.textBuffer;
  buffer.empty();
  if (buffer.capacity() < context.textLimit && !buffer.addSpace(context.textLimit - buffer.capacity()))
    context.textLimit = 0;
  context.text = {0, buffer.data()};
  context.doItem();
  if (!documents.empty()) context.doOutlookText(documents.front().charset);
  context.endParsing();
  // Goes last, since it needs the finished text and the links found so far.
  context.addHiddenLinks();
  context.source = {};
  return context.text.len;
}

void THTMLCONTEXT::readItems(std::span<const HtmlDocument> documents) {
  for (const HtmlDocument& document : documents) readItems(document);
  // The vector may have moved while it grew. Items and their attributes were appended in the same
  // order, so the counts are enough to set the spans anew.
  TagParam* next = params.data();  // where they have come to rest
  for (THITEM& item : items) {
    item.params = {next, item.params.size()};
    next += item.params.size();
  }
}

void THTMLCONTEXT::readItems(const HtmlDocument& document) {
  // The text of a message with a known charset was converted with the message.
  TCharset none;
  // Otherwise `charset` is taken by reference, so a META met in the loop counts for the text
  // behind it.
  TCharset& decoding = document.charset && document.charset->family != csUnknown ? none : charset;
  const bool hasMarks = document.charset && document.charset->hasDirectionMarks;
  HtmlCursor cursor(document.isPlain ? TBLOCK{} : document.text);
  // The cursor appends to the attributes of the earlier documents; the swap at the end gives them
  // back.
  cursor.params.swap(params);
  THITEM item;
  if (document.isPlain) {
    item.text = document.text;
    item.kind = hikText;
    items.push_back(item);
    textLimit += item.text.len;
  }
  for (bool more = GetFirstHtmlItem(cursor, item); more; more = GetNextHtmlItem(cursor, item)) {
    const bool isOpen = item.kind == hikOpen;
    decoding.directionMarks = dmKept;
    if (item.kind == hikText) DecodeText(source, item, decoding, flags & hcfPreformatted, hasMarks);
    if (isOpen && (item.tag == htA || item.tag == htDiv || item.tag == htImg || item.tag == htImage ||
                   item.text.find('&') >= 0 || item.text.find(0) >= 0))
      DecodeTag(source, item, decoding, false);
    if (isOpen && item.tag == htMeta) parseMeta(item);
    items.push_back(item);
    // No tag but HR writes more than its own length.
    textLimit += isOpen && item.tag == htHr ? std::max(item.text.len, kLongestRule) : item.text.len;
  }
  textLimit += crlfBlock.len;  // before the next document
  items.push_back(item);       // the end
  cursor.params.swap(params);
}

void THTMLCONTEXT::beginDocument(THITEM* first) {
  // What the previous document left open is finished before its elements and look are cleared.
  endUnsureText();
  turnText(0);
  directionMarks.clear();
  closeAnchor();
  elements.clear();
  static_cast<HtmlLook&>(*this) = {};
  setFlag(kDocumentFlags | hcfWord | hcfInvisibleChars | hcfVoidText | hcfPreformatted, false);
  setFlag(hcfPendingLine, !text.empty());
  const auto isBefore = [](const THITEM& item) { return item.kind == hikComment || item.flags & hifWhite; };
  // Looks at the comments before the first real content; one fitting DOCTYPE ends the search.
  for (const THITEM* item = first; isBefore(*item) && isOldPage; ++item)
    isOldPage = !isDoctypeOfToday(item->text);
  // Must precede the loop below, which fills the styles.
  styles.clear(isOldPage);
  // These count for all of a document, wherever they stand.
  THITEM* end = first;
  // Relies on the end item that readItems puts behind each document.
  for (; end->kind != hikEnd; ++end)
    if (end->kind == hikStyle)
      parseStyle(*end);
    else if (end->kind == hikOpen && end->tag == htBase)
      readBase(*end);
  openPage({first, end});
}

void THTMLCONTEXT::doItem(size_t first) {
  if (first < items.size()) beginDocument(&items[first]);
  for (THITEM& item : std::span(items).subspan(first)) {
    TBLOCK value;
    switch (item.kind) {
      case hikText:
        if (flags & hcfVoidText) {
          item.flags |= hifHidden;
          addUnsureText(item.text);  // some programs know no lists
          continue;
        }
        item.flags& hifTurned ? doTurnedText(item) : doText(item);
        break;
      case hikOpen:
        openTag(item);
        break;
      case hikClose:
        closeTag(item);
        break;
      case hikComment:
        if (flags & hcfBodyOpened || !(flags & hcfHtmlOpened)) {
          const TBLOCK comment = commentText(item.text);
          if (!syntax::contains(comment, "[if ") && !syntax::contains(comment, "<xml>"))
            comments.append(comment);
        }
        break;
      case hikTitle:
        title = elementText(item.text);
        // Zero bytes are moved out in the source itself; the new end minus the start is the
        // length, and `title` stays a view into the source.
        title.len =
            static_cast<uint32_t>(std::remove(source.at(title.ptr), source.at(title.end()), 0) - title.ptr);
        addRawText(item);
        break;
      case hikStyle:
        addRawText(item);
        break;
      case hikScript:
        addRawText(item);
        if (GetTagParamValue(item, "language", value) && syntax::beginsWith(value, "jscript.encode"))
          setFlag(hcfEncodedScript, true);
        else if (GetTagParamValue(item, "type", value) && syntax::isSame(value, "application/ld+json"))
          parseEmailMarkup(item);
        break;
      case hikEnd:
        // The end item of a document begins the next one; behind the last there is none.
        if (&item != &items.back()) beginDocument(&item + 1);
        break;
    }
  }
}

void THTMLCONTEXT::addRawText(const THITEM& element) {
  Element raw;
  const Style style = readStyle(element, raw);
  // These elements are hidden unless a style shows them; a display that is in doubt counts as
  // shown.
  if (style.get(spDisplay, sdNone) == sdNone && !(style.doubts & ldDisplay)) return;
  // Decoding writes into its text, so it works on a copy; the title, for one, still views the
  // source.
  std::string shown(elementText(element.text).view());
  addUnsureLine(DecodeBlockEntities(writable(shown)));
}

void THTMLCONTEXT::doOutlookText(const TCharset* given) {
  int letters = 0;
  for (const uint8_t c : text)
    if (isAny(c, bitLetter) && ++letters > kLittleText) return;
  // Collected before anything is read, as readItems appends to `items` and would upset this loop.
  std::vector<HtmlDocument> hidden;
  for (const THITEM& item : items)
    if (const TBLOCK shown = item.kind == hikComment ? textForOutlook(item.text) : TBLOCK{}; !shown.empty())
      hidden.push_back({shown, given});
  if (hidden.empty()) return;
  // There is room for it, since the comments were counted.
  const uint32_t limit = textLimit, found = flags & kDocumentFlags;
  const bool wasCovered = isCovered;  // nobody else sees its boxes
  const size_t first = items.size();
  readItems(hidden);
  textLimit = limit;
  doItem(first);
  // Cleared, then set to what was found before: the hidden texts leave no trace in these flags.
  setFlag(kDocumentFlags, false);
  setFlag(found, true);
  isCovered = wasCovered;
}

void THTMLCONTEXT::endParsing() {
  endUnsureText();
  turnText(0);
  // The asides are appended before the anchor is closed, so they become part of a label that is
  // still open.
  appendText(toBlock(asides));
  addCutWords(unsurePieces, "");
  addCutWords(seams, " ");
  closeAnchor();
  // NextHeaderLine takes a line off `rest`; lines of white space alone are not counted.
  for (TBLOCK rest = text; !rest.empty();) lineCount += !TBLOCK::NextHeaderLine(rest).all(bitWhiteSpace);
}
