/*
 * Turns each byte into two letters and back. The overloads for STR and BLOCK size the output
 * first, then encode or decode fills it in one pass; those without a length measure the text up to
 * its first NUL and take null as empty. A decoder that meets a wrong letter empties what it has
 * written, so that no partial text is left.
 */
#include "core/spamcause.h"

namespace {

void encode(const char* text, uint32_t n, char* out) {
  for (uint32_t i = 0; i < n; ++i, out += 2) {
    const auto pair = CRP2::letters(static_cast<uint8_t>(text[i]), i % 2);
    out[0] = pair[0], out[1] = pair[1];
  }
}

// Writes `bytes` bytes; false at a letter outside its alphabet.
bool decode(const char* code, uint32_t bytes, char* out) {
  for (uint32_t i = 0; i < bytes; ++i, code += 2) {
    // Even places hold the remainder first: "pn" at place 0 is q = 6 and r = 13, so 17 * 6 + 13 =
    // 115, an 's'.
    const int q = code[i % 2 ? 0 : 1] - CRP2::kQuotient0, r = code[i % 2 ? 1 : 0] - CRP2::kRemainder0;
    if (q < 0 || q > 15 || r < 0 || r > 16) return false;
    out[i] = static_cast<char>(17 * q + r);
  }
  return true;
}

// Makes out n bytes long and returns them.
char* resize(BLOCK& out, uint64_t n) {
  out.empty();
  // A text of 2^31 bytes would need 2^32 letters, more than a 32-bit length can tell.
  if (n > UINT32_MAX || (n > out.capacity() && !out.addSpace(static_cast<uint32_t>(n - out.capacity())))) {
    return nullptr;
  }
  // Gives the block its length with whatever its memory holds; the caller overwrites it.
  out.add(out.data(), static_cast<uint32_t>(n));
  return reinterpret_cast<char*>(out.data());
}

uint32_t lengthOf(const char* s) {
  return s ? static_cast<uint32_t>(std::strlen(s)) : 0;
}

}  // namespace

char* CRP2::ClearToCode(const char* text, uint32_t n, STR& out) {
  out.resize(size_t{n} * 2);
  encode(text, n, out.data());
  return out.data();
}

char* CRP2::ClearToCode(const char* text, STR& out) {
  return ClearToCode(text, lengthOf(text), out);
}

uint8_t* CRP2::ClearToCode(const char* text, uint32_t n, BLOCK& out) {
  if (char* code = resize(out, uint64_t{n} * 2)) encode(text, n, code);
  return out.data();
}

char* CRP2::CodeToClear(const char* code, uint32_t n, STR& out) {
  out.resize(n / 2);
  if (!decode(code, n / 2, out.data())) out.clear();
  return out.data();
}

char* CRP2::CodeToClear(const char* code, STR& out) {
  return CodeToClear(code, lengthOf(code), out);
}

uint8_t* CRP2::CodeToClear(const char* code, uint32_t n, BLOCK& out) {
  char* text = resize(out, n / 2);
  if (text && !decode(code, n / 2, text)) out.empty();
  return out.data();
}

void QMSpamCause::Crypt(TBLOCK text, STR& out) {
  CRP2::ClearToCode(text.view().data(), static_cast<uint32_t>(text.view().size()), out);
}

void QMSpamCause::Uncrypt(TBLOCK code, STR& out) {
  CRP2::CodeToClear(code.view().data(), static_cast<uint32_t>(code.view().size()), out);
}

void QMSpamCause::Uncrypt(const char* code, STR& out) {
  CRP2::CodeToClear(code, out);
}
