/*
 * Builds ZIP archives from lists of members, parses them as packages and looks at the result, the
 * document and its flags. The tests go from telling a package from another ZIP, through the choice
 * of parts and their limits, to what is read from them: macros, properties, links and fields.
 * Flags are mostly compared as a whole, so one too many fails as well as one too few.
 */
#include "office/package.h"

#include <gmock/gmock.h>

#include "office/packagereader.h"
#include "office/testvba.h"
#include "toolkit/testzip.h"

namespace {

using testing::ElementsAre;
struct Parsed {
  OfficeResult result;
  std::unique_ptr<ooxml_document_s> document;
};
// Sound adds the content types and both property parts in front, so that a test sees no flags but
// those its own members cause. Tests of recognition or of the properties themselves pass false.
Parsed parse(std::vector<ZipMember> members, bool sound = true) {
  if (sound) {
    members.insert(members.begin(), {{"[Content_Types].xml", "<Types/>"},
                                     {"docProps/core.xml", "<dc:title>T</dc:title>"},
                                     {"docProps/app.xml", "<Pages>2</Pages>"}});
  }
  Analysis analysis;
  Parsed parsed;
  // The archive's bytes end with this function. Tests may look at what the document holds itself,
  // but must not read from its archive afterwards.
  const std::string file = testZip(members).bytes;
  Purse purse(Purse::kCommon + Purse::kForByte * file.size());
  purse.spendOn([&] { parsed.result = parse_ooxml_document(file, analysis, parsed.document); });
  return parsed;
}

// Keeps the order of the files, so ElementsAre checks the order in which they were found too.
template <class T>
std::vector<std::string> namesOf(const std::vector<T>& files) {
  std::vector<std::string> names;
  for (const T& file : files) names.push_back(file.name);
  return names;
}

TEST(Package, IsToldByTheNamesOfItsParts) {
  using Flag = PackageFlag;
  const struct {
    std::vector<std::string> names;
    OfficeResult result;
  } cases[] = {
      {{"word/document.xml", "_rels/.rels"}, kOfficeAnalysed},
      {{"docProps/app.xml", "visio/x"}, kOfficeAnalysed},
      {{"word/document.xml"}, kOfficeOtherZip},
      {{"a.txt", "b.txt"}, kOfficeOtherZip},
      {{}, kOfficeAnalysed},
  };
  // One typical name alone isn't enough, but two from different places are. An archive without any
  // members still counts as a package.
  for (const auto& c : cases) {
    std::vector<ZipMember> members;
    for (const std::string& name : c.names) members.push_back({name, "x"});
    // Without the sound parts, which would give each case the names it is meant to lack.
    const Parsed parsed = parse(members, false);
    EXPECT_EQ(parsed.result, c.result);
    EXPECT_EQ(parsed.document == nullptr, c.result == kOfficeOtherZip);
  }
  Parsed damaged;
  Analysis analysis;
  // Four bytes are too few for an archive, but a document is still made to carry the flag. Only
  // another kind of ZIP leaves it null.
  EXPECT_EQ(parse_ooxml_document("PK\3\4", analysis, damaged.document), kOfficeInvalid);
  EXPECT_EQ(damaged.document->flags, Flag::malformedZipFile);
}

TEST(Package, ReadsSomeParts) {
  using Flag = PackageFlag;
  // It has no macros. That is why the parts that the settings leave out don't show up below,
  // though FindsWhatIsHidden expects a project in such places to be found.
  const std::string compound = TestCompound().build();
  std::vector<ZipMember> members = {
      {"word/vbaProject.bin", compound},
      {"word/printerSettings/a.bin", compound},  // not read,
      {"word/media/a.PNG", compound},            // nor this
      {"word/media/a.wav", "RIFF"},
      {"word/embeddings/a.txt", "text"},
      {"word/empty.bin", ""},
      {"word/big.bin", std::string(5'242'881, 'x')},
  };
  // One object more than the five that are expected. The macro project doesn't count as an object,
  // as its name lacks "oleObject", so it takes no room from them.
  for (const char i : {'1', '2', '3', '4', '5', '6'})
    members.push_back({std::string("ppt/embeddings/oleObject") + i + ".bin", compound});
  const auto document = parse(members).document;
  EXPECT_THAT(namesOf(document->embeddedOles),
              ElementsAre("word/vbaProject.bin", "ppt/embeddings/oleObject1.bin",
                          "ppt/embeddings/oleObject2.bin", "ppt/embeddings/oleObject3.bin",
                          "ppt/embeddings/oleObject4.bin", "ppt/embeddings/oleObject5.bin"));
  EXPECT_EQ(document->embeddedOles.back().data, compound);
  EXPECT_TRUE(document->embeddedOles.back().compound->directory.root);
  EXPECT_THAT(namesOf(document->embeddedFiles), ElementsAre("word/embeddings/a.txt"));
  EXPECT_EQ(document->embeddedFiles[0].data, "text");
  EXPECT_THAT(namesOf(document->embeddedImages), ElementsAre("word/media/a.wav"));
  // The size flag comes from big.bin, which is one byte over 5 MiB. The empty part sets nothing
  // and is listed nowhere.
  EXPECT_EQ(document->flags, FlagSet<Flag>(Flag::embeddedOleFiles) | Flag::oleFilesCountLimitReached |
                                 Flag::embeddedFiles | Flag::embeddedImages |
                                 Flag::decompressedFileSizeLimitReached);
}

// External unless told otherwise; an empty mode leaves the attribute out.
std::string relationship(const std::string& target, const std::string& mode = " TargetMode=\"External\"") {
  return "<Relationship Id=\"r1\" Type=\"t\" Target=\"" + target + "\"" + mode + "/>";
}

// Offices find these parts whatever their names, places and neighbours are.
TEST(Package, FindsWhatIsHidden) {
  // Padding adds a large stream ahead of the macros, which makes the project itself 3 MiB and
  // more.
  const auto withMacros = [](size_t padding) {
    TestCompound macros;
    if (padding) macros.stream(u"Data", std::string(padding, '\0'));
    const uint32_t vba = macros.storage(u"VBA");
    macros.stream(u"dir", testVbaDir({{"M"}}), vba);
    macros.stream(u"M", testVbaSource("source"), vba);
    return macros.build();
  };
  const std::string project = withMacros(0), link = relationship("http://a/");
  // The same link in UTF-16 with a byte order mark, which must be converted before any tag can be
  // found.
  const std::string wide = "\xFF\xFE" + testWide("<?xml?>" + link);
  // Three kinds of decoys: large link parts full of spaces, more small parts than the limit
  // allows, and 2 MiB parts that begin like a compound file but hold nothing. Each is meant to use
  // up a limit or the money before the part that matters.
  std::vector<ZipMember> zeros, names, blanks;
  for (const char i : {'1', '2', '3', '4'})
    zeros.push_back({std::string("word/_rels/") + i + ".xml.rels", std::string(5 << 20, ' ')});
  for (int i = 0; i < 120; ++i) names.push_back({"word/" + std::to_string(i) + ".bin", "x"});
  for (int i = 0; i < 10; ++i)
    blanks.push_back(
        {"word/" + std::to_string(i) + ".bin", project.substr(0, 8) + std::string(2 << 20, '\0')});
  const struct {
    std::vector<ZipMember> before;
    ZipMember part;
  } cases[] = {
      {blanks, {"word/vbaProject.bin", withMacros(3 << 20)}},
      {{}, {"word/media/a.png", project}},
      {{}, {"word/printerSettings.xml", project}},
      {names, {"word/vbaProject.bin", project}},
      {zeros, {"word/vbaProject.bin", project}},
      {{}, {"word/_rels/a.xml.rels", link}},
      {{}, {"word/_RELS/a.bin.RELS", wide}},
      {names, {"word/_rels/a.xml.rels", link}},
      {zeros, {"word/_rels/a.xml.rels", link}},
      {{{"word/junk.xml.rels", "<Relationship"}}, {"word/_rels/a.xml.rels", link}},
  };
  for (const auto& c : cases) {
    // The main part stands first and the part looked for last, behind the decoys. A reader that
    // took parts only in the archive's order would get to it too late.
    std::vector<ZipMember> members = {{"word/document.xml", "x"}};
    members.insert(members.end(), c.before.begin(), c.before.end());
    members.push_back(c.part);
    const auto document = parse(members).document;
    // The name decides what to expect: a link for relationship parts, a project with its source
    // for the others.
    if (!c.part.name.ends_with("rels") && !c.part.name.ends_with("RELS")) {
      ASSERT_FALSE(document->embeddedOles.empty()) << c.part.name;
      EXPECT_EQ(document->embeddedOles.back().compound->vbaProjects.at(0).modules.at(0).source, "source");
    } else {
      ASSERT_EQ(document->uris.size(), 1u) << c.part.name;
      EXPECT_EQ(document->uris[0].target, "http://a/");
    }
  }
  // The content types alone can tell a package, even with their name in capitals and the attribute
  // in single quotes.
  EXPECT_EQ(
      parse({{"[CONTENT_TYPES].xml", "<Override ContentType='application/vnd.ms-word.x'/>"}}, false).result,
      kOfficeAnalysed);
}

TEST(Package, TellsWhatCannotBeRead) {
  using Flag = PackageFlag;
  const struct {
    ZipMember part;
    Flag flag;
  } cases[] = {
      {{.name = "xl/a.bin", .data = "x", .checksumError = 1}, Flag::malformedZip},
      {{.name = "xl/a.bin", .data = "x", .method = 1}, Flag::unsupportedZip},
      {{.name = "xl/a.bin", .data = "x", .flags = 1, .checksumError = 1}, Flag::unsupportedZip},
  };
  // In the last case the checksum is wrong as well, but a part that can't be unpacked at all is
  // told as unsupported only.
  for (const auto& c : cases) EXPECT_EQ(parse({c.part}).document->flags, c.flag);
  EXPECT_TRUE(parse({{"xl/a", "x"}, {"_rels/.rels", "x"}}, false).document->flags.has(Flag::missingMetadata));
  // Many entries may share one name; each of them still counts towards the limit.
  const std::vector<ZipMember> many(101, {"xl/a.bin", "x"});
  EXPECT_EQ(parse(many).document->flags, Flag::filesCountLimitReached);
}

TEST(Package, ReadsProperties) {
  using Flag = PackageFlag;
  // The title has no end tag, so it stays empty and sets the one flag expected, while the
  // properties around it are still read.
  const Parsed parsed = parse(
      {{"word/document.xml", "x"},
       {"docProps/core.xml",
        "<dc:creator>A &amp; B</dc:creator><cp:revision> 12x</cp:revision><dc:title>open"},
       {"docProps/app.xml",
        "<Pages>3</Pages><Words/><ScaleCrop>TRUE</ScaleCrop><Company>C</Company><TotalTime>x</TotalTime>"}},
      false);
  const ooxml_metadata_s& metadata = parsed.document->metadata;
  // Entities stay as they were written in the part.
  EXPECT_EQ(metadata.author, "A &amp; B");
  // Spaces before a number are skipped and reading stops at the first character that is no digit:
  // " 12x" gives 12.
  EXPECT_EQ(metadata.revision, 12);
  EXPECT_EQ(metadata.title, "");
  EXPECT_EQ(metadata.company, "C");
  EXPECT_EQ(metadata.pageCount, 3);
  // An element without content counts as absent and keeps -1, whereas text that is no number, as
  // in TotalTime, gives 0.
  EXPECT_EQ(metadata.wordCount, -1);
  EXPECT_EQ(metadata.totalTime, 0);
  EXPECT_TRUE(metadata.scaleCrop);
  EXPECT_EQ(parsed.document->flags, Flag::invalidMetadataFound);
}

TEST(Package, ListsWhatIsFetchedFromOutside) {
  using Flag = PackageFlag;
  const Parsed parsed =
      parse({{"word/_rels/document.xml.rels",
              "<Relationships>" + relationship("http://a/") + relationship("styles.xml", "") +
                  relationship("b", " TargetMode='external'") + relationship("c") + "</Relationships>"},
             {"word/_rels/settings.xml.rels", relationship("http://d/")},
             {"xl/macrosheets/sheet1.xml", "x"}});
  EXPECT_EQ(parsed.result, kOfficeAnalysed);
  std::string targets;
  for (const ooxml_uri_s& uri : parsed.document->uris) targets += uri.target + ' ' + uri.type + '\n';
  // The last one found comes first. The target without a mode is inside the package and left out,
  // and so is b, as "external" must begin with a capital.
  EXPECT_EQ(targets, "http://d/ t\nc t\nhttp://a/ t\n");
  EXPECT_EQ(parsed.document->flags, FlagSet<Flag>(Flag::uriFound) | Flag::macrosheetsFound);

  // The quote is never closed. One such part makes the whole result invalid, though the other one
  // is sound.
  const std::string damaged = "<Relationship Target=\"a/>";
  EXPECT_EQ(parse({{"word/a.xml.rels", damaged}, {"word/b.xml.rels", relationship("x")}}).result,
            kOfficeInvalid);

  std::string many;
  // Targets 0 to 100, one more than are kept. The newest stands in front, so "99" shows that "100"
  // was left out, while the damaged part before them took no room.
  for (int i = 0; i < 101; ++i) many += relationship(std::to_string(i));
  const auto document = parse({{"word/a.xml.rels", damaged}, {"word/b.xml.rels", many}}).document;
  EXPECT_EQ(document->uris.size(), 100);
  EXPECT_EQ(document->uris.front().target, "99");
  // An attached template still gets in, and to the front, when the list is already full.
  many += "<Relationship Type='x/attachedTemplate' Target='late' TargetMode='External'/>";
  EXPECT_EQ(parse({{"word/b.xml.rels", many}}).document->uris.front().target, "late");
  EXPECT_TRUE(document->flags.has(Flag::uriCountLimitReached));
}

TEST(Package, FindsFieldsAndLinks) {
  using Flag = PackageFlag;
  const auto document =
      parse({{"word/document.xml",
              "<w:p><w:instrText xml:space=\"preserve\"> DDE</w:instrText><w:instrText/>"
              "<w:instrText>AUTO c:\\x </w:instrText></w:p>"},
             {"word/footer.xml", "<w:instrText>PAGE</w:instrText>"},
             {"xl/externalLinks/externalLink1.xml",
              "<ddeLink ddeService=\"cmd\" ddeTopic=\"/c calc\"><ddeItems/></ddeLink>"},
             {"xl/externalLinks/externalLink2.xml", "<ddeLink ddeService=\"cmd\"><ddeItems/></ddeLink>"}})
          .document;
  std::string found;
  for (const ooxml_vuln_s& vuln : document->vulnerabilities)
    found += vuln.partName + ' ' + vuln.name + ": " + vuln.code + '\n';
  // Instructions are joined across elements before they are judged: " DDE", nothing and "AUTO c:\x
  // " make one DDEAUTO. A harmless field such as PAGE isn't reported, nor is a link that names a
  // service but no topic.
  EXPECT_EQ(found,
            "word/document.xml DDE AUTO:  DDEAUTO c:\\x \n"
            "xl/externalLinks/externalLink1.xml DDE LINK: cmd /c calc\n");
  EXPECT_EQ(document->flags, Flag::vulnerabilitiesFound);
}

}  // namespace
