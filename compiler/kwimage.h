// The compiled keyword image: a header, five tables of fixed-size records and a pool of texts in one block.
// It is used in place. Records refer to each other by table index and to texts by pool offset. An image that
// setupKeywords accepted has been checked as a whole (every span and index, ids in line order, string lines
// in all sections but those of keywords): its readers need no further tests. A count may still be 0.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/block.h"
#include "core/str.h"
#include "core/tblock.h"
#include "ostrel_export.h"

enum KwKind : uint16_t {
  kwKeywords = 0,
  kwStrings = 2,
  kwLiterals = 3,
  kwRules = 4,
  kwNamedRegexes = 5,
  kwRegexes = 6,
  kwDigests = 7,
  kwSortedDigests = 8,
  kwSectionList = 9,
};

inline constexpr uint16_t kwHashed = 1;  // section flags
inline constexpr uint16_t kwPatch = 2;

// Hosts find these constants in the library by name.
OSTREL_CONSTANT uint32_t KWLINEFLAGMULTI = 0x0001;
OSTREL_CONSTANT uint32_t KWLINEFLAGSTRING = 0x0002;
OSTREL_CONSTANT uint32_t KWLINEFLAGBEGIN = 0x0004;
OSTREL_CONSTANT uint32_t KWLINEFLAGTIP = 0x0008;
OSTREL_CONSTANT uint32_t KWLINEFLAGHTMLBEGIN = 0x0010;
OSTREL_CONSTANT uint32_t KWLINEFLAGHTMLEND = 0x0020;
OSTREL_CONSTANT uint32_t KWLINEFLAGMATCH = 0xFFF0;

// Tolerances of a keyword line, and (with moFound) the result of a word comparison.
OSTREL_CONSTANT uint32_t moFound = 0x1;
OSTREL_CONSTANT uint32_t moNear = 0x10;
OSTREL_CONSTANT uint32_t moPermut = 0x20;
OSTREL_CONSTANT uint32_t moUseless = 0x40;
OSTREL_CONSTANT uint32_t moMissing = 0x80;
OSTREL_CONSTANT uint32_t moBroken = 0x100;
OSTREL_CONSTANT uint32_t moDouble = 0x200;
OSTREL_CONSTANT uint32_t moFinalUseless = 0x400;
OSTREL_CONSTANT uint32_t moPlural = 0x800;
OSTREL_CONSTANT uint32_t moCheatAccent = 0x1000;
OSTREL_CONSTANT uint32_t moSplit = 0x8000;
OSTREL_CONSTANT uint32_t moTips = 0x17F0;

struct TQKSECTION {
  uint32_t firstLine;  // index of the first line; sorted digests: pool offset of the digest array
  uint32_t lineCount;  // lines, or digests
  uint32_t nameOffset;
  uint32_t nameLength;  // always 16: the MD5 digest of the lower-case name
  uint16_t flags;
  uint16_t kind;

  // Sorted digests stand in the pool; only their patches have lines.
  bool hasDigests() const { return kind == kwSortedDigests && !(flags & kwPatch); }
};

struct TQKLINE {
  uint32_t first;  // string line: pool offset of the text; keyword line: index of the first term
  uint32_t count;  // string line: length of the text; keyword line: number of terms
  int32_t score;
  uint32_t id;  // its index in the line table
  uint16_t flags;
  uint8_t key;  // key of a keyword line's first word, 0 for none
  uint8_t patchAction;
};

struct TQKTERM {
  uint32_t first;  // alternative
  uint32_t count;
  uint8_t op;  // '+' here, '>' shortly after, ',' anywhere
  uint8_t padding[3];
};

struct TQKALT {
  uint32_t first;  // word
  uint32_t count;
};

struct TQKWORD {
  uint32_t offset;
  uint32_t length;
};

struct TQKFILE {
  char magic[4];
  uint32_t headerSize;
  uint32_t totalSize;
  uint32_t sectionCount, sectionOffset;
  uint32_t lineCount, lineOffset;
  uint32_t termCount, termOffset;
  uint32_t altCount, altOffset;
  uint32_t wordCount, wordOffset;
  uint32_t poolSize, poolOffset;

  const TQKSECTION* sections() const { return at<TQKSECTION>(sectionOffset); }
  const TQKLINE* lines() const { return at<TQKLINE>(lineOffset); }
  const TQKTERM* terms() const { return at<TQKTERM>(termOffset); }
  const TQKALT* alternatives() const { return at<TQKALT>(altOffset); }
  const TQKWORD* words() const { return at<TQKWORD>(wordOffset); }
  TBLOCK text(uint32_t offset, uint32_t length) const { return {length, at<uint8_t>(poolOffset) + offset}; }
  TBLOCK word(const TQKWORD& w) const { return text(w.offset, w.length); }
  // The text of a string line; empty for a keyword line.
  TBLOCK lineText(const TQKLINE& line) const {
    return line.flags & KWLINEFLAGSTRING ? text(line.first, line.count) : TBLOCK{};
  }
  // Patches change another dictionary: by themselves they know next to nothing.
  bool hasPatches() const {
    return std::any_of(sections(), sections() + sectionCount,
                       [](const TQKSECTION& section) { return (section.flags & kwPatch) != 0; });
  }

 private:
  template <class T>
  const T* at(uint32_t offset) const {
    return reinterpret_cast<const T*>(reinterpret_cast<const uint8_t*>(this) + offset);
  }
};

static_assert(sizeof(TQKFILE) == 60 && sizeof(TQKSECTION) == 20 && sizeof(TQKLINE) == 20);
static_assert(sizeof(TQKTERM) == 12 && sizeof(TQKALT) == 8 && sizeof(TQKWORD) == 8);

// Appends a line in its source form, but for the options of a keyword line.
void appendLineText(const TQKFILE& image, const TQKLINE& line, bool withScore, STR& out);

// Makes the buffer hold a plain image in this machine's byte order (it may come packed or swapped), checks it
// whole and returns it, null when it is none. The image lives as long as the buffer isn't changed.
const TQKFILE* setupKeywords(BLOCK& image);
