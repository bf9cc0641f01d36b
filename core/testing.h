// Helpers of the tests.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <ctime>
#include <filesystem>
#include <string>
#include <vector>

#include "core/tblockvect.h"

// The entries as strings, for matchers.
inline std::vector<std::string> texts(const TBLOCKVECT& views) {
  std::vector<std::string> result;
  for (const TBLOCK b : views) result.emplace_back(b.view());
  return result;
}

// Copies of a piece that are so many bytes long, or just longer.
inline std::string repeated(std::string_view piece, size_t size = 1 << 20) {
  std::string text;
  while (text.size() < size) text += piece;
  return text;
}

// CPU time that this thread takes for some work, in seconds: a machine that is busy with other things needs
// no more.
template <class Work>
double secondsFor(Work&& work) {
  const auto now = [] {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
  };
  const double start = now();
  work();
  return now() - start;
}

// A folder for one test, gone with it.
struct TestFolder : std::filesystem::path {
  explicit TestFolder(const std::string& name) : path(testing::TempDir() + name + std::to_string(getpid())) {
    std::filesystem::create_directory(*this);
  }
  ~TestFolder() { std::filesystem::remove_all(*this); }
  TestFolder(const TestFolder&) = delete;
  TestFolder& operator=(const TestFolder&) = delete;
};
