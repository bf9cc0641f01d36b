/*
 * Turns a stream's raw bytes into plain data by running them through the filters the stream names,
 * one feeding the next, and keeps count of how that went. decode_object checks whether a stream is
 * due, decodeStream runs the chain, and filter_decode picks the decoder for one step. Results are
 * sets of DecodeResult values, so data can be decoded and malformed at once. Stream flags remember
 * the outcome and stop a second attempt, while the document's counters add up over all calls.
 */
#include "pdf/filters.h"

#include <algorithm>
#include <new>

#include "core/ascii.h"
#include "pdf/document.h"
#include "toolkit/inflate.h"

namespace {

using Results = FlagSet<DecodeResult>;
constexpr size_t kMostRests = 16;  // kept until streams are read: each takes 80 KB besides its text
constexpr Results decodedBadly = {DecodeResult::decoded, DecodeResult::malformed};

// The full name has to stand before its abbreviation, as filter_name returns the first row with
// the id. Sequences are told apart by the addresses of these rows, so there must be only one
// table.
constexpr pdf_filter_s filters[] = {
    {"FlateDecode", PdfFilterId::flate, false, false},
    {"Fl", PdfFilterId::flate, false, true},
    {"ASCIIHexDecode", PdfFilterId::asciiHex, false, false},
    {"AHx", PdfFilterId::asciiHex, false, true},
    {"ASCII85Decode", PdfFilterId::ascii85, false, false},
    {"A85", PdfFilterId::ascii85, false, true},
    {"RunLengthDecode", PdfFilterId::runLength, false, false},
    {"RL", PdfFilterId::runLength, false, true},
    {"LZWDecode", PdfFilterId::lzw, false, false},
    {"LZW", PdfFilterId::lzw, false, true},
    {"CCITTFaxDecode", PdfFilterId::ccittFax, true, false},
    {"CCF", PdfFilterId::ccittFax, true, true},
    {"JBIG2Decode", PdfFilterId::jbig2, true, false},
    {"DCTDecode", PdfFilterId::dct, true, false},
    {"DCT", PdfFilterId::dct, true, true},
    {"JPXDecode", PdfFilterId::jpx, true, false},
    {"Crypt", PdfFilterId::crypt, false, false},
};

Results decodeFlate(std::string_view data, const pdf_config_s& config, std::string& out, InflateRest* rest) {
  InflateLimits limits;
  limits.chunk = config.flateChunkSize;
  // The threshold is unsigned but the limit is signed, so large values are capped at INT32_MAX
  // instead of turning negative; -1 is passed when detection is off.
  limits.ratio = config.filterDetectMalicious
                     ? static_cast<int32_t>(std::min<uint32_t>(config.flateMaliciousThreshold, INT32_MAX))
                     : -1;
  limits.period = config.flateMaliciousPeriod;
  switch (inflateZlib(data, limits, out, rest)) {
    case InflateResult::ok:
      return DecodeResult::decoded;
    case InflateResult::empty:
      return DecodeResult::empty;
    case InflateResult::damaged:
      return DecodeResult::malformed;
    case InflateResult::malicious:
      return DecodeResult::malicious;
    case InflateResult::internal:
      break;
  }
  return DecodeResult::internal;
}

// The end mark counts as malformed like any other character that is no digit, and a digit left alone before
// it is dropped.
Results decodeAsciiHex(std::string_view data, std::string& out) {
  bool malformed = false;
  int high = -1;
  for (size_t i = 0; i < data.size(); ++i) {
    const int digit = hexValue(data[i]);
    if (digit < 0) {
      malformed |= !isSpace(data[i]);
    } else if (high < 0 && i + 1 < data.size()) {
      high = digit;
    } else {
      // A digit that is the very last character becomes the high half of a byte: "41 4" gives 0x41
      // and 0x40.
      out += static_cast<char>(high < 0 ? digit * 16 : high * 16 + digit);
      high = -1;
    }
  }
  if (out.empty()) return DecodeResult::empty;
  return malformed ? decodedBadly : Results(DecodeResult::decoded);
}

Results decodeAscii85(std::string_view data, std::string& out) {
  bool malformed = false;
  uint32_t group = 0;  // wraps, as five characters can stand for more
  int count = 0;       // of its characters
  const auto add = [&](char c) { group = group * 85 + static_cast<uint32_t>(c - '!'), ++count; };
  const auto flush = [&](size_t bytes) {
    const char all[] = {static_cast<char>(group >> 24), static_cast<char>(group >> 16),
                        static_cast<char>(group >> 8), static_cast<char>(group)};
    out.append(all, bytes);
    group = 0;
    count = 0;
  };
  for (size_t i = 0; i < data.size(); ++i) {
    const char c = data[i];
    if (c >= '!' && c <= 'u') {
      add(c);
      if (count == 5) flush(4);
    } else if (c == 'z') {
      // A z stands for a whole group of zeros and can't come inside another: "8z~>" fails, and
      // filter_decode then drops what was written.
      if (count) return DecodeResult::malformed;
      payForKeeping(4);
      flush(4);
    } else if (c == '~') {
      // The end mark must be the last thing in the data; even a line break after it fails the
      // stream.
      if (data.substr(i) != "~>") return DecodeResult::malformed;
      // A last group of n characters gives n - 1 bytes, worked out before the padding with 'u'
      // raises count. "D]j7" is padded to five and gives three bytes; a single character gives
      // none.
      const int bytes = count - 1;
      while (count && count < 5) add('u');
      if (bytes > 0) flush(static_cast<size_t>(bytes));
      if (out.empty()) return DecodeResult::empty;
      return malformed ? decodedBadly : Results(DecodeResult::decoded);
    } else {
      malformed |= !isSpace(c);
    }
  }
  // Without an end mark, a group that was begun is dropped, but the full ones before it are kept.
  return out.empty() ? Results(DecodeResult::empty) : decodedBadly;
}

Results decodeRunLength(std::string_view data, std::string& out) {
  constexpr uint8_t end = 128;
  while (!data.empty()) {
    if (data.size() < 2) return decodedBadly;  // also the end mark, when it comes last
    const auto length = static_cast<uint8_t>(data[0]);
    data.remove_prefix(1);
    if (length == end) break;
    // Below 128, length + 1 bytes follow to be copied; above it, one byte follows to be repeated
    // 257 - length times, so 0xFF gives two.
    const size_t taken = length < end ? length + 1u : 1;
    if (data.size() < taken) return decodedBadly;
    if (length < end) {
      out += data.substr(0, taken);
    } else {
      // Two bytes of input can grow to 128, far more than filter_decode has paid for ahead.
      payForKeeping(2 * (257u - length));
      out.append(257u - length, data[0]);
    }
    data.remove_prefix(taken);
  }
  return DecodeResult::decoded;
}

// Runs the stream's data through its filters. The result is that of the last one run.
Results decodeStream(pdf_document_s& document, PdfSubtype subtype, pdf_stream_s& stream) {
  // Skipped, outOfMemory and internal have no flag. A skipped stream is therefore tried again by
  // the next call of decode_object.
  constexpr struct {
    DecodeResult result;
    PdfStreamFlag flag;
  } told[] = {{DecodeResult::empty, PdfStreamFlag::empty},
              {DecodeResult::malformed, PdfStreamFlag::malformed},
              {DecodeResult::malicious, PdfStreamFlag::malicious},
              {DecodeResult::unsupported, PdfStreamFlag::unsupportedFilter}};
  Results result = DecodeResult::decoded;
  std::string data;
  for (size_t i = 0; i < stream.filters.size(); ++i) {
    const pdf_filter_s& filter = *stream.filters[i];
    auto& counts = document.filterStatistics.filters[static_cast<size_t>(filter.id)];
    ++counts.usage;
    // Usage is still counted for the whole chain, but no filter runs and no data is stored.
    if (subtype == PdfSubtype::image && !document.config->decodeImages) {
      result = DecodeResult::skipped;
      ++counts.skipped;
      continue;
    }
    std::string out;
    InflateRest rest;
    // The first filter reads the raw bytes, the later ones what came out before. Only the first is
    // given a place for a rest.
    result = filter_decode(filter, i ? data : stream.raw, *document.config, out, i ? nullptr : &rest);
    if (rest.inflater && document.inflateRests.size() < kMostRests)
      document.inflateRests[&stream] = std::move(rest);
    data = std::move(out);
    // Partly malformed output counts as a failure here and as a success below, and still goes on
    // to the next filter.
    if (result != DecodeResult::decoded) ++counts.failure;
    for (const auto& row : told) {
      if (result.has(row.result)) stream.flags.set(row.flag);
    }
    if (!result.has(DecodeResult::decoded)) break;
    ++counts.success;
  }
  const bool decoded = result.has(DecodeResult::decoded);
  if (decoded) {
    stream.decoded = std::move(data);
    stream.flags.set(PdfStreamFlag::decoded);
  }
  if (stream.filters.size() > 1) {
    // The key is the list of table pointers, so an abbreviated name makes another sequence than
    // the full one.
    auto& counts = document.filterStatistics.sequences[stream.filters];
    ++counts.usage;
    ++(decoded ? counts.success : counts.failure);
  }
  return result;
}

}  // namespace

const pdf_filter_s* pdf_filter(std::string_view name) {
  Purse::pay(64);  // many streams may share a long list
  const auto* filter = std::find_if(std::begin(filters), std::end(filters),
                                    [=](const auto& f) { return equalsNoCase(f.name, name); });
  return filter == std::end(filters) ? nullptr : filter;
}

std::string_view filter_name(PdfFilterId id) {
  const auto* filter =
      std::find_if(std::begin(filters), std::end(filters), [=](const auto& f) { return f.id == id; });
  return filter == std::end(filters) ? "Unknown" : filter->name;
}

Results filter_decode(const pdf_filter_s& filter, std::string_view data, const pdf_config_s& config,
                      std::string& out, InflateRest* rest) try {
  out.clear();
  // A filter switched off in the config gives the same result as one without a decoder.
  if (!can_decode(filter.id) || !config.filterEnabled[static_cast<size_t>(filter.id)])
    return DecodeResult::unsupported;
  if (data.empty()) return DecodeResult::empty;
  if (filter.id == PdfFilterId::flate) return decodeFlate(data, config, out, rest);

  const auto decode = filter.id == PdfFilterId::asciiHex  ? decodeAsciiHex
                      : filter.id == PdfFilterId::ascii85 ? decodeAscii85
                                                          : decodeRunLength;
  Purse::pay(4 * uint64_t{data.size()});  // at most that much comes out, but for runs
  const Results result = decode(data, out);
  // A decoder may have written whole groups before it gave up, and the caller is promised nothing
  // then.
  if (!result.has(DecodeResult::decoded)) out.clear();
  return result;
} catch (const std::bad_alloc&) {
  return DecodeResult::outOfMemory;
}

void decode_object(pdf_document_s& document, pdf_object_s& object) {
  if (!object.stream) return;
  pdf_stream_s& stream = *object.stream;
  if (!stream.flags.has(PdfStreamFlag::encoded)) return;
  // These flags are the marks of an earlier attempt. Skipped and encrypted streams get none of
  // them here and are counted anew at the next call.
  if (stream.flags.hasAny({PdfStreamFlag::decoded, PdfStreamFlag::malformed, PdfStreamFlag::malicious,
                           PdfStreamFlag::empty, PdfStreamFlag::unsupportedFilter})) {
    return;
  }
  ++document.encodedStreams;
  if (object.flags.has(PdfObjectFlag::encryptedObject) || document.encrypted) {
    ++document.encryptedStreams;
    return;
  }
  // The decoders take no parameters, so a stream that has some is refused before its data is
  // touched.
  if (object.flags.has(PdfObjectFlag::decodeParams)) {
    stream.flags.set(PdfStreamFlag::unsupportedFilter);
    ++document.unsupportedFilters;
    return;
  }
  const Results result = decodeStream(document, object.subtype, stream);
  if (result.hasAny({DecodeResult::outOfMemory, DecodeResult::internal})) throw DecoderFailure();
  if (result.has(DecodeResult::decoded)) {
    ++document.decodedStreams;
    // Only the bytes go; rawSize keeps their number.
    if (document.config->freeRawIfEncoded) stream.raw = {};
  }
  document.skippedDecodings += result.has(DecodeResult::skipped);
  document.emptyDecodedData += result.has(DecodeResult::empty);
  document.maliciousDecodedData += result.has(DecodeResult::malicious);
  document.malformedDecodedData += result.has(DecodeResult::malformed);
  document.unsupportedFilters += result.has(DecodeResult::unsupported);
}

void decode_all_objects(pdf_document_s& document) {
  for (pdf_object_s& object : document.objects) decode_object(document, object);
}
