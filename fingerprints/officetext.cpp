#include "fingerprints/officetext.h"

#include <algorithm>

#include "core/tblock.h"
#include "toolkit/filetype.h"
#include "toolkit/inflate.h"

namespace {

constexpr size_t kMostFiles = 8;
// How the files begin: compound ones, and those that hold one in zlib's format behind some fields.
constexpr std::string_view kPlain = "0M8R4KGxGuE", kPacked = "QWN0aXZlTWltZ";

std::string decode(std::string_view text) {
  constexpr std::string_view others = "<>\"'&;:-%{}()[]#";  // end it in XML, in MIME and in scripts
  const TBLOCK base64 = toBlock(text.substr(0, text.find_first_of(others)));
  std::string file(base64.len, '\0');
  TBLOCK decoded = toBlock(file);
  TBLOCK::BlockUnbase64(base64, decoded, true);
  file.resize(decoded.len);
  return file;
}

// The packed data begins at no fixed place.
std::string unpack(std::string_view file, Budget& budget) {
  constexpr size_t kLongestFields = 256;
  std::string unpacked;
  for (size_t at = 0; (at = file.find('x', at)) < kLongestFields; ++at) {
    if (inflateZlib(file.substr(at), {.ratio = -1}, budget, unpacked) == InflateResult::ok) break;
  }
  return unpacked;
}

}  // namespace

std::vector<std::string> compoundFilesIn(std::string_view text, Budget& budget) {
  std::vector<std::string> files;
  for (const std::string_view start : {kPlain, kPacked}) {
    for (size_t at = 0; files.size() < kMostFiles && (at = text.find(start, at)) != text.npos; ++at) {
      if (!budget.take(text.size() - at)) return files;
      std::string file = decode(text.substr(at));
      if (start == kPacked) file = unpack(file, budget);
      if (fileType(file) == FileType::compound) files.push_back(std::move(file));
    }
  }
  return files;
}
