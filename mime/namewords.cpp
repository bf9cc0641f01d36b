#include "mime/namewords.h"

#include <algorithm>

#include "core/compare.h"
#include "core/domainname.h"
#include "core/runs.h"
#include "core/scanlimits.h"
#include "core/tblockvect.h"

namespace {

// How many bytes begin the word and end the text, in linear time (Knuth, Morris, Pratt). `borders` is a
// buffer.
uint32_t overlap(TBLOCK word, TBLOCK text, std::vector<uint32_t>& borders) {
  constexpr auto& fold = TBLOCK::LowerConvTable;
  word = word.first(text.len);
  text = text.from(text.len - word.len);
  borders.assign(word.len, 0);  // of each start of the word, the longest that ends it too
  const auto extend = [&](uint32_t length, uint8_t c) {
    while (length && fold[word[length]] != fold[c]) length = borders[length - 1];
    return length + (fold[word[length]] == fold[c]);
  };
  for (uint32_t i = 1; i < word.len; ++i) borders[i] = extend(borders[i - 1], word[i]);
  uint32_t length = 0;
  for (const uint8_t c : text) length = extend(length, c);
  return length;
}

}  // namespace

TBLOCK UserWithoutNumber(TBLOCK address) {
  TBLOCK user = UserOf(address);
  while (!user.empty() && isAny(user.back(), bitDot | bitDigit | bitDash)) --user.len;
  return user;
}

std::vector<NameWord> FindNameWords(TBLOCK name, TBLOCK user) {
  TBLOCKVECT texts;
  TBLOCK::GetBlockWordList(name, texts, bitDash | bitWordSep, ScanLimits::nameWords);
  std::vector<NameWord> words;
  words.reserve(texts.count());
  std::vector<uint32_t> borders;
  for (const TBLOCK text : texts)
    words.push_back({text, commonStart(text, user), overlap(text, user, borders)});
  return words;
}
