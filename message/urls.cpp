// What rules learn from links and images: the forms of their URLs, their shapes and domains.
#include <chrono>

#include "content/urlmask.h"
#include "core/compare.h"
#include "core/domainname.h"
#include "core/runs.h"
#include "core/scanlimits.h"
#include "message/domaintable.h"
#include "message/stages.h"
#include "shapes/blockshape.h"
#include "shapes/patternletter.h"
#include "shapes/urlforms.h"

namespace {

// '0' for an empty text.
char textClass(const HSTUFF& dico, const SectionName& section, TBLOCK text) {
  return text.empty() ? '0' : PatternLetter(dico, section, text, '?');
}

// Writes the ending of a URL, when it is this one, over that of its shape.
void keepEnding(TBLOCK url, std::string_view ending, STR& shape) {
  // The size test keeps the subtraction from wrapping when the shape is shorter than the ending.
  // The length of the shape doesn't change.
  if (shape.size() >= ending.size() && syntax::endsWith(url, ending))
    shape.replace(shape.size() - ending.size(), ending.size(), ending);
}

// The shape of a web link: of its host, the top-level domain as it is, the shape of its path.
void getAdnFromUrl(const HSTUFF& dico, const TBLOCKURL& url, STR& shape) {
  // Cleared before the protocol is looked at, so a URL that can't be a web link leaves an empty
  // shape and not that of the link before.
  shape.clear();
  TBLOCK path = url.url;
  if (!(TBLOCKURL::ParseBlockUrlProtocol(path) & upMaybeWeb)) return;
  const TBLOCK host = cutBefore(path, [](uint8_t c) { return c == '/'; });
  const TBLOCK tld = extractUrlTld(dico, host);
  STR pathShape;
  AdnFromBlock(host.first(host.len - tld.len), shape, "www", sfEachCharacter | sfIpAddresses, 0, nullptr,
               nullptr);
  AdnFromBlock(path, pathShape, "", sfEachCharacter, 0, nullptr, nullptr);
  shape.add(tld);
  shape += pathShape;
}

// A URL with what may name a person replaced, when there is something of this kind.
TBLOCK anonymousUrl(TBLOCK url, const STR& shape, STRVECT& store) {
  STR work;
  // The replaced text goes into the store, since the returned block must outlive `work`. If
  // nothing was replaced, the very block of the caller comes back, which addForms() relies on.
  return AnonymizeUrl(url, shape.block(), work) ? store.append(work).block() : url;
}

void addForms(const HSTUFF& dico, const TLINKITEM& link, const STR& shape, UrlFacts& out) {
  const TBLOCK url = link.url.url, anonymous = anonymousUrl(url, shape, out.store);
  // Comparing pointers is enough to tell whether something was replaced.
  if (anonymous.ptr != url.ptr) out.urlEx.addName(anonymous);
  AddUrlForms(url, &dico, out.urlEx, out.store);
  // What follows concerns the replaced URL alone: its form without the fragment, and that form
  // with personal data hidden, if hiding changed something.
  if (anonymous.ptr == url.ptr) return;
  const TBLOCK form = UrlWithoutFragment(anonymous);
  out.urlEx.addName(form);
  if (STR work; HideUrlPII(form, work)) out.urlEx.addUnique(out.store.append(work).block(), false, true);
}

}  // namespace

// The top-level domain of a URL, host, address or message id, as the dictionary lists it: of two labels where
// it has such.
TBLOCK extractUrlTld(const HSTUFF& dico, TBLOCK text) {
  // Also moves the text past the protocol. For mail addresses and content ids the next step drops
  // what stands before the "@", so that a dot there isn't taken for one of the domain.
  const uint32_t protocol = TBLOCKURL::ParseBlockUrlProtocol(text);
  if (protocol == upFile) return {};
  if (protocol & (upMailto | upCid)) TBLOCK::BlockBeforeChar(text, '@');
  const TBLOCK name = cutBefore(text, [](uint8_t c) { return c == '?' || c == '/'; });
  if (name.empty() || IsIpLiteral(name)) return {};

  const TQKSECTION* const tlds = dico.sectionByName("TLD");
  size_t dot = name.view().rfind('.');
  // A name without a dot can itself be a listed domain.
  if (dot == std::string_view::npos) return dico.hashedFind(tlds, name) ? name : TBLOCK{};
  const TBLOCK last = name.from(static_cast<uint32_t>(dot) + 1);
  // With the dot at 0, dot - 1 would wrap around and the search would find the same dot again.
  dot = dot ? name.view().rfind('.', dot - 1) : std::string_view::npos;
  const TBLOCK lastTwo = dot == std::string_view::npos ? name : name.from(static_cast<uint32_t>(dot) + 1);
  if (dico.hashedFind(tlds, lastTwo)) return lastTwo;
  return dico.hashedFind(tlds, last) ? last : TBLOCK{};
}

void readUrls(const TQXMSG& message, UrlFacts& out) {
  const HSTUFF& dico = message.dico.index();
  STR shape;
  // `shape` is shared with the function passed as `use`, which may change it. So addForms() must
  // run before it, and the next link starts from a cleared shape.
  const auto readAll = [&](const TLINKVECT& links, auto use) {
    for (const TLINKITEM& link : links) {
      if (!(link.url.protocol & upMaybeWeb)) continue;
      getAdnFromUrl(dico, link.url, shape);
      addForms(dico, link, shape, out);
      use(link);
    }
  };
  const auto noteShapes = [&](const TLINKITEM& link) {
    // The plain shape is noted before the endings are written over it.
    out.adnUrl.append(shape);
    keepEnding(link.url.url, ".htm", shape);
    keepEnding(link.url.url, ".html", shape);
    // The two letters after the colon stand for the link's text and for the text before it. A link
    // with neither ends in ":00".
    shape += ':';
    shape += textClass(dico, "AdnUrlText", link.texts[0]);
    shape += textClass(dico, "AdnUrlTextBefore", link.before);
    out.adnUrl2.append(shape);
  };
  if (message.links.linksInUse) readAll(*message.links.linksInUse, noteShapes);
  // Links from attachments add their URL forms but no shapes.
  readAll(message.attachments.links, [](const TLINKITEM&) {});
  for (const TIMGITEM& item : message.htmlContext.images)
    if (item.image.protocol & upMaybeWeb) AddUrlForms(item.image.url, &dico, out.imgEx, out.store);
}

// Groups web URLs by domain and draws samples from the groups, so a URL without a domain is left
// out.
void sampleUrls(const TQXMSG& message, SampleFacts& out) {
  DomainTable urls, images;
  STR shape;
  const auto add = [&](const TLINKVECT& links) {
    for (const TLINKITEM& link : links) {
      if (!(link.url.protocol & upMaybeWeb) || link.url.domain.empty()) continue;
      TBLOCK url = link.url.url;
      if (message.links.anonymised) {
        // The shape is needed just to find what to replace, so it isn't worked out for other
        // messages.
        getAdnFromUrl(message.dico.index(), link.url, shape);
        url = anonymousUrl(url, shape, out.store);
      }
      urls.add(link.url.domain, url);
    }
  };
  if (message.links.linksInUse) add(*message.links.linksInUse);
  add(message.attachments.links);
  for (const TIMGITEM& item : message.htmlContext.images)
    if (item.image.protocol & upMaybeWeb && !item.image.domain.empty())
      images.add(item.image.domain, item.image.url);

  // Seeded from the clock, so two scans of one message may draw different samples.
  std::minstd_rand random(static_cast<uint32_t>(std::chrono::steady_clock::now().time_since_epoch().count()));
  urls.sample(random, out.qxgniUrl);
  images.sample(random, out.qxgniImg);
}

void readImages(const TQXMSG& message, LinkFacts& links, HASHTAB& cid) {
  // This is the parser's own count, not the size of the list walked below.
  links.htmlCounter = static_cast<int32_t>(message.htmlContext.imageCount);
  for (const TIMGITEM& item : message.htmlContext.images) {
    const TBLOCKURL &image = item.image, &link = item.link;
    // Must come before the web test, which skips such images.
    if (image.protocol == upCid) cid.insert(image.file, 0);
    if (!(image.protocol & upMaybeWeb)) continue;
    if (!image.domain.empty()) links.imgDomain.addUnique(CleanDomain(image.domain).block());

    // Stricter than the test above: an image that isn't inside a web link still gives its domain,
    // but no entry here.
    if (!(image.protocol & upWeb) || !(link.protocol & upWeb)) continue;
    // Top-level domains don't count: "shop.com" and "shop.fr" are the same site. For an image file
    // "i.gif" and a link file "p" with a query on another site, the entry is "!i.gif:p?".
    const bool sameSite = syntax::equal(WithoutTld(image.domain), WithoutTld(link.domain));
    STR& entry = links.imgLink.append(sameSite ? "=" : "!");
    entry.add(image.file);
    entry += ':';
    entry.add(link.file.first(ScanLimits::linkedFile));
    if (!link.query.empty()) entry += '?';
  }
}
