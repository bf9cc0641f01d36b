/*
 * Builds property set streams byte by byte, wraps each in a compound file and checks what the
 * parser makes of it. propertyStream() lays out the values that a test lists; parseWith() stores
 * the result under a stream name and hands back the analysed document. The tests compare
 * properties and flags, for sound streams, for single wrong values, for streams with a damaged
 * frame and for a text repeated very often. Some overwrite fixed offsets, so they depend on the
 * layout that propertyStream() writes.
 */
#include "office/propertysets.h"

#include <gtest/gtest.h>

#include "office/testcompound.h"

namespace {

struct Value {
  uint32_t id;
  uint16_t type;
  std::string bytes;  // behind the type and its padding
};

// The low `size` bytes of the value, at most 8, little-endian: number(1252, 2) gives E4 04.
std::string number(uint64_t value, size_t size) {
  std::string bytes(8, '\0');
  put(bytes, 0, value);
  return bytes.substr(0, size);
}
// The count is separate because UTF-16 texts count characters, not bytes, and because some tests
// need a count that doesn't fit.
std::string text(std::string_view bytes, uint32_t count) {
  return number(count, 4) + std::string(bytes);
}
std::string text(std::string_view bytes) {
  return text(bytes, static_cast<uint32_t>(bytes.size()));
}

// The length is given because the bytes contain zeros; without it the view would end at the first
// one.
constexpr std::string_view kSummary{"\xE0\x85\x9F\xF2\xF9\x4F\x68\x10\xAB\x91\x08\x00\x2B\x27\xB3\xD9", 16};
constexpr std::string_view kDocumentSummary{
    "\x02\xD5\xCD\xD5\x9C\x2E\x1B\x10\x93\x97\x08\x00\x2B\x2C\xF9\xAE", 16};

// A stream of property sets that all have these values.
std::string propertyStream(std::string_view format, const std::vector<Value>& values, uint32_t sets = 1) {
  // With one set, the number of sets is at 24, the set's format at 28, its offset at 44 and the
  // set itself at 48.
  std::string stream = number(0xFFFE, 4) + std::string(20, '\0') + number(sets, 4);
  const auto start = static_cast<uint32_t>(28 + 20 * sets);
  for (uint32_t i = 0; i < sets; ++i) stream += std::string(format) + number(start, 4);
  std::string pairs, bytes;
  for (const Value& value : values) {
    // Offsets count from the set's start, past its size, its count and 8 bytes for each pair. With
    // nine values the first stands at 80; if it takes 6 bytes, the second stands at 86, as nothing
    // is aligned.
    pairs += number(value.id, 4) + number(8 + 8 * values.size() + bytes.size(), 4);
    bytes += number(value.type, 4) + value.bytes;
  }
  // The set's size is left 0. Its count follows, at 52 when there is one set.
  return stream + number(0, 4) + number(values.size(), 4) + pairs + bytes;
}

std::unique_ptr<compound_document_s> parseWith(std::u16string_view name, const std::string& stream) {
  auto parsed = parseCompound(withStream(name, stream));
  EXPECT_EQ(parsed.result, kOfficeAnalysed);
  // A member isn't moved by itself on return, and a unique_ptr can't be copied.
  return std::move(parsed.document);
}

TEST(PropertySets, SummaryInformation) {
  // Of the two titles the later one must win. The author has 3 characters in 6 bytes. Values 17
  // and 99 have nothing behind their type, and must not raise a flag.
  const auto document = parseWith(u"\5SummaryInformation",
                                  propertyStream(kSummary, {
                                                               {1, 0x02, number(1252, 2)},
                                                               {2, 0x1E, text("first")},
                                                               {2, 0x1E, text("second")},
                                                               {4, 0x1F, text({"a\0b\0c\0", 6}, 3)},
                                                               {12, 0x40, number(0x0123456789ABCDEF, 8)},
                                                               {16, 0x03, number(77, 4)},
                                                               {17, 0x47, ""},
                                                               {18, 0x1E, text("app")},
                                                               {99, 0x1E, ""},
                                                           }));
  EXPECT_TRUE(document->flags.empty());
  const auto& summary = document->summary.value();
  EXPECT_EQ(summary.codePage, 1252);
  EXPECT_EQ(summary.title, "second");
  EXPECT_EQ(summary.flags, PropertyFlag::duplicatedProperty);
  EXPECT_EQ(summary.author, std::string("a\0b\0c\0", 6));
  EXPECT_EQ(summary.createTime, 0x0123456789ABCDEF);
  EXPECT_EQ(summary.charCount, 77);
  EXPECT_EQ(summary.applicationName, "app");
  EXPECT_EQ(summary.pageCount, -1);
  EXPECT_EQ(summary.lastSaveTime, 0);
}

TEST(PropertySets, DocumentSummaryInformation) {
  const std::vector<Value> values = {
      {15, 0x1E, text("company")},
      {11, 0x0B, number(1, 2)},
      {16, 0x0B, number(0xFFFF, 2)},
      {7, 0x03, number(12, 4)},
  };
  for (uint32_t sets : {1, 2}) {
    const auto document =
        parseWith(u"\5DocumentSummaryInformation", propertyStream(kDocumentSummary, values, sets));
    // The file holds no other stream, so the missing first summary is the one flag expected.
    EXPECT_EQ(document->flags, CompoundFlag::missingStreamSummaryInformation);
    const auto& summary = document->documentSummary.value();
    EXPECT_EQ(summary.codePage, summary_information_s::kNoCodePage);
    EXPECT_EQ(summary.company, "company");
    // A stored 1 must not read as true, but 0xFFFF must.
    EXPECT_FALSE(summary.scaleCrop);
    EXPECT_TRUE(summary.linksUpToDate);
    EXPECT_EQ(summary.slideCount, 12);
  }
}

TEST(PropertySets, KeepsWhatIsSound) {
  const std::string sound = propertyStream(kSummary, {{14, 0x03, number(5, 4)}});
  // The last count is in UTF-16 units: 2 * 0x80000001 is 0x100000002, which 32 bits would cut to
  // 2, just the bytes there are.
  const Value wrong[] = {
      {15, 0x02, number(5, 4)},   // of another type
      {2, 0x1E, text("")},        // empty
      {2, 0x1E, text("cut", 4)},  // behind the end
      {2, 0x1F, text("ab", 0x80000001)},
  };
  for (const Value& value : wrong) {
    const auto document =
        parseWith(u"\5SummaryInformation", propertyStream(kSummary, {{14, 0x03, number(5, 4)}, value}));
    EXPECT_EQ(document->flags, CompoundFlag::invalidSummaryInformation);
    EXPECT_EQ(document->summary.value().pageCount, 5);
    EXPECT_EQ(document->summary->wordCount, -1);
    EXPECT_EQ(document->summary->title, "");
  }

  std::string manyValues = sound, farSet = sound, byteOrder = sound;
  // At 8 bytes each, so many pairs take 0x100000008 bytes; 32 bits would cut that to 8, the size
  // of the one pair there is.
  put(manyValues, 52, 0x20000001u);
  // This is the set's offset. Adding 8 to it in 32 bits would wrap round to 4.
  put(farSet, 44, 0xFFFFFFFCu);
  put(byteOrder, 0, 0xFEFFu);
  const std::string unreadable[] = {propertyStream(kSummary, {}, 2),
                                    propertyStream(kDocumentSummary, {}),
                                    sound.substr(0, 47),
                                    manyValues,
                                    farSet,
                                    byteOrder};
  for (const std::string& stream : unreadable) {
    const auto document = parseWith(u"\5SummaryInformation", stream);
    EXPECT_EQ(document->flags, CompoundFlag::invalidSummaryInformation);
    EXPECT_FALSE(document->summary);
  }
}

// 250,000 titles, all at the same place: as many copies would take 500 GB.
TEST(PropertySets, CopiesRepeatedTextsOnce) {
  constexpr uint32_t count = 250'000, size = 1'900'000;
  std::string stream = propertyStream(kSummary, {});
  // A set without values ends right behind its count, at 56, so the pairs can be appended. All
  // point 2,000,008 bytes behind the set's start, where the one text follows them.
  put(stream, 52, count);
  for (uint32_t i = 0; i < count; ++i) stream += number(2, 4) + number(8 + 8 * count, 4);
  stream += number(0x1E, 4) + text(std::string(size, 'x'));
  EXPECT_EQ(parseWith(u"\5SummaryInformation", stream)->summary.value().title.size(), size);
}

}  // namespace
