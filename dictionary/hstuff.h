// HSTUFF: one loaded keyword image with its lookup index and its compiled rules and patterns.
//
// It is built once, precompiled, and then only read: every scan shares it through a shared_ptr. All questions
// that need no per-message counters are asked here. A missing section, an empty text, a section of another
// kind: each is answered like "no match", never an error. Views point into the image.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "compiler/kwimage.h"
#include "compiler/sectionname.h"
#include "core/block.h"
#include "core/hashtab.h"
#include "core/str.h"
#include "core/tblockvect.h"
#include "dictionary/keyindex.h"
#include "regex/regex.h"

class DomainWords;
class TQEXPR;
class RuleNeeds;
struct WordGroup;

// What precompilation made of a rule or pattern line.
struct CompiledLine {
  TBLOCK name;                     // of a rule or named pattern, or the header field; may be empty
  std::unique_ptr<TQEXPR> rule;    // kind 4
  std::unique_ptr<REGEX> pattern;  // kinds 5 and 6
  CompiledLine();
  CompiledLine(CompiledLine&&) noexcept;
  CompiledLine& operator=(CompiledLine&&) noexcept;
  ~CompiledLine();
  // Whether the pattern is found in the text.
  bool matches(TBLOCK b) const {
    return pattern && !BlockMatchRegex(b, pattern->pattern(), nullptr, pattern.get());
  }
};

class HSTUFF {
 public:
  // An index without sections, for those who have no dictionary.
  static const std::shared_ptr<const HSTUFF>& none();
  // Null when the buffer holds no valid image.
  static std::shared_ptr<HSTUFF> load(BLOCK image);
  static std::shared_ptr<HSTUFF> loadFile(const char* path);
  // The dictionary that ships inside the library, unpacked, indexed and precompiled once per process; null
  // when it has none.
  static std::shared_ptr<const HSTUFF> embedded();
  ~HSTUFF();

  // Compiles all rule and pattern lines, equal patterns once. Tells what is wrong with those that fail.
  void precompile(std::vector<std::string>* problems = nullptr);
  bool precompiled() const { return !compiled_.empty(); }
  // The compiled form of a rule or pattern line; null before precompile().
  const CompiledLine* compiled(const TQKLINE& line) const;
  const RuleNeeds* ruleNeeds() const { return ruleNeeds_.get(); }  // likewise
  // Compiles one line by itself. The pool, when given, must outlive the result.
  CompiledLine compile(const TQKSECTION& section, const TQKLINE& line,
                       const REGEXPOOL* pool = nullptr) const {
    return compile(section, line, *this, pool, nullptr);
  }
  // For a line that will join another dictionary, whose sections it may name.
  CompiledLine compileFor(const HSTUFF& other, const TQKSECTION& section, const TQKLINE& line) const {
    return compile(section, line, other, nullptr, nullptr);
  }

  const TQKFILE& image() const { return *image_; }
  uint32_t space() const { return buffer_.capacity(); }  // bytes of the image's buffer, for reports

  // Sections. One without lines doesn't exist.
  const TQKSECTION* sectionByName(const SectionName& name) const;
  const TQKSECTION* sectionByName(TBLOCK name) const { return sectionByName(SectionName(name)); }
  struct Lines {
    const TQKLINE *first, *last;
    const TQKLINE* begin() const { return first; }
    const TQKLINE* end() const { return last; }
  };
  Lines lines(const TQKSECTION* section) const;  // none for null and for sorted digests
  TBLOCK lineText(const TQKLINE& line) const { return image_->lineText(line); }
  void getLineText(const TQKLINE& line, bool withScore, STR& out) const;  // appends its source form
  void sectionToBlockList(const SectionName& section, TBLOCKVECT& out) const;
  TBLOCK stringValue(const SectionName& section, const char* key) const;     // of a line "key = value"
  int32_t lineIndex(const SectionName& section, const TQKLINE* line) const;  // place in its section, or -1

  // What a section that lists sections (&) stands for, through lists of lists: each section and the name that
  // the list gives it. Lists that contain themselves are followed once. Empty for every other section.
  struct Member {
    const TQKSECTION* section;
    TBLOCK name;
  };
  std::span<const Member> members(const TQKSECTION* list) const;
  // The groups of words that its lines name, a group for each line.
  std::span<const WordGroup> wordGroups(const TQKSECTION* list) const;

  // Those of its rules whose names fit a pattern with a star at its start or end, in their order.
  std::vector<const TQKLINE*> rulesNamed(const TQKSECTION* section, TBLOCK pattern) const;

  const DomainWords& domainWords() const;  // of the section "DomainWords"

  // Whether a text fits a section of any kind but keywords and rules. `line` (where given) receives the line,
  // null for a sorted digest.
  bool matchSection(const TQKSECTION* section, TBLOCK text, const TQKLINE** line = nullptr) const;

  // Hashed sections ($ and *).
  const TQKLINE* hashedFind(const TQKSECTION* section, TBLOCK text) const;
  const TQKLINE* hashedFind(const SectionName& section, TBLOCK text) const {
    return hashedFind(sectionByName(section), text);
  }
  // The same for addresses and domains: accents make another one.
  const TQKLINE* hashedFindName(const SectionName& section, TBLOCK name) const {
    return hashedFindName(sectionByName(section), name);
  }
  const TQKLINE* hashedFindMD5Key(const SectionName& section, TBLOCK digest) const;  // for other programs
  // The first of the first n addresses that is listed; with domainOnly what stands behind their last "@".
  const TQKLINE* hashedFindFromBlockList(const SectionName& section, const TBLOCKVECT& items, uint32_t n,
                                         bool domainOnly) const;
  const TQKLINE* findFirstHashed(const SectionName& section,
                                 const TBLOCKVECT& items) const;  // for other programs

  // String sections with stars (#).
  const TQKLINE* searchString(const TQKSECTION* section, TBLOCK text) const;  // for other programs
  // Whether a text fits a line "pattern" or "label|pattern".
  bool fitsLabelled(TBLOCK text, const TQKLINE& line) const;
  const TQKLINE* findLabelled(const TQKSECTION* section, TBLOCK text) const;  // the first that it fits
  // The name of the first line "name: pattern" that fits; empty without one.
  TBLOCK matchFirstNamedLine(const SectionName& section, TBLOCK text) const;

  // Pattern sections (! and :).
  const TQKLINE* compareRegex(const TQKSECTION* section, TBLOCK text) const;
  const TQKLINE* matchRegex(const SectionName& section, TBLOCK text) const {
    return compareRegex(sectionByName(section), text);
  }
  const TQKLINE* compareNamedRegex(const TQKSECTION* section, TBLOCK text, TBLOCK* name = nullptr) const;
  // The name of the first expression that matches; empty without one.
  TBLOCK matchFirstNamedRegex(const SectionName& section, TBLOCK text) const;
  // `out` receives text with every match of each line replaced by before + the line's name + after.
  void replaceRegexMacro(const SectionName& section, TBLOCK text, STR& out, const char* before,
                         const char* after) const;

  // Sorted digests (@).
  bool findSortedMd5(const TQKSECTION* section, const uint8_t* digest) const;
  bool findSortedMd5(const SectionName& section, const uint8_t* digest) const {
    return findSortedMd5(sectionByName(section), digest);
  }

  // Keyword sections: the whole text as one word against lines of one word.
  uint32_t matchBlockLine(const TQKLINE& line, TBLOCK text) const;  // flags of the comparison
  const TQKLINE* matchBlock(const SectionName& section, TBLOCK text) const;

  const KeyIndex* keyIndex(const TQKSECTION* section) const;  // null for other sections
  const SectionMarks& sectionMarks() const;                   // of all keyword sections
  std::span<const NeededLetters> termLetters() const;         // by index in the image's term table
  std::span<const uint64_t> spellings() const;  // that keywords need, by index in its word table

  // Appends the dictionary's version, and the engine's in parentheses where they differ.
  void getVersion(STR& out) const;

  // Fields that rules ask about, numbered from 1. A name that begins with "@" asks for a header field: the
  // "@" is taken off and the result is 22.
  static int getRegexField(TBLOCK& name);
  static TBLOCK getRegexFieldName(int n);  // counted from 0

 private:
  HSTUFF();
  const TQKLINE* hashedFindName(const TQKSECTION* section, TBLOCK name) const;
  const TQKLINE* findHashed(const TQKSECTION* section, TBLOCK key) const;
  template <class Use>
  const TQKLINE* firstPattern(const TQKSECTION* section, KwKind kind, Use use) const;
  CompiledLine compile(const TQKSECTION& section, const TQKLINE& line, const HSTUFF& named,
                       const REGEXPOOL* pool, REGEXPOOL* share) const;

  struct Index;
  BLOCK buffer_;
  const TQKFILE* image_;  // never null
  std::unique_ptr<Index> index_;
  std::unique_ptr<REGEXPOOL> patterns_;  // of the compiled lines
  std::vector<CompiledLine> compiled_;
  std::unique_ptr<RuleNeeds> ruleNeeds_;
};
