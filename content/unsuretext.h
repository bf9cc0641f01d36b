// UnsureText: text of a page that some readers may see and others not, since the engine can't tell for sure.
// Each piece becomes a line of its own, with the words of the visible text that it is a part of: who judges
// the lines beside the visible text has read what anybody may see.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "content/look.h"
#include "core/tblock.h"

class UnsureText {
 public:
  // Writes the lines, at most so long, and where in the visible text such pieces stand.
  UnsureText(std::string& lines, std::vector<TBLOCK>& pieces, uint32_t limit)
      : lines_(lines), pieces_(pieces), limit_(limit) {}

  void beginDocument();
  // Adds text of such a look. `wordBefore`: the end of the visible text, if that isn't at the end of a word.
  void add(TBLOCK run, const Look& look, TBLOCK wordBefore);
  void addLine(TBLOCK run, const Look& look, TBLOCK wordBefore);  // with which no other text goes on
  // What visible text follows at once ends the last word.
  void endWith(TBLOCK shown);
  void endWord() { joins_ = joinsSurer_ = false; }
  void endAtBox(bool isAside);  // text around one at a side may go on behind it

  // The visible text has got an unsure piece, or goes on within a word behind a tag.
  void addPiece(TBLOCK shown) { pieces_.push_back(shown); }
  void addSeam(const uint8_t* place) { seams_.push_back({0, place}); }
  // Forgets what lies in the end of the visible text; false when that is unsure itself.
  bool forgetSeams(TBLOCK end);

  void finish(TBLOCK text);  // all of the visible text

 private:
  void addSurer(TBLOCK run, const Look& look);
  void endSurer();
  void addCutWords(const std::vector<TBLOCK>& pieces, std::string_view instead, TBLOCK text);

  std::string& lines_;
  std::vector<TBLOCK>& pieces_;
  std::vector<TBLOCK> seams_;  // without length
  uint32_t limit_;
  bool joins_ = false;  // the last word goes on
  // What is left of the last words without the elements in them that alone may hide theirs.
  std::string surer_;
  bool joinsSurer_ = false;  // likewise
  int surerDoubts_ = 0;      // how many elements make it doubtful,
  bool hasSurer_ = false;    // and others more of the text around it
};
