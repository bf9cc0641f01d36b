/*
 * Records a trailer for each "trailer" keyword that "<<" follows, reading in order its dictionary,
 * the startxref number and "%%EOF". A part that is absent or broken sets a flag, and reading goes
 * on from where it was. `at` stays an offset into the whole source.
 */
#include "core/numbers.h"
#include "pdf/cursor.h"
#include "pdf/object.h"
#include "pdf/patterns.h"
#include "pdf/steps.h"

void parse_trailers(pdf_document_s& document) {
  const std::string_view source = document.source;
  constexpr std::string_view keyword = "trailer";

  // The loop has no step of its own: the body moves `at` past the keyword before any `continue`,
  // or the same one would be found forever.
  for (size_t at = source.find(keyword); at != source.npos; at = source.find(keyword, at)) {
    PdfCursor start(source.substr(at += keyword.size()));
    start.spaces();
    if (!start.pass("<<")) continue;
    at += start.offset();

    pdf_trailer_s trailer;
    const PdfDictionary dictionary = extract_dictionary(source.substr(at));
    if (dictionary.complete) {
      at += dictionary.end;
      const PdfPlainDictionary plain = plain_dictionary(document, dictionary.text);
      trailer.dictionary = plain.text;
      trailer.flags.set(PdfTrailerFlag::emptyDictionary, dictionary.text.empty());
      trailer.flags.set(PdfTrailerFlag::encodedDictionary, plain.escapes > 0);
      trailer.flags.set(PdfTrailerFlag::commentInDictionary, plain.hadComment);
      trailer.flags.set(PdfTrailerFlag::containEncryptKeyword,
                        pdf_regexp_get(PdfPattern::encryptToken).find(plain.text).has_value());
    } else {
      trailer.flags.set(PdfTrailerFlag::incompleteDictionary);
    }

    std::string_view rest = afterSpace(source.substr(at));
    // "%%" is no comment here, as it has to be left for the check of "%%EOF".
    if (rest.size() >= 2 && rest[0] == '%' && rest[1] != '%') {
      rest = afterSpace(rest.substr(endOfLine(rest)));
      trailer.flags.set(PdfTrailerFlag::commentAfterStartxref);
    }
    PdfCursor cursor(rest);
    std::string_view offset;
    if (cursor.pass("startxref") && !cursor.spaces().empty()) offset = cursor.digits();
    // "startxref %%EOF" has no digits, so `rest` still begins at "startxref" and both flags are
    // set.
    if (offset.empty()) {
      trailer.flags.set(PdfTrailerFlag::missingStartxref);
    } else {
      trailer.startxref = toInt32(offset);
      rest = cursor.rest();
    }
    rest = afterSpace(rest);
    if (rest.starts_with("%%EOF")) {
      rest.remove_prefix(5);
    } else {
      trailer.flags.set(PdfTrailerFlag::missingEof);
    }
    // `rest` is a tail of the source: of 100 bytes with 30 left, the search resumes at 70.
    at = source.size() - rest.size();
    document_trailer_add(document, trailer);
  }
}
