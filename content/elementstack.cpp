/*
 * Keeps the chain of open elements while tags arrive: it decides what a new tag closes, how far a
 * close tag reaches, and how text looks in the innermost element. makeRoom clears the place for a
 * tag before open puts its element there, and close looks for the element that a close tag names.
 * Index 0 is the page, which searches never return, so 0 also stands for nothing found. Looks
 * build on those further out, so what takes elements from the middle or changes the page has to
 * call renewLooks from there on.
 */
#include "content/elementstack.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

// Tags that TagInfos has by families, or not at all.
bool hasOwnName(THTMLTAG tag) {
  return tag == htUnknown || tag == htPrefixed || tag == htExtension || tag == htCf;
}

bool isHeading(THTMLTAG tag) {
  return tag == htH1 || tag == htH2 || tag == htH3 || tag == htH4 || tag == htH5 || tag == htH6;
}

// How deep a part of a table lies in it.
int tableLevel(THTMLTAG part) {
  // What isn't named here counts as 1, straight in the table, as groups of rows do.
  return part == htTable ? 0 : part == htTr ? 2 : part == htTd || part == htTh ? 3 : 1;
}

bool isScope(const Element& element) {
  return element.flags & tiScope;
}

// Whether close tags of formats and the like don't reach behind an element.
bool isSpecial(const Element& element) {
  return element.flags & (tiLayout | tiScope | tiTable) && !(element.flags & tiPlain);
}

// Nothing in it closes what is around it, nor the other way round.
bool isTemplate(uint32_t flags) {
  return (flags & (tiScope | tiUnseen)) == (tiScope | tiUnseen);
}

// Text that stands in a table but in no cell is shown before the table.
bool isOutsideCells(const Element& element) {
  return element.tag == htTable || (element.flags & (tiTable | tiScope)) == tiTable;
}

TBLOCK nameOf(const THITEM& tag) {
  constexpr ByteSet nameEnd("/> \t\r\n\f"sv);
  constexpr uint32_t longest = 64;  // of the part that is compared
  if (!hasOwnName(tag.tag)) return toBlock(TagInfos[tag.tag].name);
  // Behind "<" or "</" at most 64 bytes count, so longer names that agree that far are equal.
  TBLOCK rest = tag.text.from(tag.kind == hikClose ? 2 : 1).first(longest);
  return cutBefore(rest, nameEnd);
}

}  // namespace

uint32_t TagFlags(const THITEM& tag) {
  if (tag.flags & hifForeign) return tag.flags & hifClosed ? tiForeign | tiEmpty : tiForeign;
  return tag.tag == htUnknown ? NewTagFlags(nameOf(tag)) : TagInfos[tag.tag].flags;
}

Element::Element(const THITEM& opened)
    : tag(opened.tag), flags(TagFlags(opened)), names{nameOf(opened), {}, {}} {}

// The newest element that fits, unless one that stops the search comes before it.
template <class Fits, class Stops>
size_t ElementStack::find(Fits fits, Stops stops) const {
  // Fits is asked before stops, so an element that meets both is found.
  for (size_t i = elements_.size() - 1; i > 0; --i) {
    if (fits(elements_[i])) return i;
    if (stops(elements_[i])) break;
  }
  return none;
}

// The newest part of the innermost table that lies less deep in it.
size_t ElementStack::findTablePart(int belowLevel) const {
  // Below 1 only the table itself fits, below 4 any part. Since the innermost table or a template
  // ends the search, no part of an outer table is taken.
  return find([=](const Element& e) { return e.flags & tiTable && tableLevel(e.tag) < belowLevel; },
              [](const Element& e) { return e.tag == htTable || isTemplate(e.flags); });
}

void NameMarks::add(const TagNames& names, uint32_t separators) {
  tags |= of(names.tag);
  ids |= of(names.id);
  TBLOCK rest = names.classes;
  for (TBLOCK name; !(name = nextWord(rest, separators)).empty();) classes |= of(name);
}

bool ElementStack::isInTable() const {
  return findTablePart(1) != none;
}

const Look& ElementStack::lookUnder(size_t place) const {
  while (isOutsideCells(elements_[place])) --place;
  return elements_[place].look;
}

void ElementStack::renewLooks(size_t first) {
  for (size_t i = first; i < elements_.size(); ++i) {
    Element& element = elements_[i];
    // This runs from the outside in, as each look is computed from one that must be right already.
    // Parts of a table inherit from what is right around them. A heading straight in a tiShut
    // element skips that element, and i > 1 keeps the index from falling below 0.
    const bool isPart = element.flags & tiTable && element.tag != htTable;
    const bool isHeading = i > 1 && element.flags & tiHeading && elements_[i - 1].flags & tiShut;
    element.look = element.change.in(isPart ? elements_[i - 1].look : lookUnder(i - 1 - isHeading));
  }
}

void ElementStack::leaveForeign() {
  static constexpr const char* holdsHtml[] = {
      "foreignobject", "desc", "title", "annotation-xml", "mi", "mo", "mn", "ms", "mtext"};
  while (elements_.back().flags & tiForeign && !syntax::isAnyOf(elements_.back().names.tag, holdsHtml))
    closeTop();
}

// A form can't stand in another one, nor between the cells of a table.
bool ElementStack::beginForm() {
  // The flag is set even if the table refuses the form, so later forms are ignored too until a
  // form's close tag comes.
  return !std::exchange(isInForm_, true) && !isOutsideCells(elements_.back());
}

bool ElementStack::makeRoomInTable(THTMLTAG part) {
  const size_t outer = findTablePart(4);
  if (outer == none) return part == htTable;
  // Keeps everything up to the part that may hold the new one. With table, tbody, tr and td open,
  // a new td has level 3, findTablePart(3) finds the tr, and the old td goes with all that is in
  // it.
  if (part != htTable)
    elements_.resize(findTablePart(tableLevel(part)) + 1);
  else if (isOutsideCells(elements_[outer]))
    elements_.resize(findTablePart(1));  // a table outside the cells of another one ends that
  return true;
}

bool ElementStack::closeInScope(THTMLTAG tag) {
  const size_t place = find([=](const Element& e) { return e.tag == tag; }, isScope);
  if (place != none) closeAt(place);
  return place != none;
}

void ElementStack::endListItem(THTMLTAG next) {
  const auto isItem = [=](const Element& e) {
    return next == htLi ? e.tag == htLi : e.tag == htDd || e.tag == htDt;
  };
  // DIV and P don't protect an item: with li and div open, a new li still closes the first.
  const auto isOuter = [](const Element& e) { return isSpecial(e) && e.tag != htDiv && e.tag != htP; };
  if (const size_t place = find(isItem, isOuter); place != none) closeAt(place);
}

bool ElementStack::makeRoom(THTMLTAG tag, uint32_t flags) {
  if (flags & tiForeign) return true;
  leaveForeign();
  // This comes before P is closed, so that an ignored form doesn't end the paragraph around it.
  if (tag == htForm && !beginForm()) return false;
  if ((flags & (tiLineBreak | tiNewLine) && tag != htBr) || tag == htForm || tag == htDd) closeInScope(htP);
  if (flags & tiTable) return makeRoomInTable(tag);

  // Read only now, since the steps above may have closed what was on top.
  const THTMLTAG last = elements_.back().tag;
  switch (tag) {
    case htA:
    case htButton:
    case htNobr:
      closeInScope(tag);
      return true;
    case htSelect:
      return !closeInScope(tag);  // a second one only ends the first
    case htLi:
    case htDd:
    case htDt:
      endListItem(tag);
      return true;
  }
  if (isHeading(tag) ? isHeading(last) : tag == htOption && last == htOption) closeTop();
  return true;
}

// Gives one step at a time: for a td straight in a table it is htTr, and for htTr at the same
// place it is htTbody.
THTMLTAG ElementStack::missingPart(THTMLTAG tag) const {
  const THTMLTAG outer = elements_.back().tag;
  if (tag == htTr && outer == htTable) return htTbody;
  const bool isOutsideRows = outer == htTable || outer == htTbody || outer == htThead || outer == htTfoot;
  return isOutsideRows && (tag == htTd || tag == htTh) ? htTr : htUnknown;
}

void ElementStack::forgetUpTo(size_t last) {
  const auto first = elements_.begin() + 1, end = elements_.begin() + static_cast<std::ptrdiff_t>(last) + 1;
  wasFull_ = true;
  forgotHidden_ |= std::any_of(first, end, [](const Element& e) { return !e.look.isSeen(); });
  // The page takes over the look of the last forgotten element for those that stay. The doubts go
  // into the change as well, because changePage computes the look from it again.
  Element& page = elements_.front();
  page.look = elements_[last].look;
  page.look.doubts = page.change.doubts = ldHides | ldShows;
  elements_.erase(first, end);
  renewLooks(1);
}

const Element& ElementStack::open(const Element& element) {
  // Half of them go at once, so this is rare: of 400 elements those at 1 to 200 leave, and 200
  // more can be opened before the next time.
  if (elements_.size() == kMostElements) forgetUpTo(kMostElements / 2);
  // A copy, as push_back may move the elements and leave a reference dangling.
  const NameMarks outer = elements_.back().marks;
  elements_.push_back(element);
  elements_.back().marks = outer;
  elements_.back().marks.add(element.names);
  renewLooks(elements_.size() - 1);
  elements_.back().isApart &= !elements_.back().look.isGone;
  return elements_.back();
}

Element ElementStack::closeAt(size_t place) {
  const Element closed = elements_[place];
  if (place + 1 == elements_.size()) {
    closeTop();
    return closed;
  }
  // Only clear resets this count. Once it is past the limit, every close that gets here forgets
  // all elements but the page.
  moves_ += elements_.size() - place;
  if (moves_ > kMostMoves) {
    forgetUpTo(elements_.size() - 1);
    return closed;
  }
  // Formats go on behind it, if it lets them out, and behind a format all blocks.
  auto out = elements_.begin() + static_cast<std::ptrdiff_t>(place);
  // Survivors slide down in order, the first onto the closed element, which was copied for that
  // reason. If b and i are both formats, closing b leaves i at its place.
  for (auto inner = out + 1; inner != elements_.end(); ++inner)
    if (closed.flags & tiFormat ? inner->flags & tiFormat || isSpecial(*inner)
                                : inner->flags & tiFormat && !isScope(closed))
      *out++ = *inner;
  elements_.erase(out, elements_.end());
  renewLooks(place);
  return closed;
}

Element ElementStack::close(const THITEM& tag, uint32_t flags) {
  if (tag.tag == htForm) isInForm_ = false;
  if (flags & tiTable) {
    // The element may be missing, since cells and rows needn't be opened.
    const size_t table = findTablePart(1);
    // Cuts off without letting formats out, unlike closeAt. With table, tbody, tr and td at 1 to
    // 4, a close tag of td finds the tr at 3 and closes what is at 4. If nothing is there, nothing
    // closes.
    const size_t place = tag.tag == htTable || !table ? table : findTablePart(tableLevel(tag.tag)) + 1;
    if (!place || place == elements_.size()) return {};
    const Element closed = elements_[place];
    elements_.resize(place);
    return closed;
  }
  const bool isInline = !(flags & (tiLayout | tiScope | tiFormat));
  const auto stops = [&](const Element& e) {
    if (isTemplate(flags)) return false;
    return isInline ? isSpecial(e) : isScope(e) || (tag.tag == htLi && (e.tag == htUl || e.tag == htOl));
  };
  const TBLOCK name = hasOwnName(tag.tag) ? nameOf(tag) : TBLOCK{};
  const auto isNamed = [&](const Element& e) {
    // A close tag of any heading ends a heading of any level.
    if (isHeading(tag.tag)) return isHeading(e.tag);
    return e.tag == tag.tag && (name.empty() || syntax::equal(e.names.tag, name));
  };
  const size_t place = find(isNamed, stops);
  return place ? closeAt(place) : Element();
}

void ElementStack::changePage(const Element& body) {
  (body.tag == htHtml ? root_ : elements_.front()) = body;
  if (body.tag != htHtml)
    for (Element& element : elements_) element.marks.add(body.names);
  // HTML lies around the page, so its change is applied first.
  elements_.front().look = elements_.front().change.in(root_.change.in(Look()));
  renewLooks(1);
}
