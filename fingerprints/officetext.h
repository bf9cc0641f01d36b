// Documents that offices save as text: in XML, as a web page with its parts (MIME), or as RTF.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "office/package.h"

// Hands over each compound file in the text, as macros and objects are kept in, and lists what lies
// elsewhere.
void readOfficeText(std::string_view text, const std::function<void(std::string_view file)>& onFile,
                    std::vector<ooxml_uri_s>& uris);
