/*
 * Builds small ZIP archives in memory, changes or cuts their bytes, and compares what ZipArchive
 * makes of them. contents turns an archive into one line of text, the listing's result first and
 * then each entry with its data or its own result, so a case needs just one expected string. The
 * numbers in these strings are values of ZipResult, such as 4 for damaged and 6 for unsupported.
 * The tests of recover and find use ZipArchive directly, because recover adds entries to a listing
 * that the constructor has already made.
 */
#include "toolkit/zip.h"

#include <gtest/gtest.h>

#include "core/purse.h"
#include "toolkit/testzip.h"

using namespace std::string_literals;

namespace {

// "result: name=data ...", or "name!result" for an entry that isn't extracted.
std::string contents(const std::string& bytes) {
  const ZipArchive zip(bytes);
  std::string out = std::to_string(static_cast<int>(zip.result())) + ":";
  for (const ZipEntry& entry : zip.entries()) {
    std::string data;
    auto result = static_cast<int>(ZipResult::tooLarge);
    // Each entry gets a budget of its own. The result starts as tooLarge, so an extraction that
    // the purse breaks off shows as "name!5", and what it had written is dropped.
    if (!Purse(1 << 22).spendOn([&] { result = static_cast<int>(zip.extract(entry, data)); })) data.clear();
    out += " " + entry.name + (result ? "!" + std::to_string(result) : "=" + data);
  }
  return out;
}

// The names are out of alphabetical order, so a listing that sorted them would fail. The 0 makes
// "a" a stored entry, whose text stands in the archive as it is.
const std::vector<ZipMember> three = {{"c", "third"}, {"a", "first", 0}, {"b", "second"}};
const std::string all = "0: c=third a=first b=second";

TEST(ZipTest, ListsAndExtractsDamagedArchivesAsFarAsTheyGo) {
  const TestZip made = testZip(three);
  const size_t end = made.end;
  // The walk through the directory stops at the end record, not at a count: with both counts set
  // to 1 all three entries still come out, while 1 against 3 gives result 4 but keeps the list.
  // With "junk" in front, the directory stands 4 bytes behind its stated offset, and this shift is
  // added to the entries' offsets. Where less is declared, inflating still runs to the end of the
  // stream and gives "first", but stored data are cut to "sec", a part whose checksum isn't
  // compared.
  const struct {
    const char* what;
    std::string archive;
    std::string contents;
  } cases[] = {
      {"directory in an order of its own", made.bytes, all},
      {"plain text", "no archive", "4:"},
      {"nothing", "", "4:"},
      {"no end record", made.cut(end), "4:"},
      {"second header damaged", made.with(made.headers[1], "x"), "3: c=third"},
      {"first header damaged", made.with(made.headers[0], "x"), "4:"},
      {"counts too few", made.with(end + 8, le(0x10001, 4)), all},
      {"counts differ", made.with(end + 8, le(1, 2)), "4:" + all.substr(2)},
      {"local method differs", made.with(8, le(0, 2)), all},
      {"sums behind the data", testZip({{"a", "first", 8, 8}, {"b", "second", 0, 8}}).bytes,
       "0: a=first b=second"},
      {"directory behind the end", made.with(end + 12, std::string(8, '\x7F')), "4:"},
      {"junk before", "junk" + made.bytes, all},
      {"empty", testZip({}).bytes, "0:"},
      {"four bytes behind", made.bytes + "PK\5\6", all},
      {"bytes behind", made.bytes + "PK\5\6" + std::string(40, 'x'), all},
      {"comment", made.with(end + 20, le(30, 2)) + "PK\5\6" + std::string(26, 'x'), all},
      {"second disk", made.with(end + 4, le(0x10001, 4)), all},
      {"two of one name", testZip({{"a", "one"}, {"a", "two"}}).bytes, "0: a=one a=two"},
      {"second name empty", testZip({{"a", "one"}, {"", "two"}}).bytes, "4: a=one"},
      {"declares more", testZip({{"a", "one", 8, 0, 5}, {"b", "two", 0, 0, 4}}).bytes,
       "0: a=one" + std::string(2, '\0') + " b=two" + std::string(1, '\0')},
      {"declares less", testZip({{"a", "first", 8, 0, 2}, {"b", "second", 0, 0, 3}}).bytes,
       "0: a=first b=sec"},
      {"declares much and has nothing", testZip({{"a", "", 8, 0, 9}, {"b", "", 0, 0, 9}}).bytes,
       "0: a!4 b!4"},
      {"wrong checksum", testZip({{"a", "one", 8, 0, -1, 1}, {"b", "two", 0, 0, -1, 1}}).bytes, "0: a!4 b!4"},
      {"not for us", testZip({{"a", "one", 8, 1, -1, 1}, {"b", "two", 98}, {"c", ""}}).bytes,
       "0: a!6 b!6 c!2"},
      {"encrypted only by its flag", testZip({{"a", "one", 8, 1}}).bytes, "0: a=one"},
      {"directory's method differs", made.with(made.headers[1] + 10, le(0, 2)), all},
      {"directory's packed size differs", made.with(made.headers[0] + 20, le(1, 4)), all},
  };
  for (const auto& c : cases) EXPECT_EQ(contents(c.archive), c.contents) << c.what;
}

// Those that other programs unpack.
TEST(ZipTest, RarerMethods) {
  const struct {
    uint16_t method;
    std::string packed;
  } cases[] = {
      {12,
       "\x42\x5A\x68\x31\x31\x41\x59\x26\x53\x59\xCD\xDC\x8D\x9A\x00\x00\x00\x81\x80\x00\x00\x84\x80\x20\x00\x21\x98\x19\x84\x61\x77\x24\x53\x85\x09\x0C\xDD\xC8\xD9\xA0"s},
      {14, "\x09\x14\x05\x00\x5D\x00\x10\x00\x00\x00\x3A\x1D\xCA\x2C\x77\x63\xFF\xFF\xF7\x80\x00\x00"s},
  };
  const auto sum = [](const std::string& text) {
    return static_cast<uint32_t>(
        crc32(0, reinterpret_cast<const Bytef*>(text.data()), static_cast<uInt>(text.size())));
  };
  // The entry passes only if its header holds the checksum of "two". The XOR cancels the sum of
  // the packed bytes and leaves that one.
  for (const auto& c : cases)
    EXPECT_EQ(contents(testZip({{"a", c.packed, c.method, 0, 3, sum(c.packed) ^ sum("two")}}).bytes),
              "0: a=two");
}

TEST(ZipTest, EndRecordMayBreakOffAnywhere) {
  const TestZip made = testZip(three);
  // From the bare signature up to one byte less than a whole record of 22. The lost bytes count as
  // zeros, so the directory must be found by its headers, which end right where the record begins.
  for (size_t size = 4; size < 22; ++size) {
    EXPECT_EQ(contents(made.cut(made.end + size)), all) << size;
  }
  // An archive within the archive comes to light when the outer one has lost its end.
  const TestZip outer = testZip({{"inner.zip", made.bytes, 0}});
  // Only the inner end record is left. Its offset counts from the start of the inner archive, but
  // its size, taken back from its own place, still leads to the directory.
  EXPECT_EQ(contents(outer.cut(outer.end)), all);
  // Twelve bytes hold both counts but neither size nor offset. The outer header ends right before
  // them, so this record wins over the whole one inside.
  EXPECT_EQ(contents(outer.cut(outer.end + 12)), "0: inner.zip=" + made.bytes);
}

// Sizes and places that need 64 bits are kept in extra fields and in a record of their own.
TEST(ZipTest, ReadsLargeArchivesForm) {
  const TestZip plain = testZip({{"a", "first", 0}});
  // Fixed header, name, a field of 4 + 1 bytes that must be skipped, and the 64-bit field of 4 +
  // 24.
  const size_t size = 46 + 1 + 5 + 28;  // of the directory
  // `count` is the second number of entries, which must equal the 1 before it; `wrong` moves the
  // place that the locator gives for the 64-bit record.
  const auto with = [&](uint64_t count, int64_t wrong = 0, const std::string& front = "") {
    std::string header = plain.bytes.substr(plain.headers[0], 46);
    // Only a value of all ones is replaced from the extra field, in the order size, packed size,
    // offset.
    header.replace(20, 8, 8, '\xFF');
    header.replace(30, 2, le(5 + 28, 2));
    header.replace(42, 4, 4, '\xFF');
    header +=
        "a" + le(7, 2) + le(1, 2) + "x" + le(1, 2) + le(24, 2) + le(5, 8) + le(5, 8) + le(front.size(), 8);
    const size_t start = front.size() + plain.headers[0];
    return front + plain.cut(plain.headers[0]) + header + "PK\6\6" + le(44, 8) + le(0, 12) + le(1, 8) +
           le(count, 8) + le(size, 8) + le(start, 8) + "PK\6\7" + le(0, 4) +
           le(start + size + static_cast<uint64_t>(wrong), 8) + le(1, 4) + "PK\5\6" + le(0, 4) +
           std::string(12, '\xFF') + le(0, 2);
  };
  EXPECT_EQ(contents(with(1)), "0: a=first");
  EXPECT_EQ(contents(with(2)), "4: a=first");
  EXPECT_EQ(contents(with(1, 1)), "4:");
  // The place is now far beyond the data, so it must be compared with their size before anything
  // is read there.
  EXPECT_EQ(contents(with(1, INT64_MIN)), "4:");
  // Another archive in front isn't meant.
  EXPECT_EQ(contents(with(1, 0, testZip({{"b", "second"}}).bytes) + "\n"), "0: a=first");
}

TEST(ZipTest, RecoversWhatADamagedDirectoryLacks) {
  const TestZip made = testZip(three);
  const std::string broken = made.with(made.headers[1], "x"), cut = made.cut(made.headers[0]);
  // The third archive starts with a false local header. Its method reads as "xx", 0x7878 and thus
  // above 99, so no entry is added, and the search resumes right behind the signature, where it
  // still meets the real header.
  for (const std::string& bytes : {broken, cut, "PK\3\4" + copies("x", 12) + cut}) {
    ZipArchive zip(bytes);
    const ZipResult result = zip.result();
    zip.recover();
    EXPECT_EQ(zip.result(), result);
    ASSERT_EQ(zip.entries().size(), 3u);
    std::string data;
    EXPECT_EQ(zip.extract(*zip.find("a"), data, 3), ZipResult::ok);
    EXPECT_EQ(data, "fir");
  }
}

// Programs that go from front to back find it all the same.
TEST(ZipTest, RecoversWhatStandsInsideAnother) {
  const TestZip hidden = testZip({{"b.exe", "MZ", 0}});
  const std::string inner = hidden.cut(hidden.headers[0]);
  const auto names = [](const std::string& archive) {
    ZipArchive zip(archive);
    zip.recover();
    std::string all;
    for (const ZipEntry& entry : zip.entries()) all += entry.name + ' ';
    return all;
  };
  const TestZip outer = testZip({{"a.zip", inner, 0}}), described = testZip({{"a.zip", inner, 0, 8}});
  constexpr size_t kPackedSize = 18;  // in the header before the data; only the directory tells it then
  EXPECT_EQ(names(outer.bytes), "a.zip ");
  EXPECT_EQ(names(described.bytes), "a.zip ");
  // The header's size now contradicts the directory's, so recover doesn't jump over the data and
  // finds the inner header.
  EXPECT_EQ(names(outer.with(kPackedSize, le(0, 4))), "a.zip b.exe ");
  EXPECT_EQ(names(outer.with(kPackedSize, le(1, 4))), "a.zip b.exe ");
}

TEST(ZipTest, FindsTheFirstOfAName) {
  const TestZip made = testZip({{"a", "one"}, {"b", "two"}, {"b", "three"}});
  const ZipArchive zip(made.bytes);
  EXPECT_EQ(zip.find("b"), &zip.entries()[1]);
  EXPECT_EQ(zip.find("B"), nullptr);
}

// No value of any byte, and no end, leads outside the data.
TEST(ZipTest, SurvivesAnyByte) {
  const TestZip made = testZip(three);
  for (size_t i = 0; i < made.bytes.size(); ++i) {
    for (const char byte : {'\0', '\1', '\x7F', '\xFF'}) {
      // Coming back at all is the main point; the bound also catches a damaged size that would
      // blow up the output.
      EXPECT_LE(contents(made.with(i, std::string(1, byte))).size(), 4u << 20);
    }
    EXPECT_LE(contents(made.cut(i)).size(), 4u << 20);
  }
}

}  // namespace
