// What rules learn from links and images: the forms of their URLs, their shapes and domains.
#include <algorithm>

#include "content/urlmask.h"
#include "core/endswith.h"
#include "core/runs.h"
#include "dictionary/regexfields.h"
#include "message/domaintable.h"
#include "message/tqxmsg.h"
#include "shapes/blockshape.h"
#include "shapes/domainname.h"
#include "shapes/patternletter.h"
#include "shapes/urlforms.h"

namespace {

constexpr uint32_t kWeb = upNone | upHttp | upHttps;

// '0' for an empty text.
char textClass(const HSTUFF& dico, const SectionName& section, TBLOCK text) {
  return text.empty() ? '0' : PatternLetter(dico, section, text, '?');
}

// Writes the ending of a URL, when it is this one, over that of its shape.
void keepEnding(TBLOCK url, std::string_view ending, STR& shape) {
  if (shape.size() >= ending.size() && EndsWith(url, ending))
    shape.replace(shape.size() - ending.size(), ending.size(), ending);
}

}  // namespace

// The top-level domain of a URL, host, address or message id, as the dictionary lists it: of two labels where
// it has such.
TBLOCK TQXMSG::extractUrlTld(TBLOCK text) {
  const uint32_t protocol = TBLOCKURL::ParseBlockUrlProtocol(text);
  if (protocol == upFile) return {};
  if (protocol & (upMailto | upCid)) TBLOCK::BlockBeforeChar(text, '@');
  const TBLOCK name = cutBefore(text, [](uint8_t c) { return c == '?' || c == '/'; });
  if (name.empty() || IsIpLiteral(name)) return {};

  const TQKSECTION* const tlds = dico->sectionByName("TLD");
  size_t dot = name.view().rfind('.');
  if (dot == std::string_view::npos) return dico->hashedFind(tlds, name) ? name : TBLOCK{};
  const TBLOCK last = name.from(static_cast<uint32_t>(dot) + 1);
  dot = dot ? name.view().rfind('.', dot - 1) : std::string_view::npos;
  const TBLOCK lastTwo = dot == std::string_view::npos ? name : name.from(static_cast<uint32_t>(dot) + 1);
  if (dico->hashedFind(tlds, lastTwo)) return lastTwo;
  return dico->hashedFind(tlds, last) ? last : TBLOCK{};
}

// The shape of a web link: of its host, the top-level domain as it is, the shape of its path.
void TQXMSG::getAdnFromUrl(const TBLOCKURL& url, STR& shape) {
  shape.clear();
  TBLOCK path = url.url;
  if (!(TBLOCKURL::ParseBlockUrlProtocol(path) & kWeb)) return;
  const TBLOCK name = cutBefore(path, [](uint8_t c) { return c == '/'; });
  const TBLOCK tldOfHost = extractUrlTld(name);
  STR pathShape;
  AdnFromBlock(name.first(name.len - tldOfHost.len), shape, "www", sfEachCharacter | sfIpAddresses, 0,
               nullptr, nullptr);
  AdnFromBlock(path, pathShape, "", sfEachCharacter, 0, nullptr, nullptr);
  shape.add(tldOfHost);
  shape += pathShape;
}

// Notes the forms of a web link, and its shapes. Returns its URL with what may name a person replaced.
TBLOCK TQXMSG::noteUrl(const TLINKITEM& link, bool withShapes) {
  const TBLOCK url = link.url.url;
  STR shape, work;
  getAdnFromUrl(link.url, shape);
  if (withShapes) links.adnUrl.append(shape);

  TBLOCK anonymous = url;
  if (AnonymizeUrl(url, shape.block(), work)) {
    anonymous = links.urlScratch.append(work).block();
    links.urlEx.addUnique(anonymous);
  }
  AddUrlForms(url, &dico.index(), links.urlEx, links.urlScratch);
  if (anonymous.ptr != url.ptr) {
    const TBLOCK form = UrlWithoutFragment(anonymous);
    links.urlEx.addUnique(form);
    if (HideUrlPII(form, work)) links.urlEx.addUnique(links.urlScratch.append(work).block(), false, true);
  }

  if (withShapes) {
    keepEnding(url, ".htm", shape);
    keepEnding(url, ".html", shape);
    shape += ':';
    shape += textClass(dico.index(), "AdnUrlText", link.texts[0]);
    shape += textClass(dico.index(), "AdnUrlTextBefore", link.before);
    links.adnUrl2.append(shape);
  }
  return anonymous;
}

void TQXMSG::parseUrl(const TLINKVECT& list, DomainTable& domains, bool withShapes, bool anonymised) {
  const bool isNoted =
      anonymised || dico->asksAbout({regexField("UrlEx"), regexField("AdnUrl"), regexField("AdnUrl2")});
  for (const TLINKITEM& link : list) {
    if (!(link.url.protocol & kWeb)) continue;
    const TBLOCK anonymous = isNoted ? noteUrl(link, withShapes) : TBLOCK{};
    if (!link.url.domain.empty()) domains.add(link.url.domain, anonymised ? anonymous : link.url.url);
  }
}

void TQXMSG::parseImg(const TIMGVECT& images, DomainTable& domains) {
  for (const TIMGITEM& item : images) {
    const TBLOCKURL &image = item.image, &link = item.link;
    if (image.protocol == upCid) attachments.cid.insert(image.file, 0);
    if (!(image.protocol & kWeb)) continue;
    if (!image.domain.empty()) {
      links.imgDomain.addUnique(CleanDomain(image.domain).block());
      domains.add(image.domain, image.url);
    }
    if (dico->asksAbout({regexField("ImgEx")}))
      AddUrlForms(image.url, &dico.index(), links.imgEx, links.imgScratch);

    constexpr uint32_t http = upHttp | upHttps;
    if (!(image.protocol & http) || !(link.protocol & http)) continue;
    const bool sameSite = TBLOCK::EqualFolded(WithoutTld(image.domain), WithoutTld(link.domain));
    STR& entry = links.imgLink.append(sameSite ? "=" : "!");
    entry.add(image.file);
    entry += ':';
    entry.add(link.file);
    if (!link.query.empty()) entry += '?';
  }
}
