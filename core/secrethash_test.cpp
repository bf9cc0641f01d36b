#include "core/secrethash.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(SecretHash, IsThePolynomialOfTheFoldedText) {
  const std::string zero(1, '\0');
  const uint64_t point = secretHash(toBlock(zero), TBLOCK::NoConvTable);
  std::string text;
  uint64_t expected = 1;
  for (int i = 0; i < 1000; ++i) {
    text += static_cast<char>(i * 7);
    expected = (expected * point + TBLOCK::LowerConvTable[static_cast<uint8_t>(text.back())]) % 0x7FFFFFFF;
    ASSERT_EQ(secretHash(toBlock(text), TBLOCK::LowerConvTable), expected) << i;
  }
}

}  // namespace
