// THTMLCONTEXT: what the HTML interpreter learns from one body: visible text, links, images, tag patterns and
// what was hidden. Its views point into the body, into its own buffers and strings; they last until clear().
// Kept and reused from message to message.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "content/htmldocument.h"
#include "content/htmllexer.h"
#include "content/linklist.h"
#include "content/unsubscribe.h"
#include "core/block.h"
#include "core/charset.h"
#include "core/hashfile.h"
#include "core/reusedvector.h"
#include "core/strvect.h"
#include "core/tblockvect.h"
#include "dictionary/tqxdico.h"
#include "ostrel_export.h"

// Flags of a page. Those that tell of something open, of the last text or of what is owed are for the walk
// over the page, and mean nothing behind it. Those that nobody here asks for are for other programs.
OSTREL_CONSTANT uint32_t hcfNotEmpty = 0x1;  // visible text was met
OSTREL_CONSTANT uint32_t hcfAnchor = 0x2;    // an anchor is open
OSTREL_CONSTANT uint32_t hcfHtmlOpened = 0x4;
OSTREL_CONSTANT uint32_t hcfHtmlClosed = 0x8;
OSTREL_CONSTANT uint32_t hcfBodyOpened = 0x10;
OSTREL_CONSTANT uint32_t hcfBodyClosed = 0x20;
OSTREL_CONSTANT uint32_t hcfWord = 0x40;          // the last visible text ended inside a word
OSTREL_CONSTANT uint32_t hcfPendingSpace = 0x80;  // owed before the next visible text
OSTREL_CONSTANT uint32_t hcfPendingLine = 0x100;
OSTREL_CONSTANT uint32_t hcfNoLinkText = 0x200;  // visible text outside any anchor
OSTREL_CONSTANT uint32_t hcfHideImgUrl = 0x400;
OSTREL_CONSTANT uint32_t hcfHideHrefUrl = 0x800;
OSTREL_CONSTANT uint32_t hcfInvisibleChars = 0x1000;  // colour like the background, or size 0
OSTREL_CONSTANT uint32_t hcfUselessChars = 0x2000;    // tiny text right after a word
OSTREL_CONSTANT uint32_t hcfEmptyLink = 0x8000;       // the open anchor has shown nothing yet
OSTREL_CONSTANT uint32_t hcfEncodedScript = 0x10000;
OSTREL_CONSTANT uint32_t hcfIFrame = 0x20000;
OSTREL_CONSTANT uint32_t hcfHttpObject = 0x40000;
OSTREL_CONSTANT uint32_t hcfVoidText = 0x80000;  // inside a selection list
OSTREL_CONSTANT uint32_t hcfStyleSheet = 0x100000;
OSTREL_CONSTANT uint32_t hcfBodyBackground = 0x200000;
OSTREL_CONSTANT uint32_t hcfBodyEmbedBackground = 0x400000;
OSTREL_CONSTANT uint32_t hcfEmbed = 0x1000000;
OSTREL_CONSTANT uint32_t hcfPreformatted = 0x10000000;
inline constexpr uint32_t hcfSeparators = hcfWord | hcfPendingSpace | hcfPendingLine;

// Entries of THTMLCONTEXT::metaValues.
enum HtmlMeta : uint32_t {
  hmTitle,
  hmPublisher,
  hmKeywords,
  hmReplyTo,
  hmCategory,
  hmRobots,
  hmDescription,
  hmRevisitAfter,
  hmAuthor,
  hmCopyright,
  hmGenerator,
  hmAbstract,
  hmIdentifierUrl,
  hmCount
};

// The tags of a body as texts of codes: all of them, and those of tables, images and line breaks.
struct HtmlPatterns {
  STR tags, tables;
};

// What a page tells. It is renewed by value, so no member is listed anywhere to be reset.
struct HtmlFindings {
  uint32_t flags = 0;
  TBLOCK text;             // the visible text
  uint32_t textLimit = 0;  // room for it

  uint32_t imageCount = 0;
  int32_t urlDecodeCount = 0;
  // It has more style rules, links or images than are looked at, or open elements that may hide text.
  bool isOverfull = false;
  bool isCovered = false;  // perhaps: some element may lie over any text, or take it elsewhere
  int32_t styleValue = 0;  // words of text hidden in STYLE elements, less those of its rules

  TBLOCK title;  // of the TITLE element
  std::array<TBLOCK, hmCount> metaValues;
  TCharset charset;    // given by META
  TBLOCK anchorImage;  // the last one in an anchor

  // Text that a look may hide or not, with the words in `text` that it is a part of; and where it stands
  // there, if it is seen when nothing hides it.
  std::string unsureText;
  ReusedVector<TBLOCK> unsurePieces;
  TBLOCKVECT invisibleTexts;
  TBLOCKVECT orphanTexts;  // words of anchor texts
  std::string orphanText;  // the single letters among them, joined; at most 100
  TBLOCKVECT titles;       // the texts of "title" and "alt" in tags
  TBLOCKVECT tags;         // at most 1,000
  TBLOCKVECT comments, classes, names, backgroundImages;
  STRVECT nestedUrls, resolvedUrls;
  STR styleText;
  STR emailMarkup;  // as JSON

  // For other programs.
  uint32_t linkedImageCount = 0, mapImageCount = 0, tableImageCount = 0, cidImageCount = 0;
  uint32_t lateImageCount = 0;  // after the body was closed
  uint32_t lineCount = 0;
  uint32_t linkExclamationCount = 0, popupCount = 0, formCount = 0, linkCount = 0, emptyLinkCount = 0;
  uint32_t invisibleCharCount = 0, uselessAlphaCount = 0, tinyAlphaCount = 0, smallWordCount = 0;
  bool imageBeforeText = false, linkedImageBeforeText = false;
  int32_t leadImageWidth = 0, leadImageHeight = 0;
  TBLOCK bodyBackgroundCid;
  STRVECT imageSizes;  // distinct "WxH", sorted, at most 32
};

struct THTMLCONTEXT : HtmlFindings {
  THTMLCONTEXT() { clear(); }
  THTMLCONTEXT(THTMLCONTEXT&&) = default;  // clear() the other one then
  void clear();
  void setFlag(uint32_t mask, bool on) { flags = on ? flags | mask : flags & ~mask; }
  void addInvisible(TBLOCK hidden);
  void clearInvisible();
  void addStyleImage(TBLOCK url, TBLOCK alt);  // behind an element; only one with a host of its own counts

  WBLOCK writableText() { return {text.len, textBuffer.data()}; }
  const TBLOCK* metaValue(TBLOCK name) const;   // null for a name that isn't kept
  void writePatterns(HtmlPatterns& out) const;  // as long as the body lasts
  void listTagParams(STRVECT& out) const;       // the settings in tags, each once; likewise

  // These are emptied by clear().
  BLOCK textBuffer;  // of `text`
  std::vector<THITEM> items;
  std::vector<TagParam> params;  // of all items
  HASHCOUNT badTags;             // tags that don't exist
  TIMGVECT images;
  TLINKVECT links;
  UnsubLinks unsubs;
};

// Interprets the documents of a text as one body, in the internal form. The text is rewritten and must last
// as long as the context is read; clear() the context before. Returns the length of the visible text. Without
// a named charset that of META elements is used. The dictionary may not be null.
uint32_t ParseHtml(WBLOCK source, std::span<const HtmlDocument> documents, THTMLCONTEXT& context,
                   TQXDICO* dico);
// The same for hosts, with one document: it must be writable.
OSTREL_EXPORT uint32_t QxHtmlParse(TBLOCK html, THTMLCONTEXT& context, TQXDICO* dico,
                                   const TCharset* charset);
