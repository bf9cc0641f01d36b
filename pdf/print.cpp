/*
 * Writes an analysed document, the settings or the pattern table as readable text through a Dump.
 * The main print function goes from the document's flags and counters to its findings and then, as
 * the option bits ask, to statistics, settings, objects, trailers and cross-reference tables, with
 * helpers for the longer parts. They all write to the same Dump and share its indentation, so
 * whoever raises it has to lower it again. The exported functions at the end each make a Dump of
 * their own and hand it on.
 */
#include "pdf/print.h"

#include <optional>
#include <string>

#include "pdf/object.h"
#include "pdf/patterns.h"

namespace {

// By the numbers of the flags.
constexpr std::string_view documentFlags[] = {"header not present",
                                              "encrypted file",
                                              "contains javascript",
                                              "incomplete file",
                                              "vulnerabilities found",
                                              "filter abbreviation found",
                                              "URI found",
                                              "suspicious option found",
                                              "malformed object",
                                              "malformed stream",
                                              "linearized file",
                                              "embedded file",
                                              "object lookup not found",
                                              "object stream",
                                              "email found in stream",
                                              "email found in URI",
                                              "malformed email",
                                              "stream size mismatch",
                                              "split URI found",
                                              "hex encoded string",
                                              "octal encoded string",
                                              "object stream with suspicious filter",
                                              "EOF not found at the end of document",
                                              "EOF found in the last 1024 bytes but data after",
                                              "invalid version",
                                              "document version 2.X",
                                              "mismatch version/feature",
                                              "mismatch count objects doc/xref",
                                              "object not referenced in xref table",
                                              "javascript dictionary direct",
                                              "javascript dictionary reference",
                                              "javascript stream",
                                              "javascript stream malformed",
                                              "rc4 40 bits encryption",
                                              "rc4 40 to 128 bits encryption",
                                              "aes 128 bits encryption",
                                              "aes 256 bits encryption",
                                              "unknown algorithm encryption",
                                              "javascript variable 'this.subject' found",
                                              "javascript variable '.rawValue' found",
                                              "javascript variable 'getAnnots' found",
                                              "object count limit reached",
                                              "URI count limit reached",
                                              "email stream count limit reached",
                                              "encryption parameters missing",
                                              "local command",
                                              "textedit:// URI found",
                                              "text found",
                                              "embedded images",
                                              "embedded images count limit reached"};
// As in the list above, its place is all that ties a text to its flag: entry 0 is "incomplete
// object", entry 1 is "URI". A text put in the middle would move all later ones to the wrong
// flags, so a new one belongs where its flag has its number.
constexpr std::string_view objectFlags[] = {"incomplete object",
                                            "URI",
                                            "encrypted document",
                                            "encrypted object",
                                            "filter abbreviation found",
                                            "keyword javascript",
                                            "vulnerabilities found",
                                            "suspicious option found",
                                            "malformed obj",
                                            "linearized document",
                                            "duplicated object",
                                            "email in stream",
                                            "email in URI",
                                            "stream size mismatch",
                                            "split URI",
                                            "hex encoded string",
                                            "octal encoded string",
                                            "object stream with suspicious filter",
                                            "comment in dictionary",
                                            "decode params",
                                            "javascript dictionary",
                                            "javascript reference",
                                            "javascript stream",
                                            "javascript stream malformed",
                                            "invalid image size",
                                            "invalid image-specific filter",
                                            "javascript use of pdf subject",
                                            "javascript use of pdf rawvalue",
                                            "javascript use of pdf getannots",
                                            "hex encoded js",
                                            "local command",
                                            "textedit:// URI found",
                                            "text found",
                                            "embedded image"};
constexpr std::string_view streamFlags[] = {
    "encoded", "decoded", "malformed", "malicious", "empty", "unsupported filter", "malformed stream"};
constexpr std::string_view trailerFlags[] = {
    "incomplete dictionary", "empty dictionary",      "encoded dictionary",      "missing startxref part",
    "missing EOF",           "comment in dictionary", "comment after startxref", "contain encrypt keyword"};
constexpr std::string_view xrefFlags[] = {"incomplete xref", "invalid zero value", "empty xref",
                                          "empty section",   "malformed",          "stream not decoded"};

const char* truth(bool value) {
  return value ? "true" : "false";
}

// Dump takes lists of strings, while a document keeps pointers to filter descriptions. The names
// are copied, so the result doesn't depend on the filters.
std::vector<std::string> namesOf(const PdfFilters& filters) {
  std::vector<std::string> names;
  for (const pdf_filter_s* filter : filters) names.emplace_back(filter->name);
  return names;
}

constexpr int width = 120;  // of data

// Empty data prints nothing, not even its label, so callers pass fields without looking first. The
// size beside the label is that of all the data, whatever limit applies to the excerpt. The
// default limit is 120 * 600, or 72,000 bytes, enough for 600 full lines.
void printData(Dump& out, const char* label, std::string_view data, size_t limit = width * 600) {
  if (data.empty()) return;
  out.line(true, "%s (%zu):", label, data.size());
  out.excerpt(data, width, limit);
}

// The heading appears only when there is at least one text. Each text then gets a label and a size
// of its own, and empty ones are left out by printData.
void printTexts(Dump& out, const char* label, const std::vector<std::string>& texts) {
  if (!texts.empty()) out.line(true, "%s:", label);
  for (const std::string& text : texts) printData(out, "text", text);
}

void printCounters(Dump& out, const pdf_document_s& d) {
  // Rows without a percentage leave the optional empty. Values are widened to size_t so that list
  // sizes and plain counters share one format. The braces allow no narrowing, so a signed counter
  // would need a cast to compile here.
  const struct {
    const char* label;
    size_t value;
    std::optional<uint32_t> percent = {};
  } counters[] = {
      {"pages", d.pages},
      {"objects", d.objects.size()},
      {"trailers", d.trailers.size()},
      {"xref tables", d.xrefs.size()},
      {"malformed object", d.malformedObjects},
      {"object stream", d.objectStreams},
      {"object in object streams", d.objectsInObjectStreams},
      {"image", d.images},
      {"encoded stream", d.encodedStreams},
      {"encrypted stream", d.encryptedStreams},
      {"decoded stream", d.decodedStreams},
      {"skipped decoding", d.skippedDecodings},
      {"unsupported filter", d.unsupportedFilters},
      {"empty decoded data", d.emptyDecodedData},
      {"malicious decoded data", d.maliciousDecodedData},
      {"malformed decoded data", d.malformedDecodedData},
      {"abbreviated filter", d.abbreviatedFilters},
      {"filter in the longest sequence", d.longestFilterSequence},
      {"hex string replaced", d.hexStringsReplaced},
      {"hex decoded dictionary", d.hexDictEscapes, d.hexDictPercent},
      {"octal decoded URI", d.octalUriEscapes, d.octalPercent},
      {"hex decoded javascript", d.hexJavascriptEscapes, d.hexJavascriptPercent},
      {"text character", d.totalTextCharacters},
  };
  for (const auto& [label, value, percent] : counters) {
    // The percentage may be read only in this branch. A share of 0 is still printed, because the
    // test asks whether there is a value and not whether it is zero.
    if (percent) {
      out.line(true, "# of %s: %zu - %u%%", label, value, *percent);
    } else {
      out.line(true, "# of %s: %zu", label, value);
    }
  }
}

void printFindings(Dump& out, const pdf_document_s& d) {
  const pdf_metadata_s& m = d.metadata;
  // The pairs refer to the strings in the document instead of copying them. The fields must
  // therefore be std::string: one of another type could be converted to a temporary, and the
  // reference would outlive it.
  const std::pair<const char*, const std::string&> metadata[] = {
      {"creator", m.creator},   {"creation date", m.creationDate},
      {"mod date", m.modDate},  {"producer", m.producer},
      {"keywords", m.keywords}, {"title", m.title},
      {"author", m.author},     {"subject", m.subject}};
  for (const auto& [label, value] : metadata) printData(out, label, value);
  for (const auto& found : d.vulnerabilities) {
    // Each vulnerability points to the object in which it was found. The pointer is followed
    // without a test, so it must be set and the object must still be there.
    const pdf_object_id_s id = found.object->id;
    out.line(true, "object id: %u %u - %s (%s)", id.number, id.generation, found.identifier,
             found.description);
  }
  // Embedded files are cut at 1000 bytes instead of the usual 72,000, as they may be large and of
  // any kind. The label is built as a temporary string, which lives until the call has returned,
  // so the pointer from c_str stays valid long enough.
  for (const auto& file : d.embeddedFiles)
    printData(out, ("embedded file " + file.name).c_str(), file.data, 1000);
  for (const auto& script : d.javascript) printData(out, script.description, script.code);
  // A command without parameters gets only its first line, since printData skips the empty text.
  for (const auto& command : d.localCommands) {
    printData(out, "local command", command.application);
    printData(out, "its parameters", command.parameters);
  }
  // A page can come up several times here, once for each text taken from it, so the label doesn't
  // identify an entry.
  for (const auto& text : d.texts)
    printData(out, ("text of page " + std::to_string(text.page)).c_str(), text.text);
  printTexts(out, "URIs", d.uris);
  printTexts(out, "e-mails in URIs", d.emailsInUris);
  printTexts(out, "e-mails in streams", d.emailsInStreams);
  for (const auto& key : d.countedKeys) {
    // Keys that were looked for but not met are left out, so a missing line means a count of zero.
    if (key.count) out.line(true, "%-15s: %u", key.name.c_str(), key.count);
  }
}

// The flag withData governs the stream alone: dictionary, options and body are written either way.
void printObject(Dump& out, const pdf_object_s& object, bool withData) {
  out.line(false, "object %u %u", object.id.number, object.id.generation);
  // The matching step back stands at the end. A return added in between would leave everything
  // printed later shifted to the right.
  out.indent(2);
  out.line(true, "type: %s", object_type_string(object.type));
  out.line(true, "subtype: %s", object_subtype_string(object.subtype));
  printFlags(out, object.flags, objectFlags);
  // The sizes are printed for images only. They are signed, hence %d.
  if (object.subtype == PdfSubtype::image) {
    out.line(true, "image width: %d", object.imageWidth);
    out.line(true, "image height: %d", object.imageHeight);
    out.line(true, "bits per component: %d", object.bitsPerComponent);
    out.line(true, "interpolate: %s", truth(object.interpolate));
  }
  // Unlike data that goes through printData, the dictionary is handed over whole, with no limit,
  // and its line appears even when it is empty.
  out.text(true, "raw dictionary (%zu): ", object.dictionary.size());
  out.bytes(object.dictionary);
  if (!object.suspiciousOptions.empty()) out.list("suspicious options: ", object.suspiciousOptions);
  if (object.plain()) printData(out, "body", object.body);
  if (object.stream) {
    out.line(true, "raw size: %u", object.stream->rawSize);
    printFlags(out, object.stream->flags, streamFlags);
    if (!object.stream->filters.empty()) out.list("filters: ", namesOf(object.stream->filters));
    if (withData) {
      // Prefers the object's data and falls back on the raw bytes. The pointer is tested and not
      // the size: data that exists but is empty prints nothing, where a test for emptiness would
      // show the raw bytes as if nothing had been unpacked.
      printData(out, "stream", object.data().data() ? object.data() : object.stream->raw);
    } else {
      // Says so explicitly, so that a stream left out by the options can't be taken for an empty
      // one.
      out.line(true, "stream: not displayed");
    }
    out.line(false, "endstream");
  }
  out.indent(-2);
  out.line(false, "endobject %u %u", object.id.number, object.id.generation);
}

// Prints two tables: what happened to each filter, then to each sequence of filters as the streams
// named them. Both go through the same small function for their counts, so that the columns match.
void printStatistics(Dump& out, const pdf_document_s& document) {
  const auto& enabled = document.config->filterEnabled;
  // Pads labels to 12 characters. "is supported" has exactly 12, and "is enabled" is filled up
  // with two blanks by hand, which puts all the colons of a filter below each other.
  const auto count = [&](const char* label, uint32_t value) { out.line(true, "%-12s: %u", label, value); };
  out.line(false, "filter statistics");
  out.indent(2);
  for (size_t i = 0; i < document.filterStatistics.filters.size(); ++i) {
    const auto& counts = document.filterStatistics.filters[i];
    // Filters that no stream used are passed over before anything is written.
    if (!counts.usage) continue;
    // The place in the statistics is the number of the filter, so the index can be turned into its
    // id.
    const auto id = static_cast<PdfFilterId>(i);
    // The copy gives %s the terminating zero that it needs. It is a temporary, alive until the
    // call is done.
    out.line(false, "filter %-10s", std::string(filter_name(id)).c_str());
    // Nothing uses this variable by name: its lifetime is the effect, as it holds the deeper
    // indentation until the end of this turn of the loop.
    const Indented inner(out);
    out.line(true, "is supported: %s", truth(can_decode(id)));
    // The settings may list fewer filters than the statistics. The bound is tested first, so a
    // filter beyond the list is reported as not enabled and nothing is read behind the array.
    out.line(true, "is enabled  : %s", truth(i < std::size(enabled) && enabled[i]));
    count("usage", counts.usage);
    count("success", counts.success);
    count("skipped", counts.skipped);
    count("failure", counts.failure);
  }
  out.indent(-2);
  out.line(false, "end of filter statistics");

  out.line(false, "filter sequence statistics");
  out.indent(2);
  // Sequences have no line for skipped ones, unlike single filters.
  for (const auto& [filters, counts] : document.filterStatistics.sequences) {
    out.list("filter sequence: ", namesOf(filters));
    const Indented inner(out);
    count("usage", counts.usage);
    count("success", counts.success);
    count("failure", counts.failure);
  }
  out.indent(-2);
  out.line(false, "end of filter sequence statistics");
}

}  // namespace

void print(Dump& out, const pdf_document_s& document, uint8_t options) {
  // This bit is the condition for all others: without it nothing is written, even if objects or
  // trailers are asked for.
  if (!(options & PDF_PRINT_DOCUMENT)) return;
  out.line(false, "displaying document information");
  out.indent(2);
  printFlags(out, document.flags, documentFlags);
  // Without a header there is no version to show, and a question mark keeps the numbers in the
  // document from being taken for one.
  if (document.flags.has(PdfFlag::headerNotPresent)) {
    out.line(true, "version: ?");
  } else {
    out.line(true, "version: %u.%u", document.versionMajor, document.versionMinor);
  }
  // Stays out when the fingerprint is empty, as it is when the settings don't ask for one.
  if (!document.fingerprint.empty()) out.line(true, "fingerprint: %s", document.fingerprint.c_str());
  printCounters(out, document);
  printFindings(out, document);
  // The pattern table prints itself here too, in front of the filters.
  if (options & PDF_PRINT_STATISTICS) {
    pdf_patterns().print(out);
    printStatistics(out, document);
  }
  // Shows the settings that the document points to, by way of the print function for settings.
  if (options & PDF_PRINT_CONFIG) print(out, *document.config);
  if (options & PDF_PRINT_OBJECTS) {
    // The bit for data becomes a bool and matters only together with the bit for objects, since
    // streams are printed nowhere else.
    for (const auto& object : document.objects) printObject(out, object, options & PDF_PRINT_DATA);
  }
  if (options & PDF_PRINT_TRAILERS) {
    for (const auto& trailer : document.trailers) {
      out.line(false, "trailer, startxref %d", trailer.startxref);
      printFlags(out, trailer.flags, trailerFlags);
      printData(out, "dictionary", trailer.dictionary);
    }
  }
  if (options & PDF_PRINT_XREFS) {
    for (const auto& xref : document.xrefs) {
      // Tables and streams share this line, so it gives an object number and a generation for
      // both.
      out.line(false, "xref %s %u %u: sections %u, entries free %u, in use %u, compressed %u",
               xref.isStream ? "stream" : "table", xref.id.number, xref.id.generation, xref.sections,
               xref.freeEntries, xref.inUseEntries, xref.compressedEntries);
      printFlags(out, xref.flags, xrefFlags);
    }
  }
  out.indent(-2);
  out.line(false, "end of document information");
}

// The document is used without a test for null, so a caller has to check the result of parse_pdf
// before passing it on.
void document_print(const pdf_document_s* document, uint8_t options) {
  Dump out;
  print(out, *document, options);
}

void pdf_config_print() {
  Dump out;
  print(out, *pdf_config());
}

void pdf_regexp_display() {
  Dump out;
  pdf_patterns().print(out);
}

// Numbers are those of PdfPattern, from 0 to 106. Any other gives an empty string instead of null,
// so the result can be printed without a test. The pointer leads into the shared table: the caller
// must not free it.
const char* pdf_regexp_to_str(uint32_t pattern) {
  return pattern < kPdfPatterns ? pdf_patterns()[pattern].name().c_str() : "";
}
