/*
 * Compares, character by character, what Dump, a pattern table and the log write to a stream with
 * the text expected of them. Each test hands `written` a function that prints to a file and checks
 * the whole output at once, so blanks, line ends and lines that must not appear count as well.
 */
#include "toolkit/dump.h"

#include <gtest/gtest.h>

#include "toolkit/log.h"
#include "toolkit/pattern.h"
#include "toolkit/testing.h"

namespace {

// The mask 6 has two bits, which tells the two rules for flags apart: Dump names it for 3, where
// one of them is set, but the log leaves it out for 11 (8 + 2 + 1), where 4 is missing.
constexpr FlagName names[] = {{1, "one"}, {6, "two"}, {8, "three"}};

TEST(DumpTest, IndentsLines) {
  EXPECT_EQ(written([](std::FILE* file) {
              Dump dump(file);
              dump.line(false, "%d lines", 2);
              EXPECT_EQ(dump.indent(2), 2);
              dump.flags("flags: ", 3, names);
              // Without flags not even the label appears.
              dump.flags("flags: ", 0, names);
              dump.text(true, "bytes: ");
              dump.bytes("a\n\xFF");
              // 2 - 5 would be below none, so the indent stops at 0.
              EXPECT_EQ(dump.indent(-5), 0);
              dump.printable("a b\x01\xFF");
            }),
            "2 lines\n  - flags: one, two\n  - bytes: a\\x0a\\xff\na b\n");
}

TEST(DumpTest, WrapsAndShortensData) {
  EXPECT_EQ(written([](std::FILE* file) {
              Dump dump(file);
              // These 18 bytes exceed the limit of 9; the first 9 and the last 9 just meet.
              dump.excerpt("abcd\n\nefghijklmnop", 6, 9);
              dump.excerpt("0123456", 40, 16);
            }),
            "-------- first 9 bytes --------\nabcd\n\\x0a\n\\x0aefg\n"
            "-------- last 9 bytes --------\nhijklmn\nop\n------------------------\n"
            "    -------- first 7 bytes --------\n0123456\n        ------------------------\n");
}

TEST(DumpTest, TellsHowPatternsWereUsed) {
  const PatternTable::Row rows[] = {{"one", "1(3)?"}, {"other", "2"}};
  const PatternTable table(rows);
  EXPECT_EQ(written([&](std::FILE* file) {
              Dump dump(file);
              // The group (3)? takes no part in this match, hence NULL for it.
              table[0].print(dump, "21", table[0].find("21"));
              table.print(dump);
            }),
            "input buffer: 21\nregexp: 1(3)?\nmatch 0: 1\nmatch 1: NULL\n"
            "regexp statistics\n  - regexp \"one\" used 1 times\nend of regexp statistics\n");
}

TEST(LogTest, WritesFromItsLevelOn) {
  EXPECT_EQ(written([](std::FILE* file) {
              startLog(file, LogLevel::error);
              logMessage({"scan", 7}, LogLevel::info, "unseen");
              logMessage({"scan", 7}, LogLevel::error, "seen");
              logMessage({"scan", 123}, LogLevel::fatal, "flags", 11, names);
              logMessage({"scan", 7}, LogLevel::fatal, "texts", std::vector<std::string>{"a", "b"});
              // From here on even a fatal message leaves no line.
              stopLog();
              logMessage({"scan", 7}, LogLevel::fatal, "unseen");
            }),
            "ERROR:           scan:7   : seen\n"
            "FATAL:           scan:123 : flags: one, three\n"
            "FATAL:           scan:7   : texts: a b \n");
}

}  // namespace
