#include "toolkit/sevenzip.h"

#include <gmock/gmock.h>

#include "core/block.h"
#include "toolkit/purse.h"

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

TEST(SevenZip, NamesAreThoseOfTheHeader) {
  for (const std::string& archive : {packed, packed2, plain, packed + "junk"})
    EXPECT_THAT(sevenZipNames(archive), Optional(ElementsAre("a.txt", "b.exe", "readme")));
  EXPECT_THAT(sevenZipNames(""), Optional(IsEmpty()));
}

// Whatever is overwritten, nothing is read outside the data, and nothing takes long.
TEST(SevenZip, SurvivesAnyByte) {
  for (const std::string& archive : {packed, packed2, plain}) {
    for (size_t i = 0; i < archive.size(); ++i) {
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
