// A live list: keys that a server keeps fresh, and the verdict on messages that have one of them.
#pragma once

#include <atomic>
#include <cstdint>
#include <cstdio>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

#include "core/block.h"
#include "core/charset.h"
#include "core/hashtab.h"
#include "core/str.h"
#include "core/tblockvect.h"
#include "dictionary/patternlist.h"
#include "dictionary/tqexpr.h"

// A value of a message that is looked up: a field, the part of it that counts, and what a function makes of
// that.
struct QXRT_variable {
  int32_t field = 0;  // 0: none, which has no values
  TQEXPR::Function function = TQEXPR::fnNone;
  int32_t first = 0, last = 0;  // characters from 0, both included; below 0 counted from the end

  QXRT_variable() = default;
  explicit QXRT_variable(TBLOCK item);  // such as "domain(Url[0:-1])"
  TBLOCK part(TBLOCK value) const;
};

struct QXRT_list {
  // From a line of the dictionary. Its keys are cached in `directory` (empty: not at all); an incremental
  // list asks for what changed since `timestamp`.
  QXRT_list(TBLOCK line, const STR& directory, int64_t timestamp);

  bool holds(TBLOCK value) const;  // on any thread; all else is for that of the downloads
  // Takes in what was downloaded. It replaces the list when all of it was asked for, else it is added. Tells
  // what failed, if anything: then the list stays, and the same will be asked for again.
  const char* update();
  // The address to ask at the time `asked`, for all or for the minutes since the last download.
  STR request() const;

  STR url;
  std::vector<QXRT_variable> variables;
  TBLOCKVECT profiles, excludedProfiles;  // patterns of profile words
  int32_t spamState, spamScore;           // the verdict
  STR cause;
  int32_t updateFrequency;  // seconds between downloads
  STR cachePath;

  // The download under way or the last one. Times are seconds of the calendar.
  BLOCK download{0, 1 << 20};
  TCharset charset;
  bool isHtml = false;             // as the server says, which some say of any text
  int64_t asked = 0;               // when it began
  int64_t answered = 0;            // when the server had begun to answer
  int64_t since;                   // from when changes are asked for; 0 for all
  std::atomic<bool> used = false;  // by a lookup since the last download began
  bool busy = false;
  bool complete = false;
  int64_t idleUntil = 0;  // seconds of Poll::Now
  struct Close {
    void operator()(FILE* file) const { fclose(file); }
  };
  std::unique_ptr<FILE, Close> log;

  uint32_t count() const { return static_cast<uint32_t>(text_.keys.count()); }
  uint32_t size() const { return text_.size + static_cast<uint32_t>(text_.last.size()); }  // bytes

 private:
  struct Text {
    std::deque<BLOCK> lines;  // those that brought a key; their bytes never move
    uint32_t size = 0;        // of all of them
    STR last;                 // the last line of a text isn't read before more comes
    HASHTAB keys;             // views of the lines
    PatternList patterns;     // likewise, when keys have stars
  };

  TBLOCK entry(TBLOCK line) const;
  bool asksForAll() const;
  Text newText() const;
  void loadCache();
  void add(Text& text, TBLOCK lines) const;
  void addLine(Text& text, TBLOCK line) const;
  void save() const;

  const STR attributes_;   // profiles view them
  bool patterns_, icase_;  // whether keys have stars, or are compared without regard to case
  bool onlyChanges_;       // never to ask for all
  int32_t commentFields_;  // how many end a line, behind ';'; -1: all
  Text text_;
  mutable std::mutex mutex_;  // of text_
};
