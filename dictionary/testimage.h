// For tests: dictionaries from source text.
#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "dictionary/hstuff.h"
#include "dictionary/kwsource.h"

// The image of a source text; what is wrong with the text fails the test.
inline BLOCK testImage(const char* source) {
  KwSource compiler;
  compiler.addText(toBlock(source), "source");
  BLOCK image;
  compiler.compile(image);
  for (const KwReport& report : compiler.reports()) ADD_FAILURE() << report.place << ": " << report.text;
  return image;
}

// The dictionary of a source text, its rules and patterns compiled.
inline std::shared_ptr<HSTUFF> testDictionary(const char* source) {
  auto dictionary = HSTUFF::load(testImage(source));
  if (dictionary) dictionary->precompile();
  return dictionary;
}
