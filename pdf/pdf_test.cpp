/*
 * Tests the analyser through its C entry points, with documents built in memory. The patterns are
 * tried on texts that must and must not match. The other tests are about difficult input: none at
 * all, documents whose repetitions could make the work outgrow their size, and a sound document
 * with bytes overwritten. Where cost matters, the test opens its own Purse around the call, so
 * that parse_pdf spends from that one instead of opening one by the size of the input.
 */
#include "pdf/pdf.h"

#include <gtest/gtest.h>

#include <random>

#include "core/testing.h"
#include "pdf/patterns.h"
#include "pdf/testing.h"

namespace {

uint32_t parse(pdf_document_s*& document, const std::string& text) {
  return parse_pdf(&document, reinterpret_cast<const uint8_t*>(text.data()),
                   static_cast<uint32_t>(text.size()));
}

TEST(Pdf, PatternsFindWhatTheyStandFor) {
  for (size_t i = 0; i < kPdfPatterns; ++i)
    EXPECT_TRUE(pdf_patterns()[i].ready()) << pdf_patterns()[i].name();
  EXPECT_EQ(pdf_regexp_get(PdfPattern::tokenFont).name(), "token font");
  // Each bad text misses by one detail: "jo@localhost" has no dot in its domain, "[]" has nothing
  // between the brackets, and "http:/x" lacks the second slash. "<8a>" is hexadecimal but not
  // printable, as the first digit of a pair may only be 0 to 7. The good "<4a 6F7>" shows that a
  // single last digit is allowed.
  const struct {
    PdfPattern pattern;
    const char *good, *bad;
  } cases[] = {
      {PdfPattern::email, "to: jo.doe+x@mail.example.org.", "jo@localhost"},
      {PdfPattern::beginningOfJavascriptScript, "<s:&#115;cript type='text/&#74;avascript'>", "<script>"},
      {PdfPattern::rawObjectTypeMain, " /Pages>>", "/PageLabels "},
      {PdfPattern::rawArray, "[1 0 R 2 0 R ]", "[]"},
      {PdfPattern::onlyPrintableHexEncodedString, "<4a 6F7>", "<8a>"},
      {PdfPattern::hexEncodedString, "<fe 0 1 a>", "<fg01>"},
      {PdfPattern::windowsSmbServer, R"(\\host.example\share)", "http:/x"},
  };
  for (const auto& c : cases) {
    const Pattern& pattern = pdf_regexp_get(c.pattern);
    EXPECT_TRUE(pattern.find(c.good)) << pattern.name();
    EXPECT_FALSE(pattern.find(c.bad)) << pattern.name();
  }
}

TEST(Pdf, WithoutInputNothingIsWritten) {
  // The address 1 is only a mark and is never followed. If it is still there after both calls,
  // nothing was written to the pointer.
  pdf_document_s* document = reinterpret_cast<pdf_document_s*>(1);
  EXPECT_EQ(parse(document, ""), PDF_NO_INPUT);
  EXPECT_EQ(parse_pdf(&document, nullptr, 5), PDF_NO_INPUT);
  EXPECT_EQ(document, reinterpret_cast<pdf_document_s*>(1));
  document_free(nullptr);
}

// Many dictionaries of one text, packed.
std::string packedDictionaries(const std::string& text) {
  // Repeats the text as often as it fits into 14,000 bytes, so "/JS" comes 4666 times. A thousand
  // such streams unpack to about 14 MB, while the file holds only their deflated form.
  const std::string dictionary = "<<" + copies(text, 14000 / text.size()) + ">>";
  std::string all;
  for (int i = 0; i < 1000; ++i)
    all += streamObject(i, "/Type/ObjStm/N 1/First 4/Filter/Fl", deflated("9 0 " + dictionary));
  return all;
}

// Each took seconds, minutes or gigabytes once the work or memory grew faster than the file.
TEST(Pdf, HostileDocumentsAreAnalysedSoon) {
  // Used both where many objects meet many trailers and where they meet a large cross-reference
  // stream.
  const std::string objects = copies("7 0 obj 5 endobj ", 9000);
  // Asks for 140 times 9999 entries, which is 1,399,860. With one byte for each, the 400,000 bytes
  // of the stream that uses it run out long before.
  const std::string index = "/Index[" + copies("0 9999 ", 140) + "]";
  const std::string big = streamObject(1, "/A 1", std::string(4 << 20, 'x'));
  std::string scripts;
  // Starts at 10 to keep clear of objects 1 and 2, which the first case defines itself.
  for (int i = 10; i < 2000; ++i)
    scripts += object(i, "<</JS(this.subject a" + std::to_string(i) + ".rawValue b[c].subject)>>");
  // The cases follow a few schemes: thousands of objects that refer to one large object, openings
  // such as "trailer<<(" repeated without an end, filters stacked so that the output of one feeds
  // the next, and counts such as 2147483647 in front of a few bytes. Each is harmless once and
  // costly by repetition.
  const std::string cases[] = {
      scripts + object(2, "<</Subject 1 0 R/Annots[2 0 R]/Subj 1 0 R>>") + big,
      copies("7 0 obj<</JS 1 0 R>>endobj ", 5000) + big,
      copies("7 0 obj(textedit:///)endobj ", 4900) +
          copies(object(8, "<</URI 7 0 R/URI 7 0 R/URI 7 0 R>>"), 4900),
      object(2, "<</Type/Pages/Kids[3 0 R]>>") + big +
          object(3, "<</Type/Page/Resources<</Font<</F 1>>>>/Contents[" + copies("1 0 R ", 160) + "]>>"),
      object(1, "<<" + copies("/Title ", 2000) + ">>") + copies("trailer<</Info 1 0 R>>", 30000),
      "%PDF-1.0 " + objects + copies("trailer<</A 1>>xref 0 1\n0000000001 00000 n \n", 9000),
      streamObject(1, "/A 1", copies("<script ", 1 << 19)),
      streamObject(1, "/A 1", copies("<script javascript a><</", 1 << 16)),
      streamObject(1, "/A 1", copies("a@", 1 << 21)),
      copies("trailer<<", 40000),
      copies("trailer<<<<>>", 30000),
      copies("trailer<<(", 40000),
      copies("xref ", 80000),
      copies("1 0 obj ", 50000),
      copies("1 0 obj<<(", 40000),
      "1" + std::string(400000, ' ') + "0 obj 5 endobj",
      copies("1 0 obj<</A 1>>stream  ", 20000),
      "1 0 obj<<" + copies("/Type(", 60000),
      streamObject(1, "/Filter[/RL/RL/RL/RL]", copies("\x81\x81", 200000)),
      streamObject(1, "/Filter[/A85/A85/A85]", std::string(400000, 'z') + "~>"),
      streamObject(1, "/Filter[/Fl/Fl/Fl]", deflated(deflated(deflated(std::string(5 << 20, 'x'))))),
      streamObject(1, "/Type/XRef/W[0 0 0]/Size 2147483647", "abc"),
      objects + streamObject(1, "/Type/XRef/W[0 0 1]/Size 9" + index, std::string(400000, '\0')),
      streamObject(1, "/Type/ObjStm/N 2147483647/First 4", copies("1 1 ", 100000)),
      "9 0 obj" + copies("<</Type/ObjStm/N 1/First 4>>stream\n7 0 ", 9000) + "(x)" + copies("<s", 170000),
      object(7, "<</O<</F(x)" + copies("/S ", 4800) + "/GoToR >>>>") +
          copies(object(8, "<</GoToR 1/AA 7 0 R/S/F/O>>"), 3000),
      object(7, "(" + std::string(600000, ' ') + ")") +
          copies(object(8, "<</JS 7 0 R/Launch 1/NewWindow true/F 7 0 R>>"), 9000),
      object(7, "(textedit:///" + std::string(600000, ' ') + ")") + copies(object(8, "<</URI 7 0 R>>"), 9000),
      object(7, "<<" + copies("/F", 7000) + ">>") + copies(object(8, "<</Type/Filespec/EF 7 0 R>>"), 9000),
      copies(" )1 0 objendstream ", 16000),
      copies("1 0 obj<</Length 999999>>stream\nPK endobj ", 9000),
      packedDictionaries("/URI(()"),
      packedDictionaries("/JS"),
      packedDictionaries("<4141          "),
      packedDictionaries("mailto:%"),
  };
  for (const std::string& text : cases) {
    pdf_document_s* document = nullptr;
    // Opened here, this purse is the one that parse_pdf finds, so its own larger allowance doesn't
    // apply.
    Purse purse((16 << 20) + 64 * text.size());  // little, so that what isn't paid shows
    // Running short of work is no failure: the result stays PDF_OK and the document is read in
    // part.
    const auto analyse = [&] { EXPECT_EQ(parse(document, text), PDF_OK); };
    EXPECT_LT(secondsFor([&] { purse.spendOn(analyse); }), 4) << text.substr(0, 60);
    document_free(document);
  }
}

// Objects that share others make work that no size tells. Were it free, these would take seconds when larger.
TEST(Pdf, WorkIsPaidHoweverItIsMade) {
  std::string scripts;
  for (int i = 0; i < 2000; ++i) scripts += object(i + 9, "<</JS(a" + std::to_string(i) + ".rawValue)>>");
  // In the first three cases 500 objects refer to one object of some 40,000 bytes. Reading it anew
  // for each makes 20 million bytes of work, though the file holds it once.
  const std::string cases[] = {
      object(2, "[" + copies("/A", 20000) + "]") + copies(streamObject(3, "/Filter 2 0 R", "xx"), 500),
      object(2, "[" + copies("1 ", 20000) + "]") +
          copies(streamObject(3, "/Type/XRef/W[1 1 1]/Index 2 0 R", "xx"), 500),
      object(2, "<<" + copies("/F", 20000) + ">>") + copies(object(3, "<</Type/Filespec/EF 2 0 R>>"), 500),
      scripts,
  };
  for (const std::string& text : cases) {
    pdf_document_s* document = nullptr;
    Purse purse(uint64_t{32} << 20);
    // False means that the purse ran short, which is the wanted outcome: work that was done
    // without paying would leave money in it and make this true.
    EXPECT_FALSE(purse.spendOn([&] { parse(document, text); })) << text.substr(0, 60);
    document_free(document);
  }
}

// Whatever is overwritten, nothing is read outside the data. (The sanitizers would tell.)
TEST(Pdf, DamagedDocumentsAreAnalysed) {
  // The parts have to agree for the damage to reach deep code. In the object stream "4 0 5 2 "
  // fills the 8 bytes before First, object 4 is the 7 at offset 0 and object 5 the dictionary at
  // offset 2. The cross-reference stream has 3 entries of 1+2+1 bytes, hence 12 bytes.
  const std::string sound =
      "%PDF-1.4\n" +
      streamObject(1, "/Type/ObjStm/N 2/First 8/Filter/FlateDecode", deflated("4 0 5 2 7 <</A(b)>>")) +
      streamObject(2, "/Type/XRef/W[1 2 1]/Size 3", std::string(12, '\1')) + "3 0 obj[<41>/C#61t]endobj\n" +
      "xref\n0 1\n0000000000 65535 f \ntrailer<</Root 1 0 R%x\n>>\nstartxref\n9\n%%EOF";
  // The fixed seed gives the same documents in every run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    // Every third document also loses its end, up to all but one byte.
    std::string text = sound.substr(0, sound.size() - (i % 3 ? 0 : random() % sound.size()));
    for (int n = 0; n < 4 && !text.empty(); ++n)
      text[random() % text.size()] = "<>()[]/%# \n\\0129R\xFF"[random() % 18];
    pdf_document_s* document = nullptr;
    EXPECT_EQ(parse(document, text), text.empty() ? PDF_NO_INPUT : PDF_OK);
    document_free(document);
  }
}

}  // namespace
