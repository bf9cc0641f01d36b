/*
 * Fills the document's metadata from the information objects that its trailers name. Trailers are
 * taken in their stored order and a field keeps the first value found, so later objects only fill
 * gaps.
 */
#include <set>

#include "core/ascii.h"
#include "pdf/findings.h"
#include "pdf/values.h"

void extract_metadata(pdf_document_s& document) {
  pdf_metadata_s& metadata = document.metadata;
  const struct {
    PdfPattern key;
    // A reference, so that a value stored through the table lands in the document's metadata.
    std::string& value;
  } fields[] = {
      {PdfPattern::creatorToken, metadata.creator},   {PdfPattern::creationDateToken, metadata.creationDate},
      {PdfPattern::modDateToken, metadata.modDate},   {PdfPattern::producerToken, metadata.producer},
      {PdfPattern::keywordsToken, metadata.keywords}, {PdfPattern::titleToken, metadata.title},
      {PdfPattern::authorToken, metadata.author},     {PdfPattern::subjectToken, metadata.subject},
  };
  std::set<const pdf_object_s*> read;  // many trailers may name one object
  for (const pdf_trailer_s& trailer : document.trailers) {
    const auto id = document_extract_object_reference(trailer.dictionary, PdfPattern::infoToken);
    const pdf_object_s* info = id ? document_get_object(document, *id, PdfWanted::dictionary) : nullptr;
    // The insert fails for an object read before, which then is skipped like a missing one.
    if (!info || !read.insert(info).second) continue;
    for (const auto& field : fields) {
      if (!field.value.empty()) continue;
      const auto value = document_extract_string_value(&document, info, info->dictionary, field.key);
      // A key without a usable string leaves the field open for the next trailer's object.
      if (!value) continue;
      field.value = *value;
      ++metadata.count;
    }
  }
}
