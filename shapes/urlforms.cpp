/*
 * Derives from one URL the shorter and plainer texts that rules may match. The masked and
 * lower-case forms come first, and the last of them is what gets parsed, so the later forms are
 * views into it.
 */
#include "shapes/urlforms.h"

#include "content/url.h"
#include "content/urlmask.h"
#include "core/compare.h"
#include "core/runs.h"

namespace {

TBLOCK withoutEnd(TBLOCK url) {
  while (!url.empty() && (isSlash(url.back()) || url.back() == '?')) --url.len;
  return url;
}

}  // namespace

TBLOCK UrlWithoutFragment(TBLOCK url) {
  return withoutEnd(cutBefore(url, [](uint8_t c) { return c == '#'; }));
}

void AddUrlForms(TBLOCK url, const HSTUFF* dico, TBLOCKVECT& forms, STRVECT& store) {
  TBLOCK text = UrlWithoutFragment(url);
  STR masked;
  HideUrlPII(text, masked);
  const auto keepMasked = [&] {
    // From here on `text` views the copy in `store`, since `masked` changes below and ends with
    // this function.
    text = store.append(masked).block();
    forms.addUnique(text, false, true);
  };
  if (!syntax::equal(masked.block(), url)) keepMasked();
  if (masked.block().any(bitUpperA)) {
    masked.toLower();
    keepMasked();
  }

  TBLOCKURL parsed;
  parsed.parseUrl(text, dico);
  const TBLOCK query = parsed.query;
  if (!query.empty()) forms.addUnique(withoutEnd(TBLOCK::between(text.begin(), query.begin())), false, true);
  if (parsed.domain.empty()) return;

  const auto addUpTo = [&](const uint8_t* end) {
    forms.addName(withoutEnd(TBLOCK::between(parsed.domain.begin(), end)));
  };
  forms.addName(TBLOCK::between(parsed.domain.begin(), text.end()));
  if (!query.empty()) {
    // A "?" within the query gives one more form, which ends in front of it.
    if (const int64_t second = query.find('?'); second >= 0) addUpTo(query.begin() + second);
    addUpTo(query.begin());
  }
  TBLOCK path = parsed.path;
  if (path.empty()) return;
  // With the domain x.example, the path /a/b/c gives x.example/a and x.example/a/b.
  for (int directory = 0; directory < 2; ++directory) {
    cutBefore(path, [](uint8_t c) { return !isSlash(c); });
    addUpTo(cutBefore(path, isSlash).end());
  }
}
