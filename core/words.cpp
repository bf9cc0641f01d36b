/*
 * Scans views of text without copying their bytes. FindEmail can be called in a row on the same
 * text, which it moves behind each address, while IsMailAddress judges one text as a whole.
 * BlockToWords fills a list of words, and ParseDashWords goes over such a list and appends the
 * parts behind them.
 */
#include "core/words.h"

#include <algorithm>

namespace {

// The text mustn't be empty, since its first byte is read at once.
uint32_t signLength(TBLOCK text) {
  return text.front() == '@' ? 1 : text.view().starts_with("%40") ? 3 : 0;
}

}  // namespace

bool FindEmail(TBLOCK& text, TBLOCK& before, TBLOCK& email) {
  before = text;
  const uint8_t* const end = text.end();
  const uint8_t* segment = text.begin();  // a local part can't begin before it
  for (const uint8_t* p = segment; p < end;) {
    p = std::find_if(p, end, [](uint8_t c) { return c == '@' || c == '%'; });
    if (p == end) break;
    const uint32_t sign = signLength({static_cast<uint32_t>(end - p), p});
    if (!sign) {
      ++p;
      continue;
    }
    const uint8_t* local = p;
    while (local > segment && BitChars[local[-1]] & bitEmail) --local;
    const uint8_t* const domain = p + sign;
    const uint8_t* const stop = std::find_if(domain, end, [](uint8_t c) { return !(BitChars[c] & bitHost); });
    if (local < p && std::find(domain, stop, '.') != stop) {
      before.len = static_cast<uint32_t>(local - text.ptr);
      email = {static_cast<uint32_t>(stop - local), local};
      text = {static_cast<uint32_t>(end - stop), stop};
      return true;
    }
    segment = domain;
    p = stop;
  }
  text.advance(text.len);
  return false;
}

bool IsMailAddress(TBLOCK text, TBLOCK* local, TBLOCK* domain) {
  const int64_t at = text.findUnquoted('@');
  if (at < 0) return false;
  const TBLOCK before = text.first(static_cast<uint32_t>(at)), host = text.from(before.len + 1);
  if (host.find('.') < 0 || !host.all(bitDomain)) return false;
  bool quoted = false;
  for (uint8_t c : before) {
    if (c == '"') quoted = !quoted;
    const bool allowed = BitChars[c] & bitEmail || (c >= 0x80 && c != 0xA0);
    if (!quoted && !allowed) return false;
  }
  if (local) *local = before;
  if (domain) *domain = host;
  return true;
}

void BlockToWords(TBLOCK text, TBLOCKVECT& words, uint32_t max) {
  TBLOCK::GetBlockWordList(text, words, bitWordSep, max ? max : UINT32_MAX);
}

void ParseDashWords(TBLOCKVECT& words, uint32_t max) {
  // Only the words given at first are split, not the parts appended meanwhile.
  const uint32_t given = words.count();
  const auto append = [&](TBLOCK b) {
    if (!max || words.count() < max) words.append(b);
  };
  for (uint32_t i = 0; i < given && (!max || words.count() < max); ++i) {
    TBLOCK word = words.begin()[i];
    const bool hasArticle = word.len > 2 && word[1] == '\'';  // as in "l'argent"
    // A dash in front doesn't count, so "-xx-yy" stays whole. Neither does a dot in front:
    // ".ab-cd" is split, but "a.b-cd" isn't.
    if ((!hasArticle && word.find('-') < 1) || word.find('.') > 0) continue;
    if (hasArticle) {
      append(TBLOCKVECT::sepBlock);
      word.advance(2);
      append(word);
    }
    if (word.find('-') < 1) continue;
    bool cut = false;
    while (!word.empty()) {
      const TBLOCK part = TBLOCK::BlockBeforeChar(word, '-');
      // Parts of one letter are dropped: "e-mail" adds the separator and "mail", "a-b" nothing at
      // all.
      if (part.len < 2) continue;
      if (!cut) append(TBLOCKVECT::sepBlock);
      cut = true;
      append(part);
    }
  }
}
