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
  unsureText.clear();
  unsurePieces.clear();
  orphanText.clear();
  unsubs.clear();
  styleText.clear();
  emailMarkup.clear();
  for (STRVECT* strings : {&nestedUrls, &resolvedUrls, &imageSizes}) strings->empty();
  for (TBLOCKVECT* views :
       {&tags, &orphanTexts, &titles, &invisibleTexts, &comments, &classes, &names, &backgroundImages})
    views->empty();
}

void THTMLCONTEXT::addInvisible(TBLOCK hidden) {
  invisibleCharCount += hidden.len;
  invisibleTexts.append(hidden);
}

void THTMLCONTEXT::clearInvisible() {
  invisibleCharCount = 0;
  invisibleTexts.empty();
}
