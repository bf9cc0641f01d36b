// Helpers of the tests of all who read files and documents.
#pragma once

#include <zlib.h>

#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

// Little-endian.
inline std::string le(uint64_t value, size_t bytes) {
  std::string out;
  for (; bytes; --bytes, value >>= 8) out += static_cast<char>(value);
  return out;
}

// Copies of a text, one behind the other.
inline std::string copies(std::string_view text, size_t times) {
  std::string out;
  out.reserve(text.size() * times);
  while (times--) out += text;
  return out;
}

// In the zlib format: the packed data between a header of two bytes and a checksum of four.
inline std::string deflated(std::string_view data) {
  uLongf size = compressBound(static_cast<uLong>(data.size()));
  std::string out(size, '\0');
  compress(reinterpret_cast<Bytef*>(out.data()), &size, reinterpret_cast<const Bytef*>(data.data()),
           static_cast<uLong>(data.size()));
  out.resize(size);
  return out;
}

// What a function writes into a file.
inline std::string written(const std::function<void(std::FILE*)>& write) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::tmpfile(), std::fclose);
  write(file.get());
  std::string text(static_cast<size_t>(std::ftell(file.get())), '\0');
  std::rewind(file.get());
  text.resize(std::fread(text.data(), 1, text.size(), file.get()));
  return text;
}
