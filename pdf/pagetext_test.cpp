/*
 * Checks which texts the analysis gathers from pages and notes, in what order, where a limit on
 * characters cuts them and what the work costs. Small documents are built as strings and analysed,
 * and each text is compared with its page number in front, so "1note" is the text "note" on page
 * 1. Where the cost itself is tested, parse_document runs directly under a Purse of the test's
 * own.
 */
#include <gmock/gmock.h>

#include "pdf/testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The texts, each behind its page's number.
std::vector<std::string> texts(const std::string& text,
                               const std::function<void(pdf_config_s&)>& change = {}) {
  std::vector<std::string> found;
  const auto document = analysed(text, change);
  for (const auto& t : document->texts) found.push_back(std::to_string(t.page) + t.text);
  return found;
}

const std::string font = "/Resources<</Font<</F1 9 0 R>>>>";
// Gives a\)b(c)de, nine characters: the escaped parenthesis closes nothing and keeps its
// backslash, the inner pair belongs to the string, and the empty string, the number 3 and the
// string left open add nothing.
const std::string shown = streamObject(20, "/A 1", "BT (a\\)b(c)) Tj () Tj [(d)3(e)] TJ (open");

std::string pages(const std::string& kids) {
  return object(1, "<</Type/Pages/Kids[" + kids + "]>>");
}

TEST(PdfPageText, IsWhatTheFirstPagesShow) {
  const std::string page = "<</Type/Page/Contents 20 0 R" + font + ">>";
  // In the second case the first kid holds no page, yet the text counts as page 2, and naming that
  // page twice yields it once. Contents, by contrast, are read as often as they are named.
  const struct {
    std::string text;
    std::vector<std::string> texts;
  } cases[] = {
      {pages("2 0 R") + object(2, page) + shown, {"1a\\)b(c)de"}},
      {pages("3 0 R 2 0 R 2 0 R") + object(2, page) + object(3, "<</Type/Pages>>") + shown, {"2a\\)b(c)de"}},
      {pages("2 0 R") + object(2, "<</Type/Page/Contents 20 0 R>>") + shown, {}},  // without a font
      {pages("2 0 R") + object(2, "<</Type/Page/Contents[20 0 R 21 0 R 20 0 R]" + font + ">>") + shown +
           streamObject(21, "/A 1", "(f)"),
       {"1a\\)b(c)de", "1f", "1a\\)b(c)de"}},
      {pages("2 0 R") + object(2, "<</Type/Page/Annots[3 0 R 4 0 R 5 0 R]>>") +
           object(3, "<</Subtype/Text/Contents(note)>>") + object(4, "<</Subtype/FreeText/Contents(no)>>") +
           object(5, "<</Subtype/Link/Contents(link)>>"),
       {"1note"}},
      {object(2, page) + shown, {}},
  };
  for (const auto& c : cases) EXPECT_EQ(texts(c.text), c.texts) << c.text;
}

TEST(PdfPageText, EndsAtItsLimit) {
  const std::string page = object(2, "<</Type/Page/Contents[20 0 R 20 0 R]/Annots[3 0 R]" + font + ">>") +
                           object(3, "<</Subtype/Text/Contents(note)>>") + shown;
  // The first content takes 9 of the 11 characters, so 2 are left for the second. With 20, two
  // contents take 18 and the note gets 2.
  EXPECT_THAT(texts(pages("2 0 R") + page, [](pdf_config_s& c) { c.characterTextCountLimit = 11; }),
              ElementsAre("1a\\)b(c)de", "1a\\"));
  EXPECT_THAT(texts(pages("2 0 R") + page, [](pdf_config_s& c) { c.characterTextCountLimit = 20; }),
              ElementsAre("1a\\)b(c)de", "1a\\)b(c)de", "1no"));
  EXPECT_THAT(texts(pages("2 0 R") + page, [](pdf_config_s& c) { c.extractText = false; }), IsEmpty());

  // A page may name one content many times: without a limit the purse ends it.
  pdf_document_s document = documentOf(
      pages("2 0 R") + object(2, "<</Type/Page/Contents[" + copies("20 0 R ", 100) + "]" + font + ">>") +
          streamObject(20, "/A 1", "(" + copies("a", 10000) + ")"),
      [](pdf_config_s& c) { c.characterTextCountLimit = 0; });
  // The contents come to 1,000,000 characters, more than this purse can pay for.
  Purse(300000).spendOn([&] { parse_document(document); });
  EXPECT_TRUE(document.isCostly);
  EXPECT_GT(document.totalTextCharacters, 0u);
  EXPECT_LE(document.totalTextCharacters, 300000u);
}

TEST(PdfPageText, PaysForEachLookAtANote) {
  const std::string note = object(3, "<</Subtype/Text/A(" + copies("a", 10000) + ")>>");
  const auto cost = [&](size_t times) {
    pdf_document_s document = documentOf(
        pages("2 0 R") + object(2, "<</Type/Page/Annots[" + copies("3 0 R ", times) + "]>>") + note);
    Purse purse;
    purse.spendOn([&] { parse_document(document); });
    return Purse::kCommon - purse.left();
  };
  // The 99 further looks must each cost at least the 10,000 letters of the note.
  EXPECT_GT(cost(100), cost(1) + 99 * 10000);
}

}  // namespace
