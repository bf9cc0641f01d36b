/*
 * Analyses small documents with one file specification and compares the names and contents of the
 * embedded files found. The cases vary the way to the stream and the settings that choose by name.
 */
#include <gtest/gtest.h>

#include "pdf/testing.h"

namespace {

TEST(PdfEmbedded, FilesAreFoundByTheirDescription) {
  // Compressed, so "content" appears only if the stream was unpacked.
  const std::string file = streamObject(2, "/Filter/Fl", deflated("content"));
  const auto whitelist = [](pdf_config_s& c) {
    c.extractFiles = ExtractFiles::whitelist;
    c.extractFilesWhitelist = {"exe"};
  };
  const auto none = [](pdf_config_s& c) { c.extractFiles = ExtractFiles::none; };
  const struct {
    std::string dictionary, found;
    std::function<void(pdf_config_s&)> change;
  } cases[] = {
      {"/F(a.pdf)/EF<</F 2 0 R>>", "a.pdf: content", {}},
      {"/EF 3 0 R", ": content", {}},
      {"/F(a.EXE)/EF<</F 2 0 R>>", "a.EXE: content", whitelist},
      {"/F(a.pdf)/EF<</F 2 0 R>>", "", whitelist},
      {"/EF<</F 2 0 R>>", "", whitelist},
      {"/F(a.exe)/EF<</F 2 0 R>>", "", none},
      {"/F(a)/EF<<>>", "", {}},  // once taken for lack of memory
      {"/F(a)/EF<</F 5 0 R>>", "", {}},
      // That its stream can be read speaks louder.
      {"/F(a)/EF<</F 2 0 R>>>> endobj trailer<</Encrypt 3 0 R", "a: content", {}},
  };
  for (const auto& c : cases) {
    // Object 3 serves as an EF dictionary behind a reference; there is no object 5. The last case
    // closes its object early, so the ">>" added here ends its trailer instead.
    const auto document = analysed(
        object(1, "<</Type/Filespec" + c.dictionary + ">>") + file + object(3, "<</F 2 0 R>>"), c.change);
    // Joining all files to one text also reveals a surplus one.
    std::string found;
    for (const auto& f : document->embeddedFiles) found += f.name + ": " + std::string(f.data);
    EXPECT_EQ(found, c.found) << c.dictionary;
  }
}

}  // namespace
