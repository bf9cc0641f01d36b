/*
 * Checks on whole documents how values from several information objects are merged.
 */
#include <gtest/gtest.h>

#include "pdf/testing.h"

namespace {

TEST(PdfMetadata, IsTheFirstUsableValueOfAllTrailers) {
  // The last trailer names an object that doesn't exist, which must do no harm.
  const std::string trailers = "trailer<</Info 1 0 R>>\ntrailer<</Info 2 0 R>>\ntrailer<</Info 9 0 R>>\n";
  const auto document = analysed(
      object(1, "<</Title(first)/Producer(  )/Subject(unread)/Creator 3 0 R/CreationDate(D:2026)>>") +
      object(2, "<</Title(second)/Author<616263>/Producer(x)>>") + object(3, "(referred)") + trailers);
  const pdf_metadata_s& m = document->metadata;
  EXPECT_EQ(m.title, "first");
  EXPECT_EQ(m.author, "abc");
  EXPECT_EQ(m.producer, "x");
  EXPECT_EQ(m.creator, "referred");
  EXPECT_EQ(m.creationDate, "D:2026");
  EXPECT_EQ(m.subject, "");  // its key wants a blank behind it
  // Title, creator and creation date come from object 1, author and producer from object 2.
  EXPECT_EQ(m.count, 5u);
  // With an Encrypt entry in the trailer, not even a plain title is counted.
  EXPECT_EQ(
      analysed(object(1, "<</Title(a)>>") + object(2, "<</V 1>>") + "trailer<</Info 1 0 R/Encrypt 2 0 R>>")
          ->metadata.count,
      0u);
}

}  // namespace
