/*
 * Reads values straight from the text of PDF dictionaries, by searching and cutting. Most readers
 * look for a key with find_token, mostly through Places, which hands them the text behind each
 * occurrence or the content of the object referred to, until one has the wanted form. value_of and
 * number_of instead cut the dictionary into whole values with take_value, so that nested keys
 * don't count. Text is returned as views, and searching is paid for from the Purse.
 */
#include "pdf/values.h"

#include "pdf/find.h"
#include "pdf/object.h"
#include "pdf/text.h"
#include "pdf/unpack.h"
#include "toolkit/escapes.h"

namespace {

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
  // afterSpace cuts only the front off, so the difference in size is the offset of the string. For
  // " (one) " begin is 1 and length 3, and the end is 1 + 3 + 2 = 6, the 2 being for the
  // parentheses.
  const size_t begin = text.size() - string.size();
  if (string.starts_with('(')) {
    const size_t length = find_end_string(string.substr(1));
    if (length == text.npos) return {};
    return String{string.substr(1, length), begin + length + 2};
  }
  // Without a document the digits stay empty, and the return behind this keeps the null pointer
  // from being used.
  const std::string_view digits = document ? hex_string(string, false) : std::string_view();
  if (digits.empty()) return {};
  const std::string_view literal = document->keep(decode_hex_encoded_string(digits));
  return String{literal.substr(1, literal.size() - 2), begin + digits.size()};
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
  // An object that refers to itself gets null like a missing one, but without the flag, since it
  // does exist.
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
    // The text is cut behind each key found, so the next call goes on from there, even after one
    // that returned another object's content. An empty view stands for the end, which is why an
    // object with empty content is passed over and not returned.
    while (const auto token = find_token(key_, text_)) {
      text_.remove_prefix(token->end);
      const auto reference = document_ ? object_parse_reference(text_) : std::nullopt;
      // Without a document, or with object number 0, the reference itself is the place: a reader
      // of numbers then takes the 12 of "12 0 R".
      if (!reference || !reference->id.number) return text_;
      const pdf_object_s* referred = follow(*document_, object_, reference->id, PdfWanted::neither);
      if (!referred) continue;
      payForReading(referred->body.size());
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
  std::optional<PdfToken> found;
  const bool mayHave = !letter || findBytes(text, key.name, 0, 0) != text.npos;  // most dictionaries haven't
  size_t i = mayHave ? 0 : text.size();
  for (; i < text.size() && !found; ++i) {
    if (text[i] == '(') {
      // Without a closing parenthesis this goes to the end of the text, so no key is found behind
      // an unclosed one.
      i += std::min(findUnescaped(text.substr(i), ')'), text.size() - i);
    } else if (text[i] == '/' && i + 1 < text.size() && (!letter || text[i + 1] == letter)) {
      PdfCursor cursor(text.substr(i));
      if (passKey(cursor, pattern, key)) found = PdfToken{i, i + cursor.offset()};
    }
  }
  Purse::pay(kPdfLook + i);
  return found;
}

std::string_view take_value(std::string_view& text) {
  text = contentOf(text);
  if (text.empty()) return {};
  const auto stringEnd = [&](size_t open) {
    // The length counts from behind the parenthesis: for "(ab)" it is 2, and 0 + 2 + 2 = 4 is the
    // offset behind the string. An unclosed string takes the rest of the text.
    const size_t length = find_end_string(text.substr(open + 1));
    return length == text.npos ? text.size() : open + length + 2;
  };
  size_t end = 0;
  if (text.starts_with("<<")) {
    end = 2 + extract_dictionary(text.substr(2)).end;
  } else if (text[0] == '<') {
    end = std::min(text.find('>'), text.size() - 1) + 1;
  } else if (text[0] == '(') {
    end = stringEnd(0);
  } else if (text[0] == '[') {
    // Brackets in strings and comments don't count, as the loop leaps over both. In "[1 (]) 2]" it
    // goes from offset 3 to 6, and the bracket at 8 brings the depth back to 0, so the end is 9.
    // An unclosed array takes the rest of the text.
    size_t depth = 0;
    do {
      depth += text[end] == '[';
      depth -= text[end] == ']';
      end = text[end] == '(' ? stringEnd(end) : text[end] == '%' ? endOfLine(text, end) : end + 1;
    } while (depth && end < text.size());
  } else if (const auto reference = object_parse_reference(text)) {
    // This case has to come before the plain word, or "12 0 R" would be cut to "12".
    end = reference->end;
  } else {
    // Cutting at least one byte lets callers loop until the text is empty. A slash also ends a
    // name, hence its own test below: "/Kids/Count" gives "/Kids".
    end = 1;  // also of what begins nothing, such as "]"
    if (text[0] == '/' || !PdfCursor::endsName(text[0]))
      while (end < text.size() && !PdfCursor::endsName(text[end])) ++end;
  }
  Purse::pay(kPdfLook + end);
  const std::string_view value = text.substr(0, end);
  text.remove_prefix(end);
  return value;
}

std::string_view value_of(std::string_view dictionary, std::string_view key) {
  std::string_view found;
  if (!holds(dictionary, key)) return found;
  payForReading(dictionary.size());
  // Names and values are taken in pairs, so a value that looks like the key isn't one:
  // "/Type/Count/Count 3" gives /Type with /Count, then /Count with 3. What isn't a name where a
  // key should stand is dropped alone.
  while (!dictionary.empty()) {
    const std::string_view name = take_value(dictionary);
    if (!name.starts_with('/')) continue;
    const std::string_view value = take_value(dictionary);
    if (name.substr(1) == key) found = value;
  }
  return found;
}

// The end counts from the start of the text, white space included: it is 7 for " 12 0 R/F". Object
// number 0 is accepted, so callers that don't want it test id.number.
std::optional<PdfReference> object_parse_reference(std::string_view text) {
  PdfCursor cursor(text);
  std::string_view first, second;
  if (!cursor.twoNumbers(first, second) || cursor.spaces().empty() || !cursor.pass("R")) return {};
  return PdfReference{{numberOf(first), numberOf(second)}, cursor.offset()};
}

std::string_view follow_references(pdf_document_s& document, std::string_view text) {
  constexpr int most = 10;
  // The tenth look is the last, so nine references in a row can be followed to a value. A longer
  // chain, a circle or an id without an object gives an empty view.
  for (int i = 0; i < most; ++i) {
    const auto reference = object_parse_reference(text);
    if (!reference) return text;
    pdf_object_s* object = document_get_current_object(document, reference->id);
    if (!object) break;
    // Worked out once and kept in the object, so that later references to it don't repeat the
    // work.
    if (!object->value) object->value = plain_dictionary(document, contentOf(object->body)).text;
    text = *object->value;
  }
  return {};
}

std::optional<uint32_t> number_of(pdf_document_s& document, std::string_view dictionary,
                                  std::string_view key) {
  // Going by value_of, this takes the last of the dictionary's own keys, where
  // document_extract_int_value takes the first occurrence that has a number, nested or not. A
  // minus sign gives nothing.
  PdfCursor cursor(follow_references(document, value_of(dictionary, key)));
  cursor.pass("+");
  const std::string_view digits = cursor.digits();
  return digits.empty() ? std::nullopt : std::optional(numberOf(digits));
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
    // Whatever isn't a digit is passed byte by byte, so "1.5" gives 1 and 5. The jump at the end
    // of the loop is needed, or "20" would give 20 and then 0.
    for (size_t i = 0; i < array.size(); ++i) {
      const std::string_view digits = PdfCursor(array.substr(i)).digits();
      if (digits.empty()) continue;
      Purse::pay(kPdfLook);
      values.push_back(numberOf(digits));
      i += digits.size() - 1;
    }
    // An array without numbers ends the search with an empty vector, which isn't the same as
    // finding nothing.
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
      payForReading(referred->dictionary.size());
      return referred->dictionary;
    }
    const std::string_view value = afterSpace(text);
    if (value.starts_with("<<")) {
      const std::string_view dictionary = extract_dictionary(value.substr(2)).text;
      // An empty dictionary ends the search, even if the key occurs again behind it.
      return dictionary.empty() ? std::nullopt : std::optional(dictionary);
    }
    // Counted from the end, this stays right while the front of the text is cut off. In "/EF
    // 1/EF<</F 1>>" 12 bytes are left behind the first key and the "<<" is at 4 of them, so it
    // becomes 8. Without a "<<" it is 0.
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
    // Null in place of the document makes hexadecimal strings count as none, so the search goes on
    // to the next occurrence.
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
  // An offset and not a shortened text, because the result's end has to count from the start of
  // the caller's text.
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
                                   : document_get_first_object(document, reference->id);
      for (; referred; referred = referred->nextOfSameId) {
        Purse::pay(kPdfLook);
        if (!referred->plain()) continue;
        payForReading(referred->body.size());
        // The object may hold a reference to the string instead of the string; the entry still
        // names the object of the first reference. Blank strings are kept, unlike in
        // document_extract_string_value.
        if (const auto string = stringAt(&document, follow_references(document, contentOf(referred->body))))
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
  pdf_object_s* const first = document_get_first_object(document, id);
  if (!first) document.flags.set(PdfFlag::objectLookupNotFound);
  pdf_object_s* object = document_get_object(document, id, PdfWanted::stream);
  if (!object || !read_stream(document, *object).empty()) return object;
  // Only when the stream of the object that the lookup chose reads as empty are all objects of the
  // id tried, from the first on.
  for (object = first; object && read_stream(document, *object).empty(); object = object->nextOfSameId)
    Purse::pay(kPdfLook);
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
    // The pattern runs over the raw text, so unlike find_token it can also match inside literal
    // strings.
    return !object.dictionary.empty() && pdf_regexp_get(token).find(object.dictionary);
  });
}

std::optional<pdf_object_id_s> document_get_identifier_referenced_object(std::string_view text,
                                                                         PdfPattern key) {
  return document_extract_object_reference(text, key);
}
