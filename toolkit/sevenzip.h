// The names of the files in a 7z archive, read from its header. No file is unpacked.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// In the archive's order, at most `most` of them; characters beyond Latin-1 are "?". None when the header is
// damaged or encrypted.
std::vector<std::string> sevenZipNames(std::string_view archive, size_t most);
