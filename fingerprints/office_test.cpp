/*
 * Feeds documents built in memory to the fingerprint and compares nearly always the whole text, so
 * the order of tokens is tested as well. describeOffice runs a file and gathers the three outputs;
 * the helpers below it lay out macros, summaries and embedded files. The cases cover files in
 * texts, old compound files, macros, long fingerprints and zipped packages, sound and damaged.
 */
#include "fingerprints/office.h"

#include <gmock/gmock.h>

#include "dictionary/testdictionary.h"
#include "fingerprints/testoffice.h"

namespace {

using testing::ElementsAre;

struct DescribedOffice {
  STR fingerprint;
  std::vector<std::string> uris, macros;
};
DescribedOffice describeOffice(const std::string& file,
                               const char* dictionary = "[#Virus-MSOF]\n<1>shell\n") {
  DescribedOffice described;
  STRVECT uris, macros;
  // The file counts as named like a document, so even one with nothing in it yields its status;
  // otherwise an empty file would give an empty text.
  newAdnFromBlockMSOF(toBlock(file), true, *testDictionary(dictionary), "Virus-MSOF", described.fingerprint,
                      uris, macros);
  described.uris.assign(uris.begin(), uris.end());
  described.macros.assign(macros.begin(), macros.end());
  return described;
}

// Lays out a macro project: a source stream for each module in the storage "VBA", and the lists of
// modules in "PROJECT" and "dir". Names take one digit, M0 to M9, so ten sources are the most.
void addMacros(TestCompound& compound, const std::vector<std::string>& sources) {
  std::string project;
  std::vector<TestModule> modules;
  const uint32_t vba = compound.storage(u"VBA");
  for (size_t i = 0; i < sources.size(); ++i) {
    modules.push_back({std::string("M") + static_cast<char>('0' + i)});
    project += "Module=" + modules.back().name + "\r\n";
    compound.stream(std::u16string(u"M") + static_cast<char16_t>(u'0' + i), testVbaSource(sources[i]), vba);
  }
  compound.stream(u"PROJECT", project);
  compound.stream(u"dir", testVbaDir(modules), vba);
}

std::string summary(uint16_t codePage, uint32_t characters) {
  std::string properties = testSummary({{1, codePage}, {16, characters}});
  properties.replace(0, 4, le(0xFFFE, 4)).replace(24, 4, le(1, 4));
  properties.replace(72, 4, le(2, 4));  // the code page has 16 bits
  properties.replace(28, 16, "\xE0\x85\x9F\xF2\xF9\x4F\x68\x10\xAB\x91\x08\x00\x2B\x27\xB3\xD9", 16);
  return properties;
}

// The outer length counts all that follows it. For "a.js" with "x" the path is given as 5, with
// its zero byte, and the whole as 4 + 4 + 4 + 5 + 4 + 1 = 22.
std::string embedded(const std::string& temporaryPath, const std::string& data) {
  const std::string rest = std::string(4, '\0') + le(0, 4) + le(temporaryPath.size() + 1, 4) + temporaryPath +
                           '\0' + le(data.size(), 4) + data;
  return le(rest.size(), 4) + rest;
}

// As older programs put other files into texts.
TEST(OfficeFingerprint, DescribesPackagesInTexts) {
  const auto rtf = [](const std::string& name, const std::string& file) {
    // The class is said to have 8 bytes with its closing zero, so a name must have 7 characters,
    // as "Package" and "PBrush!" do. The two counted texts behind it are "x" and an empty one.
    const std::string object =
        le(0x501, 4) + le(2, 4) + le(8, 4) + name + '\0' + le(2, 4) + "x" + '\0' + le(0, 4) + file;
    return "{\\rtf1{\\object\\objemb{\\*\\objdata " + testHex(object) + "}}}";
  };
  EXPECT_EQ(describeOffice(rtf("Package", embedded("a.js", "x"))).fingerprint, "MS:ERR-MAGIC:JS");
  EXPECT_EQ(describeOffice(rtf("PACKAGE", embedded("a.txt", "MZ"))).fingerprint, "MS:ERR-MAGIC:MZ");
  EXPECT_EQ(describeOffice(rtf("Package", embedded("a.txt", "x"))).fingerprint, "MS:ERR-MAGIC");
  EXPECT_EQ(describeOffice(rtf("PBrush!", embedded("a.js", "x"))).fingerprint, "MS:ERR-MAGIC");
  // The text is searched for both files and packages, yet the source must be listed just once.
  const auto macros = describeOffice(rtf("Package", embedded("a.doc", testProject("Shell")))).macros;
  EXPECT_THAT(macros, ElementsAre("Shell"));
}

TEST(OfficeFingerprint, DescribesCompoundFiles) {
  const std::string sound = TestCompound().build();
  // Gets two defects, of which only the one with the lower number, the class, is told.
  std::string defects = withStream(u"A", "x");
  defects[TestCompound::entryAt(1) + 80] = 1;   // its class
  defects[TestCompound::entryAt(1) + 100] = 1;  // and time
  std::string noFat = sound;
  put(noFat, 76, 0xFFFFFFFF);
  const auto file = [](const std::string& path, const std::string& data) {
    return withStream(u"\1Ole10Native", embedded(path, data));
  };
  // Content goes before the ending, so "a.js" with "MZ" is ":MZ". Endings are matched as written,
  // so ".Js" is unknown. A GIF adds nothing, as its kind has no token. In the second summary both
  // numbers are -1, which leaves their places empty. ":MSHEETS" stands last because describeCode
  // runs after describeContents.
  const struct {
    std::string file;
    const char* fingerprint;
  } cases[] = {
      {"", "MS:ERR-MAGIC"},
      {"%PDF-1.7", "MS:ERR-MAGIC"},
      {sound, "MS:C:NOMACROFOUND"},
      {sound.substr(0, 100), "MS:INV-OTHERS"},
      {noFat, "MS:INV-FAT"},
      {defects, "MS:C:INV-DIR:CLSID"},
      {withStream(u"\5SummaryInformation", summary(1252, 77)), "MS:C:1252:77:NOMACROFOUND"},
      {withStream(u"\5SummaryInformation", summary(0xFFFF, 0xFFFFFFFF)), "MS:C:::NOMACROFOUND"},
      {file("a.js", "x"), "MS:C:JS:NOMACROFOUND"},
      {file("a.Js", "x"), "MS:C:UNK:NOMACROFOUND"},
      {file("a.VBS", "x"), "MS:C:VBS:NOMACROFOUND"},
      {file("a.js", "MZ"), "MS:C:MZ:NOMACROFOUND"},
      {file("a.gif", "GIF89a"), "MS:C:NOMACROFOUND"},
      {withStream(u"1Table", "\x13 DDE x"), "MS:C:VULN:NOMACROFOUND"},
      {withStream(u"Workbook", le(0x809, 2) + le(0, 2) + le(0x85, 2) + le(6, 2) + le(0, 5) + '\1'),
       "MS:C:NOMACROFOUND:MSHEETS"},
  };
  for (const auto& c : cases) EXPECT_EQ(describeOffice(c.file).fingerprint, c.fingerprint);
}

TEST(OfficeFingerprint, RatesMacros) {
  TestCompound compound;
  const std::string harmless(5000, 'x');
  // The empty source leaves no trace, so three modules give two tokens and two entries in the
  // list.
  addMacros(compound, {harmless, "", "Shell \"calc\""});
  const DescribedOffice described = describeOffice(compound.build());
  EXPECT_EQ(described.fingerprint, "MS:C:4w:0W");
  EXPECT_THAT(described.macros, ElementsAre(harmless, "Shell \"calc\""));
  EXPECT_EQ(describeOffice(compound.build(), "[Other]\nx\n").fingerprint, "MS:C:4:0");

  std::string odd = compound.build();
  odd[TestCompound::entryAt(1) + 67] = 2;  // a colour that there isn't
  EXPECT_EQ(describeOffice(odd).fingerprint, "MS:C:INV-DIR:COLOR:4w:0W");
  // Now the document as a whole is invalid, but its macros are still told.
  put(odd, TestCompound::entryAt(1) + 68, uint32_t{1});  // linked to itself
  EXPECT_EQ(describeOffice(odd).fingerprint, "MS:INV-OTHERS:4w:0W");

  // There is a project, so ":NOMACROFOUND" is missing, but there is no source to rate.
  TestCompound empty;
  addMacros(empty, {""});
  EXPECT_EQ(describeOffice(empty.build()).fingerprint, "MS:C");
}

// Offices open all of them, and rules see only the first 1,000 characters of a shape.
TEST(OfficeFingerprint, ManyHarmlessFilesHideNoOther) {
  TestCompound texts;
  for (int i = 0; i < 6; ++i)
    texts.stream(u"\1Ole10Native", embedded(i < 5 ? "a.txt" : "a.js", "x"), texts.storage(u"S"));
  // ":JS" stands behind ":NOMACROFOUND", so it comes from furtherFiles, which describeCode tells
  // after the contents.
  EXPECT_EQ(describeOffice(texts.build()).fingerprint, "MS:C:UNK:UNK:UNK:UNK:UNK:NOMACROFOUND:JS");

  const auto record = [](const std::string& data) {
    return le(0, 2) + le(0x1011, 2) + le(data.size(), 4) + data;
  };
  // Claims 1,048,576 bytes of data but brings none; the project behind it must still be found.
  const std::string overlong = le(0, 2) + le(1000, 2) + le(1 << 20, 4);
  const STR fingerprint =
      describeOffice(withStream(u"PowerPoint Document",
                                copies(record("x"), 1000) + overlong + record(testProject("shell"))))
          .fingerprint;
  // A thousand tokens such as ":UNK" would take 4,000 characters; the limit on harmless ones
  // leaves room for the verdict.
  EXPECT_LT(fingerprint.size(), 1000u);
  EXPECT_TRUE(fingerprint.ends_with(":0W")) << fingerprint;
}

TEST(OfficeFingerprint, DescribesPackages) {
  TestCompound macros;
  addMacros(macros, {"shell"});
  const std::vector<ZipMember> basis = {{"[Content_Types].xml", "x"}, {"docProps/core.xml", "x"}};
  const ZipMember app = {"docProps/app.xml", "x"};
  const std::string link = "<Relationship Type=\"t\" Target=\"http://a/\" TargetMode=\"External\"/>";
  // Without "docProps/app.xml" metadata is missing, so other cases add it. An outside link of type
  // "t" is only listed, while a frame is also ":REMOTE". A broken archive hides ":E1" but neither
  // macros nor links.
  const struct {
    std::vector<ZipMember> parts;
    const char* fingerprint;
    size_t uris = 0;
  } cases[] = {
      {{app, {"word/document.xml", "x"}}, "MS:O"},
      {{{"word/document.xml", "x"}}, "MS:O:MISS-METADATA"},
      {{app,
        {"word/vbaProject.bin", macros.build()},
        {"word/embeddings/a", "x"},
        {"word/document.xml", "<w:instrText> PAGE </w:instrText>"},
        {"word/_rels/a.xml.rels", link}},
       "MS:O:0W:E1:VULN",
       1},
      {{{"docProps/app.xml", "<Pages>"}, {"xl/macrosheets/a", "x"}}, "MS:O:INV-METADATA"},
      {{app, {.name = "xl/a", .data = "x", .flags = 1, .checksumError = 1}, {"xl/embeddings/a", "x"}},
       "MS:O:UNS-ZIP"},
      {{app, {"xl/a.xml.rels", "<Relationship >"}}, "MS:ERR-UNDEF"},
      // Whatever else is wrong, offices run and fetch these.
      {{app,
        {.name = "xl/a", .data = "x", .flags = 1, .checksumError = 1},
        {"xl/b", macros.build()},
        {"xl/b.rels", link}},
       "MS:O:UNS-ZIP:0W",
       1},
      {{app, {"xl/a.xml.rels", "<Relationship >"}, {"xl/b", macros.build()}, {"xl/b.rels", link}},
       "MS:ERR-UNDEF:0W",
       1},
      {{app,
        {"word/_rels/a.xml.rels", "<Relationship Type='x/frame' Target='http://a/' TargetMode='External'/>"}},
       "MS:O:REMOTE",
       1},
      {{{"a.txt", "x"}}, "MS:ERR-OOXML-CONTENT"},
  };
  for (const auto& c : cases) {
    std::vector<ZipMember> members = basis;
    members.insert(members.end(), c.parts.begin(), c.parts.end());
    const DescribedOffice described = describeOffice(testZip(members).bytes);
    EXPECT_EQ(described.fingerprint, c.fingerprint);
    EXPECT_EQ(described.uris.size(), c.uris);
  }
}

}  // namespace
