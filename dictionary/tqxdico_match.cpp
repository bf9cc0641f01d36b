// Texts against sections, counting the lines that match.
#include "dictionary/tqxdico.h"

namespace {

// Counts the first line that fits, or with `all` every one, and returns the first. Lines that matched before
// need the multi mark.
template <class Fits>
const TQKLINE* countLines(TQXDICO& dico, const TQKSECTION* section, bool reset, bool all, Fits fits) {
  const TQKLINE* first = nullptr;
  if (reset) dico.clearMatchCount(section);
  for (const TQKLINE& line : dico->lines(section)) {
    if ((dico.counters(line).match && !(line.flags & KWLINEFLAGMULTI)) || !fits(line)) continue;
    dico.addMatch(line);
    if (!first) first = &line;
    if (!all) break;
  }
  return first;
}

}  // namespace

bool TQXDICO::scanString(const SectionName& name, TBLOCK text, bool reset) {
  const TQKSECTION* section = index().sectionByName(name);
  if (!section || section->kind != kwStrings || text.empty()) return false;
  return countLines(*this, section, reset, true,
                    [&](const TQKLINE& line) { return matchStarPattern(text, index().lineText(line)); });
}

const TQKLINE* TQXDICO::compareString(const TQKSECTION* section, TBLOCK text, bool reset) {
  if (!section || section->kind != kwStrings || text.empty()) return nullptr;
  return countLines(*this, section, reset, false,
                    [&](const TQKLINE& line) { return index().fitsLabelled(text, line); });
}

const TQKLINE* TQXDICO::compareRegex(const TQKSECTION* section, TBLOCK text, bool reset) {
  if (!section || section->kind != kwRegexes || text.empty()) return nullptr;
  return countLines(*this, section, reset, false,
                    [&](const TQKLINE& line) { return compiled(*section, line).matches(text); });
}
