// TKwObj: a keyword image under construction. Images are merged and patched in it, and keyword source text is
// compiled into it.
#pragma once

#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "compiler/kwimage.h"
#include "compiler/sectionname.h"
#include "core/block.h"
#include "core/tblockvect.h"

class PatchedSection;

class TKwObj {
 public:
  using Values = std::map<std::string, int32_t, std::less<>>;

  void Clean();

  // --- Merging (tkwobj.cpp) ---

  // Adds the sections of an image, but for those whose names are taken: the first one counts. False when the
  // result would be too big.
  bool AddKwFile(const TQKFILE* image);
  // False when a regular section of the same name is there already.
  bool AddKwSection(const TQKFILE* image, const TQKSECTION* section);
  // Applies all patch sections to the sections of their names, as far as they fit; false without the memory.
  bool ApplyPatch();
  // What was left out.
  struct Problem {
    uint32_t image;  // counted from 0 in the order in which they were added
    std::string text;
    bool isOrphan = false;  // a patch without its section
    uint32_t line = none;   // of a patch, counted through all images in their order
    static constexpr uint32_t none = UINT32_MAX;
  };
  const std::vector<Problem>& problems() const { return problems_; }
  bool empty() const { return sections_.empty(); }
  bool WriteToStream(BLOCK& out) const;  // appends the image; false without the memory for it
  uint32_t Space() const;                // bytes held

  // --- Source text (kwcompiler.cpp) ---

  // Compiles one section of source text; its name's first character tells its kind. The number of lines
  // given, 0 when nothing was added.
  uint32_t AddSection(TBLOCK name, const TBLOCKVECT& lines, bool patch);
  // What the last AddSection took otherwise than its writer will have meant, by index among the given lines.
  struct Remark {
    enum What : uint8_t {
      unreadScore,
      unreadOptions,
      lateOptions,
      blankInFront,
      noText,
      droppedLine,
      noPatchAction
    } what;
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
  void AddKwLine(const TQKFILE& image, TQKLINE line);
  void AddPatched(const TQKFILE& image, const TQKSECTION& section, const PatchedSection& patched);
  void Report(uint32_t image, std::string text, bool isOrphan = false, uint32_t line = Problem::none) {
    problems_.push_back({image, std::move(text), isOrphan, line});
  }
  TBLOCK Text(uint32_t offset, uint32_t length) const { return {length, pool_.data() + offset}; }
  uint64_t ImageSize() const;

  void AddStringLine(TBLOCK line, KwKind kind);
  void AddPatternLine(TBLOCK line);
  bool AddLitteralLine(TBLOCK line);
  void AddSortedMd5Line(TBLOCK line);
  void Remember(Remark::What what) { remarks_.push_back({what, currentLine_}); }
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
  std::set<Digest> names_;         // of the regular sections
  std::vector<uint32_t> origins_;  // the image that each section came from
  uint32_t images_ = 0;
  std::vector<Problem> problems_;

  bool patchMode_ = false;
  uint32_t currentLine_ = 0;
  std::string lineText_;
  std::vector<Remark> remarks_;
};

// What a line of a patch section does: "++" appends it, "+" inserts it, "-" and "--" remove the line that is
// equal, "=" finds it, so that lines are inserted behind.
enum PatchAction : uint8_t {
  patchAppend = 1,
  patchInsert = 2,
  patchRemove = 3,
  patchFind = 4,
  patchRemoveToo = 5
};
// Takes the action that begins such a line; 0 when there is none.
uint8_t GetPatchDicoAction(TBLOCK& text);
// The name of a section without the character that tells its kind.
TBLOCK NameWithoutKind(TBLOCK name);
