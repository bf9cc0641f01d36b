// Words of a text: what each is, and lists of them.
#pragma once

#include <span>

#include "core/str.h"
#include "core/tblockvect.h"
#include "dictionary/hstuff.h"

enum WordKind : int { wkNone, wkWord, wkMail, wkUrl, wkFile, wkNumber, wkData };

inline constexpr uint32_t wordLimit = 4096;       // entries of a word list
inline constexpr uint32_t textWordLimit = 65536;  // of that of a message's text, which is read to its end

// The run of URL characters that a cursor stands in. Whoever asks for words on his way through a text keeps
// one, so that the run is read once, however hostile the text.
struct UrlRun {
  const uint8_t* end = nullptr;
  const uint8_t* urlEnd = nullptr;                             // without the dots at the end
  const uint8_t* hostEnd = nullptr;                            // of the host last looked at
  const uint8_t *behindDot = nullptr, *behindColon = nullptr;  // the last ones in the URL
};
// The same for what stands there up to the next blank, which may be a path.
struct PathRun {
  const uint8_t* end = nullptr;
  const uint8_t *behindBackslash = nullptr, *behindDot = nullptr;  // the last ones
  const uint8_t* behindEarlierDot = nullptr;                       // the last but one
};
struct WordRuns {
  UrlRun url;
  PathRun path;
};

// Recognisers: each reads one word at the start of text and moves text behind it, or answers false.
bool CheckWordData(TBLOCK& text, TBLOCK& word);
bool CheckWordMail(TBLOCK& text, TBLOCK& word, const HSTUFF* dico);
bool CheckWordNumber(TBLOCK& text, TBLOCK& word);
bool CheckWordUrl(TBLOCK& text, TBLOCK& word, UrlRun& run);
inline bool CheckWordUrl(TBLOCK& text, TBLOCK& word) {
  UrlRun run;
  return CheckWordUrl(text, word, run);
}
bool CheckWordFile(TBLOCK& text, TBLOCK& word, PathRun& run);
inline bool CheckWordFile(TBLOCK& text, TBLOCK& word) {
  PathRun run;
  return CheckWordFile(text, word, run);
}
// The next word of any kind; wkNone, text used up, when only separators are left.
WordKind CheckWordKind(TBLOCK& text, TBLOCK& word, const HSTUFF* dico, WordRuns& runs);
inline WordKind CheckWordKind(TBLOCK& text, TBLOCK& word, const HSTUFF* dico) {
  WordRuns runs;
  return CheckWordKind(text, word, dico, runs);
}

// Appends, behind TBLOCKVECT::sepBlock, the parts of words like "BuyNow".
void ParseMergedWords(TBLOCKVECT& words, uint32_t minLower);
// These append the words of a text until there are wordLimit, and to `mails` (may be null) the addresses that
// aren't in `exclude` (may be null).
void ParseBlockWords(TBLOCK& text, TBLOCKVECT& words, TBLOCKVECT* mails, const TBLOCKVECT* exclude,
                     const HSTUFF* dico);
// The same for lines of a text, until there are textWordLimit. Replaces large amounts of money in them by
// "%%0%%"; shape: one character a line that tells the number of its words, or of what else it consists. Words
// in `skipped`, pieces of the text in their order, aren't appended.
void ParseLinesWords(WBLOCK text, const TBLOCKVECT& lines, TBLOCKVECT& words, STR& shape, TBLOCKVECT* mails,
                     const TBLOCKVECT* exclude, const HSTUFF* dico, std::span<const TBLOCK> skipped = {});
