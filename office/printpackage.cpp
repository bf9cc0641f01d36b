/*
 * Shows OOXML documents and holds the public functions that print office documents of either kind.
 * An OOXML document goes through its flags, archive and metadata, then through printList for each
 * of its lists; an embedded OLE that has a compound document is passed on to printFindings, so its
 * findings appear nested below its name. The public functions that print documents or patterns
 * each create a Dump of their own, while compound_print_sector writes straight to stderr.
 */
#include <cinttypes>

#include "office/config.h"
#include "office/patterns.h"
#include "office/print.h"
#include "office/printing.h"

namespace {

constexpr std::string_view packageFlags[] = {"internal error while unzipping",
                                             "malformed zip file",
                                             "internal zip error",
                                             "malformed zip",
                                             "unsupported zip",
                                             "malicious zip",
                                             "empty zip",
                                             "invalid metadata found",
                                             "missing metadata",
                                             "files count limit reached",
                                             "decompressed file size limit reached",
                                             "vulnerabilities found",
                                             "uri found",
                                             "uri count limit reached",
                                             "embedded ole files",
                                             "ole files count limit reached",
                                             "embedded files",
                                             "embedded files count limit reached",
                                             "embedded images",
                                             "embedded images count limit reached",
                                             "macrosheets found"};

// Texts that are empty are left out by printText, but numbers and switches are shown even when
// they are 0 or false, so a zero here does not tell whether the document had the property.
void printMetadata(Dump& out, const ooxml_metadata_s& m) {
  // The rows hold pointers, so no string is copied to build the list. They point into the metadata
  // and are used before the call returns.
  const auto texts = [&out](std::initializer_list<std::pair<const char*, const std::string*>> rows) {
    for (const auto& [label, text] : rows) printText(out, label, *text);
  };
  out.line(false, "ooxml metadata");
  const Indented inner(out);
  out.line(false, "core properties");
  texts({{"author", &m.author},
         {"category", &m.category},
         {"comments", &m.comments},
         {"content status", &m.contentStatus},
         {"created", &m.created},
         {"identifier", &m.identifier},
         {"keywords", &m.keywords},
         {"language", &m.language},
         {"last_modified_by", &m.lastModifiedBy},
         {"last_printed", &m.lastPrinted},
         {"modified", &m.modified},
         {"subject", &m.subject},
         {"title", &m.title},
         {"version", &m.version}});
  // PRId64 supplies the right printf length for int64_t, which is long on some platforms and long
  // long on others.
  out.line(true, "revision: %" PRId64, m.revision);
  out.line(false, "extended properties");
  texts({{"template", &m.applicationTemplate},
         {"application", &m.application},
         {"application version", &m.applicationVersion},
         {"company", &m.company},
         {"manager", &m.manager}});
  // Giving every number the type int64_t lets one format string serve them all, whatever the
  // members' own types are.
  const std::pair<const char*, int64_t> numbers[] = {
      {"total time", m.totalTime},
      {"page count", m.pageCount},
      {"word count", m.wordCount},
      {"character count", m.characterCount},
      {"character with spaces count", m.characterWithSpacesCount},
      {"line count", m.lineCount},
      {"paragraph count", m.paragraphCount},
      {"doc security", m.docSecurity}};
  for (const auto& [label, number] : numbers) out.line(true, "%s: %" PRId64, label, number);
  const std::pair<const char*, bool> switches[] = {{"links up to date", m.linksUpToDate},
                                                   {"hyper links changed", m.hyperLinksChanged},
                                                   {"scale crop", m.scaleCrop},
                                                   {"shared doc", m.sharedDoc}};
  for (const auto& [label, value] : switches) out.line(true, "%s: %s", label, yesNo(value));
}

// In contrast to printEntries, an empty list is still named, with "(none)". Entries are not
// numbered, and the callback writes one level below the heading.
template <class T, class Print>
void printList(Dump& out, const char* label, const std::vector<T>& entries, Print print) {
  if (entries.empty()) {
    out.line(false, "%s (none)", label);
    return;
  }
  out.line(false, "%s (%zu)", label, entries.size());
  const Indented inner(out);
  for (const T& entry : entries) print(entry);
}

}  // namespace

void print(Dump& out, const ooxml_document_s& document) {
  out.line(false, "ooxml document");
  const Indented inner(out);
  out.line(true, "document size: %u", document.documentSize);
  printFlags(out, document.flags, packageFlags);
  // The archive is optional; without one the flags above and the metadata below are still shown.
  if (document.archive) document.archive->print(out, document.name.c_str());
  printMetadata(out, document.metadata);
  printList(out, "embedded OLEs", document.embeddedOles, [&](const ooxml_embedded_ole_s& ole) {
    out.line(true, "embedded ole: %s", ole.name.c_str());
    // Set before the findings are printed, because printFindings starts at the current indentation
    // and these belong under the name of the OLE.
    const Indented innermost(out);
    if (ole.compound) printFindings(out, *ole.compound);
  });
  // Makes the callback for two lists that differ only in their label. The label is captured by
  // value because it is a parameter of the outer lambda, which has returned by the time printList
  // calls the inner one.
  const auto file = [&](const char* label) {
    return [&out, label](const ooxml_embedded_file_s& f) {
      out.line(true, "%s: %s (%zu)", label, f.name.c_str(), f.data.size());
      printBytes(out, f.data);
    };
  };
  printList(out, "embedded files", document.embeddedFiles, file("embedded file"));
  printList(out, "embedded images", document.embeddedImages, file("embedded image"));
  printList(out, "vulnerabilities", document.vulnerabilities, [&](const ooxml_vuln_s& vuln) {
    out.line(true, "%s (%s)", vuln.name, vuln.description);
    out.line(true, "file: \"%s\"", vuln.partName.c_str());
    printSize(out, "size malicious code", vuln.code);
  });
  printList(out, "URI", document.uris,
            [&](const ooxml_uri_s& uri) { out.line(true, "%s (%s)", uri.target.c_str(), uri.type.c_str()); });
}

// The document must not be null. A compound document takes precedence over an OOXML one, and the
// options reach only the compound printer and the configuration test at the end, which applies
// whatever the document's kind.
void office_document_print(const office_document_s* document, uint32_t options) {
  Dump out;
  if (document->compound)
    print(out, *document->compound, options);
  else if (document->ooxml)
    print(out, *document->ooxml);
  else
    out.line(false, "incorrect office file type");
  if (options & OFFICE_PRINT_CONFIG) office_config_print();
}
void compound_document_print(const compound_document_s* document, uint32_t options) {
  Dump out;
  print(out, *document, options);
}
void ooxml_document_print(const ooxml_document_s* document) {
  Dump out;
  print(out, *document);
}
void office_regexp_display() {
  Dump out;
  office_patterns().print(out);
}

// Hex dump with the offset of the first byte before each row and that of the last byte behind it.
// For a length of 40 the rows cover 0 to 31 and 32 to 39. A length of 0 prints nothing, and the
// loop then never evaluates length - 1.
void compound_print_sector(const uint8_t* data, uint32_t length) {
  constexpr uint32_t perLine = 32;
  for (uint32_t i = 0; i < length; ++i) {
    if (i % perLine == 0) std::fprintf(stderr, "%5u :", i);
    // The space goes before even offsets only, which groups the bytes in pairs: ab, cd, ef, 01
    // come out as " abcd ef01".
    std::fprintf(stderr, "%s%02x", i % 2 ? "" : " ", data[i]);
    // The second condition closes a last row that is shorter than perLine.
    if (i % perLine == perLine - 1 || i == length - 1) std::fprintf(stderr, " :%5u\n", i);
  }
}
