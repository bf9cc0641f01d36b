// StyleSheets: reads the style sheets of a page, up to those rules that hold for its reader.
#pragma once

#include <vector>

#include "content/htmlcontext.h"
#include "content/htmltext.h"
#include "content/stylerules.h"

class StyleSheets {
 public:
  StyleSheets(THTMLCONTEXT& page, WBLOCK source, PageText& text)
      : page_(page), source_(source), text_(text) {}

  void beginDocument(bool isOldPage) {
    isOldPage_ = isOldPage;
    styles.clear(isOldPage);
    shownAttributes.clear();
  }
  void parseStyle(const THITEM& element);  // writes its text

  TSTYLEITEMVECT styles;
  std::vector<TBLOCK> shownAttributes;  // names of those that are shown beside elements

 private:
  void parseStyleBlock(TBLOCK selectors, TBLOCK declarations, bool isDoubtful);
  void parseInnerRules(TBLOCK declarations);  // of the rule that has them
  void addContent(TBLOCK content);            // that a rule shows beside elements

  THTMLCONTEXT& page_;
  WBLOCK source_;
  PageText& text_;
  bool isOldPage_ = true;
};
