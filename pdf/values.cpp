#include "pdf/values.h"

#include "pdf/object.h"
#include "pdf/text.h"
#include "toolkit/escapes.h"

namespace {

constexpr size_t kObject = 64;  // bytes that a look at an object counts

std::optional<uint32_t> numberAt(std::string_view text) {
  PdfCursor cursor(text);
  cursor.spaces();
  const std::string_view digits = cursor.digits();
  return digits.empty() ? std::nullopt : std::optional(numberOf(digits));
}

struct String {
  std::string_view text;
  size_t end;  // offset behind it
};

// The string that the text begins with after white space; one without an end is none. Of a hexadecimal one
// the document keeps what it stands for; without a document only literal ones count.
std::optional<String> stringAt(pdf_document_s* document, std::string_view text) {
  const std::string_view string = afterSpace(text);
  const size_t begin = text.size() - string.size();
  if (string.starts_with('(')) {
    const size_t length = find_end_string(string.substr(1));
    if (length == text.npos) return {};
    return String{string.substr(1, length), begin + length + 2};
  }
  const std::string_view digits = document ? hex_string(string, false) : std::string_view();
  if (digits.empty()) return {};
  const auto literal = document->keep(decode_hex_encoded_string(digits));
  if (!literal) return {};
  return String{literal->substr(1, literal->size() - 2), begin + digits.size()};
}

// Passes a key with the white space behind it.
bool passKey(PdfCursor& cursor, PdfPattern pattern, PdfKey key) {
  if (pattern == PdfPattern::openOrCloseDictBegin) return cursor.pass("/O") || cursor.pass("/C");
  if (!cursor.pass(key.name)) return false;
  const bool spaced = !cursor.spaces().empty();
  if (pattern == PdfPattern::launchToken) {
    if (cursor.pass("/Win") || cursor.pass("/Mac") || cursor.pass("/Unix")) cursor.spaces();
  }
  return spaced || !key.spaced;
}

// The object behind a reference that stands in `object`, or null.
pdf_object_s* follow(pdf_document_s& document, const pdf_object_s* object, pdf_object_id_s id,
                     PdfWanted wanted) {
  if (object && id == object->id) return nullptr;
  pdf_object_s* referred = document_get_object(document, id, wanted);
  if (!referred) document.flags.set(PdfFlag::objectLookupNotFound);
  return referred;
}

// The places where the value of a key may stand: behind each occurrence of it, or in the object that is
// referred to there.
class Places {
 public:
  Places(pdf_document_s* document, const pdf_object_s* object, std::string_view text, PdfPattern key)
      : document_(document), object_(object), text_(text), key_(key) {}

  // Null when there are no more.
  std::string_view next() {
    while (const auto token = find_token(key_, text_)) {
      text_.remove_prefix(token->end);
      const auto reference = document_ ? object_parse_reference(text_) : std::nullopt;
      if (!reference || !reference->id.number) return text_;
      const pdf_object_s* referred = follow(*document_, object_, reference->id, PdfWanted::neither);
      if (!referred || !document_->references.take(referred->body.size())) continue;
      const std::string_view content = contentOf(referred->body);
      if (!content.empty()) return content;
    }
    return {};
  }

 private:
  pdf_document_s* document_;
  const pdf_object_s* object_;
  std::string_view text_;
  PdfPattern key_;
};

template <class Test>
std::vector<pdf_object_s*> objectsWith(pdf_document_s& document, Test test) {
  std::vector<pdf_object_s*> objects;
  for (pdf_object_s& object : document.objects) {
    if (test(object)) objects.push_back(&object);
  }
  return objects;
}

}  // namespace

std::optional<PdfToken> find_token(PdfPattern pattern, std::string_view text) {
  const PdfKey key = pdf_key(pattern);
  const char letter = pattern == PdfPattern::openOrCloseDictBegin ? '\0' : key.name[1];
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '(') {
      const size_t length = findUnescaped(text.substr(i), ')');
      if (length == text.npos) break;
      i += length;
    } else if (text[i] == '/' && i + 1 < text.size() && (!letter || text[i + 1] == letter)) {
      PdfCursor cursor(text.substr(i));
      if (passKey(cursor, pattern, key)) return PdfToken{i, i + cursor.offset()};
    }
  }
  return {};
}

std::optional<PdfReference> object_parse_reference(std::string_view text) {
  PdfCursor cursor(text);
  std::string_view first, second;
  if (!cursor.twoNumbers(first, second) || cursor.spaces().empty() || !cursor.pass("R")) return {};
  return PdfReference{{numberOf(first), numberOf(second)}, cursor.offset()};
}

std::optional<uint32_t> document_extract_int_value(pdf_document_s* document, const pdf_object_s* object,
                                                   std::string_view text, PdfPattern key) {
  Places places(document, object, text, key);
  for (auto place = places.next(); !place.empty(); place = places.next()) {
    if (const auto value = numberAt(place)) return value;
  }
  return {};
}

std::optional<std::vector<uint32_t>> document_extract_int_values(pdf_document_s* document,
                                                                 const pdf_object_s* object,
                                                                 std::string_view text, PdfPattern key) {
  Places places(document, object, text, key);
  for (auto place = places.next(); !place.empty(); place = places.next()) {
    const std::string_view array = PdfCursor(place).array();
    std::vector<uint32_t> values;
    for (size_t i = 0; i < array.size(); ++i) {
      const std::string_view digits = PdfCursor(array.substr(i)).digits();
      if (digits.empty()) continue;
      values.push_back(numberOf(digits));
      i += digits.size() - 1;
    }
    if (!array.empty()) return values;
    if (const auto value = numberAt(place)) return std::vector{*value};
  }
  return {};
}

std::optional<std::string_view> document_extract_dict_value(pdf_document_s* document,
                                                            const pdf_object_s* object, std::string_view text,
                                                            PdfPattern key) {
  size_t last = text.npos;  // how much of the text stands behind the last "<<"; unknown yet
  while (const auto token = find_token(key, text)) {
    text.remove_prefix(token->end);
    const auto reference = document ? object_parse_reference(text) : std::nullopt;
    if (reference && reference->id.number) {
      const pdf_object_s* referred = follow(*document, object, reference->id, PdfWanted::dictionary);
      if (!referred) continue;
      const std::string_view dictionary = referred->dictionary;
      return document->references.take(dictionary.size()) ? std::optional(dictionary) : std::nullopt;
    }
    const std::string_view value = afterSpace(text);
    if (value.starts_with("<<")) {
      const uint32_t limit = document ? document->config->dictMaxSize : 0;
      const std::string_view dictionary = extract_dictionary(value.substr(2), limit).text;
      return dictionary.empty() ? std::nullopt : std::optional(dictionary);
    }
    if (last == text.npos) last = text.size() - std::min(text.rfind("<<"), text.size());
    if (text.size() < last || !last) break;
  }
  return {};
}

std::optional<std::string_view> document_extract_string_value(pdf_document_s* document,
                                                              const pdf_object_s* object,
                                                              std::string_view text, PdfPattern key) {
  Places places(document, object, text, key);
  for (auto place = places.next(); !place.empty(); place = places.next()) {
    const auto string = stringAt(nullptr, place);
    if (string && !isBlank(string->text)) return string->text;
    if (!string && afterSpace(place).starts_with('(')) return {};  // nothing can be told apart behind it
  }
  return {};
}

std::optional<std::string_view> document_extract_array_value(std::string_view text, PdfPattern key) {
  Places places(nullptr, nullptr, text, key);
  for (auto place = places.next(); !place.empty(); place = places.next()) {
    const std::string_view array = PdfCursor(place).array();
    if (!array.empty()) return array;
  }
  return {};
}

std::optional<std::string_view> document_extract_name_value(pdf_document_s* document,
                                                            const pdf_object_s* object, std::string_view text,
                                                            PdfPattern key,
                                                            std::string_view (*value)(PdfCursor)) {
  Places places(document, object, text, key);
  for (auto place = places.next(); !place.empty(); place = places.next()) {
    const std::string_view found = value(PdfCursor(place));
    if (!found.empty()) return found;
  }
  return {};
}

std::optional<pdf_object_id_s> document_extract_object_reference(std::string_view text, PdfPattern key) {
  while (const auto token = find_token(key, text)) {
    text.remove_prefix(token->end);
    const auto reference = object_parse_reference(text);
    if (reference && reference->id.number) return reference->id;
  }
  return {};
}

std::optional<PdfStrings> document_extract_all_string_values(pdf_document_s& document,
                                                             const pdf_object_s* object,
                                                             std::string_view text, PdfPattern key) {
  size_t from = 0;
  while (const auto token = find_token(key, text.substr(from))) {
    from += token->end;
    const std::string_view value = text.substr(from);
    const auto reference = object_parse_reference(value);
    if (reference && reference->id.number) {
      from += reference->end;
      PdfStrings found{{}, from};
      pdf_object_s* referred = object && reference->id == object->id
                                   ? nullptr
                                   : document_get_object(document, reference->id, PdfWanted::neither);
      for (; referred; referred = referred->nextOfSameId) {
        if (!document.references.take(kObject + referred->body.size())) break;
        if (!referred->plain()) continue;
        if (const auto string = stringAt(&document, contentOf(referred->body)))
          found.strings.push_back({string->text, referred});
      }
      if (!found.strings.empty()) return found;
    } else if (const auto string = stringAt(&document, value)) {
      return PdfStrings{{{string->text, nullptr}}, from + string->end};
    } else if (afterSpace(value).starts_with('(')) {
      return {};  // nothing can be told apart behind it
    }
  }
  return {};
}

pdf_object_s* document_get_object_and_stream(pdf_document_s& document, pdf_object_id_s id) {
  pdf_object_s* object = document_get_object(document, id, PdfWanted::stream);
  while (object && object->data().empty()) {
    object = document.references.take(kObject) ? object->nextOfSameId : nullptr;
  }
  if (!object && !document_get_object(document, id, PdfWanted::anything)) {
    document.flags.set(PdfFlag::objectLookupNotFound);
  }
  return object;
}

std::vector<pdf_object_s*> document_get_referenced_objects(const pdf_document_s& document,
                                                           std::string_view text) {
  std::vector<pdf_object_s*> objects;
  for (const std::string_view found : pdf_regexp_get(PdfPattern::objectReference).findAll(text)) {
    const auto reference = object_parse_reference(found);
    pdf_object_s* object = reference && reference->id.number
                               ? document_get_object(document, reference->id, PdfWanted::anything)
                               : nullptr;
    if (object) objects.push_back(object);
  }
  return objects;
}

std::vector<pdf_object_s*> document_get_objects_with_flag(pdf_document_s& document, uint32_t flags) {
  return objectsWith(document, [=](const pdf_object_s& object) { return object.flags.bits() & flags; });
}

std::vector<pdf_object_s*> document_get_objects_with_token(pdf_document_s& document, PdfPattern token) {
  return objectsWith(document, [=](const pdf_object_s& object) {
    return !object.dictionary.empty() && pdf_regexp_get(token).find(object.dictionary);
  });
}

std::optional<pdf_object_id_s> document_get_identifier_referenced_object(std::string_view text,
                                                                         PdfPattern key) {
  return document_extract_object_reference(text, key);
}
