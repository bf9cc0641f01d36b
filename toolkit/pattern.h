// Named patterns, by which the analysers find what they look for in documents.
//
// The syntax is that of the regular-expression engine, with its limits: "*" and "+" stand for at most 1000
// repetitions, "." stops at line ends, "^" and "$" hold only at the ends of the text searched.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "regex/zb_regex.h"

class Dump;

// Compiled when made; from then on threads may share it. Patterns without any operator are searched as plain
// bytes.
class Pattern {
 public:
  // Views into the text searched.
  struct Match {
    std::string_view whole;
    std::array<std::string_view, 3> groups;  // the first three; null when one took no part
    size_t end = 0;                          // offset behind the whole match
    std::string_view group(size_t i) const { return i ? groups[i - 1] : whole; }  // 0 is the whole match
  };

  Pattern(std::string_view name, std::string_view pattern);
  Pattern(const Pattern&) = delete;
  Pattern& operator=(const Pattern&) = delete;

  // False when the pattern doesn't compile; then it matches nothing.
  bool ready() const { return literal_ || compiled_.compiled; }
  const std::string& name() const { return name_; }
  const std::string& text() const { return text_; }

  // The first match; none also when the engine gave the search up.
  std::optional<Match> find(std::string_view text) const;
  // Group `group` (0: the whole) of each match, at most `max` of them. Each search begins afresh behind the
  // group found before, so "^" holds there. An empty one ends the search and isn't among them.
  std::vector<std::string_view> findAll(std::string_view text, size_t group = 0, size_t max = SIZE_MAX) const;

  // What was searched for in a text, and found or not.
  void print(Dump& out, std::string_view text, const std::optional<Match>& match) const;

  // Searches made, for statistics.
  uint32_t uses() const { return uses_.load(std::memory_order_relaxed); }

 private:
  std::string name_, text_;
  std::optional<std::string> literal_;  // the bytes that it stands for, without any operator
  zb_regex compiled_;
  mutable std::atomic<uint32_t> uses_{0};
};

// The patterns of an analyser, by their places in its table.
class PatternTable {
 public:
  struct Row {
    std::string_view name;
    std::string_view pattern;
  };

  explicit PatternTable(std::span<const Row> rows);
  bool ready() const;  // all of them
  const Pattern& operator[](size_t i) const { return patterns_[i]; }
  size_t size() const { return patterns_.size(); }
  void print(Dump& out) const;  // how often those in use were used

 private:
  std::deque<Pattern> patterns_;
};
