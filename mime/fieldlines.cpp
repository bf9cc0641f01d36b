/*
 * Keeps the lines of a header along with a set of one-byte marks made from their names, so that a
 * lookup can skip most names at once.
 */
#include "mime/fieldlines.h"

#include "core/compare.h"

void FieldLines::read(WBLOCK header) {
  TBLOCK::BlockParseHeader(header, lines_, true);
  marks_ = {};
  for (const TBLOCK line : lines_) marks_.add(markOf(line));
}

void FieldLines::append(TBLOCK line) {
  lines_.append(line);
  marks_.add(markOf(line));
}

void FieldLines::clear() {
  lines_.empty();
  marks_ = {};
}

uint8_t FieldLines::markOf(TBLOCK line) {
  const int64_t colon = line.find(':');
  const TBLOCK name = (colon < 0 ? line : line.first(static_cast<uint32_t>(colon))).rightTrimmed();
  uint32_t mark = name.len;
  // An empty name has no bytes to look at; its mark is 0.
  if (!name.empty())
    for (const uint32_t place : {0u, name.len / 2, name.len - 1})
      mark = mark * 31 + syntax::fold[name[place]];
  return static_cast<uint8_t>(mark);
}
