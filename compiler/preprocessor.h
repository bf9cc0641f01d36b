// TPreProcessor: the first stage of compiling keyword source text. It drops comments, follows includes, keeps
// or drops lines by conditions on defined names and collects the named scores. Directives:
//   $ifdef NAME, $ifndef NAME, $endif, $define NAME, $undef NAME, $include FILE, $set NAME=SCORE
// Several files may pass through one object: names and open conditions carry over.
#pragma once

#include <string>
#include <vector>

#include "compiler/tkwobj.h"
#include "core/block.h"

class TPreProcessor {
 public:
  // Appends the lines that remain of a file, each followed by CR LF, to `out`, and its scores to `values`.
  // False when a directive failed: `out` keeps the lines before it. A file that can't be read adds nothing
  // and is only counted.
  bool Process(const char* path, BLOCK& out, TKwObj::Values& values);
  // The same for text in memory; `path` names it and is where its includes are looked for.
  bool ProcessText(TBLOCK text, const std::string& path, BLOCK& out, TKwObj::Values& values);

  bool CheckDefine(TBLOCK name) const { return IndexofDefine(name) >= 0; }
  void Define(TBLOCK name);
  void UnDefine(TBLOCK name);

  struct Place {
    uint32_t file;  // index in files()
    uint32_t line;  // counted from 1, 0 for the file as a whole
  };
  struct Fault {
    Place place;
    std::string text;
    bool isError = true;  // or a warning
  };
  const std::vector<std::string>& files() const { return files_; }
  const std::vector<Place>& places() const { return places_; }  // of each line put out
  // Files not read, directives that failed, comments that may be none.
  const std::vector<Fault>& faults() const { return faults_; }
  // Where the blocks begin that have no $endif.
  std::vector<Place> openConditions() const;

 private:
  bool ProcessDirective(TBLOCK directive, Place place, BLOCK& out, TKwObj::Values& values);
  bool Include(TBLOCK name, Place place, BLOCK& out, TKwObj::Values& values);
  bool Fail(Place place, std::string text);
  int32_t IndexofDefine(TBLOCK name) const;
  void PushCond(bool kept, Place place);
  bool PopCond();

  bool condition_ = true;
  struct Block {
    bool outside;  // the condition around it
    Place begin;
  };
  std::vector<Block> blocks_;  // that are open
  std::vector<std::string> defines_;
  uint32_t depth_ = 0;
  std::vector<std::string> files_;
  std::vector<Place> places_;
  std::vector<Fault> faults_;
};

// Adds the assignment NAME=SCORE. False when it isn't one or the name has a score already.
bool SetVar(TBLOCK assignment, TKwObj::Values& values);
