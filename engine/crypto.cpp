/*
 * Enciphers and deciphers texts with AES-256-CBC and packs them with what the reader needs. Both
 * directions end in cipher(), which drives OpenSSL. A time key and its vector are computed from a
 * time stamp and a number that both ends know, so the frame carries the stamp and the reader
 * computes them again. frame() uses that key until setAesDicoKey() supplies another; from then on
 * it draws a random vector for each frame and sends it along.
 */
#include "engine/crypto.h"

#include <openssl/evp.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstdio>
#include <ctime>
#include <memory>

#include "core/block.h"
#include "network/openssluse.h"

namespace {

constexpr size_t kStampLength = 8, kSaltLength = 8;

// Bytes that follow from a seed, the same for every peer.
template <size_t N>
std::array<uint8_t, N> derivedBytes(uint64_t seed) {
  uint32_t x = static_cast<uint32_t>(seed), y = static_cast<uint32_t>(seed >> 32), z = 0, w = 0;
  const auto next = [&] {
    const uint32_t t = x ^ x << 11;
    x = y;
    y = z;
    z = w;
    w = w ^ w >> 19 ^ t ^ t >> 8;
    return x;
  };
  // next() returns the oldest word of the state: the first calls would give out the upper half of
  // the seed and then two zeros. Ten calls pass over them.
  for (int i = 0; i < 10; ++i) next();
  std::array<uint8_t, N> bytes;
  static_assert(N % 4 == 0);
  for (size_t i = 0; i < N; i += 4) {
    const uint32_t word = next();
    // Low byte first on any machine, so peers of different byte order get equal keys.
    for (size_t k = 0; k < 4; ++k) bytes[i + k] = static_cast<uint8_t>(word >> 8 * k);
  }
  return bytes;
}

template <size_t N>
bool fillRandomly(std::array<uint8_t, N>& bytes) {
  return !getentropy(bytes.data(), N);
}

template <size_t N>
TBLOCK viewOf(const std::array<uint8_t, N>& bytes) {
  return {N, bytes.data()};
}

// The time key and its initialisation vector.
Crypto::Key randAesKey(uint32_t ticTac, uint64_t mixing) {
  // Shifts bind before ^. Stamps 6 and 7 both give 3 here and so share a key; the vector changes
  // every 16 seconds.
  return derivedBytes<32>(ticTac >> 1 ^ mixing);
}

Crypto::Iv randAesIv(uint32_t ticTac, uint64_t mixing) {
  return derivedBytes<16>(ticTac >> 4 ^ mixing);
}

STR stampText(uint32_t ticTac) {
  char text[kStampLength + 1];
  std::snprintf(text, sizeof text, "%08x", ticTac);
  return text;
}

std::optional<STR> cipher(bool encrypts, TBLOCK text, const Crypto::Key& key, const Crypto::Iv& iv) {
  constexpr uint32_t block = 16;
  const OpensslUse openssl;
  // OpenSSL counts in int, and padding can add a whole block: 16 bytes become 32.
  if (!openssl || text.len > INT_MAX - block) return {};
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                EVP_CIPHER_CTX_free);
  STR out(text.len + block, 0);
  auto* const bytes = reinterpret_cast<uint8_t*>(out.data());
  int length = 0, last = 0;
  if (!context ||
      !EVP_CipherInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, key.data(), iv.data(), encrypts) ||
      !EVP_CipherUpdate(context.get(), bytes, &length, text.ptr, static_cast<int>(text.len)) ||
      !EVP_CipherFinal_ex(context.get(), bytes + length, &last))
    return {};
  // Drops the room that wasn't needed. When deciphering, a text that isn't whole blocks or ends in
  // wrong padding has failed in EVP_CipherFinal_ex before.
  out.resize(static_cast<size_t>(length + last));
  return out;
}

}  // namespace

Crypto::Crypto(uint64_t mixing, uint32_t ticTac)
    : aesTicTac_(ticTac), aesKey_(randAesKey(ticTac, mixing)), aesIv_(randAesIv(ticTac, mixing)) {}

bool Crypto::setAesDicoKey(TBLOCK key, int32_t id) {
  if (key.len != aesDicoKey_.size()) return false;
  std::copy(key.begin(), key.end(), aesDicoKey_.begin());
  aesIdKeyInUse_ = id;
  return true;
}

std::optional<STR> Crypto::frame(TBLOCK text) const {
  if (!aesIdKeyInUse_) {
    const std::optional<STR> coded = aesEncrypt(text, aesKey_, aesIv_);
    return coded ? "QWCH" + stampText(aesTicTac_) + *coded : STR(text);
  }
  Iv iv;
  if (!fillRandomly(iv)) return {};
  const std::optional<STR> coded = aesEncrypt(text, aesDicoKey_, iv);
  if (!coded) return {};
  STR framed = "QWCA";
  // One byte of the id: 0x107 is sent as 7.
  framed += static_cast<char>(aesIdKeyInUse_);
  framed.add(viewOf(iv));
  framed += *coded;
  return framed;
}

std::optional<STR> Crypto::aesEncrypt(TBLOCK text, const Key& key, const Iv& iv) {
  return cipher(true, text, key, iv);
}

std::optional<STR> Crypto::aesDecrypt(TBLOCK text, const Key& key, const Iv& iv) {
  return cipher(false, text, key, iv);
}

std::optional<STR> Crypto::aesEncryptQuenvel(TBLOCK text, const char* prefix, bool salted, uint64_t mixing) {
  // Read once, so that the stamp, the key and the vector belong to the same second.
  const auto now = static_cast<uint32_t>(time(nullptr));
  STR plain;
  if (salted) {
    std::array<uint8_t, kSaltLength> salt;
    if (!fillRandomly(salt)) return {};
    plain.add(viewOf(salt));
  }
  plain.add(text);
  const std::optional<STR> coded = aesEncrypt(plain.block(), randAesKey(now, mixing), randAesIv(now, mixing));
  if (!coded) return {};
  BLOCK frame;
  frame.add(stampText(now).block());
  frame.add(coded->block());
  return STR(prefix) + STR(frame.encode64().block());
}

std::optional<STR> Crypto::aesDecryptQuenvel(TBLOCK text, uint32_t skip, bool salted, uint64_t mixing) {
  text = text.from(skip);
  STR decoded(text.len, 0);
  WBLOCK frame = writable(decoded);
  TBLOCK::BlockUnbase64(text, frame, true);

  const std::string_view stamp = frame.first(kStampLength).view();
  uint32_t ticTac = 0;
  const auto [end, error] = std::from_chars(stamp.data(), stamp.data() + stamp.size(), ticTac, 16);
  // Something must follow the stamp, and each of its 8 characters must be a hexadecimal digit, as
  // from_chars stops at the first other one. 8 digits can't overflow 32 bits.
  if (frame.len <= kStampLength || end != stamp.data() + stamp.size()) return {};
  std::optional<STR> plain =
      aesDecrypt(frame.from(kStampLength), randAesKey(ticTac, mixing), randAesIv(ticTac, mixing));
  if (plain && salted) {
    if (plain->size() < kSaltLength) return {};
    plain->erase(0, kSaltLength);
  }
  return plain;
}
