// Scripts that the recipient doesn't read, and what a sender's program left unfilled in its template.
#include <algorithm>
#include <bitset>

#include "checks/checks.h"
#include "core/compare.h"

namespace {

// The Latin letters that weigh against another script below them. Firms repeat a notice in Latin below, but
// so do those that write in the other script. An Asian text says much more in as many letters.
uint64_t latinLetters(const BodyFacts& body) {
  const uint64_t above = body.latin.above, below = body.latin.below;
  return body.textCharset.zones[zAsian] ? above : above + std::min(3 * above, below);
}

uint32_t foreignLetters(const TCharset& charset) {
  return std::max({charset.zones[zCyrillic], charset.zones[zGreek], charset.zones[zAsian], charset.foreign});
}

uint32_t foreignLetters(const BodyFacts& body) {
  return foreignLetters(body.textCharset);
}

// Whether letters of other scripts stand in Latin words, to disguise them.
bool areInWords(const TCharset& charset) {
  return 10 * uint64_t{charset.foreignInWords} > foreignLetters(charset);
}

// Whether what is in other scripts stands below Latin letters and is hardly longer, as translations are, but
// for so many letters more.
bool isBelowLatin(const BodyFacts& body, uint32_t more) {
  const uint32_t foreign = foreignLetters(body);
  const uint64_t letters = latinLetters(body);
  return !areInWords(body.textCharset) && (!foreign || body.latin.hasForeign) && body.latin.above > 1 &&
         letters + letters / 4 + more > foreign;
}

constexpr uint32_t kShortSignature = 60;

// How many letters a signature may have: more with a notice, as firms add one, or below a letter.
uint32_t signatureLength(const BodyFacts& body) {
  constexpr uint32_t shortLetter = 40;
  const bool isBelowLetter = latinLetters(body) >= shortLetter;
  if (body.textCharset.zones[zAsian]) return isBelowLetter ? 150 : kShortSignature;
  return isBelowLetter || body.hasFirmSignature ? 300 : kShortSignature;
}

bool hasFile(const TQXMSG& message) {
  return std::ranges::any_of(message.attachments.files,
                             [&](const AttachedFile& file) { return !message.msg.isMain(file.part); });
}

// Where the links of a message lead: to mail programs at most, to the homes of firms, or to a page.
enum Links { lkNone, lkHomes, lkPage };

Links linksOf(const TQXMSG& message) {
  Links links = lkNone;
  for (const TLINKITEM& link : *message.links.linksInUse) {
    const TBLOCKURL& url = link.url;
    if (!(url.protocol & upMaybeWeb) || syntax::isAnyOf(url.domain, {"aka.ms", "mail.ru", "microsoft.com"}))
      continue;
    if (url.path.len > 1 || !url.file.empty() || !url.query.empty()) return lkPage;
    links = lkHomes;
  }
  return links;
}

// Phones and mail programs sign in the language that they are set to, but with their own name in Latin.
bool isSignedByProgram(const BodyFacts& body) {
  constexpr uint32_t longest = 40;  // letters beside the name
  constexpr int32_t mostLines = 2;  // the first may be "--"
  return body.lineCount <= mostLines && foreignLetters(body) <= longest && body.content.find('@') < 0 &&
         syntax::containsAny(body.content, {"iphone", "ipad", "android", "samsung", "galaxy", "huawei",
                                            "xiaomi", "outlook", "windows"});
}

// Whether the Subject says all, in Latin, and the text doesn't tell how to reach anybody.
bool isSaidInSubject(const TQXMSG& message) {
  constexpr uint32_t shortest = 4;  // "Test"
  const BodyFacts& body = message.body;
  return message.header.hdrSubject.len >= shortest && !foreignLetters(message.header.subjectCharset) &&
         foreignLetters(body) <= kShortSignature && body.content.find('@') < 0 && body.phones.numbers.empty();
}

// Names and addresses of people and firms stand in short lines, what they offer doesn't.
bool areLinesShort(const BodyFacts& body) {
  constexpr uint32_t longest = 40;
  return std::ranges::all_of(body.lines, [](TBLOCK line) { return line.len <= longest; });
}

// Whether a message has no text but a signature, since it says all in its Subject or its files.
bool isSignatureAlone(const TQXMSG& message) {
  const BodyFacts& body = message.body;
  const Links links = linksOf(message);
  if (links == lkPage || areInWords(body.textCharset)) return false;
  constexpr uint32_t withFile = 100;
  const bool isBelowFile =
      hasFile(message) && foreignLetters(body) <= std::max(signatureLength(body), withFile);
  if (links == lkHomes) return isBelowFile && (body.hasFirmSignature || areLinesShort(body));
  return isBelowFile || isSignedByProgram(body) || isSaidInSubject(message);
}

// Whether a text in another script is the recipient's letter, which is answered in Latin above it: "On 17 Nov
// 2025, at 08:40, Ann wrote:", or "From:", "Sent:", "To:" and "Subject:".
bool isAnswered(const TQXMSG& message) {
  constexpr uint32_t shortAnswer = 12;  // letters: "Thanks, Peter"
  constexpr uint32_t fieldsOfQuote = 4, shortestName = 4;
  const BodyFacts& body = message.body;
  const TMAILBOX& recipient = message.mailboxes.firstRecipient;
  const auto names = [&](TBLOCK line) {
    const auto has = [&](TBLOCK name) {
      return name.len >= shortestName && TBLOCK::FindFolded(line, name) >= 0;
    };
    line = line.trimmed();
    return !line.empty() && (line.back() == ':' || body.tokens.count() >= fieldsOfQuote) &&
           (has(recipient.address) || has(recipient.name));
  };
  return body.latin.above >= shortAnswer && !areInWords(body.textCharset) && linksOf(message) != lkPage &&
         std::ranges::any_of(body.lines, names);
}

// Whether hardly less is said in Latin below a text in another script.
bool isTranslated(const TQXMSG& message) {
  const BodyFacts& body = message.body;
  // Below, longer words alone are counted. An Asian text says much more in as many letters.
  const uint64_t wanted = uint64_t{foreignLetters(body)} * (body.textCharset.zones[zAsian] ? 6 : 2);
  return 3 * uint64_t{body.latin.below} >= wanted && !areInWords(body.textCharset) &&
         linksOf(message) != lkPage;
}

// Whether a Subject in another script is just a name, or that of a file, and the text is in Latin.
bool isNameInSubject(const TQXMSG& message, bool isAnswer) {
  const BodyFacts& body = message.body;
  const TCharset& subject = message.header.subjectCharset;
  const uint32_t longest = subject.zones[zAsian] ? kForeignName : 40;
  return foreignLetters(subject) <= longest && !areInWords(subject) &&
         (!foreignLetters(body) || isSignedByProgram(body)) &&
         (isAnswer || hasFile(message) || body.latin.above > 1) && linksOf(message) != lkPage;
}

// Whether the text has this zone. Links say nothing in Latin, but below them a signature may stand.
bool isInText(const BodyFacts& body, CharZone zone) {
  TCharset charset = body.textCharset;
  uint32_t& latin = charset.zones[zLatin];
  if (foreignLetters(body) > signatureLength(body)) latin -= std::min(latin, body.latin.inLinks);
  return charset.checkZone(zone);
}

bool hasZone(const TQXMSG& message, CharZone zone) {
  const BodyFacts& body = message.body;
  const bool isInSubject = message.header.subjectCharset.checkZone(zone);
  if (zone == zLatin) return body.textCharset.checkZone(zone) || isInSubject;
  TBLOCK answered;
  const bool isAnswer = message.readHeaderField("In-Reply-To", answered) && !answered.empty();
  // A signature, or a notice that a firm repeats in its own language.
  const bool isSeen = isInText(body, zone);
  if (isSeen && !isSignatureAlone(message) && !isBelowLatin(body, signatureLength(body)) &&
      !(isAnswer && isAnswered(message)) && !isTranslated(message))
    return true;
  if (!isInSubject || (!isSeen && isNameInSubject(message, isAnswer))) return false;
  // Answers keep the Subject, and programs write some in the language that they are set to.
  constexpr uint32_t wholeLetter = 60;  // letters in words of some length
  const bool isWhole = !isSeen && body.latin.inWords >= wholeLetter;
  return !(isAnswer || isWhole) || !(isSignatureAlone(message) || isBelowLatin(body, 0));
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
