#include "toolkit/purse.h"

#include <gtest/gtest.h>

TEST(Purse, PaysUpToItsEndOnly) {
  Purse purse(100);
  int steps = 0;
  EXPECT_FALSE(purse.spendOn([&] {
    for (;; ++steps) Purse::pay(30);
  }));
  EXPECT_EQ(steps, 3);
  EXPECT_EQ(purse.left(), 0u);
  Purse::pay(1000);  // nothing is open any more
}

TEST(Purse, TakesOfTheCommonOneWhatIsAboveItsOwn) {
  Purse common(100);
  {
    Purse first(common, 50);
    EXPECT_TRUE(first.spendOn([] { Purse::pay(60); }));
    EXPECT_EQ(first.left(), 90u);
  }
  EXPECT_EQ(common.left(), 90u);
  Purse second(common, 10);
  EXPECT_FALSE(second.spendOn([] { Purse::pay(101); }));
  EXPECT_EQ(common.left(), 0u);
}

TEST(Purse, IsShortWhenToldSo) {
  Purse purse(10'000);
  EXPECT_TRUE(purse.spendOn([] {
    EXPECT_TRUE(Purse::isOpen());
    EXPECT_FALSE(Purse::payHalfFor([] { Purse::tellShort(); }));
  }));
  EXPECT_FALSE(Purse::isOpen());
}

TEST(Purse, LeavesHalfBesideAnInnerDocument) {
  Purse purse(100 + 3 * Purse::kForAnalysis);
  EXPECT_TRUE(purse.spendOn([] {
    EXPECT_FALSE(Purse::payHalfFor([] { Purse::pay(10'000); }));
    EXPECT_TRUE(Purse::payHalfFor([] { Purse::pay(25); }));
  }));
  EXPECT_EQ(purse.left(), (100 + 2 * Purse::kForAnalysis) / 2 - Purse::kForAnalysis - 25);
  EXPECT_FALSE(purse.spendOn([] { Purse::payHalfFor([] { FAIL() << "there is nothing left"; }); }));
}
