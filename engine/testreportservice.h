// For tests: a report service on the loopback address, which reads what clients send it.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <lzma/LzmaDec.h>
#include <openssl/evp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <string>
#include <vector>

// Takes datagrams on a UDP socket and turns them back into report texts: receive() collects them,
// read() deciphers and unpacks one, reports() does both. The client must send to port(), and for
// enciphered reports `mixing` or `secretKey` must match its own before they are read.
class ReportService {
 public:
  ReportService() : socket_(socket(AF_INET, SOCK_DGRAM, 0)) {
    address_.sin_family = AF_INET;
    address_.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address_;
    auto* const general = reinterpret_cast<sockaddr*>(&address_);
    // The port in address_ is still 0, so the system picks a free one. getsockname then stores it
    // in address_, where port() and receive() find it.
    EXPECT_EQ(bind(socket_, general, size), 0);
    EXPECT_EQ(getsockname(socket_, general, &size), 0);
  }
  ~ReportService() { close(socket_); }
  std::string port() const { return std::to_string(ntohs(address_.sin_port)); }

  // All datagrams that have been sent to it.
  std::vector<std::string> receive() const {
    // recv blocks when nothing is waiting, so the service sends itself an end mark. What clients
    // sent before this call is queued ahead of it.
    const std::string last = "last";
    sendto(socket_, last.data(), last.size(), 0, reinterpret_cast<const sockaddr*>(&address_),
           sizeof address_);
    std::vector<std::string> datagrams;
    for (std::string datagram;; datagrams.push_back(datagram)) {
      // Larger than any UDP datagram, so none is cut; the next line shrinks the string to what
      // came.
      datagram.resize(65536);
      datagram.resize(static_cast<size_t>(recv(socket_, datagram.data(), datagram.size(), 0)));
      if (datagram == last) return datagrams;
    }
  }
  // The reports in them.
  std::vector<std::string> reports() const {
    std::vector<std::string> texts;
    for (const std::string& datagram : receive()) texts.push_back(read(datagram));
    return texts;
  }

  uint64_t mixing = 0;    // shared with the client, like
  std::string secretKey;  // that of the dictionary

  std::string read(const std::string& datagram) const {
    std::string packed = datagram;
    // Two enciphered forms, anything else is taken as merely packed. After "QWCH" come eight hex
    // digits, from which key and start vector are derived, and the cipher text begins at 12. After
    // "QWCA" and one more byte comes the start vector itself, 16 bytes from 5 to 20, and the
    // cipher text begins at 21.
    if (datagram.starts_with("QWCH")) {
      const uint64_t stamp = std::stoull(datagram.substr(4, 8), nullptr, 16);
      packed =
          decipher(datagram.substr(12), derive(stamp >> 1 ^ mixing, 32), derive(stamp >> 4 ^ mixing, 16));
    } else if (datagram.starts_with("QWCA")) {
      packed = decipher(datagram.substr(21), secretKey, datagram.substr(5, 16));
    }
    return unpack(packed);
  }

 private:
  static std::string unpack(const std::string& packed) {
    uint32_t header[6] = {};  // name, length of the header, properties (8 bytes), packed and unpacked length
    EXPECT_GT(packed.copy(reinterpret_cast<char*>(header), sizeof header), 23u);
    // header[4] must account for every byte after the 24 of the header, so a cut datagram fails
    // here.
    EXPECT_TRUE(packed.starts_with("QXKZ") && header[1] == 24 && header[4] == packed.size() - 24);
    ISzAlloc allocator = {[](void*, size_t n) { return std::malloc(n); },
                          [](void*, void* p) { std::free(p); }};
    std::string text(header[5], 0);
    SizeT length = text.size(), read = header[4];
    ELzmaStatus status;
    const auto* const bytes = reinterpret_cast<const uint8_t*>(packed.data());
    // Five of the eight property bytes are what LZMA needs.
    EXPECT_EQ(LzmaDecode(reinterpret_cast<uint8_t*>(text.data()), &length, bytes + 24, &read, bytes + 8, 5,
                         LZMA_FINISH_END, &status, &allocator),
              SZ_OK);
    return text;
  }
  // An xorshift generator whose first ten steps are thrown away. Each later step yields four
  // bytes, so a key of 32 takes 18 steps and a start vector of 16 takes 14. `length` should be a
  // multiple of four.
  static std::string derive(uint64_t seed, size_t length) {
    uint32_t state[4] = {static_cast<uint32_t>(seed), static_cast<uint32_t>(seed >> 32)};
    std::string bytes;
    for (int step = 0; bytes.size() < length; ++step) {
      const uint32_t t = state[0] ^ (state[0] << 11), w = state[3];
      for (int i = 0; i < 3; ++i) state[i] = state[i + 1];
      state[3] = w ^ (w >> 19) ^ t ^ (t >> 8);
      if (step >= 10) bytes.append(reinterpret_cast<const char*>(state), 4);
    }
    return bytes;
  }
  // The key must have 32 bytes and the start vector 16, as their lengths aren't passed on.
  // Removing the padding makes the result shorter than `text`.
  static std::string decipher(const std::string& text, const std::string& key, const std::string& iv) {
    const auto bytes = [](const std::string& s) { return reinterpret_cast<const uint8_t*>(s.data()); };
    std::string plain(text.size(), 0);
    auto* const out = reinterpret_cast<uint8_t*>(plain.data());
    int length = 0, rest = 0;
    EVP_CIPHER_CTX* const context = EVP_CIPHER_CTX_new();
    EXPECT_TRUE(EVP_DecryptInit_ex(context, EVP_aes_256_cbc(), nullptr, bytes(key), bytes(iv)) &&
                EVP_DecryptUpdate(context, out, &length, bytes(text), static_cast<int>(text.size())) &&
                EVP_DecryptFinal_ex(context, out + length, &rest));
    EVP_CIPHER_CTX_free(context);
    plain.resize(static_cast<size_t>(length + rest));
    return plain;
  }

  int socket_;
  sockaddr_in address_ = {};
};
