// How an address relates to the name beside it, word by word: people derive one from the other.
#pragma once

#include <vector>

#include "core/tblock.h"

// What stands before the "@", without the digits, dots and dashes that end it.
TBLOCK UserWithoutNumber(TBLOCK address);

// A word of the name and how much of it begins and ends the user.
struct NameWord {
  TBLOCK text;
  uint32_t begins;  // bytes with which both begin
  uint32_t ends;    // bytes that begin the word and end the user
};

// The first 100 words of a name.
std::vector<NameWord> FindNameWords(TBLOCK name, TBLOCK user);
