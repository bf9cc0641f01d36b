/*
 * Wraps one hand-made stream in a compound file, parses it and compares the flags and the
 * encryption that come out. The first test keeps the layout sound and varies algorithm and key
 * size; the second varies which stream is there and what it holds.
 */
#include "office/encryption.h"

#include <gtest/gtest.h>

#include "office/testcompound.h"

namespace {

using C = CompoundFlag;
using E = EncryptionFlag;

// The standard way's parameters.
std::string info(uint32_t algorithm, uint32_t keySize) {
  // 12 bytes of versions, header flags and header size, then eight header fields of 4 bytes each.
  // The algorithm is the third of them, at 12 + 8 = 20, and the key size the fifth, at 12 + 16 =
  // 28.
  std::string bytes(12 + 32, '\0');
  put(bytes, 0, uint16_t{3});
  put(bytes, 2, uint16_t{2});
  put(bytes, 20, algorithm);
  put(bytes, 28, keySize);
  bytes += std::string("C\0S\0P\0\0\0", 8) + std::string(40, 'v') + "hash";
  // The name fills 44 to 51, so the verifier starts here with the salt size. After 16 bytes of
  // salt and 16 of verifier comes the hash size, at 52 + 4 + 32 = 88, and the hash itself at 92.
  put(bytes, 52, 16);
  put(bytes, 88, 20);
  return bytes;
}

TEST(Encryption, ReadsTheStandardWay) {
  const struct {
    uint32_t algorithm, keySize;
    FlagSet<E> flags;
  } cases[] = {
      {0x660E, 128, E::aes128BitEncryption},
      {0x660E, 256, {E::aes128BitEncryption, E::invalidKeySizeAes128BitEncryptionHeader}},
      {0x660F, 192, E::aes192BitEncryption},
      {0x6610, 256, E::aes256BitEncryption},
      {0x6801, 40, E::rc4Encryption},
      {0x6801, 129, {E::rc4Encryption, E::invalidKeySizeRc4EncryptionHeader}},
      {1, 100, E::invalidAlgorithmIdEncryptionHeader},
      {1, 200, {E::invalidAlgorithmIdEncryptionHeader, E::invalidKeySizeEncryptionHeader}},
  };
  for (const auto& c : cases) {
    const auto document = parseCompound(withStream(u"EncryptionInfo", info(c.algorithm, c.keySize))).document;
    EXPECT_EQ(document->flags, C::encryptedFile | FlagSet(C::missingStreamSummaryInformation));
    ASSERT_TRUE(document->encryption);
    EXPECT_EQ(document->encryption->flags, c.flags) << c.algorithm << ' ' << c.keySize;
    EXPECT_EQ(document->encryption->header.cspName, std::string("C\0S\0P\0\0\0", 8));
    EXPECT_EQ(document->encryption->verifier.encryptedHash, "hash");
  }
}

TEST(Encryption, IsToldByStreams) {
  const std::string descriptor = R"(<?xml version="1.0"?><encryption xmlns="x"><keyData/></encryption>)";
  const auto currentUser = [](uint32_t token) {
    std::string atom(20, '\0');
    put(atom, 2, uint16_t{0x0FF6});
    put(atom, 8, 20);
    put(atom, 12, token);
    return atom;
  };
  const struct {
    std::u16string_view name;
    std::string stream;
    FlagSet<C> flags;
    bool read = false;
  } cases[] = {
      {u"EncryptionInfo", descriptor, {C::encryptedFile, C::encryptedOoxmlDocument}},
      {u"EncryptionInfo", "", C::encryptedFile},
      {u"EncryptionInfo", info(0, 0).substr(0, 50), {C::encryptedFile, C::invalidEncryption}, true},
      {u"EncryptionSummary", "", C::encryptedFile},
      {u"Current User", "", {}},
      {u"Current User", currentUser(0xE391C05F), {}},
      {u"Current User", currentUser(0xF3D1C4DF), C::encryptedFile},
      {u"Current User", currentUser(0xF3D1C4DF).substr(0, 12), C::invalidEncryption},
  };
  // The info cut to 50 bytes ends inside the name, before its terminator: it is flagged as
  // invalid, yet an encryption is still expected in the document.
  for (const auto& c : cases) {
    const auto document = parseCompound(withStream(c.name, c.stream)).document;
    // The summary information is missing in these files too, so the flag is cleared here rather
    // than repeated in each case.
    document->flags.set(C::missingStreamSummaryInformation, false);
    EXPECT_EQ(document->flags, c.flags) << c.stream;
    EXPECT_EQ(document->encryption.has_value(), c.read);
  }
}

}  // namespace
