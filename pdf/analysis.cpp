// The pass over all objects.
#include <cstdlib>
#include <set>

#include "pdf/cursor.h"
#include "pdf/findings.h"
#include "pdf/javascript.h"
#include "pdf/steps.h"
#include "pdf/text.h"
#include "pdf/values.h"
#include "toolkit/escapes.h"

namespace {

// Keeps the first count that isn't 0. While pages is still 0, a tree with /Count 0 or without a
// usable count leaves the place to the next one: counts of 0, 7 and 5 give 7.
void readPages(pdf_document_s& document, const pdf_object_s& object) {
  if (document.pages || object.type != PdfType::pages) return;
  document.pages =
      document_extract_int_value(&document, &object, object.dictionary, PdfPattern::countToken).value_or(0);
}

// The name is listed in either case, but the two names of scripts set a flag of their own, so an
// object with just /JS isn't marked with suspiciousOptionFound.
void object_add_suspicious_option(pdf_object_s& object, const std::string& name) {
  object.suspiciousOptions.push_back(name);
  const bool script = equalsNoCase(name, "js") || equalsNoCase(name, "javascript");
  object.flags.set(script ? PdfObjectFlag::keywordJavascript : PdfObjectFlag::suspiciousOptionFound);
}

// Counts the keys that the settings name. Those in literal strings don't count.
void countKeys(pdf_document_s& document, pdf_object_s& object) {
  // Lists a key once per object however often it occurs, while its count rises each time. The
  // pointers lead into countedKeys, which therefore must not change its size during the loop.
  std::set<const pdf_count_dict_key_s*> suspicious;
  std::string_view text = object.dictionary;
  while (true) {
    const size_t at = text.find_first_of("/(");
    if (at == text.npos) break;
    text.remove_prefix(at);
    if (text[0] == '(') {
      // An escaped parenthesis doesn't end the string. If no end is found, the rest counts as
      // string and the search stops.
      const size_t length = findUnescaped(text, ')');
      if (length == text.npos) break;
      text.remove_prefix(length + 1);
      continue;
    }
    const std::string_view name = PdfCursor(text).name();
    // The added 1 is for the slash, so the loop moves on even if the name is empty.
    text.remove_prefix(name.size() + 1);
    for (pdf_count_dict_key_s& key : document.countedKeys) {
      // Whole names are compared, with regard to case: /Fonts doesn't count as Font.
      if (key.name != name) continue;
      ++key.count;
      if (key.suspicious) suspicious.insert(&key);
    }
  }
  for (const auto* key : suspicious) object_add_suspicious_option(object, key->name);
  if (object.flags.has(PdfObjectFlag::suspiciousOptionFound))
    document.flags.set(PdfFlag::suspiciousOptionFound);
  if (object.flags.has(PdfObjectFlag::keywordJavascript)) document.flags.set(PdfFlag::containsJavascript);
}

void checkStreamSize(pdf_document_s& document, pdf_object_s& object) {
  if (!object.stream || object.dictionary.empty()) return;
  const int64_t length =
      document_extract_int_value(&document, &object, object.dictionary, PdfPattern::lengthToken).value_or(0);
  // A length that is missing or 0 tells nothing, and a difference of up to 2 bytes is let pass.
  // With 5 bytes of data, /Length 7 is accepted and /Length 8 or 2 is a mismatch. The signed type
  // lets the difference go below zero.
  if (!length || std::abs(length - int64_t{object.stream->rawSize}) < 3) return;
  object.flags.set(PdfObjectFlag::streamSizeMismatch);
  document.flags.set(PdfFlag::streamSizeMismatch);
}

}  // namespace

// Runs the steps that the settings allow on one object after another, then those that look at the
// whole document. countKeys stands before extract_local_command, which depends on the counting. In
// encrypted documents embedded files, local commands and metadata are left out, while the other
// steps still run.
void process_all_objects(pdf_document_s& document) {
  const pdf_config_s& config = *document.config;
  const bool readable = !document.encrypted;
  ScriptExtractor scripts(document);
  for (pdf_object_s& object : document.objects) {
    if (!object.dictionary.empty()) {
      if (config.extractNumberPages) readPages(document, object);
      if (config.countDictionary) countKeys(document, object);
    }
    if (config.detectStreamEmail) extract_stream_emails(document, object);
    if (readable && config.extractFiles != ExtractFiles::none) extract_embedded_file(document, object);
    if (config.detectStreamSizeMismatch) checkStreamSize(document, object);
    if (config.extractJavaScript) scripts.extract(object);
    if (readable && config.extractLocalCommand) extract_local_command(document, object);
    if (config.extractImageInfo) check_image(object);
  }
  if (config.findVersionMismatch) find_version_mismatch(document);
  if (config.detectVulnerabilities) pdf_find_vulnerabilities(document);
  if (readable && config.parseTrailer && config.extractMetadata) extract_metadata(document);
}

// Divides sums gathered over the whole document, so it belongs after the steps that raise them;
// called earlier, it would give shares of a part.
void tell_percentages(pdf_document_s& document) {
  document.hexDictPercent = escapes_percent(document.hexDictEscapes, document.totalDictionaryLength);
  document.octalPercent = escapes_percent(document.octalUriEscapes, document.totalOctalUriLength);
  document.hexJavascriptPercent =
      escapes_percent(document.hexJavascriptEscapes, document.totalJavascriptLength);
}
