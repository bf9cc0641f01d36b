/*
 * Collects input of any size into blocks of 64 bytes: what is left over waits in pending_ until a
 * later add() or the padding of finalize() completes it. The hexadecimal digits, written last,
 * close the object for both.
 */
#include "core/md5.h"

#include <algorithm>

bool MD5::add(const uint8_t* data, uint32_t n) {
  if (hex_[0]) return false;
  if (!data) n = 0;
  const uint32_t pending = count_ % 64;
  count_ += n;
  if (pending) {
    const uint32_t fill = std::min(n, 64 - pending);
    std::copy_n(data, fill, pending_.data() + pending);
    data += fill, n -= fill;
    if (pending + fill < 64) return true;
    transform(state_, pending_.data());
  }
  for (; n >= 64; data += 64, n -= 64) transform(state_, data);
  std::copy_n(data, n, pending_.data());
  return true;
}

bool MD5::finalize() {
  if (hex_[0]) return false;
  static constexpr uint8_t padding[64] = {0x80};
  uint8_t bits[8];
  // Taken before the padding, which add() counts too.
  for (uint32_t i = 0; i < 8; ++i) bits[i] = static_cast<uint8_t>(count_ * 8 >> (8 * i));
  // Fills up to 56 bytes modulo 64, leaving room for the length: 55 pending bytes take 1, 56 take
  // 64.
  add(padding, 1 + (119 - count_ % 64) % 64);
  add(bits, sizeof bits);
  digest_ = bytes(state_);
  for (uint32_t i = 0; i < 16; ++i) {
    hex_[2 * i] = "0123456789ABCDEF"[digest_[i] >> 4];
    hex_[2 * i + 1] = "0123456789ABCDEF"[digest_[i] & 15];
  }
  return true;
}

const uint8_t* MD5::get() const {
  return hex_[0] ? digest_.data() : nullptr;
}

const char* MD5::toString() const {
  return hex_[0] ? hex_ : nullptr;
}

std::string MD5::hex(TBLOCK b) {
  MD5 md5;
  md5.add(b);
  md5.finalize();
  return md5.toString();
}

const char* MD5::GetSignature() {
  return "Ostrel: MD5 message digest (RFC 1321), of no input bytes: D41D8CD98F00B204E9800998ECF8427E";
}
