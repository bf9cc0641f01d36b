// HtmlWalk: the way through the items of a page, from which it learns what THTMLCONTEXT holds. What tags do
// is in tagactions.cpp; each group of what they change is a class of its own, whose state is nobody else's.
#pragma once

#include "content/elementstack.h"
#include "content/htmlcontext.h"
#include "content/htmlimages.h"
#include "content/htmllinks.h"
#include "content/htmltext.h"
#include "content/stylesheet.h"
#include "content/taglook.h"

class HtmlWalk {
 public:
  // The items of the page are read. The source is rewritten.
  HtmlWalk(THTMLCONTEXT& page, WBLOCK source);

  void doItem(size_t first = 0);  // that one and all behind it
  void endParsing();

  // What tags change.
  THTMLCONTEXT& page;
  ElementStack elements;  // that are open
  PageText text;
  PageLinks links;
  PageImages images;
  uint32_t markupCount = 0;  // elements looked into for microdata

 private:
  void beginDocument(const THITEM* first);
  void openTag(const THITEM& tag);
  void closeTag(const THITEM& tag);
  bool openElement(const THITEM& tag);  // false when browsers ignore the tag
  void closeElement(const THITEM& tag);
  void addText(const THITEM& item);
  void addRawText(const THITEM& element);      // of TITLE, SCRIPT and STYLE, if a page shows it
  void endListAt(const THITEM& tag);           // that a part of the table around it ends
  void addShownAttributes(const THITEM& tag);  // of the element that has opened
  void addTag(const THITEM& tag);

  WBLOCK source_;
  StyleSheets sheets_;
  TagLooks looks_;
};
