/*
 * Turns a buffer into a keyword image that can be read in place, and writes lines of such an image
 * back as text. setupKeywords unpacks the buffer, settles the byte order by the header size,
 * checks the layout, swaps the tables if needed and checks the records last. This order matters:
 * swapping walks the tables by the header's offsets and counts, so these must have passed
 * checkLayout, and checkRecords can read only records in this machine's order.
 */
#include "compiler/kwimage.h"

#include <cstring>
#include <vector>

#include "compiler/qxlzma.h"

namespace {

void swapBytes(uint32_t& v) {
  v = __builtin_bswap32(v);
}
void swapBytes(uint16_t& v) {
  v = __builtin_bswap16(v);
}
template <class... T>
void swapAll(T&... fields) {
  (swapBytes(fields), ...);
}

// The magic is left out: it is read as single bytes and is the same in both orders.
void swapHeader(TQKFILE& f) {
  swapAll(f.headerSize, f.totalSize, f.sectionCount, f.sectionOffset, f.lineCount, f.lineOffset, f.termCount,
          f.termOffset, f.altCount, f.altOffset, f.wordCount, f.wordOffset, f.poolSize, f.poolOffset);
}

void swapRecord(TQKSECTION& s) {
  swapAll(s.firstLine, s.lineCount, s.nameOffset, s.nameLength, s.flags, s.kind);
}
void swapRecord(TQKLINE& l) {
  // The score is signed and can't bind to a uint32_t&, so it is swapped in a copy. `key` and
  // `patchAction` are single bytes and need nothing.
  uint32_t score = static_cast<uint32_t>(l.score);
  swapAll(l.first, l.count, score, l.id, l.flags);
  l.score = static_cast<int32_t>(score);
}
void swapRecord(TQKTERM& t) {
  swapAll(t.first, t.count);
}
void swapRecord(TQKALT& a) {
  swapAll(a.first, a.count);
}
void swapRecord(TQKWORD& w) {
  swapAll(w.offset, w.length);
}

// Relies on checkLayout for an offset that is aligned and a table that ends inside the image.
template <class T>
void swapTable(BLOCK& image, uint32_t offset, uint32_t count) {
  T* records = reinterpret_cast<T*>(image.data() + offset);
  for (uint32_t i = 0; i < count; ++i) swapRecord(records[i]);
}

// Whether the tables follow each other inside the image.
bool checkLayout(const TQKFILE& f) {
  const struct {
    uint32_t offset, count, recordSize;
  } tables[] = {
      {f.sectionOffset, f.sectionCount, sizeof(TQKSECTION)}, {f.lineOffset, f.lineCount, sizeof(TQKLINE)},
      {f.termOffset, f.termCount, sizeof(TQKTERM)},          {f.altOffset, f.altCount, sizeof(TQKALT)},
      {f.wordOffset, f.wordCount, sizeof(TQKWORD)},          {f.poolOffset, f.poolSize, 1}};
  // 64 bits keep a large count from wrapping: 0x80000000 sections of 20 bytes would come to 0 in
  // 32 bits.
  uint64_t end = sizeof(TQKFILE);
  for (const auto& t : tables) {
    // Gaps between tables are allowed, overlaps and another order aren't. Records need offsets
    // that are multiples of 4; the pool holds bytes and may begin anywhere.
    if (t.offset < end || (t.recordSize > 1 && t.offset % alignof(uint32_t))) return false;
    end = t.offset + uint64_t{t.count} * t.recordSize;
    if (end > f.totalSize) return false;
  }
  return true;
}

bool within(uint32_t first, uint64_t count, uint32_t limit) {
  // The sum is made in 64 bits, so a `first` near the top can't wrap around. An empty span right
  // at the limit is allowed.
  return first + count <= limit;
}

// What records refer to of a table. They may not take more than it holds: each copies, hashes or compiles
// what it refers to, so shared parts could make a small image cost gigabytes.
class Shares {
 public:
  explicit Shares(uint32_t size) : size_(size), left_(size) {}
  bool take(uint32_t first, uint64_t count) {
    // Two limits: the span must lie in the table, and all spans together must fit its size. In a
    // pool of 100 bytes, spans of 60 and 50 each lie inside, but the second is refused, as only 40
    // are left.
    if (!within(first, count, size_) || count > left_) return false;
    left_ -= count;
    return true;
  }

 private:
  uint32_t size_;
  uint64_t left_;
};

// Whether all records refer to what is there, and each section has its own lines, of one sort.
bool checkRecords(const TQKFILE& f) {
  // One budget for the whole pool: string lines, words, section names and digest arrays all draw
  // on it.
  Shares terms(f.termCount), alternatives(f.altCount), words(f.wordCount), pool(f.poolSize);
  for (uint32_t i = 0; i < f.lineCount; ++i) {
    const TQKLINE& line = f.lines()[i];
    if (line.id != i || !(line.flags & KWLINEFLAGSTRING ? pool : terms).take(line.first, line.count))
      return false;
  }
  for (uint32_t i = 0; i < f.termCount; ++i)
    if (!alternatives.take(f.terms()[i].first, f.terms()[i].count)) return false;
  for (uint32_t i = 0; i < f.altCount; ++i)
    if (!words.take(f.alternatives()[i].first, f.alternatives()[i].count)) return false;
  for (uint32_t i = 0; i < f.wordCount; ++i)
    if (!pool.take(f.words()[i].offset, f.words()[i].length)) return false;

  // Marks the lines that a section has claimed, so that no second one can have them.
  std::vector<bool> taken(f.lineCount);
  for (uint32_t i = 0; i < f.sectionCount; ++i) {
    const TQKSECTION& s = f.sections()[i];
    if (s.nameLength != 16 || !pool.take(s.nameOffset, 16)) return false;
    if (s.hasDigests()) {
      if (!pool.take(s.firstLine, uint64_t{s.lineCount} * 16)) return false;
      continue;
    }
    if (!within(s.firstLine, s.lineCount, f.lineCount)) return false;
    // `within` has just held this sum to lineCount, so it can't wrap.
    for (uint32_t n = s.firstLine; n < s.firstLine + s.lineCount; ++n) {
      const bool isString = f.lines()[n].flags & KWLINEFLAGSTRING;
      // Equal means the wrong sort: a string line in a keyword section, or a keyword line in
      // another one.
      if (taken[n] || isString == (s.kind == kwKeywords)) return false;
      taken[n] = true;
    }
  }
  return true;
}

}  // namespace

void appendLineText(const TQKFILE& image, const TQKLINE& line, bool withScore, STR& out) {
  if (withScore) {
    out += line.flags & KWLINEFLAGMULTI ? "<&" : "<";
    out += std::to_string(line.score) + '>';
  }
  // Adds nothing for a keyword line, whose text is put together below.
  out.add(image.lineText(line));
  if (line.flags & KWLINEFLAGSTRING) return;
  const TQKTERM* terms = image.terms() + line.first;
  for (uint32_t t = 0; t < line.count; ++t) {
    // The first term's operator joins it to nothing and is left out. Words are parted by one
    // blank, whatever stood there in the source, so "pay-day" comes back as "pay day".
    if (t) out += static_cast<char>(terms[t].op);
    const TQKALT* alternatives = image.alternatives() + terms[t].first;
    for (uint32_t a = 0; a < terms[t].count; ++a) {
      if (a) out += '|';
      const TQKWORD* words = image.words() + alternatives[a].first;
      for (uint32_t w = 0; w < alternatives[a].count; ++w) {
        if (w) out += ' ';
        out.add(image.word(words[w]));
      }
    }
  }
}

const TQKFILE* setupKeywords(BLOCK& image) {
  // A plain image comes through unchanged. Whatever else the buffer holds now has to pass the
  // tests below.
  QXLZMA::Decode(image);
  TQKFILE header;
  if (image.length() < sizeof header) return nullptr;
  std::memcpy(&header, image.data(), sizeof header);
  if (std::memcmp(header.magic, "QXKW", 4) != 0) return nullptr;
  // The size also tells the byte order: 60 is 0x3C, which reads as 0x3C000000 in the other one. If
  // swapping doesn't give 60 either, the next test refuses the image.
  const bool foreign = header.headerSize != sizeof header;
  if (foreign) swapHeader(header);
  if (header.headerSize != sizeof header || header.totalSize != image.length() || !checkLayout(header))
    return nullptr;
  if (foreign) {
    std::memcpy(image.data(), &header, sizeof header);
    swapTable<TQKSECTION>(image, header.sectionOffset, header.sectionCount);
    swapTable<TQKLINE>(image, header.lineOffset, header.lineCount);
    swapTable<TQKTERM>(image, header.termOffset, header.termCount);
    swapTable<TQKALT>(image, header.altOffset, header.altCount);
    swapTable<TQKWORD>(image, header.wordOffset, header.wordCount);
  }
  const TQKFILE* file = reinterpret_cast<const TQKFILE*>(image.data());
  // A foreign image refused here has already been swapped, so the buffer doesn't keep its former
  // bytes.
  return checkRecords(*file) ? file : nullptr;
}
