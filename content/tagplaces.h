// Where the bytes of a tag stand, as browsers read it: only a quote behind "name=" encloses a value.
#pragma once

#include <cstdint>

enum class TagPlace { outside, bareValue, quotedValue };

// Ask in the order of the text; it reads each byte once.
class TagPlaces {
 public:
  explicit TagPlaces(const uint8_t* tag) : at_(tag) {}  // at its '<'
  TagPlace operator()(const uint8_t* place);
  // The quote around the value in which the last place stands.
  uint8_t quote() const { return quote_; }

 private:
  enum class State { tagName, gap, name, behindName, behindEquals, bareValue, quotedValue };

  const uint8_t* at_;
  State state_ = State::tagName;
  uint8_t quote_ = 0;
};
