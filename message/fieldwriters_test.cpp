/*
 * Checks the three writers against one small dictionary section: inline text, lines in a fixed
 * buffer, and records through KVData. The fixture supplies the values its rules match, and the
 * tests swap the emails to try empty values, separators and line breaks inside a value, and
 * buffers that are too small.
 */
#include "message/fieldwriters.h"

#include <gtest/gtest.h>

#include "message/testmessage.h"

namespace {

struct FieldWriters : testing::Test, TestMessage {
  // The first rule also matches an empty email, the second fails without a subject, and the third
  // has no name, so its entry starts with "=".
  FieldWriters() : TestMessage("[^Out]\nKey: (Emails=.|^$)\nNone: (Subject=x)\n(Version=.)\n") {
    dicoVersion = "v";
    for (const char* text : {"a", "", "b"}) mailboxes.emails.append(toBlock(text));
  }
  // What fits in a buffer of this size behind "x".
  std::string buffer(uint32_t size) {
    char text[64];
    std::fill_n(text, sizeof text, '#');
    text[0] = 'x';
    WBLOCK out{1, reinterpret_cast<uint8_t*>(text)};
    writeRegexFields(*this, "Out", out, size);
    // With size 1 the "x" already fills the buffer, so not even the NUL is written.
    EXPECT_EQ(text[out.len], size > 1 ? '\0' : '#');
    EXPECT_EQ(text[size], '#');
    return std::string(out.view());
  }
};

TEST_F(FieldWriters, WriteInline) {
  for (int i = 0; i < 2; ++i) {  // rules are asked again each time
    STR text = "cause";
    writeRegexFieldsInline(*this, "Out", text);
    EXPECT_EQ(text, "cause; Key=a,b; =v");
  }
  mailboxes.emails.empty();
  mailboxes.emails.append(toBlock(""));
  // A first value that is empty still gives "Key=", while later empty ones are skipped. "Other" is
  // no section of this dictionary and adds nothing.
  STR text;
  writeRegexFieldsInline(*this, "Out", text);
  writeRegexFieldsInline(*this, "Other", text);
  EXPECT_EQ(text, "; Key=; =v");
}

TEST_F(FieldWriters, KeepAValueInItsEntry) {
  mailboxes.emails.empty();
  mailboxes.emails.append(toBlock("5\" x; Param=a,b"));
  STR text;
  writeRegexFieldsInline(*this, "Out", text);
  EXPECT_EQ(text, "; Key=5  x  Param=a b; =v");
}

TEST_F(FieldWriters, WriteWholeRecordsOnly) {
  EXPECT_EQ(buffer(60), "xKey=a\r\nKey=b\r\n=v\r\n");
  // "x" and two records of 7 bytes make 15, and the NUL is the 16th. With 15 bytes the second
  // record would leave no room for the NUL, so it is dropped whole.
  EXPECT_EQ(buffer(16), "xKey=a\r\nKey=b\r\n");
  EXPECT_EQ(buffer(15), "xKey=a\r\n");
  EXPECT_EQ(buffer(2), "x");
  EXPECT_EQ(buffer(1), "x");

  BLOCK block(15);
  KVData writer(block);
  writeRegexFields(*this, "Out", writer);
  writer.finish();
  EXPECT_EQ(block.block().view(), "Key=a\r\nKey=b\r\n");
}

TEST_F(FieldWriters, KeepAValueOnItsLine) {
  mailboxes.emails.empty();
  mailboxes.emails.append(toBlock("a\r\nKey=b"));
  EXPECT_EQ(buffer(60), "xKey=a  Key=b\r\n=v\r\n");
  BLOCK block(60);
  KVData writer(block);
  writeRegexFields(*this, "Out", writer);
  writer.finish();
  EXPECT_EQ(block.block().view(), "Key=a  Key=b\r\n=v\r\n");
}

}  // namespace
