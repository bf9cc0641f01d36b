// Documents made to use up time or memory.
#include <gtest/gtest.h>

#include <functional>

#include "core/testing.h"
#include "office/document.h"
#include "office/testvba.h"
#include "toolkit/testzip.h"

namespace {

// The project lies in the root beside the VBA storage, while dir and the module lie inside it. The
// one module stream is called M, so a module that dir gives another name has no stream here.
std::string withProject(const std::string& project, const std::string& dir, const std::string& module) {
  TestCompound compound;
  const uint32_t vba = compound.storage(u"VBA");
  compound.stream(u"PROJECT", project);
  compound.stream(u"dir", dir, vba);
  compound.stream(u"M", module, vba);
  return compound.build();
}

// Six bytes that give 4,096.
const std::string kDenseChunk("\x03\xB0\2a\xFC\x0F", 6);

// Names of one length, each another.
std::string nameOf(uint32_t i) {
  // Writes i in base 26 with the lowest digit first: 27 gives "Mbbaa". Four letters tell 456,976
  // numbers apart, far more than the 20,001 used.
  std::string name = "M";
  for (; name.size() < 5; i /= 26) name += static_cast<char>('a' + i % 26);
  return name;
}

// Archives whose entries all have one part's data.
std::string sharedPart(const std::string& name, const std::string& data, size_t entries, uint16_t method) {
  // Repeats the second part's entry in the archive's list, not its data. 5,000 more entries for a
  // stored part of 500,000 bytes thus ask for 2.5 GB from a small file.
  const TestZip zip = testZip({{"[Content_Types].xml", "x"}, {name, data, method}});
  const std::string header = zip.bytes.substr(zip.headers[1], zip.end - zip.headers[1]);
  std::string bytes = zip.bytes.substr(0, zip.end) + copies(header, entries) + zip.bytes.substr(zip.end);
  return bytes;
}

// The project lists its names upwards and dir lists them downwards, so a plain search through one
// list for each name of the other would take some 200 million comparisons.
std::string manyModules() {
  std::string project;
  std::vector<TestModule> modules;
  for (uint32_t i = 0; i < 20'000; ++i) {
    project += "Module=" + nameOf(i) + '\n';
    modules.push_back({nameOf(20'000 - i)});
  }
  return withProject(project, testVbaDir(modules), testVbaSource("x"));
}

// Each round puts a project stream into the current storage and then goes one storage deeper. Only
// the innermost has a VBA storage, so one project is expected, and the way down must not need a
// stack or a search that grows with 20,000 levels.
std::string nestedProjects() {
  TestCompound compound;
  uint32_t storage = 0;
  for (int i = 0; i < 20'000; ++i) {
    compound.stream(u"PROJECT", "Module=M", storage);
    storage = compound.storage(u"S", storage);
  }
  const uint32_t vba = compound.storage(u"VBA", storage);
  // The tail makes dir 1.5 MB longer, so reading it again for each of the outer project streams
  // would show in the time.
  compound.stream(u"dir", testVbaDir({{"M"}}) + copies(std::string("\0\xB0\0", 3), 500'000), vba);
  compound.stream(u"M", "\1" + copies(kDenseChunk, 1000), vba);
  return compound.build();
}

std::string bombs() {
  const std::string zeros(64 << 20, '\0');
  const std::string packed = deflated(zeros);
  // The record's length covers the 4 bytes of the unpacked size as well, hence the + 4. Twenty
  // copies claim 20 * 64 MB from little packed data.
  const std::string record =
      le(16, 2) + le(0x1011, 2) + le(packed.size() + 4, 4) + le(zeros.size(), 4) + packed;
  return withStream(u"PowerPoint Document", copies(record, 20));
}

TEST(HostileDocuments, AreReadInBoundedTime) {
  const struct {
    const char* what;
    std::function<std::string()> make;
    std::function<bool(const office_document_s&)> holds;
  } cases[] = {
      {"objects without data",
       [] {
         return withStream(u"PowerPoint Document", copies(le(0, 2) + le(0x1011, 2) + le(0, 4), 490'000));
       },
       [](const auto& d) { return !d.compound->embeddedFiles.empty(); }},
      {"objects that grow", bombs,
       [](const auto& d) { return d.isCostly && !d.compound->embeddedFiles.empty(); }},
      {"a source that grows",
       [] { return withProject("Module=M", testVbaDir({{"M"}}), "\1" + copies(kDenseChunk, 600'000)); },
       [](const auto& d) {
         // What was unpacked before the money ran out must be kept and marked as cut. at() throws
         // where a project or module is missing, so that the test fails instead of reading past
         // the end.
         const code_module_s& module = d.compound->vbaProjects.at(0).modules.at(0);
         return d.isCostly && module.isCut && module.source.starts_with("aaaa");
       }},
      {"a macro beside one that grows",
       [] {
         // The module that grows comes first in dir and would give 5,000 * 4,096 bytes, about 20
         // MB. It may be cut, but the one after it must still come out whole.
         TestCompound compound;
         const uint32_t vba = compound.storage(u"VBA");
         compound.stream(u"dir", testVbaDir({{"Bomb"}, {"M"}}), vba);
         compound.stream(u"Bomb", "\1" + copies(kDenseChunk, 5000), vba);
         compound.stream(u"M", testVbaSource("source"), vba);
         return compound.build();
       },
       [](const auto& d) {
         const auto& modules = d.compound->vbaProjects.at(0).modules;
         return modules[0].isCut && modules[1].source == "source";
       }},
      {"one module's name often",
       [] {
         // Matching each line with each module would take 400,000 * 20,000 steps, and unpacking
         // the shared stream for each module 20,000 times 4 MB.
         return withProject(copies("Module=M\n", 400'000), testVbaDir(std::vector<TestModule>(20'000, {"M"})),
                            "\1" + copies(kDenseChunk, 1000));
       },
       [](const auto& d) { return d.isCostly && !d.compound->vbaProjects.empty(); }},
      {"many modules", manyModules,
       [](const auto& d) { return d.compound->vbaProjects.at(0).modules.back().textOffset == 0; }},
      {"projects in projects", nestedProjects,
       [](const auto& d) { return d.compound->vbaProjects.size() == 1; }},
      {"beginnings of fields",
       [] { return withStream(u"1Table", copies('\x13' + std::string(999, ' '), 4000)); },
       [](const auto& d) { return d.compound->vulnerabilities.empty(); }},
      {"small records", [] { return withStream(u"Workbook", le(0x809, 2) + copies(le(0, 4), 999'000)); },
       [](const auto& d) { return d.compound->workbook.has_value(); }},
      {"one part in many entries", [] { return sharedPart("xl/a.bin", std::string(500'000, 'x'), 5000, 0); },
       [](const auto& d) { return d.isCostly; }},
      {"one compound file in many entries",
       [] {
         // Here the cost is in parsing: 5,000 storages, reached through 5,000 entries, would make
         // 25 million directory entries.
         TestCompound compound;
         for (int i = 0; i < 5'000; ++i) compound.storage(u"S");
         return sharedPart("xl/a.bin", compound.build(), 5000, 0);
       },
       [](const auto& d) { return !d.ooxml->embeddedOles.empty(); }},
      {"beginnings of elements",
       [] {
         // Nearly all of these starts have no end. A search that ran to the end of the part from
         // each of them would take time that grows with the square of the size. The complete
         // elements in the last part have no target, so no URI may come out.
         return testZip({{"docProps/core.xml", copies("<dc:title", 500'000)},
                         {"docProps/app.xml", std::string(5'000'000, '<')},
                         {"word/document.xml", copies("<w:instrText", 400'000)},
                         {"word/a.xml.rels", copies("<Relationshi", 400'000)},
                         {"word/b.xml.rels", copies("<Relationship a/>", 300'000)}})
             .bytes;
       },
       [](const auto& d) { return d.ooxml->uris.empty(); }},
  };
  for (const auto& c : cases) {
    // Made outside the timed call, so that building counts for nothing, and declared before the
    // document, whose archive can be read only while these bytes live.
    const std::string file = c.make();
    office_document_s document;
    Purse purse((64 << 20) + 64 * file.size());  // little, so that what isn't paid shows
    // A file of 1,000,000 bytes gets 67,108,864 + 64,000,000 to spend. The four seconds are for
    // parsing alone.
    EXPECT_LT(secondsFor([&] { purse.spendOn([&] { parseOffice(file, document); }); }), 4) << c.what;
    EXPECT_TRUE(c.holds(document)) << c.what;
  }
}

}  // namespace
