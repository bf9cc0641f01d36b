// Message-IDs in which the recipient's address is hidden, so that a bounce tells who got the message.
#include "checks/messageid.h"
#include "core/compare.h"
#include "core/domainname.h"

namespace {

// Needs at least two characters in the block; the first gives the high four bits. It doesn't check
// that they are hexadecimal, so holdsShifted does that before.
uint8_t hexByte(TBLOCK digits) {
  return static_cast<uint8_t>(TBLOCK::Hexatable[digits[0]] << 4 | TBLOCK::Hexatable[digits[1]]);
}

// In hexadecimal, each byte raised by the first.
bool holdsShifted(TBLOCK id, TBLOCK address) {
  const TBLOCK digits = TBLOCK::BlockBeforeChar(id, '$');
  // Two digits for the offset and two for each byte: an address of 10 bytes needs 22. More digits
  // may follow, and are ignored.
  if (digits.len < 2 * uint64_t{address.len} + 2 || !digits.any(bitDigit) || !digits.any(bitUpper))
    return false;
  for (const uint8_t c : digits)
    if (!(BitChars[c] & bitDigit) && (c < 'A' || c > 'F')) return false;
  const uint8_t offset = hexByte(digits);
  for (uint32_t i = 0; i < address.len; ++i) {
    // The cast makes the difference wrap at 256: with offset F0, 'a' (61) is stored as 51, and 51
    // - F0 gives 61 again.
    const auto c = static_cast<uint8_t>(hexByte(digits.from(2 + 2 * i)) - offset);
    if (syntax::fold[c] != syntax::fold[address[i]]) return false;
  }
  return true;
}

// In base64 twice.
bool holdsEncoded(TBLOCK id, TBLOCK address) {
  constexpr uint32_t longest = 256;
  constexpr auto encodedLength = [](uint32_t n) { return (n + 2) / 3 * 4; };
  // Must come before the decoding, as it keeps both lengths within the buffers. 10 bytes take 16
  // characters once encoded and 24 twice.
  if (address.len > longest || id.len < encodedLength(encodedLength(address.len))) return false;
  uint8_t once[encodedLength(longest)], twice[longest];
  const auto onceLength = static_cast<int>(encodedLength(address.len)),
             length = static_cast<int>(address.len);
  return TBLOCK::BlockUnbase64Bytes(id, once, onceLength) &&
         TBLOCK::BlockUnbase64Bytes({encodedLength(address.len), once}, twice, length) &&
         syntax::equal({address.len, twice}, address);
}

}  // namespace

void checkRecipientInId(const TQXMSG& message, Evidence& evidence) {
  constexpr uint32_t shortest = 5;
  const TBLOCK address = message.mailboxes.firstRecipient.address;
  // An empty address would leave the loop in holdsShifted nothing to compare, and so fit any long
  // enough digits.
  if (address.len < shortest) return;
  const TBLOCK id = UserOf(message.header.hdrMessageId);
  if (holdsShifted(id, address)) evidence.add(300, "Pelvo");
  if (holdsEncoded(id, address)) evidence.add(300, "Pelvo2");
}
