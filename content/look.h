// What a reader sees of the text at a place of a body, and what an element changes of it.
#pragma once

#include <cstdint>

#include "content/htmlcolor.h"

struct Look {
  int32_t color = 0, bgColor = 0xFFFFFF;  // of htmlcolor.h
  int16_t fontSize = 16;                  // in points
  uint8_t turns = 0;                      // how often the direction of its letters is turned round
  bool isRightToLeft = false;
  bool isGone = false;       // it takes no room either
  bool isCutOff = false;     // it lies in a box without size, off the page, or under a full transparency
  bool isInvisible = false;  // which an element in it can take back

  bool hasBox() const { return !isGone && !isCutOff && !isInvisible; }
  bool isSeen() const;
};

struct LookChange {
  int32_t color = kSameColor, bgColor = kSameColor;
  int16_t fontSize = -100;                      // below 0: so many hundredths of the size around it
  int8_t isInvisible = -1, isRightToLeft = -1;  // -1: as around the element
  bool isGone = false, isCutOff = false;
  bool overridesDirection = false, isBlock = false;

  Look in(const Look& outer) const;
};
