/*
 * Walks the property list of a summary stream and turns two of its properties into tokens. One
 * reader fetches the offset of the first section, a second runs through the section's pairs of id
 * and offset, and a third is opened at each property. The tokens gather in a string of their own,
 * so a failure halfway leaves the fingerprint as it was.
 */
#include "fingerprints/msofsummary.h"

#include <cstdint>

#include "toolkit/reader.h"

namespace {

constexpr uint32_t kCodePage = 1, kCharacters = 16;

enum PropertyType : uint32_t {
  ptBaseMask = 0xFFF,
  ptVector = 0x1000,
  ptOtherForms = 0xE000,  // arrays and references
  ptInt16 = 2,
  ptInt32 = 3,
  ptFloat = 4,
  ptDouble = 5,
  ptBool = 11,
  ptUint32 = 19,
  ptInt64 = 20,
  ptUint64 = 21,
  ptString = 30,
  ptWideString = 31,
  ptFileTime = 64,
};

// The first 32 bits of a value, or the length of a string; 0 for types that aren't read. False when it isn't
// all there.
bool readValue(Reader& value, uint32_t type, uint32_t& result) {
  uint16_t small;
  // Vectors keep their flag here and so match no case: nothing more is read and the result stays
  // as the caller set it.
  switch (type & (ptBaseMask | ptVector)) {
    case ptInt16:
      if (!value.read(small)) return false;
      result = small;
      return true;
    case ptInt32:
    case ptFloat:
    case ptBool:
    case ptUint32:
      return value.read(result);
    case ptDouble:
    case ptInt64:
    case ptUint64:
    case ptFileTime:
      return value.read(result) && value.skip(4);
    case ptString:
      return value.read(result) && value.skip(result);
    case ptWideString:
      return value.read(result) && value.skip(uint64_t{2} * result);
  }
  return true;
}

}  // namespace

bool describeSummary(std::string_view stream, STR& fingerprint) {
  constexpr size_t firstSection = 44;  // where the offset of the first section stands
  constexpr uint32_t longest = 0x1FFFFFFF, mostProperties = 0x3FFFFFF;
  Reader header(stream, firstSection);
  uint32_t start, size, count;
  if (!header.read(start)) return false;
  Reader list(stream, start);
  if (!list.read(size) || !list.read(count) || size > longest || count > mostProperties) return false;
  // Can't wrap: eight bytes were just read at `start`, so it lies within the stream.
  if (size > stream.size() - start) return false;

  STR tokens;
  for (uint32_t i = 0; i < count; ++i) {
    uint32_t id, offset, type, elements, value = 0;
    // Offsets count from the section's start, whose first 8 bytes are its size and count.
    if (!list.read(id) || !list.read(offset) || offset < 8 || offset > size) return false;
    Reader property(stream, size_t{start} + offset);
    if (!property.read(type)) return false;
    if (type & ptVector && (!property.read(elements) || !elements)) return false;
    // The walk ends behind such a property without failing; its own value counts as 0.
    const bool last = type & ptOtherForms;
    if (!last && !readValue(property, type, value)) return false;
    const bool isString = (type & ptBaseMask) == ptString || (type & ptBaseMask) == ptWideString;
    if (isString && property.offset() > size_t{start} + size) return false;

    if (id == kCodePage) {
      tokens += ":Charset=";
      // Told as a signed number of 16 bits: 65001 is 0xFDE9 and gives -535.
      tokens += std::to_string(static_cast<int16_t>(value));
    } else if (id == kCharacters) {
      tokens += ":NC=";
      tokens += std::to_string(static_cast<int32_t>(value));
    }
    if (last) break;
  }
  fingerprint += tokens;
  return true;
}
