// KwSource: compiles keyword source files into one image. A line "[NAME]" begins a section, "[patch NAME]" a
// patch section; what follows are its lines. Those of "[points NAME]" give points to the lines of the section
// that have none: "<8>" and the line, of a rule its name.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "compiler/preprocessor.h"
#include "compiler/tkwobj.h"
#include "core/block.h"

struct KwReport {
  std::string place;  // file:line
  std::string text;
  bool error = true;  // or a warning
};

class KwSource {
 public:
  // Sources are compiled in the order in which they are added; each begins outside of any section.
  void addFile(const char* path);
  void addText(TBLOCK text, const std::string& name);

  // Replaces `image` by the image of all sources, patch sections last.
  void compile(BLOCK& image);

  // What was found wrong so far; with an error in it the image is incomplete.
  const std::vector<KwReport>& reports() const { return reports_; }
  bool failed() const;

  // Where a line of the compiled image was written, by its index.
  std::string placeOfLine(uint32_t line) const { return place(linePlaces_[line]); }
  // The same for its sections, and their names without kinds, folded.
  std::string placeOfSection(uint32_t section) const { return place(sections_[section].place); }
  const std::string& nameOfSection(uint32_t section) const { return sections_[section].name; }
  static std::string folded(TBLOCK name);
  // Whether a line of a "&" section names something: a section, or a group with sections like "Name-Words".
  bool hasSectionOrGroup(TBLOCK name) const;

 private:
  using Place = TPreProcessor::Place;
  enum class Sort : uint8_t { plain, patch, points };
  struct Section {
    TBLOCK name;
    Sort sort;
    Place place;
    TBLOCKVECT lines;
    std::vector<Place> places;
    std::string foldedName() const { return folded(NameWithoutKind(name)); }
  };
  struct PointsOfLine {
    std::string_view score;  // "<8>"
    Place place;
  };
  using Points = std::map<std::string, std::unordered_map<std::string_view, PointsOfLine>>;  // by sections
  std::vector<Section> split(const TBLOCKVECT& lines);
  // Takes the points out of their sections.
  Points takePoints(std::vector<Section>& sections);
  // Moves them to the lines that they are for.
  void givePoints(std::vector<Section>& sections);
  void compileSection(const Section& section, TKwObj& image);
  std::string place(Place place) const;
  void report(Place where, std::string text, bool error = true);

  TPreProcessor preprocessor_;
  BLOCK text_{0, 1 << 20};
  std::deque<std::string> scoredLines_;
  TKwObj::Values values_;
  std::vector<size_t> starts_;  // first line of each source
  std::vector<Place> linePlaces_;
  struct CompiledSection {
    std::string name;
    Place place;
  };
  std::vector<CompiledSection> sections_;
  std::vector<KwReport> reports_;
};
