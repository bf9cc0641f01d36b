/*
 * Checks that hard searches use up the purse they share while an easy one is still decided, and
 * that they are decided again once it has closed.
 */
#include "regex/searchpurse.h"

#include <gtest/gtest.h>

#include <string>

#include "regex/regex.h"

TEST(SearchPurse, PaysForHardSearchesTogether) {
  std::string text;
  for (int i = 0; i < 100; ++i) text += "a<";
  // The only @ stands behind a >, so [^>]* can't reach it from any <.
  text += ">@";
  const REGEX hard("a.*<[^>]*@"), easy("<[a-z]>@$");
  const auto isDecided = [&] { return hard.match(toBlock(text)) == 1; };
  {
    const SearchPurse purse(10'000'000);
    int searches = 0;
    while (isDecided() && searches < 100) ++searches;
    EXPECT_GT(searches, 1);
    EXPECT_LT(searches, 50);
    EXPECT_TRUE(SearchPurse::isEmpty());
    EXPECT_EQ(easy.match(toBlock(text)), 1);
  }
  EXPECT_TRUE(isDecided());
}
