// Scripts that the recipient doesn't read, and what a sender's program left unfilled in its template.
#include <bitset>

#include "checks/checks.h"
#include "checks/otherscripts.h"

namespace {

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
