// Web addresses written in the visible text.
#include <algorithm>
#include <optional>
#include <set>
#include <tuple>

#include "content/htmlcontext.h"
#include "content/tagparams.h"
#include "core/compare.h"

namespace {

// The links of a body, so arranged that an address is compared only with those that begin like it.
class LinksByUrl {
 public:
  LinksByUrl(TLINKVECT& links, TBLOCK body) : links_(links) {
    add(0);
    for (Url url = urls_.begin(); url != urls_.end(); ++url) {
      const uint8_t* const place = links_.get(std::get<index>(*url))->url.url.ptr;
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
    const auto first = std::lower_bound(nextPiece_, pieces_.end(), url.ptr + 1, isBefore);
    const auto last = std::lower_bound(first, pieces_.end(), url.end(), isBefore);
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
      if (links_.get(i)->url.url.end() > searched) break;
    }
  }

  // The first link that begins with a URL, or with `any` some such link.
  uint32_t firstLink(const ComparableUrl& url, bool any) const {
    uint32_t link = none;
    const std::string prefix = folded(url.text);
    if (prefix.empty()) return link;
    for (uint32_t protocol = upNone; protocol <= upTel; protocol <<= 1) {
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

void THTMLCONTEXT::addItemLinks(WBLOCK shown) {
  const int64_t dot = TBLOCK(shown).find('.');
  if (dot < 0 || dot + 1 == shown.len) return;
  for (WBLOCK url; !(url = TBLOCKURL::FindUrl(shown, links.dico)).empty();) {
    url = DecodeUrl(url, urlDecodeCount, false);
    if (!(flags & hcfAnchor))
      addUrl(url, toBlock("HttpTxtWithoutHref"), false);
    else if (!comparableHref.beginsWith(ComparableUrl(url)))
      links.add(url, toBlock("HttpTxtDiffFromHref"), nullptr);
  }
}

void THTMLCONTEXT::addHiddenLinks() {
  std::optional<LinksByUrl> known;
  WBLOCK rest = writableText();
  textRun = rest.first(0);
  for (WBLOCK url; !(url = TBLOCKURL::FindUrl(rest, links.dico)).empty(); textRun = rest.first(0)) {
    url = DecodeUrl(url, urlDecodeCount, false);
    textRun = TBLOCK::between(textRun.ptr, url.ptr);
    if (!known) known.emplace(links, text);
    if (known->covers(url, rest.ptr)) continue;
    const uint32_t count = links.count();
    addUrl(url, toBlock("HttpTxtHide"), true);
    known->add(count);
  }
  links.delMarked();
}
