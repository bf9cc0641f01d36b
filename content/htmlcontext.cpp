#include "content/htmlcontext.h"

void THTMLCONTEXT::clear() {
  static_cast<HtmlFindings&>(*this) = {};
  textBuffer.empty();
  items.clear();
  params.clear();
  elements.clear();
  turnStarts.clear();
  directionMarks.clear();
  asides.clear();
  badTags.clear();
  images.clear();
  links.clear();
  images.dico = links.dico = nullptr;
  unsureText.clear();
  unsurePieces.clear();
  seams.clear();
  surerText.clear();
  orphanText.clear();
  styles = {};
  shownAttributes.clear();
  knownStyles.clear();
  unsubs.clear();
  styleText.clear();
  emailMarkup.clear();
  for (STRVECT* strings : {&nestedUrls, &resolvedUrls, &imageSizes}) strings->empty();
  for (TBLOCKVECT* views :
       {&tags, &orphanTexts, &titles, &invisibleTexts, &comments, &classes, &names, &backgroundImages})
    views->empty();
}
