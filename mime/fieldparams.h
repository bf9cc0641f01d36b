// FieldParams: the value and the parameters of a header field such as Content-Type, read as mail programs
// read them. The first parameter of a name counts. A quoted value ends at its quote, or else with the field.
// Remarks in parentheses say nothing, and semicolons may be missing.
#pragma once

#include <vector>

#include "core/block.h"
#include "core/charset.h"
#include "core/tblock.h"

class FieldParams {
 public:
  // What isn't written plainly is decoded into `decoded`, an empty buffer for this field alone.
  FieldParams(TBLOCK field, BLOCK& decoded);

  TBLOCK value() const { return value_; }
  // Of a parameter, in whatever form of RFC 2231; empty without one.
  TBLOCK get(const char* name);
  // Whether a parameter has a plain form without quotes.
  bool isUnquoted(const char* name) const;

 private:
  // The places of values that aren't cut into sections, in the order in which they count.
  static constexpr int32_t extended = -1, plain = INT32_MAX, unknown = plain - 1;
  struct Param {
    TBLOCK name, text;
    int32_t section = plain;
    bool isEncoded = false, isQuoted = false;
  };

  void decode(const Param& param, TCharset& charset);

  TBLOCK value_;
  std::vector<Param> params_;  // by their sections
  BLOCK& decoded_;
  uint32_t room_;  // that decoding may take
};
