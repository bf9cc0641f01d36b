/*
 * Checks the fingerprint of compound files against whole expected strings, since the order of the
 * tokens matters as much as their presence. The tests build small files with TestCompound, often
 * change a few bytes at known offsets of the header, table or directory, and pass them to
 * describe. That runs the fingerprint with a test dictionary and a limited purse and returns both
 * the tokens and the macros.
 */
#include "fingerprints/msof.h"

#include <gtest/gtest.h>

#include "core/purse.h"
#include "dictionary/testdictionary.h"
#include "fingerprints/testoffice.h"

using namespace std::string_literals;

namespace {

// The points are chosen to cancel out: a source with both wscript.shell and MsgBox has 100 - 100 =
// 0, which is no hit.
const char* const kDictionary = R"([#Virus-MSOF]
<100>wscript.shell
<100>Lf(
<-100>MsgBox
[#Virus-MSOF-Magic]
no number
0x300905A4D
)";

// What each call may spend, 32 MiB. The tests for costly files rely on exceeding it.
constexpr uint64_t kRoom = 32 << 20;

struct Described {
  std::string fingerprint;
  std::vector<std::string> macros;
};

// The outputs are copied into standard types, so the result doesn't depend on the dictionary or
// the file.
Described describe(const std::string& file, bool strict = true, const char* dictionary = kDictionary) {
  STR fingerprint;
  STRVECT macros;
  const auto dico = testDictionary(dictionary);
  Purse(kRoom).spendOn(
      [&] { AdnFromBlockMSOF(toBlock(file), *dico, "Virus-MSOF", strict, fingerprint, macros); });
  return {fingerprint, {macros.begin(), macros.end()}};
}

std::string fingerprint(const std::string& file, bool strict = true) {
  return describe(file, strict).fingerprint;
}

// Property 1 is reported as Charset and 16 as NC, hence the "Charset=1252:NC=300" in most strings
// below.
const std::string kSummary = testSummary({{1, 1252}, {16, 300}});

TestCompound document() {
  TestCompound file;
  file.stream(u"\5SummaryInformation", kSummary);
  return file;
}

// A document with macros, each in a stream of its name.
std::string withMacros(const std::vector<std::pair<std::string, std::string>>& macros) {
  TestCompound file = document();
  std::vector<std::string> names;
  for (const auto& [name, source] : macros) {
    names.push_back(name);
    file.stream(std::u16string(name.begin(), name.end()), testVbaSource(source));
  }
  // Comes behind the modules' streams, which are found all the same because readMacros starts
  // again at the first entry.
  file.stream(u"_VBA_PROJECT", testVbaProject(names));
  return file.build();
}

TEST(MsofTest, HeadersMustBeSound) {
  const std::string sound = document().build();
  // Each case changes one field of a sound file, so the token shows which check refused it. The
  // eight bytes of the bare signature pass the first two checks because the header is padded with
  // zeros, and then fail at the byte order.
  const struct {
    std::string file;
    const char* token;
  } cases[] = {
      {sound, ":Charset=1252:NC=300:NOMACROFOUND"},
      {"", ":BAD-MAGIC"},
      {"MZ\x90\0\3\0\0\0 program"s, ":BAD-VIRUSMAGIC"},
      {"MZ\x90\0\4\0\0\0 program"s, ":BAD-MAGIC"},
      {sound.substr(0, 8), ":BAD-BO"},
      {std::string(sound).replace(23, 1, "x"), ":BAD-CLSID"},
      {std::string(sound).replace(24, 1, "\x3B"), ":Charset=1252:NC=300:NOMACROFOUND"},
      {std::string(sound).replace(24, 1, "\x3C"), ":BAD-mV3"},
      {std::string(sound).replace(26, 1, "\4"), ":BAD-SectorShift4"},
      {std::string(sound).replace(26, 1, "\5"), ":BAD-MV"},
      {std::string(sound).replace(40, 1, "\1"), ":BAD-NumDS3"},
      {std::string(sound).replace(32, 1, "\7"), ":BAD-MiniSectorShift"},
      {std::string(sound).replace(57, 1, "\x20"), ":BAD-MiniStreamCutoffSize"},
  };
  for (const auto& c : cases) EXPECT_EQ(fingerprint(c.file), std::string("MSOF::Macro") + c.token);
  // Without the section for magic numbers nothing can match.
  EXPECT_EQ(describe("MZ", true, "").fingerprint, "MSOF::Macro:BAD-MAGIC");
}

// Tables and chains that name what isn't there, or themselves.
TEST(MsofTest, DamagedTables) {
  // The stream of 5000 bytes is above the cutoff of 4096, so it lies in ordinary sectors.
  TestCompound large = document();
  large.stream(u"Data", std::string(5000, 'd'));
  const std::string file = large.build();
  // Overwrites a 32-bit number. In the header, 48 is the start of the directory, 60 that of the
  // short sectors' table, 68 that of the lists, 72 their count and 76 the first sector of the
  // table.
  const auto with = [&](size_t at, uint32_t value) { return std::string(file).replace(at, 4, le(value, 4)); };
  const struct {
    std::string file;
    const char* token;
  } cases[] = {
      {with(76, 1000), ":BAD-SAT"},
      {with(72, 0x7FFFFFFF), ":BIG"},
      {with(60, 1000), ":BAD-SSAT"},
      {with(48, 1000), ":BAD-DIR"},
      {with(48, 0xFFFFFFFE), ":BAD-SHORTSTREAM"},
      {with(TestCompound::fatAt(file, 0), 0), ":BAD-DIR"},
  };
  // An empty directory chain is valid in itself; the file then fails because no root entry is
  // found. The last case links sector 0 to itself, a loop that the count in checkChain ends.
  for (const auto& c : cases) EXPECT_EQ(fingerprint(c.file), std::string("MSOF::Macro") + c.token);

  // A list of the table's sectors that goes on with itself, full of the table's first sector.
  std::string endless = with(68, file.size() / 512 - 1);
  // 5000 lists are few enough to pass the first check of the count. The reader must stop because
  // the table has more parts than the file has sectors.
  endless.replace(72, 4, le(5000, 4));
  for (size_t i = 0; i < 127; ++i) endless += le(0, 4);
  endless += le(file.size() / 512 - 1, 4);
  EXPECT_EQ(fingerprint(endless), "MSOF::Macro:BIG");
}

TEST(MsofTest, Summary) {
  const auto withSummary = [](const std::string& summary) {
    return fingerprint(withStream(u"\5SummaryInformation", summary));
  };
  // The values are read as signed: 65001 - 65536 = -535, and 0xFFFFFFFF is -1. Property 2 leaves
  // no trace.
  const std::string unicode = testSummary({{1, 65001}, {2, 7}, {16, 0xFFFFFFFF}});
  EXPECT_EQ(withSummary(unicode), "MSOF::Macro:Charset=-535:NC=-1:NOMACROFOUND");
  EXPECT_EQ(withSummary(testSummary({{16, 5}})), "MSOF::Macro:NC=5:NOMACROFOUND");
  // Section size, count of properties, and a value in front of the list.
  for (const auto& [at, value] : {std::pair(48, 0x20000000), {52, 0x3FFFFFF}, {60, 4}}) {
    EXPECT_EQ(withSummary(std::string(unicode).replace(static_cast<size_t>(at), 4, le(value, 4))),
              "MSOF::Macro:BAD-SUMMARY_P");
  }
  // A missing summary doesn't keep the search for macros from running, and a lenient reader never
  // asks for one.
  EXPECT_EQ(fingerprint(TestCompound().build()), "MSOF::Macro:BAD-SUMMARY_R:NOMACROFOUND");
  EXPECT_EQ(fingerprint(document().build(), false), "MSOF::Macro:NOMACROFOUND");
}

TEST(MsofTest, Macros) {
  const std::string shell = "Set x = CreateObject(\"WScript.Shell\")", box = "MsgBox 1";
  // The word stands in capitals 3000 characters in, to show that case doesn't matter and that long
  // sources are searched beyond their start.
  const std::string large = std::string(3000, 'x') + "LF(" + std::string(61000, 'y');
  const Described macros =
      describe(withMacros({{"One", shell}, {"Two", shell + box}, {"Three", large}, {"Four", "a\0b"s}}));
  // In turn: 100 points, 100 - 100 = 0, 100 for "LF(", and none. The fourth source ends at its
  // zero byte, so only "a" is kept.
  EXPECT_EQ(macros.fingerprint, "MSOF::Macro:Charset=1252:NC=300:SM=0W1:SM=0W0:SM=%W1:SM=0W0");
  EXPECT_EQ(macros.macros, (std::vector<std::string>{shell, shell + box, large, "a"}));

  // Without the section the size is still given, but no rating follows it.
  EXPECT_EQ(describe(withMacros({{"One", shell}}), true, "").fingerprint,
            "MSOF::Macro:Charset=1252:NC=300:SM=0:MACRO-SECTDICO-PRB");
  // An empty source sets the result back, so the last module decides about the final token.
  EXPECT_EQ(fingerprint(withMacros({{"One", shell}, {"Two", ""}})),
            "MSOF::Macro:Charset=1252:NC=300:SM=0W1:NOMACROFOUND");
  // Of 25 listed modules 20 are kept, and each of them matches all 25 streams of the same name.
  EXPECT_EQ(describe(withMacros(std::vector(25, std::pair("Same"s, shell)))).macros.size(), 20u * 25u);
}

TEST(MsofTest, MacrosEndWithTheirStream) {
  // Behind the source, in the same sector, lies what an earlier version left.
  std::string file = withMacros({{"One", "Sub new"}});
  const size_t end = file.find("Sub new") + 7;
  // These five bytes are a valid chunk that unpacks to "ol". If the reader went by whole sectors
  // and not by the declared size, the macro would be "Sub newol".
  file.replace(end, 5, "\2\xB0\0ol"s);
  EXPECT_EQ(describe(file).macros, std::vector<std::string>{"Sub new"});
}

TEST(MsofTest, EndlessMacrosAreCutShort) {
  std::string bomb = "\1";
  // Six bytes that unpack to 4096: a header, a flag byte, the letter z, and a copy of 4095
  // characters from one place back. A stream of about 6 kB thus becomes 4 MB.
  for (int i = 0; i < 1000; ++i) bomb += "\3\xB0\2z\xFC\x0F";
  TestCompound file = document();
  for (int i = 0; i < 50; ++i) file.stream(u"Bomb", bomb);
  // Naming the module twice doubles the work: 50 streams unpacked twice would be about 400 MB.
  file.stream(u"_VBA_PROJECT", testVbaProject({"Bomb", "Bomb"}));
  size_t sum = 0;
  const Described macros = describe(file.build());
  for (const std::string& macro : macros.macros) sum += macro.size();
  EXPECT_LE(sum, kRoom / 8);  // rules search them
  // A source that was cut short counts as a hit although no word of the dictionary is in it.
  EXPECT_TRUE(macros.fingerprint.ends_with("W1:COSTLY")) << macros.fingerprint;
}

TEST(MsofTest, PackagesAndEncryption) {
  const auto describePackage = [](const std::string& package) {
    TestCompound file = document();
    file.stream(u"\1Ole10Native", package);
    const std::string found = fingerprint(file.build());
    // Cuts off the tokens common to all cases, so that just what the package added is compared. A
    // package is no macro, hence the fixed end.
    const size_t start = std::string("MSOF::Macro:Charset=1252:NC=300").size();
    return found.substr(start, found.size() - start - std::string(":NOMACROFOUND").size());
  };
  // Four bytes of length come first. 255 is enough for a bitmap, while the 2 in the third case is
  // not, so "BM" there doesn't stop the search.
  const std::string program = "this program cannot be run in dos mode", name = "\xFF\0\0\0"s;
  std::string wide;
  for (const char c : "PowerShell"s) wide += {c, '\0'};
  EXPECT_EQ(describePackage(name + "xx" + program), ":ExeEmbededGen");
  EXPECT_EQ(describePackage(name + "BM" + program), "");
  EXPECT_EQ(describePackage("\2\0\0\0BM"s + program), ":ExeEmbededGen");
  EXPECT_EQ(describePackage(name + "a.VBS Function()"), ":JSEmbededGen");
  EXPECT_EQ(describePackage(name + "a.js new ActiveXObject"), ":ActiveXEmbededGen");
  EXPECT_EQ(describePackage(name + "a.lnk " + wide + "\0 and more than that"s), ":PowerShellEmbededGen");
  // The shell's name counts with a zero byte behind each letter, as in the case above, but not in
  // plain bytes.
  EXPECT_EQ(describePackage(name + "a.lnk powershell"), "");

  TestCompound locked = document();
  locked.stream(u"encryptionInfo", "x");
  locked.stream(u"One", testVbaSource("Sub"));
  locked.stream(u"_VBA_PROJECT", testVbaProject({"One"}));
  // Encryption ends the scan before the project is reached, so its macro isn't mentioned. The name
  // is compared without regard to case.
  EXPECT_EQ(fingerprint(locked.build()), "MSOF::Macro:Charset=1252:NC=300:CRYPT:NOMACROFOUND");
}

// Thousands of entries that name one long stream are copied and searched again and again.
TEST(MsofTest, SharedStreamsCost) {
  TestCompound large = document();
  large.stream(u"\1Ole10Native", std::string(100000, ' ') + "a.js function");
  for (int i = 0; i < 500; ++i) large.stream(u"\1Ole10Native", "a");
  std::string file = large.build();
  // The eight bytes at 116 are start and size. Copied into the 500 small entries, they make 501
  // reads of 100 kB, about 50 MB against a purse of 32 MiB.
  const std::string entry = file.substr(TestCompound::entryAt(2) + 116, 8);
  for (uint32_t i = 3; i < 503; ++i) file.replace(TestCompound::entryAt(i) + 116, 8, entry);
  const std::string found = fingerprint(file);
  EXPECT_TRUE(found.ends_with(":JSEmbededGen:COSTLY")) << found;
}

// A file that breaks off within a stream.
TEST(MsofTest, LenientReadersKeepWhatThereIs) {
  TestCompound file = document();
  file.stream(u"_VBA_PROJECT", testVbaProject({"One"}));
  file.stream(u"One", testVbaSource(std::string(6000, 'x')));
  std::string bytes = file.build();
  // The last sector of the stream moves to the end of the file, where half of it is missing.
  const auto start = static_cast<uint8_t>(bytes[TestCompound::entryAt(3) + 116]);
  // 6000 letters need 750 flag bytes, one for eight. 6757 / 512 = 13, so the last sector is the
  // 14th of the chain, with 101 bytes in use.
  const auto last = static_cast<uint32_t>(start + (6000 + 750 + 7) / 512);
  // Sector 0 follows the header, so a sector appended to the file has the number size / 512 - 1.
  // The offset of a sector below has the same shift by one.
  const auto moved = static_cast<uint32_t>(bytes.size() / 512 - 1);
  bytes.replace(TestCompound::fatAt(bytes, last - 1), 4, le(moved, 4));
  bytes.replace(TestCompound::fatAt(bytes, moved), 4, le(0xFFFFFFFE, 4));
  bytes += bytes.substr((last + 1) * 512, 50);
  // A strict reader refuses the half sector, and with it the whole stream. The lenient one fills
  // it up with zeros and rates what can be unpacked.
  EXPECT_EQ(fingerprint(bytes, true), "MSOF::Macro:Charset=1252:NC=300:NOMACROFOUND");
  const Described lenient = describe(bytes, false);
  EXPECT_EQ(lenient.fingerprint, "MSOF::Macro:SM=5W0");
}

}  // namespace
