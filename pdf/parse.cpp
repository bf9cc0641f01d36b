#include "pdf/steps.h"

void parse_document(pdf_document_s& document) {
  const pdf_config_s& config = *document.config;
  if (config.parseTrailer) parse_trailers(document);
  if (config.parseXref) parse_xref_tables(document);
  scan_objects(document);
  if (config.parseObjStm) parse_object_streams(document);
  if (config.parseObjStmXref) parse_xref_streams(document);
  decode_all_objects(document);
}
