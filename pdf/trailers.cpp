#include "core/numbers.h"
#include "pdf/cursor.h"
#include "pdf/object.h"
#include "pdf/patterns.h"
#include "pdf/steps.h"

namespace {

// Finds the dictionaries of trailers. Each "trailer<<" may be one that doesn't end, so a file of nothing else
// would be read again and again.
class TrailerDictionaries {
 public:
  TrailerDictionaries(std::string_view text, uint32_t limit)
      : text_(text), limit_(limit ? limit : text.size()) {}

  PdfDictionary at(size_t begin) {
    if (nextEnd_ < begin) nextEnd_ = std::min(text_.find(">>", begin), text_.size());
    const std::string_view text = text_.substr(begin, limit_);
    if (nextEnd_ - begin >= text.size() || inVain_ > most) return {text, text.size(), false};
    const PdfDictionary dictionary = extract_dictionary(text, 0);
    if (!dictionary.complete) inVain_ += text.size();
    return dictionary;
  }

 private:
  static constexpr size_t most = 32 << 20;  // bytes read in vain; behind them no dictionary is found any more

  std::string_view text_;
  size_t limit_;
  size_t nextEnd_ = 0;  // of the next ">>"
  size_t inVain_ = 0;
};

}  // namespace

void parse_trailers(pdf_document_s& document) {
  const std::string_view source = document.source;
  TrailerDictionaries dictionaries(source, document.config->dictMaxSize);
  constexpr std::string_view keyword = "trailer";

  for (size_t at = source.find(keyword); at != source.npos; at = source.find(keyword, at)) {
    PdfCursor start(source.substr(at += keyword.size()));
    start.spaces();
    if (!start.pass("<<")) continue;
    at += start.offset();

    pdf_trailer_s trailer;
    const PdfDictionary dictionary = dictionaries.at(at);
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
    if (rest.size() >= 2 && rest[0] == '%' && rest[1] != '%') {
      rest = afterSpace(rest.substr(std::min(rest.find_first_of("\r\n"), rest.size())));
      trailer.flags.set(PdfTrailerFlag::commentAfterStartxref);
    }
    PdfCursor cursor(rest);
    std::string_view offset;
    if (cursor.pass("startxref") && !cursor.spaces().empty()) offset = cursor.digits();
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
    at = source.size() - rest.size();
    document_trailer_add(document, trailer);
  }
}
