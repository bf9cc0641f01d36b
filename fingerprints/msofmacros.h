// The macros of Office documents: their sources, and the tokens that rate them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/str.h"
#include "core/strvect.h"
#include "dictionary/hstuff.h"
#include "dictionary/literalset.h"
#include "fingerprints/msoffile.h"

// The texts of a dictionary section that speak for or against a macro, with their points.
class MacroWords {
 public:
  MacroWords(const HSTUFF& dico, const SectionName& section);
  bool known() const { return known_; }  // false when the dictionary has no such section
  // The points of all that stand in a macro; ASCII case is ignored.
  int64_t rate(std::string_view source) const;

 private:
  bool known_;
  LiteralSet literals_;
  std::vector<int32_t> points_;  // of the literals
  std::vector<std::pair<std::string, int32_t>> shortWords_;
};

enum class MacroToken { older, newer };

// Appends how long a macro is and, when the words are known, whether they condemn it. One that was cut for
// its length is condemned: no honest one is that long.
void msof_analyze_vba(const MacroWords& words, std::string_view source, MacroToken form, STR& fingerprint,
                      bool isCut = false);

enum class MacroResult { none, rated, unknownWords };

// Reads the macros of a document whose stream "_VBA_PROJECT" lists them, and tells what became of the last
// one.
MacroResult readMacros(MsofFile& file, std::string_view project, const HSTUFF& dico,
                       const SectionName& section, STR& fingerprint, STRVECT& sources);
