// PageText: writes the visible text of a page, with the blanks and line ends that its tags owe, and notes
// text that can't be seen. It alone adds to the text, in which PageLinks decodes addresses; views into that
// last.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "content/elementstack.h"
#include "content/htmlcontext.h"
#include "content/unsuretext.h"
#include "core/direction.h"
#include "core/wblock.h"

class PageText {
 public:
  // The page's items are read: they tell how long its text can be.
  PageText(THTMLCONTEXT& page, WBLOCK source);

  void beginDocument();  // what the one before has left open ends
  void endParsing();

  // Adds text of such a look. What was written, and may have web addresses.
  WBLOCK doText(const THITEM& item, const Look& look);
  // Behind a mark of direction letters may run the other way.
  void turnAt(uint8_t mark, const Look& look);
  // Adds text that perhaps is shown; a line of its own has words that no other text goes on with.
  void addUnsure(TBLOCK run, const Look& look) { unsure_.add(run, look, openWord()); }
  void addUnsureLine(TBLOCK run, const Look& look) { unsure_.addLine(run, look, openWord()); }
  void endUnsureWord() { unsure_.endWord(); }

  void addImage(bool isEmbedded);
  void addRule();
  void partText(uint32_t layout);  // as an element does with such flags of TagInfoFlag
  void openElement(const Element& box);
  // isBreak: the tag ends a line, whatever it has closed. What begins at `viewed` or later has to stay.
  void closeElement(const Element& closed, bool isBreak, const uint8_t* viewed);

  // The end of the text that belongs together, as what stands before a link.
  TBLOCK run() const { return run_; }
  void beginRun() { run_ = {0, page_.text.end()}; }

 private:
  // What ends with a document.
  struct State {
    int16_t fontSize = 16;     // of the last visible text
    uint32_t lineStart = 0;    // in the text
    uint64_t unseenWidth = 0;  // of the letters and blanks behind the last visible ones, twice
    bool owesUnsure = false;   // the blank that is owed may not be there
  };

  WBLOCK writableText() { return page_.writableText(); }
  bool appendText(TBLOCK more);  // false, nothing done, when it doesn't fit
  void breakLine();
  void doSpaceAndLine();  // writes the separator that tags have left owed
  TBLOCK openWord() const;
  // Takes the short text of an element that has closed to the end of its line, if it would part a word.
  bool putAside(const Element& element, const uint8_t* viewed);
  // Turns round what has been written since the direction of letters changed more often than so.
  void turnText(uint32_t turns);
  bool isGap(uint32_t letters, const Look& look);     // whether more of them part words
  uint32_t endTurns(const Look& look);                // down to those of a text, which it tells
  int16_t uselessSize(uint32_t letters) const;        // of text behind a word: up to it nobody reads it
  void leaveGap(uint32_t letters, const Look& look);  // that aren't seen
  void endWord();                                     // by a blank
  void oweBlank(bool isUnsure);                       // at an end of text
  WBLOCK showText(TBLOCK run, const Look& look, bool isUnsure);

  THTMLCONTEXT& page_;
  WBLOCK source_;
  uint32_t limit_;  // of the text's length
  UnsureText unsure_;
  State state_;
  TBLOCK run_;
  std::vector<uint32_t> turnStarts_;  // places in the text from which on letters run the other way
  std::string asides_;                // texts to be shown at the end of the line
  OpenMarks directionMarks_;          // of the line
};
