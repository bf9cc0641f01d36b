/*
 * Writes the screen header of a GIF file as one line: version, size, color table, sorting,
 * resolution, background and ratio.
 */
#include "fingerprints/media.h"
#include "toolkit/reader.h"

void describeGif(TBLOCK file, STR& shape) {
  shape = "GIF::";
  // The last byte used is at offset 12, so 13 are needed.
  if (file.len <= 12) return;
  const std::string_view screen = file.view().substr(3, 10);
  const auto number = [&](size_t i) { return std::to_string(static_cast<uint8_t>(screen[i])); };
  const auto flags = static_cast<uint8_t>(screen[7]);
  shape += screen.substr(0, 3);
  shape += ',' + std::to_string(numberAt<uint16_t>(screen.data() + 3));
  shape += 'x' + std::to_string(numberAt<uint16_t>(screen.data() + 5));
  shape += flags & 0x80 ? "/color(1):" : "/color(0):";
  // The lowest three bits are an exponent: 7 gives 2 << 7 = 256 colors.
  shape += std::to_string(2 << (flags & 7));
  if (flags & 8) shape += ",sort";
  shape += ",res(" + std::to_string(flags >> 4 & 7);
  shape += "),background(" + number(8) + "),ratio(" + number(9) + ')';
}
