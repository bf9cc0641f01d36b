#include "pdf/unpack.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <set>

#include "pdf/cursor.h"
#include "pdf/find.h"
#include "pdf/object.h"
#include "pdf/values.h"
#include "toolkit/filekind.h"
#include "toolkit/inflate.h"

namespace {

// The values of an array, or the only one.
std::vector<std::string_view> valuesOf(pdf_document_s& document, std::string_view value) {
  value = follow_references(document, value);
  if (!value.starts_with('[')) return {value};
  value.remove_prefix(1);
  std::vector<std::string_view> values;
  for (auto next = take_value(value); !next.empty() && next != "]"; next = take_value(value))
    values.push_back(follow_references(document, next));
  return values;
}

// A filter with its parameters.
struct Step {
  const pdf_filter_s* filter;
  PdfPredictor predictor;
  bool early;
};

// How the object's stream is unpacked. Unknown filters are left out.
std::vector<Step> stepsOf(pdf_document_s& document, const pdf_object_s& object) {
  const auto values = [&](std::string_view key, std::string_view abbreviation) {
    std::string_view value = value_of(object.dictionary, key);
    if (value.empty()) value = value_of(object.dictionary, abbreviation);
    return value.empty() ? std::vector<std::string_view>() : valuesOf(document, value);
  };
  const auto filters = values("Filter", "F"), parameters = values("DecodeParms", "DP");
  std::vector<Step> steps;
  for (size_t i = 0; i < filters.size(); ++i) {
    const pdf_filter_s* filter = pdf_filter(PdfCursor(filters[i]).name());
    if (!filter) continue;
    const std::string_view own = i < parameters.size() ? parameters[i] : std::string_view();
    const std::string_view dictionary =
        own.starts_with("<<") ? extract_dictionary(own.substr(2)).text : std::string_view();
    const auto parameter = [&](std::string_view key, uint32_t usual) {
      return number_of(document, dictionary, key).value_or(usual);
    };
    if (filter->id == PdfFilterId::crypt) continue;  // it may leave the data as it is
    steps.push_back({filter,
                     {parameter("Predictor", 1), parameter("Colors", 1), parameter("BitsPerComponent", 8),
                      parameter("Columns", 1)},
                     parameter("EarlyChange", 1) != 0});
  }
  return steps;
}

// The stream's data up to where its length puts the end, or to the first keyword behind that. It begins
// behind the line of its keyword. Some readers pass whatever stands on that, others white space only.
std::string_view wholeStream(pdf_document_s& document, const pdf_object_s& object, bool passesAll = false) {
  std::string_view data = object.stream->behind;
  const size_t line = passesAll ? endOfLine(data) : std::min(data.find_first_not_of(" \t"), data.size());
  payForReading(line);
  if (line < data.size() && (data[line] == '\r' || data[line] == '\n'))
    data.remove_prefix(line + (data.substr(line).starts_with("\r\n") ? 2 : 1));
  const size_t length = number_of(document, object.dictionary, "Length").value_or(0);
  if (length > data.size()) return data;
  constexpr std::string_view keyword = "endstream";
  constexpr size_t most = 16;  // bytes by which wrong lengths are usually too large
  const std::string_view end = data.substr(length);
  if (afterSpace(end).starts_with(keyword)) return data.substr(0, length);
  return data.substr(0, find_text(data, keyword, length - std::min(length, most)));
}

// The neighbour that is nearest to what the three of them promise.
uint8_t paeth(int left, int above, int corner) {
  const int toLeft = std::abs(above - corner), toAbove = std::abs(left - corner),
            toCorner = std::abs(left + above - 2 * corner);
  return static_cast<uint8_t>(toLeft <= toAbove && toLeft <= toCorner ? left
                              : toAbove <= toCorner                   ? above
                                                                      : corner);
}

// Adds to each sample of a row the one before it of the same color. They may be parts of a byte or two bytes.
void addSamples(std::string& row, const PdfPredictor& predictor) {
  const size_t bits = predictor.bits;
  if (bits != 1 && bits != 2 && bits != 4 && bits != 16) return;
  const size_t bytes = (bits + 7) / 8, count = row.size() / bytes * bytes * 8 / bits;
  const auto shift = [&](size_t i) { return 8 * bytes - bits - i * bits % 8; };
  const auto wordAt = [&](size_t i) {
    unsigned word = 0;
    for (size_t n = 0; n < bytes; ++n) word = word << 8 | static_cast<uint8_t>(row[i * bits / 8 + n]);
    return word;
  };
  const unsigned mask = (1u << bits) - 1;
  for (size_t i = predictor.colors; i < count; ++i) {
    const unsigned before = wordAt(i - predictor.colors) >> shift(i - predictor.colors);
    unsigned word = wordAt(i);
    const unsigned sum = ((word >> shift(i)) + before) & mask;
    word = (word & ~(mask << shift(i))) | sum << shift(i);
    for (size_t n = bytes; n--; word >>= 8) row[i * bits / 8 + n] = static_cast<char>(word);
  }
}

// At least the first `most` bytes.
std::string decode(const Step& step, std::string_view data, const pdf_config_s& config, size_t most,
                   InflateRest* rest) {
  std::string out;
  if (step.filter->id == PdfFilterId::flate) {
    inflateZlib(data, {.ratio = -1, .most = most, .whole = false}, out, rest);
    return undo_predictor(std::move(out), step.predictor);
  }
  data = data.substr(0, most < data.size() / 5 ? 5 * most : data.npos);
  if (step.filter->id == PdfFilterId::lzw)
    return undo_predictor(decode_lzw(data, step.early), step.predictor);
  std::string marked;  // whatever stands behind its end mark
  if (step.filter->id == PdfFilterId::ascii85) {
    constexpr std::string_view end = "~>";
    data = data.substr(0, data.find(end[0]));
    makeRoom(marked, data.size() + end.size());
    marked += data;
    data = marked += end;
  }
  filter_decode(*step.filter, data, config, out);
  return out;
}

std::string unpack(const std::vector<Step>& steps, std::string_view packed, const pdf_config_s& config,
                   size_t most = SIZE_MAX, InflateRest* rest = nullptr) {
  std::string data;
  for (const Step& step : steps) {
    const bool isFirst = &step == &steps.front();
    data = decode(step, isFirst ? packed : data, config, most, isFirst ? rest : nullptr);
  }
  return data;
}

// Whether the decoders that tell of failures had none, and all of the data.
bool isRead(const pdf_stream_s& stream, const std::vector<Step>& steps, std::string_view whole) {
  constexpr size_t keyword = 9;  // only where the data holds it more is lost than a line end
  const auto isSame = [](const pdf_filter_s* filter, const Step& step) { return filter == step.filter; };
  if (!stream.raw.empty() && stream.raw.data() != whole.data()) return false;
  return whole.size() < stream.rawSize + keyword && !stream.flags.has(PdfStreamFlag::malformed) &&
         stream.flags.has(PdfStreamFlag::decoded) == stream.flags.has(PdfStreamFlag::encoded) &&
         std::ranges::equal(stream.filters, steps, isSame);
}

// The streams that fonts name as their glyph maps, where some stream grew beyond the limits. These maps do:
// they have a place for each character that there is, and most are zeros.
std::set<pdf_object_id_s> glyphMapsOf(pdf_document_s& document) {
  std::set<pdf_object_id_s> maps;
  if (document.inflateRests.empty()) return maps;
  for (const pdf_object_s& object : document.objects) {
    if (object.type != PdfType::font) continue;
    if (const auto map = object_parse_reference(value_of(object.dictionary, "CIDToGIDMap")))
      maps.insert(map->id);
  }
  return maps;
}

// Whether a stream that grew is what it is named: control characters have no glyphs, and no script begins
// with zeros.
bool isGlyphMap(pdf_document_s& document, const pdf_object_s& object) {
  const auto rest = document.inflateRests.find(&*object.stream);
  if (rest == document.inflateRests.end() || stepsOf(document, object).size() != 1) return false;
  const std::string& start = rest->second.out;
  return start.find_first_not_of('\0') >= 2 * ' ' && !isDocument(start);
}

}  // namespace

std::string_view read_stream(pdf_document_s& document, pdf_object_s& object) {
  if (!object.stream) return {};
  pdf_stream_s& stream = *object.stream;
  if (stream.asRead) return stream.data();
  stream.asRead.emplace();  // once is enough, however it ends
  const std::vector<Step> steps = stepsOf(document, object);
  const std::string_view whole = wholeStream(document, object);
  const bool isAlone = stream.behind.starts_with('\r') || stream.behind.starts_with('\n');  // the keyword
  if (isAlone && isRead(stream, steps, whole)) return stream.data();
  const auto read = [&](std::string_view data) {
    if (!steps.empty()) {
      auto rest = document.inflateRests.extract(&stream);
      return document.keep(unpack(steps, data, *document.config, SIZE_MAX, rest ? &rest.mapped() : nullptr));
    }
    Purse::pay(data.size());  // it may lie in other streams too, and is searched for each
    return data;
  };
  stream.asRead = read(whole);
  if (!isAlone && !isDocument(*stream.asRead)) {
    const std::string_view data = read(wholeStream(document, object, true));
    if (steps.empty() ? isDocument(data) : stream.asRead->empty()) stream.asRead = data;
  }
  return stream.data();
}

void read_streams(pdf_document_s& document) {
  constexpr size_t start = 1024;
  const std::set<pdf_object_id_s> glyphMaps = glyphMapsOf(document);
  for (pdf_object_s& object : document.objects) {
    if (!object.stream) continue;
    if (glyphMaps.contains(object.id) && isGlyphMap(document, object)) continue;
    if (object.subtype == PdfSubtype::image) {
      const std::vector<Step> steps = stepsOf(document, object);
      const bool isPicture =
          std::ranges::any_of(steps, [](const Step& s) { return s.filter->imageSpecific; });
      if (isPicture || !isDocument(unpack(steps, wholeStream(document, object), *document.config, start)))
        continue;
    }
    read_stream(document, object);
  }
}

std::string decode_lzw(std::string_view data, bool early) {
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
    payForKeeping(text.length);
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
  if (!png && predictor.kind != 2) return data;
  const bool isWhole = png || predictor.bits == 8;  // bytes
  const uint64_t bits = uint64_t{predictor.colors} * predictor.bits;
  const auto size = [&](uint64_t bytes) {
    return static_cast<size_t>(std::clamp<uint64_t>(bytes, 1, data.size() + 1));
  };
  const size_t pixel = size(bits / 8), width = size((bits * predictor.columns + 7) / 8);

  Purse::pay(8 * uint64_t{data.size()} * (isWhole ? 1 : 8));
  std::string out, last(width, '\0');
  out.reserve(data.size());
  for (std::string_view rest = data; !rest.empty();) {
    const int kind = png ? rest.front() : int{left};
    rest.remove_prefix(png);
    std::string row(rest.substr(0, width));
    rest.remove_prefix(row.size());
    if (!isWhole) addSamples(row, predictor);
    for (size_t i = 0; isWhole && i < row.size(); ++i) {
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
