/*
 * Checks that a header comes back from HEADER with uniform line ends, and that edits by name touch
 * the right lines. Both tests compare the text that written() gets out of copyTo.
 */
#include "mime/header.h"

#include <gtest/gtest.h>

#include <string>

namespace {

using namespace std::string_literals;

std::string written(const HEADER& header) {
  std::string out(header.length() + 1, 'x');
  // A buffer of exactly length() bytes has no place for the NUL, so it must be refused with its
  // first byte unchanged.
  EXPECT_FALSE(header.copyTo(out.data(), header.length()));
  EXPECT_EQ(out[0], 'x');
  EXPECT_TRUE(header.copyTo(out.data(), header.length() + 1));
  EXPECT_EQ(out.back(), '\0');
  out.pop_back();
  return out;
}

TEST(Header, IsWrittenAsRead) {
  EXPECT_EQ(written(HEADER(toBlock("A: 1\r\nB: \0\n c\n\rD\r: 3\r\n\r\nbody"s))),
            "A: 1\r\nB: \xA7\r\n c\r\nD\r: 3\r\n\r\n");
  // The second line has nothing but CRs and so ends the header, while the extra CR of the first
  // one stays.
  EXPECT_EQ(written(HEADER(toBlock("A: 1\r\r\n\r\r\nbody"))), "A: 1\r\r\n\r\n");
  EXPECT_EQ(written(HEADER(TBLOCK{})), "\r\n");
}

TEST(Header, EntriesChange) {
  HEADER header(toBlock("Subject: a\r\n b\r\nX-Score: 1\r\n\tc\r\nx-score: 2\r\nX-Scores: 3\r\nsubject: d"));
  STR value("old");
  EXPECT_STREQ(header.getEntryValue("none", value), "");
  EXPECT_STREQ(header.getEntryValue("SUBJECT:", value), "a");

  // The continuation " b" isn't replaced and follows the new value.
  header.setEntryValue("subject", "[X] a");
  header.setEntryValue("None", "x");
  header.removeEntry("X-SCORE");
  header.prependEntry("First", "1");
  header.appendEntry("Last:", "");
  const std::string expected =
      "First: 1\r\nsubject: [X] a\r\n b\r\nX-Scores: 3\r\nsubject: d\r\nLast: \r\n\r\n";
  EXPECT_EQ(written(header), expected);

  for (const char* name : {"", static_cast<const char*>(nullptr)}) {
    header.removeEntry(name);
    header.setEntryValue(name, "x");
    header.prependEntry(name, "x");
    header.appendEntry(name, "x");
  }
  header.setEntryValue("Subject", nullptr);
  header.appendEntry("X", nullptr);
  EXPECT_EQ(written(header), expected);
}

}  // namespace
