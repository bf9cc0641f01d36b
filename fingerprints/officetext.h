// Documents that offices save as text: in XML, as a web page with its parts (MIME), or as RTF.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "office/package.h"

struct OfficeText {
  std::vector<std::string> files;  // compound ones, as macros are kept in
  std::vector<ooxml_uri_s> uris;   // of what lies elsewhere
};

void readOfficeText(std::string_view text, OfficeText& found);
