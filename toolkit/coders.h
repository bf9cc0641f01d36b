// Undoes what packs data in 7z archives, and single files.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// `method` and `properties` are those of a coder in the archive, `size` is what it should give: damaged data
// give less. None when the method isn't known, or a cipher.
std::optional<std::string> undoCoder(uint64_t method, std::string_view properties, std::string_view packed,
                                     uint64_t size);

// Receives what comes out, piece by piece, and answers whether it wants more.
using UnpackedSink = std::function<bool(std::string_view)>;

// Unpacks a file that gzip, bzip2, xz or lzma packed; false for any other.
bool undoCompression(std::string_view file, const UnpackedSink& sink);
// Its first `most` bytes, at least one.
std::optional<std::string> undoCompression(std::string_view file, uint64_t most);
