// Takes the verdicts of other filters off the front of a subject.
#include <algorithm>

#include "core/compare.h"
#include "core/runs.h"
#include "core/scanlimits.h"
#include "message/stages.h"

namespace {

constexpr const char* verdictWords[] = {"spam", "virus", "bulk", "infecte", "scanned", "indesirable"};
constexpr const char* smiley = ":-((";
constexpr uint32_t smileyLength = 4;

void skipBlank(TBLOCK& text) {
  if (!text.empty() && text.front() == ' ') text.advance(1);
}

void skipDecoration(TBLOCK& text) {
  if (TBLOCK::BlockLeftTrimChars(text, "-:!*")) skipBlank(text);
}

// A row of stars counts from three on: "[***]" is a tag, "[**]" belongs to the subject.
bool isSubjectTag(TBLOCK tag) {
  return containsAny(tag, verdictWords) ||
         (tag.len > 2 && std::ranges::all_of(tag, [](uint8_t c) { return c == '*'; }));
}

// Works on a copy and changes the subject only when the whole tag is recognised, so
// cleanSubjectTag can try one kind of bracket after the other.
bool checkEnclosedTag(TBLOCK& subject, char open, char close) {
  if (subject.empty() || subject.front() != static_cast<uint8_t>(open)) return false;
  const char stars[] = {open, 0};
  TBLOCK rest = subject;
  // Stars open and close alike, so the whole opening run must go before a closing star can be
  // looked for, as in "***SPAM***".
  if (open == close)
    TBLOCK::BlockLeftTrimChars(rest, stars);
  else
    rest.advance(1);
  // The bounded search keeps a subject full of unclosed brackets from being read to its end for
  // each of them.
  if (rest.first(ScanLimits::subjectTag).find(static_cast<uint8_t>(close)) < 0) return false;
  if (!isSubjectTag(TBLOCK::BlockBeforeChar(rest, close).trimmed())) return false;

  if (open == close) TBLOCK::BlockLeftTrimChars(rest, stars);
  skipBlank(rest);
  if (TBLOCK::IsBlockPrefixedByStr(rest, smiley)) rest.advance(smileyLength + 1);
  skipDecoration(rest);
  subject = rest;
  return true;
}

}  // namespace

// Takes off one tag per round until the front holds none. Leading blanks go only together with a
// tag: "  Offer" stays as it is.
void cleanSubjectTag(TBLOCK& subject) {
  for (TBLOCK rest = subject.leftTrimmed(); !rest.empty(); rest = subject.leftTrimmed()) {
    const bool enclosed = checkEnclosedTag(rest, '[', ']') || checkEnclosedTag(rest, '(', ')') ||
                          checkEnclosedTag(rest, '{', '}') || checkEnclosedTag(rest, '*', '*');
    if (!enclosed && TBLOCK::IsBlockPrefixedByStr(rest, smiley)) {
      rest.advance(smileyLength);
      skipBlank(rest);
    } else if (!enclosed) {
      // Without brackets the first word need only contain "spam": "Antispam report" becomes
      // "report".
      if (!TBLOCK::BlockContainsStr(nextWord(rest, bitWordSep), "spam")) return;
      rest.advance(1);
      skipBlank(rest);
      skipDecoration(rest);
    }
    subject = rest;
  }
}
