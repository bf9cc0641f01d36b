// The URLs of a message by their registered domains, from which reports take them in random order.
#pragma once

#include <random>
#include <vector>

#include "core/tblockvect.h"
#include "core/uniqueindex.h"

struct DomainTable {
  // Views of both are kept.
  void add(TBLOCK domain, TBLOCK url);
  // Appends all URLs to `out`: round after round one of each domain, so that a domain with few is never late.
  void sample(std::minstd_rand& random, TBLOCKVECT& out) const;

 private:
  struct Url {
    uint32_t domain;  // in domains_
    TBLOCK text;
  };
  std::vector<Url> urls_;
  std::vector<TBLOCK> domains_;
  UniqueIndex index_;  // of domains_
};
