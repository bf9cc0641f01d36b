// Inflates data in the zlib format, whose sender may have packed a bomb.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "toolkit/budget.h"

enum class InflateResult : uint32_t {
  ok = 0,
  empty = 2,      // nothing in, or nothing out
  internal = 3,   // zlib refuses to work
  damaged = 4,    // no zlib data, or it needs a dictionary
  malicious = 5,  // grows beyond the ratio or the budget
};

struct InflateLimits {
  uint32_t chunk = 4096;  // bytes inflated at a time, at least 1
  int32_t ratio = 150;    // of output to input; -1: none
  uint32_t period = 10;   // chunks from one test of the ratio to the next, at least 1
  bool whole = true;      // else what comes before damage, or fits into the budget, is enough
};

// `out` receives the data, or nothing unless the result is ok. A stream that breaks off gives what it has,
// and what follows its end is ignored. The output is charged to the budget.
InflateResult inflateZlib(std::string_view data, const InflateLimits& limits, Budget& budget,
                          std::string& out);
