#include "message/readings.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "core/secrethash.h"

namespace {

constexpr uint32_t kShortestWord = 3;
constexpr uint32_t kNews = 3;  // new words that may say something

// Calls f with the words of a text, of a URL only those of its host, until it answers false.
template <class Function>
bool forWords(TBLOCK text, Function f) {
  const auto isLetter = [](uint8_t c) { return (BitChars[c] & bitLetter) != 0; };
  bool isInUrl = false;
  for (const uint8_t *p = text.begin(), *const end = text.end(); p != end;) {
    if (!isLetter(*p)) {
      if (*p <= ' ' || *p == '>') isInUrl = false;
      if (isInUrl && *p == '/')
        p = std::find_if(p, end, [](uint8_t c) { return c <= ' ' || c == '>'; });
      else
        ++p;
      continue;
    }
    const uint8_t* const start = p;
    p = std::find_if_not(p, end, isLetter);
    const TBLOCK word = TBLOCK::between(start, p);
    const std::string_view rest = TBLOCK::between(p, end).view();
    if (rest.starts_with("://")) {
      isInUrl = true;
      p += 3;
    } else if (word.view() == "www") {
      isInUrl = true;
    } else if (word.len >= kShortestWord && !f(word)) {
      return false;
    }
  }
  return true;
}

class WordSet {
 public:
  explicit WordSet(uint64_t words) : slots_(std::bit_ceil(2 * words + 2)) {}
  void add(TBLOCK word) { *find(word) = hash(word); }
  bool has(TBLOCK word) { return *find(word) != 0; }

 private:
  static uint32_t hash(TBLOCK word) { return secretHash(word, TBLOCK::LowerConvTable) | 1; }
  uint32_t* find(TBLOCK word) {
    const uint32_t wanted = hash(word);
    size_t i = wanted / 2 % slots_.size();
    while (slots_[i] && slots_[i] != wanted) i = (i + 1) % slots_.size();
    return &slots_[i];
  }
  std::vector<uint32_t> slots_;
};

}  // namespace

bool saysMore(const TQXMSG& message, const ShownTexts& reading) {
  if (!std::ranges::all_of(reading.documents, &HtmlDocument::isPlain)) return true;
  std::vector<TBLOCK> known = {message.body.content, message.header.hdrSubject};
  for (const TLINKITEM& link : *message.links.linksInUse) known.push_back(link.url.host);
  uint64_t length = 0;
  for (const TBLOCK text : known) length += text.len;
  WordSet words(length / kShortestWord);
  for (const TBLOCK text : known)
    forWords(text, [&](TBLOCK word) {
      words.add(word);
      return true;
    });
  uint32_t news = 0;
  return !std::ranges::all_of(reading.documents, [&](const HtmlDocument& document) {
    return forWords(document.text, [&](TBLOCK word) { return words.has(word) || ++news < kNews; });
  });
}
