// TagLooks: how the elements of a page look, by their tags, their style attributes and its style sheets.
#pragma once

#include <span>
#include <vector>

#include "content/elementstack.h"
#include "content/htmlstyle.h"
#include "content/stylerules.h"
#include "core/wblock.h"

class TagLooks {
 public:
  TagLooks(TSTYLEITEMVECT& rules, WBLOCK source) : rules_(rules), source_(source) {}

  void beginDocument(bool isOldPage);  // by its DOCTYPE: browsers are lenient then
  // HTML or BODY as all such tags of a document have it. Its settings last as long as the document.
  THITEM readPageTag(THTMLTAG tag, std::span<const THITEM> document);

  // What is said of an element by its tag, which opens in such others. It gets its other names.
  Style readStyle(const THITEM& tag, const std::vector<Element>& outer, Element& element);

 private:
  void readAttributes(const THITEM& tag, uint32_t tagFlags, Style& style) const;

  TSTYLEITEMVECT& rules_;
  WBLOCK source_;
  KnownStyles knownStyles_;
  std::vector<TagParam> pageParams_;  // of the tags HTML and BODY
  bool isOldPage_ = true;
  int32_t textColor_ = 0, linkColor_ = 0x0000FF;
};

// Sets how an element with such a style changes the look of its text, which begins at some length, and how it
// parts the text around it.
void SetLook(const Style& style, const THITEM& tag, uint32_t textStart, Element& element);

// An open tag without attributes.
THITEM tagOf(THTMLTAG tag);
