/*
 * Runs bodies through QxTextParse and checks what comes back in two places: the rewritten text and
 * the TTEXTCONTEXT filled along the way. The fixture keeps the dictionary, the context and the
 * text together, because the context holds views into the text. Each parse() clears the context
 * first, so a test may call it repeatedly and look at the results of the last call.
 */
#include "content/textparse.h"

#include <gmock/gmock.h>

#include <string>

#include "core/testing.h"
#include "dictionary/testdictionary.h"

namespace {

using testing::ElementsAre;

class QxTextParseTest : public testing::Test {
 protected:
  // The rewritten text.
  std::string parse(std::string_view text) {
    // The scanner writes into this copy, and context.text and the words before links point into
    // it, so it has to outlive the call.
    text_ = text;
    context.clear();
    EXPECT_EQ(QxTextParse(toBlock(text_), context, &dictionary), context.text.len);
    return std::string(context.text.view());
  }

  TQXDICO dictionary{testDictionary("[$Tld]\ncom\n[UnsubWords]\nunsubscribe\n")};
  TTEXTCONTEXT context;

 private:
  std::string text_;
};

TEST_F(QxTextParseTest, DropsQuoteMarksAndInlineData) {
  const struct {
    const char *text, *rewritten;
  } cases[] = {
      {"> quoted\r\n>> twice\n> | > x\na > b | c", "quoted\r\ntwice\nx\na > b | c"},
      {" > x\n\xA0> x", " > x\n x"},
      {"a\xA0"
       "b\xE9\xA0"
       "c",
       "a b\xE9\xA0"
       "c"},
      {"\xA0> x", "\xA0x"},
      {"\x7F> V\x1i\x1F\bagra\f", "Viagra\f"},
      {"see (data:image/png;base64,AAAA) here", "see !%IMG%! here"},
      {"x (data:application/pdf;base64,QQ==)", "x !%DATA%!"},
      {"x (DATA:image/png;base64,QQ", "x !%IMG%!"},
      {"src=data:image/gif;base64,R0lG rest", "src=data:!%IMG%! rest"},
      {"image/svg+xml;base64,AA Image/gif;base64,AA", "image/svg+xml;base64,AA Image/gif;base64,AA"},
      {"a <data:image/png;base64,AAAA> b", "a !%IMG%! b"},
      {"(data:image/png;base64,\r\nAAAA\r\nAA==) b", "!%IMG%! b"},
      // What can't belong to the data is text.
      {"(data:image/\nsee www.x", "!%IMG%!\nsee www.x"},
      {"(data:application/x\nsee)", "!%DATA%!\nsee)"},
      {"<data:image/svg+xml> b", "!%IMG%! b"},
      {"<data:image/gif;base64,AA\nsee www.x", "!%IMG%!\nsee www.x"},
      {"<<Message.txt>> > x", "<<Message.txt>> > x"},
      {"Write to <a@b> now", "Write to <a@b> now"},
      {"Write to <a@b", "Write to <a@b"},  // there is no room for a bracket
      {"> to <a@b", "to <a@b>"},
  };
  // Rewriting in place can't make a text longer than it was. In the last row the dropped "> "
  // frees two of nine bytes, and the closing bracket takes one of them.
  for (const auto& c : cases) EXPECT_EQ(parse(c.text), c.rewritten) << c.text;
}

TEST_F(QxTextParseTest, CountsKnownTags) {
  const struct {
    const char* text;
    uint32_t tags;
    bool first;
  } cases[] = {{"<html><body>x", 2, true}, {"> <p>x</p>", 2, true},     {"a <b> c", 1, false},
               {"<a b@c>", 1, true},       {"<foo> <o:p> <", 0, false}, {"<a@b> <b>", 1, false}};
  for (const auto& c : cases) {
    // Tags are counted but stay in the text. A leading "> " goes, so the expected text starts two
    // bytes later and its <p> counts as the beginning.
    EXPECT_EQ(parse(c.text), c.text + (c.text[0] == '>' ? 2 : 0));
    EXPECT_EQ(context.tagCount, c.tags) << c.text;
    EXPECT_EQ(context.beginsWithTag, c.first) << c.text;
  }
}

TEST_F(QxTextParseTest, CollectsLinks) {
  parse("Look: http://ab.com/%61?u=http://cd.com and\n> to unsubscribe www.ef.com/x= now");
  TBLOCKVECT urls;
  context.links.unfoldUrlsAsRepeatedBlocks(urls);
  // The nested URL follows the one around it. "%61" has become "a", which is the one disguised URL
  // counted below, and the "=" at the end is gone.
  EXPECT_THAT(texts(urls), ElementsAre("http://ab.com/a?u=http://cd.com", "http://cd.com", "www.ef.com/x"));
  EXPECT_EQ(context.urlDecodeCount, 1);
  STRVECT unsubs;
  TBLOCKVECT words;
  context.unsubs.find(dictionary, unsubs, words);
  // This copy was made before the link was decoded and trimmed, so it still has its "=".
  EXPECT_THAT(unsubs, ElementsAre("www.ef.com/x="));
  EXPECT_THAT(texts(words), ElementsAre("unsubscribe "));

  context.clear();
  context.unsubs.find(dictionary, unsubs, words);
  // find() appends, so the one URL found earlier remains, while the cleared context adds none: 0 +
  // 1.
  EXPECT_EQ(context.links.count() + unsubs.count(), 1u);
  EXPECT_EQ(QxTextParse({}, context, &dictionary), 0u);
}

TEST_F(QxTextParseTest, TakesLinearTime) {
  // A scanner that searched to the end of the text from each piece would take time growing with
  // the square of the length.
  for (const char* piece : {"<zz ", "<", "<q?", "<a", "image/", "ab.-com/", "http:%61%2ezz "}) {
    const std::string text = repeated(piece);
    EXPECT_EQ(parse(text), text);
  }
}

}  // namespace
