#include "network/openssluse.h"

#include <openssl/crypto.h>

#include <atomic>
#include <chrono>
#include <thread>

namespace {

constexpr int32_t kOver = 1 << 30;  // a bit that is set when the process exits
std::atomic<int32_t> uses = 0;

// What is made last is destroyed first: so this ends before OpenSSL does, whoever of the process began with
// it.
struct Exit {
  Exit() {
    // Any option has OpenSSL prepare its own end.
    if (!OPENSSL_init_crypto(OPENSSL_INIT_LOAD_CRYPTO_STRINGS, nullptr)) uses |= kOver;
    // Left for later, this would leave something of OpenSSL in a thread that scans, and that may end
    // meanwhile.
    OPENSSL_init_crypto(OPENSSL_INIT_LOAD_CONFIG, nullptr);
  }
  ~Exit() {
    uses |= kOver;
    // Calls take microseconds. In a child of fork those of the parent's threads never end.
    for (int i = 0; i < 1000 && uses != kOver; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
};

bool begin() {
  static const Exit exit;
  return ++uses < kOver;
}

}  // namespace

OpensslUse::OpensslUse() : allowed_(begin()) {}

OpensslUse::~OpensslUse() {
  --uses;
}
