// Crypto: AES-256-CBC for the statistics report.
//
// A time key follows from a time stamp, which goes with the text, and from a number that both ends share. It
// keeps reports from being read in passing and is no secret: for one the dictionary gives a key.
//
// Frames: "QWCH", the time stamp in 8 hexadecimal digits, the ciphertext; or "QWCA", the id of the secret key
// in one byte, the initialisation vector, the ciphertext.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "core/str.h"

class Crypto {
 public:
  using Key = std::array<uint8_t, 32>;
  using Iv = std::array<uint8_t, 16>;

  // Uses the time key of this time stamp, in seconds.
  explicit Crypto(uint64_t mixing = 0, uint32_t ticTac = 0);
  // Uses a secret key from now on, which peers know by its id, above 0. False, nothing changed, unless it has
  // 32 bytes.
  bool setAesDicoKey(TBLOCK key, int32_t id);

  // The text enciphered, behind what a peer with the same keys needs to read it. Nothing when a secret key
  // can't be applied; a text that only wants a time key then stays plain.
  std::optional<STR> frame(TBLOCK text) const;

  static std::optional<STR> aesEncrypt(TBLOCK text, const Key& key, const Iv& iv);
  static std::optional<STR> aesDecrypt(TBLOCK text, const Key& key, const Iv& iv);

  // For other programs: a text under the time key of this moment as base64 behind a prefix, and back: the
  // reader skips as many characters. A salt makes equal texts differ; both ends must agree on it.
  static std::optional<STR> aesEncryptQuenvel(TBLOCK text, const char* prefix, bool salted, uint64_t mixing);
  static std::optional<STR> aesDecryptQuenvel(TBLOCK text, uint32_t skip, bool salted, uint64_t mixing);

 private:
  uint32_t aesTicTac_;
  Key aesKey_, aesDicoKey_ = {};
  Iv aesIv_;
  int32_t aesIdKeyInUse_ = 0;  // 0: the time key
};
