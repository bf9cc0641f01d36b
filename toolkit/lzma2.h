#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// What the tables cost that each LZMA stream needs, however short it is.
inline constexpr uint64_t kLzmaTables = 28'000;

// Unpacks LZMA2 data, which is made of chunks: LZMA streams and plain bytes. `out` has the size that is
// expected and is cut to what came of it.
void unpackLzma2(std::string_view packed, std::string& out);
