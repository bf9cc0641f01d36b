/*
 * Cuts small texts into objects and unpacks object streams, then compares the numbers, bodies and
 * flags that result. Most tests call the steps directly, and scan_objects has to come first
 * because parse_object_streams unpacks objects that are already in the document. The test of the
 * limit runs the whole analysis instead.
 */
#include <gmock/gmock.h>

#include "pdf/steps.h"
#include "pdf/testing.h"

namespace {

TEST(PdfObjects, AreCutAtTheirKeywords) {
  using Flag = PdfObjectFlag;
  struct Object {
    uint32_t number;
    std::string body;
    FlagSet<Flag> flags;
    bool operator==(const Object&) const = default;
  };
  // In the second text object 1 has no end keyword and is cut where "2 0 obj" begins, while object
  // 2 ends with the halves swapped; both count as malformed. A string without end, as in object 3
  // of "(endobj", protects nothing, so its body is just "(". A number too large becomes
  // 2147483647.
  const struct {
    const char* text;
    std::vector<Object> objects;
  } cases[] = {
      {"%PDF\n1 0 obj 5 endobj\n12 3 obj(a)endobj", {{1, " 5 ", {}}, {12, "(a)", {}}}},
      {"1 0 obj 5 2 0 obj 6 objend", {{1, " 5 ", Flag::malformedObj}, {2, " 6 ", Flag::malformedObj}}},
      {"1 0 obj 5", {{1, " 5", Flag::incompleteObject}}},
      {"0 0 obj 5 endobj", {{0, " 5 ", Flag::malformedObj}}},
      {"1 0 objendobj 2 0 obj3 0 obj 5 endobj", {{3, " 5 ", {}}}},  // empty ones are none
      {"1 0 obj<</A(endobj)/endobj%endobj\n>>endobj",
       {{1, "<</A(endobj)/endobj%endobj\n>>", Flag::commentInDictionary}}},
      {"1 0 obj<</A( 2 0 obj 5 endobj)>>stream endobj",
       {{1, "<</A( 2 0 obj 5 endobj)>>stream ", Flag::malformedObj}, {2, " 5 ", {}}}},
      {"1 0 obj(endobj)endobj 2 0 obj[%endobj]\n(endobj)]endobj 3 0 obj(endobj",
       {{1, "(endobj)", {}}, {2, "[%endobj]\n(endobj)]", {}}, {3, "(", {}}}},
      {"5 obj x1 obj 1 x obj 1 0 obj x1 obj 5 endobj 2 0 obj 6 endobj",
       {{1, " x1 obj 5 ", {}}, {2, " 6 ", {}}}},
      {"99999999999 0 obj 5 endobj", {{2147483647, " 5 ", {}}}},
  };
  for (const auto& c : cases) {
    pdf_document_s document = documentOf(c.text);
    scan_objects(document);
    std::vector<Object> objects;
    // The generation isn't compared: of "12 3 obj" only the 12 counts here.
    for (const auto& o : document.objects) objects.push_back({o.id.number, std::string(o.body), o.flags});
    EXPECT_EQ(objects, c.objects) << c.text;
  }
}

TEST(PdfObjects, AreReadBehindTheirLimit) {
  // Five objects of number 4 already exceed the limit of 3, so objects 5 to 7 lie behind it. The
  // link and the script that they hold must be found all the same.
  const std::string junk = copies("4 0 obj 5 endobj ", 5);
  const auto padded =
      analysed(junk + object(5, "<</URI 6 0 R/JS 7 0 R>>") + object(6, "(a)") + object(7, "(b)"),
               [](pdf_config_s& c) { c.objectCountLimit = 3; });
  EXPECT_TRUE(padded->flags.has(PdfFlag::objectCountLimitReached));
  EXPECT_EQ(padded->uris.size(), 1u);
  EXPECT_EQ(padded->javascript.size(), 1u);
}

TEST(PdfObjects, AreUnpackedFromStreams) {
  using Flag = PdfObjectFlag;
  // The data begins with pairs of number and offset, and offsets count from /First. In "4 0 5 2 7
  // <</A 1>>" the index takes 8 bytes, so object 4 is the "7" at 8 and object 5 the dictionary at
  // 10. With /First 4294967295 and offset 5 a sum of 32 bits would wrap to 4, a place within the
  // data, and yield an object that isn't there.
  const struct {
    std::string dictionary, data;
    std::vector<uint32_t> numbers;
    bool malformed;
  } cases[] = {
      {"/N 2/First 8", "4 0 5 2 7 <</A 1>>", {4, 5}, false},
      {"/N 2/First 8", "4 0 5 9 % note\n5 <</A 1>>", {4, 5}, false},
      {"/N 3/First 8", "4 0 5 2 7 <</A 1>>", {4, 5}, false},  // its index is too short
      {"/N 2/First 8", "4 0 5 2 7 BT", {4}, true},            // no object
      {"/N 2/First 8", "4 2 5 0 7 <</A 1>>", {5, 4}, false},  // falling
      {"/N 2/First 8", "4 0 5 9 7", {4}, true},               // behind the end
      {"/N 1/First 4294967295", "4 5 7 8 9", {}, true},       // wraps at 32 bits
      {"/First 8", "4 0 5 2 7 <</A 1>>", {}, false},
      {"/X<</N 0>>/N +2/First 8/First 9", "4%\n0 5 2 7 <</A 1>>", {4, 5}, false},
  };
  for (const auto& c : cases) {
    pdf_document_s document = documentOf(streamObject(1, "/Type/ObjStm" + c.dictionary, c.data));
    scan_objects(document);
    parse_object_streams(document);
    std::vector<uint32_t> numbers;
    for (const auto& o : document.objects) numbers.push_back(o.id.number);
    // The first object is the stream itself; only the unpacked ones are compared.
    numbers.erase(numbers.begin());
    EXPECT_EQ(numbers, c.numbers) << c.data;
    // A defect in the index or the contents is marked on the stream, not on what was unpacked.
    EXPECT_EQ(document.objects[0].flags.has(Flag::malformedObj), c.malformed) << c.data;
  }
}

TEST(PdfObjects, AreUnpackedFromStreamsInStreams) {
  // Each index, "8 0 " and "9 0 ", is 4 bytes long, hence /First 4. Object 8 is itself an object
  // stream and yields object 9, so three objects result, two of them unpacked.
  const std::string inner = "<</Type/ObjStm/N 1/First 4>>stream\n9 0 (deep) endstream";
  const std::string outer = deflated("8 0 " + inner);
  pdf_document_s document = documentOf(streamObject(1, "/Type/ObjStm/N 1/First 4/Filter/FlateDecode", outer));
  scan_objects(document);
  parse_object_streams(document);
  ASSERT_EQ(document.objects.size(), 3u);
  EXPECT_EQ(document.objects[2].body, "(deep) ");
  EXPECT_EQ(document.objectsInObjectStreams, 2u);
}

}  // namespace
