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
      // None of these is a reference.
      {"&AMP;", '&', "AMP;"},
      {"&eacute ", '&', "eacute "},
      {"&thetasyms;", '&', "thetasyms;"},
      {"&#0;", '&', "#0;"},
      {"&#;x", '&', "#;x"},
      {"&#4294967295;", '&', "#4294967295;"},
      {"&lt", '&', "lt"},
      {"& lt;", '&', " lt;"},
      {"&", '&', ""},
      {"", 0, ""},
  };
  for (const auto& c : cases) {
    TBLOCK cursor = toBlock(c.text);
    EXPECT_EQ(DecodeEntity(cursor), c.codePoint) << c.text;
    EXPECT_EQ(cursor.view(), c.rest) << c.text;
  }
  TBLOCK cursor = toBlock(std::string_view("&lt\0;", 5));
  EXPECT_EQ(DecodeEntity(cursor), '&');
}

}  // namespace
