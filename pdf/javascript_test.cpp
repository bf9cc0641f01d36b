/*
 * Runs whole documents through the analysis and compares the scripts it ends up with. The first
 * test covers where scripts are found and when they are dropped, the second what is written into
 * them.
 */
#include "pdf/javascript.h"

#include <gmock/gmock.h>

#include "pdf/testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> scripts(const std::string& text) {
  std::vector<std::string> codes;
  // The codes are copied out, as the document is gone when this returns.
  const auto document = analysed(text);
  for (const auto& script : document->javascript) codes.push_back(script.code);
  return codes;
}

constexpr const char* begin = "// Beginning of references added by the Quenvel PDF Parser\n";
constexpr const char* end = "// End of references added by the Quenvel PDF Parser\n";

TEST(PdfJavascript, IsFoundWhereverItStands) {
  const std::string tag = "<xfa:script type='text/javascript'>";
  // In the third case object 9 is missing, so the string in the inner dictionary is taken instead.
  // In the last one the trailer's Encrypt entry costs the object its script.
  const struct {
    std::string text;
    std::vector<std::string> codes;
  } cases[] = {
      {object(1, "<</S/JavaScript/JS(app.alert\\(1\\);)>>"), {"app.alert\\(1\\);"}},
      {object(1, "<</JS<6170702E78>>>"), {"app.x"}},
      {object(1, "<</JS 9 0 R/A<</JS<FEFF0061>>>>>"), {std::string("\xFE\xFF\0a", 4)}},
      {object(1, "<</JS(  )>>"), {}},
      {object(1, "<</JS 2 0 R>>") + object(2, "(a.b)"), {"a.b"}},
      {object(1, "<</JS 2 0 R>>") + streamObject(2, "/Filter/Fl", deflated("a.b()")), {"a.b()"}},
      {object(1, "<</JS 2 0 R>>"), {}},
      {streamObject(1, "/A 1", tag + "a;</script> " + tag + "b;</xfa:script>"), {"a;b;"}},
      {streamObject(1, "/A 1", tag + "a;</script> " + tag + "b;"), {"a;b;"}},
      {streamObject(1, "/A 1", tag + "a;</script> " + tag + "</script>"), {}},  // one for nothing drops all
      {object(1, "<</JS(a\\x41b#42)>>"), {"aAbB"}},
      {object(1, "<</JS(a)>>") + object(9, "<</V 1>>") + "trailer<</Encrypt 9 0 R>>", {}},
  };
  for (const auto& c : cases) EXPECT_EQ(scripts(c.text), c.codes) << c.text;

  const auto document = analysed(object(1, "<</JS(\\x41bcd)>>"));
  EXPECT_EQ(document->hexJavascriptEscapes, 1u);
  // One escape in the seven characters of "\x41bcd" makes 14 percent, so the length that counts is
  // the one before decoding.
  EXPECT_EQ(document->hexJavascriptPercent, 14u);
}

TEST(PdfJavascript, ShowsWhatItReadsFromElsewhere) {
  EXPECT_THAT(
      scripts(object(1, "<</JS(eval\\(this.subject\\))>>") + object(2, "<</Subject 3 0 R>>") +
              streamObject(3, "/A 1", "payload")),
      ElementsAre(begin + std::string("this.subject = 'payload';\n") + end + "eval\\(this.subject\\)"));

  // The first tag has no end on its line and is passed over; the second runs to the last end tag
  // on its line, not to the one after the break.
  const std::string field = streamObject(3, "/A 1", "<f>\n</f><f>one</f>two</f>\nthree</f>");
  EXPECT_THAT(scripts(object(1, "<</JS(x=f.rawValue)>>") + field),
              ElementsAre(begin + std::string("f = 'one</f>two';\n") + end + "x=f.rawValue"));
  // A bracket stands before the first .rawValue, so there is no name, and g isn't tried.
  EXPECT_THAT(scripts(object(1, "<</JS(x=\\(\\).rawValue+g.rawValue)>>") + field),
              ElementsAre("x=\\(\\).rawValue+g.rawValue"));

  std::string notes, references;
  // Two more than are written out, to show that the list stops at ten.
  for (int i = 0; i < 12; ++i) {
    references += std::to_string(10 + i) + " 0 R ";
    notes += object(10 + i, "<</Subj 30 0 R>>");
  }
  std::string assignments;
  for (int i = 0; i < 10; ++i) assignments += "n[" + std::to_string(i) + "].subject = 'text';\n";
  EXPECT_THAT(
      scripts(object(1, "<</JS(a;b;c=n[i].subject;d)>>") + object(2, "<</Annots[" + references + "]>>") +
              notes + streamObject(30, "/A 1", "text")),
      ElementsAre("a;b;\n" + std::string(begin) + assignments + end + "c=n[i].subject;d"));
  // Without an index this isn't taken for an element of an array, so nothing is added.
  EXPECT_THAT(scripts(object(1, "<</JS(n[].subject)>>") + object(2, "<</Annots[3 0 R]>>")),
              ElementsAre("n[].subject"));
}

}  // namespace
