/*
 * Checks the fingerprints of ZIP archives as whole strings, so that a token too many, missing or
 * out of order fails. The archives are built in memory; describeZip runs AdnFromBlockZIP on them
 * with one small dictionary and a fixed limit, and only() wraps a single file for it. The three
 * tests follow the walk's branches: one member, archives nested in each other, and several
 * members.
 */
#include "fingerprints/zip.h"

#include <gtest/gtest.h>

#include "dictionary/testdictionary.h"
#include "fingerprints/eicar.h"
#include "fingerprints/testoffice.h"

using namespace std::string_literals;

namespace {

constexpr uint64_t kLimit = 1048576;

std::string describeZip(const std::string& archive, STRVECT* macros = nullptr) {
  static const auto dictionary = testDictionary("[#Virus-MSOF]\n<1>shell\n");
  // Must not show up in any result: the call has to replace it.
  STR fingerprint = "old";
  STRVECT found;
  AdnFromBlockZIP(toBlock(archive), *dictionary, kLimit, fingerprint, macros ? *macros : found);
  return fingerprint;
}

std::string only(const std::string& name, const std::string& data) {
  return describeZip(testZip({{name, data}}).bytes);
}

TEST(ZipFingerprintTest, OneMember) {
  const std::string document = TestCompound().build();
  // `tokens` is what follows "ZIP:1". In the first case the longest line is the second, with 22
  // characters; in the ".hta" a lone CR ends no line, so 5 + 1 + 5 = 11.
  const struct {
    std::string name, data, tokens;
  } cases[] = {
      {"a.js", "var x\r\nfunction f(){return 1}", ":JS:L=22:V=1:R=1:F=1"},
      {"a.hta", "Dim x\rdim y\n\r", ":HTA:L=11:V=2:R=0:F=0"},
      {"a.js", "", ":JS"},
      {"a", "mz\x90", ":MZ"},
      {"invoice.doc", document, ":MSOF::Macro:BAD-SUMMARY_R:NOMACROFOUND"},
      {"invoice.doc", "{\\rtf1 plain}", ":RTF::MagicOK"},
      {"invoice.doc", "text", ":DOC"},
      {"a.lnk", "run PowerShell.exe", ":LNK:PS"},
      {"a.lnk", "636d642e657865", ":LNK:CMD"},
      {"a.lnk", "calc", ":LNK"},
      {"a", "Rar!", ":RAR"},
      {"a", "x" + eicarText() + "x", ":EICAR"},
      {"a", eicarText().substr(1), ""},
      {"a", std::string(kLimit, ' '), ""},
      {"a", std::string(kLimit + 1, ' '), ":BIG"},
  };
  for (const auto& c : cases) EXPECT_EQ(only(c.name, c.data), "ZIP:1" + c.tokens) << c.name;

  EXPECT_EQ(describeZip(testZip({{"a", "x", 8, 1, -1, 1}}).bytes), "ZIP:1:PASSWD");
  // 2000000 is above kLimit, so the size check answers, and for an encrypted member it says
  // ":PASSWD", not ":BIG".
  EXPECT_EQ(describeZip(testZip({{"a", "x", 8, 1, 2000000}}).bytes), "ZIP:1:PASSWD");
  EXPECT_EQ(describeZip("no archive"), "ZIP:NZIP");
  // The signature is enough to count as ZIP, but no members are found.
  EXPECT_EQ(describeZip("PK\3\4 but no more"), "ZIP:0");
}

TEST(ZipFingerprintTest, ArchivesWithinArchives) {
  std::string archive = "MZ";
  // Six wrappings are the outermost archive and five inner ones, just as many as are opened; one
  // more gives ":ZZ".
  for (int i = 0; i < 6; ++i) archive = testZip({{"a", archive}}).bytes;
  EXPECT_EQ(describeZip(archive), "ZIP:1:Z:1:Z:1:Z:1:Z:1:Z:1:MZ");
  EXPECT_EQ(describeZip(testZip({{"a", archive}}).bytes), "ZIP:1:Z:1:Z:1:Z:1:Z:1:Z:1:ZZ");
}

TEST(ZipFingerprintTest, SeveralMembers) {
  TestCompound project;
  project.stream(u"One", testVbaSource("Shell"));
  project.stream(u"_VBA_PROJECT", testVbaProject({"One"}));
  const std::string macros = project.build();
  const std::string dde = "<w:fldSimple w:instr=\"dde c:\\\\PowerShell\">";

  STRVECT sources;
  // Three of the eight leave nothing: the ".rels", though it holds the same macros, the document
  // without "DDE", and "a.exe", which is no part of an Office document.
  EXPECT_EQ(describeZip(testZip({{"word/_rels/vbaProject.bin.rels", macros},
                                 {"word/vbaProject.bin", macros},
                                 {"word/document.xml", dde},
                                 {"word/document.xml", "powershell"},
                                 {"locked", "x", 8, 1},
                                 {"large", "", 8, 0, kLimit + 1},
                                 {"large and locked", "", 8, 1, kLimit + 1},
                                 {"a.exe", "MZ"}})
                            .bytes,
                        &sources),
            "ZIP:8:MSOF::Macro:SM=0W1:DDE:PASSWD:BIG:PASSWD");
  // One source, not two: the ".rels" wasn't read.
  ASSERT_EQ(sources.count(), 1u);
  EXPECT_EQ(sources[0], "Shell");

  // The number tells all 30 members, but only the first 21 are looked at.
  std::vector<ZipMember> many(30, {"locked", "x", 8, 1});
  std::string expected = "ZIP:30";
  for (int i = 0; i < 21; ++i) expected += ":PASSWD";
  EXPECT_EQ(describeZip(testZip(many).bytes), expected);
}

}  // namespace
