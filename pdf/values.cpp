#include "pdf/values.h"

#include "pdf/cursor.h"
#include "pdf/object.h"
#include "pdf/text.h"
#include "toolkit/escapes.h"

namespace {

std::optional<uint32_t> numberAt(std::string_view text) {
  PdfCursor cursor(text);
  cursor.spaces();
  const std::string_view digits = cursor.digits();
  return digits.empty() ? std::nullopt : std::optional(numberOf(digits));
}

// The literal string that the text begins with after white space. One without an end is none.
std::optional<std::string_view> stringAt(std::string_view text) {
  PdfCursor cursor(text);
  cursor.spaces();
  if (!cursor.pass("(")) return {};
  const size_t end = find_end_string(cursor.rest());
  return end == text.npos ? std::nullopt : std::optional(cursor.rest().substr(0, end));
}

// The places where the value of a key may stand: behind each occurrence of it, or in the object that is
// referred to there.
class Places {
 public:
  Places(pdf_document_s* document, const pdf_object_s* object, std::string_view text, PdfPattern key)
      : document_(document), object_(object), text_(text), key_(key) {}

  // Null when there are no more. Also behind a reference that leads nowhere, so that nothing else is taken
  // for the value.
  std::string_view next() {
    const auto token = find_token(key_, text_);
    if (!token) return {};
    text_.remove_prefix(token->end);
    const auto reference = document_ ? object_parse_reference(text_) : std::nullopt;
    if (!reference || !reference->id.number) return text_;
    if (object_ && reference->id == object_->id) return {};
    const pdf_object_s* referred = document_get_object(*document_, reference->id, PdfWanted::neither);
    if (!referred) {
      document_->flags.set(PdfFlag::objectLookupNotFound);
      return {};
    }
    return referred->body;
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
  size_t from = 0;  // no string is open there
  while (const auto match = pdf_regexp_get(pattern).find(text.substr(from))) {
    const size_t end = from + match->end, begin = end - match->whole.size();
    const size_t open = openString(text.substr(from, begin - from));
    if (open == text.npos) return PdfToken{begin, end};
    const size_t length = findUnescaped(text.substr(from + open), ')');
    if (length == text.npos) break;
    from += open + length + 1;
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
      if (object && reference->id == object->id) return {};
      const pdf_object_s* referred = document_get_object(*document, reference->id, PdfWanted::dictionary);
      if (referred) return referred->dictionary;
      document->flags.set(PdfFlag::objectLookupNotFound);
      return {};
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
    if (afterSpace(place).starts_with('(')) return stringAt(place);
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
                                                            PdfPattern key, PdfPattern value) {
  Places places(document, object, text, key);
  for (auto place = places.next(); !place.empty(); place = places.next()) {
    const auto match = pdf_regexp_get(value).find(place);
    if (match && match->whole.data() <= afterSpace(place).data()) return match->group(1);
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
      if (object && reference->id == object->id) return {};
      PdfStrings found{{}, from + reference->end};
      pdf_object_s* referred = document_get_object(document, reference->id, PdfWanted::neither);
      for (; referred; referred = referred->nextOfSameId) {
        if (!referred->plain()) continue;
        if (const auto string = stringAt(referred->body)) found.strings.push_back({*string, referred});
      }
      return found.strings.empty() ? std::nullopt : std::optional(std::move(found));
    }
    if (const auto string = stringAt(value)) {
      return PdfStrings{{{*string, nullptr}},
                        static_cast<size_t>(string->data() + string->size() + 1 - text.data())};
    }
  }
  return {};
}

pdf_object_s* document_get_object_and_stream(pdf_document_s& document, pdf_object_id_s id) {
  pdf_object_s* object = document_get_object(document, id, PdfWanted::stream);
  while (object && object->data().empty()) object = object->nextOfSameId;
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
