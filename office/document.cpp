#include "office/document.h"

#include <mutex>
#include <new>

#include "office/compoundreader.h"
#include "office/packagereader.h"
#include "office/patterns.h"
#include "toolkit/filetype.h"
#include "toolkit/log.h"

namespace {

std::mutex mutex;
uint32_t users = 0;

OfficeResult parse(std::string_view data, office_document_s& document) {
  Analysis analysis;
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

uint8_t office_parser_init(FILE* log, uint32_t level) try {
  const std::lock_guard lock(mutex);
  if (!users) {
    if (!office_patterns().ready()) return 0;
    if (log) startLog(log, static_cast<LogLevel>(level));
  }
  ++users;
  return 1;
} catch (const std::bad_alloc&) {
  return 0;
}

void office_parser_destroy() {
  const std::lock_guard lock(mutex);
  if (!users || --users) return;
  office_config_destroy();
  stopLog();
}

uint32_t parse_office_document(office_document_s** out, const char* name, const uint8_t* data,
                               uint32_t length) {
  *out = nullptr;
  try {
    auto document = std::make_unique<office_document_s>();
    const std::string_view bytes(reinterpret_cast<const char*>(data), data ? length : 0);
    const OfficeResult result = parse(bytes, *document);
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
