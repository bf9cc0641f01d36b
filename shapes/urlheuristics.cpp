/*
 * Two independent checks of links. One walks the labels in front of the registered domain and
 * looks for unknown trigrams or letters behind digits; the other compares the end of a URL's host
 * with that of an address hidden in it.
 */
#include "shapes/urlheuristics.h"

#include <algorithm>

#include "core/compare.h"
#include "core/runs.h"
#include "shapes/trigrams.h"

namespace {

// The last two labels of a URL's host.
TBLOCK StripHttpPrefix(TBLOCK url) {
  if (syntax::beginsWith(url, "http://")) url.advance(7);
  const TBLOCK host = textBefore(url, '/');
  // Goes back to the second dot from the end: "a.x.example" gives "x.example". A host with fewer
  // dots is kept whole.
  uint32_t start = host.len;
  for (int dots = 0; start; --start)
    if (host[start - 1] == '.' && ++dots == 2) break;
  return host.from(start);
}

// Where the last hidden address begins, behind its "/*"; empty without one.
TBLOCK hiddenAddress(TBLOCK url) {
  // From the end, so the first match is the last address and the search can stop there.
  for (uint32_t i = url.len; i--;) {
    if (url[i] != '/') continue;
    const TBLOCK rest = url.from(i);
    if (syntax::beginsWith(rest, "/*http:") || syntax::beginsWith(rest, "/*-http:")) return rest.from(2);
  }
  return {};
}

}  // namespace

bool CheckRandomUrl(const TBLOCKURL& url, TBLOCK cdn) {
  constexpr const char* judged[] = {"com", "info", "biz", "net"};
  if (url.protocol != upHttp ||
      std::none_of(std::begin(judged), std::end(judged),
                   [&](const char* tld) { return syntax::endsWith(url.tld, tld); }) ||
      syntax::beginsWith(url.host, "trk") || (!cdn.empty() && syntax::endsWith(url.host, cdn.view())))
    return false;

  TBLOCK rest = url.host;
  int letterAfterDigit = 0;
  // Nothing is left for the loop, so such a host is judged by its brackets alone.
  if (syntax::beginsWith(rest, "www.")) rest = {};
  while (!rest.empty() && (url.domain.empty() || !syntax::equal(rest, url.domain))) {
    const TBLOCK label = textBefore(rest, '.');
    rest.advance(label.len + 1);
    // Hexadecimal labels such as "a1b2c3" count neither for trigrams nor for digits.
    if (label.all(bitHexa)) continue;
    if (BadSeqCount(label) > 2) return true;
    uint16_t digits, caseEdges, digitEdges;
    EdgeCount(label, digits, caseEdges, digitEdges);
    // Summed over all labels: "x1y.z2w3v" has 1 + 2 = 3 and is random, "x1y.z2w" has 2 and isn't.
    letterAfterDigit += digitEdges;
  }
  return letterAfterDigit > 2 || (url.host.find('[') >= 0 && url.host.find(']') >= 0);
}

int CheckUrlForward(const TBLOCKVECT& urls) {
  return static_cast<int>(std::count_if(urls.begin(), urls.end(), [](TBLOCK url) {
    const TBLOCK hidden = hiddenAddress(url);
    return !hidden.empty() && !syntax::equal(StripHttpPrefix(url), StripHttpPrefix(hidden));
  }));
}
