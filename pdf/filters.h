// Decodes streams through the filters that they name, and counts how it went.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/flagset.h"
#include "pdf/config.h"

struct pdf_document_s;
struct pdf_object_s;
struct InflateRest;

enum class PdfFilterId : uint32_t {
  asciiHex = 0,
  ascii85 = 1,
  lzw = 2,
  flate = 3,
  runLength = 4,
  ccittFax = 5,
  jbig2 = 6,
  dct = 7,
  jpx = 8,
  crypt = 9,
  unknown = 10,
};

// A name of a filter. Filters are handed around as pointers into the one table of them.
struct pdf_filter_s {
  std::string_view name;
  PdfFilterId id;
  bool imageSpecific;
  bool abbreviation;
};
using PdfFilters = std::vector<const pdf_filter_s*>;

// Whether there is a decoder. The other filters are only recognised.
constexpr bool can_decode(PdfFilterId id) {
  return id <= PdfFilterId::runLength && id != PdfFilterId::lzw;
}

// Null for an unknown name. Case doesn't count.
const pdf_filter_s* pdf_filter(std::string_view name);

std::string_view filter_name(PdfFilterId id);  // in full

// How a decoder fared. Data may be decoded though part of it was malformed.
enum class DecodeResult { decoded, skipped, empty, outOfMemory, malicious, malformed, unsupported, internal };

// `out` receives the data when the result has "decoded", else nothing. `rest`: for malicious data, as
// inflateZlib fills it.
FlagSet<DecodeResult> filter_decode(const pdf_filter_s& filter, std::string_view data,
                                    const pdf_config_s& config, std::string& out,
                                    InflateRest* rest = nullptr);

struct pdf_filter_stat_s {
  struct Counts {
    uint32_t usage = 0, success = 0, skipped = 0, failure = 0;
  };
  std::array<Counts, 11> filters;          // by PdfFilterId
  std::map<PdfFilters, Counts> sequences;  // of two filters or more
};

// Decodes the object's stream unless that was tried before. Throws DecoderFailure.
void decode_object(pdf_document_s& document, pdf_object_s& object);
void decode_all_objects(pdf_document_s& document);

// A decoder that ran out of memory or failed within itself: the analysis ends.
struct DecoderFailure {};
