// Scripts that the recipient doesn't read, and what a sender's program left unfilled in its template.
#include <algorithm>
#include <bitset>

#include "checks/checks.h"

namespace {

// The Latin letters that weigh against another script below them. Firms repeat a notice in Latin below, but
// so do those that write in the other script. An Asian text says much more in as many letters.
uint64_t latinLetters(const BodyFacts& body) {
  const uint64_t above = body.latin.above, below = body.latin.below;
  return body.textCharset.zones[zAsian] ? above : above + std::min(3 * above, below);
}

// Whether what is in other scripts stands below Latin letters and is hardly longer, as translations are, but
// for so many letters more.
bool isBelowLatin(const BodyFacts& body, uint32_t more) {
  const TCharset& charset = body.textCharset;
  const uint32_t foreign =
      std::max({charset.zones[zCyrillic], charset.zones[zGreek], charset.zones[zAsian], charset.foreign});
  const bool isInWords = 10 * uint64_t{charset.foreignInWords} > foreign;
  const uint64_t letters = latinLetters(body);
  return !isInWords && (!foreign || body.latin.hasForeign) && body.latin.above > 1 &&
         letters + letters / 4 + more > foreign;
}

// How many letters a signature may have: more with a notice, as firms add one, or below a letter.
uint32_t signatureLength(const BodyFacts& body) {
  constexpr uint32_t shortLetter = 40;
  const bool isBelowLetter = latinLetters(body) >= shortLetter;
  if (body.textCharset.zones[zAsian]) return isBelowLetter ? 150 : 60;
  return isBelowLetter || body.hasFirmSignature ? 300 : 60;
}

bool hasZone(const TQXMSG& message, CharZone zone) {
  const bool isInText = message.body.textCharset.checkZone(zone),
             isInSubject = message.header.subjectCharset.checkZone(zone);
  if (zone == zLatin) return isInText || isInSubject;
  // A signature, or a notice that a firm repeats in its own language.
  if (isInText && !isBelowLatin(message.body, signatureLength(message.body))) return true;
  if (!isInSubject) return false;
  // Answers keep the Subject, and programs write some in the language that they are set to.
  TBLOCK answered;
  const bool isAnswer = message.readHeaderField("In-Reply-To", answered) && !answered.empty();
  constexpr uint32_t wholeLetter = 60;  // letters in words of some length
  const bool isWhole = !isInText && message.body.latin.inWords >= wholeLetter;
  return !(isAnswer || isWhole) || !isBelowLatin(message.body, 0);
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
