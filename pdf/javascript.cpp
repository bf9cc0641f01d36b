/*
 * Finds an object's script and completes it with data that the script would read from elsewhere in
 * the document. extract takes the first source that yields one: a referenced object, a string in
 * the dictionary, or script tags in the stream. The script is stored in the document and then
 * edited in place: assignments for subjects and raw values are written in, and at last hex escapes
 * are decoded. What was looked up is kept as views into the objects' data, which has to stay
 * unchanged while the extractor is in use.
 */
#include "pdf/javascript.h"

#include <algorithm>

#include "pdf/cursor.h"
#include "pdf/find.h"
#include "pdf/scripttags.h"
#include "pdf/text.h"
#include "pdf/values.h"

namespace {

constexpr std::string_view begin = "// Beginning of references added by the Quenvel PDF Parser\n";
constexpr std::string_view end = "// End of references added by the Quenvel PDF Parser\n";

constexpr bool isWord(char c) {
  return isLetter(c) || isDigit(c) || c == '_';
}

// The name that ends at a place.
std::string_view nameBefore(std::string_view text, size_t at) {
  // Gives an empty name when the character before the place is no letter, digit or underscore.
  size_t start = at;
  while (start && isWord(text[start - 1])) --start;
  return text.substr(start, at - start);
}

// Where an element of an array is asked for its subject, as in "notes[i].subject": the place of the bracket.
size_t findSubjectOfElement(std::string_view code) {
  constexpr std::string_view subject = "].subject";
  for (size_t at = find_text(code, subject); at != npos; at = find_text(code, subject, at + 1)) {
    const std::string_view index = nameBefore(code, at);
    const size_t bracket = at - index.size();
    // In "c=n[i].subject" the index "i" ends at 5 and starts at 4, so 3 is returned. An empty
    // index, as in "n[]", is passed over.
    if (!index.empty() && bracket && code[bracket - 1] == '[') return bracket - 1;
  }
  return npos;
}

// What stands between two tags on one line. Null when there is nothing of the kind.
std::string_view betweenTags(std::string_view data, std::string_view open, std::string_view close) {
  for (size_t at = find_text(data, open); at != npos; at = find_text(data, open, at)) {
    at += open.size();
    const size_t lineEnd = endOfLine(data, at);
    const std::string_view line = data.substr(at, lineEnd - at);
    // The last closing tag on the line counts, so "<f>one</f>two</f>" gives "one</f>two". An empty
    // value isn't null and ends the search too.
    const size_t length = line.rfind(close);
    if (length != npos) return line.substr(0, length);
    at = lineEnd;
  }
  return {};
}

}  // namespace

void ScriptExtractor::extract(pdf_object_s& object) {
  Code found = fromReference(object);
  if (!found) found = fromString(object);
  if (!found) found = fromStream(object);
  // In an encrypted document a script may still be cipher text, so only plain ones are taken.
  if (!found || (document_.encrypted && !is_plain(found->code))) return;

  document_javascript_code_add(document_, std::move(*found));
  std::string& code = document_.javascript.back().code;
  addSubject(code);
  addRawValue(code);
  addAnnotations(code);
  // Counted with the added lines but before the escapes are decoded, which shortens the code.
  document_.totalJavascriptLength += static_cast<uint32_t>(code.size());
  if (document_.config->convertHexStream) {
    Unescaped unescaped = decode_hex_to_str(code, false);
    if (unescaped.escapes) {
      object.flags.set(PdfObjectFlag::hexEncodedJs);
      document_.hexJavascriptEscapes += unescaped.escapes;
      code = std::move(unescaped.text);
    }
  }
}

ScriptExtractor::Code ScriptExtractor::fromReference(const pdf_object_s& object) {
  std::string_view text = object.dictionary;
  while (const auto token = find_token(PdfPattern::jsToken, text)) {
    text.remove_prefix(token->end);
    const auto reference = object_parse_reference(text);
    if (!reference || !reference->id.number) continue;
    // Set even when the object referred to doesn't exist; the search then goes on to the next key.
    document_.flags.set(PdfFlag::javascriptDictionaryReference);
    pdf_object_s* holder = document_get_object_and_stream(document_, reference->id);
    if (!holder) continue;
    holder->flags.set(PdfObjectFlag::javascriptReference);
    // The script belongs to the object that holds it, not to the one that refers to it.
    return pdf_javascript_code_s{holder, copy(holder->data()), "JavaScript reference",
                                 pdf_javascript_code_s::referencedStream};
  }
  return {};
}

ScriptExtractor::Code ScriptExtractor::fromString(pdf_object_s& object) {
  std::string_view text = object.dictionary;
  while (const auto found =
             document_extract_all_string_values(document_, &object, text, PdfPattern::jsToken)) {
    text.remove_prefix(found->end);
    for (const auto& string : found->strings) {
      if (isBlank(string.text)) continue;
      object.flags.set(PdfObjectFlag::javascriptDictionary);
      document_.flags.set(PdfFlag::javascriptDictionaryDirect);
      return pdf_javascript_code_s{&object, copy(string.text), "JavaScript dictionary",
                                   pdf_javascript_code_s::dictionaryString};
    }
  }
  return {};
}

ScriptExtractor::Code ScriptExtractor::fromStream(pdf_object_s& object) {
  if (!object.stream) return {};
  std::string_view data = object.data();
  // A malformed stream without decoded data is searched in its raw form.
  if (!data.data() && object.stream->flags.has(PdfStreamFlag::malformedStream)) data = object.stream->raw;

  Code found;
  while (const ScriptTag tag = find_script_begin(data)) {
    data.remove_prefix(tag.end);
    const ScriptTag close = find_script_end(data);
    const std::string_view block = data.substr(0, close.begin);
    if (!found) found = {&object, {}, "JavaScript stream", pdf_javascript_code_s::scriptBlock};
    if (close) {
      object.flags.set(PdfObjectFlag::javascriptStream);
      document_.flags.set(PdfFlag::javascriptStream);
      found->origin = pdf_javascript_code_s::scriptBlock;
    } else {
      object.flags.set(PdfObjectFlag::javascriptStreamMalformed);
      document_.flags.set(PdfFlag::javascriptStreamMalformed);
      found->origin = pdf_javascript_code_s::scriptBlockWithoutEnd;
    }
    // One empty block discards the blocks before it too, though the flags stay set.
    if (block.empty()) return {};
    // Blocks are joined without a separator: "a;" and "b;" give "a;b;".
    found->code += copy(block);
    data.remove_prefix(block.size());
  }
  return found;
}

std::string ScriptExtractor::copy(std::string_view text) {
  // Paid before the copy is made, as many objects may refer to one large stream.
  payForKeeping(text.size());
  return std::string(text);
}

void ScriptExtractor::assign(std::string& code, std::string_view variable, std::string_view value) {
  // Null means not found. An empty value that isn't null is still assigned.
  if (!value.data()) return;
  // The script's own length is paid as well, because inserting at the front moves all of it.
  payForKeeping(value.size() + code.size());
  std::string text(begin);
  ((text += variable) += " = '") += value;
  (text += "';\n") += end;
  code.insert(0, text);
}

void ScriptExtractor::addSubject(std::string& code) {
  if (!holds(code, "this.subject")) return;
  if (!subject_) {
    // Filled with a null view first, so that a search without result isn't repeated for the next
    // script.
    subject_.emplace();
    for (pdf_object_s& object : document_.objects) {
      const auto id = document_extract_object_reference(object.dictionary, PdfPattern::subjectToken);
      if (!id) continue;
      document_.flags.set(PdfFlag::javascriptVariableSubject);
      object.flags.set(PdfObjectFlag::javascriptUseOfPdfSubject);
      const pdf_object_s* holder = document_get_object_and_stream(document_, *id);
      if (holder) subject_ = holder->data();
      // The first reference decides, even when its object is missing.
      break;
    }
  }
  assign(code, "this.subject", *subject_);
}

void ScriptExtractor::addRawValue(std::string& code) {
  const size_t use = find_text(code, ".rawValue");
  if (use == npos) return;
  // A copy, since assign changes the code that a view would point into. Only the first use of
  // .rawValue is looked at.
  const std::string name(nameBefore(code, use));
  if (!name.empty()) assign(code, name, rawValue(name));
}

std::string_view ScriptExtractor::rawValue(const std::string& name) {
  // The entry is made before the search, so a name that isn't found is remembered as null.
  const auto [found, isNew] = rawValues_.try_emplace(name);
  if (!isNew) return found->second;
  const std::string open = "<" + name + ">", close = "</" + name + ">";
  for (pdf_object_s& object : document_.objects) {
    Purse::pay(kPdfLook);
    const std::string_view data = object.data();
    const std::string_view value = betweenTags(data, open, close);
    if (!value.data()) continue;
    document_.flags.set(PdfFlag::javascriptVariableRawValue);
    object.flags.set(PdfObjectFlag::javascriptUseOfPdfRawvalue);
    found->second = value;
    break;
  }
  return found->second;
}

void ScriptExtractor::addAnnotations(std::string& code) {
  constexpr size_t most = 10;
  const size_t bracket = findSubjectOfElement(code);
  if (bracket == npos) return;
  const std::string name(nameBefore(code, bracket));
  if (name.empty()) return;
  const auto& subjects = annotations();
  if (subjects.empty()) return;

  std::string text = "\n" + std::string(begin);
  // The index counts the subjects found, not the annotations, as those without one are left out.
  for (size_t i = 0; i < std::min(most, subjects.size()); ++i) {
    Purse::pay(subjects[i].size() + name.size());
    text += name + "[" + std::to_string(i) + "].subject = '";
    (text += subjects[i]) += "';\n";
  }
  text += end;
  // The lines go behind the last semicolon before the array's name, so that earlier statements can
  // set up the array first: in "a;b;c=n[i].subject" they follow "b;". Without a semicolon they go
  // to the front.
  const size_t statement = code.rfind(';', bracket - name.size());
  code.insert(statement == npos ? 0 : statement + 1, text);
}

const std::vector<std::string_view>& ScriptExtractor::annotations() {
  if (annotations_) return *annotations_;
  annotations_.emplace();
  // Only the first object with annotations is used.
  const auto page =
      std::find_if(document_.objects.begin(), document_.objects.end(),
                   [](const pdf_object_s& object) { return object.dictionary.find("/Annots") != npos; });
  if (page == document_.objects.end()) return *annotations_;
  document_.flags.set(PdfFlag::javascriptVariableGetAnnots);
  const auto array = document_extract_array_value(page->dictionary, PdfPattern::annotsToken);
  if (!array) return *annotations_;
  for (const pdf_object_s* note : document_get_referenced_objects(document_, *array)) {
    const auto id = document_extract_object_reference(note->dictionary, PdfPattern::subjToken);
    pdf_object_s* holder = id ? document_get_object_and_stream(document_, *id) : nullptr;
    if (!holder) continue;
    holder->flags.set(PdfObjectFlag::javascriptUseOfPdfGetannots);
    annotations_->push_back(holder->data());
  }
  return *annotations_;
}
