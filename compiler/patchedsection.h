// PatchedSection: the lines of a section while patches change them. They are found by their texts, so that
// long patches of long sections take no longer than their lines.
#pragma once

#include <array>
#include <list>
#include <set>
#include <span>
#include <string>
#include <unordered_map>

#include "compiler/kwimage.h"

class PatchedSection {
 public:
  // The patches must lie in the same image.
  PatchedSection(const TQKFILE& image, const TQKSECTION& section);

  // Applies a patch section as far as it fits; tell(text, line) is called for each line that
  // doesn't.
  template <class Tell>
  void apply(const TQKSECTION& patch, Tell tell) {
    const TQKLINE* const lines = image_.lines() + patch.firstLine;
    if (!sameSort(patch)) return tell("its lines are of another kind", *lines);
    cursor_ = lines_.begin();
    for (const TQKLINE& line : std::span(lines, patch.lineCount))
      if (const std::string fault = apply(line); !fault.empty()) tell(fault, line);
  }

  using Digest = std::array<uint8_t, 16>;
  struct Line {
    const TQKLINE* record;
    uint32_t place;  // grows from line to line while `inOrder_`
  };
  const std::list<Line>& lines() const { return lines_; }
  const std::set<Digest>& digests() const { return digests_; }  // in place of lines, when it has them

 private:
  using Lines = std::list<Line>;
  using ByText = std::unordered_multimap<std::string, Lines::iterator>;
  bool sameSort(const TQKSECTION& patch) const;
  std::string apply(const TQKLINE& patch);  // what is wrong with it
  std::string applyDigest(const TQKLINE& patch);
  Lines::iterator insert(Lines::iterator at, const TQKLINE& line);
  ByText::iterator find(const TQKLINE& patch, const std::string& text);
  bool isBefore(Lines::iterator a, Lines::iterator b);

  const TQKFILE& image_;
  const TQKSECTION& section_;
  std::set<Digest> digests_;
  Lines lines_;
  ByText byText_;
  Lines::iterator cursor_;
  bool inOrder_ = true;
};
