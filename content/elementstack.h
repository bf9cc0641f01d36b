// ElementStack: the open elements of a body, nested as browsers nest them, and the look of text in them.
// However hostile a body, no step looks at more than kMostElements, and all together move no more than
// kMostMoves. Of what lies around more, only the look is kept, and nobody is sure of it any longer.
#pragma once

#include <span>
#include <vector>

#include "content/htmllexer.h"
#include "content/look.h"

// What style sheets call an element by.
struct TagNames {
  TBLOCK tag, id, classes;
  std::span<const TagParam> params = {};
};

// Bits for what names have for length and first letter: they tell most sets of names apart.
struct NameMarks {
  uint64_t tags = 0, ids = 0, classes = 0;

  static uint64_t of(TBLOCK name) {
    return name.empty() ? 0 : uint64_t{1} << ((TBLOCK::LowerConvTable[name.front()] ^ name.len << 3) & 63);
  }
  void add(const TagNames& names, uint32_t separators = bitWhiteSpace);  // of the classes
  // Whether all of the other names may be among these.
  bool mayHave(const NameMarks& other) const {
    return !((other.tags & ~tags) | (other.ids & ~ids) | (other.classes & ~classes));
  }
};

struct Element {
  Element() = default;                     // BODY
  explicit Element(const THITEM& opened);  // as its tag has it, without a style

  THTMLTAG tag = htBody;
  uint32_t flags = 0;   // of TagInfoFlag
  uint32_t layout = 0;  // those of them by which it parts text when it is shown, as style sheets have it
  TagNames names{toBlock("BODY"), {}, {}};
  NameMarks marks;  // of its names and those of all elements around it
  LookChange change;
  Look look;
  uint32_t textStart = 0;    // the length of the visible text when it began,
  uint32_t owed = 0;         // and which flags of hcfSeparators were set then
  bool isApart = false;      // a box in the text, which parts it only when it shows something,
  bool isGap = false;        // or is as wide as a blank without anything in it
  bool isAside = false;      // such a box that is shown at a side of the text, or before it
  bool isDrawnBack = false;  // perhaps over the blank before it or in it

  uint32_t parts() const { return look.isGone ? 0 : layout; }
};

class ElementStack {
 public:
  ElementStack() { clear(); }
  void clear() {
    elements_.assign(1, Element());
    elements_.front().marks.add(elements_.front().names);
    root_ = Element();
    isInForm_ = wasFull_ = forgotHidden_ = false;
    moves_ = 0;
  }

  const std::vector<Element>& all() const { return elements_; }         // the page comes first
  const Look& look() const { return lookUnder(elements_.size() - 1); }  // of text here
  bool isInTable() const;

  // Closes SVG and MathML, up to what may hold HTML in it.
  void leaveForeign();
  // Closes what ends where such a tag opens. False when browsers ignore it there.
  bool makeRoom(THTMLTAG tag, uint32_t flags);
  const Element& open(const Element& element);  // its look is set
  void closeTop() { elements_.pop_back(); }
  // Closes the element that a close tag names and what is open in it. What it was, or nothing.
  Element close(const THITEM& tag, uint32_t flags);
  void changePage(const Element& body);  // or HTML
  // The part that browsers put around one of a table when it is missing, or htUnknown.
  THTMLTAG missingPart(THTMLTAG tag) const;
  bool wasFull() const { return wasFull_; }
  bool forgotHidden() const { return forgotHidden_; }  // elements whose end shows text again

 private:
  static constexpr size_t kMostElements = 400, none = 0;
  static constexpr size_t kMostMoves = 2'000'000;

  template <class Fits, class Stops>
  size_t find(Fits fits, Stops stops) const;
  bool beginForm();
  bool makeRoomInTable(THTMLTAG part);
  void endListItem(THTMLTAG next);
  bool closeInScope(THTMLTAG tag);  // false when there is none
  void forgetUpTo(size_t last);
  const Look& lookUnder(size_t place) const;
  Element closeAt(size_t place);
  size_t findTablePart(int belowLevel) const;
  void renewLooks(size_t first);

  std::vector<Element> elements_;
  Element root_;           // HTML
  size_t moves_ = 0;       // of elements that stayed open when one around them was closed
  bool isInForm_ = false;  // up to the next close tag of one, wherever it stands
  bool wasFull_ = false, forgotHidden_ = false;
};

// The TagInfoFlags of any tag.
uint32_t TagFlags(const THITEM& tag);
