// PageLinks: the links of a page, with the text in them and before them: addresses in tags, anchors, and web
// addresses that are only written. It alone adds links, but for those by which a page goes elsewhere by
// itself.
#pragma once

#include <span>

#include "content/htmlcontext.h"
#include "content/htmltext.h"
#include "content/namelist.h"
#include "content/url.h"
#include "core/wblock.h"

class PageLinks {
 public:
  PageLinks(THTMLCONTEXT& page, WBLOCK source, PageText& text) : page_(page), source_(source), text_(text) {}

  void beginDocument();              // ends an open anchor
  void readBase(const THITEM& tag);  // BASE counts for all links of the document
  WBLOCK baseUrl(WBLOCK url);        // made absolute against it

  // The link in an attribute; false when the tag has none that leads off the page.
  bool addLink(const THITEM& tag, const char* attribute);

  void openAnchor(const THITEM& tag);
  void closeAnchor();
  TBLOCK href() const { return href_; }  // of the open anchor
  void addAnchorImage(TBLOCK image);
  const uint8_t* anchorStart() const { return anchorText_.ptr; }  // in the text; null when none is open

  void addItemLinks(WBLOCK shown);  // those in text that has been written
  void addHiddenLinks();            // and what is left of them once all is written, such as those cut by tags

 private:
  WBLOCK parseUrl(const THITEM& tag, const char* attribute);  // empty for a place of the page
  TLINKITEM* addUrl(WBLOCK url, TBLOCK label, TBLOCK before);
  void addTextLink();

  THTMLCONTEXT& page_;
  WBLOCK source_;
  PageText& text_;
  TBLOCKURL base_;
  WBLOCK baseText_;             // of `base_`
  uint32_t resolvedBytes_ = 0;  // of URLs made absolute
  WBLOCK href_;                 // of the open anchor; so the following
  ComparableUrl comparableHref_;
  TBLOCK anchorText_, anchorRun_;
};

// Whether a tag has a web address other than one of `urls` in an attribute before `value`, the text that gave
// them. The attributes in `allowed` may have one.
bool detectHideUrl(const THITEM& tag, NameList allowed, TBLOCK value, std::span<const TBLOCK> urls);
