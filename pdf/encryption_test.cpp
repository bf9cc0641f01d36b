/*
 * Checks two results of the encryption step on small documents: the flag that names the algorithm
 * or the reason it is unknown, and the number of streams counted as encrypted.
 */
#include <gtest/gtest.h>

#include "pdf/testing.h"

namespace {

TEST(PdfEncryption, IsClassified) {
  const std::string trailer = "trailer<</Encrypt 1 0 R>>";
  const struct {
    std::string text;
    PdfFlag flag;
  } cases[] = {
      {object(1, "<</V 1>>") + trailer, PdfFlag::rc4With40Bits},
      {object(1, "<</Filter/Standard/V 2/R 3>>") + trailer, PdfFlag::rc4With40To128Bits},
      {object(1, "<</V 4/CF<</StdCF<</CFM/None>>>>>>") + trailer, PdfFlag::aesWith128Bits},
      {object(1, "<</V 5>>") + streamObject(2, "/Type/XRef/Encrypt 1 0 R", "ab"), PdfFlag::aesWith256Bits},
      {object(1, "<</V 3>>") + trailer, PdfFlag::unknownAlgorithmEncryption},
      {object(1, "<</R 3>>") + trailer, PdfFlag::unknownAlgorithmEncryption},
      {object(1, "5") + trailer, PdfFlag::encryptionParametersMissing},
      {trailer, PdfFlag::objectLookupNotFound},
  };
  for (const auto& c : cases) {
    const auto document = analysed(c.text);
    EXPECT_TRUE(document->flags.has(PdfFlag::encryptedFile));
    // Compares with the flags of all cases, so a second, wrong flag is noticed too. Flags are
    // compared, not cases, because V 3 and a missing V share one.
    for (const auto& other : cases)
      EXPECT_EQ(document->flags.has(other.flag), other.flag == c.flag)
          << c.text << static_cast<int>(other.flag);
  }
}

TEST(PdfEncryption, LeavesNothingThatCanBeRead) {
  // "abcd" can't be unpacked as Flate data, while the other stream can.
  const std::string encrypted = streamObject(2, "/Filter/Fl", "abcd"),
                    plain = streamObject(3, "/Filter/Fl", deflated("a"));
  // The first two cases have parameters, in an object or in the trailer itself. The others give 0:
  // one readable stream speaks against encryption of the whole, object 1 is missing, or the
  // keyword stands in an ordinary object.
  const struct {
    std::string text;
    uint32_t streams;
  } cases[] = {
      {object(1, "<</V 2>>") + "trailer<</Encrypt 1 0 R>>" + encrypted, 1},
      {"trailer<</Encrypt <</V 2>>>>" + encrypted, 1},
      {object(1, "<</V 2>>") + "trailer<</Encrypt 1 0 R>>" + encrypted + plain, 0},
      {"trailer<</Encrypt 1 0 R>>" + encrypted, 0},
      {object(1, "<</Encrypt 1 0 R>>") + encrypted, 0},
  };
  for (const auto& c : cases) EXPECT_EQ(analysed(c.text)->encryptedStreams, c.streams) << c.text;
}

}  // namespace
