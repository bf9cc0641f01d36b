// Phone numbers in text and tel: links.
#pragma once

#include <deque>
#include <string_view>
#include <unordered_set>

#include "core/secrethash.h"
#include "core/str.h"
#include "core/tblock.h"

struct BLOCKPHONE {
  TBLOCK raw;               // as found
  STR digits;               // normalised
  bool confusable = false;  // letters were read as digits
};

// The numbers found, each once, the newest first.
struct PHONELIST {
  PHONELIST() = default;
  PHONELIST(PHONELIST&&) = default;
  PHONELIST& operator=(PHONELIST&&) = default;
  std::deque<BLOCKPHONE> numbers;
  std::unordered_set<std::string_view, SecretHash> known;  // the digits of `numbers`
  void clear() { known.clear(), numbers.clear(); }
};

void BlockParsePhones(TBLOCK text, PHONELIST& phones);
// Normalises one number and adds it unless it is known.
void AddPhone(TBLOCK text, PHONELIST& phones);
