#include "content/wordkind.h"

#include <algorithm>

#include "content/url.h"

namespace {

TBLOCK startingRun(TBLOCK text, uint32_t classes) {
  uint32_t n = 0;
  while (n < text.len && BitChars[text[n]] & classes) ++n;
  return text.first(n);
}

TBLOCK withoutEndDots(TBLOCK text) {
  while (!text.empty() && text.back() == '.') --text.len;
  return text;
}

}  // namespace

// The text must hold one "@", two characters before it, and a host with a dot and a known ending behind it.
bool CheckWordMail(TBLOCK& text, TBLOCK& word, const HSTUFF* dico) {
  const TBLOCK run = startingRun(text, bitEmail);
  const int64_t at = run.find('@');
  if (at < 2 || run.find('@', static_cast<uint32_t>(at) + 1) >= 0) return false;
  const TBLOCK host = withoutEndDots(startingRun(run.from(static_cast<uint32_t>(at) + 1), bitHost));
  if (host.empty() || host.front() == '-' || host.front() == '.') return false;
  const size_t dot = host.view().rfind('.');
  if (dot == std::string_view::npos || dot < 2) return false;
  if (dico && !dico->hashedFind("Tld", host.from(static_cast<uint32_t>(dot) + 1))) return false;
  word = TBLOCK::between(text.begin(), host.end());
  text.advance(word.len);
  return true;
}

// Without a scheme only "www." or a common ending tell a host from other words with dots.
bool CheckWordUrl(TBLOCK& text, TBLOCK& word) {
  const TBLOCK run = startingRun(text, bitUrl);
  const TBLOCK candidate = withoutEndDots(run);
  if (candidate.find('.') < 0) return false;
  TBLOCKURL url;
  url.parseUrl(candidate, nullptr);
  if (url.protocol == upNone &&
      (candidate.find(':') >= 0 || !(TBLOCK::IsBlockPrefixedByStr(candidate, "www.") || url.isCommonTld())))
    return false;
  word = candidate;
  text.advance(run.len);
  return true;
}
