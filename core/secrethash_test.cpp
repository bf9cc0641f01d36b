/*
 * Recomputes the hash with full reductions for texts of 1 to 300 bytes, as a check on secretHash's
 * partial ones.
 */
#include "core/secrethash.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(SecretHash, IsThePolynomialOfTheFoldedText) {
  const std::string zero(1, '\0');
  // One NUL gives (1 + 0) * point, which is below the prime: the hash is the point itself.
  const uint64_t point = secretHash(toBlock(zero), TBLOCK::NoConvTable);
  std::string text;
  for (int i = 0; i < 300; ++i) {
    text += static_cast<char>(i * 7);
    uint64_t expected = text.size();
    for (size_t place = 0; place < text.size();) {
      uint64_t term = 0;
      for (size_t n = text.size() - place < 3 ? 1 : 3, k = 0; k < n; ++k)
        term |= uint64_t{TBLOCK::LowerConvTable[static_cast<uint8_t>(text[place++])]} << 8 * k;
      expected = (expected + term) % 0x7FFFFFFF * point % 0x7FFFFFFF;
    }
    ASSERT_EQ(secretHash(toBlock(text), TBLOCK::LowerConvTable), expected) << i;
  }
}

}  // namespace
