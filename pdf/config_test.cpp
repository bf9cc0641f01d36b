/*
 * Writes short settings texts to a temporary file, has them read and checks the settings of the
 * whole process afterwards. One test covers accepted spellings and the return to the defaults, the
 * other the texts that must be refused.
 */
#include "pdf/config.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "pdf/pdf.h"

namespace {

// Reads a file of this text. The settings are those of the whole process, so each test ends with the
// defaults.
class PdfConfig : public testing::Test {
 protected:
  bool read(std::string_view text) {
    // The process id keeps test processes that run at the same time from overwriting each other's
    // file.
    const std::string path = testing::TempDir() + "pdfconfig" + std::to_string(getpid());
    // The unnamed stream closes at the end of this statement, so the text is on disk before it is
    // read.
    std::ofstream(path) << text;
    pdf_config_destroy();
    const bool accepted = pdf_config_read(path.c_str());
    std::remove(path.c_str());
    return accepted;
  }
  ~PdfConfig() override { pdf_config_destroy(); }
};

TEST_F(PdfConfig, IsReadFromFiles) {
  EXPECT_TRUE(
      read("objectcountlimit = 5\nDecodeImages = on\nFilterEnabled = Fl,dct\nDisabledVulnerabilities =\n"
           "ExtractFiles = WHITELIST\nExtractFilesWhitelist = exe,,js\n"));
  const auto config = pdf_config();
  EXPECT_EQ(config->objectCountLimit, 5u);
  EXPECT_TRUE(config->decodeImages);
  // "Fl" and "dct" show that abbreviations and lower case will do.
  EXPECT_TRUE(config->filterEnabled[3] && config->filterEnabled[7]);
  EXPECT_FALSE(config->filterEnabled[1]);
  EXPECT_TRUE(config->disabledVulnerabilities.empty());
  // The empty entry in "exe,,js" is dropped, which leaves two names.
  EXPECT_EQ(config->extractFilesWhitelist, (pdf_config_s::Names{"exe", "js"}));

  EXPECT_EQ(pdf_parser_init(nullptr, 4), 1);
  pdf_parser_destroy();
  EXPECT_EQ(pdf_config()->objectCountLimit, 10000u);
}

TEST_F(PdfConfig, UnusableSettingsAreRefused) {
  for (const char* text :
       {"NoSuchKey = 1", "ExtractFiles = whitelist", "ExtractFiles = some",
        "CountSuspiciousKeys =", "FilterEnabled = Crypt", "ObjStmSuspiciousFilters = DCT,Unknown",
        "FlateMaliciousPeriod = 0", "XrefHashmapSize = 0", "FlateChunkSize = 0", "AsciiChunkSize = 0"}) {
    EXPECT_FALSE(read(text)) << text;
    // Even after "FlateChunkSize = 0" the size in force isn't zero.
    EXPECT_GT(pdf_config()->flateChunkSize, 0u);
  }
  EXPECT_FALSE(pdf_config_read("/nowhere"));
}

}  // namespace
