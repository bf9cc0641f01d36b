/*
 * Checks that files nested in one another give up their links and macros. The tests build files in
 * memory, hand them to a FileReading whose lists start empty, and count what arrives there. One
 * table crosses kinds of container with kinds of content, so that any pair is read alike. The last
 * test limits the purse to see what is kept when it runs out.
 */
#include "fingerprints/filereaders.h"

#include <gtest/gtest.h>

#include "core/testing.h"
#include "dictionary/testdictionary.h"
#include "fingerprints/testoffice.h"

namespace {

// The reading holds references to the dictionary and the lists, so it is declared last, and a copy
// of this struct would still fill the lists of the first.
struct TestReading {
  const std::shared_ptr<const HSTUFF> dico = testDictionary("[#Virus-MSOF]\n<1>shell\n");
  STRVECT shapes, uris, macros, emails, texts;
  FileReading reading{*dico, true, true, shapes, uris, macros, emails, texts};
};

const std::string link = "1 0 obj<</URI(http://a)>>endobj", pdf = "%PDF-1.4\n" + link;

std::string zip(const std::string& name, const std::string& file) {
  return testZip({{name, file}}).bytes;
}

TEST(FileReaders, PdfIsWhatItsReadersOpen) {
  const std::string junk(2000, ' ');
  const struct {
    const char* name;
    std::string file;
    bool isRead;
  } cases[] = {
      {"a.pdf", pdf, true},        {"a.pdf", "\n" + pdf, true}, {"a.pdf", junk + link, true},
      {"a", "\n" + pdf, true},     {"a", junk + link, false},   {"a.dat", zip("a.pdf", pdf), true},
      {"a.pdf", "PK" + pdf, true},
  };
  for (const auto& c : cases) {
    TestReading test;
    test.reading.readMembers(zip(c.name, c.file));
    // Each file holds one link, so true stands for a count of 1 and false for 0: with neither name
    // nor mark, nothing opens the fifth row.
    EXPECT_EQ(test.uris.count(), c.isRead) << c.name << c.file;
  }
}

// Its mark may stand in other documents, whose readers pass it.
TEST(FileReaders, APdfMarkHidesNoOtherDocument) {
  TestReading test;
  test.reading.readInner("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1" + pdf);
  EXPECT_EQ(test.uris.count(), 1u);
  // The one shape is from the office reader, as those of an inner PDF go to a list that is
  // dropped.
  EXPECT_EQ(test.shapes.count(), 1u);
}

// Whatever a file lies in, it is read like one that is attached.
TEST(FileReaders, ReadFilesWithinAnyOther) {
  const std::string types = "<Types><Override ContentType='application/ms-word'/></Types>";
  const auto package = [&](const std::string& file, const std::string& name = "word/embeddings/a.dat") {
    return testZip({{"[Content_Types].xml", types}, {"word/document.xml", "x"}, {name, file}}).bytes;
  };
  const auto message = [](const std::string& file) {  // as Outlook saves one
    TestCompound saved;
    const uint32_t attached = saved.storage(u"__attach_version1.0_#00000000");
    saved.stream(u"__substg1.0_37010102", file, attached);
    saved.stream(u"__substg1.0_3707001F", testWide("a.xml"), attached);
    return saved.build();
  };
  const auto stream = [](const std::string& file) { return withStream(u"CONTENTS", file); };
  const auto pdfWith = [](const std::string& file) {
    return "%PDF-1.4 1 0 obj<</Length " + std::to_string(file.size()) + ">>stream\n" + file +
           "\nendstream endobj";
  };
  const struct {
    const char* what;
    std::function<std::string(const std::string&)> wrap;
  } others[] = {
      {"archive", [](const auto& file) { return zip("a.xml", file); }},
      {"package", [&](const auto& file) { return package(file); }},
      {"part of the text of a package", [&](const auto& file) { return package(file, "word/afchunk.dat"); }},
      {"message", message},
      {"stream", stream},
      {"PDF", pdfWith},
      {"archive in a package", [&](const auto& file) { return package(zip("a.xml", file)); }},
      {"archive in a message", [&](const auto& file) { return message(zip("a.xml", file)); }},
  };
  const std::string macro = testProject("shell");
  const struct {
    const char* what;
    std::string file;
    uint32_t uris, macros;
  } files[] = {
      {"PDF", pdf, 1, 0},
      {"macro", macro, 0, 1},
      {"RTF", "{\\rtf1{\\*\\template http://a/}}", 1, 0},
      {"archive with a PDF", zip("a.pdf", pdf), 1, 0},
  };
  for (const auto& other : others)
    for (const auto& c : files) {
      TestReading test;
      // The deepest of the 32 pairs has a PDF in an archive in an archive in a message. The
      // message is read at depth 1 and the PDF at 4, which is as deep as readInner goes.
      test.reading.readInner(other.wrap(c.file), toBlock("a.zip"));
      // At least, since all readers that fit a file run and may find the same thing twice.
      EXPECT_GE(test.uris.count(), c.uris) << c.what << " in " << other.what;
      EXPECT_GE(test.macros.count(), c.macros) << c.what << " in " << other.what;
    }
  // Texts are told by their names.
  TestReading test;
  test.reading.readInner(message("<Relationship TargetMode='External' Type='x' Target='http://a/'/>"));
  EXPECT_EQ(test.uris.count(), 1u);
}

TEST(FileReaders, WhatWasFoundBeforeABombIsTold) {
  TestReading test;
  // Half of the purse is 524288, which the 10000 objects left open use up when the link is already
  // in its list. The PDF reader writes no shape line itself, so COSTLY stands without a colon.
  Purse(1 << 20).spendOn([&] { test.reading.readInner(pdf + ' ' + copies("2 0 obj<</JS(", 10000)); });
  EXPECT_EQ(test.uris.count(), 1u);
  ASSERT_EQ(test.shapes.count(), 1u);
  EXPECT_EQ(test.shapes[0], "COSTLY");
}

}  // namespace
