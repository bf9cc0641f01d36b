// Links and anchors: their addresses, the text in them and the text before them.
#include <functional>

#include "content/htmlcontext.h"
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

}  // namespace

void THTMLCONTEXT::readBase(const THITEM& tag) {
  if (!base.url.empty()) return;
  const WBLOCK url = parseUrl(tag, "href");
  TBLOCK rest = url;
  TBLOCKURL found;
  found.parseUrl(TBLOCK::BlockBeforeChar(rest, '#'), links.dico);
  if (found.protocol == upNone) return;
  base = found;
  baseText = url;
}

WBLOCK THTMLCONTEXT::baseUrl(WBLOCK text) {
  if (base.url.empty()) return text;
  TBLOCK url = text, rest = url;
  const uint32_t protocol = TBLOCKURL::ParseBlockUrlProtocol(rest);
  // "http:x" is a relative one, too.
  const bool isRelative = protocol == base.protocol && protocol & upWeb && rest.ptr[-1] == ':';
  if (protocol != upNone && !isRelative) return text;
  if (isRelative) url = rest;
  if (url.empty()) return baseText.at(base.url);

  const uint8_t* end = base.file.ptr;
  if (url.front() == '#')
    end = base.url.end();
  else if (isSlash(url.front()) && url.len > 1 && isSlash(url[1]))
    end = base.host.ptr;
  else if (isSlash(url.front()) || base.path.empty())
    end = base.port.empty() ? base.host.end() : base.port.end();
  const TBLOCK prefix = end ? TBLOCK::between(base.url.ptr, end) : TBLOCK{};
  if (prefix.len > kMaxResolved - resolvedBytes) return text.at(url);
  cutBefore(url, std::not_fn(isSlash));

  STR resolved;
  TBLOCK::AppendBlockToStr(prefix, resolved);
  if (!resolved.ends_with('/')) resolved += '/';
  TBLOCK::AppendBlockToStr(url, resolved);
  resolvedBytes += prefix.len;
  return writable(resolvedUrls.append(std::move(resolved)));
}

WBLOCK THTMLCONTEXT::parseUrl(const THITEM& tag, const char* attribute) {
  TBLOCK value;
  if (!GetTagParamValue(tag, attribute, value)) return {};
  const WBLOCK url = baseUrl(DecodeUrl(source.at(value), urlDecodeCount, false));
  if (url.empty() || url[0] == '#') return {};
  if (const TBLOCK shown = url; detectHideUrl(tag, kLinkNames, value, {&shown, 1}))
    setFlag(hcfHideHrefUrl, true);
  return url;
}

bool THTMLCONTEXT::detectHideUrl(const THITEM& tag, NameList allowed, TBLOCK value,
                                 std::span<const TBLOCK> urls) {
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

TLINKITEM* THTMLCONTEXT::addUrl(WBLOCK url, TBLOCK label, bool restartRun) {
  TBLOCK before = textRun;
  if (url.ptr > before.begin() && url.ptr < before.end()) before = TBLOCK::between(before.ptr, url.ptr);
  url = url.at(TBLOCK(url).trimmed());
  unsubs.add(url, before);
  if (restartRun) textRun = {0, text.end()};
  return links.add(url, label, &nestedUrls);
}

void THTMLCONTEXT::openAnchor(WBLOCK url) {
  closeAnchor();
  href = url;
  comparableHref = ComparableUrl(url);
  anchorImageUrl = {};
  anchorText = {0, text.end()};
  anchorRun = textRun;
  setFlag(hcfAnchor | hcfEmptyLink, true);
  ++linkCount;
}

void THTMLCONTEXT::closeAnchor() {
  if (!(flags & hcfAnchor)) return;
  anchorText = TBLOCK::between(anchorText.ptr, text.end()).trimmed();
  addTextLink();
  if (flags & hcfEmptyLink) ++emptyLinkCount;
  TLINKITEM* const link = addUrl(href, anchorText, true);
  if (link->before.empty()) link->before = anchorRun;
  setFlag(hcfAnchor, false);
  href = {};
  anchorText = anchorImageUrl = anchorRun = {};
}

// Collects the words of an anchor's text. Letters that stand alone are gathered, as in "F R E E".
void THTMLCONTEXT::addTextLink() {
  if (anchorText.empty() || syntax::beginsWith(anchorText, kHttp) || syntax::contains(anchorText, "www.") ||
      IsMailAddress(anchorText))
    return;
  linkExclamationCount += static_cast<uint32_t>(std::ranges::count(anchorText, '!'));

  std::string letters;
  const auto setOrphan = [&] {
    if (letters.empty() || orphanText.size() + letters.size() > kMaxOrphanText) return;
    orphanText.reserve(kMaxOrphanText);  // the views must last
    orphanText += letters;
    orphanTexts.append(toBlock(orphanText).from(static_cast<uint32_t>(orphanText.size() - letters.size())));
    letters.clear();
  };
  TBLOCK rest = anchorText;
  for (TBLOCK word; !(word = nextWord(rest, bitWordSep)).empty();) {
    if (word.len > 1) {
      setOrphan();
      orphanTexts.append(word);
    } else if (BitChars[word.front()] & bitAlpha) {
      letters += static_cast<char>(word.front());
    }
  }
  setOrphan();
}
