// Documents that offices save as text: in XML, as a web page with its parts (MIME), or as RTF.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "office/package.h"

// Hands over each compound file in the text, as macros and objects are kept in, and lists what lies
// elsewhere. `packages` receives the data of older objects that hold any other file: it is what compound
// files have in a stream "\1Ole10Native".
void readOfficeText(std::string_view text, const std::function<void(std::string_view file)>& onFile,
                    std::vector<ooxml_uri_s>& uris, std::vector<std::string>& packages);
