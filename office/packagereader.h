// Reads an Office Open XML package: some of its parts, and the documents inside it.
#pragma once

#include <memory>
#include <string_view>

#include "office/analysis.h"
#include "office/document.h"

// `out` stays null for no data, and for archives that are no package. Otherwise it holds what was read, also
// when the package is invalid.
OfficeResult parse_ooxml_document(std::string_view data, Analysis& analysis,
                                  std::unique_ptr<ooxml_document_s>& out);
