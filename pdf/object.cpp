/*
 * Turns an object's body into its dictionary, types, flags and stream. parse_object sets the
 * order: readDictionary comes first, as it yields both the plain dictionary and the text in which
 * readStream searches; types and options are read from that dictionary; readFilters comes last,
 * because it needs the stream and the type. The object holds views of the body or of text that the
 * document keeps, so it must not outlive the document. One pair of name tables serves both the
 * reading and the lookups by id.
 */
#include "pdf/object.h"

#include <algorithm>
#include <span>

#include "pdf/cursor.h"
#include "pdf/find.h"
#include "pdf/text.h"
#include "pdf/values.h"

namespace {

template <class Id>
struct Name {
  const char* name;
  Id id;
  char letter;
};

// The position of the last row matters: readTypes cuts it off for its first look and uses it alone
// for the second, so new types belong above it.
constexpr Name<PdfType> types[] = {
    {"Action", PdfType::action, 'a'},
    {"Annot", PdfType::annot, 'A'},
    {"Catalog", PdfType::catalog, 'c'},
    {"CMap", PdfType::cmap, 'C'},
    {"EmbeddedFile", PdfType::embeddedFile, 'e'},
    {"Filespec", PdfType::filespec, 'S'},
    {"FontDescriptor", PdfType::fontDescriptor, 'F'},
    {"Metadata", PdfType::metadata, 'm'},
    {"Page", PdfType::page, 'p'},
    {"Pages", PdfType::pages, 'P'},
    {"ObjStm", PdfType::objStm, 'o'},
    {"Outlines", PdfType::outlines, 'O'},
    {"StructElem", PdfType::structElem, 's'},
    {"StructTreeRoot", PdfType::structTreeRoot, 'S'},
    {"XObject", PdfType::xobject, 'X'},
    {"XRef", PdfType::xref, 'x'},
    {"Font", PdfType::font, 'f'},  // the last, since it counts only where there is nothing else
};
// Two rows share the id text. nameOf answers the first row that fits, so object_subtype_string
// gives "FreeText" for both.
constexpr Name<PdfSubtype> subtypes[] = {
    {"Form", PdfSubtype::form, 'r'},
    {"Image", PdfSubtype::image, 'i'},
    {"FreeText", PdfSubtype::text, 't'},
    {"Text", PdfSubtype::text, 't'},
};

template <class Id>
using Names = std::span<const Name<Id>>;
constexpr Names<PdfType> allTypes = types;
constexpr Names<PdfSubtype> allSubtypes = subtypes;

template <class Id>
Name<Id> nameOf(Names<Id> names, Id id) {
  for (const auto& name : names) {
    if (name.id == id) return name;
  }
  // An id without a row, such as none, ends here, so callers get a printable answer for it.
  return {"unknown", id, '?'};
}

// What the first of these names is that stands behind the key.
template <class Id>
Id read(std::string_view dictionary, PdfPattern key, Names<Id> names) {
  // A key followed by an unlisted name doesn't end the search; it goes on behind that key. Names
  // are compared whole: "/Type /PageLabels" is not taken for Page.
  while (const auto token = find_token(key, dictionary)) {
    dictionary.remove_prefix(token->end);
    const std::string_view found = PdfCursor(dictionary).name();
    for (const auto& name : names) {
      if (found == name.name) return name.id;
    }
  }
  return Id::none;
}

void readTypes(pdf_object_s& object) {
  object.type = read(object.dictionary, PdfPattern::typeToken, allTypes.first(allTypes.size() - 1));
  // A subtype is read only beside these types or none. "/Type /Page /Subtype /Image" therefore
  // stays a page without a subtype.
  if (object.type == PdfType::none || object.type == PdfType::annot || object.type == PdfType::xobject) {
    object.subtype = read(object.dictionary, PdfPattern::subtypeToken, allSubtypes);
  }
  // For "/Subtype/Type1/Type/Font" the first look finds no type and Type1 is not a listed subtype,
  // so the object becomes a font here.
  if (object.type == PdfType::none && object.subtype == PdfSubtype::none) {
    object.type = read(object.dictionary, PdfPattern::typeToken, allTypes.last(1));
  }
}

// Where a word first stands outside strings, comments and names, or npos.
size_t findWord(std::string_view text, std::string_view word) {
  bool strings = true;  // false behind one without end: what follows can't be told apart any more
  size_t i = 0;
  // The word is tested before anything is skipped, and each skip covers a whole token, so a match
  // can't begin inside a comment, a name or a closed string.
  while (i < text.size() && !text.substr(i).starts_with(word)) {
    size_t length = 1;
    if (text[i] == '%') length = endOfLine(text, i) - i;
    // Skips the name with its slash; otherwise "stream" would be found in "/BitstreamVera".
    if (text[i] == '/') length += PdfCursor(text.substr(i)).name().size();
    if (text[i] == '(' && strings) {
      const size_t string = find_end_string(text.substr(i + 1));
      strings = string != text.npos;
      // The offset counts from behind the opening bracket, so both brackets are added: "(ab)"
      // gives 2 + 2 = 4.
      if (strings) length = string + 2;
    }
    i += std::min(length, text.size() - i);
  }
  payForReading(i);
  return i < text.size() ? i : text.npos;
}

// The stream that begins in the text, if there are at least two bytes in it. The dictionary may say so, too.
std::optional<pdf_stream_s> readStream(const pdf_document_s& document, std::string_view text,
                                       std::string_view dictionary) {
  constexpr std::string_view begin = "stream";
  size_t at = findWord(text, begin);
  if (at == text.npos) return {};
  at += begin.size();
  const std::string_view behind = document.restFrom(text.substr(at));
  // One line break belongs to the word, and "\r\n" counts as one. Anything else, like the blank in
  // "stream data", is already data.
  if (text.substr(at, 2) == "\r\n") {
    at += 2;
  } else if (at < text.size() && (text[at] == '\r' || text[at] == '\n')) {
    ++at;
  }
  text.remove_prefix(at);

  pdf_stream_s stream;
  stream.behind = behind;
  const size_t end = std::min(find_text(text, "endstream"), text.size());
  // The word has nine letters, so eight bytes beyond the end are just enough to find one that
  // starts before it and overlaps it. One that starts at the end or later stays out.
  const size_t wrongEnd = std::min(find_text(text.substr(0, end + 8), "streamend"), text.size());
  // Malformed means that the wrong word came first or that no "endstream" was found.
  if (wrongEnd < end || end == text.size()) stream.flags.set(PdfStreamFlag::malformedStream);
  stream.raw = text.substr(0, std::min(end, wrongEnd));
  // Only an end word makes the line break before it a separator. "data\n\nendstream" keeps
  // "data\n", and data that runs to the end of the text keeps its last break.
  if (stream.raw.size() < text.size()) {
    if (stream.raw.ends_with('\n')) stream.raw.remove_suffix(1);
    if (stream.raw.ends_with('\r')) stream.raw.remove_suffix(1);
  }
  // Tiny data is still kept as a stream when the dictionary's Length claims two bytes or more.
  if (stream.raw.size() < 2 && numberOf(value_of(dictionary, "Length")) < 2) return {};
  stream.rawSize = static_cast<uint32_t>(stream.raw.size());
  return stream;
}

// The filters that a dictionary names: one, or those of an array. Unknown ones are left out.
PdfFilters filtersOf(std::string_view dictionary) {
  PdfFilters filters;
  const auto add = [&](std::string_view name) {
    const pdf_filter_s* filter = pdf_filter(name);
    // An answer counts only if its name equals the written one exactly.
    if (!filter || filter->name != name) return false;
    filters.push_back(filter);
    return true;
  };
  while (const auto token = find_token(PdfPattern::filterToken, dictionary)) {
    dictionary.remove_prefix(token->end);
    const std::string_view array = PdfCursor(dictionary).array();
    for (size_t i = array.find('/'); i != array.npos; i = array.find('/', i + 1)) {
      add(PdfCursor(array.substr(i)).name());
    }
    // The first key with a non-empty array settles it, even if all names in it are unknown. A
    // single unknown name lets the search go on to the next key.
    if (!array.empty() || add(PdfCursor(dictionary).name())) break;
  }
  return filters;
}

// Reads the dictionary of an object's body. Answers what the stream is looked for in: all behind it.
std::string_view readDictionary(pdf_document_s& document, pdf_object_s& object) {
  const size_t begin = findWord(object.body, "<<");
  // Without a dictionary, the whole body is searched for a stream.
  if (begin == object.body.npos) return object.body;
  const std::string_view text = object.body.substr(begin + 2);
  PdfDictionary dictionary = extract_dictionary(text);
  std::string_view rest = contentOf(object.body);
  if (rest.starts_with('[')) {  // then its dictionaries are read as one
    take_value(rest);
    // take_value has moved rest behind the array, so cutting its length off the text leaves the
    // array's part. In "[1 2]<</B 2>>" the rest is 8 bytes but the text only 6; the min makes the
    // array empty, and the dictionary found first stays.
    const std::string_view array = text.substr(0, text.size() - std::min(rest.size(), text.size()));
    const size_t last = array.rfind(">>");
    // For "[<</A 1>>(<<)<</B 2>>]" the first dictionary ends at 6 and the last brackets at 18, so
    // the text is widened to "/A 1>>(<<)<</B 2".
    if (last != array.npos && last + 2 > dictionary.end)
      dictionary = {array.substr(0, last), array.size(), dictionary.complete};
  }
  const uint32_t limit = document.config->dictMaxSize;
  // A limit of zero means none. A dictionary beyond the limit is not cut: it only counts as
  // incomplete for the flag below, while the stream is still looked for behind its real end.
  const bool complete = dictionary.complete && !(limit && dictionary.end > limit);
  const PdfPlainDictionary plain = plain_dictionary(document, dictionary.text);
  object.dictionary = plain.text;
  object.hexDictEscapes = plain.escapes;
  object.hexDictPercent = plain.percent;
  if (plain.hadComment) object.flags.set(PdfObjectFlag::commentInDictionary);
  if (!object.dictionary.empty() && !complete) object.flags.set(PdfObjectFlag::incompleteObject);
  // The word may stand in the dictionary too, in the name of a font or in a title.
  return dictionary.complete ? text.substr(dictionary.end) : object.body;
}

void tellOptions(pdf_object_s& object) {
  const std::string_view dictionary = object.dictionary;
  for (size_t i = dictionary.find('/'); i != dictionary.npos; i = dictionary.find('/', i + 1)) {
    PdfCursor cursor(dictionary.substr(i));
    const std::string_view name = cursor.name();
    if (name == "Linearized") object.flags.set(PdfObjectFlag::linearizedDocument);
    if (name == "DecodeParms" || name == "FDecodeParms") object.flags.set(PdfObjectFlag::decodeParams);
    // Counts only with white space behind the name, as in "/Encrypt 1 0 R".
    if (name == "Encrypt" && !cursor.spaces().empty()) object.flags.set(PdfObjectFlag::encryptedDocument);
  }
}

// Reads the filters of the object's stream, and tells what they mean for the object.
void readFilters(const pdf_config_s& config, pdf_object_s& object) {
  // The object must have a stream here; parse_object returns early without one.
  PdfFilters& filters = object.stream->filters = filtersOf(object.dictionary);
  if (!filters.empty()) object.stream->flags.set(PdfStreamFlag::encoded);
  const auto& suspicious = config.objStmSuspiciousFilters;
  for (const pdf_filter_s* filter : filters) {
    if (filter->id == PdfFilterId::crypt) object.flags.set(PdfObjectFlag::encryptedObject);
    if (filter->abbreviation) object.flags.set(PdfObjectFlag::filterAbbreviationFound);
    if (object.type == PdfType::objStm &&
        std::find(suspicious.begin(), suspicious.end(), filter->name) != suspicious.end()) {
      object.flags.set(PdfObjectFlag::objectStreamWithSuspiciousFilter);
    }
  }
}

}  // namespace

PdfDictionary extract_dictionary(std::string_view text) {
  // This is the answer if no end is found: the whole text, incomplete. Only the closing brackets
  // at depth zero replace it.
  PdfDictionary dictionary{text, text.size(), false};
  // Starts at one for the "<<" that the caller left out.
  size_t depth = 1;
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    const char c = text[i];
    if (c == '(') {
      const size_t length = find_end_string(text.substr(i + 1));
      // Behind a string without end, brackets can't be told from text, so the search gives up.
      if (length == text.npos) break;
      i += length + 1;
    } else if (c == '%') {
      i = endOfLine(text, i);
    } else if (c == '<' && text[i + 1] == '<') {
      ++depth;
      ++i;
    } else if (c == '<') {
      // A hexadecimal string may end right before the dictionary does.
      size_t end = i + 1;
      while (end < text.size() && (hexValue(text[end]) >= 0 || isPdfSpace(text[end]))) ++end;
      // Steps over the string's own bracket. In "/A<41>>>" it is at 5, so the pair at 6 closes the
      // dictionary and the end is 8; without this, the pair at 5 would.
      if (end < text.size() && text[end] == '>') i = end;
    } else if (c == '>' && text[i + 1] == '>') {
      if (!--depth) {
        dictionary = {text.substr(0, i), i + 2, true};
        break;
      }
      ++i;
    }
  }
  payForReading(dictionary.end);
  const std::string_view found = dictionary.text;
  // One byte besides white space is still as good as nothing: " 1" becomes empty. The end stays,
  // so the caller can go on behind it.
  if (found.size() <= 1 || isBlank(found.substr(0, found.size() - 1))) dictionary.text = {};
  return dictionary;
}

PdfPlainDictionary plain_dictionary(pdf_document_s& document, std::string_view text) {
  PdfPlainDictionary plain{text};
  if (document.config->convertHexDict) {
    // Escapes are undone before comments are removed, and the percentage refers to the text
    // between the two steps. Without escapes or comments the result stays a view of the given
    // text.
    Unescaped unescaped = decode_hex_to_str(text, true);
    if (unescaped.escapes) {
      plain.text = document.keep(std::move(unescaped.text));
      plain.escapes = unescaped.escapes;
      plain.percent = escapes_percent(plain.escapes, plain.text.size());
    }
  }
  if (document.config->removeDictComment) {
    if (auto without = remove_comments(plain.text)) {
      plain.text = document.keep(std::move(*without));
      plain.hadComment = true;
    }
  }
  return plain;
}

pdf_object_s parse_object(pdf_document_s& document, std::string_view body, pdf_object_id_s id,
                          FlagSet<PdfObjectFlag> flags) {
  pdf_object_s object;
  object.id = id;
  object.body = body;
  object.flags = flags;
  // Object number zero counts as malformed.
  if (!id.number) object.flags.set(PdfObjectFlag::malformedObj);

  const std::string_view rest = readDictionary(document, object);
  object.stream = readStream(document, rest, object.dictionary);
  if (!object.dictionary.empty()) {
    readTypes(object);
    tellOptions(object);
  }
  if (!object.stream) return object;
  if (object.stream->flags.has(PdfStreamFlag::malformedStream)) object.flags.set(PdfObjectFlag::malformedObj);
  if (!object.dictionary.empty()) readFilters(*document.config, object);
  return object;
}

const char* object_type_string(PdfType type) {
  return nameOf(allTypes, type).name;
}

const char* object_subtype_string(PdfSubtype subtype) {
  return nameOf(allSubtypes, subtype).name;
}

char object_type_abbreviated_char(PdfType type) {
  return nameOf(allTypes, type).letter;
}

char object_subtype_abbreviated_char(PdfSubtype subtype) {
  return nameOf(allSubtypes, subtype).letter;
}
