// Phone numbers in text and tel: links.
#pragma once

#include <deque>
#include <string>
#include <unordered_set>

#include "core/str.h"
#include "core/tblock.h"

struct BLOCKPHONE {
  TBLOCK raw;               // as found
  STR digits;               // normalised
  bool confusable = false;  // letters were read as digits
};

// The numbers found, each once, the newest first.
struct PHONELIST {
  std::deque<BLOCKPHONE> numbers;
  std::unordered_set<std::string> known;  // by digits
  void clear() { numbers.clear(), known.clear(); }
};

void BlockParsePhones(TBLOCK text, PHONELIST& phones);
// Normalises one number and adds it unless it is known.
void AddPhone(TBLOCK text, PHONELIST& phones);
