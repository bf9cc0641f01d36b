#include "network/openssluse.h"

#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>

namespace {

std::atomic<int> started = 0, digests = 0;

void useFor(int milliseconds) {
  const OpensslUse use;
  ++started;
  std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
  unsigned char digest[EVP_MAX_MD_SIZE];
  digests += EVP_Digest("text", 4, digest, nullptr, EVP_sha256(), nullptr);
}

void exitWhileAThreadUsesIt() {
  std::atexit([] { _exit(OpensslUse() ? 1 : 75 + digests); });  // called last
  useFor(0);
  std::thread(useFor, 50).detach();
  while (started < 2) std::this_thread::yield();
  std::exit(2);
}

TEST(OpensslUse, EndsBeforeOpensslDoes) {
  const std::string own = testing::internal::GetArgvs().front();
  if (std::system((own + " --help >/dev/null 2>&1").c_str()) != 0)
    GTEST_SKIP() << "an emulator runs the tests, and the system can't start them";
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process where nothing has used it yet
  EXPECT_EXIT(exitWhileAThreadUsesIt(), testing::ExitedWithCode(77), "");
}

}  // namespace
