/*
 * Sends texts through the coder and back, for both kinds of output, and fixes the order of the
 * letters with a short code. Damage must leave an empty result, not a partial one.
 */
#include "core/spamcause.h"

#include <gtest/gtest.h>

namespace {

std::string allBytes() {
  std::string bytes;
  // From i = 256 on the value is one ahead of the place: 1, at place 1 before, comes again at 256,
  // and 0 at 511.
  for (int i = 0; i < 512; ++i)
    bytes += static_cast<char>(i + i / 256);  // each once at an even, once at an odd place
  return bytes;
}

TEST(SpamCause, EveryByteComesBack) {
  const std::string text = allBytes();
  STR code, clear;
  QMSpamCause::Crypt(toBlock(text), code);
  EXPECT_EQ(code.size(), 2 * text.size());
  EXPECT_EQ(code.find_first_not_of("abcdefghijklmnopqrstuvwxyz"), std::string::npos);
  QMSpamCause::Uncrypt(code.block(), clear);
  EXPECT_EQ(clear, text);

  BLOCK codeBlock, clearBlock;
  CRP2::ClearToCode(text.data(), static_cast<uint32_t>(text.size()), codeBlock);
  EXPECT_EQ(codeBlock.block().view(), code);
  CRP2::CodeToClear(code.data(), codeBlock.length(), clearBlock);
  EXPECT_EQ(clearBlock.block().view(), text);
}

TEST(SpamCause, LettersSwapFromByteToByte) {
  // 'a' is 97 = 17 * 5 + 12.
  const char q = CRP2::kQuotient0 + 5, r = CRP2::kRemainder0 + 12;
  STR code("old");
  CRP2::ClearToCode("aa", code);
  EXPECT_EQ(code, (std::string{r, q, q, r}));
  static constexpr auto literal = CRP2::coded("aa");
  EXPECT_EQ(std::string(literal.begin(), literal.end()), code);
}

TEST(SpamCause, DamagedCodeGivesNothing) {
  STR code, clear;
  CRP2::ClearToCode("spam (300)", code);
  QMSpamCause::Uncrypt((code + "x").c_str(), clear);  // a single last letter doesn't count
  EXPECT_EQ(clear, "spam (300)");
  // 'A' and NUL lie below both alphabets and 'z' above both; 0xE9 is outside whether char is
  // signed or not.
  for (char wrong : {'A', 'z', '\0', '\xE9'}) {
    for (size_t at = 0; at < code.size(); ++at) {
      STR damaged = code;
      damaged[at] = wrong;
      // The block carries its length, so a NUL put into the code is checked as a letter, not taken
      // for the end.
      QMSpamCause::Uncrypt(damaged.block(), clear);
      EXPECT_EQ(clear, "") << at;
    }
  }
  clear = "old";
  QMSpamCause::Uncrypt(static_cast<const char*>(nullptr), clear);
  EXPECT_EQ(clear, "");
}

}  // namespace
