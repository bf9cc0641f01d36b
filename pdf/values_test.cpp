/*
 * Tests the readers of values on one small document, scanned afresh for each test. Its object 3
 * exists three times, as a string, a dictionary and another string, which shows which of them each
 * reader picks. Most tests wrap a reader in a lambda with a fixed key and vary only the text.
 */
#include "pdf/values.h"

#include <gmock/gmock.h>

#include "pdf/steps.h"
#include "pdf/testing.h"

namespace {

using testing::ElementsAre;

class PdfValues : public testing::Test {
 protected:
  PdfValues() {
    // The objects have to be scanned before one can be looked up. Object 1 then plays the one
    // whose text is read, so "1 0 R" refers to itself.
    scan_objects(document);
    self = document_get_object(document, {1, 0}, PdfWanted::anything);
  }
  pdf_document_s document = documentOf(
      "1 0 obj <</A 1>> endobj 2 0 obj 42 endobj 3 0 obj (one) endobj 3 0 obj <</B 2>> endobj"
      " 3 0 obj (two) endobj 4 0 obj [7 8] endobj 5 0 obj <</C 3>> stream\ndata\nendstream endobj");
  pdf_object_s* self;
};

TEST_F(PdfValues, Numbers) {
  const auto read = [&](std::string_view text) {
    return document_extract_int_value(&document, self, text, PdfPattern::countToken);
  };
  EXPECT_EQ(read("/Count 12"), 12u);
  EXPECT_EQ(read("/Count 2 0 R"), 42u);
  // The key inside the string doesn't count, and a number too large is held at 2147483647, the
  // highest signed 32-bit value.
  EXPECT_EQ(read("/T(/Count 1)/Count 9999999999"), 2147483647u);
  EXPECT_EQ(read("/Count /No /Count 3"), 3u);
  EXPECT_EQ(read("/T(/Count 1"), std::nullopt);
  EXPECT_EQ(read("/Count 1 0 R /Count 3"), 3u);  // the object itself
  EXPECT_EQ(read("/Count 3 0 R"), std::nullopt);
  // Has to stand before the next read, which sets the flag: a reference to itself and an object of
  // the wrong form leave it clear.
  EXPECT_FALSE(document.flags.has(PdfFlag::objectLookupNotFound));
  EXPECT_EQ(read("/Count 5 0 R"), std::nullopt);  // no plain object
  EXPECT_TRUE(document.flags.has(PdfFlag::objectLookupNotFound));

  const auto readAll = [&](std::string_view text) {
    return document_extract_int_values(&document, self, text, PdfPattern::wToken).value();
  };
  EXPECT_THAT(readAll("/W[1 20 3]"), ElementsAre(1, 20, 3));
  EXPECT_THAT(readAll("/W 5"), ElementsAre(5));
  EXPECT_THAT(readAll("/W 4 0 R"), ElementsAre(7, 8));
}

TEST_F(PdfValues, StringsAndNames) {
  const auto read = [&](std::string_view text) {
    return document_extract_string_value(&document, self, text, PdfPattern::fToken);
  };
  EXPECT_EQ(read("/F (a(b)\\))"), "a(b)\\)");
  EXPECT_EQ(read("/F 3 0 R"), "one");
  EXPECT_EQ(read("/F( )/F(a)"), "a");
  EXPECT_EQ(read("/F(a"), std::nullopt);
  // The first value doesn't begin with a slash, so name() gives nothing there and the second
  // occurrence is read.
  EXPECT_EQ(
      document_extract_name_value(nullptr, nullptr, "/Version x1.2/Version /1.7", PdfPattern::versionToken,
                                  [](PdfCursor value) { return value.name(); }),
      "1.7");
  EXPECT_EQ(document_extract_array_value("/Kids 5/Kids [1 0 R ]x", PdfPattern::tokenKids), "[1 0 R ]");
  // A long array has to come back whole: 1000 times 6 bytes and two brackets make 6002.
  const std::string many = "[" + copies("1 0 R ", 1000) + "]";
  EXPECT_EQ(document_extract_array_value("/Kids" + many, PdfPattern::tokenKids)->size(), many.size());
}

TEST_F(PdfValues, Dictionaries) {
  const auto read = [&](std::string_view text) {
    return document_extract_dict_value(&document, self, text, PdfPattern::efToken);
  };
  EXPECT_EQ(read("/EF <</F 1 0 R>>"), "/F 1 0 R");
  EXPECT_EQ(read("/EF 3 0 R"), "/B 2");  // the one of that id that is a dictionary
  EXPECT_EQ(read("/EF<<>>"), std::nullopt);
  EXPECT_EQ(read("/EF 1/EF<</F 1>>"), "/F 1");
  EXPECT_EQ(read("/EF 1"), std::nullopt);
}

TEST_F(PdfValues, AllStringsOfAnId) {
  const std::string_view text = "/JS 3 0 R/JS(three)/JS 5";
  const auto both = document_extract_all_string_values(document, self, text, PdfPattern::jsToken);
  // The dictionary of the same id lies between the two strings and is left out.
  ASSERT_EQ(both->strings.size(), 2u);
  EXPECT_EQ(both->strings[0].text, "one");
  EXPECT_EQ(both->strings[1].text, "two");
  EXPECT_EQ(both->strings[1].object->body, " (two) ");
  const auto third =
      document_extract_all_string_values(document, self, text.substr(both->end), PdfPattern::jsToken);
  EXPECT_EQ(third->strings[0].text, "three");
  // Each end counts from the text that was passed in, so they add up: 9 for "/JS 3 0 R" and 10 for
  // "/JS(three)" leave the rest from 19 on.
  EXPECT_EQ(text.substr(both->end + third->end), "/JS 5");
}

TEST_F(PdfValues, References) {
  EXPECT_EQ(document_extract_object_reference("/F 0 0 R/F 12 3 R", PdfPattern::fToken),
            (pdf_object_id_s{12, 3}));
  // Object 9 doesn't exist and object 2 counts twice, which makes three.
  EXPECT_EQ(document_get_referenced_objects(document, "[2 0 R 9 0 R 1 0 R 2 0 R]").size(), 3u);
  EXPECT_EQ(document_get_object_and_stream(document, {5, 0})->data(), "data");
  EXPECT_EQ(document_get_object_and_stream(document, {1, 0}), nullptr);
}

TEST_F(PdfValues, ObjectsForHosts) {
  const auto ids = [](const std::vector<pdf_object_s*>& objects) {
    std::string out;
    for (const pdf_object_s* object : objects) out += std::to_string(object->id.number) + " ";
    return out;
  };
  self->flags.set(PdfObjectFlag::uri);
  EXPECT_EQ(ids(document_get_objects_with_flag(document, 3)), "1 ");
  // Objects 2 and 4 hold numbers too, but have no dictionary. Object 3 is there once, for its
  // dictionary.
  EXPECT_EQ(ids(document_get_objects_with_token(document, PdfPattern::rawInteger)), "1 3 5 ");
  EXPECT_EQ(document_get_identifier_referenced_object("/F 2 0 R", PdfPattern::fToken),
            (pdf_object_id_s{2, 0}));
}

}  // namespace
