#pragma once

#include <string>
#include <string_view>

// Unpacks LZMA2 data, which is made of chunks: LZMA streams and plain bytes. `out` has the size that is
// expected and is cut to what came of it.
void unpackLzma2(std::string_view packed, std::string& out);
