#include "toolkit/coders.h"

#include <bzlib.h>
#include <gtest/gtest.h>

#include "core/purse.h"

namespace {

std::string packedByBzip2(std::string data) {
  std::string packed(data.size() + 1000, '\0');
  auto size = static_cast<unsigned>(packed.size());
  BZ2_bzBuffToBuffCompress(packed.data(), &size, data.data(), static_cast<unsigned>(data.size()), 9, 0, 0);
  return packed.substr(0, size);
}

// What it costs to unpack a file up to its first piece, or whole.
uint64_t costOf(const std::string& file, bool isWhole) {
  Purse purse(UINT32_MAX);
  purse.spendOn([&] { undoCompression(file, [=](std::string_view) { return isWhole; }); });
  return UINT32_MAX - purse.left();
}

TEST(Coders, TheStartOfLongRunsIsCheap) {
  const std::string zeros = packedByBzip2(std::string(5'000'000, '\0'));
  EXPECT_LT(5 * costOf(zeros, false), costOf(zeros, true));
}

// Such files are sent every day: the purse has to pay for what a mail has room for.
TEST(Coders, LogsAreCheap) {
  std::string log;
  for (uint32_t time = 1; log.size() < 1'000'000; time = time * 69069 + 1)
    log += "2026-12-24 00:00:01 shop[7]: request handled in " + std::to_string(time >> 16) + " ms\n";
  const std::string file = packedByBzip2(log);
  EXPECT_LT(costOf(file, true), Purse::kForByte * file.size());
}

}  // namespace
