// Scripts that the recipient doesn't read, and what a sender's program left unfilled in its template.
#include <algorithm>
#include <bitset>

#include "checks/checks.h"
#include "core/runs.h"

namespace {

// Letters of words in Latin. Short ones may be look-alike letters of others, of which else "?" is left.
int64_t countLatin(TBLOCK text) {
  constexpr uint32_t shortest = 4;
  int64_t letters = 0;
  for (TBLOCK word; !(word = nextWord(text, bitWhite)).empty();) {
    if (word.back() != '?' && !isAny(word.back(), bitLetter)) --word.len;
    if (word.len >= shortest && word.all(bitLetter)) letters += word.len;
  }
  return letters;
}

// Whether all that is in another script stands below a letter in Latin, which may have so many letters less,
// and another fifth, as translations have.
bool isBelowLetter(const TQXMSG& message, uint32_t less) {
  // Some programs show the text of images and the like.
  const std::string shown = std::string(message.body.content.view()) + "\r\n" + message.body.unsure;
  const TBLOCK text = toBlock(shown);
  // Of foreign letters "?" is left.
  const uint8_t* const start = std::adjacent_find(text.begin(), text.end(), [](uint8_t a, uint8_t b) {
    return a == '?' && (b == '?' || isAny(b, bitLetter));
  });
  const auto above = std::count_if(text.begin(), start, [](uint8_t c) { return isAny(c, bitLetter); });
  const TCharset& charset = message.body.textCharset;
  const uint32_t foreign =
      std::max({charset.zones[zCyrillic], charset.zones[zGreek], charset.zones[zAsian], charset.foreign});
  // Firms repeat a notice in Latin below. An Asian text says much more in as many letters.
  const int64_t below = charset.zones[zAsian] ? 0 : countLatin(TBLOCK::between(start, text.end()));
  const int64_t letters = above + std::min<int64_t>(3 * above, below);
  const bool isInWords = 10 * uint64_t{charset.foreignInWords} > foreign;
  return !isInWords && (!foreign || start != text.end()) && above > 1 &&
         letters + letters / 4 + less > foreign;
}

// How many letters a signature may have: more when it tells the sender's house, as those of firms do.
uint32_t signatureLength(const TQXMSG& message) {
  const TBLOCK house = message.mailboxes.fromMailbox.domain;
  const bool isOfFirm = !house.empty() && TBLOCK::FindFolded(message.body.content, house) >= 0;
  return isOfFirm && !message.body.textCharset.zones[zAsian] ? 300 : 60;
}

bool hasZone(const TQXMSG& message, CharZone zone) {
  const bool isInText = message.body.textCharset.checkZone(zone),
             isInSubject = message.header.subjectCharset.checkZone(zone);
  if (zone == zLatin) return isInText || isInSubject;
  // A signature, or a notice that a firm repeats in its own language.
  if (isInText && !isBelowLetter(message, signatureLength(message))) return true;
  if (!isInSubject) return false;
  // Answers keep the Subject, and programs write some in the language that they are set to.
  TBLOCK answered;
  const bool isAnswer = message.readHeaderField("In-Reply-To", answered) && !answered.empty();
  constexpr int64_t wholeLetter = 60;  // letters in words of some length
  const bool isWhole = !isInText && countLatin(message.body.content) >= wholeLetter;
  return !(isAnswer || isWhole) || !isBelowLetter(message, 0);
}

// Scores the name of the charset by a line "pattern" or "label|pattern".
void checkCharset(const TQXMSG& message, Evidence& evidence, const SectionName& section) {
  const TQKLINE* line = message.dico.scanBlock(section, message.body.textCharset.name, true);
  if (!line) line = message.dico.scanBlock(section, message.header.subjectCharset.name, true);
  if (!line) return;
  std::string_view label = message.dico->lineText(*line).view();
  const size_t bar = label.find('|');
  evidence.add(line->score, std::string(label.substr(0, bar)) + (bar == label.npos ? "" : " charset"));
}

// Whether words are written in letters beyond ASCII alone, and in many of them. Accents stand among other
// letters.
bool isForeign(TBLOCK text) {
  constexpr size_t fewestLetters = 20;
  std::bitset<256> seen;
  size_t letters = 0, joined = 0;
  for (const uint8_t& c : text) {
    if (c < 0xC0) continue;
    seen.set(c);
    ++letters;
    joined += (&c != text.begin() && (&c)[-1] >= 0x80) || (&c + 1 != text.end() && (&c)[1] >= 0x80);
  }
  return seen.count() >= fewestLetters && joined >= letters / 4 * 3;
}

// Whether a text is in another alphabet, whose letters its charset doesn't tell.
bool hasForeignAlphabet(const TQXMSG& message) {
  constexpr int32_t share = 30;  // of the alphabet that lies beyond ASCII, per cent
  return message.body.highCharCount >= share &&
         (isForeign(message.textContext.text) || isForeign(message.htmlContext.text) ||
          isForeign(message.body.unsure.block()));
}

}  // namespace

void checkNonLatin(const TQXMSG& message, Evidence& evidence) {
  if (message.scan.hasAnyScript) return;
  const int32_t switches = message.scan.global.switches | message.scan.user.switches;
  if (!(switches & QX_ALLOW_EASTERN)) {
    checkCharset(message, evidence, "EasternCharset");
    if (hasZone(message, zCyrillic)) evidence.add(200, "Cyrillic text");
    if (hasZone(message, zGreek)) evidence.add(200, "Greek text");
  }
  if (!(switches & QX_ALLOW_ASIAN)) {
    checkCharset(message, evidence, "AsianCharset");
    if (hasZone(message, zAsian)) evidence.add(200, "Asian text");
  }
  if (!(switches & (QX_ALLOW_EASTERN | QX_ALLOW_ASIAN))) {
    if (hasZone(message, zOther)) evidence.add(300, "Non-latin Language");
    if (hasForeignAlphabet(message)) evidence.add(150, "Too many extended chars");
  }
  if (switches & QX_FORBID_LATIN && hasZone(message, zLatin)) evidence.add(200, "Latin text (forbidden)");
}

void checkSubst(const TQXMSG& message, Evidence& evidence) {
  if (message.body.textCharset.name.find('%') >= 0 || message.msg.charset.name.find('%') >= 0)
    evidence.add(100, "Subst'd charset");
  if (const TQKLINE* line = message.dico->matchRegex("SubstRegex", message.body.content))
    evidence.add(line->score, "Subst vars");
}
