// For tests: dictionaries from source text.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "compiler/testimage.h"
#include "dictionary/hstuff.h"

// Sections that switch off the filters that find fault with short messages, so that tests of other things can
// use them.
inline std::string quiet() {
  std::string text;
  for (const char* filter : {"Dates", "From", "To", "Subject", "Received", "MessageId", "Boundary",
                             "MsgStructure", "ForgedMailer", "Cid", "Html", "HtmlContext", "LinkText", "Tld"})
    text.append("\n[^No-").append(filter).append("]\nalways: (Version=.)\n");
  return text;
}

// The dictionary of a source text, its rules and patterns compiled.
inline std::shared_ptr<HSTUFF> testDictionary(const char* source) {
  auto dictionary = HSTUFF::load(testImage(source));
  if (dictionary) dictionary->precompile();
  return dictionary;
}
