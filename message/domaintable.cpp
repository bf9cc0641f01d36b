/*
 * Numbers domains in order of arrival and stores URLs under that number, then sample() gives them
 * out in rounds.
 */
#include "message/domaintable.h"

#include <algorithm>
#include <cstddef>
#include <utility>

void DomainTable::add(TBLOCK domain, TBLOCK url) {
  const auto count = static_cast<uint32_t>(domains_.size());
  const int64_t known =
      index_.findOrAdd(domain, TBLOCK::NoConvTable, count, [this](uint32_t i) { return domains_[i]; });
  if (known < 0) domains_.push_back(domain);
  urls_.push_back({known < 0 ? count : static_cast<uint32_t>(known), url});
}

void DomainTable::sample(std::minstd_rand& random, TBLOCKVECT& out) const {
  if (urls_.empty()) return;
  // Those of each domain side by side.
  struct Group {
    uint32_t first = 0, count = 0;
  };
  std::vector<Group> groups(domains_.size());
  for (const Url& url : urls_) ++groups[url.domain].count;
  // Turns counts into start positions: counts 2, 1, 3 become first 0, 2, 3. The count goes back to
  // 0, as the next loop uses it as its fill mark.
  for (uint32_t first = 0; Group & group : groups) first += std::exchange(group, {first, 0}).count;
  std::vector<TBLOCK> texts(urls_.size());
  for (const Url& url : urls_) {
    Group& group = groups[url.domain];
    texts[group.first + group.count++] = url.text;
  }

  std::rotate(groups.begin(), groups.begin() + static_cast<std::ptrdiff_t>(random() % groups.size()),
              groups.end());
  while (!groups.empty()) {
    for (Group& group : groups) {
      TBLOCK* const left = &texts[group.first];
      TBLOCK& taken = left[random() % group.count];
      out.append(taken);
      // The last one left fills the gap, so no URL is drawn twice.
      taken = left[--group.count];
    }
    // Spent groups must go before the next round, or random() would be taken modulo 0.
    std::erase_if(groups, [](const Group& group) { return !group.count; });
  }
}
