/*
 * Sums up a document as letters for its features, a colon and letters for its typed objects, in
 * their order. It appends to the fingerprint, so that has to start empty, with features and
 * objects already gathered.
 */
#include "core/ascii.h"
#include "pdf/object.h"
#include "pdf/steps.h"

void document_generate_fingerprint(pdf_document_s& document) {
  const pdf_metadata_s& metadata = document.metadata;
  const bool described =
      !(metadata.creator.empty() && metadata.producer.empty() && metadata.keywords.empty() &&
        metadata.title.empty() && metadata.author.empty() && metadata.subject.empty());
  const struct {
    char letter;
    bool present;  // then it is a capital
  } features[] = {
      {'P', document.pages > 1},
      {'I', document.images > 0},
      {'U', !document.uris.empty()},
      {'E', !document.emailsInUris.empty()},
      {'O', document.objectStreams > 0},
      {'J', !document.javascript.empty()},
      {'S', document.flags.has(PdfFlag::suspiciousOptionFound)},
      {'M', described},
  };
  std::string& out = document.fingerprint;
  for (const auto& feature : features) out += feature.present ? feature.letter : toLower(feature.letter);
  out += ':';

  const uint32_t limit = document.config->fingerprintObjectCountLimit;
  // With no limit set, the number of objects serves, as an object adds one letter at most. Objects
  // with neither type nor subtype add none and don't use up the limit.
  const size_t most = out.size() + (limit ? limit : document.objects.size());
  for (const pdf_object_s& object : document.objects) {
    if (out.size() >= most) break;
    // The subtype goes before the type, so an object with /Type/Annot/Subtype/Text is told by
    // Text.
    if (object.subtype != PdfSubtype::none) {
      out += object_subtype_abbreviated_char(object.subtype);
    } else if (object.type != PdfType::none) {
      out += object_type_abbreviated_char(object.type);
    }
  }
}
