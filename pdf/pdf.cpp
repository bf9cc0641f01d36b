/*
 * Offers the analyser to C callers. An analysis spends from the purse that is already open, or
 * from a new one that grows with the input.
 */
#include "pdf/pdf.h"

#include <memory>
#include <new>

#include "pdf/patterns.h"
#include "pdf/steps.h"
#include "toolkit/analyserusers.h"

namespace {

AnalyserUsers users;

// Without input *out stays untouched. Otherwise it is null until the analysis has finished, and
// the unique_ptr keeps ownership up to then, so a failure caught here frees the half-made
// document.
uint32_t parsePaid(pdf_document_s** out, const uint8_t* data, uint32_t length) {
  if (!data || !length) return PDF_NO_INPUT;
  *out = nullptr;
  Purse::pay(length);
  try {
    const std::string_view text(reinterpret_cast<const char*>(data), length);
    auto document = std::make_unique<pdf_document_s>(text, pdf_config());
    parse_document(*document);
    *out = document.release();
    return PDF_OK;
  } catch (const std::bad_alloc&) {
    return PDF_OUT_OF_MEMORY;
  } catch (const DecoderFailure&) {
    return PDF_DECODER_FAILURE;
  }
}

}  // namespace

uint8_t pdf_parser_init(FILE* log, uint32_t level) {
  return users.enter(pdf_patterns, log, level);
}

void pdf_parser_destroy() {
  users.leave(pdf_config_destroy);
}

uint32_t parse_pdf(pdf_document_s** out, const uint8_t* data, uint32_t length) {
  if (Purse::isOpen()) return parsePaid(out, data, length);
  uint32_t result = PDF_OK;
  Purse(Purse::kCommon + Purse::kForByte * length).spendOn([&] { result = parsePaid(out, data, length); });
  return result;
}

void document_free(pdf_document_s* document) {
  delete document;
}
