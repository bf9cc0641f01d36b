// What honest people have in scripts that their reader doesn't know, though they write to him in Latin:
// signatures, notices of firms, names, translations, and the letters that they answer.
#include "checks/otherscripts.h"

#include <algorithm>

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

bool tellsWhomToReach(const BodyFacts& body) {
  return body.content.find('@') >= 0 || !body.phones.numbers.empty();
}

// Phones and mail programs sign in the language that they are set to, but with their own name in Latin.
bool isSignedByProgram(const BodyFacts& body) {
  constexpr uint32_t longest = 40;  // letters beside the name
  constexpr int32_t mostLines = 2;  // the first may be "--"
  return body.lineCount <= mostLines && foreignLetters(body) <= longest && !tellsWhomToReach(body) &&
         syntax::containsAny(body.content, {"iphone", "ipad", "android", "samsung", "galaxy", "huawei",
                                            "xiaomi", "outlook", "windows", "k-9 mail"});
}

// Names and addresses of people and firms stand in short lines, what they offer doesn't.
bool areLinesWithin(const BodyFacts& body, uint32_t longest) {
  return std::ranges::all_of(body.lines, [=](TBLOCK line) { return line.len <= longest; });
}

// Whether the Subject says all, in Latin, and below it stand no sentences and nobody who is to be reached.
bool isSaidInSubject(const TQXMSG& message) {
  constexpr uint32_t shortest = 4;        // "Test"
  constexpr uint32_t shortSentence = 20;  // some programs sign with one
  constexpr uint32_t longestName = 40;
  const BodyFacts& body = message.body;
  const uint32_t letters = foreignLetters(body);
  const TBLOCK text = body.content.trimmed();
  const bool endsSentence = !text.empty() && (text.back() == '.' || text.back() == '!');
  return message.header.hdrSubject.len >= shortest && !foreignLetters(message.header.subjectCharset) &&
         letters <= (endsSentence ? shortSentence : kShortSignature) && areLinesWithin(body, longestName) &&
         !tellsWhomToReach(body);
}

// Whether a message has no text but a signature, since it says all in its Subject or its files.
bool isSignatureAlone(const TQXMSG& message) {
  const BodyFacts& body = message.body;
  const Links links = linksOf(message);
  if (links == lkPage || areInWords(body.textCharset)) return false;
  constexpr uint32_t withFile = 100, longestAddress = 60;
  const bool isBelowFile =
      hasFile(message) && foreignLetters(body) <= std::max(signatureLength(body), withFile);
  if (links == lkHomes || tellsWhomToReach(body))
    return isBelowFile && (body.hasFirmSignature || areLinesWithin(body, longestAddress));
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
  return body.latin.above >= shortAnswer && std::ranges::any_of(body.lines, names);
}

// Programs tell that a letter was read, or that somebody is away, in the language that they are set to.
bool isAutomaticAnswer(const TQXMSG& message) {
  constexpr uint32_t longest = 150, longestAsian = 60;
  const BodyFacts& body = message.body;
  TBLOCK submitted;
  const bool isAutomatic = (message.readHeaderField("Auto-Submitted", submitted) &&
                            syntax::beginsWith(submitted.leftTrimmed(), "auto-")) ||
                           std::ranges::any_of(message.msg.parts, [](const BLOCKPART* part) {
                             return syntax::isSame(part->mimeType, "message/disposition-notification");
                           });
  return isAutomatic && foreignLetters(body) <= (body.textCharset.zones[zAsian] ? longestAsian : longest);
}

// Whether hardly less is said in Latin than in another script, above it, below, or line by line.
bool isTranslated(const BodyFacts& body) {
  const TCharset& charset = body.textCharset;
  const uint64_t foreign = foreignLetters(body);
  // An ideograph says as much as three letters.
  const uint64_t ideographs =
      charset.zones[zAsian] ? foreign - std::min<uint64_t>(foreign, charset.syllables) : 0;
  const uint64_t wanted = 2 * foreign + 4 * ideographs;
  const uint64_t latin = uint64_t{body.latin.above} + body.latin.below;
  constexpr uint64_t longerWord = 4;  // letters: it decides in a note of a few words
  return 3 * (latin + std::min(latin / 3, longerWord)) >= wanted;
}

// Whether a Subject is in both languages, where half as many letters in Latin do, or stands above a letter in
// both. A few words above the footer of a list are none.
bool isSubjectTranslated(const BodyFacts& body, const TCharset& subject) {
  return !areInWords(subject) && (2 * uint64_t{body.latin.inSubject} >= foreignLetters(subject) ||
                                  (foreignLetters(body) > kShortSignature && isTranslated(body)));
}

// Whether what a text has in another script belongs to a letter in Latin, or to none.
bool isTextExcused(const TQXMSG& message, bool isAnswer) {
  const BodyFacts& body = message.body;
  if (isBelowLatin(body, signatureLength(body))) return true;
  if (areInWords(body.textCharset)) return false;
  if (isTranslated(body)) return true;
  if (linksOf(message) == lkPage) return false;
  return isSignatureAlone(message) || (isAnswer && (isAnswered(message) || isAutomaticAnswer(message)));
}

// Whether a Subject in another script says little, or is kept from what is answered. isSeen: the text has
// this script, too.
bool isSubjectExcused(const TQXMSG& message, bool isAnswer, bool isSeen) {
  const BodyFacts& body = message.body;
  const TCharset& subject = message.header.subjectCharset;
  if (isSubjectTranslated(body, subject)) return true;
  // A name, that of a file, or what programs write in the language that they are set to.
  const uint32_t longest = subject.zones[zAsian] ? kForeignName : 40;
  const bool isShort = foreignLetters(subject) <= longest && !areInWords(subject);
  const bool isTextLatin = (!foreignLetters(body) || isSignedByProgram(body)) && body.latin.above > 1;
  if (isShort && (isAnswer || hasFile(message) || isTextLatin) && linksOf(message) != lkPage) return true;
  constexpr uint32_t wholeLetter = 60;  // letters in words of some length
  const bool isWhole = !isSeen && body.latin.inWords >= wholeLetter;
  return (isAnswer || isWhole) && (isSignatureAlone(message) || isBelowLatin(body, 0));
}

// Whether the text has this zone. Links say nothing in Latin, but below them a signature may stand.
bool isInText(const BodyFacts& body, CharZone zone) {
  TCharset charset = body.textCharset;
  uint32_t& latin = charset.zones[zLatin];
  if (foreignLetters(body) > signatureLength(body)) latin -= std::min(latin, body.latin.inLinks);
  return charset.checkZone(zone);
}

}  // namespace

bool hasZone(const TQXMSG& message, CharZone zone) {
  const BodyFacts& body = message.body;
  const bool isInSubject = message.header.subjectCharset.checkZone(zone);
  if (zone == zLatin) return body.textCharset.checkZone(zone) || isInSubject;
  const bool isSeen = isInText(body, zone);
  if (!isSeen && !isInSubject) return false;
  TBLOCK answered;
  const bool isAnswer = message.readHeaderField("In-Reply-To", answered) && !answered.empty();
  if (isSeen && !isTextExcused(message, isAnswer)) return true;
  return isInSubject && !isSubjectExcused(message, isAnswer, isSeen);
}
