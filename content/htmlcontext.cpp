#include "content/htmlcontext.h"

void THTMLCONTEXT::clear() {
  static_cast<HtmlFindings&>(*this) = {};
  textBuffer.empty();
  items.clear();
  tagStack.clear();
  tableTags.clear();
  badTags.clear();
  tagPattern.clear();
  shortPattern.clear();
  tagParams.clear();
  images.clear();
  links.clear();
  images.dico = links.dico = nullptr;
  orphanText.clear();
  styles.clear();
  styleText.clear();
  emailMarkup.clear();
  for (STRVECT* strings : {&tagParamValues, &nestedUrls, &resolvedUrls, &imageSizes, &unsubUrls})
    strings->empty();
  for (TBLOCKVECT* views : {&tags, &orphanTexts, &titles, &invisibleTexts, &comments, &classes, &names,
                            &backgroundImages, &unsubTexts, &unsubWords})
    views->empty();
}
