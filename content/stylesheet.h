// The rules of STYLE elements: what they say of the elements that their selectors name.
#pragma once

#include <vector>

#include "content/elementstack.h"
#include "content/htmlstyle.h"
#include "core/compare.h"
#include "core/tblock.h"
#include "core/uniqueindex.h"

// One selector, from the outermost element that it names on.
struct TSTYLEITEM {
  // What it says of an element: "td.note" or "#top".
  struct Part {
    TagNames names;                  // empty ones fit any
    std::vector<TBLOCK> attributes;  // "title", or "title=x"
    uint32_t length = 0;             // of its text
    bool isParent = false;           // of the element of the next part, not only somewhere around it
    bool fits(const TagNames& element, bool isExact) const;
  };

  // Without parts when it isn't understood, or names no element as it is at first.
  explicit TSTYLEITEM(TBLOCK selector);
  uint32_t specificity() const;

  std::vector<Part> parts;
  bool isInvalid = false;  // then browsers pass over the whole rule

 private:
  bool readPart(TBLOCK& rest);  // false when it isn't understood
};

// The rules of a body, found by a name in the last part of their selectors. Rules for all elements of a name
// are kept as one; how often longer selectors are looked at is limited.
class TSTYLEITEMVECT {
 public:
  void add(const TSTYLEITEM& selector, const Style& declared);
  // Whether classes and ids are the same whatever their letter case, is told by the page.
  void clear(bool isOldPage = true) {
    *this = {};
    isExact_ = !isOldPage;
  }
  bool empty() const { return !count_; }
  // Adds what the rules say of an element that opens in others.
  void find(const TagNames& element, const std::vector<Element>& outer, Style& style);

 private:
  struct Rule {
    TSTYLEITEM selector;
    Style style;
  };
  struct Entry {
    TBLOCK name;
    Style style;
    std::vector<Rule> longer;
  };
  struct Names {
    std::vector<Entry> entries;
    UniqueIndex index;
    uint64_t marks = 0;  // a bit for what `entries` have for length and first letter, as few elements have it
    static uint64_t markOf(TBLOCK name) {
      return uint64_t{1} << ((syntax::fold[name.front()] ^ name.len << 3) & 63);
    }
    Entry* find(TBLOCK name, bool isExact);
  };
  bool fits(const TSTYLEITEM& selector, const TagNames& element, const std::vector<Element>& outer);

  Names tags_, classes_, ids_;
  uint32_t count_ = 0;
  uint64_t looks_ = 0;
  bool isExact_ = false;
};
