/*
 * Builds compound documents in memory, parses them with parseCompound and compares the macro
 * projects that come out: the modules with their sources, and the flags. withProject lays out the
 * usual tree, with PROJECT beside the VBA storage and the module streams next to dir within it.
 * The tests vary the records of dir and the bytes of the streams; one writes odd numbers into a
 * finished file instead.
 */
#include "office/vba.h"

#include <gtest/gtest.h>

#include "office/testvba.h"
#include "toolkit/reader.h"

namespace {

struct Stream {
  std::u16string name;
  std::string data;
};

// A document with one project.
std::unique_ptr<compound_document_s> withProject(const std::string& project, const std::string& dir,
                                                 const std::vector<Stream>& streams) {
  TestCompound compound;
  // storage() returns the index that its children name as their parent. Entries count in the order
  // they are added, with the root as 0: Macros 1, PROJECT 2, VBA 3, dir 4, the first of the
  // streams 5.
  const uint32_t macros = compound.storage(u"Macros");
  compound.stream(u"PROJECT", project, macros);
  const uint32_t vba = compound.storage(u"VBA", macros);
  compound.stream(u"dir", dir, vba);
  for (const Stream& stream : streams) compound.stream(stream.name, stream.data, vba);
  return parseCompound(compound.build()).document;
}

TEST(Vba, ReadsTheModulesOfAProject) {
  // 9003 characters need three chunks, as one unpacks to 4096 bytes at most; the different ending
  // shows that the last is read.
  const std::string longSource = std::string(9000, 'x') + "end";
  // Keys count with their case, so "module=No" yields nothing, and neither does an empty name.
  // Names match in any case: Util finds the record UTIL, and C the stream c. The 3 makes reading
  // begin behind the three dots.
  const auto document = withProject(
      "ID=\"{0}\"\r\nDocument=ThisDocument/"
      "&H00000000\r\nModule=Util\r\nClass=C\nBaseClass=Form1\r\nmodule=No\r\n"
      "Module=\r\nPackage={1}\r\n",
      testVbaDir({{"ThisDocument", 3}, {"UTIL"}, {"Other"}, {"C"}, {"Form1"}}),
      {{u"ThisDocument", "..." + testVbaSource("Sub AutoOpen()")},
       {u"Util", testVbaSource(longSource)},
       {u"c", testVbaSource("class")},
       {u"Form1", testVbaSource("form")},
       {u"Other", testVbaSource("listed in dir alone")}});
  ASSERT_EQ(document->vbaProjects.size(), 1);
  EXPECT_TRUE(document->flags.has(CompoundFlag::vbaCodeFound));
  const vba_project_s& project = document->vbaProjects.front();
  EXPECT_EQ(project.fullPath, "Root Entry/Macros");
  EXPECT_TRUE(project.flags.empty());
  using Type = code_module_s::Type;
  // The order is that of PROJECT, whose spelling of a name wins; Other, which dir alone lists,
  // comes last as a plain module.
  const struct {
    Type type;
    std::string name, source;
  } expected[] = {{Type::document, "ThisDocument", "Sub AutoOpen()"},
                  {Type::module, "Util", longSource},
                  {Type::classModule, "C", "class"},
                  {Type::baseClass, "Form1", "form"},
                  {Type::module, "Other", "listed in dir alone"}};
  ASSERT_EQ(project.modules.size(), std::size(expected));
  for (size_t i = 0; i < std::size(expected); ++i) {
    EXPECT_EQ(project.modules[i].type, expected[i].type);
    EXPECT_EQ(project.modules[i].name, expected[i].name);
    EXPECT_EQ(project.modules[i].source, expected[i].source);
  }
  EXPECT_TRUE(document->directory.entries[5].flags.has(EntryFlag::vbaStream));
}

// Whatever is wrong with module "M", nothing else suffers.
TEST(Vba, TellsDefectsOfModules) {
  using Flag = VbaProjectFlag;
  // Packed, "source" takes 10 bytes: a signature, two bytes of chunk header, one of token flags
  // and six letters. So offset 10 is the end, and the first 8 bytes still give "sour". The length
  // of `copies` is given because it ends in a zero byte.
  const std::string source = testVbaSource("source"), copies = std::string("\1\x03\xB0\2a\7\0", 7);
  const struct {
    const char* what;
    TestModule record;
    Stream stream;
    std::string source;
    FlagSet<Flag> flags = {};
  } cases[] = {
      {"sound", {"M"}, {u"M", source}, "source"},
      {"only the wide name of its stream is right",
       {.name = "?", .streamName = "?", .wideStreamName = testWide("M")},
       {u"M", source},
       "source"},
      {"its stream has another name",
       {.name = "M", .streamName = "S"},
       {u"S", source},
       "source",
       Flag::missingDirEntry},
      {"a name that begins alike is no match", {"M"}, {u"Main", source}, "", Flag::missingDirEntry},
      {"no record", {"Other"}, {u"M", source}, "", Flag::invalidOffsetDefaultOffset},
      {"no stream", {"M"}, {u"M", ""}, "", Flag::missingStream},
      {"offset behind the end", {"M", 1000}, {u"M", source}, "", Flag::invalidOffsetStreamTooShort},
      {"offset at the end", {"M", 10}, {u"M", source}, "", Flag::failedToDecompress},
      {"signature", {"M", 1}, {u"M", source}, "", Flag::failedToDecompress},
      {"a copy of what it writes", {"M"}, {u"M", copies}, std::string(11, 'a')},
      {"cut",
       {"M"},
       {u"M", source.substr(0, 8)},
       "sour",
       {Flag::failedToDecompress, Flag::invalidHeaderSizeCompressedChunk}},
  };
  for (const auto& c : cases) {
    const auto document = withProject("Module=M\r\nModule=Sound\r\n", testVbaDir({c.record, {"Sound"}}),
                                      {c.stream, {u"Sound", source}});
    ASSERT_EQ(document->vbaProjects.size(), 1) << c.what;
    const vba_project_s& project = document->vbaProjects.front();
    EXPECT_EQ(project.modules[0].source, c.source) << c.what;
    EXPECT_EQ(project.modules[1].source, "source") << c.what;
    EXPECT_EQ(project.flags, c.flags) << c.what << ' ' << project.flags.bits();
  }
}

// Neither takes the other's place.
TEST(Vba, ReadsBothModulesOfOneName) {
  const std::string first = testVbaSource("first");
  const auto project = [&](const TestModule& second) {
    return withProject("Module=M", testVbaDir({{"M"}, second}),
                       {{u"M", first + testVbaSource("second")}, {u"S", testVbaSource("second")}});
  };
  // The second module lies either in the same stream, right behind the bytes of the first, or at
  // the start of a stream of its own.
  for (const TestModule& second :
       {TestModule{"M", static_cast<uint32_t>(first.size())}, TestModule{.name = "M", .streamName = "S"}}) {
    const auto document = project(second);
    const auto& modules = document->vbaProjects.at(0).modules;
    ASSERT_EQ(modules.size(), 2u);
    // Just the start is compared, since in stream M the second container follows the first without
    // a gap.
    EXPECT_TRUE(modules[0].source.starts_with("first"));
    EXPECT_EQ(modules[1].source, "second");
  }
}

// Offices read these files all the same.
TEST(Vba, IsFoundInOddFiles) {
  TestCompound compound;
  compound.stream(u"Decoy", std::string(100, 'x'));
  compound.storage(u"Other");
  // Here the VBA storage hangs from the root and there is no PROJECT, so the module is known from
  // dir alone.
  const uint32_t vba = compound.storage(u"VBA");
  const uint32_t dir = compound.stream(u"dir", testVbaDir({{"M", 4'100'000}}), vba);
  compound.stream(u"M", std::string(4'100'000, 'p') + testVbaSource("source"), vba);
  const std::string file = compound.build();
  const auto entry = [](uint32_t index, size_t offset) { return TestCompound::entryAt(index) + offset; };
  const struct {
    const char* what;
    size_t offset;
    uint32_t value;
  } cases[] = {
      {"sound", entry(1, 100), 0},
      {"a list of the FAT's sectors that goes on", 76 + 4 * numberAt<uint32_t>(file.data() + 44), 0},
      {"a stream that begins where the list of modules does", entry(1, 116), 2},
      {"a storage linked to itself", entry(2, 76), 2},
      {"a storage linked to nowhere", entry(2, 76), 77777},
  };
  // The case of the shared start rests on dir beginning at 2. Small streams lie in sectors of 64
  // bytes, so the 100 bytes of Decoy take numbers 0 and 1.
  ASSERT_EQ(numberAt<uint32_t>(file.data() + entry(dir, 116)), 2u);
  for (const auto& c : cases) {
    std::string odd = file;
    put(odd, c.offset, c.value);
    const auto document = parseCompound(odd).document;
    ASSERT_EQ(document->vbaProjects.size(), 1u) << c.what;
    EXPECT_EQ(document->vbaProjects[0].modules.at(0).source, "source") << c.what;
  }
}

// Neither what is unknown nor what is damaged hides a source.
TEST(Vba, IsFoundInDamagedProjects) {
  // `unknown` is a whole record with 3 bytes of data, while `endless` claims 2^30 bytes and has
  // none; the records behind it must be found all the same.
  const std::string source = "Attribute VB_Name = \"M\"", packed = testVbaSource(source);
  const std::string unknown = le(0x999, 2) + le(3, 4) + "abc", endless = le(0x999, 2) + le(1 << 30, 4);
  const std::string list =
      testVbaSource(endless + TestModule{"N"}.record() + unknown + TestModule{"M", 9}.record());
  const struct {
    const char* what;
    // Where nine characters stand before the text, 9 is the right offset and 2 a wrong one. A
    // plain chunk holds 4096 bytes, hence the padding with spaces.
    std::string dir, stream;
  } cases[] = {
      {"a type of module that there isn't", testVbaDir({{.name = "M", .type = 0x23}}), packed},
      {"records that nobody knows", list, "012345678" + packed},
      {"no list of modules", "x", packed},
      {"a wrong place", testVbaDir({{"M", 2}}), "012345678" + packed},
      {"a plain chunk", "x", "\1\xFF\x3F" + source + std::string(4096 - source.size(), ' ')},
  };
  for (const auto& c : cases) {
    const auto document = withProject("", c.dir, {{u"M", c.stream}});
    // Joins the starts of all modules, so a source that is read twice fails the comparison too;
    // cutting to its length drops the padding.
    std::string found;
    for (const vba_project_s& project : document->vbaProjects)
      for (const code_module_s& module : project.modules) found += module.source.substr(0, source.size());
    EXPECT_EQ(found, source) << c.what;
  }
}

TEST(Vba, DropsDamagedProjects) {
  // No bytes at all, a wrong first byte, and a sound container whose text holds no records.
  const std::string dirs[] = {"", "\2" + testVbaDir({{"M"}}), testVbaSource("no list of modules")};
  for (const std::string& dir : dirs) {
    const auto document = withProject("Module=M", dir, {{u"M", testVbaSource("source")}});
    EXPECT_TRUE(document->vbaProjects.empty());
    EXPECT_TRUE(document->flags.has(CompoundFlag::invalidVbaProject));
    EXPECT_FALSE(document->flags.has(CompoundFlag::vbaCodeFound));
  }
}

}  // namespace
