// For tests: images from source text.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>

#include "compiler/kwsource.h"

// The image of a source text; errors in it fail the test.
inline BLOCK testImage(const char* source) {
  KwSource compiler;
  compiler.addText(toBlock(source), "source");
  BLOCK image;
  compiler.compile(image);
  for (const KwReport& report : compiler.reports())
    if (report.error) ADD_FAILURE() << report.place << ": " << report.text;
  return image;
}

inline BLOCK copyOf(const BLOCK& image) {
  BLOCK copy;
  copy.add(image.block());
  return copy;
}

// The image as a machine of the other byte order would have written it.
inline BLOCK swapped(const BLOCK& image) {
  BLOCK out = copyOf(image);
  const TQKFILE& native = *reinterpret_cast<const TQKFILE*>(image.data());
  uint8_t* at = out.data() + 4;
  const auto fields = [&](std::initializer_list<int> sizes, uint32_t times) {
    for (; times; --times)
      for (int size : sizes) std::reverse(at, at + size), at += size;
  };
  fields({4}, 14);
  fields({4, 4, 4, 4, 2, 2}, native.sectionCount);
  fields({4, 4, 4, 4, 2, 1, 1}, native.lineCount);
  fields({4, 4, 1, 1, 1, 1}, native.termCount);
  fields({4, 4}, native.altCount + native.wordCount);
  return out;
}
