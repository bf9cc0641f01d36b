// The messages of a directory and its folders, and their times, for benchmarks.
#pragma once

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <limits>
#include <vector>

#include "core/block.h"

inline std::vector<std::filesystem::path> messageFiles(const char* directory) {
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(directory))
    if (entry.is_regular_file()) files.push_back(entry.path());
  std::ranges::sort(files);
  return files;
}

inline std::vector<BLOCK> loadMessages(const char* directory) {
  std::vector<BLOCK> messages;
  for (const auto& file : messageFiles(directory)) messages.emplace_back(file.c_str());
  return messages;
}

// Seconds of the fastest of some runs.
template <class Run>
double fastestOf(int runs, Run run) {
  using Clock = std::chrono::steady_clock;
  double best = std::numeric_limits<double>::infinity();
  while (runs--) {
    const auto start = Clock::now();
    run();
    best = std::min(best, std::chrono::duration<double>(Clock::now() - start).count());
  }
  return best;
}
