/*
 * Checks how escapes, hexadecimal strings, comments and nested parentheses of PDF text are undone
 * or passed. The functions take plain strings, save for process_hex_encoded_string, which runs
 * twice on one document and object because its counts build up. The tables pair an input with its
 * expected text and its number of escapes.
 */
#include "pdf/text.h"

#include <gtest/gtest.h>

#include "pdf/testing.h"

namespace {

TEST(PdfText, EscapesAreUndoneWhereTheyHideWords) {
  struct Case {
    std::string text, expected;
    uint32_t escapes;
  };
  // An escape that is refused stays while its neighbours are undone: "/#2F#41" gives "/#2FA".
  // Strings and comments are passed over, but a "(" that is never closed begins no string, so what
  // follows it is decoded.
  const Case dictionary[] = {
      {"/J#61v#61Script", "/JavaScript", 2},
      {"/A#2F#20#00#4", "", 0},  // would give a delimiter, white space, no character
      {"/#2F#41", "/#2FA", 1},
      {"\\x41", "", 0},
      {"/URI(http://x/(a)#42)/#41%(#41\n/#42", "/URI(http://x/(a)#42)/A%(#41\n/B", 2},
      {"/A(#41", "/A(A", 1},  // no string
  };
  for (const Case& c : dictionary) {
    const Unescaped result = decode_hex_to_str(c.text, true);
    EXPECT_EQ(result.text, c.expected) << c.text;
    EXPECT_EQ(result.escapes, c.escapes) << c.text;
  }
  const Case script[] = {
      {"\\x41#42&#43", "AB&#43", 2}, {"a#0Ab", "a\nb", 1}, {"\\x0", "", 0}, {"#", "", 0}, {"\\", "", 0}};
  for (const Case& c : script) {
    const Unescaped result = decode_hex_to_str(c.text, false);
    EXPECT_EQ(result.text, c.expected) << c.text;
    EXPECT_EQ(result.escapes, c.escapes) << c.text;
  }
  // "\60" is "0", and 8 is no octal digit, so "\608" gives "08". The backslash of an unknown
  // escape such as "\c" is dropped.
  const Case literal[] = {{"\\141\\40b\\0011", "a b\\0011", 2},
                          {"\\12", "\n", 1},
                          {"\\1x\\1", "\\1x\\1", 0},
                          {"\\608", "08", 1},
                          {"a\\b\\c", "a\bc", 0},
                          {"\\\\101\\(\\", "\\101(\\", 0},
                          {"a\\\r\nb\\\nc\\\rd", "abcd", 0}};
  for (const Case& c : literal) {
    const PdfString result = decode_literal_string(c.text, true, true);
    EXPECT_EQ(result.text, c.expected) << c.text;
    EXPECT_EQ(result.octalEscapes, c.escapes) << c.text;
    EXPECT_EQ(result.split, c.text.find("\\\n") != c.text.npos) << c.text;
  }
  EXPECT_EQ(decode_literal_string("\\101\\\n\\a", false, false).text, "\\101\\\na");
}

TEST(PdfText, HexadecimalStringsBecomeLiteral) {
  EXPECT_EQ(decode_hex_encoded_string("<28 41\n29>"), "(\\(A\\))");
  // An odd last digit counts as if a 0 followed it: 4 becomes 0x40, "@".
  EXPECT_EQ(decode_hex_encoded_string("<414>"), "(A@)");
  EXPECT_EQ(decode_hex_encoded_string("<415C>"), "(A\\\\)");  // the string still ends where it did

  pdf_document_s document = documentOf("");
  pdf_object_s object;
  object.dictionary = "/A<41>/B<</C<C1>/D<xy>>>/E<4142>";
  process_hex_encoded_string(document, object, true);
  EXPECT_EQ(object.dictionary, "/A(A)/B<</C<C1>/D<xy>>>/E(AB)");
  EXPECT_EQ(object.hexStringsReplaced, 2u);
  // What the first call made literal isn't counted again: only C1 is left, so the document ends at
  // 3.
  process_hex_encoded_string(document, object, false);
  EXPECT_EQ(object.dictionary, "/A(A)/B<</C(\xC1)/D<xy>>>/E(AB)");
  EXPECT_EQ(document.hexStringsReplaced, 3u);
  EXPECT_TRUE(document.flags.has(PdfFlag::hexEncodedString));
}

TEST(PdfText, CommentsGoAndStringsStay) {
  EXPECT_EQ(remove_comments("/A (5% (off)) /B"), std::nullopt);
  EXPECT_EQ(remove_comments("/A (5%)%x>>\r\n/B%y"), "/A (5%)\r\n/B");
  // Empty, unlike nullopt, means that a comment was removed.
  EXPECT_EQ(remove_comments("%all"), "");
  EXPECT_EQ(remove_comments("%a\n(b%c"), "\n(b%c");
}

TEST(PdfText, StringsEndAtTheBalancedParenthesis) {
  EXPECT_EQ(find_end_string("a(b)c)d"), 5u);
  // The escaped ")" at 2 is passed. The two backslashes cancel out, so the ")" at 5 ends the
  // string.
  EXPECT_EQ(find_end_string("a\\)\\\\)"), 5u);
  EXPECT_EQ(find_end_string("a(b)"), std::string_view::npos);
  EXPECT_EQ(find_end_string("a\\"), std::string_view::npos);
}

}  // namespace
