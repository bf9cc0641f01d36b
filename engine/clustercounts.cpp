#include "engine/clustercounts.h"

void ClusterCounts::publish(int64_t now) {
  if (now - published_ > 5) {
    auto copy = std::make_shared<HASHCOUNT>();
    copy->clear();  // which sets how keys are compared, as for counts_
    copy->setCapacity(counts_.count());
    for (int32_t i = counts_.first(); i >= 0; counts_.next(i))
      copy->incBlockCount(counts_.getBlock(i), counts_.counts(i));
    shown_ = std::move(copy);
    published_ = now;
  }
  if (now - since_ > 300) {
    counts_.clear();
    since_ = published_ = now;
  }
}

uint32_t ClusterCounts::size(TBLOCK pattern) const {
  const std::shared_ptr<const HASHCOUNT> counts = shown_;
  return counts ? counts->stringCount(pattern) : 0;
}
