/*
 * Checks the accounts of purses with small payments first, then with real searches and copies.
 * Work runs in spendOn, which opens the purse for the static calls and turns Empty into false;
 * left() then tells what was paid.
 */
#include "core/purse.h"

#include <gtest/gtest.h>

#include <functional>

#include "core/block.h"
#include "core/compare.h"
#include "core/str.h"

TEST(Purse, PaysUpToItsEndOnly) {
  Purse purse(100);
  int steps = 0;
  EXPECT_FALSE(purse.spendOn([&] {
    for (;; ++steps) Purse::pay(30);
  }));
  // Three payments leave 10. The fourth takes these and throws before `++steps` is reached.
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
    // tellShort marks only the open inner purse, so the outer spendOn stays true.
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
  // 3100 less the fee of 1000 is 2100; the first half, 1050, is used up. A second fee leaves 50,
  // whose half of 25 is just enough, so 25 remain.
  EXPECT_EQ(purse.left(), (100 + 2 * Purse::kForAnalysis) / 2 - Purse::kForAnalysis - 25);
  // The fee of 1000 finds only 25 and throws before the inner analysis starts.
  EXPECT_FALSE(purse.spendOn([] { Purse::payHalfFor([] { FAIL() << "there is nothing left"; }); }));
}

TEST(Purse, OfATextPaysForWhatIsLong) {
  const STR page(std::string(1'000'000, 'a')), word(std::string(60, 'b'));
  const STR nearly(std::string(500'000, 'a') + 'b' + std::string(499'990, 'a'));
  const struct {
    const char* what;
    std::function<void()> work;
    uint64_t least;
  } cases[] = {
      {"a search", [&] { TBLOCK::FindFolded(page.block(), word.block()); }, 250'000},
      {"one that nearly finds", [&] { syntax::find(page.block(), nearly.block()); }, 1'000'000},
      {"a copy", [&] { STR copy(page.block()); }, 4'000'000},
      {"one that grows", [&] { BLOCK().add(page.block()); }, 4'000'000},
  };
  for (const auto& c : cases) {
    Purse purse = Purse::forText(100'000'000), files(10);
    EXPECT_TRUE(purse.spendOn([&] {
      c.work();
      files.spendOn(c.work);  // there the reader pays
    }));
    EXPECT_GE(100'000'000 - purse.left(), c.least) << c.what;
    EXPECT_LT(100'000'000 - purse.left(), 4 * c.least) << c.what;
    EXPECT_EQ(files.left(), 10u) << c.what;
  }
  Purse purse = Purse::forText(10);
  EXPECT_TRUE(purse.spendOn([&] {
    // 60 bytes are below kShortCopy and kShortSearch, so a hundred rounds cost the purse of 10
    // nothing.
    for (int i = 0; i < 100; ++i) STR(word.block()), TBLOCK::FindFolded(word.block(), word.block());
  }));
}
