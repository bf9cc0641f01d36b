/*
 * Checks that the marks never deny a name that a line has, and seldom admit one that none has.
 */
#include "mime/fieldlines.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(FieldLines, KnowMostNamesThatTheyLack) {
  FieldLines lines;
  for (const char* line : {"Subject: a", "A : b", "X-Long-Name:", "no colon", "a:b: c", ": d"})
    lines.append(toBlock(line));
  for (const char* name : {"subject", "SUBJECT", "A", "A ", "x-long-name", "No Colon", "a:b", ""})
    EXPECT_TRUE(lines.mayHave(toBlock(name))) << name;

  // Six lines set at most six of 256 marks.
  int mistaken = 0;
  for (int i = 0; i < 1000; ++i) mistaken += lines.mayHave(toBlock("X-Name-" + std::to_string(i)));
  EXPECT_LT(mistaken, 100);
  lines.clear();
  EXPECT_FALSE(lines.mayHave(toBlock("Subject")));
}

}  // namespace
