/*
 * Finds out how a document is encrypted and whether to treat it so. It looks for the object that a
 * trailer or cross-reference stream refers to, turns its version into a flag, and then decides on
 * `encrypted`. That needs more than the keyword: parameters must exist, and no stream may prove
 * readable as it stands.
 */
#include <algorithm>
#include <optional>

#include "pdf/steps.h"
#include "pdf/text.h"
#include "pdf/values.h"

namespace {

// The object that tells how the document is encrypted.
std::optional<pdf_object_id_s> encryptionObject(const pdf_document_s& document) {
  // The first reference found wins, and trailers are asked before cross-reference streams.
  for (const pdf_trailer_s& trailer : document.trailers) {
    if (auto id = document_extract_object_reference(trailer.dictionary, PdfPattern::encryptToken)) return id;
  }
  for (const pdf_object_s& object : document.objects) {
    if (object.type != PdfType::xref) continue;
    if (auto id = document_extract_object_reference(object.dictionary, PdfPattern::encryptToken)) return id;
  }
  return {};
}

// Whether a stream can be unpacked as it is, though the document says that it is encrypted. No reader may
// ever look at the trailer that says so.
bool hasPlainStream(const pdf_document_s& document) {
  return std::any_of(document.objects.begin(), document.objects.end(), [&](const pdf_object_s& object) {
    // These are never encrypted, or not always.
    if (!object.stream || object.type == PdfType::xref || object.type == PdfType::metadata) return false;
    const PdfFilters& filters = object.stream->filters;
    // Only streams whose first filter is Flate are tried, since the attempt to unpack them shows
    // whether the bytes make sense.
    if (filters.empty() || filters.front()->id != PdfFilterId::flate) return false;
    std::string out;
    // The first 1024 bytes are enough for a trial. It reads `raw`, which is emptied once a stream
    // is decoded, so this must run before that.
    return filter_decode(*filters.front(), object.stream->raw.substr(0, 1024), *document.config, out)
        .hasAny({DecodeResult::decoded, DecodeResult::malicious});
  });
}

PdfFlag algorithm(uint32_t version) {
  switch (version) {
    case 1:
      return PdfFlag::rc4With40Bits;
    case 2:
      return PdfFlag::rc4With40To128Bits;
    case 4:
      return PdfFlag::aesWith128Bits;
    case 5:
      return PdfFlag::aesWith256Bits;
    default:
      return PdfFlag::unknownAlgorithmEncryption;
  }
}

}  // namespace

void decipher_document(pdf_document_s& document) {
  if (!document.flags.has(PdfFlag::encryptedFile)) return;
  const auto id = encryptionObject(document);
  pdf_object_s* object = id ? document_get_object(document, *id, PdfWanted::dictionary) : nullptr;
  if (object) {
    // Comes before the version is read, which is taken from the dictionary as this step leaves it.
    if (document.config->convertHexString) process_hex_encoded_string(document, *object, false);
    const auto version = document_extract_int_value(&document, object, object->dictionary,
                                                    PdfPattern::algorithmUsedForEncryption);
    // Without a version this is 0, which counts as an unknown algorithm.
    document.flags.set(algorithm(version.value_or(0)));
  } else {
    // An object such as "5" exists but has no parameters. With no reference at all, the lookup
    // counts as failed.
    const bool exists = id && document_get_object(document, *id, PdfWanted::anything);
    document.flags.set(exists ? PdfFlag::encryptionParametersMissing : PdfFlag::objectLookupNotFound);
  }
  // The trailer may hold the parameters itself, as in "/Encrypt <</V 2>>". Without a document to
  // look in, a reference to a missing object doesn't count.
  const auto tellsItself = [](const pdf_trailer_s& trailer) {
    return document_extract_dict_value(nullptr, nullptr, trailer.dictionary, PdfPattern::encryptToken)
        .has_value();
  };
  document.encrypted =
      (object || std::ranges::any_of(document.trailers, tellsItself)) && !hasPlainStream(document);
}
