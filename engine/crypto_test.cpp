/*
 * Checks ciphertext sizes, the layout of frames and the way back, with a fixed time stamp where a
 * frame is compared literally. Random parts are checked by their being different in two results.
 */
#include "engine/crypto.h"

#include <gtest/gtest.h>

namespace {

const STR text = "The text \xff of a report";

TEST(CryptoTest, PadsToWholeBlocks) {
  const Crypto::Key key = {1};
  const Crypto::Iv iv = {2};
  // Padding adds 1 to 16 bytes: 15 bytes fill one block, 16 need a second. A byte less than whole
  // blocks can't be deciphered.
  for (const auto& [length, coded] : {std::pair{0u, 16u}, {15u, 16u}, {16u, 32u}}) {
    const STR plain(length, 'x');
    const auto cipher = Crypto::aesEncrypt(plain.block(), key, iv);
    ASSERT_TRUE(cipher);
    EXPECT_EQ(cipher->size(), coded);
    EXPECT_EQ(Crypto::aesDecrypt(cipher->block(), key, iv), plain);
    EXPECT_FALSE(Crypto::aesDecrypt(cipher->block().first(coded - 1), key, iv));
  }
}

TEST(CryptoTest, FramesTellTheKey) {
  Crypto crypto(5, 99'999'999);
  EXPECT_EQ(crypto.frame(text.block())->substr(0, 12), "QWCH05f5e0ff");
  for (const size_t length : {31, 33}) EXPECT_FALSE(crypto.setAesDicoKey(STR(length, 'k').block(), 7));
  EXPECT_TRUE(crypto.frame(text.block())->starts_with("QWCH"));
  EXPECT_TRUE(crypto.setAesDicoKey(STR(32, 'k').block(), 0x107));
  const STR first = *crypto.frame(text.block()), second = *crypto.frame(text.block());
  EXPECT_EQ(first.substr(0, 5), "QWCA\7");
  // Marker and id, the vector, and the 22 bytes of text padded to 32.
  EXPECT_EQ(first.size(), 5u + 16 + 32);
  EXPECT_NE(first.substr(5, 16), second.substr(5, 16));
}

TEST(CryptoTest, FramedTextsAreReadBack) {
  const STR salted = *Crypto::aesEncryptQuenvel(text.block(), "id:", true, 5);
  EXPECT_TRUE(salted.starts_with("id:"));
  EXPECT_NE(salted, *Crypto::aesEncryptQuenvel(text.block(), "id:", true, 5));
  EXPECT_EQ(Crypto::aesDecryptQuenvel(salted.block(), 3, true, 5), text);
  // Read as if unsalted, the text still has the 8 bytes of salt in front.
  EXPECT_EQ(Crypto::aesDecryptQuenvel(salted.block(), 3, false, 5)->substr(8), text);

  STR plain = *Crypto::aesEncryptQuenvel(text.block(), nullptr, false, 5);
  // Line breaks inside the base64 are passed over.
  plain.insert(20, "\r\n");
  EXPECT_EQ(Crypto::aesDecryptQuenvel(plain.block(), 0, false, 5), text);

  EXPECT_FALSE(Crypto::aesDecryptQuenvel(salted.block(), 1000, true, 5));
  EXPECT_FALSE(Crypto::aesDecryptQuenvel(toBlock("MDVmNWUwZmY="), 0, false, 5));  // a time stamp alone
  const STR tooShort = *Crypto::aesEncryptQuenvel(toBlock("salt"), nullptr, false, 5);
  // 4 bytes can't hold a salt of 8.
  EXPECT_FALSE(Crypto::aesDecryptQuenvel(tooShort.block(), 0, true, 5));
}

}  // namespace
