// A set of up to 64 flags, named by an enum whose values are the bits' numbers.
#pragma once

#include <cstdint>
#include <initializer_list>

template <class Flag>
class FlagSet {
 public:
  constexpr FlagSet() = default;
  constexpr FlagSet(Flag flag) { set(flag); }  // NOLINT: a flag is a set of one
  constexpr FlagSet(std::initializer_list<Flag> flags) {
    for (const Flag flag : flags) set(flag);
  }

  constexpr void set(Flag flag) { bits_ |= bit(flag); }
  constexpr void set(Flag flag, bool on) { bits_ = on ? bits_ | bit(flag) : bits_ & ~bit(flag); }
  constexpr bool has(Flag flag) const { return bits_ & bit(flag); }
  constexpr bool hasAny(FlagSet flags) const { return bits_ & flags.bits_; }
  constexpr bool empty() const { return !bits_; }
  constexpr uint64_t bits() const { return bits_; }

  constexpr FlagSet& operator|=(FlagSet other) {
    bits_ |= other.bits_;
    return *this;
  }
  friend constexpr FlagSet operator|(FlagSet a, FlagSet b) { return a |= b; }
  friend constexpr bool operator==(FlagSet, FlagSet) = default;

 private:
  static constexpr uint64_t bit(Flag flag) { return uint64_t{1} << static_cast<unsigned>(flag); }

  uint64_t bits_ = 0;
};
