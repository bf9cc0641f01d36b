/*
 * Checks how header fields are looked up by name and how their encoded values are decoded. The
 * tests append lines straight to the message's header lines, without parsing, and then read the
 * first, the last or all fields of a name.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/testing.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;

struct HeaderFields : testing::Test, TestMessage {
  std::string first(const char* name) {
    TBLOCK value;
    if (!readHeaderField(name, value)) return "(missing)";
    // Tells a field without a colon, whose value has no pointer, from one whose value is merely
    // empty.
    return value.ptr ? std::string(value.view()) : "(none)";
  }
};

TEST_F(HeaderFields, AreFoundByName) {
  for (const char* line :
       {"Date: one", "X-Date: no", "Empty:   ", "SPACED  : ' \"in side\" '", "Bare", "date:two"})
    msg.headerLines.append(toBlock(line));
  EXPECT_EQ(first("date"), "one");
  EXPECT_EQ(first("Empty"), "");
  EXPECT_EQ(first("spaced"), "in side");
  EXPECT_EQ(first("bare"), "(none)");
  EXPECT_EQ(first("dat"), "(missing)");

  TBLOCK value;
  EXPECT_TRUE(readLastHeaderField("Date", value));
  EXPECT_EQ(value.view(), "two");
  TBLOCKVECT all;
  EXPECT_TRUE(readAllHeaderField(toBlock("Date"), all));
  // False although the list still holds two values from the call before.
  EXPECT_FALSE(readAllHeaderField(toBlock("Other"), all));
  EXPECT_THAT(texts(all), ElementsAre("one", "two"));
}

TEST_F(HeaderFields, DecodedValuesStay) {
  for (const char* line : {"A: =?iso-8859-1?q?caf=E9?=", "A: plain", "A: =?utf-8?b?w6k=?="})
    msg.headerLines.append(toBlock(line));
  TBLOCKVECT values;
  STRVECT storage;
  readAllMimeFields("a", values, storage, header.fieldCharset);
  // The third value is UTF-8 but comes out as the single byte E9, like the first. The plain value
  // between them leaves the charset alone, and the last encoded one decides it.
  EXPECT_THAT(texts(values), ElementsAre("caf\xE9", "plain", "\xE9"));
  EXPECT_EQ(header.fieldCharset.name.view(), "utf-8");

  TBLOCK value;
  BLOCK buffer;
  readMimeField("a", value, buffer, header.fromCharset);
  EXPECT_EQ(value.view(), "caf\xE9");
  EXPECT_EQ(header.fromCharset.name.view(), "iso-8859-1");
}

}  // namespace
