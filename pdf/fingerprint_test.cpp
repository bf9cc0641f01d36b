/*
 * Runs small documents through the whole analysis and compares their fingerprints.
 */
#include <gtest/gtest.h>

#include "pdf/testing.h"

namespace {

TEST(PdfFingerprint, TellsFeaturesAndObjects) {
  const auto document = [](const std::string& catalog, const std::string& more) {
    return object(1, "<</Type/Catalog" + catalog + ">>") + object(2, "<</Type/Pages/Count 1/Kids[3 0 R]>>") +
           object(3, "<</Type/Page>>") + object(4, "<</Type/Font>>") + object(5, "<</Length 3>>") + more;
  };
  // A creation date alone doesn't raise 'm', while a producer does. One page leaves 'p' small, two
  // raise it. Of the 300 objects written in the copies, half have no type, and the letters of the
  // others stop at a limit of 100.
  const struct {
    std::string text, fingerprint;
  } cases[] = {
      {document("", ""), "piueojsm:cPpf"},
      {document("/OpenAction 3 0 R", object(6, "<</Producer(x)>>") + "trailer<</Info 6 0 R>>"),
       "piueojSM:cPpf"},
      {document("", object(6, "<</CreationDate(x)>>") + "trailer<</Info 6 0 R>>"), "piueojsm:cPpf"},
      {object(1, "<</Type/Pages/Count 2>>") + object(2, "<</Subtype/Image/URI(mailto:a@bc.de)/JS(x)>>") +
           object(3, "<</Type/ObjStm>>"),
       "PIUEOJsm:Pio"},
      {copies(object(1, "5") + object(1, "<</Type/Annot/Subtype/Text>>"), 150),
       "piueojsm:" + std::string(100, 't')},
      {"nothing", "piueojsm:"},
  };
  for (const auto& c : cases) EXPECT_EQ(analysed(c.text)->fingerprint, c.fingerprint) << c.text;
}

}  // namespace
