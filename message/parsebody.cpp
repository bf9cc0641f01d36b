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
  if (body.parsed) return;
  if (!header.parsed) parseHeader();
  body.parsed = true;
  rules.open();  // until buildProfils
  msg.parsePart();
  readBodyText();

  DomainTable urls, images;
  const bool anonymised = hasWord(host.profil, "ANOQXGNI");
  collectLinks();
  parseUrl(*links.linksInUse, urls, true, anonymised);
  links.htmlCounter = static_cast<int32_t>(htmlContext.imageCount);
  parseImg(htmlContext.images, images);
  listContacts();

  parseLines();
  removeFooters();
  cutAntiVirusMarkup();
  if (dico->asksAbout({regexField("CharCounts"), regexField("AdnCharCounts")}))
    GetBlockCharAdn(body.content, body.charCounts, body.adnCharCounts);
  noteOuterLines();
  parseBodyTokens();
  countCharZones();
  if (!header.headerSpamCause.isEmpty())
    defineRegexFieldsFromSpamCause(regexField("Hdr"), header.headerSpamCause.back().block(), toBlock("Hdr"));
  addCharsetToHdr();
  sortHeaderShape();

  parseAttachments();
  listUnsubscribes();

  if (dico->asksAbout({regexField("AdnText")}))
    getAdnFromBlock(regexField("AdnText"), body.content, body.adnText);
  setTags();
  BlockParsePhones(body.content, body.phones);
  getAdnCounts();
  if (dico->asksAbout({regexField("AdnHtml")}))
    getAdnFromBlock(regexField("AdnHtml"), htmlContext.tagPattern.block(), body.adnHtml);
  if (dico->asksAbout({regexField("AdnTagParam")})) joinTagParams();
  getDatesAdn(shapes.adnDates);
  parseWords();

  parseAttachedLinks(urls, anonymised);
  writeDomainPatterns();
  std::minstd_rand random(static_cast<uint32_t>(std::chrono::steady_clock::now().time_since_epoch().count()));
  urls.sample(random, links.qxgniUrl);
  images.sample(random, links.qxgniImg);
  listDomains();

  buildProfils();
}

const STR& TQXMSG::fingerprint() const {
  if (scan.lshEnabled && body.parsed && fingerprint_.empty() && !input.source.empty()) {
    const TBLOCK text = input.source.from(msg.header.len).trimmed();
    getLshFromBlock(text.len < kShortestBody ? input.source : text, fingerprint_);
  }
  return fingerprint_;
}
