/*
 * Tests the outer interface: which result and kind an input gets, how long settings live, and what
 * the patterns match. Settings belong to the whole process, so the test that changes them has to
 * pair its inits and destroys, or its limits would leak into later tests.
 */
#include "office/document.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "core/testing.h"
#include "office/config.h"
#include "office/patterns.h"
#include "office/testcompound.h"

namespace {

struct Analysed {
  uint32_t result;
  uint32_t kind;
};

// Reads document without a null check, which holds for any result but kOfficeNoMemory.
Analysed analyse(const std::string& data) {
  office_document_s* document = nullptr;
  const uint32_t result = parse_office_document(
      &document, "name", reinterpret_cast<const uint8_t*>(data.data()), static_cast<uint32_t>(data.size()));
  const Analysed analysed = {result, document->kind};
  // The compound part has to exist exactly when the kind says so, even if the analysis failed.
  EXPECT_EQ(document->compound != nullptr, analysed.kind == office_document_s::ole2);
  office_document_free(document);
  return analysed;
}

TEST(OfficeDocument, IsToldByItsFirstBytes) {
  const std::string compound = TestCompound().build();
  // The cut case keeps 511 bytes, one less than the 512 of a compound file's header: the type is
  // still told, but the parse fails.
  const struct {
    std::string data;
    Analysed expected;
  } cases[] = {
      {compound, {kOfficeAnalysed, office_document_s::ole2}},
      {compound.substr(0, 511), {kOfficeInvalid, office_document_s::ole2}},
      {"", {kOfficeUnknownType, office_document_s::none}},
      {"%PDF-1.4", {kOfficeUnknownType, office_document_s::none}},
  };
  for (const auto& c : cases) {
    const Analysed analysed = analyse(c.data);
    EXPECT_EQ(analysed.result, c.expected.result);
    EXPECT_EQ(analysed.kind, c.expected.kind);
  }
}

// Settings that were read hold until the last user leaves.
TEST(OfficeDocument, SettingsAreRead) {
  const TestFolder folder("office");
  const std::string path = folder / "config";
  // Writes a fresh file for each call and removes it again, so no lines carry over.
  const auto read = [&path](const char* lines) {
    FILE* file = fopen(path.c_str(), "w");
    fputs(lines, file);
    fclose(file);
    const bool accepted = office_config_read(path.c_str());
    remove(path.c_str());
    return accepted;
  };
  // Two users enter, so that the first destroy below leaves one behind.
  EXPECT_EQ(office_parser_init(nullptr, 4), 1);
  EXPECT_EQ(office_parser_init(nullptr, 4), 1);
  // Covers a key in other case, blanks around the equals sign and an empty item: "xml,,png" has to
  // give two suffixes, not three.
  EXPECT_TRUE(read("ooxmlzipblacklistsuffix = xml,,png\nURICountLimit=7\nOOXMLZipSelectionEnabled=off\n"));
  EXPECT_FALSE(read("FlateChunkSize=0\n"));  // would inflate nothing for ever
  EXPECT_FALSE(office_config_read("/nowhere"));
  office_parser_destroy();
  // One user is left, and the two failed reads in between must not have disturbed the values.
  EXPECT_EQ(office_config()->zipBlacklistSuffixes, std::vector<std::string>({"xml", "png"}));
  EXPECT_EQ(office_config()->uriCountLimit, 7);
  EXPECT_FALSE(office_config()->ooxmlZipSelectionEnabled);
  testing::internal::CaptureStdout();
  office_config_print();
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "displaying configuration\n"
            "  displaying OOXML document configuration\n"
            "    - file count limit: 100\n"
            "    - zip file selection optim enabled: false\n"
            "    - zip whitelist: docProps/core.xml, docProps/app.xml, document.xml, .xml.rels, macrosheets, "
            "externalLinks\n"
            "    - zip blacklist prefix (4): printerSettings, binaryIndex, activeX, drawing\n"
            "    - zip blacklist suffix (2): xml, png\n"
            "  end of OOXML document configuration\n"
            "end of configuration\n");
  // The last user leaves, so the limit goes from 7 back to its default of 100.
  office_parser_destroy();
  EXPECT_EQ(office_config()->uriCountLimit, 100);
}

TEST(OfficePatterns, FindFieldsAndElements) {
  ASSERT_TRUE(office_patterns().ready());
  // The third field is UTF-16: nine characters in 18 bytes. Its length is given because the zeros
  // would otherwise end the literal.
  const std::string_view fields[] = {
      "a\x13 DDE b", "\x13  DDEAUTO x", {"\x13\0 \0D\0D\0E\0A\0U\0T\0O\0", 18}};
  for (std::string_view field : fields) EXPECT_TRUE(office_regexp_get(OfficePattern::dde).find(field));
  // DDE counts as the field's first word, not as an argument of another field.
  EXPECT_FALSE(office_regexp_get(OfficePattern::dde).find("\x13 PAGE DDE"));

  const std::string_view part = "<TitlesOfParts/><DocSecurity>0</DocSecurity><SharedDoc>false</SharedDoc>";
  EXPECT_TRUE(office_regexp_get(OfficePattern::docSecurityStart).find(part));
  // end is the offset behind the match, here the end of the text.
  EXPECT_EQ(office_regexp_get(OfficePattern::sharedDocEnd).find(part)->end, part.size());
  EXPECT_TRUE(office_regexp_get(OfficePattern::ddeLinkTopic).find(R"( ddeTopic="t")"));
}

}  // namespace
