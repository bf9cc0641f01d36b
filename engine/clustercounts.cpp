#include "engine/clustercounts.h"

void ClusterCounts::publish(int64_t now) {
  if (now - published_ > 5) {
    auto copy = std::make_shared<HASHCOUNT>();
    copy->clear();  // which sets how keys are compared, as for counts_
    copy->setCapacity(counts_.count());
    for (int32_t i = counts_.first(); i >= 0; counts_.next(i))
      copy->incBlockCount(counts_.getBlock(i), counts_.counts(i));
    published_ = now;
    std::shared_ptr<const HASHCOUNT> other = std::move(copy);
    const std::lock_guard lock(mutex_);
    shown_.swap(other);  // the old counts are freed without the lock
  }
  if (now - since_ > 300) {
    counts_.clear();
    since_ = published_ = now;
  }
}

uint32_t ClusterCounts::size(TBLOCK pattern) const {
  std::shared_ptr<const HASHCOUNT> counts;
  {
    const std::lock_guard lock(mutex_);
    counts = shown_;
  }
  return counts ? counts->stringCount(pattern) : 0;
}
