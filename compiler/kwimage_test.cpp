/*
 * Checks what setupKeywords accepts and refuses, starting from one compiled source. A plain, a
 * packed and a byte-swapped copy must all end up as the same bytes; copies with one damaged spot
 * must be refused, in either byte order where they can be swapped.
 */
#include "compiler/kwimage.h"

#include <gtest/gtest.h>

#include "compiler/qxlzma.h"
#include "compiler/testimage.h"

namespace {

// The first line has two terms and the second two more, four in all. The digests of "Files" have
// no lines, so the lines at index 2 and 3 are those of "Hosts".
const char kSource[] =
    "[Words]\n<&20>cheap pills|tablets > "
    "now\nfree+money\n[$Hosts]\na.example\n<5>b.example\n[*Phones]\n1555\n"
    "[@Files]\nabc\nabd\n[&Lists]\nWords\nHosts\n[#Param]\nversion=1\n";

TQKFILE& header(BLOCK& image) {
  return *reinterpret_cast<TQKFILE*>(image.data());
}

TEST(SetupKeywords, TakesPlainPackedAndSwappedImages) {
  const BLOCK plain = testImage(kSource);
  BLOCK packed = copyOf(plain), foreign = swapped(plain), own = copyOf(plain);
  ASSERT_EQ(QXLZMA::Encode(packed), QXLZMA::kOk);
  for (BLOCK* image : {&own, &packed, &foreign}) {
    const TQKFILE* file = setupKeywords(*image);
    // The image is used in place, so the result must point to the buffer itself.
    EXPECT_EQ(static_cast<const void*>(file), image->data());
    EXPECT_TRUE(image->block().equals(plain.block()));
  }
}

TEST(SetupKeywords, RefusesImagesWithBrokenReferences) {
  // Some values are chosen for sums that would wrap in 32 bits: a name offset of -8u plus 16 would
  // give 8 and seem to lie in the pool.
  const struct {
    const char* what;
    void (*damage)(BLOCK&);
  } cases[] = {
      {"nothing", [](BLOCK& b) { b.empty(); }},
      {"less than a header", [](BLOCK& b) { b.removeEnd(b.length() - 5); }},
      {"magic", [](BLOCK& b) { b.data()[0] = 'X'; }},
      {"header size", [](BLOCK& b) { ++header(b).headerSize; }},
      {"total size", [](BLOCK& b) { --header(b).totalSize; }},
      {"missing end", [](BLOCK& b) { b.removeEnd(1); }},
      {"section count", [](BLOCK& b) { header(b).sectionCount = 0x80000000; }},
      {"table over the header", [](BLOCK& b) { header(b).sectionOffset = 0; }},
      {"pool size", [](BLOCK& b) { ++header(b).poolSize; }},
      {"section name", [](BLOCK& b) { const_cast<TQKSECTION*>(header(b).sections())->nameOffset = -8u; }},
      // Parts that many share make a small image cost gigabytes.
      {"shared text", [](BLOCK& b) { const_cast<TQKLINE*>(header(b).lines())[2].count += 1; }},
      {"shared terms",
       [](BLOCK& b) {
         // Terms 1 to 3 exist, so the span by itself is fine. But the first line has taken two of
         // the four, and three more exceed what is left.
         TQKLINE& line = const_cast<TQKLINE*>(header(b).lines())[1];
         line.first = 1;
         line.count = 3;
       }},
      {"section lines", [](BLOCK& b) { const_cast<TQKSECTION*>(header(b).sections())->lineCount = -1u; }},
      {"shared lines", [](BLOCK& b) { const_cast<TQKSECTION*>(header(b).sections())->lineCount = 3; }},
      {"sort of lines", [](BLOCK& b) { const_cast<TQKSECTION*>(header(b).sections())->kind = kwStrings; }},
      {"line id", [](BLOCK& b) { const_cast<TQKLINE*>(header(b).lines())->id = 1; }},
      {"terms", [](BLOCK& b) { const_cast<TQKLINE*>(header(b).lines())->first = -1u; }},
      {"line text", [](BLOCK& b) { const_cast<TQKLINE*>(header(b).lines())[2].count = header(b).poolSize; }},
      {"alternatives", [](BLOCK& b) { const_cast<TQKTERM*>(header(b).terms())->count = 1000; }},
      {"words", [](BLOCK& b) { const_cast<TQKALT*>(header(b).alternatives())->first = 1000; }},
      {"word text", [](BLOCK& b) { const_cast<TQKWORD*>(header(b).words())->offset = -1u; }},
  };
  const BLOCK plain = testImage(kSource);
  for (const auto& c : cases) {
    // A fresh copy for each case, since both the damage and setupKeywords work in the buffer.
    BLOCK image = copyOf(plain);
    c.damage(image);
    // Made before setupKeywords gets to change `image`. Images too short for a header, and the one
    // with the huge section count, aren't swapped; an empty block takes their place and has to be
    // refused too.
    BLOCK foreign =
        image.length() > sizeof(TQKFILE) && header(image).sectionCount < 100 ? swapped(image) : BLOCK();
    EXPECT_FALSE(setupKeywords(image)) << c.what;
    EXPECT_FALSE(setupKeywords(foreign)) << c.what;
  }
}

}  // namespace
