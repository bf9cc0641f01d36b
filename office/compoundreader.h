// Reads a compound file: header, allocation tables, directory and streams, then what is in them.
#pragma once

#include <memory>
#include <string_view>

#include "office/analysis.h"
#include "office/document.h"

// `out` stays null for no data; otherwise it holds what was read, also when the file is invalid.
OfficeResult parse_compound_document(std::string_view data, Analysis& analysis,
                                     std::unique_ptr<compound_document_s>& out);
