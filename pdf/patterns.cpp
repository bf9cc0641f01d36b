/*
 * Keeps the table of named patterns and, worked out from it at compile time, the plain text with
 * which each pattern begins. Both are indexed by the number of a PdfPattern, so a row belongs to
 * an enum entry by its place alone. The compiled table is made on demand by pdf_patterns, while
 * pdf_key reads the constant keys and needs no compiled pattern.
 */
#include "pdf/patterns.h"

#include "core/lasting.h"

namespace {

// A new pattern needs its row here and its entry in PdfPattern at the same place, and kPdfPatterns
// raised by one. The name can't serve to find a row, since two rows are called CVE_2017_10951. The
// group that ends many rows, white space or a delimiter or the end of the text, keeps a name from
// matching the start of a longer one: in "/PageLabels " the type Page is followed by "L", so the
// row of main object types doesn't match.
constexpr PatternTable::Row rows[] = {
    {"document header", R"(%PDF-(\d+)\.(\d+))"},
    {"document eof", R"(%%EOF\s*)"},
    {"trailer start", R"(trailer\s*<<)"},
    {"trailer xref", R"(^startxref\s+(\d+))"},
    {"trailer eof", "^%%EOF"},
    {"xref start", R"(xref\s+)"},
    {"xref section", R"(^(\d+)\s+(\d+)\s+)"},
    {"xref object", R"(^(\d{10})\s+(\d{5})\s+(f|n)\s+)"},
    {"object begin", R"(\sobj)"},
    {"object end", "(endobj|objend)"},
    {"dict begin", "<<"},
    {"dict end", ">>"},
    {"stream begin", "stream(\r\n|\n|\r)?"},
    {"stream end", "(endstream|streamend)"},
    {"string start", R"(\()"},
    {"linearized option", R"(/Linearized(\s|[/<>\[\]\(%]|$))"},
    {"email", R"([\w+-][\w.+-]{0,63}@[a-zA-Z0-9-]{1,63}\.(?:[a-zA-Z0-9.-]{1,63}){0,3}[a-zA-Z]{2,63})"},
    {"CVE_2007_5020", R"(mailto:.*%(\.\./)*windows/)"},
    {"CVE_2007_5659", "collectEmailInfo"},
    {"CVE_2008_2992", R"(util\.\s*printf)"},
    {"CVE_2009_0927", "getIcon"},
    {"CVE_2009_1492", "getAnnots"},
    {"CVE_2009_1493", R"(spell\.\s*customDictionaryOpen)"},
    {"CVE_2009_3459", R"(/Colors\s*(\d{8,}))"},
    {"CVE_2009_4324", R"(media\.\s*newPlayer)"},
    {"CVE_2010_0188", R"(\.\s*rawValue)"},
    {"CVE_2010_4091", "printSeps"},
    {"CVE_2013_0640", R"(keep\.\s*previous)"},
    {"CVE_2013_3346", R"(app\.\s*removeToolButton)"},
    {"CVE_2017_10951", "launchURL"},
    {"CVE_2017_10951", "gotoURL"},
    {"CVE_2017_10952", "saveAs"},
    {"beginning of javascript script",
     "<([A-Za-z0-9]+:)?(s|&#115;)(c|&#99;)(r|&#114;)(i|&#105;)(p|&#112;)(t|&#116;)[^>]+(j|&#106;|J|&#74;)(a|&"
     "#97;)(v|&#118;)(a|&#97;)(s|&#115;|S|&#83;)(c|&#99;)(r|&#114;)(i|&#105;)(p|&#112;)(t|&#116;)[^>]+>"},
    {"end of javascript script",
     R"(</([A-Za-z0-9]+:)?(s|&#115;)(c|&#99;)(r|&#114;)(i|&#105;)(p|&#112;)(t|&#116;)\s*>)"},
    {"objstm info", R"(^\s*(\d+)\s+(\d+))"},
    {"raw object type (main)",
     R"(^\s*/(Action|Annot|Catalog|CMap|EmbeddedFile|Filespec|FontDescriptor|)"
     R"(Metadata|Page|Pages|ObjStm|Outlines|StructElem|StructTreeRoot|XObject|XRef)(\s|[/<>\[\]\(%]|$))"},
    {"raw object type (secondary)", R"(^\s*/(Font)(\s|[/<>\[\]\(%]|$))"},
    {"raw integer", R"((\d+))"},
    {"starts with raw integer", R"(^\s*(\d+))"},
    {"raw signed integer", R"(((-|\+)?(\d+)))"},
    {"object reference", R"((\d+)\s+(\d+)\s+R)"},
    {"starts with object reference", R"(^\s*(\d+)\s+(\d+)\s+R)"},
    {"raw array", R"(^\s*(\[([^\]]+)\s*\]))"},
    {"raw string begin", R"(^\s*\()"},
    {"raw filter name",
     R"(/(ASCIIHexDecode|AHx|ASCII85Decode|A85|LZWDecode|LZW|FlateDecode|Fl|RunLengthDecode|RL|)"
     R"(CCITTFaxDecode|CCF|JBIG2Decode|DCTDecode|DCT|JPXDecode|Crypt)(\s|[/<>\[\]\(%]|$))"},
    {"raw version", R"(((\d+)\.(\d+)))"},
    {"only printable hex encoded string", R"(<\s*([0-7]\s*[0-9a-fA-F]\s*)+[0-7]?\s*>)"},
    {"hex encoded string", R"(<\s*([0-9a-fA-F]\s*[0-9a-fA-F]\s*)+[0-9a-fA-F]?\s*>)"},
    {"type token", R"(/Type\s*)"},
    {"count token", R"(/Count\s+)"},
    {"filter token", R"(/Filter\s*)"},
    {"uri token", R"(/URI\s*)"},
    {"js token", R"(/JS\s*)"},
    {"length token", R"(/Length\s+)"},
    {"n token", R"(/N\s+)"},
    {"first token", R"(/First\s+)"},
    {"version token", R"(/Version\s+)"},
    {"token requirements", R"(/(Encrypt|Linearized|ID|Version|ObjStm|XRef|AA|)"
                           R"(AcroForm|XFA|JavaScript|EmbeddedFiles)(\s|[/<>\[\]\(%]|$))"},
    {"index token", R"(/Index\s*)"},
    {"w token", R"(/W\s*)"},
    {"size token", R"(/Size\s+)"},
    {"decode parms option", R"(/(DecodeParms|FDecodeParms)(\s|[/<>\[\]\(%]|$))"},
    {"subtype token", R"(/Subtype\s*)"},
    {"raw object subtype", R"(^\s*/(Form|Image|Text|FreeText)(\s|[/<>\[\]\(%]|$))"},
    {"width token", R"(/Width\s+)"},
    {"height token", R"(/Height\s+)"},
    {"algorithm used for encryption", R"(/V\s+)"},
    {"revison of the standard security handler", R"(/R\s+)"},
    {"users access permissions", R"(/P\s+)"},
    {"owner password", R"(/O\s*)"},
    {"user password", R"(/U\s*)"},
    {"token identifier of file", R"(/ID\s*)"},
    {"data of string", R"(\(([^\)]+)\))"},
    {"javascript reference variable subject", R"(this\.subject)"},
    {"subject token", R"(/Subject\s+)"},
    {"javascript reference variable rawvalue", R"(\.rawValue)"},
    {"encrypt token", R"(/Encrypt\s+)"},
    {"ef token", R"(/EF\s*)"},
    {"f token", R"(/F\s*)"},
    {"javascript reference variable getannots", R"(\[\w+\]\.subject)"},
    {"annots token", "/Annots"},
    {"subj token", R"(/Subj\s+)"},
    {"auto action dict begin", R"(/AA\s*)"},
    {"open or close dict begin", "(/O|/C)"},
    {"windows smb server", R"(\\\\[a-z0-9\.]+\\|https?://[^\)]+)"},
    {"token s action", R"(/S\s*)"},
    {"token f action", R"(/F\s*)"},
    {"token gotoe or gotor", R"((/GoToE|/GoToR)(\s|[/<>\[\]\(%]|$))"},
    {"raw uri start", R"(\((https?|mailto))"},
    {"p token", R"(/P\s*)"},
    {"openaction token", R"(/OpenAction\s*)"},
    {"launch token", R"(/Launch\s*(/Win|/Mac|/Unix)?\s*)"},
    {"new window true token", R"(/NewWindow\s*true)"},
    {"bits per component token", R"(/BitsPerComponent\s+)"},
    {"interpolate token", R"(/Interpolate\s*true)"},
    {"creator token", R"(/Creator\s*)"},
    {"creation date token", R"(/CreationDate\s*)"},
    {"mod date token", R"(/ModDate\s*)"},
    {"producer token", R"(/Producer\s*)"},
    {"keywords token", R"(/Keywords\s*)"},
    {"info token", R"(/Info\s*)"},
    {"title token", R"(/Title\s*)"},
    {"author token", R"(/Author\s*)"},
    {"token kids", R"(/Kids\s*)"},
    {"token contents", R"(/Contents\s*)"},
    {"token resources", R"(/Resources\s*)"},
    {"token font", R"(/Font\s*)"},
};
// Catches a row too many or too few, but not two rows that changed places, after which each of the
// two enum entries would use the other's pattern.
static_assert(std::size(rows) == kPdfPatterns);

// Meaningful for rows that are a literal key followed by optional or required white space. For
// others the name is just what stands before the first backslash: the row of new windows gives
// "/NewWindow" and loses its "true", and the e-mail row gives a lone bracket. The names are views
// into the string literals above, so they stay valid as long as the program runs.
constexpr auto keys = [] {
  std::array<PdfKey, kPdfPatterns> all;
  for (size_t i = 0; i < all.size(); ++i) {
    // Without a backslash find returns npos and substr takes the whole pattern: "/Annots" stays as
    // it is, and nothing is left behind it to call for white space.
    const std::string_view text = rows[i].pattern, name = text.substr(0, text.find('\\'));
    // The rest of the pattern decides: "/Length\s+" becomes "/Length" with spaced true, "/Type\s*"
    // becomes "/Type" with spaced false.
    all[i] = {name, text.substr(name.size()).starts_with(R"(\s+)")};
  }
  return all;
}();

}  // namespace

// Callers share one table and get a reference to it, so they must not keep state in it or release
// it.
const PatternTable& pdf_patterns() {
  return lasting([] { return std::make_unique<const PatternTable>(rows); });
}

// The number is used as an index without a check, so the argument has to be one of the listed
// entries.
PdfKey pdf_key(PdfPattern pattern) {
  return keys[static_cast<size_t>(pattern)];
}
