// How a document is encrypted. Nothing is decrypted.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "core/flagset.h"

enum class EncryptionFlag {
  rc4Encryption,
  aes128BitEncryption,
  aes192BitEncryption,
  aes256BitEncryption,
  invalidMajorVersionEncryptionInfo,
  invalidMinorVersionEncryptionInfo,
  invalidSizeExtraEncryptionHeader,
  invalidAlgorithmIdEncryptionHeader,
  invalidKeySizeEncryptionHeader,
  invalidKeySizeRc4EncryptionHeader,
  invalidKeySizeAes128BitEncryptionHeader,
  invalidKeySizeAes192BitEncryptionHeader,
  invalidKeySizeAes256BitEncryptionHeader,
  invalidSaltSizeEncryptionVerifier,
  invalidHashSizeEncryptionVerifier,
};

struct encryption_header_s {
  uint32_t flags = 0, sizeExtra = 0, algorithmId = 0, hashAlgorithmId = 0, keySize = 0, providerType = 0;
  uint32_t reserved1 = 0, reserved2 = 0;
  std::string cspName;  // UTF-16 with its terminator
};

struct encryption_verifier_s {
  uint32_t saltSize = 0;
  std::array<uint8_t, 16> salt{}, encryptedVerifier{};
  uint32_t hashSize = 0;
  std::string encryptedHash;
};

struct encryption_info_s {
  uint16_t majorVersion = 0, minorVersion = 0;
  uint32_t headerFlags = 0, headerSize = 0;
  encryption_header_s header;
  encryption_verifier_s verifier;
  FlagSet<EncryptionFlag> flags;
};

struct compound_document_s;

// Tells by flags whether the document is encrypted, and reads how, if it is the standard way. Needs the
// document's summary information.
void readEncryption(compound_document_s& document);
