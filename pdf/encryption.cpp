#include <optional>

#include "pdf/steps.h"
#include "pdf/text.h"
#include "pdf/values.h"

namespace {

// The object that tells how the document is encrypted.
std::optional<pdf_object_id_s> encryptionObject(const pdf_document_s& document) {
  for (const pdf_trailer_s& trailer : document.trailers) {
    if (auto id = document_extract_object_reference(trailer.dictionary, PdfPattern::encryptToken)) return id;
  }
  for (const pdf_object_s& object : document.objects) {
    if (auto id = document_extract_object_reference(object.dictionary, PdfPattern::encryptToken)) return id;
  }
  return {};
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
  const auto id = encryptionObject(document);
  pdf_object_s* object = id ? document_get_object(document, *id, PdfWanted::dictionary) : nullptr;
  if (!object) {
    const bool exists = id && document_get_object(document, *id, PdfWanted::anything);
    document.flags.set(exists ? PdfFlag::encryptionParametersMissing : PdfFlag::objectLookupNotFound);
    return;
  }
  if (document.config->convertHexString) process_hex_encoded_string(document, *object, false);
  const auto version = document_extract_int_value(&document, object, object->dictionary,
                                                  PdfPattern::algorithmUsedForEncryption);
  document.flags.set(algorithm(version.value_or(0)));
}
