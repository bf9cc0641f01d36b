/*
 * Turns a JPEG file into one line that names its segments in order, with their lengths.
 * describeJpeg walks from marker to marker: addSegment describes the segment at the front and
 * reports its length without the two marker bytes, and the walk advances by that plus two. Frames,
 * JFIF and Exif headers are told in more detail. A segment that doesn't fit ends the walk, and
 * bytes left without a marker are counted at the end.
 */
#include <algorithm>

#include "core/purse.h"
#include "fingerprints/media.h"
#include "toolkit/reader.h"

using namespace std::string_view_literals;

namespace {

constexpr uint8_t kImageStart = 0xD8, kImageEnd = 0xD9, kJfif = 0xE0, kExif = 0xE1;

// What a segment tells besides its length, which is then just as declared.
enum class Told { nothing, frame, restartInterval };

// By its marker, the first row that fits.
constexpr struct SegmentKind {
  // Order matters: 0xC4, 0xC8 and 0xCC lie within the range of SOF and have to come before it. The
  // last row takes any marker, so the search in addSegment can't fail.
  uint8_t first, last;
  const char* name;
  // 0xEE & 15 gives 14 and so APP14, 0xD3 & 7 gives RST3.
  uint8_t numberBits = 0;  // of the marker, which number such segments
  Told told = Told::nothing;
} kKinds[] = {{0xC4, 0xC4, "DHT"},     {0xC8, 0xC8, "JPG"},
              {0xCC, 0xCC, "UNKN"},    {0xC0, 0xCF, "SOF", 15, Told::frame},
              {0xD0, 0xD7, "RST", 7},  {0xDA, 0xDA, "SOS"},
              {0xDB, 0xDB, "DQT"},     {0xDD, 0xDD, "DRI", 0, Told::restartInterval},
              {0xE0, 0xEF, "APP", 15}, {0xF0, 0xF0, "JPG0"},
              {0xFD, 0xFD, "JPG13"},   {0xFE, 0xFE, "COM"},
              {0x00, 0xFF, "UNKN"}};

uint32_t big16(TBLOCK segment, uint32_t offset) {
  return numberAt<uint16_t>(segment.view().data() + offset, std::endian::big);
}

std::string decimal(uint32_t number) {
  return std::to_string(number);
}

// The length of a segment with the picture data behind it: at least what it declares, on to the next marker.
int32_t lengthToMarker(TBLOCK segment) {
  const uint32_t length = big16(segment, 2);
  // A declared length that reaches the end or beyond is returned as it is, even 65535 in a file of
  // a few bytes.
  if (length + 2 >= segment.len) return static_cast<int32_t>(length);
  for (int64_t at = segment.find(0xFF, length + 2); at >= 0 && at + 1 < segment.len;
       at = segment.find(0xFF, static_cast<uint32_t>(at) + 1)) {
    const uint8_t marker = segment[static_cast<uint32_t>(at) + 1];
    // In picture data 0xFF is followed by 0, and a further 0xFF may fill up before a marker, so
    // neither ends the segment. When the next marker is at offset 18, the result is 16, as the
    // segment's own marker isn't counted.
    if (marker >= 0xC0 && marker != 0xFF) return static_cast<int32_t>(at - 2);
  }
  return static_cast<int32_t>(segment.len - 2);
}

void addFrame(TBLOCK segment, STR& shape) {
  // The height comes first: 480x640 is 640 wide.
  shape +=
      decimal(segment[4]) + "bits," + decimal(big16(segment, 5)) + 'x' + decimal(big16(segment, 7)) + ',';
  switch (const uint8_t components = segment[9]) {
    case 1:
      shape += "greyscaled";
      break;
    case 3:
      shape += "YCbCr";
      break;
    case 4:
      shape += "CMYK";
      break;
    default:
      shape += decimal(components);
  }
  shape += ':';
}

void addJfif(TBLOCK segment, STR& shape) {
  const auto digit = [&](uint32_t offset) { return static_cast<char>(segment[offset] + '0'); };
  shape += digit(9);
  shape += '.';
  shape += digit(10);
  shape += "::density:";
  shape += digit(11);
  shape += '(' + decimal(big16(segment, 12)) + ',' + decimal(big16(segment, 14)) + "),thumbnail(";
  shape += digit(16);
  shape += ',';
  shape += digit(17);
  shape += "):";
}

// Who made the picture, from the first directory behind the segment's start. False when that doesn't fit.
bool addExif(TBLOCK rest, STR& shape) {
  constexpr uint32_t smallest = 256, header = 10;
  constexpr struct {
    uint16_t tag;
    const char* name;
  } kTexts[] = {{0x010F, "Manufacturer:"}, {0x0110, "Model:"}, {0x0131, "Software:"}, {0x0132, "DT:"}};
  if (rest.len < smallest) return true;
  shape += "EXIF::";
  // This runs to the end of the file, not of the segment, so offsets may lead into later segments.
  const std::string_view data = rest.from(header).view();
  const bool isLittle = data.starts_with("II*");
  if (!isLittle && !data.starts_with("MM")) {
    shape += "Bad-Exif";
    return true;
  }
  shape += isLittle ? "II::" : "MM::";
  const std::endian order = isLittle ? std::endian::little : std::endian::big;

  const auto offset = numberAt<uint32_t>(data.data() + 4, order);
  // Added in 64 bits, as 0xFFFFFFFF + 18 would wrap to 17 in 32 bits and pass.
  if (uint64_t{offset} + 18 > data.size()) return false;
  Reader directory(data, offset);
  uint16_t count, tag, type;
  uint32_t length, place;
  // An entry takes 2 + 2 + 4 + 4 = 12 bytes. A count that needs more than is left is refused
  // before any entry is read.
  if (!directory.read(count, order) || uint32_t{count} * 12 > directory.left()) return false;

  while (count-- && directory.read(tag, order) && directory.read(type, order) &&
         directory.read(length, order) && directory.read(place, order)) {
    const auto text = std::ranges::find(kTexts, tag, [](const auto& known) { return known.tag; });
    if (text == std::end(kTexts)) continue;
    shape += text->name;
    // The length counts a closing zero, so "Maker" has 6 and 5 are written. A length of 0 would
    // wrap in that subtraction.
    if (length && uint64_t{length} + place < data.size()) {
      // Entries may share one text: 4000 of them with 40000 bytes each would write 160 MB from a
      // file of 48 KB.
      Purse::pay(16 * uint64_t{length});  // rules search it
      TBLOCK::AppendBlockToStr(toBlock(data.substr(place, length - 1)), shape);
      shape += ',';
    }
  }
  return true;
}

// Appends what the segment at the start of `rest` is. False when something in it doesn't fit. `length`
// receives that of the segment without its marker, when it has one.
bool addSegment(TBLOCK rest, STR& shape, int32_t& length) {
  const uint8_t marker = rest[1];
  if (marker == kImageStart || marker == kImageEnd) {
    shape += marker == kImageStart ? "SOI" : "EOI";
    length = 0;
    return true;
  }
  const SegmentKind& kind = *std::ranges::find_if(
      kKinds, [=](const SegmentKind& k) { return marker >= k.first && marker <= k.last; });
  // When the file ends before the length field, `length` keeps the caller's -1, which the size
  // error then shows.
  if (rest.len >= 4) {
    length = kind.told == Told::nothing ? lengthToMarker(rest) : static_cast<int32_t>(big16(rest, 2));
  }
  const std::string_view name = rest.len > 8 ? rest.from(4).first(5).view() : std::string_view();
  if (marker == kJfif && name == "JFIF\0"sv) {
    shape += "JFIF::";
    if (rest.len < 18) return false;
    addJfif(rest, shape);
    return true;
  }
  if (marker == kExif && name == "Exif\0"sv) return addExif(rest, shape);

  shape += kind.name;
  if (kind.numberBits) shape += decimal(marker & kind.numberBits);
  shape += ':';
  switch (kind.told) {
    case Told::nothing:
      return rest.len >= 4;
    case Told::frame:
      if (rest.len < 10) return false;
      addFrame(rest, shape);
      return true;
    case Told::restartInterval:
      if (rest.len < 6) return false;
      shape += std::to_string(static_cast<int16_t>(big16(rest, 4))) + ',';
      return true;
  }
  return false;
}

}  // namespace

void describeJpeg(TBLOCK file, bool cut, STR& shape) {
  shape = "JPEG::";
  TBLOCK rest = file;
  while (rest.len > 1 && rest.front() == 0xFF) {
    int32_t length = -1;
    if (!addSegment(rest, shape, length)) {
      if (!cut) shape += "sizeerror(" + std::to_string(length) + ')';
      return;
    }
    if (length) shape += std::to_string(length);
    shape += '/';
    // The length is 0 or more here, so each step takes at least the marker and the loop ends.
    rest.advance(static_cast<uint32_t>(length + 2));
  }
  if (!rest.empty()) shape += "ERR:" + decimal(rest.len);
}
