// Builds ZIP archives for tests.
#pragma once

#include <zlib.h>

#include <cstdint>
#include <string>
#include <vector>

#include "toolkit/testing.h"

struct ZipMember {
  std::string name;
  std::string data;
  uint16_t method = 8;
  uint16_t flags = 0;
  int64_t declared = -1;  // size in the directory, where it isn't the real one
  uint32_t checksumError = 0;
};

// An archive of which tests damage single fields.
struct TestZip {
  std::string bytes;
  std::vector<size_t> headers;  // in the directory
  size_t end = 0;               // of the directory

  std::string with(size_t at, const std::string& patch) const {
    return std::string(bytes).replace(at, patch.size(), patch);
  }
  std::string cut(size_t size) const { return bytes.substr(0, size); }
};

// The files stand in the opposite order of the directory.
inline TestZip testZip(const std::vector<ZipMember>& members) {
  TestZip made;
  std::string directory;
  std::vector<std::string> headers;
  for (auto m = members.rbegin(); m != members.rend(); ++m) {
    std::string packed = m->data;
    if (m->method == 8) {
      packed = deflated(m->data);
      packed = packed.substr(2, packed.size() - 6);
    }
    const auto checksum = static_cast<uint32_t>(
        crc32(0, reinterpret_cast<const Bytef*>(m->data.data()), static_cast<uInt>(m->data.size())));
    const std::string about = le(20, 2) + le(m->flags, 2) + le(m->method, 2) + le(0, 4);
    const std::string sums = le(checksum ^ m->checksumError, 4) + le(packed.size(), 4) +
                             le(m->declared < 0 ? m->data.size() : static_cast<uint64_t>(m->declared), 4);
    headers.insert(headers.begin(), "PK\1\2" + le(20, 2) + about + sums + le(m->name.size(), 2) + le(0, 12) +
                                        le(made.bytes.size(), 4) + m->name);
    const bool described = m->flags & 8;  // the sums follow the data
    made.bytes += "PK\3\4" + about + (described ? le(0, 12) : sums) + le(m->name.size(), 2) + le(0, 2) +
                  m->name + packed + (described ? "PK\7\10" + sums : "");
  }
  const size_t start = made.bytes.size();
  for (const std::string& header : headers) {
    made.headers.push_back(made.bytes.size());
    made.bytes += header;
  }
  made.end = made.bytes.size();
  made.bytes += "PK\5\6" + le(0, 4) + le(members.size(), 2) + le(members.size(), 2) +
                le(made.end - start, 4) + le(start, 4) + le(0, 2);
  return made;
}
