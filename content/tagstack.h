// TagStack: the open tags of a body that carry colours and font sizes. Every step takes constant time on
// average, however many tags a hostile body leaves open.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "content/htmltags.h"

struct TAGSTATE {
  THTMLTAG tag = htUnknown;
  int32_t color = 0;  // -1: none of its own, like bgColor
  int32_t bgColor = 0xFFFFFF;
  int16_t fontSize = 16;
};

class TagStack {
 public:
  TagStack() { clear(); }
  void clear();  // leaves one entry, the look of a page without tags
  void push(const TAGSTATE& state);
  // Takes out the newest entry of a tag; for TD, TR and TABLE also all that were opened after it. Cells and
  // rows are only looked for in the innermost row and table.
  std::optional<TAGSTATE> pop(THTMLTAG tag);

  // Of the newest entry that has one.
  int32_t color() { return entries_[newest(ofColor)].state.color; }
  int32_t bgColor() { return entries_[newest(ofBackground)].state.bgColor; }
  int16_t fontSize() const { return entries_.back().state.fontSize; }

 private:
  // The entries of each tag, those with a colour and those with a background are chained from the newest on.
  enum Chain : uint32_t { ofColor = kTagCount, ofBackground, chainCount };
  static constexpr int32_t none = -1;
  struct Entry {
    TAGSTATE state;
    bool open = true;
    int32_t olderOfTag = none, olderOfColor = none, olderOfBackground = none;
    int32_t& older(uint32_t chain);
  };

  int32_t newest(uint32_t chain);
  void dropLast();
  template <class Visit>
  void forChains(const TAGSTATE& state, Visit visit);

  std::vector<Entry> entries_;  // the last one is open
  std::array<int32_t, chainCount> newest_;
};
