/*
 * Runs cleanSubjectTag on sample subjects and compares what is left, including subjects that must
 * come back unchanged.
 */
#include <gtest/gtest.h>

#include <string>

#include "core/testing.h"
#include "message/stages.h"

namespace {

std::string cleaned(const std::string& subject) {
  TBLOCK b = toBlock(subject);
  cleanSubjectTag(b);
  return std::string(b.view());
}

TEST(SubjectTags, VerdictsAreTakenOff) {
  // The subject, then what must remain. One blank goes with a tag, so "[SPAM]  Offer" keeps its
  // second.
  const char* const cases[][2] = {
      {"[SPAM] Offer", "Offer"},
      {"***SPAM*** Offer", "Offer"},
      {"(virus) {bulk} Offer", "Offer"},
      {"[**] Offer", "[**] Offer"},
      {"[***] Offer", "Offer"},
      {"Spam: Offer", "Offer"},
      {"Spam - Offer", "Offer"},
      {"Antispam report", "report"},
      {"Re: [SPAM] Offer", "Re: [SPAM] Offer"},
      {"[SCANNED] :-(( Offer", "Offer"},
      {":-(( Offer", "Offer"},
      {"[IND\xC9SIRABLE]", ""},
      {"[SPAM Offer", "Offer"},
      {"[other] Offer", "[other] Offer"},
      {"  Offer", "  Offer"},
      {"[SPAM]  Offer", " Offer"},
      {"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(cleaned(c[0]), c[1]) << c[0];
}

TEST(SubjectTags, UnclosedMarksTakeLinearTime) {
  // No bracket closes, so each round takes off just one "(spam " and searches anew.
  EXPECT_EQ(cleaned(repeated("(spam ")), "");
}

}  // namespace
