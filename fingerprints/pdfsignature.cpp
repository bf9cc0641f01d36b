/*
 * Has the analyser parse a PDF and sorts its findings into the caller's lists: links, checked
 * addresses, shown text and signatures. The first signature is one line of version, counters and
 * metadata, parted by colons; the analyser's fingerprint follows as a second if there is one.
 * Embedded documents are answered as copies, since the parsed document is freed when the function
 * ends.
 */
#include "fingerprints/pdfsignature.h"

#include <algorithm>
#include <memory>
#include <new>

#include "content/wordkind.h"
#include "core/ascii.h"
#include "pdf/document.h"
#include "pdf/pdf.h"
#include "toolkit/filekind.h"

namespace {

void addPrintable(std::string_view text, std::string& out) {
  for (const char c : text) {
    if (isPrint(c)) out += c;
  }
}

STR counters(const pdf_document_s& d) {
  // Zero means no cap. With a limit of 1000, a document of 1500 objects shows 1000.
  const uint32_t limit = d.config->objectCountLimit;
  constexpr std::string_view unit = "%";
  // A value is known by its place in the line alone, so the order belongs to the signature: a
  // field added or moved here changes the line for every document.
  const struct {
    size_t value;
    std::string_view unit = {};
  } fields[] = {
      {d.pages},
      {limit ? std::min<size_t>(d.objects.size(), limit) : d.objects.size()},
      {d.trailers.size()},
      {d.xrefs.size()},
      {d.embeddedFiles.size()},
      {d.javascript.size()},
      {d.images},
      {d.objectStreams},
      {d.objectsInObjectStreams},
      {d.malformedObjects},
      {d.encodedStreams},
      {d.decodedStreams},
      {d.encryptedStreams},
      {d.unsupportedFilters},
      {d.abbreviatedFilters},
      {d.longestFilterSequence},
      {d.emptyDecodedData},
      {d.maliciousDecodedData},
      {d.malformedDecodedData},
      {d.hexDictEscapes},
      {d.hexDictPercent, unit},
      {d.octalUriEscapes},
      {d.octalPercent, unit},
      {d.hexStringsReplaced},
      {d.hexJavascriptEscapes},
      {d.hexJavascriptPercent, unit},
      {d.vulnerabilities.size()},
      {d.uris.size()},
      {d.emailsInUris.size()},
      {d.emailsInStreams.size()},
  };
  STR line = "PDF" + std::to_string(d.versionMajor) + "." + std::to_string(d.versionMinor);
  for (const auto& field : fields) ((line += ':') += std::to_string(field.value)) += field.unit;
  return line;
}

void addMetadata(const pdf_metadata_s& metadata, STR& line) {
  const struct {
    const std::string& value;
    bool date = false;  // dates are taken as they are
  } fields[] = {{metadata.creator},       {metadata.creationDate, true},
                {metadata.modDate, true}, {metadata.producer},
                {metadata.keywords},      {metadata.title},
                {metadata.author},        {metadata.subject}};
  for (const auto& field : fields) {
    // Written for empty values too, so that the eight fields keep their number. A colon inside a
    // value is not escaped.
    line += ':';
    if (field.date) {
      line += field.value;
    } else {
      addPrintable(field.value, line);
    }
  }
}

// Whatever the objects call them.
std::vector<std::string> documentsIn(const pdf_document_s& pdf) {
  std::vector<std::string> documents;
  for (const pdf_object_s& object : pdf.objects) {
    if (!isDocument(object.data())) continue;
    // Comes before the copy, so the cost is booked before the memory is taken.
    payForKeeping(object.data().size());
    documents.emplace_back(object.data());
  }
  return documents;
}

}  // namespace

std::vector<std::string> newAdnFromBlockPDF(TBLOCK document, const HSTUFF& dico, STRVECT& uris,
                                            STRVECT& emails, STRVECT& signatures, STRVECT& texts) {
  pdf_document_s* result = nullptr;
  const uint32_t status = parse_pdf(&result, document.ptr, document.len);
  if (status == PDF_NO_INPUT) return {};
  if (status != PDF_OK) throw std::bad_alloc();  // no verdict without what the document holds
  // Owns the result from here on, so it is freed even when an append below throws.
  const std::unique_ptr<pdf_document_s, decltype(&document_free)> pdf(result, document_free);

  for (const std::string& uri : pdf->uris) uris.append(uri);
  for (const std::string& uri : pdf->furtherUris) uris.append(uri);
  for (const auto* list : {&pdf->emailsInUris, &pdf->emailsInStreams}) {
    for (const std::string& email : *list) {
      TBLOCK text = toBlock(email), address;
      // Keeps the address that the check sets, not the text it was found in.
      if (CheckWordMail(text, address, &dico)) emails.append(address);
    }
  }
  if (!pdf->texts.empty()) {
    // One entry for the whole document, with nothing between its pieces. It is added even if none
    // of their characters can be printed.
    STR& shown = texts.append(STR());
    for (const pdf_text_s& text : pdf->texts) addPrintable(text.text, shown);
  }
  STR line = counters(*pdf);
  addMetadata(pdf->metadata, line);
  signatures.append(std::move(line));
  if (!pdf->fingerprint.empty()) signatures.append("PDF:" + pdf->fingerprint);
  return documentsIn(*pdf);
}
