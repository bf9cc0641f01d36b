/*
 * Fills the list of links of a page from attributes, anchors and addresses written in the text. An
 * address in a tag goes through parseUrl, which decodes it in place and has baseUrl make it
 * absolute. openAnchor keeps the address and the place where its text begins; closeAnchor adds the
 * link, with what was written since as its label. addItemLinks looks at pieces of text as they
 * come, and addHiddenLinks reads the finished text once more, with LinksByUrl to tell which
 * addresses are new.
 */
#include "content/htmllinks.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <tuple>

#include "content/tagparams.h"
#include "core/compare.h"
#include "core/runs.h"
#include "core/words.h"

namespace {

constexpr char kHttp[] = "http://";
constexpr uint32_t kMaxResolved = 8u << 20;  // bytes of URLs made absolute in one body
constexpr size_t kMaxOrphanText = 100;

// Attributes that may well hold another address than the link.
constexpr std::string_view kLinkNames[] = {"href",    "data-href", "data-mce-href", "datafld",
                                           "onclick", "onmouse*",  "urn",           "title",
                                           "action",  "style",     "xmlns"};

bool holdsTwice(TBLOCK text, std::string_view part) {
  const int64_t first = syntax::find(text, part);
  return first >= 0 && syntax::contains(text.from(static_cast<uint32_t>(first + part.size())), part);
}

// The links of a body, so arranged that an address is compared only with those that begin like it.
class LinksByUrl {
 public:
  LinksByUrl(TLINKVECT& links, TBLOCK body) : links_(links) {
    add(0);
    for (Url url = urls_.begin(); url != urls_.end(); ++url) {
      const uint8_t* const place = links_.get(std::get<index>(*url))->url.url.ptr;
      // Links whose address lies elsewhere, as in an attribute, are no pieces. std::less is used
      // because it orders pointers into different buffers, which the plain operators need not do.
      if (std::less_equal()(body.begin(), place) && std::less()(place, body.end()))
        pieces_.push_back({place, url});
    }
    std::ranges::sort(pieces_, std::less(), &Piece::place);
    nextPiece_ = changed_ = pieces_.begin();
  }

  void add(uint32_t first) {
    for (uint32_t i = first; i < links_.count(); ++i) insert(i);
  }

  // Whether a link goes to an address of the text. Links that were taken from pieces of the address, where
  // tags cut it, are marked as deleted, those behind such a link excepted. Ask in the order of the text;
  // searched: the end of what was read to find the address.
  bool covers(TBLOCK url, const uint8_t* searched) {
    readAgain(searched);
    const auto isBefore = [](const Piece& piece, const uint8_t* place) { return piece.place < place; };
    // Starts one byte on, because a link that begins where the address begins is no fragment of
    // it.
    const auto first = std::lower_bound(nextPiece_, pieces_.end(), url.ptr + 1, isBefore);
    const auto last = std::lower_bound(first, pieces_.end(), url.end(), isBefore);
    // Without pieces it is enough to know that some link begins like the address. With pieces the
    // lowest index is needed: if link 0 goes to ABCD.com/xy and link 1 is the piece CD.com/x, the
    // address ABCD.com/x is covered by 0 and the piece stays. When no link covers the address,
    // `none` is above the index of the pieces, and they go.
    const uint32_t link = firstLink(ComparableUrl(url), first == last);
    for (auto piece = first; piece != last; ++piece) {
      const uint32_t i = std::get<index>(*piece->url);
      if (i >= link) continue;
      links_.markDeleted(i);
      urls_.erase(piece->url);
      piece->url = urls_.end();
    }
    nextPiece_ = last;
    return link != none;
  }

 private:
  // The order of the tuple makes addresses with the same protocol and beginning neighbours; the
  // index keeps equal addresses apart.
  enum { scheme, start, index };
  using Urls = std::set<std::tuple<uint32_t, std::string, uint32_t>>;
  using Url = Urls::iterator;
  struct Piece {
    const uint8_t* place;
    Url url;
  };
  static constexpr uint32_t none = UINT32_MAX;

  static std::string folded(TBLOCK url) {
    std::string result(url.view());
    for (char& c : result) c = static_cast<char>(syntax::fold[static_cast<uint8_t>(c)]);
    return result;
  }

  Url insert(uint32_t i) {
    const ComparableUrl url(links_.get(i)->url.url);
    return urls_.emplace(url.protocol, folded(url.text), i).first;
  }

  // The search for addresses repairs hosts in the text, and so in the links that were taken from there.
  void readAgain(const uint8_t* searched) {
    for (; changed_ != pieces_.end() && changed_->place < searched; ++changed_) {
      if (changed_->url == urls_.end()) continue;
      const uint32_t i = std::get<index>(*changed_->url);
      urls_.erase(changed_->url);
      changed_->url = insert(i);
      // This link reaches beyond what was searched and may still change, so `changed_` stays on it
      // and it is read again next time.
      if (links_.get(i)->url.url.end() > searched) break;
    }
  }

  // The first link that begins with a URL, or with `any` some such link.
  uint32_t firstLink(const ComparableUrl& url, bool any) const {
    uint32_t link = none;
    const std::string prefix = folded(url.text);
    // An empty prefix would fit whatever link comes first.
    if (prefix.empty()) return link;
    for (uint32_t protocol = upNone; protocol <= upTel; protocol <<= 1) {
      // A missing protocol on either side fits any, so an address written without one is found
      // among web links, too.
      if (url.protocol != upNone && protocol != upNone && protocol != url.protocol) continue;
      for (auto i = urls_.lower_bound({protocol, prefix, 0}); i != urls_.end(); ++i) {
        if (std::get<scheme>(*i) != protocol || !std::get<start>(*i).starts_with(prefix)) break;
        link = std::min(link, std::get<index>(*i));
        if (any) return link;
      }
    }
    return link;
  }

  TLINKVECT& links_;
  Urls urls_;
  std::vector<Piece> pieces_;  // links that begin in the text, in its order
  std::vector<Piece>::iterator nextPiece_, changed_;
};

}  // namespace

void PageLinks::beginDocument() {
  closeAnchor();
  base_ = {};
  baseText_ = {};
}

void PageLinks::readBase(const THITEM& tag) {
  if (!base_.url.empty()) return;
  const WBLOCK url = parseUrl(tag, "href");
  TBLOCK rest = url;
  TBLOCKURL found;
  found.parseUrl(TBLOCK::BlockBeforeChar(rest, '#'), page_.links.dico);
  if (found.protocol == upNone) return;
  base_ = found;
  baseText_ = url;
}

WBLOCK PageLinks::baseUrl(WBLOCK text) {
  if (base_.url.empty()) return text;
  TBLOCK url = text, rest = url;
  // Moves `rest` behind the protocol. With an http base, "http:i.png" leaves a colon just before
  // `rest` and is resolved, while a URL with "//" there leaves a slash and is returned as it is.
  const uint32_t protocol = TBLOCKURL::ParseBlockUrlProtocol(rest);
  // "http:x" is a relative one, too.
  const bool isRelative = protocol == base_.protocol && protocol & upWeb && rest.ptr[-1] == ':';
  if (protocol != upNone && !isRelative) return text;
  if (isRelative) url = rest;
  if (url.empty()) return baseText_.at(base_.url);

  // `end` is where the base is cut. If the base has host h, port 8080 and a path /d/p, a plain "i"
  // keeps all up to the file "p", "//i" keeps the protocol, and "/i" keeps host and port. The
  // leading slashes of the URL are cut later, and one is put back where the prefix ends in none.
  const uint8_t* end = base_.file.ptr;
  if (url.front() == '#')
    end = base_.url.end();
  else if (isSlash(url.front()) && url.len > 1 && isSlash(url[1]))
    end = base_.host.ptr;
  else if (isSlash(url.front()) || base_.path.empty())
    end = base_.port.empty() ? base_.host.end() : base_.port.end();
  // A base such as "tel:1" has no host, so `end` can be null; the prefix is then empty and "i"
  // becomes "/i".
  const TBLOCK prefix = end ? TBLOCK::between(base_.url.ptr, end) : TBLOCK{};
  // `resolvedBytes_` stays within the limit, so the difference cannot wrap. Beyond it URLs stay
  // relative, lest a long base repeated for many links fill the memory.
  if (prefix.len > kMaxResolved - resolvedBytes_) return text.at(url);
  cutBefore(url, std::not_fn(isSlash));

  STR resolved;
  resolved.reserve(size_t{prefix.len} + 1 + url.len);
  TBLOCK::AppendBlockToStr(prefix, resolved);
  if (!resolved.ends_with('/')) resolved += '/';
  TBLOCK::AppendBlockToStr(url, resolved);
  resolvedBytes_ += prefix.len;
  return writable(page_.resolvedUrls.append(std::move(resolved)));
}

WBLOCK PageLinks::parseUrl(const THITEM& tag, const char* attribute) {
  TBLOCK value;
  if (!GetTagParamValue(tag, attribute, value)) return {};
  const WBLOCK url = baseUrl(DecodeUrl(source_.at(value), page_.urlDecodeCount, false));
  // Tested after the base was applied: "#t" is dropped here only while no base is known.
  if (url.empty() || url[0] == '#') return {};
  if (const TBLOCK shown = url; detectHideUrl(tag, kLinkNames, value, {&shown, 1}))
    page_.setFlag(hcfHideHrefUrl, true);
  return url;
}

bool detectHideUrl(const THITEM& tag, NameList allowed, TBLOCK value, std::span<const TBLOCK> urls) {
  if (!holdsTwice(tag.text, kHttp)) return false;
  for (const TagParam& other : tag.params) {
    if (other.value.ptr >= value.ptr) break;
    const auto differs = [&](TBLOCK url) { return !syntax::equal(other.value.trimmed(), url); };
    if (syntax::contains(other.value, kHttp) && std::ranges::any_of(urls, differs) &&
        !isListed(other.name, allowed))
      return true;
  }
  return false;
}

TLINKITEM* PageLinks::addUrl(WBLOCK url, TBLOCK label, TBLOCK before) {
  // An address found in the text ends the words before it, so that it is not among them itself.
  if (url.ptr > before.begin() && url.ptr < before.end()) before = TBLOCK::between(before.ptr, url.ptr);
  url = url.at(TBLOCK(url).trimmed());
  page_.unsubs.add(url, before);
  return page_.links.add(url, label, &page_.nestedUrls);
}

bool PageLinks::addLink(const THITEM& tag, const char* attribute) {
  const WBLOCK url = parseUrl(tag, attribute);
  if (url.empty()) return false;
  addUrl(url, {}, text_.run());
  text_.beginRun();
  return true;
}

void PageLinks::openAnchor(const THITEM& tag) {
  WBLOCK url = parseUrl(tag, "href");
  if (url.empty() && tag.flags & hifForeign) url = parseUrl(tag, "xlink:href");
  // Returns before the open anchor is closed, so "<a href=x><a>y</a>" still gives x the text "y".
  if (url.empty()) return;
  closeAnchor();
  href_ = url;
  comparableHref_ = ComparableUrl(url);
  anchorText_ = {0, page_.text.end()};
  anchorRun_ = text_.run();
  page_.setFlag(hcfAnchor | hcfEmptyLink, true);
  ++page_.linkCount;
}

void PageLinks::closeAnchor() {
  if (!(page_.flags & hcfAnchor)) return;
  anchorText_ = TBLOCK::between(anchorText_.ptr, page_.text.end()).trimmed();
  addTextLink();
  if (page_.flags & hcfEmptyLink) ++page_.emptyLinkCount;
  TLINKITEM* const link = addUrl(href_, anchorText_, text_.run());
  text_.beginRun();
  // The link may be one that was known before; then the text before its first place is kept.
  if (link->before.empty()) link->before = anchorRun_;
  page_.setFlag(hcfAnchor, false);
  href_ = {};
  anchorText_ = anchorRun_ = {};
}

void PageLinks::addAnchorImage(TBLOCK image) {
  if (!(page_.flags & hcfAnchor) || image.empty()) return;
  page_.anchorImage = image;
  if (text_.run().empty()) anchorText_ = {0, page_.text.end()};
}

// Collects the words of an anchor's text. Letters that stand alone are gathered, as in "F R E E".
void PageLinks::addTextLink() {
  if (anchorText_.empty() || syntax::beginsWith(anchorText_, kHttp) ||
      syntax::contains(anchorText_, "www.") || IsMailAddress(anchorText_))
    return;
  page_.linkExclamationCount += static_cast<uint32_t>(std::ranges::count(anchorText_, '!'));

  std::string letters;
  const auto setOrphan = [&] {
    // Letters that would exceed the store are left out: after 60, another 60 would make 120. So
    // the string is not reallocated, which would break the views taken earlier.
    if (letters.empty() || page_.orphanText.size() + letters.size() > kMaxOrphanText) return;
    page_.orphanText.reserve(kMaxOrphanText);  // the views must last
    page_.orphanText += letters;
    page_.orphanTexts.append(
        toBlock(page_.orphanText).from(static_cast<uint32_t>(page_.orphanText.size() - letters.size())));
    letters.clear();
  };
  TBLOCK rest = anchorText_;
  for (TBLOCK word; !(word = nextWord(rest, bitWordSep)).empty();) {
    // A longer word ends a row of letters, while a lone digit or sign is passed over: "a 1 b"
    // gives "ab".
    if (word.len > 1) {
      setOrphan();
      page_.orphanTexts.append(word);
    } else if (BitChars[word.front()] & bitAlpha) {
      letters += static_cast<char>(word.front());
    }
  }
  setOrphan();
}

// --- Addresses that are written ---

void PageLinks::addItemLinks(WBLOCK shown) {
  const int64_t dot = TBLOCK(shown).find('.');
  if (dot < 0 || dot + 1 == shown.len) return;
  for (WBLOCK url; !(url = TBLOCKURL::FindUrl(shown, page_.links.dico)).empty();) {
    url = DecodeUrl(url, page_.urlDecodeCount, false);
    if (!(page_.flags & hcfAnchor))
      addUrl(url, toBlock("HttpTxtWithoutHref"), text_.run());
    else if (!comparableHref_.beginsWith(ComparableUrl(url)))
      page_.links.add(url, toBlock("HttpTxtDiffFromHref"), nullptr);
  }
}

void PageLinks::addHiddenLinks() {
  std::optional<LinksByUrl> known;
  WBLOCK rest = page_.writableText();
  const uint8_t* start = rest.ptr;  // behind the last address
  for (WBLOCK url; !(url = TBLOCKURL::FindUrl(rest, page_.links.dico)).empty(); start = rest.ptr) {
    url = DecodeUrl(url, page_.urlDecodeCount, false);
    if (!known) known.emplace(page_.links, page_.text);
    if (known->covers(url, rest.ptr)) continue;
    // One address may add several links, with those nested in it; `known` takes up whatever comes
    // behind this count.
    const uint32_t count = page_.links.count();
    addUrl(url, toBlock("HttpTxtHide"), TBLOCK::between(start, url.ptr));
    known->add(count);
  }
  // Deleted only now, because `known` holds indices into the list.
  page_.links.delMarked();
}
