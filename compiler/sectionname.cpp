/*
 * Folds a run-time name to lower case and digests it as the header does literals, so both match.
 */
#include "compiler/sectionname.h"

SectionName::SectionName(TBLOCK name) {
  constexpr uint32_t kMaxLength = 2048;
  if (name.empty() || name.len > kMaxLength) return;
  std::array<uint8_t, kMaxLength> folded;
  for (uint32_t i = 0; i < name.len; ++i) folded[i] = TBLOCK::LowerConvTable[name[i]];
  digest_ = MD5::digest(folded.data(), name.len);
  valid_ = true;
}
