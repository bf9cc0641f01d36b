/*
 * Looks up one known section: the digest of its bare name finds it, that of "$Tld" doesn't.
 */
#include "compiler/knownsections.h"

#include <gtest/gtest.h>

#include "compiler/sectionname.h"

namespace {

TEST(KnownSections, AreFoundByName) {
  ASSERT_TRUE(knownSection(SectionName("tld").digest()));
  EXPECT_STREQ(knownSection(SectionName("tld").digest())->header, "$Tld");
  EXPECT_FALSE(knownSection(SectionName("$Tld").digest()));
}

}  // namespace
