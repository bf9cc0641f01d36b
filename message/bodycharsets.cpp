// The scripts in which a body and its Subject are written.
#include <algorithm>
#include <functional>
#include <iterator>

#include "core/asciirun.h"
#include "core/runs.h"
#include "message/stages.h"
#include "shapes/randomwords.h"

namespace {

bool isForeignLetter(uint8_t c) {
  return Cp1252Zones[c] >= zCyrillic;
}

const uint8_t* firstForeignLetter(TBLOCK text) {
  const uint8_t *const end = text.end(), *p = skipAscii(text.begin(), end);
  while (p != end && !isForeignLetter(*p)) p = skipAscii(p + 1, end);
  return p;
}

uint32_t countLetters(TBLOCK text) {
  return static_cast<uint32_t>(std::ranges::count_if(text, [](uint8_t c) { return isAny(c, bitLetter); }));
}

uint32_t less(uint32_t letters, uint32_t others) {
  return letters - std::min(letters, others);
}

// Whether a run of ASCII is a link, with its scheme or as long as those without.
bool isLink(TBLOCK run) {
  constexpr uint32_t longestWord = 40;
  return run.len > longestWord || run.view().find("://") != std::string_view::npos;
}

// A text whose links are as short as a word: however many letters they have, nobody reads them.
std::string withShortLinks(TBLOCK text) {
  constexpr uint32_t shortWord = 3;
  const auto mayBeInLink = [](uint8_t c) { return c > ' ' && c < 0x7F; };
  std::string result;
  while (!text.empty()) {
    result += cutBefore(text, mayBeInLink).view();
    const TBLOCK run = cutBefore(text, std::not_fn(mayBeInLink));
    result += (isLink(run) ? run.first(shortWord) : run).view();
  }
  return result;
}

// The Latin letters above a text in another script, and where this begins. `charset` has converted the text.
uint32_t lettersAbove(TBLOCK text, const TCharset& charset, const uint8_t*& foreign) {
  const auto above = [&](const uint8_t* place, uint32_t lookAlikes) {
    return less(countLetters(TBLOCK::between(text.begin(), place)), lookAlikes);
  };
  foreign = firstForeignLetter(text);
  const uint32_t first = above(foreign, charset.aheadOfName);
  // It may be a name with which a letter in Latin begins.
  constexpr uint32_t shortLetter = 40;
  const uint8_t* next = foreign;
  for (uint32_t i = 0; i < kForeignName && next != text.end(); ++i)
    next = firstForeignLetter(TBLOCK::between(next + 1, text.end()));
  const uint32_t all = above(next, charset.aheadOfText);
  if (next == text.end() || all < first + shortLetter) return first;
  foreign = next;
  return all;
}

LatinLetters countLatin(TBLOCK text, const TCharset& charset) {
  constexpr uint32_t shortest = 2;  // single letters are often look-alikes
  const uint32_t latin = less(countLetters(text), charset.zones[zCyrillic] + charset.zones[zGreek]);
  const uint8_t* foreign = nullptr;
  LatinLetters found{.above = std::min(latin, lettersAbove(text, charset, foreign))};
  found.hasForeign = foreign != text.end();
  for (TBLOCK rest = text, word; !(word = nextWord(rest, bitWhite)).empty();) {
    if (!isAny(word.back(), bitLetter) && !isForeignLetter(word.back())) --word.len;
    if (word.len < shortest || !word.all(bitLetter)) continue;
    found.inWords += word.len;
    if (word.begin() > foreign) found.below += word.len;
  }
  found.below = std::min(latin - found.above, found.below);
  return found;
}

// Whether the sender's domain stands below words in another script, and no line above it is as long as those
// of letters.
bool hasSignature(TBLOCK text, TBLOCK domain) {
  constexpr uint32_t longest = 80;  // letters in a line of a signature
  const TBLOCK below = TBLOCK::between(firstForeignLetter(text), text.end());
  const int64_t at = domain.empty() ? -1 : TBLOCK::FindFolded(below, domain);
  if (at < 0) return false;
  for (TBLOCK rest = TBLOCK::between(text.begin(), below.begin() + at); !rest.empty();) {
    const TBLOCK line = TBLOCK::NextHeaderLine(rest);
    const auto foreign = static_cast<uint32_t>(std::ranges::count_if(line, isForeignLetter));
    if (foreign && foreign + countLetters(line) > longest) return false;
  }
  return true;
}

// Most messages have no other script, and don't pay for this.
void noteLatinLetters(const TQXMSG& message, BodyFacts& body) {
  const auto isForeign = [](TBLOCK text) { return firstForeignLetter(text) != text.end(); };
  const auto& ofSubject = message.header.subjectCharset.zones;
  const bool isSubjectForeign = std::any_of(ofSubject + zCyrillic, std::end(ofSubject), std::identity());
  if (!isSubjectForeign && !isForeign(body.content) && !isForeign(body.unsure.block())) return;
  // Some programs show the text of images and the like.
  const std::string shown = std::string(body.content.view()) + "\r\n" + body.unsure;
  const std::string read = withShortLinks(toBlock(shown));
  body.latin = countLatin(toBlock(read), body.textCharset);
  body.latin.inSubject = countLatin(message.header.hdrSubject, message.header.subjectCharset).inWords;
  body.latin.inLinks = countLetters(toBlock(shown)) - countLetters(toBlock(read));
  body.hasFirmSignature = hasSignature(body.content, message.mailboxes.fromMailbox.domain);
}

}  // namespace

// Counts the characters of body and Subject by script, with what the charsets of the body's part found when
// it was decoded.
void countCharZones(TQXMSG& message) {
  BodyFacts& body = message.body;
  const auto take = [&](TCharset charset) {
    if (charset.name.empty() && charset.family == csUnknown) return;
    charset.addZoneCounts(body.textCharset);
    body.textCharset = charset;
  };
  if (body.isHtml) {
    body.textCharset = message.msg.charset;
    if (message.msg.htmlPart != &message.msg) take(message.msg.htmlPart->charset);
    take(message.htmlContext.charset);
  } else if (message.msg.textPart) {
    take(message.msg.textPart->charset);
  }
  body.highCharCount =
      std::max({HighCharCount(message.textContext.text), HighCharCount(message.htmlContext.text),
                HighCharCount(body.unsure.block())});
  noteLatinLetters(message, body);
  body.textCharset.zoneUpdate(writableText(message));
  // The page's counts have this text already. It only loses its markers.
  TCharset counted = body.textCharset;
  counted.zoneUpdate(writable(body.unsure));
}
