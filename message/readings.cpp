#include "message/readings.h"

#include <algorithm>
#include <bit>
#include <span>
#include <utility>
#include <vector>

#include "core/byteset.h"
#include "core/secrethash.h"
#include "message/stages.h"

namespace {

constexpr uint32_t kShortestWord = 3;
constexpr uint32_t kAmong = 25;  // words of which three different new ones may say something

// What words are compared by: letters without case and accents, and 0 for all else.
constexpr CharTable<uint8_t> kLetters = [] {
  CharTable<uint8_t> letters{};
  for (int c = 0; c < 256; ++c)
    if (BitChars[c] & bitLetter) letters[c] = TBLOCK::LowerConvTable[c];
  return letters;
}();

// What mail hosts write into their reports, and shops below their letters.
constexpr std::string_view kHarmlessWords =
    "reporting mta dns postfix queue arrival date original final recipient rcpt rfc message mail "
    "envelope sender from action failed delayed delivered status remote received diagnostic code smtp "
    "last attempt will retry until user unknown feedback type auth failure agent version "
    "authentication results source domain delivery result reported disposition automatic manual "
    "displayed mon tue wed thu fri sat sun jan feb mar apr may jun jul aug sep oct nov dec utc gmt pst "
    "pdt all rights reserved alle rechte vorbehalten rechten voorbehouden tous droits r\xE9serv\xE9s "
    "tutti diritti riservati todos los derechos reservados direitos";

// Reads the words of a text. Of a URL only the host counts.
class WordReader {
 public:
  explicit WordReader(TBLOCK text) : next_(text.begin()), end_(text.end()) {}

  // A hash of the next word, which nobody outside this process can foresee; 0 behind the last.
  uint32_t next() {
    static const uint64_t factor = uint64_t{secretHash(toBlock("1"), TBLOCK::NoConvTable)} << 32 |
                                   secretHash(toBlock("2"), TBLOCK::NoConvTable) | 1;
    const uint8_t* p = next_;
    while (p != end_) {
      if (!kLetters[*p]) {
        if (isInHost_ && (*p == '/' || endsUrl(*p))) {
          p = std::find_if(p, end_, endsUrl);
          isInHost_ = false;
        } else {
          ++p;
        }
        continue;
      }
      const uint8_t* const start = p;
      uint64_t hash = 0;
      for (uint8_t letter; p != end_ && (letter = kLetters[*p]) != 0; ++p) hash = (hash + letter) * factor;
      const auto length = static_cast<uint32_t>(p - start);
      if (p != end_ && *p == ':' && TBLOCK::between(p, end_).view().starts_with("://")) {
        isInHost_ = true;
        p += 3;
      } else if (length == 3 && TBLOCK::between(start, p).view() == "www") {
        isInHost_ = true;
      } else if (length >= kShortestWord) {
        next_ = p;
        return static_cast<uint32_t>(hash >> 32) | 1;
      }
    }
    next_ = end_;
    return 0;
  }
  // Whether the last word names a host.
  bool isInHost() const { return isInHost_; }

 private:
  static bool endsUrl(uint8_t c) { return c <= ' ' || c == '>'; }
  const uint8_t *next_, *const end_;
  bool isInHost_ = false;
};

// Words by their hashes, none of which is 0.
class WordSet {
 public:
  // With room for the words of so many bytes, those between them included.
  explicit WordSet(uint64_t bytes) : slots_(std::bit_ceil(bytes / (kShortestWord + 1) + 4)) {}
  // Whether the word is new.
  bool add(uint32_t word) { return std::exchange(slots_[find(word)], word) == 0; }
  bool has(uint32_t word) const { return slots_[find(word)] != 0; }

 private:
  size_t find(uint32_t word) const {
    const size_t mask = slots_.size() - 1;
    size_t i = word / 2 & mask;
    while (slots_[i] && slots_[i] != word) i = (i + 1) & mask;
    return i;
  }
  std::vector<uint32_t> slots_;
};

// The words of texts, with room for those of so many bytes more.
WordSet wordsOf(std::span<const TBLOCK> texts, uint64_t more) {
  for (const TBLOCK text : texts) more += text.len + 1;
  WordSet words(more);
  for (const TBLOCK text : texts)
    for (WordReader reader(text); const uint32_t word = reader.next();) words.add(word);
  return words;
}

}  // namespace

bool saysMore(const TQXMSG& message, const ShownTexts& reading) {
  if (!std::ranges::all_of(reading.documents, &HtmlDocument::isPlain)) return true;
  // Only what is judged with the main text is known: anybody can write the same words where nobody sees them.
  const TBLOCK texts[] = {message.body.content, message.header.hdrSubject, message.header.hdrFrom};
  static const WordSet harmless = wordsOf({{toBlock(kHarmlessWords)}}, 0);
  std::vector<TBLOCK> hosts;
  for (const TLINKITEM& link : *message.links.linksInUse) hosts.push_back(link.url.host);
  for (const TIMGITEM& image : message.htmlContext.images) hosts.push_back(image.image.host);
  WordSet known = wordsOf(texts, reading.joined.length() + reading.documents.size()),
          knownHosts = wordsOf(hosts, 0);

  uint32_t place = 0;                 // of the word, from 1 on
  uint32_t last = 0, beforeLast = 0;  // places of new ones
  uint32_t count = 0;                 // of these
  for (const HtmlDocument& document : reading.documents) {
    for (WordReader words(document.text); const uint32_t word = words.next();) {
      ++place;
      if ((words.isInHost() && knownHosts.has(word)) || !known.add(word) || harmless.has(word)) continue;
      if (++count >= 3 && place - beforeLast < kAmong) return true;
      beforeLast = std::exchange(last, place);
    }
  }
  return count > 1 && 3 * count >= place;  // few words, but most are new
}

void findHiddenTexts(const TQXMSG& message, TBLOCKVECT& out) {
  const TBLOCKVECT& hidden = message.htmlContext.invisibleTexts;
  if (!hidden.count()) return;
  const TBLOCK shown[] = {message.body.content, message.header.hdrSubject};
  WordSet known = wordsOf(shown, 0);
  for (const TBLOCK text : hidden) {
    uint32_t words = 0, others = 0;
    for (WordReader reader(text); const uint32_t word = reader.next(); ++words) others += !known.has(word);
    // The line that inboxes show beside the Subject ends where there was no more room, within a word.
    if (!words || 4 * others > words) out.append(text);
  }
}
