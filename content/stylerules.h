// The rules of style sheets, found by the elements that their selectors name.
#pragma once

#include <algorithm>
#include <vector>

#include "content/elementstack.h"
#include "content/htmlstyle.h"
#include "core/compare.h"
#include "core/tblock.h"
#include "core/uniqueindex.h"

// What may be spent on looking whether elements fit selectors. When it is gone, nobody knows.
class LookBudget {
 public:
  bool spend(uint64_t cost) {
    left_ -= std::min(left_, cost);
    return left_ > 0;
  }
  bool isSpent() const { return !left_; }

 private:
  uint64_t left_ = 1'000'000;  // looks, or 16 bytes that are compared
};

// One selector, from the outermost element that it names on.
struct TSTYLEITEM {
  // What it says of an element: "td.note" or "#top".
  struct Part {
    TagNames names;                  // empty ones fit any
    std::vector<TBLOCK> attributes;  // "title", or "title=x"
    std::vector<TBLOCK> missing;     // names of those that it must not have
    bool isParent = false;           // of the element of the next part, not only somewhere around it
    bool mayFit(const TagNames& element) const {  // by the lengths, which tells most apart
      return (!names.tag.len || names.tag.len == element.tag.len) &&
             (!names.id.len || names.id.len == element.id.len) && (!names.classes.len || element.classes.len);
    }
    bool fits(const TagNames& element, bool isExact, LookBudget& budget) const;
  };

  // Without parts when it names no element as it is at first.
  explicit TSTYLEITEM(TBLOCK selector);
  uint32_t specificity() const;

  std::vector<Part> parts;
  bool isDoubtful = false;  // not all of it is understood: it may fit fewer elements than `parts`
  bool isInvalid = false;   // then browsers pass over the whole rule

 private:
  bool readPart(TBLOCK& rest);  // false when no element fits it
  bool readPseudo(Part& part, TBLOCK& rest);
};

// The rules of a body, found by a name in the last part of their selectors. Rules for all elements of a name
// are kept as one.
class TSTYLEITEMVECT {
 public:
  static constexpr size_t kMostParts = 60'000;  // in the selectors of all rules
  // isDoubtful: the rule may hold or not.
  void add(TSTYLEITEM selector, const Style& declared, bool isDoubtful);
  // For the next document. Whether classes and ids are the same whatever their letter case, is told by the
  // page.
  void clear(bool isOldPage) {
    const LookBudget rest = budget_;
    const bool wasCut = wasCut_;
    *this = {};
    budget_ = rest;
    wasCut_ = wasCut;
    isExact_ = !isOldPage;
  }
  bool empty() const { return !count_; }
  // Adds what the rules say of an element that opens in others.
  void find(const TagNames& element, const std::vector<Element>& outer, Style& style);
  bool wasCut() const { return wasCut_; }              // there was more than is looked at
  bool asksForOuter() const { return asksForOuter_; }  // a rule may hide what stands in others

 private:
  struct Rule {
    TSTYLEITEM selector;
    NameMarks around;  // of the names that elements around one must have
    Style style;
  };
  struct Entry {
    TBLOCK name;
    Style style;
    std::vector<Rule> longer;
    uint8_t doubts = 0;  // about elements when `longer` can't be looked at
  };
  struct Names {
    std::vector<Entry> entries;
    UniqueIndex index;
    uint64_t marks = 0;  // a bit for what `entries` have for length and first letter, as few elements have it
    Entry* find(TBLOCK name, bool isExact);
  };
  bool isFull() const;
  bool fits(const TSTYLEITEM& selector, const TagNames& element, const std::vector<Element>& outer);

  Names tags_, classes_, ids_;
  uint32_t count_ = 0;
  size_t partCount_ = 0;  // of the selectors
  LookBudget budget_;
  bool isExact_ = false, wasCut_ = false, asksForOuter_ = false;
};
