#include "mime/signeddata.h"

#include <algorithm>
#include <string_view>

namespace {

using namespace std::string_view_literals;

constexpr std::string_view kSignedData = "\x2A\x86\x48\x86\xF7\x0D\x01\x07\x02"sv;  // its object identifier

enum Tag : uint8_t {
  tagEnd = 0,
  tagOctets = 0x04,
  tagObject = 0x06,
  tagInside = 0x20,  // holds other elements
  tagSequence = 0x30,
  tagFirst = 0xA0,
};

struct Element {
  uint8_t tag = tagEnd;
  TBLOCK content;  // with all that follows when the length isn't given
  bool isOpen = false;
};

// Reads the start of an element and moves behind it; false at the end of the data.
bool begin(TBLOCK& rest, Element& element) {
  if (rest.len < 2) return false;
  element.tag = rest[0];
  uint64_t length = rest[1];
  rest.advance(2);
  element.isOpen = length == 0x80;
  if (length > 0x80) {
    const auto digits = static_cast<uint32_t>(length - 0x80);
    if (digits > 8 || digits > rest.len) return false;
    length = 0;
    for (const uint8_t digit : rest.first(digits)) length = length << 8 | digit;
    rest.advance(digits);
  }
  element.content =
      element.isOpen ? rest : rest.first(static_cast<uint32_t>(std::min<uint64_t>(length, rest.len)));
  return true;
}

// Moves behind an element, and cuts its content there.
void finish(TBLOCK& rest, Element& element) {
  if (!element.isOpen) return rest.advance(element.content.len);
  Element inner;
  for (uint32_t open = 1; open && begin(rest, inner);) {
    if (inner.isOpen)
      ++open;
    else if (inner.tag == tagEnd)
      --open;
    else
      rest.advance(inner.content.len);
  }
  element.content = TBLOCK::between(element.content.ptr, rest.ptr);
}

// Narrows the data to the content of its next element with this tag.
bool enter(TBLOCK& data, uint8_t tag) {
  Element element;
  while (begin(data, element)) {
    if (element.tag == tag) {
      data = element.content;
      return true;
    }
    finish(data, element);
  }
  return false;
}

}  // namespace

TBLOCK SignedText(TBLOCK data, BLOCK& joined) {
  Element type;
  if (!enter(data, tagSequence) || !begin(data, type) || type.tag != tagObject ||
      type.content.view() != kSignedData)
    return {};
  finish(data, type);
  if (!enter(data, tagFirst) || !enter(data, tagSequence) || !enter(data, tagSequence) ||
      !enter(data, tagFirst))
    return {};

  BLOCK pieces{0, 0};
  TBLOCK only;
  for (Element element; begin(data, element);) {
    if (element.tag == (tagOctets | tagInside)) continue;
    if (element.tag != tagOctets && element.tag != tagEnd) break;
    data.advance(element.content.len);
    if (element.content.empty()) continue;
    if (!only.empty() && !pieces.length()) pieces.add(only);
    if (only.empty())
      only = element.content;
    else
      pieces.add(element.content);
  }
  if (!pieces.length()) return only;
  joined = std::move(pieces);
  return joined.block();
}
