/*
 * Runs inflateZlib over sound, damaged and swollen streams under various limits, then goes on in a
 * stream that was refused. Besides the result, the tests check the text and the room it holds.
 */
#include "toolkit/inflate.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "toolkit/testing.h"

namespace {

TEST(InflateTest, GivesWhatAStreamHasWithinItsLimits) {
  const std::string text = "Some text, and some more text behind the text.";
  const std::string packed = deflated(text), zeros(100'000, '\0'), bomb = deflated(zeros);
  // 8,000 zeros pack so well that the first bytes promise far more than the 12,000 random ones
  // behind them yield.
  std::string noise(20'000, '\0');  // behind zeros that promise much
  std::minstd_rand random;
  std::generate(noise.begin() + 8'000, noise.end(), [&] { return static_cast<char>(random()); });
  // With `late` the ratio is tested every 26 * 4096 = 106,496 bytes. The 100,000 zeros end before
  // that and outside its last chunk, so the bomb passes.
  const InflateLimits usual, unlimited{.ratio = -1}, late{.period = 26}, lenient{.ratio = -1, .whole = false};
  const struct {
    const char* what;
    std::string data;
    InflateLimits limits;
    InflateResult result;
    std::string out;
  } cases[] = {
      {"nothing in", "", usual, InflateResult::empty, ""},
      {"nothing out", deflated(""), usual, InflateResult::empty, ""},
      {"sound", packed, usual, InflateResult::ok, text},
      {"a byte at a time", packed, {.chunk = 1}, InflateResult::ok, text},
      {"promises more than it has", deflated(noise), usual, InflateResult::ok, noise},
      {"garbage behind", packed + "garbage", usual, InflateResult::ok, text},
      {"no header", packed.substr(2), usual, InflateResult::damaged, ""},
      {"checksum", packed.substr(0, packed.size() - 1) + "x", usual, InflateResult::damaged, ""},
      {"checksum cut", packed.substr(0, packed.size() - 2), usual, InflateResult::ok, text},
      {"checksum doesn't count", packed.substr(0, packed.size() - 1) + "x", lenient, InflateResult::ok, text},
      {"bomb", bomb, usual, InflateResult::malicious, ""},
      {"bomb allowed", bomb, unlimited, InflateResult::ok, zeros},
      {"bomb too short for a test", bomb, late, InflateResult::ok, zeros},
      {"as much as fits", deflated(zeros + "."), lenient, InflateResult::ok, zeros},
      {"beyond the budget", deflated(zeros + "."), unlimited, InflateResult::malicious, ""},
  };
  for (const auto& c : cases) {
    // Text from before must be gone whatever the result.
    std::string out = "before";
    InflateLimits limits = c.limits;
    // One byte more than the zeros is over the budget: `lenient` cuts it off, while a whole stream
    // is malicious even without a ratio.
    limits.most = zeros.size();
    EXPECT_EQ(inflateZlib(c.data, limits, out), c.result) << c.what;
    EXPECT_EQ(out, c.out) << c.what;
    // The 32 allows for the small buffer a string has even when empty.
    EXPECT_LE(out.capacity(), 2 * out.size() + 32) << c.what;
  }
}

TEST(InflateTest, GoesOnInWhatWasMalicious) {
  // `other` has the same bytes at another address. Only `bomb` itself can be continued; for
  // `other` the second call starts from the beginning and must give the same text.
  const std::string text = std::string(200'000, '\0') + "text", bomb = deflated(text), other = bomb;
  for (const std::string_view data : {std::string_view(bomb), std::string_view(other)}) {
    InflateRest rest;
    std::string out;
    EXPECT_EQ(inflateZlib(bomb, {}, out, &rest), InflateResult::malicious);
    // The first test of the ratio comes after 10 chunks of 4096 bytes, and what was inflated by
    // then is in `rest`, not in `out`.
    EXPECT_EQ(out + rest.out, text.substr(0, 40'960));
    EXPECT_EQ(inflateZlib(data, {.ratio = -1}, out, &rest), InflateResult::ok);
    EXPECT_EQ(out, text);
  }
}

}  // namespace
