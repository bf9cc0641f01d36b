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
std::vector<Packed> readIndex(std::string_view data, uint32_t count, uint32_t first) {
  std::vector<Packed> index;
  const auto next = [&] {
    data = contentOf(data);
    const std::string_view digits = PdfCursor(data).digits();
    data.remove_prefix(digits.size());
    return digits;
  };
  while (index.size() < count) {
    const std::string_view number = next(), offset = next();
    if (offset.empty()) break;
    Purse::pay(kPdfLook);
    index.push_back({numberOf(number), uint64_t{first} + numberOf(offset)});
  }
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
    constexpr std::string_view starts = "(+-./<[fnt0123456789";
    if (body.empty() || starts.find(body.front()) == starts.npos) {
      sound = false;
      continue;
    }
    pdf_object_s object = parse_object(document, body, {index[i].number, 0}, {});
    object.depth = depth;
    document_object_add(document, std::move(object));
  }
  return sound;
}

// Readers go by the keys, whatever type is written beside them.
bool isObjectStream(const pdf_object_s& object) {
  return object.type == PdfType::objStm || (object.stream && !value_of(object.dictionary, "First").empty() &&
                                            !value_of(object.dictionary, "N").empty());
}

}  // namespace

void parse_object_streams(pdf_document_s& document) {
  // Objects that are added on the way may be such streams too.
  for (size_t i = 0; i < document.objects.size(); ++i) {
    pdf_object_s& object = document.objects[i];
    if (object.depth == deepest || !isObjectStream(object)) continue;
    decode_object(document, object);
    const std::string_view data = read_stream(document, object);
    if (data.empty()) continue;
    const auto count = number_of(document, object.dictionary, "N");
    if (!count) continue;
    document.objectsInObjectStreams += *count;
    const auto first = number_of(document, object.dictionary, "First");
    if (!first) continue;
    const std::vector<Packed> index = readIndex(data, *count, *first);
    if (!unpack(document, data, index, object.depth + 1)) object.flags.set(PdfObjectFlag::malformedObj);
  }
}
