// The names of the files in a 7z archive, read from its header. No file is unpacked.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// In the archive's order; characters beyond Latin-1 are "?". No list when it is encrypted, or packed in a way
// that isn't known. An archive may make endless work: whoever reads one from a stranger opens a purse.
std::optional<std::vector<std::string>> sevenZipNames(std::string_view archive);
