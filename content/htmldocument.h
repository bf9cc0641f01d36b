// HtmlDocument: one of the texts that a message shows one below the other.
#pragma once

#include "core/charset.h"
#include "core/tblock.h"

struct HtmlDocument {
  TBLOCK text;
  const TCharset* charset = nullptr;
  bool isPlain = false;  // text without tags
};
