#include "pdf/unpack.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "pdf/cursor.h"
#include "pdf/values.h"
#include "toolkit/inflate.h"

namespace {

// The text behind a reference, or the text itself.
std::string_view resolve(pdf_document_s& document, std::string_view text) {
  const auto reference = object_parse_reference(text);
  if (!reference) return text;
  const pdf_object_s* object = document_get_object(document, reference->id, PdfWanted::anything);
  return object && document.references.take(object->body.size()) ? contentOf(object->body)
                                                                 : std::string_view();
}

// What stands behind a key: of several the last one counts.
std::string_view behindKey(std::string_view dictionary, std::string_view key) {
  std::string_view value;
  for (size_t at = 0; (at = dictionary.find(key, at + 1)) != dictionary.npos;) {
    PdfCursor cursor(dictionary.substr(at - 1));
    if (cursor.name() == key) value = cursor.rest();
  }
  return value;
}

// Empty when one is unknown.
PdfFilters filtersNamed(pdf_document_s& document, std::string_view dictionary) {
  std::string_view value = afterSpace(resolve(document, behindKey(dictionary, "Filter")));
  const bool several = value.starts_with('[');
  if (several) value.remove_prefix(1);
  PdfFilters filters;
  do {
    const auto reference = object_parse_reference(value);
    PdfCursor cursor(resolve(document, value));
    const std::string_view name = cursor.name();
    if (name.empty()) break;
    filters.push_back(pdf_filter(name));
    if (!filters.back()) return {};
    value.remove_prefix(reference ? reference->end : cursor.offset());
  } while (several);
  return filters;
}

// The dictionary that has the parameters of the filters, of which at most one needs any.
std::string_view parametersOf(pdf_document_s& document, std::string_view dictionary) {
  PdfCursor cursor(resolve(document, behindKey(dictionary, "DecodeParms")));
  do cursor.spaces();
  while (cursor.pass("[") || cursor.pass("null"));
  return resolve(document, cursor.rest());
}

// The neighbour that is nearest to what the three of them promise.
uint8_t paeth(int left, int above, int corner) {
  const int toLeft = std::abs(above - corner), toAbove = std::abs(left - corner),
            toCorner = std::abs(left + above - 2 * corner);
  return static_cast<uint8_t>(toLeft <= toAbove && toLeft <= toCorner ? left
                              : toAbove <= toCorner                   ? above
                                                                      : corner);
}

std::string decodeLeniently(const pdf_filter_s& filter, std::string_view data, const pdf_config_s& config,
                            bool early, Budget& budget) {
  std::string out;
  if (filter.id == PdfFilterId::lzw) return decode_lzw(data, early, budget);
  if (filter.id == PdfFilterId::flate) {
    inflateZlib(data, {.ratio = -1, .whole = false}, budget, out);
    return out;
  }
  // Whatever stands behind its end mark.
  std::string ascii85;
  if (filter.id == PdfFilterId::ascii85) data = ascii85 = std::string(data.substr(0, data.find('~'))) + "~>";
  filter_decode(filter, data, config, budget, out);
  return out;
}

}  // namespace

std::string_view unpack_stream(pdf_document_s& document, const pdf_object_s& object,
                               std::string_view packed) {
  const std::string_view parameters = parametersOf(document, object.dictionary);
  const auto parameter = [&](std::string_view key, uint32_t usual) {
    PdfCursor cursor(resolve(document, behindKey(parameters, key)));
    cursor.spaces();
    const std::string_view digits = cursor.digits();
    return digits.empty() ? usual : numberOf(digits);
  };
  const PdfPredictor predictor{parameter("Predictor", 1), parameter("Colors", 1),
                               parameter("BitsPerComponent", 8), parameter("Columns", 1)};
  const bool early = parameter("EarlyChange", 1);

  std::string unpacked(packed);
  for (const pdf_filter_s* filter : filtersNamed(document, object.dictionary)) {
    if (filter->id == PdfFilterId::crypt) continue;                // it may leave the data as it is
    Budget quarter(document.budget.left() / 4, &document.budget);  // as much again is for keeping it
    unpacked = decodeLeniently(*filter, unpacked, *document.config, early, quarter);
    if (filter->id == PdfFilterId::flate || filter->id == PdfFilterId::lzw)
      unpacked = undo_predictor(std::move(unpacked), predictor);
  }
  return document.keep(std::move(unpacked)).value_or(std::string_view());
}

std::string decode_lzw(std::string_view data, bool early, Budget& budget) {
  constexpr uint32_t clear = 256, end = 257, first = 258, most = 4096;
  struct Text {
    size_t begin, length;  // in what was decoded
  };
  std::array<Text, most> texts;
  std::string out;
  Text last{0, 0};
  uint32_t next = first, bits = 0;
  int count = 0;  // of bits
  for (const char c : data) {
    bits = bits << 8 | static_cast<uint8_t>(c);
    count += 8;
    const uint32_t known = next + early;
    const int width = known < 512 ? 9 : known < 1024 ? 10 : known < 2048 ? 11 : 12;
    if (count < width) continue;
    count -= width;
    const uint32_t code = bits >> count & ((1u << width) - 1);
    if (code == end) break;
    if (code == clear) {
      next = first;
      last = {};
      continue;
    }
    // Each code makes a new one: the text before and the first character of its own.
    if (last.length && next < most) texts[next++] = {last.begin, last.length + 1};
    if (code >= next) break;
    const Text text = code < clear ? Text{0, 1} : texts[code];
    if (!budget.take(text.length)) break;
    last = {out.size(), text.length};
    if (code < clear) {
      out += static_cast<char>(code);
    } else {
      for (size_t i = 0; i < text.length; ++i)
        out += out[text.begin + i];  // may repeat what it has just written
    }
  }
  return out;
}

std::string undo_predictor(std::string data, const PdfPredictor& predictor) {
  enum { none, left, above, average, nearest };
  const bool png = predictor.kind >= 10;  // each row begins with its own kind
  if (!png && (predictor.kind != 2 || predictor.bits != 8)) return data;
  const uint64_t bits = uint64_t{predictor.colors} * predictor.bits;
  const auto size = [&](uint64_t bytes) {
    return static_cast<size_t>(std::clamp<uint64_t>(bytes, 1, data.size() + 1));
  };
  const size_t pixel = size(bits / 8), width = size((bits * predictor.columns + 7) / 8);

  std::string out, last(width, '\0');
  out.reserve(data.size());
  for (std::string_view rest = data; !rest.empty();) {
    const int kind = png ? rest.front() : int{left};
    rest.remove_prefix(png);
    std::string row(rest.substr(0, width));
    rest.remove_prefix(row.size());
    for (size_t i = 0; i < row.size(); ++i) {
      const auto a = static_cast<uint8_t>(i < pixel ? 0 : row[i - pixel]), b = static_cast<uint8_t>(last[i]),
                 c = static_cast<uint8_t>(i < pixel ? 0 : last[i - pixel]);
      const int predicted = kind == left      ? a
                            : kind == above   ? b
                            : kind == average ? (a + b) / 2
                            : kind == nearest ? paeth(a, b, c)
                                              : 0;
      row[i] = static_cast<char>(row[i] + predicted);
    }
    out += row;
    row.resize(width);
    last = std::move(row);
  }
  return out;
}
