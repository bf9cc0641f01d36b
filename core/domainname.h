// Users and domains of addresses and links; domains also as the lists of a message hold them, in lower case.
#pragma once

#include <algorithm>

#include "core/str.h"

inline STR LowerDomain(TBLOCK domain) {
  STR lower(domain);
  for (char& c : lower) c = static_cast<char>(TBLOCK::UpperToLower[static_cast<uint8_t>(c)]);
  return lower;
}

// And without the bytes that no domain has.
inline STR CleanDomain(TBLOCK domain) {
  STR lower = LowerDomain(domain);
  std::erase_if(lower, [](char c) { return !(BitChars[static_cast<uint8_t>(c)] & bitDomain); });
  return lower;
}

// What stands before the "@" of an address; all of it without one.
inline TBLOCK UserOf(TBLOCK address) {
  return TBLOCK::BlockBeforeChar(address, '@');
}

// What stands behind it.
inline TBLOCK DomainOf(TBLOCK address) {
  const int64_t at = address.find('@');
  return at < 0 ? TBLOCK{} : address.from(static_cast<uint32_t>(at) + 1);
}

// A domain up to and with its last dot; all of it when it has none.
inline TBLOCK WithoutTld(TBLOCK domain) {
  const size_t dot = domain.view().rfind('.');
  return dot == std::string_view::npos ? domain : domain.first(static_cast<uint32_t>(dot) + 1);
}
