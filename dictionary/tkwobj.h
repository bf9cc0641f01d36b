// TKwObj: a keyword image under construction. Images are merged and patched in it, and keyword source text is
// compiled into it.
#pragma once

#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "core/block.h"
#include "core/tblockvect.h"
#include "dictionary/kwimage.h"
#include "dictionary/sectionname.h"

class TKwObj {
 public:
  using Values = std::map<std::string, int32_t, std::less<>>;

  void Clean();

  // --- Merging (tkwobj.cpp) ---

  // Both are false when a regular section of the same name is there already, or the result would be too big.
  bool AddKwFile(const TQKFILE* image);
  bool AddKwSection(const TQKFILE* image, const TQKSECTION* section);
  // Applies all patch sections, which must follow the regular ones, to the sections of their names; false
  // when one doesn't fit.
  bool ApplyPatch();
  bool WriteToStream(BLOCK& out) const;  // appends the image; false without the memory for it
  uint32_t Space() const;                // bytes held

  // --- Source text (kwcompiler.cpp) ---

  // Compiles one section of source text; its name's first character tells its kind. The number of lines
  // given, 0 when nothing was added.
  uint32_t AddSection(TBLOCK name, const TBLOCKVECT& lines, bool patch);
  // What the last AddSection took otherwise than its writer will have meant, by index among the given lines.
  struct Remark {
    enum What : uint8_t { unreadScore, droppedLine, noPatchAction } what;
    uint32_t line;
  };
  const std::vector<Remark>& remarks() const { return remarks_; }
  uint32_t lineCount() const { return static_cast<uint32_t>(lines_.size()); }

  // Reads an optional sign and decimal digits. A sign alone stands for `signAlone`.
  static bool ReadNumber(TBLOCK text, int32_t signAlone, int32_t& value);

  Values values;  // named scores, by exact name

 private:
  using Digest = std::array<uint8_t, 16>;

  uint32_t AddBlock(TBLOCK text);
  bool AddKwLine(const TQKFILE* image, const TQKLINE& line, uint32_t index);
  bool ApplyPatchSection(const TQKFILE* image, const TQKSECTION& patch);
  bool ApplyPatchLine(const TQKFILE* image, const TQKLINE& patch, uint32_t& cursor);
  bool ApplyPatchSortedMd5Line(TBLOCK digest, uint8_t action);
  bool SameLine(const TQKFILE* image, const TQKLINE& patch, const TQKLINE& line) const;
  Digest NameOf(const TQKSECTION& section) const;
  TBLOCK Text(uint32_t offset, uint32_t length) const { return {length, pool_.data() + offset}; }
  uint64_t ImageSize() const;

  void AddStringLine(TBLOCK line, KwKind kind);
  void AddPatternLine(TBLOCK line);
  bool AddLitteralLine(TBLOCK line);
  void AddSortedMd5Line(TBLOCK line);
  TQKLINE BeginLine(TBLOCK& line);
  void EndStringLine(TQKLINE& record, TBLOCK text);
  TBLOCK UnspecialiseLine(TBLOCK line);
  bool ParseLineScore(TBLOCK& line, TQKLINE& record) const;
  bool AddAnd(TBLOCK term, uint8_t op);
  void AddOr(TBLOCK alternative);
  uint8_t LineKey(const TQKLINE& line) const;

  std::vector<TQKSECTION> sections_;
  std::vector<TQKLINE> lines_;
  std::vector<TQKTERM> terms_;
  std::vector<TQKALT> alternatives_;
  std::vector<TQKWORD> words_;
  std::vector<uint8_t> pool_;
  std::set<Digest> names_;  // of the regular sections

  bool patchMode_ = false;
  uint32_t currentLine_ = 0;
  std::string lineText_;
  std::vector<Remark> remarks_;
};

// Takes the action that begins a line of a patch section: 1 "++" append, 2 "+" insert, 3 "-" and 5 "--"
// remove, 4 "=" find. 0 when there is none.
uint8_t GetPatchDicoAction(TBLOCK& text);
// The name of a section without the character that tells its kind.
TBLOCK NameWithoutKind(TBLOCK name);
