/*
 * Checks sevenZipNames on three whole archives in Base64 and on others put together byte by byte.
 * Those grow in layers: kNamesHeader is a plain header with the single name b.exe, packedBy
 * describes a packed form of it in a second header, and archiveOf sets the fixed first 32 bytes
 * before data and header. The tests vary the coders, their number, the lists of names and single
 * bytes.
 */
#include "toolkit/sevenzip.h"

#include <bzlib.h>
#include <gmock/gmock.h>

#include "core/block.h"
#include "core/purse.h"
#include "core/testing.h"
#include "toolkit/testing.h"

using namespace std::string_literals;

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Optional;

std::string decoded(const char* base64) {
  BLOCK bytes;
  bytes.add(toBlock(base64));
  return std::string(bytes.decode64().block().view());
}

// Each holds a.txt, b.exe and readme; the headers of two are packed, by LZMA and by LZMA2.
const std::string packed = decoded(
    "N3q8ryccAARbaoAoegAAAAAAAAAhAAAAAAAAAAR77QABAAh0ZXh0Ck1aeAoAAACBMweuD86xsaEJKq7TqoUmKBP7lbR8JWmm"
    "cr5IuFi/afHG/sLBCUrG4JgvZnq1H7h6Uwz6wSx4qnsVZlM1diw052plAo/Uptt1kg3Fmk/uhpgMEuJ6Jsm1kv5f9/odOfGl"
    "8cElfp9segAAABcGDQEJbQAHCwEAASMDAQEFXQAQAAAMgJoKAYvFNpgAAA==");
const std::string packed2 = decoded(
    "N3q8ryccAAQYWYAuhgAAAAAAAAAVAAAAAAAAAMDMNmUBAAd0ZXh0TVp4cgDgAJkAcl0AAIEzB64PzpwGxQkqrtOqhSYoExi7"
    "Az+FVeuSPQsw/kvM8G1hg6JPOpVUJmOcKUZmxpuC8O8iRHNHQK9xUyt8/3zvQ4tJ4gSmjJjo9oO9+JglvFgTXR9sJ22mv3hZ"
    "ydLGzAhxgtJsAPKIWAPbD8tEAAAAABcGDAEJegAHCwEAASEhARgMgJoAAA==");
const std::string plain = decoded(
    "N3q8ryccAATPGJjlDQAAAAAAAACaAAAAAAAAAIvFNpgBAAh0ZXh0Ck1aeAoAAQQGAAEJDQAHCwEAASEhAQAMCQAIDQMJBQIK"
    "ASfa7Dddm7CPHwjqRgAABQMZDwAAAAAAAAAAAAAAAAAAABEnAGEALgB0AHgAdAAAAGIALgBlAHgAZQAAAHIAZQBhAGQAbQBl"
    "AAAAGQQAAAAAFBoBAK7kyB9Vk90BruTIH1WT3QGu5MgfVZPdARUOAQAggKSBIICkgSCApIEAAA==");

const std::string kNames = "b\0.\0e\0x\0e\0\0\0"s;
// The record of type 0x19 and size 5 holds E8 and four zeros, a call in x86 code, so the filter
// changes bytes that are no part of a name. The size 0x0D counts a zero byte and the 12 bytes of
// kNames; it must change with them.
const std::string kNamesHeader = "\1\5\1\x19\5\xE8\0\0\0\0\x11\x0D\0"s + kNames + "\0\0"s;

TEST(SevenZip, NamesAreThoseOfTheHeader) {
  for (const std::string& archive : {packed, packed2, plain, packed + "junk"})
    EXPECT_THAT(sevenZipNames(archive), Optional(ElementsAre("a.txt", "b.exe", "readme")));
  EXPECT_THAT(sevenZipNames(""), Optional(IsEmpty()));
}

// The longest form of a number in a header, which fits any value: 27 is FF 1B and seven zeros.
std::string number(uint64_t value) {
  return '\xFF' + le(value, 8);
}

// The header's offset and size stand at bytes 12 and 20. The offset counts from byte 32, where
// `data` begins, so it equals data.size().
std::string archiveOf(const std::string& data, const std::string& header) {
  return "7z\xBC\xAF\x27\x1C\0\4sums"s + le(data.size(), 8) + le(header.size(), 8) + "sums" + data + header;
}

// An archive whose header, which names b.exe, is packed by `coders`.
std::string packedBy(const std::string& coders, const std::string& packed, size_t outputs = 1) {
  std::string sizes;
  while (outputs--) sizes += number(kNamesHeader.size());
  return archiveOf(packed, "\x17\6\0\1\x09"s + number(packed.size()) + "\0\7\x0B\1\0"s + coders + '\x0C' +
                               sizes + "\0\0"s);
}

// `size` goes in as the room there is and comes back as the length used.
std::string bzip2(std::string data) {
  std::string packed(1000, '\0');
  auto size = static_cast<unsigned>(packed.size());
  BZ2_bzBuffToBuffCompress(packed.data(), &size, data.data(), static_cast<unsigned>(data.size()), 1, 0, 0);
  return packed.substr(0, size);
}

TEST(SevenZip, HeadersMayBePackedInManyWays) {
  const std::string zlib = deflated(kNamesHeader), raw = zlib.substr(2, zlib.size() - 6);
  const std::string names = kNamesHeader.substr(kNamesHeader.size() - kNames.size() - 2, kNames.size());
  // Coders are written as their count, then for each the length of its id and the id, then pairs
  // of an input and the output that feeds it. "\2\1\4\3\4\1\x08\0\1" is two coders, 04 and 04 01
  // 08, with input 0 fed by output 1.
  const struct {
    const char* what;
    std::string archive;
  } cases[] = {
      {"copied", packedBy("\1\1\0"s, kNamesHeader)},
      {"deflated", packedBy("\1\3\4\1\x08", raw)},
      {"by bzip2", packedBy("\1\3\4\2\2", bzip2(kNamesHeader))},
      // The call at its start was moved by the filter for programs.
      {"filtered", packedBy("\2\4\3\3\1\3\1\0\0\1"s, kNamesHeader, 2)},
      {"filtered and deflated", packedBy("\2\1\4\3\4\1\x08\0\1"s, raw, 2)},
      {"names beside it",
       archiveOf(names, "\1\3\6\0\1\x09"s + number(names.size()) + "\0\7\x0B\1\0\1\1\0\x0C"s +
                            number(names.size()) + "\0\0\5\1\x11\2\1\0\0\0"s)},
      {"never finished", packedBy("\1\1\0"s, kNamesHeader).replace(12, 16, 16, '\0')},
  };
  // The unfinished archive has zeros for the header's offset and size, bytes 12 to 27, and must
  // still give its name.
  for (const auto& c : cases) EXPECT_THAT(sevenZipNames(c.archive), Optional(ElementsAre("b.exe"))) << c.what;
  EXPECT_EQ(sevenZipNames(packedBy("\1\4\6\xF1\7\1", kNamesHeader)), std::nullopt);  // encrypted
}

// Most programs show the last.
TEST(SevenZip, AllListsOfNamesCount) {
  const std::string list = "\x11\5\0a\0\0\0"s;
  // The new list goes in before that of b.exe, yet "a" is expected behind it: the last list comes
  // first.
  const std::string two = std::string(kNamesHeader).insert(kNamesHeader.find('\x11'), list);
  EXPECT_THAT(sevenZipNames(archiveOf("", two)), Optional(ElementsAre("b.exe", "a")));
}

// Each coder takes what the next one gives.
TEST(SevenZip, HeadersMayHaveManyCoders) {
  constexpr uint64_t kCount = 100'000;
  std::string coders = number(kCount) + copies("\1\0"s, kCount);
  // Input i takes output i + 1, so the last coder reads the packed data and output 0 is the
  // header. Going through all pairs for each coder would take some 10^10 steps.
  for (uint64_t i = 0; i + 1 < kCount; ++i) coders += number(i) + number(i + 1);
  const std::string archive = packedBy(coders, kNamesHeader, kCount);
  EXPECT_LT(secondsFor([&] { EXPECT_THAT(sevenZipNames(archive), Optional(ElementsAre("b.exe"))); }), 2);
}

// Whatever is overwritten, nothing is read outside the data, and nothing takes long.
TEST(SevenZip, SurvivesAnyByte) {
  for (const std::string& archive : {packed, packed2, plain}) {
    for (size_t i = 0; i < archive.size(); ++i) {
      // What the calls return is ignored, so an archive may also use up its purse.
      Purse(1 << 20).spendOn([&] { sevenZipNames(archive.substr(0, i)); });
      for (const char byte : {'\0', '\1', '\x17', '\x7F', '\xFF'}) {
        std::string damaged = archive;
        damaged[i] = byte;
        Purse(1 << 20).spendOn([&] { sevenZipNames(damaged); });
      }
    }
  }
}

}  // namespace
