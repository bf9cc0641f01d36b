// Subjects that are missing, or hide a word in the capitals of another: "pVaIrAkGsRiAde".
#include <algorithm>

#include "checks/checks.h"
#include "core/ascii.h"
#include "core/runs.h"
#include "core/scanlimits.h"

namespace {

// The capitals of a word written in both cases; empty when they are few.
STR hiddenWord(TBLOCK word) {
  constexpr size_t shortest = 5;
  STR capitals;
  if (!word.any(bitLower)) return capitals;
  std::ranges::copy_if(word, std::back_inserter(capitals), [](uint8_t c) { return BitChars[c] & bitUpper; });
  if (capitals.size() < shortest) capitals.clear();
  return capitals;
}

}  // namespace

void checkSubject(const TQXMSG& message, Evidence& evidence) {
  const TBLOCK subject = message.header.hdrSubject;
  if ((message.header.isMail && subject.empty()) ||
      (message.body.emptyBody && TBLOCK::BlockCompareStr(subject, "re:"))) {
    evidence.add(10, "Empty subject");
    return;
  }
  const TBLOCK shape = message.shapes.adnSubject.block();
  if (!TBLOCK::BlockContainsStr(shape, "rrrrrr") && !TBLOCK::BlockContainsStr(shape, "aaaaaa")) return;
  for (TBLOCK rest = subject.first(ScanLimits::templateText); cutBefore(rest, isLetter), !rest.empty();) {
    const STR hidden = hiddenWord(cutBefore(rest, [](uint8_t c) { return !isLetter(c); }));
    if (!hidden.empty() && message.dico->matchBlock("HardWords", hidden.block())) {
      evidence.add(200, "Hot subject");
      return;
    }
  }
}
