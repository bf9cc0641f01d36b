// THTMLCONTEXT: what the HTML interpreter learns from one body: visible text, links, images, tag patterns and
// what was hidden. Its views point into the body, into its own buffers and strings; they last until clear().
// Kept and reused from message to message.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "content/elementstack.h"
#include "content/htmldocument.h"
#include "content/htmllexer.h"
#include "content/linklist.h"
#include "content/namelist.h"
#include "content/stylesheet.h"
#include "content/unsublinks.h"
#include "content/url.h"
#include "core/block.h"
#include "core/charset.h"
#include "core/direction.h"
#include "core/hashfile.h"
#include "core/strvect.h"
#include "core/tblockvect.h"
#include "dictionary/tqxdico.h"
#include "ostrel_export.h"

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

// What tags set for the text behind them, up to the end of their document.
struct HtmlLook {
  TBLOCKURL base;
  WBLOCK baseText;        // of `base`
  bool isOldPage = true;  // by its DOCTYPE: browsers are lenient then
  int32_t textColor = 0, linkColor = 0x0000FF;
  int16_t textFontSize = 16;  // of the last visible text
  uint32_t lineStart = 0;     // in the text
  uint64_t unseenWidth = 0;   // of the letters and blanks behind the last visible ones, twice
  bool owesUnsure = false;    // the blank that is owed may not be there
  bool joinsUnsure = false;   // the last word of `unsureText` goes on
  bool joinsSurer = false;    // likewise of `surerText`
  int surerDoubts = 0;        // how many elements make that doubtful
  bool hasSurerText = false;  // and others more of the text around it
};

// The plain values of a context.
struct HtmlFindings : HtmlLook {
  uint32_t flags = 0;
  TBLOCK text;    // the visible text
  WBLOCK source;  // the documents, while they are parsed
  uint32_t textLimit = 0;
  TBLOCK textRun;  // the end of it that belongs together

  uint32_t imageCount = 0, linkedImageCount = 0, mapImageCount = 0, tableImageCount = 0, cidImageCount = 0;
  uint32_t lateImageCount = 0;  // after the body was closed
  uint32_t lineCount = 0;
  uint32_t linkExclamationCount = 0, popupCount = 0, formCount = 0, linkCount = 0;
  uint32_t invisibleCharCount = 0, uselessAlphaCount = 0;
  int32_t urlDecodeCount = 0;
  uint32_t tinyAlphaCount = 0, emptyLinkCount = 0, smallWordCount = 0;
  bool imageBeforeText = false, linkedImageBeforeText = false;
  int32_t leadImageWidth = 0, leadImageHeight = 0;
  bool isOverfull = false;  // it has more style rules than are looked at, or open elements that may hide text
  bool isCovered = false;   // perhaps: some element may lie over any text, or take it elsewhere
  int32_t styleValue = 0;   // words of text hidden in STYLE elements, less those of its rules

  TBLOCK title;
  std::array<TBLOCK, hmCount> metaValues;
  TCharset charset;                                           // given by META
  TBLOCK anchorImage, anchorText, anchorImageUrl, anchorRun;  // of the open anchor
  WBLOCK href;
  TBLOCK bodyBackgroundCid;

  TQXDICO* dico = nullptr;

  ComparableUrl comparableHref;  // `href`
  uint32_t resolvedBytes = 0;    // in `resolvedUrls`
  uint32_t microdataRuns = 0;
};

// Words of an invisible text: two letters and more, without signs.
uint32_t CountHiddenWords(TBLOCK text);

// The public vocabulary of structured data in mail.
inline constexpr char kMarkupVocabulary[] = "http://schema.org/";

struct THTMLCONTEXT : HtmlFindings {
  THTMLCONTEXT() { clear(); }
  THTMLCONTEXT(const THTMLCONTEXT&) = delete;
  THTMLCONTEXT& operator=(const THTMLCONTEXT&) = delete;
  void clear();
  void setFlag(uint32_t mask, bool on) { flags = on ? flags | mask : flags & ~mask; }
  const TBLOCK* metaValue(TBLOCK name) const;  // null for a name that isn't kept

  BLOCK textBuffer;  // of `text`
  std::vector<THITEM> items;
  std::vector<TagParam> params;      // of all items
  std::vector<TagParam> pageParams;  // of the tags HTML and BODY, wherever they stand
  ElementStack elements;             // that are open
  std::vector<uint32_t> turnStarts;  // places in the text from which on letters run the other way
  std::string asides;                // texts to be shown at the end of the line
  OpenMarks directionMarks;          // of the line

  HASHCOUNT badTags;  // tags that don't exist
  TBLOCKVECT tags;    // at most 1,000

  TIMGVECT images;
  TLINKVECT links;
  STRVECT nestedUrls, resolvedUrls;
  // Text that a look may hide or not, with the words in `text` that it is a part of; and where it stands
  // there, if it is seen when nothing hides it.
  std::string unsureText;
  std::vector<TBLOCK> unsurePieces;
  std::vector<TBLOCK> seams;  // the places there, without length, where a word goes on behind a tag
  // What is left of its last words without the elements in them that alone may hide theirs.
  std::string surerText;
  std::string orphanText;  // single letters of anchor texts, at most 100
  TBLOCKVECT orphanTexts;  // words of anchor texts
  TBLOCKVECT titles;       // titles and alternative texts
  TBLOCKVECT invisibleTexts;
  STRVECT imageSizes;  // distinct "WxH", sorted, at most 32
  TBLOCKVECT comments, classes, names, backgroundImages;
  UnsubLinks unsubs;

  TSTYLEITEMVECT styles;
  std::vector<TBLOCK> shownAttributes;  // names of those that style sheets show beside elements
  KnownStyles knownStyles;
  STR styleText;
  STR emailMarkup;  // as JSON

  // What follows are the steps of QxHtmlParse, by the file that has them.

  // --- htmlparse.cpp: the walk over a body ---
  void readItems(std::span<const HtmlDocument> documents);
  void readItems(const HtmlDocument& document);
  void beginDocument(THITEM* first);  // what the one before has left open ends
  void doItem(size_t first = 0);
  void addRawText(const THITEM& element);     // of TITLE, SCRIPT and STYLE, if a page shows it
  void doOutlookText(const TCharset* given);  // in comments, where there is little else to read
  void endParsing();

  // --- htmltext.cpp: visible and hidden text ---
  WBLOCK writableText() { return {text.len, textBuffer.data()}; }
  bool appendText(TBLOCK more);  // false, nothing done, when it doesn't fit
  void breakLine();
  // Takes the short text of an element that has closed to the end of its line, if it would part a word.
  bool putAside(const Element& element);
  void doSpaceAndLine();  // writes the separator that tags have left owed
  // Turns round what has been written since the direction of letters changed more often than so.
  void turnText(uint32_t turns);
  bool isGap(uint32_t letters, const Look& look);  // whether more of them part words
  uint32_t endTurns(const Look& look);             // down to those of a text, which it tells
  void partText(uint32_t layout);                  // as an element does with such flags of TagInfoFlag
  void doText(const THITEM& item);
  int16_t uselessSize(uint32_t letters) const;  // of text behind a word: up to it nobody reads it
  void leaveGap(uint32_t letters);              // that aren't seen
  void endWord();                               // by a blank
  void oweBlank(bool isUnsure);                 // at an end of text
  void showText(TBLOCK run, bool isUnsure);
  void addUnsureText(TBLOCK run);
  void addUnsureLine(TBLOCK run);  // whose words no other text goes on with
  // Takes the words that pieces of the text cut for unsure text, with something else in place of the pieces.
  void addCutWords(const std::vector<TBLOCK>& pieces, std::string_view instead);
  void addSurerText(TBLOCK run);
  void endUnsureText();
  void doTurnedText(const THITEM& item);  // with marks of direction
  void addInvisible(TBLOCK hidden);
  void clearInvisible();

  // --- tagactions.cpp: what each tag does ---
  void openTag(const THITEM& tag);
  void closeTag(const THITEM& tag);
  void addShownAttributes(const THITEM& tag);  // of the element that has opened

  // --- taglook.cpp: elements, and how text is shown in them ---
  void openPage(std::span<THITEM> document);  // as all of its tags and style sheets have it
  bool openElement(const THITEM& tag);        // false when browsers ignore the tag
  void closeElement(const THITEM& tag);
  Style readStyle(const THITEM& tag, Element& element);  // and what style sheets call it by

  // --- stylesheet.cpp ---
  void parseStyle(const THITEM& element);  // writes its text
  void parseStyleBlock(TBLOCK selectors, TBLOCK declarations, bool isDoubtful);
  void parseInnerRules(TBLOCK declarations);  // of the rule that has them
  void addContent(TBLOCK content);            // that a rule shows beside elements

  // --- htmllinks.cpp: links and anchors ---
  void readBase(const THITEM& tag);  // BASE counts for all links of the body
  WBLOCK baseUrl(WBLOCK url);        // made absolute against it
  WBLOCK parseUrl(const THITEM& tag, const char* attribute);
  // Whether a tag has a web address other than one of `urls` in an attribute before `value`, the text that
  // gave them. The attributes in `allowed` may have one.
  static bool detectHideUrl(const THITEM& tag, NameList allowed, TBLOCK value, std::span<const TBLOCK> urls);
  TLINKITEM* addUrl(WBLOCK url, TBLOCK label, bool restartRun);
  void openAnchor(WBLOCK url);
  void closeAnchor();
  void addTextLink();

  // --- htmltextlinks.cpp: web addresses in the visible text ---
  void addItemLinks(WBLOCK shown);
  void addHiddenLinks();

  // --- htmlimages.cpp ---
  void doImage(const THITEM& tag);
  TBLOCK parseImg(TBLOCK image);
  void parseBackgroundImg(const THITEM& tag);

  // --- htmlmeta.cpp ---
  void parseMeta(const THITEM& tag);

  // --- tagpatterns.cpp: the shape of a body ---
  void addTag(const THITEM& tag);
  void writePatterns(HtmlPatterns& out) const;  // as long as the body lasts
  void listTagParams(STRVECT& out) const;       // the settings in tags, each once; likewise

  // --- emailmarkup.cpp: structured data ---
  void parseEmailMarkup(const THITEM& start);  // one of `items`
};

// Interprets the documents of a text as one body, in the internal form. The text is rewritten and must last
// as long as the context is read; clear() the context before. Returns the length of the visible text. Without
// a named charset that of META elements is used. The dictionary may not be null.
uint32_t ParseHtml(WBLOCK source, std::span<const HtmlDocument> documents, THTMLCONTEXT& context,
                   TQXDICO* dico);
// The same for hosts, with one document: it must be writable.
OSTREL_EXPORT uint32_t QxHtmlParse(TBLOCK html, THTMLCONTEXT& context, TQXDICO* dico,
                                   const TCharset* charset);
