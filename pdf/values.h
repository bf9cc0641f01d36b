// Reads values of dictionaries. There is no tree of values: a key is looked for in the dictionary's text, and
// what stands behind it is taken when it has the form that is asked for.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "pdf/cursor.h"
#include "pdf/document.h"
#include "pdf/patterns.h"

// Where a pattern first matches outside literal strings.
struct PdfToken {
  size_t begin, end;
};
std::optional<PdfToken> find_token(PdfPattern pattern, std::string_view text);

// Cuts the value off with which the text begins: a string, an array, a dictionary, a name, a reference or a
// word. Empty at the end of the text.
std::string_view take_value(std::string_view& text);
// The value of a key, without white space and comments in front. Only the dictionary's own keys count, not
// those of others inside it, and of several the last. Empty when there is none.
std::string_view value_of(std::string_view dictionary, std::string_view key);

// The reference ("12 0 R") with which the text begins, after white space.
struct PdfReference {
  pdf_object_id_s id;
  size_t end;  // offset behind it
};
std::optional<PdfReference> object_parse_reference(std::string_view text);

// What the reference with which a text begins leads to, or the text itself when there is none. Readers follow
// several in a row, but no circle.
std::string_view follow_references(pdf_document_s& document, std::string_view text);

// The number that readers find behind a key of the dictionary, here or in the object referred to.
std::optional<uint32_t> number_of(pdf_document_s& document, std::string_view dictionary,
                                  std::string_view key);

// The readers pass occurrences of the key whose value has none of the forms they take, and answer nothing
// when no occurrence is left. Values are views that live as long as the document.
//
// `object` is the one whose text is read, null for a trailer's: a reference to itself leads nowhere. Without
// a document no reference is followed. One to an object that doesn't exist sets "objectLookupNotFound".

std::optional<uint32_t> document_extract_int_value(pdf_document_s* document, const pdf_object_s* object,
                                                   std::string_view text, PdfPattern key);
// Those of an array, or the only one.
std::optional<std::vector<uint32_t>> document_extract_int_values(pdf_document_s* document,
                                                                 const pdf_object_s* object,
                                                                 std::string_view text, PdfPattern key);
// What stands between "<<" and ">>", here or in the object referred to; never empty.
std::optional<std::string_view> document_extract_dict_value(pdf_document_s* document,
                                                            const pdf_object_s* object, std::string_view text,
                                                            PdfPattern key);
// The first string that isn't blank: what stands between its parentheses, escapes and all.
std::optional<std::string_view> document_extract_string_value(pdf_document_s* document,
                                                              const pdf_object_s* object,
                                                              std::string_view text, PdfPattern key);
// An array with its brackets.
std::optional<std::string_view> document_extract_array_value(std::string_view text, PdfPattern key);
// What `value` reads behind the key, if anything.
std::optional<std::string_view> document_extract_name_value(pdf_document_s* document,
                                                            const pdf_object_s* object, std::string_view text,
                                                            PdfPattern key,
                                                            std::string_view (*value)(PdfCursor));

// The first reference that stands right behind the key.
std::optional<pdf_object_id_s> document_extract_object_reference(std::string_view text, PdfPattern key);

// The string behind the first occurrence of the key that has one. A reference gives the strings of all
// objects of its id, since one of them may hide the other.
struct PdfStrings {
  struct String {
    std::string_view text;
    pdf_object_s* object;  // that is the string; null for one that stands in the text
  };
  std::vector<String> strings;
  size_t end;  // offset in the text behind what was read
};
std::optional<PdfStrings> document_extract_all_string_values(pdf_document_s& document,
                                                             const pdf_object_s* object,
                                                             std::string_view text, PdfPattern key);

// The first object of that id whose stream can be read and isn't empty, or null.
OSTREL_EXPORT pdf_object_s* document_get_object_and_stream(pdf_document_s& document, pdf_object_id_s id);

// The objects that the references in a text lead to, as often as they stand there.
OSTREL_EXPORT std::vector<pdf_object_s*> document_get_referenced_objects(const pdf_document_s& document,
                                                                         std::string_view text);

// For hosts: the objects that have any of these of the first 32 flags, those whose dictionary a pattern
// matches, and the reference behind a key.
OSTREL_EXPORT std::vector<pdf_object_s*> document_get_objects_with_flag(pdf_document_s& document,
                                                                        uint32_t flags);
OSTREL_EXPORT std::vector<pdf_object_s*> document_get_objects_with_token(pdf_document_s& document,
                                                                         PdfPattern token);
OSTREL_EXPORT std::optional<pdf_object_id_s> document_get_identifier_referenced_object(std::string_view text,
                                                                                       PdfPattern key);
