/*
 * Tests embedded files, nested documents and vulnerabilities by building compound files in memory
 * and parsing them whole, so each test goes through the directory and the flags as well. The
 * helpers write the streams' binary forms, with lengths computed from their arguments; the cases
 * then cut or falsify these bytes to reach the failing paths.
 */
#include "office/embedded.h"

#include <gmock/gmock.h>

#include "office/testcompound.h"
#include "toolkit/testing.h"

namespace {

using testing::ElementsAre;
// Adds the zero as a character of the string, so that it counts in size().
std::string terminated(const std::string& text) {
  return text + '\0';
}

// An Ole10Native stream as offices write it; `extra` is how much longer it is than it tells.
std::string package(const std::string& name, const std::string& temporaryPath, const std::string& data,
                    size_t extra = 0) {
  // 0x30000 fills the 4 bytes that the reader skips before the path's size. That size includes the
  // terminator, hence the + 1.
  const std::string rest = le(2, 2) + terminated(name) + terminated("C:\\" + name) + le(0x30000, 4) +
                           le(temporaryPath.size() + 1, 4) + terminated(temporaryPath) + le(data.size(), 4) +
                           data;
  // The length leaves out its own 4 bytes. An extra of 10 makes a stream of 37 bytes declare 27.
  return le(rest.size() - extra, 4) + rest;
}

// The instance goes above the 4 version bits: 1 becomes 0x0010, which the reader takes as packed,
// and 0 stays plain.
std::string record(uint16_t instance, uint16_t type, const std::string& data) {
  return le(instance << 4, 2) + le(type, 2) + le(data.size(), 4) + data;
}

// What a case expects of one file; flags are compared as a whole, so an unexpected one fails too.
struct File {
  std::string name, temporaryPath, data;
  FileType type;
  FlagSet<EmbeddedFileFlag> flags = {};
};

TEST(EmbeddedFiles, AreTakenOutOfStreams) {
  using Flag = EmbeddedFileFlag;
  constexpr uint16_t kObject = 0x1011;
  const std::string mark = "%DocumentOle:", paths = le(2, 2) + terminated("a") + terminated("b");
  // Behind the names come 16 zero bytes. Read as a size they give an empty path, which sends the
  // reader to the form without a size.
  const std::string oldForm = paths + std::string(16, '\0') + terminated("C:\\x.vbs") + le(2, 4) + "MZ";
  // Files and validity are expected separately, since a malformed stream may still yield a file.
  // In "less data than told" the first length byte goes from 24 to 255, and the file is kept. The
  // two cut cases both promise 3 bytes and have 2: that is malformed for an object, but accepted
  // for another record.
  const struct {
    const char* what;
    std::u16string name;
    std::string stream;
    std::vector<File> files;
    bool valid = true;
  } cases[] = {
      {"package",
       u"\1Ole10Native",
       package("a.exe", "C:\\Users\\a.exe", "MZ..."),
       {{"a.exe", "C:\\Users\\a.exe", "MZ...", FileType::executable}}},
      {"short path, and more data than told",
       u"\1ole10native",
       package("a.js", "a.js", "var a", 10),
       {{"a.js", "a.js", "var a", FileType::unknown, Flag::extraData}}},
      {"path of no size",
       u"\1Ole10Native",
       le(oldForm.size(), 4) + oldForm,
       {{"a", "C:\\x.vbs", "MZ", FileType::executable}}},
      {"less data than told",
       u"\1Ole10Native",
       package("a", "a", "b").replace(0, 1, "\xFF"),
       {{"a", "a", "b", FileType::unknown}},
       false},
      {"paths alone", u"\1Ole10Native", le(paths.size(), 4) + paths, {}, false},
      {"contents", u"Contents", mark + "abc" + mark + "MZ", {{"abc", "", "MZ", FileType::executable}}},
      {"contents without a file", u"Contents", mark + "abc" + mark, {}, false},
      {"other contents", u"Contents", "anything that is longer than two marks", {}},
      {"objects of a presentation",
       u"PowerPoint Document",
       record(0, 1000, "skipped") + record(0, kObject, "%PDF-1.7") +
           record(1, kObject, le(5, 4) + deflated("12345")) + record(1, kObject, le(5, 4) + "damaged") +
           record(1, kObject, le(9, 4) + deflated("%PDF-")),
       {{"", "", "%PDF-1.7", FileType::pdf},
        {"", "", "12345", FileType::unknown},
        {"",
         "",
         "",
         FileType::unknown,
         {Flag::zlibMalformedEmbeddedFile, Flag::mismatchBetweenEmbeddedFileSizeReadAndCompute}},
        {"", "", "%PDF-", FileType::pdf, Flag::mismatchBetweenEmbeddedFileSizeReadAndCompute}}},
      {"cut object", u"PowerPoint Document", record(0, kObject, "abc").substr(0, 10), {}, false},
      {"cut record", u"PowerPoint Document", record(0, 1000, "abc").substr(0, 10), {}},
  };
  for (const auto& c : cases) {
    const auto document = parseCompound(withStream(c.name, c.stream)).document;
    EXPECT_EQ(document->flags.has(CompoundFlag::invalidEmbeddedFiles), !c.valid) << c.what;
    EXPECT_EQ(document->flags.has(CompoundFlag::embeddedFiles), !c.files.empty()) << c.what;
    // Has to stop the test on failure, as the loop below indexes both lists by the expected size.
    ASSERT_EQ(document->embeddedFiles.size(), c.files.size()) << c.what;
    for (size_t i = 0; i < c.files.size(); ++i) {
      const compound_embedded_file_s& file = document->embeddedFiles[i];
      EXPECT_EQ(file.name, c.files[i].name) << c.what;
      EXPECT_EQ(file.temporaryPath, c.files[i].temporaryPath) << c.what;
      EXPECT_EQ(file.data, c.files[i].data) << c.what;
      EXPECT_EQ(file.fileType, c.files[i].type) << c.what;
      EXPECT_EQ(file.flags, c.files[i].flags) << c.what;
    }
  }
}

// Seven streams meet a limit of five: the sixth sets the flag, and the main list stays at five.
// Each stream lies in its own storage, as the names repeat.
TEST(EmbeddedFiles, AreLimited) {
  TestCompound compound;
  for (int i = 0; i < 7; ++i)
    compound.stream(u"\1Ole10Native", package("a", "a", "b"), compound.storage(u"S"));
  const auto document = parseCompound(compound.build()).document;
  EXPECT_EQ(document->embeddedFiles.size(), 5);
  EXPECT_TRUE(document->flags.has(CompoundFlag::embeddedFilesCountLimitReached));
  EXPECT_TRUE(document->flags.has(CompoundFlag::embeddedFiles));
}

// The digits in the expected text are values of Type: 3 is excel, 0 unknown, 1 word and 5 linked.
// The order is fixed too: the pool comes first, then MBD storages, then LNK ones.
TEST(NestedFiles, AreToldByTheirStreams) {
  TestCompound compound;
  const uint32_t pool = compound.storage(u"ObjectPool");
  compound.stream(u"Workbook", "x", compound.storage(u"_1", pool));
  compound.storage(u"_2", pool);
  compound.stream(u"WordDocument", "x", compound.storage(u"MBD0001A2B3"));
  // Near misses that must not be listed: a last digit that isn't hexadecimal, seven digits instead
  // of eight, and another word.
  for (const char16_t* other : {u"MBD0001A2BZ", u"MBD001A2B3", u"XBD0001A2B3"})
    compound.stream(u"WordDocument", "x", compound.storage(other));
  // Lower case has to match as well, and no stream is needed for a link.
  compound.storage(u"lnk0001A2B3");
  const auto document = parseCompound(compound.build()).document;
  std::string found;
  for (const compound_nested_file_s& file : document->nestedFiles)
    found += file.fullPath + ' ' + std::to_string(static_cast<int>(file.type)) + '\n';
  EXPECT_EQ(found,
            "Root Entry/ObjectPool/_1 3\nRoot Entry/ObjectPool/_2 0\nRoot Entry/MBD0001A2B3 1\n"
            "Root Entry/lnk0001A2B3 5\n");
  EXPECT_TRUE(document->flags.has(CompoundFlag::nestedFiles));
}

// The numbers are directory indexes in order of creation. A storage made as an argument comes
// before its stream, so WordDocument is 1, A and B with their streams are 2 to 5, and 1Table is 6.
TEST(Vulnerabilities, AreToldByTexts) {
  const std::string link = "<PCSettings><DeepLink a=\"b\">cmd.exe /c calc</DeepLink></PCSettings>";
  TestCompound compound;
  // The first field is harmless, so the search has to go on to the second one.
  compound.stream(u"WordDocument", std::string("a\x13 PAGE\x14 \x13 DDEAUTO c:\\x"));
  compound.stream(u"\1Ole10Native", package("a.SettingContent-ms", "a", link), compound.storage(u"A"));
  // The same text under another extension: it must not be reported.
  compound.stream(u"\1Ole10Native", package("a.txt", "a", link), compound.storage(u"B"));
  // The field in UTF-16: five characters in 10 bytes, with the length given because of the zeros.
  compound.stream(u"1Table", std::string("\x13\0 \0D\0D\0E\0", 10));
  const auto document = parseCompound(compound.build()).document;
  std::string found;
  for (const compound_vuln_s& vuln : document->vulnerabilities)
    found += std::string(vuln.name) + ' ' + std::to_string(vuln.entryIndex) + vuln.fileName + ' ' +
             vuln.code + '\n';
  EXPECT_EQ(found, "DDE 1 \nDDE 6 \nDeepLink 0a.SettingContent-ms cmd.exe /c calc\n");
  EXPECT_TRUE(document->flags.has(CompoundFlag::vulnerabilitiesFound));
}

}  // namespace
