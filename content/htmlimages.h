// PageImages: the images that tags show, and those from the message that they put behind their text. What
// styles put there is THTMLCONTEXT::addStyleImage's.
#pragma once

#include "content/elementstack.h"
#include "content/htmlcontext.h"
#include "content/htmllinks.h"
#include "content/htmltext.h"

class PageImages {
 public:
  PageImages(THTMLCONTEXT& page, WBLOCK source, PageText& text, PageLinks& links)
      : page_(page), source_(source), text_(text), links_(links) {}

  void doImage(const THITEM& tag, const ElementStack& elements);  // that are open around it
  void parseBackgroundImg(const THITEM& tag);

 private:
  TBLOCK parseImg(TBLOCK image);

  THTMLCONTEXT& page_;
  WBLOCK source_;
  PageText& text_;
  PageLinks& links_;
};
