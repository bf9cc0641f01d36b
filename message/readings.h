// What mail programs show of a message besides its main text.
#pragma once

#include <functional>

#include "message/tqxmsg.h"

// What a reading says that the main text doesn't.
struct News {
  bool isMuch = false;    // alternatives of honest mail say the same, in nearly the same words
  bool isPlain = true;    // else it is HTML, of which nothing more is told
  bool hasLinks = false;  // to other hosts
};
// Only words for which `counts` is true can be news.
News newsIn(const TQXMSG& message, const ShownTexts& reading, const std::function<bool(TBLOCK)>& counts);
