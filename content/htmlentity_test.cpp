#include "content/htmlentity.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(DecodeEntity, ReadsNamesAndNumbers) {
  const struct {
    const char* text;
    uint32_t codePoint;
    const char* rest;
  } cases[] = {
      {"&amp;x", '&', "x"},
      {"&Eacute;", 0xC9, ""},
      {"&eacute;", 0xE9, ""},
      {"&thetasym;", 0x3D1, ""},
      {"&quest;", '?', ""},
      {"&frac12;", 0xBD, ""},
      {"&#233;", 0xE9, ""},
      {"&#xE9;", 0xE9, ""},
      {"&#Xe9g", 0xE9, "g"},
      {"&#65x", 'A', "x"},
      {"&AMP;", '&', ""},
      {"&NegativeVeryThinSpace;", 0x200B, ""},
      {"&lt", '<', ""},
      {"&eacute ", 0xE9, " "},
      // None of these is a reference.
      {"&Amp;", '&', "Amp;"},
      {"&zwnj", '&', "zwnj"},
      {"&copy=1", '&', "copy=1"},
      {"&copying", '&', "copying"},
      {"&thetasyms;", '&', "thetasyms;"},
      {"&#0;", '&', "#0;"},
      {"&#;x", '&', "#;x"},
      {"&#4294967295;", '&', "#4294967295;"},
      {"& lt;", '&', " lt;"},
      {"&", '&', ""},
      {"", 0, ""},
  };
  for (const auto& c : cases) {
    TBLOCK cursor = toBlock(c.text);
    EXPECT_EQ(DecodeEntity(cursor), c.codePoint) << c.text;
    EXPECT_EQ(cursor.view(), c.rest) << c.text;
  }
  // In text no letter behind them hides those that need no ";".
  for (const auto& [text, codePoint, rest] :
       {std::tuple("&shyagra", 0xADu, "agra"), {"&notit;", 0xAC, "it;"}}) {
    TBLOCK cursor = toBlock(text);
    EXPECT_EQ(DecodeEntity(cursor, false), codePoint) << text;
    EXPECT_EQ(cursor.view(), rest);
  }
}

}  // namespace
