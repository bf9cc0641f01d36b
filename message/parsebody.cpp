// The body of a message, turned into facts stage by stage. No stage judges anything.
//
// The order counts: interpreters and charset counts rewrite the texts that later stages read.
#include <chrono>

#include "content/phones.h"
#include "content/wordstats.h"
#include "core/lsh.h"
#include "dictionary/regexfields.h"
#include "message/domaintable.h"
#include "message/tqxmsg.h"

namespace {

constexpr uint32_t kShortestBody = 128;  // that has a fingerprint of its own

bool hasWord(const TBLOCKVECT& words, const char* word) {
  return std::ranges::any_of(words, [=](TBLOCK b) { return TBLOCK::BlockCompareStr(b, word); });
}

}  // namespace

void TQXMSG::parseBody() {
  if (bodyParsed) return;
  if (!headerParsed) parseHeader();
  bodyParsed = true;
  ruleFilter.open();  // until buildProfils
  msg.parsePart();
  readBodyText();

  DomainTable urls, images;
  const bool anonymised = hasWord(profil, "ANOQXGNI");
  collectLinks();
  parseUrl(*linksInUse, urls, true, anonymised);
  htmlCounter = static_cast<int32_t>(htmlContext.imageCount);
  parseImg(htmlContext.images, images);
  listContacts();

  parseLines();
  removeFooters();
  cutAntiVirusMarkup();
  if (dico->asksAbout({regexField("CharCounts"), regexField("AdnCharCounts")}))
    GetBlockCharAdn(content, charCounts, adnCharCounts);
  noteOuterLines();
  parseBodyTokens();
  countCharZones();
  if (!headerSpamCause.isEmpty())
    defineRegexFieldsFromSpamCause(regexField("Hdr"), headerSpamCause.back().block(), toBlock("Hdr"));
  addCharsetToHdr();
  sortHeaderShape();

  parseAttachments();
  listUnsubscribes();

  if (dico->asksAbout({regexField("AdnText")})) getAdnFromBlock(regexField("AdnText"), content, adnText);
  setTags();
  BlockParsePhones(content, phones);
  getAdnCounts();
  if (dico->asksAbout({regexField("AdnHtml")}))
    getAdnFromBlock(regexField("AdnHtml"), htmlContext.tagPattern.block(), adnHtml);
  if (dico->asksAbout({regexField("AdnTagParam")})) joinTagParams();
  getDatesAdn(adnDates);
  parseWords();

  parseAttachedLinks(urls, anonymised);
  writeDomainPatterns();
  std::minstd_rand random(static_cast<uint32_t>(std::chrono::steady_clock::now().time_since_epoch().count()));
  urls.sample(random, qxgniUrl);
  images.sample(random, qxgniImg);
  listDomains();

  buildProfils();
}

const STR& TQXMSG::fingerprint() {
  if (lshEnabled && bodyParsed && loSeHa.empty() && !source.empty()) {
    const TBLOCK body = source.from(msg.header.len).trimmed();
    getLshFromBlock(body.len < kShortestBody ? source : body, loSeHa);
  }
  return loSeHa;
}
