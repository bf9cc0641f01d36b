// Letters for texts: the first character of the name of the pattern that fits, as named pattern sections give
// it.
#pragma once

#include "dictionary/hstuff.h"

// `other` when no pattern of the section fits.
inline char PatternLetter(const HSTUFF& dico, const SectionName& section, TBLOCK text, char other) {
  const TBLOCK name = dico.matchFirstNamedRegex(section, text);
  return name.empty() ? other : static_cast<char>(name.front());
}
