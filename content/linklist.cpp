/*
 * Collects links and images into lists in which repeated URLs raise a count, and extracts mail
 * addresses, phone numbers and the like from them. A link is trimmed, searched for nested URLs,
 * decoded and looked up by hash; if new, it is parsed and stored, and its nested URLs then take
 * the same path by recursion. Records live in deques, so the pointers in the index and the link
 * list stay valid while more are added.
 */
#include "content/linklist.h"

#include <algorithm>

#include "core/compare.h"
#include "core/secrethash.h"

namespace {

constexpr uint32_t kMaxNested = 10;       // of URLs inside URLs
constexpr uint32_t kLongestScheme = 8;    // "https://", behind which nested URLs begin
constexpr uint32_t kMailtoLength = 7;     // "mailto:"
constexpr char kBlocked[] = "blocked::";  // written before links by a mail program

// Hashes the folded text, so that URLs differing only in what folding evens out meet in one range
// of the index.
uint32_t hashOf(TBLOCK url) {
  return secretHash(url, syntax::fold);
}

bool isWeb(const TBLOCKURL& url) {
  return url.protocol & upWeb;
}

// Whether other URLs may be nested in this one.
bool mayHoldUrls(TBLOCK url) {
  const uint32_t protocol = TBLOCKURL::ParseBlockUrlProtocol(url);
  if (protocol != upNone) return protocol & upWeb;
  while (!url.empty() && url.front() == ':') url.advance(1);
  // A colon that is left suggests an unknown scheme: "::host/path" may hold URLs, "a:b" may not.
  return url.find(':') < 0;
}

void parseLink(TBLOCKURL& link, TBLOCK url, const HSTUFF* dico, STRVECT& hosts) {
  link.parseUrl(url, dico);
  // Without a scheme it has that of the page, and mail is read over HTTPS.
  if (link.protocol == upNone && url.len > 1 && isSlash(url[0]) && isSlash(url[1])) link.protocol = upHttps;
  if (!(link.protocol & (upWeb | upFtp))) return;
  STR host = DecimalHost(link.host);
  if (host.empty()) return;
  // The link only refers to its host, so `hosts` must keep the rewritten text as long as the link
  // is used.
  link.host = link.domain = hosts.append(std::move(host)).block();
  link.tld = {};
}

}  // namespace

TLINKITEM* TLINKVECT::add(WBLOCK& url, TBLOCK text, STRVECT* subs, uint32_t depth) {
  url = url.at(TBLOCK(url).trimmed());
  while (syntax::beginsWith(url, kBlocked)) url = url.from(sizeof kBlocked - 1);

  // Found before decoding, which would hide where they end.
  uint32_t firstSub = 0, firstBase64 = 0, endOfSubs = 0;
  if (subs && depth < kMaxNested && mayHoldUrls(url)) {
    firstSub = subs->count();
    // Starting behind the scheme keeps the URL from being found inside itself.
    TBLOCK rest = url.from(kLongestScheme);
    while (TBLOCKURL::GetSubUrl(rest, scratch_, dico) >= 0) subs->append(scratch_);
    firstBase64 = subs->count();
    rest = url.from(kLongestScheme);
    while (TBLOCKURL::GetSubBase64Url(rest, scratch_, dico) >= 0) subs->append(scratch_);
    // Deeper calls append to `subs` too, so the bounds are fixed before recursing. With two plain
    // URLs and one in Base64 in an empty `subs` they are 0, 2 and 3.
    endOfSubs = subs->count();
  }

  int32_t obfuscations = 0;  // counted by those who found the link
  url = DecodeUrl(url, obfuscations, true);

  // Taken after decoding, so that encoded and plain spellings share a record.
  const uint32_t hash = hashOf(url);
  if (TLINKITEM* const equal = findEqual(url, hash, depth > 0)) {
    ++equal->count;
    if (!text.empty()) equal->texts.append(text);
    return equal;
  }

  // Known links are still counted above; a new one leaves the last record unchanged, and its
  // nested URLs aren't added.
  if (isFull()) return &items_.back();

  TLINKITEM* const added = links_.emplace_back(&items_.emplace_back());
  parseLink(added->url, url, dico, hosts_);
  if (!text.empty()) added->texts.append(text);
  added->count = 1;
  added->nested = depth > 0;
  added->urlHash = hash;
  byUrl_.emplace(hash, added);

  for (uint32_t i = firstSub; i < endOfSubs; ++i) {
    WBLOCK nested = writable((*subs)[i]);
    add(nested, toBlock(i < firstBase64 ? "HttpInUrl" : "HttpInUrlBase64"), subs, depth + 1);
  }
  return added;
}

// Nested links count for any equal record, others not for a nested one. There is at most one of each kind,
// the nested one first.
TLINKITEM* TLINKVECT::findEqual(TBLOCK url, uint32_t hash, bool nested) const {
  TLINKITEM* equal = nullptr;
  const auto [first, last] = byUrl_.equal_range(hash);
  // A nested record replaces an earlier match, but a direct one never replaces a nested one.
  for (auto i = first; i != last; ++i)
    if ((nested || !i->second->nested) && (!equal || i->second->nested) &&
        syntax::equal(i->second->url.url, url))
      equal = i->second;
  return equal;
}

// `i` must be in range and not yet marked, as the index entry has to exist. Other positions stay
// valid, and an equal URL added later gets a new record.
void TLINKVECT::markDeleted(uint32_t i) {
  TLINKITEM* const item = links_[i];
  const auto [first, last] = byUrl_.equal_range(item->urlHash);
  byUrl_.erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == item; }));
  item->count = 0;
}

void TLINKVECT::delMarked() {
  std::erase_if(links_, [](const TLINKITEM* item) { return !item->count; });
}

void TLINKVECT::del(uint32_t i) {
  if (i >= links_.size()) return;
  markDeleted(i);
  links_.erase(links_.begin() + i);
}

void TLINKVECT::clear() {
  links_.clear();
  byUrl_.clear();
  items_.clear();
  hosts_.empty();
}

void TLINKVECT::unfoldUrlsAsRepeatedBlocks(TBLOCKVECT& out) const {
  for (const TLINKITEM& link : *this) out.append(link.url.url);
}

void TLINKVECT::getdHttpTldList(TBLOCKVECT& out) const {
  for (const TLINKITEM& link : *this)
    if (!link.url.tld.empty() && (isWeb(link.url) || syntax::beginsWith(link.url.url, "www")))
      out.addName(link.url.tld, true);
}

void TLINKVECT::getMailtoEmails(TBLOCKVECT& out) const {
  for (const TLINKITEM& link : *this) {
    TBLOCK url = link.url.url;
    if (link.url.protocol == upMailto)
      out.addName(TBLOCK::BlockBeforeChar(url, '?').from(kMailtoLength), true);
  }
}

void TLINKVECT::getPhoneFromTelUrl(PHONELIST& phones) const {
  for (const TLINKITEM& link : *this) {
    TBLOCK url = link.url.url;
    // Parameters are cut off but the scheme stays: "tel:+15550100;ext=5" is passed on as
    // "tel:+15550100".
    if (link.url.protocol == upTel) AddPhone(TBLOCK::BlockBeforeChar(url, ';'), phones);
  }
}

// The first non-empty link and alt text given for an image are kept; later ones only fill gaps.
// When full, known images are still counted and new ones dropped.
void TIMGVECT::add(TBLOCK src, TBLOCK link, TBLOCK alt) {
  const uint32_t hash = hashOf(src);
  const auto [first, last] = byUrl_.equal_range(hash);
  const auto equal =
      std::find_if(first, last, [&](const auto& i) { return syntax::equal(i.second->image.url, src); });
  TIMGITEM* item;
  if (equal != last) {
    item = equal->second;
  } else if (isFull()) {
    return;
  } else {
    item = &images_.emplace_back();
    parseLink(item->image, src, dico, hosts_);
    byUrl_.emplace(hash, item);
  }
  ++item->count;
  if (item->link.url.empty()) {
    // Compares address and length, not text, so the bytes behind `link` must not change between
    // calls that pass the same block.
    if (link.ptr != link_.url.ptr || link.len != link_.url.len) {
      link_ = {};
      parseLink(link_, link, dico, hosts_);
    }
    item->link = link_;
  }
  if (item->alt.empty()) item->alt = alt;
}

void TIMGVECT::clear() {
  images_.clear();
  hosts_.empty();
  byUrl_.clear();
  // Otherwise a new body's link at the same address and length would get the old parse.
  link_ = {};
}

void TIMGVECT::getdHttpTldList(TBLOCKVECT& out) const {
  for (const TIMGITEM& item : images_)
    if (!item.image.tld.empty() && isWeb(item.image)) out.addName(item.image.tld, true);
}
