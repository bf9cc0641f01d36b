/*
 * Sorts a buffer by its file type, hands it to the compound or the OOXML parser and wraps the
 * outcome for C callers. parse_office_document allocates the document and opens a purse, from
 * which parseOffice and the parsers below it pay. An emptied purse ends the work early, yet the
 * caller still gets the partial document, marked as costly. Users of the settings are counted in
 * one shared object.
 */
#include "office/document.h"

#include <new>

#include "office/compoundreader.h"
#include "office/packagereader.h"
#include "office/patterns.h"
#include "toolkit/analyserusers.h"
#include "toolkit/filetype.h"

namespace {

AnalyserUsers users;

OfficeResult parse(std::string_view data, Analysis& analysis, office_document_s& document) {
  switch (fileType(data)) {
    case FileType::compound:
      document.kind = office_document_s::ole2;
      return parse_compound_document(data, analysis, document.compound);
    case FileType::zip: {
      const OfficeResult result = parse_ooxml_document(data, analysis, document.ooxml);
      if (result != kOfficeOtherZip) document.kind = office_document_s::ooxmlPackage;
      return result;
    }
    default:
      return kOfficeUnknownType;
  }
}

}  // namespace

uint8_t office_parser_init(FILE* log, uint32_t level) {
  return users.enter(office_patterns, log, level);
}

void office_parser_destroy() {
  users.leave(office_config_destroy);
}

OfficeResult parseOffice(std::string_view data, office_document_s& document) {
  Analysis analysis;
  OfficeResult result = kOfficeInvalid;
  try {
    result = parse(data, analysis, document);
  } catch (const Purse::Empty&) {
    // result is still kOfficeInvalid here, since the throw came before its assignment.
    analysis.isCostly = true;
  }
  document.isCostly = analysis.isCostly;
  return result;
}

uint32_t parse_office_document(office_document_s** out, const char* name, const uint8_t* data,
                               uint32_t length) {
  *out = nullptr;
  try {
    auto document = std::make_unique<office_document_s>();
    // Null data counts as empty input, whatever length says.
    const std::string_view bytes(reinterpret_cast<const char*>(data), data ? length : 0);
    OfficeResult result = kOfficeInvalid;
    // A fixed sum plus a share for each byte, so the work allowed grows with the input.
    Purse purse(Purse::kCommon + Purse::kForByte * bytes.size());
    purse.spendOn([&] { result = parseOffice(bytes, *document); });
    if (document->ooxml && name) document->ooxml->name = name;
    *out = document.release();
    return result;
  } catch (const std::bad_alloc&) {
    return kOfficeNoMemory;
  }
}

void office_document_free(office_document_s* document) {
  delete document;
}
