#include "toolkit/zip.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>

namespace {

struct Member {
  std::string name;
  std::string data;
  uint16_t method = 8;
  uint16_t flags = 0;
  int64_t declared = -1;  // size in the directory, where it isn't the real one
  uint32_t checksumError = 0;
};

std::string le(uint64_t value, size_t bytes) {
  std::string out;
  for (; bytes; --bytes, value >>= 8) out += static_cast<char>(value);
  return out;
}

std::string deflated(const std::string& data) {
  std::string out(data.size() + 100, '\0');
  z_stream zlib{};
  deflateInit2(&zlib, 9, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  zlib.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
  zlib.avail_in = static_cast<uInt>(data.size());
  zlib.next_out = reinterpret_cast<Bytef*>(out.data());
  zlib.avail_out = static_cast<uInt>(out.size());
  deflate(&zlib, Z_FINISH);
  out.resize(zlib.total_out);
  deflateEnd(&zlib);
  return out;
}

// An archive of which tests damage single fields.
struct Made {
  std::string bytes;
  std::vector<size_t> headers;  // in the directory
  size_t end = 0;               // of the directory

  std::string with(size_t at, const std::string& patch) const {
    return std::string(bytes).replace(at, patch.size(), patch);
  }
  std::string cut(size_t size) const { return bytes.substr(0, size); }
};

// The files stand in the opposite order of the directory.
Made archive(const std::vector<Member>& members) {
  Made made;
  std::string directory;
  std::vector<std::string> headers;
  for (auto m = members.rbegin(); m != members.rend(); ++m) {
    const std::string packed = m->method == 8 ? deflated(m->data) : m->data;
    const auto checksum = static_cast<uint32_t>(
        crc32(0, reinterpret_cast<const Bytef*>(m->data.data()), static_cast<uInt>(m->data.size())));
    const std::string about = le(20, 2) + le(m->flags, 2) + le(m->method, 2) + le(0, 4);
    const std::string sums = le(checksum ^ m->checksumError, 4) + le(packed.size(), 4) +
                             le(m->declared < 0 ? m->data.size() : static_cast<uint64_t>(m->declared), 4);
    headers.insert(headers.begin(), "PK\1\2" + le(20, 2) + about + sums + le(m->name.size(), 2) + le(0, 12) +
                                        le(made.bytes.size(), 4) + m->name);
    const bool described = m->flags & 8;  // the sums follow the data
    made.bytes += "PK\3\4" + about + (described ? le(0, 12) : sums) + le(m->name.size(), 2) + le(0, 2) +
                  m->name + packed + (described ? "PK\7\10" + sums : "");
  }
  const size_t start = made.bytes.size();
  for (const std::string& header : headers) {
    made.headers.push_back(made.bytes.size());
    made.bytes += header;
  }
  made.end = made.bytes.size();
  made.bytes += "PK\5\6" + le(0, 4) + le(members.size(), 2) + le(members.size(), 2) +
                le(made.end - start, 4) + le(start, 4) + le(0, 2);
  return made;
}

// "result: name=data ...", or "name!result" for an entry that isn't extracted.
std::string contents(const std::string& bytes) {
  const ZipArchive zip(bytes);
  std::string out = std::to_string(static_cast<int>(zip.result())) + ":";
  for (const ZipEntry& entry : zip.entries()) {
    std::string data;
    Budget budget(1 << 20);
    const auto result = static_cast<int>(zip.extract(entry, budget, data));
    out += " " + entry.name + (result ? "!" + std::to_string(result) : "=" + data);
  }
  return out;
}

const std::vector<Member> three = {{"c", "third"}, {"a", "first", 0}, {"b", "second"}};
const std::string all = "0: c=third a=first b=second";

TEST(ZipTest, ListsAndExtractsDamagedArchivesAsFarAsTheyGo) {
  const Made made = archive(three);
  const size_t end = made.end;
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
      {"counts differ", made.with(end + 8, le(1, 2)), "4:"},
      {"local method differs", made.with(8, le(0, 2)), all},
      {"sums behind the data", archive({{"a", "first", 8, 8}, {"b", "second", 0, 8}}).bytes,
       "0: a=first b=second"},
      {"junk before", "junk" + made.bytes, all},
      {"empty", archive({}).bytes, "0:"},
      {"second disk", made.with(end + 4, le(0x10001, 4)), all},
      {"two of one name", archive({{"a", "one"}, {"a", "two"}}).bytes, "0: a=one a=two"},
      {"second name empty", archive({{"a", "one"}, {"", "two"}}).bytes, "4: a=one"},
      {"declares more", archive({{"a", "one", 8, 0, 5}, {"b", "two", 0, 0, 4}}).bytes,
       "0: a=one" + std::string(2, '\0') + " b=two" + std::string(1, '\0')},
      {"declares less", archive({{"a", "first", 8, 0, 2}, {"b", "second", 0, 0, 3}}).bytes, "0: a=fi b=sec"},
      {"declares much and has nothing", archive({{"a", "", 8, 0, 9}, {"b", "", 0, 0, 9}}).bytes,
       "0: a!4 b!4"},
      {"wrong checksum", archive({{"a", "one", 8, 0, -1, 1}, {"b", "two", 0, 0, -1, 1}}).bytes, "0: a!4 b!4"},
      {"not for us", archive({{"a", "one", 8, 1}, {"b", "two", 12}, {"c", ""}}).bytes, "0: a!6 b!6 c!2"},
      {"more than the budget",
       archive({{"a", "one", 8, 0, 1 << 20}, {"b", "two", 8, 0, (1 << 20) + 1}}).bytes,
       "0: a=one" + std::string((1 << 20) - 3, '\0') + " b!5"},
  };
  for (const auto& c : cases) EXPECT_EQ(contents(c.archive), c.contents) << c.what;
}

TEST(ZipTest, EndRecordMayBreakOffAnywhere) {
  const Made made = archive(three);
  for (size_t size = 4; size < 22; ++size) {
    EXPECT_EQ(contents(made.cut(made.end + size)), all) << size;
  }
  // An archive within the archive comes to light when the outer one has lost its end.
  const Made outer = archive({{"inner.zip", made.bytes, 0}});
  EXPECT_EQ(contents(outer.cut(outer.end)), all);
  EXPECT_EQ(contents(outer.cut(outer.end + 12)), "4:");
}

// Sizes and places that need 64 bits are kept in extra fields and in a record of their own.
TEST(ZipTest, ReadsLargeArchivesForm) {
  const Made plain = archive({{"a", "first", 0}});
  std::string header = plain.bytes.substr(plain.headers[0], 46);
  header.replace(20, 8, 8, '\xFF');
  header.replace(30, 2, le(5 + 28, 2));
  header.replace(42, 4, 4, '\xFF');
  header += "a" + le(7, 2) + le(1, 2) + "x" + le(1, 2) + le(24, 2) + le(5, 8) + le(5, 8) + le(0, 8);
  const size_t start = plain.headers[0], end = start + header.size();
  const auto with = [&](uint64_t count, uint64_t record) {
    return plain.bytes.substr(0, start) + header + "PK\6\6" + le(44, 8) + le(0, 12) + le(1, 8) +
           le(count, 8) + le(header.size(), 8) + le(start, 8) + "PK\6\7" + le(0, 4) + le(record, 8) +
           le(1, 4) + "PK\5\6" + le(0, 4) + std::string(12, '\xFF') + le(0, 2);
  };
  EXPECT_EQ(contents(with(1, end)), "0: a=first");
  EXPECT_EQ(contents(with(2, end)), "4:");
  EXPECT_EQ(contents(with(1, end + 1)), "4:");
  EXPECT_EQ(contents(with(1, ~uint64_t{0})), "4:");
}

TEST(ZipTest, FindsTheFirstOfAName) {
  const Made made = archive({{"a", "one"}, {"b", "two"}, {"b", "three"}});
  const ZipArchive zip(made.bytes);
  EXPECT_EQ(zip.find("b"), &zip.entries()[1]);
  EXPECT_EQ(zip.find("B"), nullptr);
}

// No value of any byte, and no end, leads outside the data.
TEST(ZipTest, SurvivesAnyByte) {
  const Made made = archive(three);
  for (size_t i = 0; i < made.bytes.size(); ++i) {
    for (const char byte : {'\0', '\1', '\x7F', '\xFF'}) {
      EXPECT_LE(contents(made.with(i, std::string(1, byte))).size(), 4u << 20);
    }
    EXPECT_LE(contents(made.cut(i)).size(), 4u << 20);
  }
}

}  // namespace
