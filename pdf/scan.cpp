#include <optional>

#include "pdf/object.h"
#include "pdf/steps.h"
#include "toolkit/ascii.h"
#include "toolkit/numbers.h"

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
  return Header{
      at, obj + 3, {static_cast<uint32_t>(toInt32(number)), static_cast<uint32_t>(toInt32(generation))}};
}

}  // namespace

void scan_objects(pdf_document_s& document) {
  const std::string_view text = document.source;
  const uint32_t limit = document.config->objectCountLimit;

  // "obj" begins the next object or is half of the keyword that ends this one.
  struct End {
    size_t begin = 0, end = 0;
    bool right = true;  // "endobj", not "objend"
  };
  std::optional<Header> header;
  for (size_t at = text.find("obj"); at != text.npos && !header; at = text.find("obj", at + 3)) {
    header = headerAt(text, at, 0);
  }
  while (header) {
    const size_t begin = header->end;
    std::optional<Header> next;
    std::optional<End> end;
    for (size_t at = text.find("obj", begin); at != text.npos && !next; at = text.find("obj", at + 3)) {
      if (!end && at >= begin + 3 && text.substr(at - 3, 3) == "end") end = End{at - 3, at + 3, true};
      if (!end && text.substr(at + 3, 3) == "end") end = End{at, at + 6, false};
      next = headerAt(text, at, begin);
    }
    FlagSet<PdfObjectFlag> flags;
    size_t bodyEnd = text.size();
    if (next && (!end || end->begin >= next->begin)) {
      bodyEnd = next->begin;
      flags.set(PdfObjectFlag::malformedObj);
    } else if (!end) {
      flags.set(PdfObjectFlag::incompleteObject);
    } else {
      bodyEnd = end->begin;
      if (!end->right) flags.set(PdfObjectFlag::malformedObj);
    }
    if (bodyEnd == begin) return;
    document_object_add(document,
                        parse_object(document, text.substr(begin, bodyEnd - begin), header->id, flags));
    if (limit && document.objects.size() >= limit) {
      document.flags.set(PdfFlag::objectCountLimitReached);
      return;
    }
    header = next;
  }
}
