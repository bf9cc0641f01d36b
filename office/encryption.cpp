/*
 * Decides whether a compound document is encrypted and, where its parameters are stored in binary
 * form, reads and checks them. readEncryption asks several signs in turn: the summary, the
 * EncryptionInfo stream, the EncryptionSummary stream and at last a presentation's user record. It
 * needs the directory and the summary to be filled before. Odd parameters set flags in the
 * encryption info, whereas a stream that can't be read sets invalidEncryption on the document.
 */
#include "office/encryption.h"

#include <algorithm>

#include "office/compound.h"
#include "office/patterns.h"
#include "toolkit/reader.h"

namespace {

enum Algorithm : uint32_t { kAes128 = 0x660E, kAes192 = 0x660F, kAes256 = 0x6610, kRc4 = 0x6801 };

// Copies just after all 16 bytes were read, so a short stream leaves out as it was.
bool readBytes(Reader& in, std::array<uint8_t, 16>& out) {
  std::string_view bytes;
  if (!in.read(bytes, out.size())) return false;
  std::copy(bytes.begin(), bytes.end(), out.begin());
  return true;
}

bool readHeader(Reader& in, encryption_header_s& header) {
  // Eight fields of 4 bytes. The list below follows their order in the stream, so it can't be
  // rearranged.
  if (in.left() < 32) return false;
  for (uint32_t* value : {&header.flags, &header.sizeExtra, &header.algorithmId, &header.hashAlgorithmId,
                          &header.keySize, &header.providerType, &header.reserved1, &header.reserved2})
    if (!in.read(*value)) return false;
  std::string_view name;
  // The name has no stored length here. The verifier is read from right behind it, so a wrong size
  // would shift all that follows.
  if (!in.read(name, utf16Size(in.rest(), true))) return false;
  header.cspName = name;
  return true;
}

bool readVerifier(Reader& in, encryption_verifier_s& verifier) {
  // The fixed part: 4 + 16 + 16 + 4 bytes. The hash behind it varies in length.
  if (in.left() < 40) return false;
  std::string_view hash;
  if (!in.read(verifier.saltSize) || !readBytes(in, verifier.salt) ||
      !readBytes(in, verifier.encryptedVerifier) || !in.read(verifier.hashSize) ||
      !in.read(hash, utf16Size(in.rest(), false)))
    return false;
  verifier.encryptedHash = hash;
  return true;
}

// Rejects nothing: values out of range are flagged and stay in info as read. More than one flag
// may be set.
void checkParameters(encryption_info_s& info) {
  const auto flagIf = [&info](bool condition, EncryptionFlag flag) {
    if (condition) info.flags.set(flag);
  };
  flagIf(info.majorVersion < 2 || info.majorVersion > 4, EncryptionFlag::invalidMajorVersionEncryptionInfo);
  flagIf(info.minorVersion != 2, EncryptionFlag::invalidMinorVersionEncryptionInfo);
  flagIf(info.header.sizeExtra, EncryptionFlag::invalidSizeExtraEncryptionHeader);

  const uint32_t size = info.header.keySize;
  // Both ends are allowed. Used for RC4 and again for unknown algorithms.
  const bool rc4Size = size >= 40 && size <= 128;
  switch (info.header.algorithmId) {
    case kRc4:
      info.flags.set(EncryptionFlag::rc4Encryption);
      flagIf(!rc4Size, EncryptionFlag::invalidKeySizeRc4EncryptionHeader);
      break;
    case kAes128:
      info.flags.set(EncryptionFlag::aes128BitEncryption);
      flagIf(size != 128, EncryptionFlag::invalidKeySizeAes128BitEncryptionHeader);
      break;
    case kAes192:
      info.flags.set(EncryptionFlag::aes192BitEncryption);
      flagIf(size != 192, EncryptionFlag::invalidKeySizeAes192BitEncryptionHeader);
      break;
    case kAes256:
      info.flags.set(EncryptionFlag::aes256BitEncryption);
      flagIf(size != 256, EncryptionFlag::invalidKeySizeAes256BitEncryptionHeader);
      break;
    default:
      info.flags.set(EncryptionFlag::invalidAlgorithmIdEncryptionHeader);
      // Without a known algorithm, a size is accepted if it would suit one of them: 64 and 192
      // pass, 200 is flagged.
      flagIf(!rc4Size && size != 192 && size != 256, EncryptionFlag::invalidKeySizeEncryptionHeader);
  }
  // The salt was read as 16 bytes whatever this field says, so another value contradicts the
  // layout.
  flagIf(info.verifier.saltSize != 16, EncryptionFlag::invalidSaltSizeEncryptionVerifier);
  flagIf(info.verifier.hashSize != 20 && info.verifier.hashSize != 32,
         EncryptionFlag::invalidHashSizeEncryptionVerifier);
}

// False when the stream is malformed.
bool readInfo(std::string_view stream, encryption_info_s& info) {
  Reader in(stream);
  if (stream.size() < 12 || !in.read(info.majorVersion) || !in.read(info.minorVersion) ||
      !in.read(info.headerFlags) || !in.read(info.headerSize) || !readHeader(in, info.header) ||
      !readVerifier(in, info.verifier))
    return false;
  // Reached just when all fields were read; a cut stream gets no parameter flags.
  checkParameters(info);
  return true;
}

// Whether the stream describes a newer way in XML. Such texts are short, and looking through megabytes of
// hostile lines would take seconds.
bool isDescriptor(std::string_view stream) {
  // A descriptor that starts beyond the first 65536 bytes isn't found.
  constexpr size_t kMost = 64 * 1024;
  return office_regexp_get(OfficePattern::encryptedOoxml).find(stream.substr(0, kMost)).has_value();
}

// Whether a presentation's record of its last user says that it is encrypted; false when it is malformed.
bool readCurrentUser(std::string_view stream, bool& encrypted) {
  constexpr uint16_t kCurrentUserAtom = 0x0FF6;
  constexpr uint32_t kAtomSize = 20, kEncryptedToken = 0xF3D1C4DF;
  Reader in(stream);
  uint32_t token;
  if (!in.expect<uint16_t>(0) || !in.expect<uint16_t>(kCurrentUserAtom) || !in.skip(4) ||
      !in.expect<uint32_t>(kAtomSize) || !in.read(token))
    return false;
  encrypted = token == kEncryptedToken;
  return true;
}

}  // namespace

void readEncryption(compound_document_s& document) {
  const auto flag = [&document](CompoundFlag f) { document.flags.set(f); };
  // This sign doesn't end the search: EncryptionInfo is still read for its details, and the flag
  // matters again further down.
  if (document.summary && document.summary->docSecurity == summary_information_s::kPasswordProtected)
    flag(CompoundFlag::encryptedFile);

  const compound_dir_entry_s* root = document.directory.root;
  if (!root) return;
  if (const auto* entry = root->findChild("EncryptionInfo", EntryType::stream)) {
    flag(CompoundFlag::encryptedFile);
    // An empty stream still means encrypted, but not invalid.
    if (!entry->streamSize) return;
    // The XML form has to be ruled out first, or its text would be read as binary fields.
    // emplace() runs before readInfo, so after a failure the fields read until then remain;
    // without data no info is made.
    if (entry->stream && isDescriptor(*entry->stream))
      flag(CompoundFlag::encryptedOoxmlDocument);  // described in XML, which isn't read
    else if (!entry->hasData() || !readInfo(*entry->stream, document.encryption.emplace()))
      flag(CompoundFlag::invalidEncryption);
    return;
  }
  // Reached without EncryptionInfo. If the summary has already told, the signs below could add
  // nothing but a complaint about a malformed user record.
  if (document.flags.has(CompoundFlag::encryptedFile)) return;

  // Being there is enough; its contents aren't read.
  if (root->findChild("EncryptionSummary", EntryType::stream)) {
    flag(CompoundFlag::encryptedFile);
  } else if (const auto* entry = root->findChild("Current User", EntryType::stream);
             entry && entry->streamSize) {
    // Starts as false, so a malformed record sets invalidEncryption without calling the file
    // encrypted.
    bool encrypted = false;
    if (!entry->stream || !readCurrentUser(*entry->stream, encrypted)) flag(CompoundFlag::invalidEncryption);
    if (encrypted) flag(CompoundFlag::encryptedFile);
  }
}
