// Objects and their dictionaries.
#pragma once

#include <string_view>

#include "pdf/document.h"

struct PdfDictionary {
  std::string_view text;  // between "<<" and ">>"; empty when hardly more than white space stands there
  size_t end;             // offset behind it
  bool complete;          // false: no end was found, it runs as far as was looked
};
// The dictionary that the text begins with, its "<<" left out.
PdfDictionary extract_dictionary(std::string_view text);

// A dictionary as it is read, without the comments and "#" escapes that may hide its words.
struct PdfPlainDictionary {
  std::string_view text;
  uint32_t escapes = 0, percent = 0;  // escapes undone, and how many percent of the text's bytes they are
  bool hadComment = false;
};
PdfPlainDictionary plain_dictionary(pdf_document_s& document, std::string_view text);

// Reads an object from its body, a view of bytes that the document keeps.
pdf_object_s parse_object(pdf_document_s& document, std::string_view body, pdf_object_id_s id,
                          FlagSet<PdfObjectFlag> flags);

// Names as documents have them, "unknown" for none.
const char* object_type_string(PdfType type);
const char* object_subtype_string(PdfSubtype subtype);
// Letters that stand for them in the fingerprint, "?" for none.
char object_type_abbreviated_char(PdfType type);
char object_subtype_abbreviated_char(PdfSubtype subtype);
