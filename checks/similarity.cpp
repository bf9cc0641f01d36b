// Near copies of known mailings, by the fingerprint of the body.
#include <cstring>

#include "checks/checks.h"

namespace {

constexpr uint32_t kGroups = 64, kGroupLength = 8;  // hexadecimal digits

// A similarity from 0 to 1 as a whole number of steps, so that every machine compares alike.
constexpr uint32_t kSteps = 1'000'000;

// Reads "0.85"; 0 for what is no similarity.
uint32_t readRate(TBLOCK text) {
  const TBLOCK whole = TBLOCK::BlockBeforeChar(text, '.');
  if (whole.len > 1 || !whole.all(bitDigit) || !text.all(bitDigit) || (whole.empty() && text.empty()))
    return 0;
  uint32_t rate = whole.empty() ? 0 : (whole.front() - uint32_t{'0'}) * kSteps;
  for (uint32_t i = 0, step = kSteps / 10; i < text.len && step; ++i, step /= 10)
    rate += (text[i] - uint32_t{'0'}) * step;
  return rate <= kSteps ? rate : 0;
}

// A group of digits whatever their case.
uint64_t groupAt(TBLOCK fingerprint, uint32_t group) {
  constexpr uint64_t smallLetters = 0x2020202020202020;
  uint64_t digits;
  std::memcpy(&digits, fingerprint.ptr + group * kGroupLength, sizeof digits);
  return digits | smallLetters;
}

// Groups that are 0 in both tell nothing.
bool isSimilar(TBLOCK a, TBLOCK b, uint32_t rate) {
  constexpr uint64_t zero = 0x3030303030303030;
  uint32_t equal = 0, empty = 0;
  for (uint32_t i = 0; i < kGroups; ++i) {
    const uint64_t digits = groupAt(a, i);
    if (digits != groupAt(b, i)) continue;
    ++(digits == zero ? empty : equal);
  }
  return equal && uint64_t{equal} * kSteps >= uint64_t{rate} * (kGroups - empty);
}

// The first line "name:rate:fingerprint" that is similar enough.
const TQKLINE* matchFirstNamedLoSeHa_with_simrate(const HSTUFF& dico, const TQKSECTION* section,
                                                  TBLOCK fingerprint, TBLOCK& name) {
  if (fingerprint.len != kGroups * kGroupLength) return nullptr;
  for (const TQKLINE& line : dico.lines(section)) {
    TBLOCK listed = dico.lineText(line);
    name = TBLOCK::BlockBeforeChar(listed, ':', true);
    const uint32_t rate = readRate(TBLOCK::BlockBeforeChar(listed, ':', true));
    if (!name.empty() && rate && listed.len == fingerprint.len && isSimilar(fingerprint, listed, rate))
      return &line;
  }
  return nullptr;
}

}  // namespace

void checkLoSeHa(const TQXMSG& message, Evidence& evidence) {
  const TQKSECTION* section = message.dico->sectionByName("LoSeHa");
  if (!section || section->kind != kwStrings || message.rules.hold("No-LoSeHa")) return;
  TBLOCK name;
  if (const TQKLINE* line = matchFirstNamedLoSeHa_with_simrate(message.dico.index(), section,
                                                               message.fingerprint().block(), name))
    evidence.add(line->score, "$LoSeHa " + std::string(name.view()));
}
