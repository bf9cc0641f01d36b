/*
 * Compiles short keyword sources from memory, runs the check over each source and its image, and
 * compares the reports, joined into one string, with the expected text.
 */
#include "dictionary/kwcheck.h"

#include <gtest/gtest.h>

namespace {

// The reports of the check, one a line; warnings begin with "?".
std::string check(const char* text, bool sound = true) {
  KwSource source;
  source.addText(toBlock(text), "t");
  BLOCK image;
  source.compile(image);
  // A source that isn't sound has reports of its own from compiling; the check still runs on what
  // was compiled.
  EXPECT_EQ(source.reports().empty(), sound);
  std::vector<KwReport> reports;
  checkKeywords(source, image, reports);
  std::string all;
  for (const KwReport& r : reports) all += (r.error ? "" : "?") + r.place + ": " + r.text + "\n";
  return all;
}

// Places count lines from 1, headers and empty lines included: in the second case the rule stands
// behind "[^R]" and an empty line, so it is at t:3. The same unknown section S is an error in a
// plain source and a warning beside a patch.
TEST(KwCheck, ReportsWhatWouldNeverMatch) {
  const struct {
    const char *text, *reports;
  } cases[] = {
      {"[^R]\n<5>A: (Subject=a)&(From$=S)\n[!S]\n(a|b)\n[:N]\nx:a+\n[&L]\nS\n", ""},
      {"[^R]\n\nA: Subject\n", "t:3: Missing variable : -> Subject\n"},
      {"[^R]\nSubject=a\n", "t:2: rule without a name\n"},
      {"[^R]\nA: From$=S\n", "t:2: Unknown or empty section : -> S\n"},
      {"[^R]\nA: From$=S\n[patch #T]\n+a\n", "?t:2: Unknown or empty section : -> S\n"},
      {"[:N]\nx_y:a\n", "t:2: expression without a name\n"},
      {"[&L]\n+Loans\nBank\nNone\n[Loans-Words]\na\n[Loans\\Bank-Group]\na\n", "t:4: no section None\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    EXPECT_EQ(check(c.text), c.reports);
  }
  // After an include that fails, an unknown section is only a warning, while a missing variable
  // stays an error.
  EXPECT_EQ(check("$include none.kw\n[^R]\nA: From$=S\nB: From\n", false),
            "?t:3: Unknown or empty section : -> S\nt:4: Missing variable : -> From\n");
  // Only the place is compared, so the wording behind it may change.
  EXPECT_EQ(check("[!P]\na\n(b\n").substr(0, 5), "t:3: ");
  EXPECT_EQ(check("[^R]\nA: (Subject=[b)\n").substr(0, 5), "t:2: ");
}

}  // namespace
