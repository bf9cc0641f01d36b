/*
 * Applies patch lines to a section held as a list of lines, or as a set when it consists of
 * digests. byText_ finds list nodes by their text, and cursor_ marks where the next insertion
 * goes. Both hold list iterators, which stay valid while other nodes come and go. A patch's lines
 * must be applied in order, since each may move the cursor for the next. The list points to
 * records in the image, which must outlive it.
 */
#include "compiler/patchedsection.h"

#include <algorithm>

#include "compiler/tkwobj.h"

namespace {

// Leaves out the score, so that a patch line without one can still find a line that has one.
std::string textOf(const TQKFILE& image, const TQKLINE& line) {
  STR text;
  appendLineText(image, line, false, text);
  return std::string(text);
}

std::string scoredText(const TQKFILE& image, const TQKLINE& line) {
  STR text;
  appendLineText(image, line, true, text);
  return std::string(text);
}

// Whether the patch means this line, whose text is the same. What it leaves open may be anything.
bool means(const TQKLINE& patch, const TQKLINE& line) {
  // A zero score or zero flags in the patch fit any line: one without a score means a line with 5
  // as well as one with 6. The string flag must agree even then.
  return patch.key == line.key && (!patch.score || patch.score == line.score) &&
         (!patch.flags || patch.flags == line.flags) && !((patch.flags ^ line.flags) & KWLINEFLAGSTRING);
}

}  // namespace

PatchedSection::PatchedSection(const TQKFILE& image, const TQKSECTION& section)
    : image_(image), section_(section) {
  if (section.hasDigests()) {
    // For digests firstLine leads to text, not to line records, and lineCount counts blocks of 16
    // bytes.
    const auto* digests = reinterpret_cast<const Digest*>(image.text(section.firstLine, 0).ptr);
    digests_.insert(digests, digests + section.lineCount);
    return;
  }
  for (uint32_t i = 0; i < section.lineCount; ++i)
    insert(lines_.end(), image.lines()[section.firstLine + i])->place = i;
  // insert cleared this, but the places just given already grow from line to line.
  inOrder_ = true;
}

bool PatchedSection::sameSort(const TQKSECTION& patch) const {
  const auto sortOf = [](uint16_t kind) {
    // Three groups: 0 for keywords, 2 for digests whether sorted or not, 1 for the rest.
    return kind == kwDigests || kind == kwSortedDigests ? 2 : kind != kwKeywords;
  };
  return sortOf(patch.kind) == sortOf(section_.kind);
}

PatchedSection::Lines::iterator PatchedSection::insert(Lines::iterator at, const TQKLINE& line) {
  inOrder_ = false;
  const auto placed = lines_.insert(at, {&line, 0});
  byText_.emplace(textOf(image_, line), placed);
  return placed;
}

bool PatchedSection::isBefore(Lines::iterator a, Lines::iterator b) {
  // Renumbers the whole list, but only when an order is asked for after an insertion. Removals
  // leave gaps that don't disturb the order.
  if (!inOrder_) {
    uint32_t place = 0;
    for (Line& line : lines_) line.place = place++;
    inOrder_ = true;
  }
  return a->place < b->place;
}

// The first line that a patch means.
PatchedSection::ByText::iterator PatchedSection::find(const TQKLINE& patch, const std::string& text) {
  auto first = byText_.end();
  const auto [begin, end] = byText_.equal_range(text);
  // Lines of equal text come from the map in no order to rely on, so their places decide.
  for (auto it = begin; it != end; ++it)
    if (means(patch, *it->second->record) && (first == byText_.end() || isBefore(it->second, first->second)))
      first = it;
  return first;
}

std::string PatchedSection::apply(const TQKLINE& patch) {
  if (section_.hasDigests()) return applyDigest(patch);
  switch (patch.patchAction) {
    case patchAppend:
      // A cursor at the end moves to the appended line, so that later insertions still land in
      // front of it: append x, then insert y gives y, x.
      if (const auto placed = insert(lines_.end(), patch); cursor_ == lines_.end()) cursor_ = placed;
      return {};
    case patchInsert:
      // The cursor stays, so lines inserted one after another keep their order.
      insert(cursor_, patch);
      return {};
    case patchFind:
    case patchRemove:
    case patchRemoveToo: {
      const std::string text = textOf(image_, patch);
      const auto line = find(patch, text);
      if (line == byText_.end()) {
        // Any line with this text will do here: it shows the reader which score or options the
        // section really has.
        const auto other = byText_.find(text);
        return "no line " + scoredText(image_, patch) +
               (other == byText_.end() ? "" : ", but " + scoredText(image_, *other->second->record));
      }
      if (patch.patchAction == patchFind) {
        cursor_ = std::next(line->second);
      } else {
        // The cursor may have stood on the erased line. It now stands on the one behind, so
        // insertions take the removed line's place.
        cursor_ = lines_.erase(line->second);
        byText_.erase(line);
      }
      return {};
    }
  }
  return "no action before " + scoredText(image_, patch);
}

std::string PatchedSection::applyDigest(const TQKLINE& patch) {
  const TBLOCK text = image_.lineText(patch);
  Digest digest;
  // Must come before the copy, which would otherwise run past the array or leave part of it unset.
  if (text.len != digest.size()) return "not a digest";
  std::copy(text.begin(), text.end(), digest.begin());
  switch (patch.patchAction) {
    case patchAppend:
    // A set has no positions, so appending and inserting are the same.
    case patchInsert:
      return digests_.insert(digest).second ? "" : "a digest that is there already";
    case patchRemove:
    case patchRemoveToo:
      return digests_.erase(digest) ? "" : "a digest to remove that isn't there";
    case patchFind:
      return digests_.contains(digest) ? "" : "a digest that isn't there";
  }
  return "a digest without an action";
}
