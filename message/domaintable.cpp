#include "message/domaintable.h"

#include <algorithm>
#include <utility>

void TQXMSG::DomainTable::add(TBLOCK domain, TBLOCK url) {
  const auto [place, isNew] = places_.try_emplace(domain.view(), urls_.size());
  if (isNew) urls_.emplace_back();
  urls_[place->second].push_back(url);
}

void TQXMSG::DomainTable::sample(std::minstd_rand& random, TBLOCKVECT& out) {
  if (urls_.empty()) return;
  std::rotate(urls_.begin(), urls_.begin() + static_cast<ptrdiff_t>(random() % urls_.size()), urls_.end());
  while (!urls_.empty()) {
    for (std::vector<TBLOCK>& urls : urls_) {
      std::swap(urls[random() % urls.size()], urls.back());
      out.append(urls.back());
      urls.pop_back();
    }
    std::erase_if(urls_, [](const std::vector<TBLOCK>& urls) { return urls.empty(); });
  }
  places_.clear();
}
