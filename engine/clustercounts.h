// How many messages of a pattern were looked up in the last minutes. One thread counts; any may ask.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>

#include "core/hashfile.h"

class ClusterCounts {
 public:
  explicit ClusterCounts(int64_t now) : since_(now), published_(now) { counts_.clear(); }

  void add(TBLOCK pattern) { counts_.incBlockCount(pattern); }
  // Shows the counts every few seconds, and begins anew every few minutes. Times are seconds.
  void publish(int64_t now);
  uint32_t size(TBLOCK pattern) const;

 private:
  HASHCOUNT counts_;
  std::shared_ptr<const HASHCOUNT> shown_;
  mutable std::mutex mutex_;  // held only to take or change shown_
  int64_t since_, published_;
};
