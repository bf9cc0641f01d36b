#include <algorithm>

#include "pdf/cursor.h"
#include "pdf/object.h"
#include "pdf/steps.h"
#include "pdf/unpack.h"
#include "pdf/values.h"

namespace {

constexpr uint32_t deepest = 5;  // object streams within object streams; readers don't look into any

struct Packed {
  uint32_t number;
  uint64_t offset;  // in the stream
};

// The entries of the stream's index, in the order of their places.
std::vector<Packed> readIndex(std::string_view data, uint32_t count, uint32_t first, Budget& budget) {
  std::vector<Packed> index;
  std::string_view number, offset;
  PdfCursor cursor(data);
  while (index.size() < count && cursor.twoNumbers(number, offset) && budget.take(sizeof(Packed)))
    index.push_back({numberOf(number), uint64_t{first} + numberOf(offset)});
  std::ranges::stable_sort(index, {}, &Packed::offset);
  return index;
}

// Adds the objects that the index tells of. False when one is not where it should be.
bool unpack(pdf_document_s& document, std::string_view data, const std::vector<Packed>& index,
            uint32_t depth) {
  bool sound = true;
  for (size_t i = 0; i < index.size(); ++i) {
    const uint64_t begin = std::min<uint64_t>(index[i].offset, data.size());
    const uint64_t end =
        i + 1 < index.size() ? std::min<uint64_t>(index[i + 1].offset, data.size()) : data.size();
    const std::string_view body =
        contentOf(data.substr(static_cast<size_t>(begin), static_cast<size_t>(end - begin)));
    if (!document_has_room(document, body)) continue;
    constexpr std::string_view starts = "(+-./<[fnt0123456789";
    if (body.empty() || starts.find(body.front()) == starts.npos) {
      sound = false;
      continue;
    }
    // To look for all its keys costs as much again as to unpack it. Something is left for other streams.
    if (body.size() > document.budget.left() / 2 || !document.budget.take(body.size())) break;
    pdf_object_s object = parse_object(document, body, {index[i].number, 0}, {});
    object.depth = depth;
    document_object_add(document, std::move(object));
  }
  return sound;
}

// Readers go by the keys, whatever type is written beside them.
bool isObjectStream(const pdf_object_s& object) {
  return object.type == PdfType::objStm ||
         (object.stream && find_token(PdfPattern::firstToken, object.dictionary) &&
          find_token(PdfPattern::nToken, object.dictionary));
}

// The stream up to where its length puts the end: readers don't mind the keyword in between.
std::string_view wholeStream(pdf_document_s& document, const pdf_object_s& object) {
  const std::string_view source = document.source, raw = object.stream->raw;
  const auto length =
      document_extract_int_value(&document, &object, object.dictionary, PdfPattern::lengthToken);
  if (!length || object.depth || raw.empty()) return raw;
  const auto begin = static_cast<size_t>(raw.data() - source.data());
  if (*length <= raw.size() || *length > source.size() - begin) return raw;
  return afterSpace(source.substr(begin + *length)).starts_with("endstream") ? source.substr(begin, *length)
                                                                             : raw;
}

// What an object stream holds: as the filters' own rules have it, or as readers do when that is more.
std::string_view dataOf(pdf_document_s& document, pdf_object_s& object) {
  if (!object.stream) return {};
  constexpr size_t keyword = 9;  // only where the data holds it is more lost than a line end
  const std::string_view whole = wholeStream(document, object);
  decode_object(document, object);
  std::string_view number, offset;
  if (whole.size() < object.stream->rawSize + keyword && PdfCursor(object.data()).twoNumbers(number, offset))
    return object.data();
  const std::string_view unpacked = unpack_stream(document, object, whole);
  return unpacked.empty() ? object.data() : unpacked;
}

}  // namespace

void parse_object_streams(pdf_document_s& document) {
  // Objects that are added on the way may be such streams too.
  for (size_t i = 0; i < document.objects.size(); ++i) {
    pdf_object_s& object = document.objects[i];
    if (object.depth == deepest || !isObjectStream(object)) continue;
    const std::string_view data = dataOf(document, object);
    if (!data.data()) continue;
    const auto read = [&](PdfPattern key) {
      return document_extract_int_value(&document, &object, object.dictionary, key);
    };
    const auto count = read(PdfPattern::nToken);
    if (!count) continue;
    document.objectsInObjectStreams += *count;
    const auto first = read(PdfPattern::firstToken);
    if (!first) continue;
    const std::vector<Packed> index = readIndex(data, *count, *first, document.budget);
    if (!unpack(document, data, index, object.depth + 1)) object.flags.set(PdfObjectFlag::malformedObj);
  }
}
