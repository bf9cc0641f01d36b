// Words and phone numbers that speak against a message wherever they stand.
#include "core/words.h"

#include "checks/checks.h"
#include "checks/scoring.h"
#include "content/wordstats.h"
#include "core/uniqueindex.h"

namespace {

// Returns those of `words` that aren't in `known`, in their order and with their repetitions. The
// index stores positions in `known`, which is why each lookup hands over the count and a way to
// get the word at a position.
TBLOCKVECT without(const TBLOCKVECT& known, const TBLOCKVECT& words) {
  UniqueIndex index;
  const auto isKnown = [&](TBLOCK word) {
    return index.find(word, TBLOCK::NoConvTable, known.count(), [&](uint32_t i) { return known[i]; }) >= 0;
  };
  TBLOCKVECT others;
  for (const TBLOCK word : words)
    if (!isKnown(word)) others.append(word);
  return others;
}

}  // namespace

// Searches the alternative texts of images, the Subject, the sender's name and the text, in this
// order, and last looks for words in pieces. It stops as soon as the score ends the scan, so the
// order decides which causes are told.
void checkBlackWords(const TQXMSG& message, Evidence& evidence) {
  // Reads the score anew at each call, since every search may have changed it.
  const auto ended = [&] { return message.scan.endsAt(evidence.score); };
  if (ended()) return;
  TBLOCKVECT imageWords;
  for (const TBLOCK text : message.htmlContext.titles) BlockToWords(text, imageWords, 0);
  ParseDashWords(imageWords, 0);
  SoughtWords bodyWords(message.body);
  // `bodyWords` and its copy in `lists` keep only a pointer to this, so it has to live until the
  // last search is done.
  TBLOCKVECT others;
  // Alternative texts are among the unsure words, too: they count once.
  if (imageWords.count() &&
      checkKeywordBlockList(message, evidence, "Blackwords", imageWords, 0, false, " in alt")) {
    // Done only when the alternative texts scored; otherwise nothing was counted and the unsure
    // words stay as they are.
    others = without(imageWords, message.body.unsureWords);
    bodyWords.unsure = &others;
  }

  const struct {
    KeywordSection section;
    SoughtWords words;
    // Strengthens a hit in its own direction: with 20, a word of 50 gives 70 and one of -30 gives
    // -50.
    int32_t bonus;
    const char* suffix;
  } lists[] = {
      {"Blackwords", message.body.subjectWords, 20, " in subject"},
      {"BlackSubjectWords", message.body.subjectWords, 0, " in subject"},
      {"Blackwords", message.body.aliasWords, 0, " in alias"},
      {"Blackwords", bodyWords, 0, ""},
  };
  for (const auto& list : lists) {
    if (ended()) return;
    if (!list.words.empty())
      checkKeywordBlockList(message, evidence, list.section, list.words, list.bonus, false, list.suffix);
  }
  if (!ended()) checkSliceAndDice(message, evidence);
}

// Unlike `checkBlackWords`, this never asks whether the scan has ended: one word of 80 that is
// found in Subject, text and name gives 240.
void checkTipsWords(const TQXMSG& message, Evidence& evidence) {
  const BodyFacts& body = message.body;
  checkKeywordBlockList(message, evidence, "TipsWords", body.subjectWords, 0, true, " [tips] in subject");
  checkKeywordBlockList(message, evidence, "TipsWords", SoughtWords(body), 0, true, " [tips]");
  checkKeywordBlockList(message, evidence, "TipsWords", body.aliasWords, 0, true, " [tips] in alias");
}

// Compares digits only, so "(800) 555-0100" finds the line `8005550100`. Each entry of `numbers`
// that is listed adds the score of its line, under the same cause.
void checkPhone(const TQXMSG& message, Evidence& evidence) {
  for (const BLOCKPHONE& phone : message.body.phones.numbers)
    if (const TQKLINE* line = message.dico->hashedFind("BlackPhones", phone.digits.block()))
      evidence.add(line->score, "AGB");
}

// Adds 20 for each word with a run of one small letter, Subject and text together. From 2 to 15
// words that makes 40 to 300; with one word or with 16 nothing is added and the result is false.
bool checkDuplicateLetter(const TQXMSG& message, Evidence& evidence) {
  constexpr int fewest = 2, most = 15, run = 3;
  if (message.rules.hold("No-DuplicateLowers")) return false;
  const int words =
      MultiLowersWordCount(message.body.subjectWords, run) + MultiLowersWordCount(message.body.words, run);
  if (words < fewest || words > most) return false;
  evidence.add(20 * words, std::to_string(words) + " words with duplicate lowers");
  return true;
}

// Changes the message itself: "v.i.a.g.r.a" in the Subject or the text becomes "viagra" in place.
// It adds no evidence, so searches for words profit only when they run afterwards.
void checkGuiltyWords(TQXMSG& message) {
  constexpr uint32_t firstWords = 200;
  WBLOCK subject = message.headerTexts.subject.writable().at(message.header.hdrSubject);
  const WBLOCK content = writable(message.body.marked).at(message.body.content);
  CheckForgedChars(subject);
  CheckForgedChars(content);
  // Both searches below count into the same section, so the count is cleared once before them and
  // not in between.
  message.dico.clearMatchCount(message.dico->sectionByName("GuiltyWords"));
  // Letters that the internal form can't hold aren't breaks.
  const auto isConverted = [](const TCharset& charset) { return !charset.zones[zOther]; };
  if (TBLOCK::IsBlockPrefixedByStr(subject, "re:") || TBLOCK::IsBlockPrefixedByStr(subject, "tr:"))
    subject = subject.from(3);
  // Subject and text may have different charsets, so one can be searched while the other is left
  // out.
  if (isConverted(message.header.subjectCharset)) message.dico.brokenSearch(subject, "GuiltyWords", 0);
  if (isConverted(message.body.textCharset)) message.dico.brokenSearch(content, "GuiltyWords", firstWords);
}
