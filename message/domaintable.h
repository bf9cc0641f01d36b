// The URLs of a message by their registered domains, from which reports take them in random order.
#pragma once

#include <random>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/secrethash.h"
#include "message/tqxmsg.h"

struct TQXMSG::DomainTable {
  // Views of both are kept.
  void add(TBLOCK domain, TBLOCK url);
  // Moves all URLs to `out`: round after round one of each domain, so that a domain with few is never late.
  void sample(std::minstd_rand& random, TBLOCKVECT& out);

 private:
  std::vector<std::vector<TBLOCK>> urls_;
  std::unordered_map<std::string_view, size_t, SecretHash> places_;  // in urls_, by domain
};
