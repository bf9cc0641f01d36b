// What the analysis makes of a PDF document.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/flagset.h"
#include "core/purse.h"
#include "ostrel_export.h"
#include "pdf/config.h"
#include "pdf/filters.h"
#include "toolkit/inflate.h"

// Pays for bytes that are kept as long as the document: they fill memory, and are searched for this and that.
inline void payForKeeping(uint64_t bytes) {
  Purse::pay(4 * bytes);
}

enum class PdfFlag {
  headerNotPresent,
  encryptedFile,
  containsJavascript,
  incompleteFile,
  vulnerabilitiesFound,
  filterAbbreviationFound,
  uriFound,
  suspiciousOptionFound,
  malformedObject,
  malformedStream,
  linearizedFile,
  embeddedFile,
  objectLookupNotFound,
  objectStream,
  emailFoundInStream,
  emailFoundInUri,
  malformedEmail,
  streamSizeMismatch,
  splitUriFound,
  hexEncodedString,
  octalEncodedString,
  objectStreamWithSuspiciousFilter,
  eofNotFound,
  dataAfterEof,
  invalidVersion,
  documentVersion2,
  mismatchVersionFeature,
  mismatchCountObjectsXref,
  objectNotReferencedInXref,
  javascriptDictionaryDirect,
  javascriptDictionaryReference,
  javascriptStream,
  javascriptStreamMalformed,
  rc4With40Bits,
  rc4With40To128Bits,
  aesWith128Bits,
  aesWith256Bits,
  unknownAlgorithmEncryption,
  javascriptVariableSubject,
  javascriptVariableRawValue,
  javascriptVariableGetAnnots,
  objectCountLimitReached,
  uriCountLimitReached,
  emailStreamCountLimitReached,
  encryptionParametersMissing,
  localCommand,
  texteditUriFound,
  textFound,
  embeddedImages,                   // never set
  embeddedImagesCountLimitReached,  // never set
};

enum class PdfObjectFlag {
  incompleteObject,
  uri,
  encryptedDocument,
  encryptedObject,
  filterAbbreviationFound,
  keywordJavascript,
  vulnerabilitiesFound,
  suspiciousOptionFound,
  malformedObj,
  linearizedDocument,
  duplicatedObject,  // never set
  emailInStream,
  emailInUri,
  streamSizeMismatch,
  splitUri,
  hexEncodedString,
  octalEncodedString,
  objectStreamWithSuspiciousFilter,
  commentInDictionary,
  decodeParams,
  javascriptDictionary,
  javascriptReference,
  javascriptStream,
  javascriptStreamMalformed,
  invalidImageSize,
  invalidImageSpecificFilter,
  javascriptUseOfPdfSubject,
  javascriptUseOfPdfRawvalue,
  javascriptUseOfPdfGetannots,
  hexEncodedJs,
  localCommand,
  texteditUriFound,
  textFound,
  embeddedImage,  // never set
};

enum class PdfStreamFlag {
  encoded,
  decoded,
  malformed,  // its data, as a filter found
  malicious,
  empty,
  unsupportedFilter,  // also when the filters have parameters
  malformedStream,    // its end
};

enum class PdfType : uint32_t {
  none,
  action,
  annot,
  catalog,
  cmap,
  embeddedFile,
  filespec,
  font,
  fontDescriptor,
  metadata,
  page,
  pages,
  objStm,
  outlines,
  structElem,
  structTreeRoot,
  xobject,
  xref,
};

enum class PdfSubtype : uint32_t { none, form, image, text };

struct pdf_object_id_s {
  uint32_t number = 0;
  uint32_t generation = 0;
  friend auto operator<=>(pdf_object_id_s, pdf_object_id_s) = default;
};

struct pdf_stream_s {
  std::string_view raw;  // as the file has it; empty again once it is decoded
  uint32_t rawSize = 0;
  std::string decoded;
  std::string_view behind;                 // all behind the keyword "stream", whatever ends the data
  std::optional<std::string_view> asRead;  // what readers make of it (pdf/unpack.h); nothing: unknown yet
  PdfFilters filters;                      // in the order in which they decode
  FlagSet<PdfStreamFlag> flags;

  // What can be read of it: null while its filters are in the way.
  std::string_view data() const {
    if (asRead && !asRead->empty()) return *asRead;
    if (flags.has(PdfStreamFlag::decoded)) return decoded;
    return flags.has(PdfStreamFlag::encoded) ? std::string_view() : raw;
  }
};

// The views are of bytes that the document keeps as long as it lives, also when the dictionary is rewritten.
struct pdf_object_s {
  pdf_object_id_s id;
  uint32_t depth = 0;     // object streams around it
  std::string_view body;  // from behind "obj" to the end keyword
  std::string_view
      dictionary;  // between "<<" and ">>", comments and "#" escapes undone; empty: there is none
  std::optional<pdf_stream_s> stream;
  PdfType type = PdfType::none;
  PdfSubtype subtype = PdfSubtype::none;
  FlagSet<PdfObjectFlag> flags;
  std::optional<std::string_view> value;  // the body as references to it read it; nothing: unknown yet

  uint32_t hexDictEscapes = 0, hexDictPercent = 0;
  uint32_t octalUriEscapes = 0, octalPercent = 0;  // of its last URI
  uint32_t hexStringsReplaced = 0;
  std::vector<std::string> suspiciousOptions;  // keys

  int32_t imageWidth = -1, imageHeight = -1;  // -1: unknown
  int32_t bitsPerComponent = 0;
  bool interpolate = false;

  pdf_object_s* nextOfSameId = nullptr;  // in the order of the document

  std::string_view data() const { return stream ? stream->data() : std::string_view(); }
  // Neither dictionary nor stream: a number, a string or the like.
  bool plain() const { return dictionary.empty() && !stream; }
};

// What an object must have to be found.
enum class PdfWanted { anything, dictionary, stream, neither };

enum class PdfTrailerFlag {
  incompleteDictionary,
  emptyDictionary,
  encodedDictionary,
  missingStartxref,
  missingEof,
  commentInDictionary,
  commentAfterStartxref,
  containEncryptKeyword,
};

struct pdf_trailer_s {
  std::string_view dictionary;  // as an object's
  FlagSet<PdfTrailerFlag> flags;
  int32_t startxref = -1;  // -1: absent
};

enum class PdfXrefFlag {
  incompleteXref,
  invalidZeroValue,
  emptyXref,
  emptySection,
  malformed,
  streamNotDecoded,
};

struct pdf_xref_object_s {
  enum Type : uint32_t { free = 0, inUse = 1, compressed = 2 };
  pdf_object_id_s id;
  Type type;
  uint32_t index = 0;   // of a compressed object in its object stream
  uint64_t offset = 0;  // in the file; the number of the next free object or of the object stream
};

// A table, or a stream in its place.
struct pdf_xref_s {
  bool isStream = false;
  pdf_object_id_s id;  // the stream's
  uint32_t sections = 0;
  uint32_t freeEntries = 0, inUseEntries = 0, compressedEntries = 0;
  std::vector<pdf_xref_object_s> entries;  // by id, each once; a stream's only those whose object exists
  FlagSet<PdfXrefFlag> flags;
};

struct pdf_vuln_s {
  const char* identifier;  // "CVE-2010-2883"
  const char* description;
  pdf_object_s* object;
};

struct pdf_javascript_code_s {
  enum Origin : uint32_t { dictionaryString, referencedStream, scriptBlock, scriptBlockWithoutEnd };
  pdf_object_s* object;  // that holds it
  std::string code;
  const char* description;
  Origin origin;
};

struct pdf_local_command_s {
  pdf_object_s* object;
  std::string application;
  std::string parameters;
};

struct pdf_text_s {
  pdf_object_s* object;
  uint32_t page;  // from 1
  std::string text;
};

struct pdf_embedded_file_s {
  std::string name;
  std::string_view data;  // of the stream that holds it
};

struct pdf_count_dict_key_s {
  std::string name;
  bool suspicious;
  uint32_t count = 0;
};

struct pdf_metadata_s {
  uint32_t count = 0;
  std::string creator, creationDate, modDate, producer, keywords, title, author, subject;  // empty: absent
};

struct pdf_document_s {
  // Keeps a copy of the data.
  pdf_document_s(std::string_view data, std::shared_ptr<const pdf_config_s> settings);
  pdf_document_s(const pdf_document_s&) = delete;
  pdf_document_s& operator=(const pdf_document_s&) = delete;

  uint32_t versionMajor = 0, versionMinor = 0;
  uint32_t pages = 0;
  uint32_t malformedObjects = 0;
  uint32_t encodedStreams = 0, encryptedStreams = 0, decodedStreams = 0;
  uint32_t skippedDecodings = 0, unsupportedFilters = 0;
  uint32_t emptyDecodedData = 0, maliciousDecodedData = 0, malformedDecodedData = 0;
  uint32_t hexDictEscapes = 0, hexDictPercent = 0;  // percent of all dictionaries' bytes
  uint32_t octalUriEscapes = 0, octalPercent = 0;
  uint32_t objectStreams = 0, objectsInObjectStreams = 0;
  uint32_t images = 0;
  uint32_t totalDictionaryLength = 0, totalOctalUriLength = 0;
  uint32_t hexStringsReplaced = 0;
  uint32_t hexJavascriptEscapes = 0, hexJavascriptPercent = 0, totalJavascriptLength = 0;
  uint32_t totalCommandLength = 0;
  uint32_t totalTextCharacters = 0;
  uint32_t longestFilterSequence = 0, abbreviatedFilters = 0;

  std::vector<pdf_vuln_s> vulnerabilities;
  std::deque<pdf_object_s> objects;  // of the file, then of its object streams; they never move
  std::vector<pdf_trailer_s> trailers;
  std::vector<pdf_xref_s> xrefs;  // tables, then streams
  std::vector<pdf_embedded_file_s> embeddedFiles;
  std::vector<pdf_javascript_code_s> javascript;
  std::vector<pdf_local_command_s> localCommands;
  std::vector<pdf_text_s> texts;
  std::vector<std::string> uris;
  std::set<std::string> furtherUris;  // behind the limit: many harmless links mustn't hide another
  std::vector<std::string> emailsInUris, emailsInStreams;
  std::vector<pdf_count_dict_key_s> countedKeys;  // suspicious ones first
  std::string fingerprint;
  FlagSet<PdfFlag> flags;
  bool encrypted = false;  // it says so, and it can be
  bool isCostly = false;   // a step of the analysis found its purse empty: what it found until then is here
  pdf_filter_stat_s filterStatistics;
  pdf_metadata_s metadata;

  // For the analysis.
  const std::shared_ptr<const pdf_config_s> config;
  const std::string source;
  std::vector<std::string> linkBases;                       // what relative links may begin with
  std::map<const pdf_stream_s*, InflateRest> inflateRests;  // of streams that a filter found malicious

  // Keeps a text that was rewritten.
  std::string_view keep(std::string text) {
    payForKeeping(text.size());
    return rewritten_.emplace_back(std::move(text));
  }
  // What begins with a text that is a piece of the file: all from there on. Others end where they end.
  std::string_view restFrom(std::string_view text) const {
    const std::string_view file = source;
    const bool isPiece = std::less_equal<>()(file.data(), text.data()) &&
                         std::less_equal<>()(text.data(), file.data() + file.size());
    return isPiece ? file.substr(static_cast<size_t>(text.data() - file.data())) : text;
  }

 private:
  friend pdf_object_s& document_object_add(pdf_document_s& document, pdf_object_s object);
  OSTREL_EXPORT friend pdf_object_s* document_get_object(const pdf_document_s& document, pdf_object_id_s id,
                                                         PdfWanted wanted);
  friend pdf_object_s* document_get_first_object(const pdf_document_s& document, pdf_object_id_s id);
  friend pdf_object_s* document_get_current_object(const pdf_document_s& document, pdf_object_id_s id);
  friend void document_set_current_object(pdf_document_s& document, pdf_object_s& object);

  struct SameId {
    pdf_object_s* first[4] = {};  // by PdfWanted
    pdf_object_s* last = nullptr;
    pdf_object_s* named = nullptr;  // by a table
  };
  std::map<pdf_object_id_s, SameId> index_;
  std::deque<std::string> rewritten_;
};

// These append to the document's lists and set the flags that tell of it.

// The object is known to lookups from then on.
pdf_object_s& document_object_add(pdf_document_s& document, pdf_object_s object);
void document_trailer_add(pdf_document_s& document, pdf_trailer_s trailer);
void document_vuln_add(pdf_document_s& document, pdf_vuln_s vulnerability);
void document_javascript_code_add(pdf_document_s& document, pdf_javascript_code_s code);
void document_local_command_add(pdf_document_s& document, pdf_local_command_s command);
void document_text_add(pdf_document_s& document, pdf_text_s text);
void document_embedded_file_add(pdf_document_s& document, pdf_embedded_file_s file);

// The object of that id that a table names, if it will do, else the first that will, or null.
OSTREL_EXPORT pdf_object_s* document_get_object(const pdf_document_s& document, pdf_object_id_s id,
                                                PdfWanted wanted);
// The first of that id, from which `nextOfSameId` leads to all others, or null.
pdf_object_s* document_get_first_object(const pdf_document_s& document, pdf_object_id_s id);
// The one of that id that readers take: that which a table names, else the last. Null when there is none.
pdf_object_s* document_get_current_object(const pdf_document_s& document, pdf_object_id_s id);
// Tells that a table names this one.
void document_set_current_object(pdf_document_s& document, pdf_object_s& object);
