#include "pdf/steps.h"

void parse_document(pdf_document_s& document) {
  const pdf_config_s& config = *document.config;
  if (config.parseHeader) parse_header(document);
  if (config.findEof) find_eof(document);
  if (config.parseTrailer) parse_trailers(document);
  if (config.parseXref) parse_xref_tables(document);
  scan_objects(document);
  if (document.flags.has(PdfFlag::encryptedFile)) decipher_document(document);
  if (config.parseObjStm) parse_object_streams(document);
  if (config.parseObjStmXref) parse_xref_streams(document);
  if (config.extractImageInfo) read_images(document);
  decode_all_objects(document);
  process_pdf_document(document);
  if (config.parseXref) check_xrefs(document);
  process_all_objects(document);
  if (config.detectText) detect_text(document);
  if (config.generateFingerprint) document_generate_fingerprint(document);
}
