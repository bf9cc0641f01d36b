/*
 * Runs the steps of an analysis in the order of a table, leaving out those that the settings
 * switch off. They share only the document, in which later steps find what earlier ones stored.
 */
#include "pdf/steps.h"
#include "pdf/unpack.h"

void parse_document(pdf_document_s& document) {
  const pdf_config_s& config = *document.config;
  const struct {
    bool isWanted;
    void (*run)(pdf_document_s& document);
  } steps[] = {
      {config.parseHeader, parse_header},
      {config.findEof, find_eof},
      {config.parseTrailer, parse_trailers},
      {config.parseXref, parse_xref_tables},
      {true, scan_objects},
      {true, decipher_document},
      {true, find_current_objects},
      {config.parseObjStm, parse_object_streams},
      {true, extract_links},
      {config.parseObjStmXref, parse_xref_streams},
      {config.extractImageInfo, read_images},
      {true, decode_all_objects},
      {true, read_streams},
      {true, process_pdf_document},
      {config.parseXref, check_xrefs},
      {true, process_all_objects},
      {config.detectText, detect_text},
  };
  // No step can take from those behind it what they need to look at the little that it found.
  try {
    for (const auto& step : steps) {
      // False marks the document and lets the next step run, whereas an empty purse ends the loop.
      if (step.isWanted && !Purse::payHalfFor([&] { step.run(document); })) document.isCostly = true;
    }
  } catch (const Purse::Empty&) {
    document.isCostly = true;
  }
  // Reached even after an empty purse, so a document read in part still gets its percentages.
  tell_percentages(document);
  if (document.isCostly) Purse::tellShort();
  if (config.generateFingerprint) document_generate_fingerprint(document);
}
