#include "core/direction.h"

#include <gtest/gtest.h>

#include <string>

#include "core/charset.h"
#include "core/testing.h"

namespace {

std::string converted(std::string text, DirectionMarks marks, const char* name = "utf-8") {
  TCharset charset;
  charset.setName(toBlock(name));
  charset.directionMarks = marks;
  WBLOCK out;
  charset.decode(writable(text), out);
  return std::string(out.view());
}

TEST(Direction, TurnsTextRound) {
  const struct {
    const char *text, *shown;
  } cases[] = {
      {"a \u202Ecb\u202C d", "a bc d"},
      {"\u202Eba\nba\r\n", "ab\nba\r\n"},
      {"\u202Dab\u202C\u202C", "ab"},
      {"\u202Eed\u202Dbc\u202Ca", "abcde"},
      {"\u202Ee\u202Db\u202Edc\u202C\u202Ca", "abcde"},
      {"\u202Eed\u202Abc\u202Ca", "abcde"},
      {"\u2068\u202Eba\u2069 \u2067\u202Edc\u2069 e", "ab cd e"},
      {"\u202Eba\u2067\u202C\u2069\u202C cd\u2069", "ab cd"},
      {"\x1E"
       "ab\u202E\x1E"
       "dc",
       "abcd"},  // control bytes are no marks
  };
  for (const auto& c : cases) {
    EXPECT_EQ(converted(c.text, dmObeyed), c.shown) << c.text;
  }
  EXPECT_EQ(converted("\x1E"
                      "a\u202Eb\u202C",
                      dmKept),
            "a\x1E"
            "b\x1C");
  EXPECT_EQ(converted("a\u202Eb\u202C", dmDropped), "ab");
  // Bytes of other characters are no marks, either.
  const std::string wide("\x2E\x20\x1C\x20\x61\0\x1D\x20\x1E\0", 10);
  EXPECT_EQ(converted(wide, dmKept, "utf-16le"), converted("\u202E\u201Ca\u201D", dmKept));
  EXPECT_EQ(converted(repeated("\u202Ea\u202D", 700'000), dmObeyed).size(), 100'000u);  // in no time
}

}  // namespace
