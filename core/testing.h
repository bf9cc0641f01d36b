// Helpers of the tests.
#pragma once

#include <string>
#include <vector>

#include "core/tblockvect.h"

// The entries as strings, for matchers.
inline std::vector<std::string> texts(const TBLOCKVECT& views) {
  std::vector<std::string> result;
  for (const TBLOCK b : views) result.emplace_back(b.view());
  return result;
}
