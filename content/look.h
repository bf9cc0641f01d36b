// What a reader sees of the text at a place of a body, and what an element changes of it.
#pragma once

#include <cstdint>

#include "content/htmlcolor.h"

// What makes letters or lines run into each other, or off the page, until an element in it takes it back.
enum LookStrain : uint8_t {
  lsLetters = 1,
  lsWords = 2,
  lsLines = 4,
  lsNoWrap = 8,
  lsOwnLines = 16,
  lsInnerLines = 32,  // only those of blocks in it
};

// What isn't understood of a style: it may hide text that is seen without it, show text that is hidden,
// decide whether there is a box at all, lay the box over others, or draw much around it.
enum LookDoubt : uint8_t { ldHides = 1, ldShows = 2, ldDisplay = 4, ldMoves = 8, ldDraws = 16 };

inline constexpr int32_t kLargestFont = 72;

struct Look {
  int32_t color = 0, bgColor = 0xFFFFFF;  // of htmlcolor.h
  int32_t plainColor = 0xFFFFFF;          // behind the text when images aren't shown
  int16_t fontSize = 16;                  // in points
  int16_t opacity = 1000;                 // in thousandths
  uint32_t room = UINT32_MAX;             // up to this length of the text a box of fixed height shows it
  uint8_t turns = 0;                      // how often the direction of its letters is turned round
  uint8_t strains = 0;                    // of LookStrain
  uint8_t doubts = 0;                     // of LookDoubt
  uint8_t doubtful = 0;                   // how many elements around it have doubts
  bool isRightToLeft = false;
  bool isGone = false;       // it takes no room either
  bool isCutOff = false;     // it lies in a box without size, or off the page
  bool isInvisible = false;  // which an element in it can take back

  bool hasBox() const { return !isGone && !isCutOff && !isInvisible; }
  bool isSeen() const;
  // Whether nothing speaks for the contrary of isSeen(), for text that ends at such a length.
  bool isSure(uint32_t textEnd) const;
};

struct LookChange {
  int32_t color = kSameColor, bgColor = kSameColor;
  int16_t fontSize = -100;  // below 0: so many hundredths of the size around it
  int16_t opacity = 1000;
  uint32_t room = UINT32_MAX;
  int8_t isInvisible = -1, isRightToLeft = -1;  // -1: as around the element
  uint8_t strains = 0, setStrains = 0;          // the latter aren't as around it
  uint8_t doubts = 0;
  bool hasImage = false;  // behind the text, before `bgColor`
  bool isGone = false, isCutOff = false;
  bool overridesDirection = false, isBlock = false;

  Look in(const Look& outer) const;
};
