#include <optional>

#include "pdf/cursor.h"
#include "pdf/find.h"
#include "pdf/object.h"
#include "pdf/steps.h"
#include "pdf/text.h"
#include "pdf/values.h"

namespace {

// What begins an object: its number, its generation and "obj".
struct Header {
  size_t begin, end;
  pdf_object_id_s id;
  size_t valueEnd = 0;  // behind the dictionary, array or string that it begins with, if that is whole
};

// The header whose "obj" stands at a place, unless it only looks like one.
std::optional<Header> headerAt(std::string_view text, size_t obj, size_t from) {
  size_t at = obj;
  const auto before = [&](auto test) {
    const size_t end = at;
    while (at > from && test(text[at - 1])) --at;
    return text.substr(at, end - at);
  };
  // White space and comments, which end with their line.
  const auto blankBefore = [&] {
    const size_t end = at;
    while (before(isPdfSpace).find_first_of("\r\n") != text.npos) {
      const std::string_view line = text.substr(from, at - from);
      const size_t comment = line.find('%', line.find_last_of("\r\n") + 1);
      if (comment == line.npos) break;
      at = from + comment;
    }
    payForReading(end - at);
    return at < end;
  };
  blankBefore();
  const std::string_view generation = before(isDigit);
  if (generation.empty() || !blankBefore()) return {};
  const std::string_view number = before(isDigit);
  if (number.empty()) return {};
  return Header{at, obj + 3, {numberOf(number), numberOf(generation)}};
}

// Whether a keyword stands in a value, other than in a string, a comment or a name: then its end is lost.
bool holdsKeyword(std::string_view value) {
  if (!holds(value, "obj")) return false;
  for (size_t i = 0; i < value.size(); ++i) {
    const std::string_view rest = value.substr(i);
    size_t length = 0;  // of what isn't looked at
    if (rest[0] == '(') length = find_end_string(rest.substr(1));
    if (rest[0] == '%') length = endOfLine(rest);
    if (rest[0] == '/') length = PdfCursor(rest).name().size();
    if (length == rest.npos) break;
    if (rest.starts_with("obj")) return true;
    i += length;
  }
  return false;
}

// Where the dictionary, array or string ends with which the object begins that stands at a place; 0 when it
// doesn't.
size_t valueEnd(std::string_view text, size_t begin) {
  std::string_view rest = contentOf(text.substr(begin));
  if (!rest.starts_with("<<") && !rest.starts_with('[') && !rest.starts_with('(')) return 0;
  const std::string_view value = take_value(rest);
  return !rest.empty() && !holdsKeyword(value) ? text.size() - rest.size() : 0;
}

// The first keyword that ends an object.
struct End {
  size_t begin;
  bool right;  // "endobj", not "objend"
};

// Adds the object behind a header.
void addObject(pdf_document_s& document, const Header& header, const std::optional<End>& end,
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
  if (next && next->begin < header.valueEnd) {
    // One object stands in a string of the other, at least for some readers. Both are read.
    const size_t whole = find_text(text, "endobj", header.valueEnd);
    if (whole != text.npos) bodyEnd = whole;
  }
  const std::string_view body = text.substr(header.end, bodyEnd - header.end);
  if (!body.empty()) document_object_add(document, parse_object(document, body, header.id, flags));
}

}  // namespace

void scan_objects(pdf_document_s& document) {
  const std::string_view text = document.source;
  std::optional<Header> header;
  std::optional<End> end;
  // Each "obj" begins an object or is half of the keyword that ends one.
  for (size_t at = text.find("obj"); at != text.npos; at = text.find("obj", at + 3)) {
    const size_t begin = header ? header->end : 0;
    // In a value the keyword may be part of a string or a comment.
    if (!end && !(header && at < header->valueEnd)) {
      if (at >= begin + 3 && text.substr(at - 3, 3) == "end") {
        end = End{at - 3, true};
      } else if (text.substr(at + 3, 3) == "end") {
        end = End{at, false};
      }
    }
    const auto next = headerAt(text, at, begin);
    if (!next) continue;
    if (header) addObject(document, *header, end, next);
    header = next;
    header->valueEnd = valueEnd(text, header->end);
    end.reset();
  }
  if (header) addObject(document, *header, end, {});
  const uint32_t limit = document.config->objectCountLimit;
  if (limit && document.objects.size() >= limit) document.flags.set(PdfFlag::objectCountLimitReached);
}
