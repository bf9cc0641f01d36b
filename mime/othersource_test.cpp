/*
 * Feeds messages to WriteOtherSource and compares the rewritten source byte by byte. The function
 * tries added fields first, then lone CRs, then an early end of the header, and stops at the first
 * that changes something, so each row shows one kind of difference. A second test bounds the time
 * for many parts below one long header.
 */
#include "mime/othersource.h"

#include <gtest/gtest.h>

#include "core/testing.h"
#include "mime/testmail.h"

namespace {

TEST(OtherSource, IsWhatOtherProgramsRead) {
  constexpr std::string_view text = "Nobody needs to know that you read this letter, dear friend.\n";
  constexpr std::string_view base64 =
      "Tm9ib2R5IG5lZWRzIHRvIGtub3cgdGhhdCB5b3UgcmVhZCB0aGlzIGxl\ndHRlciwgZGVhciBmcmllbmQuCg==\n";
  const std::string plain(text), encoded(base64);
  // Lines that pass for base64 by their letters but must not cause a rewrite. Those of longLink
  // end in "=", which in quoted-printable continues the line; longWords decode to no text; binary
  // is long-lined base64, just as its header says.
  std::string longLink, longWords, binary;
  for (int i = 0; i < 5; ++i) {
    longLink += "Xr4mTq9wZk2LpV7cNb8sHd3fJg6yRt5uQe1aWx0oIiPlKjMhBnGvFcDdSzAqYwEU=\n";
    longWords += "Xr4mTq9wZk2LpV7cNb8sHd3fJg6yRt5uQe1aWx0oIiPlKjMhBnGvFcDdSzAqYwEU\n";
    binary += "Ag8BHQQMAxkFDgYbBxAIEwkWChcLGAwVDRQOGg8cEB4RHxIBEwIUAxUEFgUXBhgH\n";
  }
  const struct {
    // Another encoding is inserted only if some header names it, be it in an unrelated field such
    // as "A". "=41=42=" before a line break has just the three escapes that quoted-printable
    // needs, whereas the three "=" of the URL follow parameter names and count against it.
    std::string source, other;  // none: all read the same
  } cases[] = {
      {"A: b\r\n\r\n" + plain, ""},
      {"Content-Transfer-Encoding: base64\n\n" + encoded, ""},
      {"Content-Type: image/png\n\n" + encoded, ""},
      // Encodings
      {"A: base64\n\n" + encoded, "Content-Transfer-Encoding: base64\nA: base64\n\n" + encoded},
      {"Content-Transfer-Encoding: base64\n\n" + plain,
       "Content-Transfer-Encoding: 8bit\nContent-Transfer-Encoding: base64\n\n" + plain},
      {"A: quoted-printable\n\n=41=42=\nc",
       "Content-Transfer-Encoding: quoted-printable\nA: quoted-printable\n\n=41=42=\nc"},
      {"A: base64\nContent-Transfer-Encoding: quoted-printable\n\n" + encoded,
       "Content-Transfer-Encoding: base64\nA: base64\nContent-Transfer-Encoding: quoted-printable\n\n" +
           encoded},
      // Bodies that are what their header says, though long words look like base64
      {"Content-Transfer-Encoding: quoted-printable\nA: base64\n\nSee=\nhttps://a.b/" + longLink, ""},
      {"A: base64\n\n" + longWords, ""},
      {"A: b\n\n" + encoded, ""},
      {"A: b\n\n=41=42=\nc", ""},
      {"Content-Transfer-Encoding: base64\n\n" + binary, ""},
      {"A: quoted-printable\n\nhttp://a.b/?c=41&d=42&e=43", ""},
      {"Content-Transfer-Encoding: quoted-printable\nContent-Transfer-Encoding: 8bit\n\n=41=42=43", ""},
      {"A: base64\n\n-----BEGIN PGP MESSAGE-----\n\nwcBMA2n0Ne1tG6QBAQf/YwP1pVhNn0Zs3L8r9Qk2x7T0fYw\n", ""},
      // Fields given twice
      {"Content-Type: text/plain\nContent-Type: TEXT/plain\n\n", ""},
      {"Content-Type: image/png\nContent-Type: text/plain\n\nx",
       "Content-Type: text/plain\nContent-Type: image/png\nContent-Type: text/plain\n\nx"},
      // Ends of lines and headers
      {"A: b\rC: d\r\r\n\r\ne\r", "A: b\nC: d\r\r\n\r\ne\r"},
      {"A: b\n<!--\nContent-Type: text/html\nDate: e\n f\n\ng",
       "A: b\nDate: e\n f\n\n<!--\nContent-Type: text/html\nDate: e\n f\n\ng"},
      {multipart("mixed", "--b\nA: b\nc\n\nd\n--b\n\nc\n--b--\n"),
       multipart("mixed", "--b\nA: b\n\nc\n\nd\n--b\n\nc\n--b--\n")},
  };
  for (const auto& c : cases) {
    TestMail mail(c.source);
    STR other;
    EXPECT_EQ(WriteOtherSource(*mail.operator->(), other), !c.other.empty()) << c.source;
    // Also checks that the output stays untouched when the function returns false.
    EXPECT_EQ(other, c.other);
  }
}

TEST(OtherSource, ReadsALongHeaderOnceForAllPartsBelow) {
  // "base_4" nearly matches the name searched for, all through the header, without ever naming it.
  // Each of the 4900 parts, 7 bytes apiece, asks about this outer header, so the answer has to be
  // remembered instead of searched again.
  TestMail mail(multipart("mixed", "--b\nA: " + repeated("base_4", 6'000'000) +
                                       "\nContent-Type: multipart/mixed; boundary=c\n\n" +
                                       repeated("--c\n\na\n", 4900 * 7) + "--c--\n--b--\n"));
  STR other;
  EXPECT_LT(secondsFor([&] { EXPECT_FALSE(WriteOtherSource(*mail.operator->(), other)); }),
            10);  // it took 14
}

}  // namespace
