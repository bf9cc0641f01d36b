/*
 * Empties the context between bodies and records hidden texts and style images in it, keeping the
 * count of invisible characters in step with their list.
 */
#include "content/htmlcontext.h"

void THTMLCONTEXT::clear() {
  static_cast<HtmlFindings&>(*this) = {};
  textBuffer.empty();
  items.clear();
  params.clear();
  badTags.clear();
  images.clear();
  links.clear();
  images.dico = links.dico = nullptr;
  unsubs.clear();
}

void THTMLCONTEXT::addInvisible(TBLOCK hidden) {
  invisibleCharCount += hidden.len;
  invisibleTexts.append(hidden);
}

void THTMLCONTEXT::clearInvisible() {
  invisibleCharCount = 0;
  invisibleTexts.empty();
}

void THTMLCONTEXT::addStyleImage(TBLOCK url, TBLOCK alt) {
  // Other addresses leave no trace: their alt text isn't kept among the titles either.
  if (!IsAbsoluteUrl(url)) return;
  if (!alt.empty()) titles.append(alt);
  images.add(url, {}, alt);
  ++imageCount;
}
