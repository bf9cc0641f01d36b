/*
 * Builds small ZIP, RAR, TAR and 7z archives byte by byte and checks which member names and
 * extensions a mail part tells for them. The helpers at the top write headers with filler in
 * fields that the tests don't look at. An archive travels through mailWith into a base64
 * attachment and from there through listing, which runs the parsers on it and returns the part's
 * archiveListing. The larger tests are tables of archives with the extensions expected of each, in
 * order and with repeats. Tests of cost run the parsers inside a Purse and expect spendOn to
 * answer false.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <numeric>

#include "core/block.h"
#include "core/purse.h"
#include "mime/testmail.h"
#include "toolkit/testzip.h"

namespace {

using namespace std::string_literals;

// Writes the lowest byte first, as ZIP, RAR 4 and gzip store numbers: number(256, 2) gives the
// bytes 0 and 1.
std::string number(uint32_t value, int bytes) {
  std::string s;
  for (; bytes--; value >>= 8) s += static_cast<char>(value);
  return s;
}

// A local file header of 30 bytes, then name, extra field and data. Nothing packs the data for
// another method; the method only decides the flag, "0" or "1", in front of the listed name.
std::string zipMember(const std::string& name, const std::string& data, int method = 0, int flags = 0,
                      const std::string& extra = "ex") {
  return "PK\3\4\24\0"s + number(flags, 2) + number(method, 2) + std::string(8, 'x') +
         number(data.size(), 4) + "size" + number(name.size(), 2) + number(extra.size(), 2) + name + extra +
         data;
}

// A RAR 4 file block. The fixed fields take 32 bytes, so the header size is 32 plus the name's
// length; the length of the name stands at offset 26. Tests patch byte 4, the high byte of the
// flags, which is 0x80 here for data behind the header.
std::string rarFile(const std::string& name, const std::string& data) {
  return "cc\x74\0\x80"s + number(32 + name.size(), 2) + number(data.size(), 4) + std::string(15, 'x') +
         number(name.size(), 2) + "attr" + name + data;
}

// The size field begins at offset 124, so the name must not be longer than that. No checksum is
// written: such a header is taken only where the sizes before it lead to it, or at the start of a
// file whose kind is already TAR.
std::string tarFile(const std::string& name, const std::string& size, size_t dataRecords) {
  std::string record = name + std::string(124 - name.size(), '\0') + size;
  record.resize(512 * (1 + dataRecords));
  return record;
}

// With its checksum, as old programs add bytes: those above 127 are negative.
std::string summed(std::string file) {
  file.replace(148, 8, 8, ' ');
  const int sum = std::accumulate(file.begin(), file.begin() + 512, 0,
                                  [](int all, char c) { return all + static_cast<signed char>(c); });
  std::string digits;
  // Six octal digits are enough for 512 signed bytes, at most 65024 or 177000 in octal. The last
  // two of the eight blanks remain and end the number.
  for (int shift = 15; shift >= 0; shift -= 3) digits += static_cast<char>('0' + (sum >> shift & 7));
  return file.replace(148, 6, digits);
}

std::string gzipped(const std::string& data) {
  // Of the zlib stream only the raw deflate data is wanted, so its two bytes of header and four of
  // checksum go. The gzip frame brings its own header, CRC and length.
  const std::string zlib = deflated(data);
  const auto sum = crc32(0, reinterpret_cast<const Bytef*>(data.data()), static_cast<uInt>(data.size()));
  return "\x1F\x8B\x08\0\0\0\0\0\0\3"s + zlib.substr(2, zlib.size() - 6) + number(sum, 4) +
         number(data.size(), 4);
}

std::string mailWith(const std::string& fileName, const std::string& content) {
  BLOCK bytes;
  bytes.add(toBlock(content));
  const BLOCK encoded = bytes.encode64();
  return "Content-Type: application/x; name=\"" + fileName +
         "\"\r\nContent-Transfer-Encoding: base64\r\n\r\n" + std::string(encoded.block().view());
}

// Runs the parsers one after the other; those for another kind of file return without adding
// anything. Extensions are appended, each with a blank behind it, so a string that is used again
// must be cleared first.
std::string listing(const std::string& fileName, const std::string& content,
                    std::string* extensions = nullptr) {
  TestMail mail(mailWith(fileName, content));
  mail->parseZipPart();
  mail->parseTarPart();
  mail->parse7ZipPart();
  if (extensions)
    for (const TBLOCK extension : mail->memberExtensions) *extensions += std::string(extension.view()) + ' ';
  return mail->archiveListing;
}

TEST(ArchiveNames, Zip) {
  std::string extensions;
  // The colon of the file name and the comma of a member become '_', since both separate parts of
  // the listing. A name with a zero byte is listed twice, cut there and whole.
  EXPECT_EQ(listing("a:x.zip",
                    "PK00" + zipMember("a.txt", "data") + zipMember("b/c,\0d.exe"s, "", 8) +
                        zipMember("README", ""),
                    &extensions),
            "@a_x.zip:0a.txt,1b/c_,1b/c_\xA7"
            "d.exe,0README");
  // Entries without a dot count whole, with the flag in front, hence "1b/c_" and "0README".
  EXPECT_EQ(extensions, "txt 1b/c_ exe 0README ");

  EXPECT_EQ(listing("x.zip", zipMember("a.txt", "", 0, 0x10)), "@x.zip:0a.txt");
  EXPECT_EQ(listing("x.zip", "PK"), "@x.zip:");
  const std::string longName = zipMember("a.txt", "");
  // The second header is cut after 33 bytes, three into its name of five, so it adds no member.
  EXPECT_EQ(listing("x.zip", longName + longName.substr(0, 33)), "@x.zip:0a.txt");

  // The directory at the end counts, wherever the members stand.
  const auto directory = [](std::initializer_list<const char*> names) {
    // Headers of 46 bytes with method 8, hence the flag "1", then an end record whose offset stays
    // 0 even when members stand in front.
    std::string headers;
    for (const std::string name : names)
      headers += "PK\1\2" + std::string(6, '\0') + number(8, 2) + std::string(16, '\0') +
                 number(name.size(), 2) + std::string(16, '\0') + name;
    return headers + "PK\5\6" + std::string(4, '\0') + number(names.size(), 2) + number(names.size(), 2) +
           number(headers.size(), 4) + std::string(6, '\0');
  };
  EXPECT_EQ(listing("x.zip", "x" + zipMember("a.txt", "", 0, 0x10) + directory({"a.txt", "b.exe"})),
            "@x.zip:1a.txt,1b.exe,0a.txt");
  // Twenty names are listed and three are left over. Of those "b.exe" adds "exe", "c.exe" repeats
  // it and "a" is known from the listed ones, so just one extension follows the twenty.
  extensions.clear();
  listing("x.zip", directory({"a", "a", "a", "a", "a", "a", "a", "a", "a",     "a",     "a", "a",
                              "a", "a", "a", "a", "a", "a", "a", "a", "b.exe", "c.exe", "a"}),
          &extensions);
  EXPECT_EQ(extensions.substr(18 * 3), "1a 1a exe ");

  EXPECT_EQ(listing("x.zip", zipMember("a.exe", "MZ") + directory({"b.txt"})), "@x.zip:1b.txt,1a.exe");

  std::string many;
  for (int i = 0; i < 25; ++i) many += zipMember("a.b", "");
  extensions.clear();
  listing("x.zip", many, &extensions);
  EXPECT_EQ(extensions.size(), 20u * 2);
}

TEST(ArchiveNames, Rar) {
  const std::string head = "Rar!\x1A\7\0"s, archive = head + "cc\x73\0\0\x0D\0"s + std::string(6, '\0');
  std::string extensions;
  EXPECT_EQ(listing("x.rar", archive + rarFile("a.txt", "data") + rarFile("b.exe", ""), &extensions),
            "!x.rar:1a.txt,1b.exe");
  EXPECT_EQ(extensions, "txt exe ");
  // The length 256 is stored as the bytes 0 and 1, so a reader of only the low byte would find an
  // empty name.
  const std::string longName(256, 'a');
  EXPECT_EQ(listing("x.rar", archive + rarFile(longName, "") + rarFile("b", "")),
            "!x.rar:1" + longName + ",1b");
  EXPECT_EQ(listing("x.rar", head + "cc\x74\0\x80\xFF\xFF\xFF"s), "!x.rar:");  // ends inside a block header
  EXPECT_EQ(listing("x.rar", archive + rarFile("", "").substr(0, 31)), "!x.rar:");

  // Each block claims 12 bytes, but its name length is read at offset 26, in the third block from
  // there: 0x74, or 116. Names thus overlap, and nearly a thousand of them at 400 + 16 * 116 =
  // 2256 each cost far more than the 1 << 20 in the purse.
  std::string overlapping;
  for (int i = 0; i < 1000; ++i) overlapping += "cc\x74\0\0\x0C\0\0\0\0\0\0"s;
  EXPECT_FALSE(Purse(1 << 20).spendOn([&] { listing("x.rar", head + overlapping); }));
}

TEST(ArchiveNames, Rar5) {
  const auto block = [](const std::string& fields, const std::string& data = "") {
    return "crc_" + std::string(1, static_cast<char>(fields.size())) + fields + data;
  };
  const std::string head = "Rar!\x1A\7\1\0"s + block("\1\0\0"s);
  // The first file has data, a time and a checksum to skip, and a size in two bytes: 0x80 0x01 is
  // 128. The second has the flag for an extra area instead, whose length is one more number before
  // the file's own fields.
  EXPECT_EQ(listing("x.rar", head + block("\2\2\4\6\x80\1\0timecrc_\0\0\5a.txt"s, "data") +
                                 block("\2\1\0\0\0\0\0\0\5b.exe"s) + block("\5\0\0"s)),
            "!x.rar:1a.txt,1b.exe");
  // A name of 127 bytes doesn't fit its header, so that block is passed over. In the next one no
  // byte ends the number, which is given up after ten bytes and stops the reading.
  EXPECT_EQ(listing("x.rar", head + block("\2\0\0\0\0\0\0\x7F"s) + block(std::string(20, '\xFF'))),
            "!x.rar:");
}

TEST(ArchiveNames, Tar) {
  // A record is read only once more bytes follow it, so this one is needed for the last member to
  // count. The size 1750 is octal for 1000 bytes, two records; a negative size counts as none.
  const std::string end(512, '\0');
  EXPECT_EQ(listing("x.tar", tarFile("a", "00000001750", 2) + tarFile("b,c", "-0000000007", 0) +
                                 tarFile("d", "0", 0) + end),
            "!x.tar:a,b_c,d");
  // A size that would wrap 32 bits.
  EXPECT_EQ(listing("x.tar", tarFile("", "37777777000", 0) + tarFile("b", "0", 0) + end), "!x.tar:");
  // And 64 bits.
  EXPECT_EQ(listing("x.tar", tarFile("", "\x80" + std::string(3, '\0') + std::string(6, '\xFF') + "\xFE", 0) +
                                 tarFile("b", "0", 0) + end),
            "!x.tar:");
  EXPECT_EQ(listing("x.tar", "short"), "");
}

// All members count, whatever stands before them.
TEST(ArchiveNames, TarExtensions) {
  const auto typed = [](std::string file, char type) { return file.replace(156, 1, 1, type); };
  const auto with = [](std::string file, const std::string& data) {
    return file.replace(512, data.size(), data);
  };
  const std::string program = tarFile("b.exe", "0", 0), end(512, '\0');
  std::string many;
  for (int i = 0; i < 21; ++i) many += tarFile("a.txt", "0", 0);
  // Sizes are octal: "11" covers "long.exe" and its zero, "32" the 17 + 9 bytes of the two pax
  // lines. There size=1 replaces the header's 0, so one record is skipped before "c.js". The
  // binary size ends in the bytes 2 and 0, which is 512. A link has no data whatever its size
  // says, and the target in a 'K' record is no member.
  const struct {
    std::string archive, extensions;
  } cases[] = {
      {many + program,
       "txt txt txt txt txt txt txt txt txt txt txt txt txt txt txt txt txt txt txt txt exe "},
      {typed(with(tarFile("././@LongLink", "11", 1), "long.exe"), 'L') + tarFile("long", "0", 0), "exe "},
      {typed(with(tarFile("././@LongLink", "11", 1), "link.txt"), 'K') + tarFile("a.exe", "0", 0), "exe "},
      {typed(with(tarFile("PaxHeader", "32", 1), "17 path=long.exe\n9 size=1\n"), 'x') +
           tarFile("l", "0", 1) + tarFile("c.js", "0", 0),
       "exe js "},
      {tarFile("a.txt", "\x80" + std::string(9, '\0') + "\2", 1) + program, "txt exe "},
      {tarFile("a.txt", "   1000 ", 1) + program, "txt exe "},
      {typed(tarFile("a.txt", "7777", 0), '2') + program, "txt exe "},
      {tarFile("js", "0", 0) + tarFile("b.exe. ", "0", 0), "exe "},
  };
  for (const auto& c : cases) {
    std::string extensions;
    listing("x.tar", c.archive + end, &extensions);
    EXPECT_EQ(extensions, c.extensions);
  }
}

TEST(ArchiveNames, SevenZip) {
  // The fallback starts two bytes behind the last \x11, past the size, and stops at the first
  // double zero, so only "a," is told, with its comma replaced.
  EXPECT_EQ(listing("x.7z", "7z\x11zz\x11\x0D\0a\0,\0\0\0c\0d\0\0\0"s), "!x.7z:a_");
  EXPECT_EQ(listing("x.7z", "7zz\x11"s), "");
}

// Programs differ in what they go by: each name counts.
TEST(ArchiveNames, AllThatProgramsShow) {
  const auto typed = [](std::string file, char type) { return file.replace(156, 1, 1, type); };
  // 777 is octal for 511 bytes, which keeps the lines within one record. The zeros behind them
  // read as a line of length 0 and end the loop.
  const auto pax = [&](const std::string& lines, char type = 'x') {
    return typed(tarFile("p", "0000777", 1), type).replace(512, lines.size(), lines);
  };
  const std::string end(512, '\0'), program = tarFile("b.exe", "0", 0), text = tarFile("a.txt", "0", 0);
  const std::string tar = summed(text) + summed(program) + end;
  // The extra field that holds a name in UTF-8: its length 10 is one byte of version, four of
  // checksum and five of name.
  const std::string path = "\x75\x70\x0A\0\1sums"s + "b.exe";
  const std::string end64 =
      "PK\6\6" + std::string(28, '\0') + number(1, 4) + std::string(4, '\0') + "size" + std::string(4, '\0');
  // With the flag for large files eight more bytes of sizes precede the name. Here they are the
  // first eight of the 13 bytes given as name, so the case below sets the name's length to 5.
  const std::string rar = "Rar!\x1A\7\0"s, large = rarFile(std::string(8, '\0') + "b.exe", "");
  // In the RAR run, 0xC0 asks first for a copy: two letters of "b.txe", then "exe" byte by byte,
  // make "b.exe". The wrong size 7777 claims eight records, yet the program among them is found by
  // its checksum. Where a pax or long name doesn't begin with the header's own name, both are
  // told.
  const struct {
    const char* what;
    std::string name, archive, extensions;
  } cases[] = {
      {"Unicode path", "x.zip", zipMember("a.txt", "", 0, 0, path), "txt exe "},
      {"RAR for large files", "x.rar", rar + std::string(large).replace(4, 1, "\x81").replace(26, 1, "\5"),
       "exe "},
      {"RAR with a Unicode name", "x.rar", rar + rarFile("a.txt\0\0\0b.ex\0e"s, "").replace(4, 1, "\x82"),
       "txt exe "},
      {"RAR with a run of its plain name", "x.rar",
       rar + rarFile("b.txe\0\0\xC0\0exe"s, "").replace(4, 1, "\x82"), "txe exe "},
      {"RAR without the flag for data", "x.rar",
       rar + rarFile("a.txt", "data").replace(4, 1, 1, '\0') + rarFile("b.exe", ""), "txt exe "},
      {"something before a RAR", "x.rar", "junk" + rar + rarFile("b.exe", ""), "exe "},
      {"secret names of RAR", "x.rar", rar + "cc\x73\x80\0\x0D\0"s + std::string(6, '\0'), "secret "},
      {"and of RAR 5", "x.rar", "Rar!\x1A\7\1\0crc_\2\4\0"s, "secret "},
      {"and of 7z", "x.7z",
       "7z\xBC\xAF\x27\x1C\0\4sums\1\0\0\0\0\0\0\0\x17\0\0\0\0\0\0\0sums-"s +
           "\x17\6\0\1\x09\1\0\7\x0B\1\0\1\4\6\xF1\7\1\x0C\1\0\0\0\0"s,
       "secret "},
      {"older pax", "x.tar", pax("14 path=b.exe\n", 'X') + text + end, "exe txt "},
      {"pax for all", "x.tar", pax("14 path=b.exe\n", 'g') + text + end, "exe txt "},
      {"pax and a long name", "x.tar",
       pax("14 path=b.exe\n") + typed(tarFile("l", "5", 1), 'L').replace(512, 5, "a.txt") + text + end,
       "exe txt "},
      {"sparse file", "x.tar", pax(" 26 GNU.sparse.name=b.exe\n") + text + end, "exe txt "},
      {"wrong size", "x.tar", tarFile("a.txt", "7777", 0) + summed(program) + end, "txt exe "},
      {"packed", "x.tar", gzipped(tar), "txt exe "},
      {"signed checksum", "x.gz", gzipped(summed(tarFile("\xE9.txt", "0", 0)) + program + end), "txt exe "},
      {"packed in pieces", "x.tar", gzipped(tar.substr(0, 600)) + gzipped(tar.substr(600)), "txt exe "},
      {"packed alone", "b.exe.gz", gzipped("MZ"), "exe gz "},
      {"archive in an archive", "x.zip",
       testZip({{"a.txt", "x"}, {"b.zip", testZip({{"c.zip", testZip({{"d.exe", "MZ"}}).bytes}}).bytes}})
           .bytes,
       "txt zip exe "},
  };
  for (const auto& c : cases) {
    std::string extensions;
    listing(c.name, c.archive, &extensions);
    EXPECT_EQ(extensions, c.extensions) << c.what;
  }
}

TEST(ArchiveNames, AreToldThoughTheRestCostsTooMuch) {
  const std::string tar = summed(tarFile("b.exe", "0", 0)) + std::string(1'000'000, '\0');
  TestMail mail(mailWith("x.tar", gzipped(tar)));
  // The zeros behind the header use up the purse while they are unpacked; the name found by then
  // is listed before the exception goes on.
  EXPECT_FALSE(Purse(1'000'000).spendOn([&] { mail->parseTarPart(); }));
  EXPECT_EQ(mail->archiveListing, "!x.tar:b.exe");

  const std::string secret = "7z\xBC\xAF\x27\x1C\0\4sums\0\0\0\0\0\0\0\0\x05\0\0\0\0\0\0\0sums\1\5\1\x11\0"s;
  TestMail other(mailWith("x.7z", secret));
  EXPECT_FALSE(Purse(20).spendOn([&] { other->parse7ZipPart(); }));
  EXPECT_EQ(other->archiveListing, "!x.7z:?.secret");
}

TEST(ArchiveNames, OtherFilesHaveNone) {
  EXPECT_EQ(listing("x.txt", "plain text"), "");
}

}  // namespace
