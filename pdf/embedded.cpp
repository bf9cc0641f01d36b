/*
 * Collects the files embedded in a document. From a file specification it follows the EF entry to
 * a reference and from there to the stream, unless the settings rule the file out by its name.
 */
#include <algorithm>

#include "core/ascii.h"
#include "pdf/findings.h"
#include "pdf/values.h"

namespace {

bool config_extract_embedded_file(const pdf_config_s& config, std::string_view name) {
  if (config.extractFiles != ExtractFiles::whitelist) return config.extractFiles == ExtractFiles::all;
  // Only what follows the last dot counts: "a.tar.gz" is looked up as "gz". Names without a dot or
  // with nothing behind it don't match.
  const size_t dot = name.rfind('.');
  const auto& extensions = config.extractFilesWhitelist;
  return dot != name.npos && dot + 1 < name.size() &&
         std::any_of(extensions.begin(), extensions.end(),
                     [&](const std::string& e) { return equalsNoCase(e, name.substr(dot + 1)); });
}

}  // namespace

void extract_embedded_file(pdf_document_s& document, pdf_object_s& object) {
  if (object.type != PdfType::filespec || object.dictionary.empty()) return;
  const auto files = document_extract_dict_value(&document, &object, object.dictionary, PdfPattern::efToken);
  if (!files) return;
  const auto id = document_extract_object_reference(*files, PdfPattern::fToken);
  if (!id) return;
  const auto name =
      document_extract_string_value(nullptr, &object, object.dictionary, PdfPattern::fToken).value_or("");
  // Asked before the stream is fetched. A missing name is empty here, which a whitelist refuses.
  if (!config_extract_embedded_file(*document.config, name)) return;
  const pdf_object_s* file = document_get_object_and_stream(document, *id);
  if (file) document_embedded_file_add(document, {std::string(name), file->data()});
}
