/*
 * Builds compound files in memory with TestCompound, damages some of them with put() and hands
 * them to parseCompound. Sound files must come back as they were written, damaged ones must give
 * the expected result, flags and remaining bytes, and files that claim far more than they hold
 * must still be dealt with. Entries are addressed by index: the root is 0, the others follow in
 * the order in which they were added.
 */
#include <gmock/gmock.h>

#include <functional>

#include "office/testcompound.h"

namespace {

using testing::ElementsAre;

std::string pattern(size_t size) {
  std::string bytes(size, '\0');
  // Without the second term the bytes would repeat after 256, so all 512-byte sectors would be
  // alike and a mix-up would go unseen. With it byte 0 is 0, but byte 512 is 3584 + 2, which is 2
  // in the low eight bits.
  for (size_t i = 0; i < size; ++i) bytes[i] = static_cast<char>(i * 7 + i / 251);
  return bytes;
}

TEST(CompoundReader, ReadsStreamsOfAllSizes) {
  for (const uint16_t sectorShift : {9, 12}) {
    TestCompound file(sectorShift);
    const uint32_t macros = file.storage(u"Macros");
    const uint32_t vba = file.storage(u"VBA", macros);
    // The sizes lie around the 64-byte mini sector and the cutoff of 4096, below which a stream is
    // kept in mini sectors. 4,000,000 is the largest that is still read; one byte more gives
    // streamSizeTooBig in the next test.
    const size_t sizes[] = {1, 64, 65, 4095, 4096, 5000, 70'000, 4'000'000, 3'999'999};
    // The last digit of the size names the stream, so 65 and 4095 both give S5. That is why the
    // streams are compared by index below, from 3 on, behind the root and two storages.
    for (size_t size : sizes) file.stream(u"\x1S" + std::u16string(1, u'0' + size % 10), pattern(size), vba);
    const auto parsed = parseCompound(file.build());
    ASSERT_EQ(parsed.result, kOfficeAnalysed);
    const auto& document = *parsed.document;
    EXPECT_EQ(document.flags, CompoundFlag::missingStreamSummaryInformation);
    EXPECT_TRUE(document.header.flags.empty());
    EXPECT_TRUE(document.directory.flags.empty());
    EXPECT_EQ(document.directory.orphanEntries, document.directory.unknownEntries);
    for (size_t i = 0; i < std::size(sizes); ++i)
      EXPECT_TRUE(document.directory.entries[3 + i].stream == pattern(sizes[i])) << sizes[i];
    EXPECT_EQ(document.directory.entries[3].fullPath(), "Root Entry/Macros/VBA/S1");
  }
}

struct Defect {
  const char* what;
  std::function<void(std::string& file)> damage;
  OfficeResult result = kOfficeAnalysed;
  FlagSet<CompoundFlag> flags = {};
  FlagSet<HeaderFlag> header = {};
  FlagSet<DirectoryFlag> directory = {};
};

// The file damaged: a root, "A" of 5,000 bytes in sectors 1 to 10, "B" of 100 in mini sectors 0 and 1,
// storage "C".
TEST(CompoundReader, TellsDefects) {
  using C = CompoundFlag;
  using H = HeaderFlag;
  using D = DirectoryFlag;
  constexpr uint32_t kA = 1, kB = 2, kStorage = 3;
  // These helpers prepare a change that runs later, on the built file. The inner lambda captures
  // by copy because references to the parameters would dangle by then.
  const auto entry = [](uint32_t index, size_t offset, auto value) {
    return [=](std::string& file) { put(file, TestCompound::entryAt(index) + offset, value); };
  };
  const auto header = [](size_t offset, auto value) {
    return [=](std::string& file) { put(file, offset, value); };
  };
  const auto fat = [](uint32_t sector, uint32_t value) {
    return [=](std::string& file) { put(file, TestCompound::fatAt(file, sector), value); };
  };
  const auto named = [](uint32_t index, std::u16string_view name) {
    return [=](std::string& file) {
      for (size_t i = 0; i <= name.size(); ++i)
        put(file, TestCompound::entryAt(index) + 2 * i, i < name.size() ? uint16_t{name[i]} : uint16_t{0});
    };
  };
  // A FAT sector of 512 bytes has 128 links, so 128 is the first number out of the table, while
  // 100 is in the table but behind the end of the file. A 64-bit value at 116 sets the starting
  // sector and, in its upper half, the size at 120: 5000 times 2^32 plus 2 makes "B" a stream of
  // 5,000 bytes that starts within "A".
  const Defect defects[] = {
      {"nothing", [](std::string&) {}},
      {"signature", header(0, uint8_t{0}), kOfficeInvalid, {}, H::invalidMagic},
      {"header alone",
       [](std::string& file) {
         file.resize(512);
         // The header now lists no FAT sector, whereas the next case keeps the number and loses
         // the sector that it names.
         put(file, 76, kFreeSector);
       },
       kOfficeInvalid,
       {C::invalidDifat, C::invalidFat}},
      {
          "FAT behind the end",
          [](std::string& file) { file.resize(1024); },
          kOfficeInvalid,
          {C::invalidCopySector, C::invalidFat},
      },
      {"shorter than a header", [](std::string& file) { file.resize(511); }, kOfficeInvalid},
      {"version 4 with small sectors",
       header(26, uint16_t{4}),
       kOfficeAnalysed,
       {},
       H::invalidSectorShift,
       D::incorrectSectorChainLength},
      {"version 5", header(26, uint16_t{5}), kOfficeAnalysed, {}, H::invalidMajorVersion},
      {"sector shift", header(30, uint16_t{12}), kOfficeAnalysed, {}, H::invalidSectorShift},
      {"cutoff", header(56, 2048), kOfficeAnalysed, {}, H::invalidMiniStreamCutoff},
      {"FAT sector twice",
       [](std::string& file) { file.replace(80, 4, file, 76, 4); },
       kOfficeInvalid,
       {C::sectorExtractedMultipleTimes, C::invalidFat}},
      {"sector linked to itself",
       fat(4, 4),
       kOfficeAnalysed,
       {C::sectorExtractedMultipleTimes, C::errorOnStreamExtraction}},
      {"chain goes round",
       fat(4, 3),
       kOfficeAnalysed,
       {C::sectorExtractedMultipleTimes, C::errorOnStreamExtraction}},
      {"directory goes round",
       fat(0, 0),
       kOfficeInvalid,
       {C::infiniteLoopSectorId, C::sectorExtractedMultipleTimes, C::invalidDirectory}},
      {"link out of the table", fat(4, 128), kOfficeAnalysed, C::invalidSectorId},
      {"link out of the file", fat(4, 100), kOfficeAnalysed, C::invalidSectorOffset},
      {"short chain", fat(4, kEndOfChain)},
      {"two streams share",
       entry(kB, 116, 0x1'0000'0000 * 5000 + 2),
       kOfficeAnalysed,
       {C::sectorExtractedMultipleTimes, C::errorOnStreamExtraction}},
      {"stream too big", entry(kA, 120, 4'000'001), kOfficeAnalysed, C::streamSizeTooBig},
      {"no mini stream",
       entry(0, 116, uint64_t{kEndOfChain}),
       kOfficeAnalysed,
       {C::invalidMiniFat, C::sectorExtractedMultipleTimes, C::errorOnStreamExtraction}},
      {"empty mini stream with a sector",
       [&](std::string& file) {
         // The upper half of the value makes the size 0, so sector 2 isn't read for the mini
         // stream and doesn't count as used twice.
         entry(0, 116, uint64_t{2})(file);  // one of "A"
         entry(kB, 120, 0)(file);
       }},
      {"sibling again", entry(kStorage, 72, kA), kOfficeInvalid},
      {"sibling nowhere", entry(kStorage, 72, 77), kOfficeInvalid},
      {"no root",
       entry(0, 66, uint8_t{1}),
       kOfficeAnalysed,
       {},
       {},
       {D::rootIsNotTheFirstEntry, D::noRootEntry, D::invalidStartingSector, D::invalidStreamSize}},
      {"second root",
       entry(kStorage, 66, uint8_t{5}),
       kOfficeAnalysed,
       {},
       {},
       {D::multipleRootEntries, D::incorrectRootEntryName}},
      {"root in capitals", named(0, u"ROOT ENTRY")},
      {"short root name", named(0, u"Root"), kOfficeAnalysed, {}, {}, D::incorrectRootEntryName},
      {"object type", entry(kStorage, 66, uint8_t{9}), kOfficeAnalysed, {}, {}, D::invalidObjectType},
  };
  TestCompound whole;
  whole.stream(u"A", pattern(5000));
  whole.stream(u"B", pattern(100));
  whole.storage(u"C");
  for (const Defect& defect : defects) {
    SCOPED_TRACE(defect.what);
    std::string file = whole.build();
    defect.damage(file);
    const auto parsed = parseCompound(file);
    EXPECT_EQ(parsed.result, defect.result);
    auto found = parsed.document->flags;
    found.set(CompoundFlag::missingStreamSummaryInformation, false);
    EXPECT_EQ(found, defect.flags);
    EXPECT_EQ(parsed.document->header.flags, defect.header);
    EXPECT_EQ(parsed.document->directory.flags, defect.directory);
  }
}

TEST(CompoundReader, KeepsWhatAShortChainHas) {
  TestCompound compound;
  compound.stream(u"A", pattern(5000));
  std::string file = compound.build();
  // Ends the chain at the fourth of ten sectors, so 4 * 512 = 2,048 of the declared 5,000 bytes
  // can be reached and must be kept.
  put(file, TestCompound::fatAt(file, 4), kEndOfChain);
  const auto parsed = parseCompound(file);
  EXPECT_TRUE(parsed.document->directory.entries[1].stream == pattern(5000).substr(0, 4 * 512));
}

// Small files that claim much, or lead round. What counts is that each takes little time and memory.
TEST(CompoundReader, StandsHostileFiles) {
  const auto sized = [](size_t bytes) {
    TestCompound compound;
    compound.stream(u"A", pattern(bytes));
    return compound.build();
  };
  {
    std::string file = sized(750'000);  // every sector tells of 127 more sectors of the FAT
    for (size_t i = 0; i < 109; ++i) put(file, 76 + 4 * i, static_cast<uint32_t>(i));
    put(file, 68, 200);
    put(file, 72, 1000);
    // Sector n starts at (n + 1) * 512 because of the header, so sector 200 is filled with the
    // number 201. Its last number stands for the next sector of the list, so each of these sectors
    // leads to the one behind it, up to the end of the file.
    for (size_t at = 201 * 512; at + 512 <= file.size(); at += 512)
      for (size_t i = 0; i < 128; ++i) put(file, at + 4 * i, static_cast<uint32_t>(at / 512));
    EXPECT_EQ(parseCompound(file).result, kOfficeInvalid);
  }
  {
    TestCompound compound;  // storages inside each other
    uint32_t parent = 0;
    for (int i = 0; i < 80'000; ++i) parent = compound.storage(u"S", parent);
    const auto parsed = parseCompound(compound.build());
    EXPECT_EQ(parsed.result, kOfficeAnalysed);
    auto& directory = parsed.document->directory;
    EXPECT_EQ(directory.orphanEntries, directory.unknownEntries);
    // The path stops at 100 levels: 100 times "S" and 99 slashes make 199 characters.
    EXPECT_EQ(directory.entries[80'000].fullPath().size(), 2 * 100 - 1);  // not all levels
  }
  {
    TestCompound compound;  // 40,000 streams that begin in one long chain
    compound.stream(u"A", pattern(3'900'000));
    for (int i = 0; i < 40'000; ++i) compound.stream(u"B", {});
    const uint32_t sound = compound.stream(u"C", "c", compound.storage(u"VBA"));
    std::string file = compound.build();
    // Gives the entries the starting sector and size of "A". Read in full, 40,000 times 3.9 MB
    // would be 156 GB, out of a file of about 9 MB.
    for (uint32_t i = 1; i <= 40'000; ++i) {
      file.replace(TestCompound::entryAt(i) + 116, 4, file, TestCompound::entryAt(1) + 116, 4);
      put(file, TestCompound::entryAt(i) + 120, 3'900'000);
    }
    const auto parsed = parseCompound(file);
    EXPECT_TRUE(parsed.isCostly);
    // The one-byte stream in "VBA" has to be read despite the costly chains, although its entry
    // comes last.
    EXPECT_EQ(parsed.document->directory.entries[sound].stream, "c");
  }
}

}  // namespace
