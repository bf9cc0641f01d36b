#include <optional>

#include "pdf/cursor.h"
#include "pdf/object.h"
#include "pdf/steps.h"

namespace {

// What begins an object: its number, its generation and "obj".
struct Header {
  size_t begin, end;
  pdf_object_id_s id;
};

// The header whose "obj" stands at a place, unless it only looks like one.
std::optional<Header> headerAt(std::string_view text, size_t obj, size_t from) {
  size_t at = obj;
  const auto before = [&](auto test) {
    const size_t end = at;
    while (at > from && test(text[at - 1])) --at;
    return text.substr(at, end - at);
  };
  if (before(isSpace).empty()) return {};
  const std::string_view generation = before(isDigit);
  if (generation.empty() || before(isSpace).empty()) return {};
  const std::string_view number = before(isDigit);
  if (number.empty()) return {};
  return Header{at, obj + 3, {numberOf(number), numberOf(generation)}};
}

// The first keyword that ends an object.
struct End {
  size_t begin;
  bool right;  // "endobj", not "objend"
};

// Adds the object behind a header. False when nothing behind it is to be read.
bool addObject(pdf_document_s& document, const Header& header, const std::optional<End>& end,
               const std::optional<Header>& next) {
  const std::string_view text = document.source;
  size_t bodyEnd = text.size();
  FlagSet<PdfObjectFlag> flags;
  if (next && (!end || end->begin >= next->begin)) {
    bodyEnd = next->begin;
    flags.set(PdfObjectFlag::malformedObj);
  } else if (end) {
    bodyEnd = end->begin;
    flags.set(PdfObjectFlag::malformedObj, !end->right);
  } else {
    flags.set(PdfObjectFlag::incompleteObject);
  }
  const std::string_view body = text.substr(header.end, bodyEnd - header.end);
  if (body.empty()) return false;
  document_object_add(document, parse_object(document, body, header.id, flags));
  const uint32_t limit = document.config->objectCountLimit;
  if (!limit || document.objects.size() < limit) return true;
  document.flags.set(PdfFlag::objectCountLimitReached);
  return false;
}

}  // namespace

void scan_objects(pdf_document_s& document) {
  const std::string_view text = document.source;
  std::optional<Header> header;
  std::optional<End> end;
  // Each "obj" begins an object or is half of the keyword that ends one.
  for (size_t at = text.find("obj"); at != text.npos; at = text.find("obj", at + 3)) {
    const size_t begin = header ? header->end : 0;
    if (!end && at >= begin + 3 && text.substr(at - 3, 3) == "end") end = End{at - 3, true};
    if (!end && text.substr(at + 3, 3) == "end") end = End{at, false};
    const auto next = headerAt(text, at, begin);
    if (!next) continue;
    if (header && !addObject(document, *header, end, next)) return;
    header = next;
    end.reset();
  }
  if (header) addObject(document, *header, end, {});
}
