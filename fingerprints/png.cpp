/*
 * Writes the layout of a PNG as text: the chunk types in their order with their lengths, or with
 * the value where a chunk has one or four bytes, and the header's fields in full. Reading stops at
 * the first unsound chunk or when too little is left for another.
 */
#include "fingerprints/media.h"
#include "toolkit/reader.h"

namespace {

constexpr auto kBig = std::endian::big;

std::string signedAt(std::string_view data, size_t offset) {
  return std::to_string(static_cast<int32_t>(numberAt<uint32_t>(data.data() + offset, kBig)));
}

std::string byteAt(std::string_view data, size_t offset) {
  return std::to_string(static_cast<uint8_t>(data[offset]));
}

void addHeader(std::string_view header, STR& shape) {
  shape += signedAt(header, 0) + 'x' + signedAt(header, 4) + ',' + byteAt(header, 8) + "bit,color:";
  shape += byteAt(header, 9) + ",compression:" + byteAt(header, 10) + ",filter:" + byteAt(header, 11);
  shape += ",interlace:" + byteAt(header, 12);
}

}  // namespace

void describePng(TBLOCK file, bool cut, STR& shape) {
  // 45 is 8 bytes of signature, 25 for the header chunk and 12 for an empty end chunk.
  constexpr uint32_t signature = 8, smallest = 45;
  shape = "PNG::";
  if (file.len < smallest) return;
  Reader chunks(file.view(), signature);
  while (chunks.left() > 8) {
    uint32_t length;
    std::string_view type, data;
    if (!chunks.read(length, kBig) || !chunks.read(type, 4)) return;
    const std::string size = '(' + std::to_string(length) + ')';
    if (!toBlock(type).all(bitAlpha)) {
      shape += "UNKN:" + size;
      return;
    }

    // Fails when the chunk claims more bytes than are left. That is expected of a file that was
    // cut, so no error is written for one.
    bool sound = chunks.read(data, length);
    shape += type;
    if (type == "IEND") {
      sound = sound && !length;
    } else {
      shape += ':';
      if (type == "IHDR") sound = sound && length == 13;
    }
    if (!sound) {
      if (!cut) shape += "sizeerror" + size;
      return;
    }
    if (type == "IHDR") {
      // The length is known to be 13 here, and addHeader reads up to byte 12.
      addHeader(data, shape);
    } else if (length == 1) {
      shape += byteAt(data, 0);
    } else if (length == 4) {
      shape += signedAt(data, 0);
    } else if (type != "IEND") {
      shape += size;
    }
    shape += '/';
    if (!chunks.skip(4)) return;  // the checksum
  }
}
