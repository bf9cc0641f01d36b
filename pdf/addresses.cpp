// Links and e-mail addresses.
#include <algorithm>

#include "pdf/cursor.h"
#include "pdf/findings.h"
#include "pdf/text.h"
#include "pdf/values.h"

namespace {

constexpr size_t mostEmails = 10000, mostUris = 10000;  // of one document, whatever the limits say

constexpr bool isHostPart(char c) {
  return isLetter(c) || isDigit(c) || c == '-';
}
constexpr bool isUserStart(char c) {
  return isHostPart(c) || c == '_' || c == '+';
}

template <class Test>
size_t run(std::string_view text, size_t from, size_t most, Test test) {
  const size_t end = from + std::min(most, text.size() - from);
  size_t i = from;
  while (i < end && test(text[i])) ++i;
  return i - from;
}

// Where the host ends that begins at a place: a name, a dot, and what follows up to its last two letters or
// more. 0 when there is none.
size_t hostEnd(std::string_view text, size_t begin) {
  constexpr size_t most = 63;  // characters of each part
  const size_t dot = begin + run(text, begin, most, isHostPart);
  if (dot == begin || dot >= text.size() || text[dot] != '.') return 0;
  const size_t rest = dot + 1;
  size_t i = rest + run(text, rest, 3 * most, [](char c) { return isHostPart(c) || c == '.'; });
  for (;; --i) {
    const size_t letters = run(text, i, most, isLetter);
    if (letters >= 2) return i + letters;
    if (i == rest) return 0;
  }
}

std::string_view withoutNul(std::string_view text) {
  return text.substr(0, text.find('\0'));
}

void extractEmail(pdf_document_s& document, pdf_object_s& object, std::string_view uri) {
  constexpr std::string_view scheme = "mailto:";
  const size_t at = uri.find(scheme);
  if (at == uri.npos) return;
  const std::string_view email = find_email(uri.substr(at + scheme.size()));
  if (email.empty()) {
    document.flags.set(PdfFlag::malformedEmail);
    return;
  }
  document.emailsInUris.emplace_back(email);
  object.flags.set(PdfObjectFlag::emailInUri);
  document.flags.set(PdfFlag::emailFoundInUri);
}

// Browsers pass over line ends and tabs.
std::string asBrowsersDo(std::string uri) {
  std::erase_if(uri, [](char c) { return c == '\t' || c == '\n' || c == '\r'; });
  return uri;
}

// The link as a reader sees it, with what it tells of the document.
std::string processUri(pdf_document_s& document, pdf_object_s& object, PdfString uri) {
  document.flags.set(PdfFlag::uriFound);
  object.flags.set(PdfObjectFlag::uri);
  if (uri.split) {
    object.flags.set(PdfObjectFlag::splitUri);
    document.flags.set(PdfFlag::splitUriFound);
  }
  if (uri.octalEscapes) {
    const auto length = static_cast<uint32_t>(uri.text.size());
    object.octalUriEscapes = uri.octalEscapes;
    object.octalPercent = escapes_percent(uri.octalEscapes, length);
    object.flags.set(PdfObjectFlag::octalEncodedString);
    document.octalUriEscapes += uri.octalEscapes;
    document.totalOctalUriLength += length;
    document.flags.set(PdfFlag::octalEncodedString);
  }
  return asBrowsersDo(std::move(uri.text));
}

void addUri(pdf_document_s& document, pdf_object_s& object, std::string_view text, bool isFurther) {
  // Encryption leaves no link that can be read: where there is one, the document isn't encrypted.
  const bool plain = text.size() >= 8 && std::all_of(text.begin(), text.end(), isPrint);
  if (document.encrypted && !plain) return;
  const pdf_config_s& config = *document.config;
  PdfString string =
      decode_literal_string(withoutNul(text), config.convertSplitUri, config.convertOctalString);
  if (isFurther) {
    if (document.furtherUris.size() < mostUris)
      document.furtherUris.insert(asBrowsersDo(std::move(string.text)));
    return;
  }
  if (!document.budget.take(text.size())) return;
  std::string uri = processUri(document, object, std::move(string));
  if (config.detectDictEmail) extractEmail(document, object, uri);
  document.uris.push_back(std::move(uri));
}

// Whether those that come now are behind the limit.
bool uriLimitReached(pdf_document_s& document) {
  const uint32_t limit = document.config->uriCountLimit;
  if (!limit || document.uris.size() < limit) return false;
  document.flags.set(PdfFlag::uriCountLimitReached);
  return true;
}

void extractUris(pdf_document_s& document, pdf_object_s& object, std::string_view text) {
  while (const auto found =
             document_extract_all_string_values(document, &object, text, PdfPattern::uriToken)) {
    const bool isFurther = uriLimitReached(document);
    for (const auto& string : found->strings) {
      if (string.text.starts_with("textedit:///")) {
        document.flags.set(PdfFlag::texteditUriFound);
        object.flags.set(PdfObjectFlag::texteditUriFound);
      } else {
        addUri(document, object, string.text, isFurther);
      }
      if (string.object) string.object->flags.set(PdfObjectFlag::uri);
    }
    text.remove_prefix(found->end);
  }
}

}  // namespace

std::string_view find_email(std::string_view text) {
  constexpr size_t most = 64;  // characters before the "@"
  for (size_t at = 0; at < text.size(); ++at) {
    if (text[at] != '@') continue;
    size_t begin = at;
    while (begin && at - begin < most && (isUserStart(text[begin - 1]) || text[begin - 1] == '.')) --begin;
    while (begin < at && text[begin] == '.') ++begin;
    const size_t end = begin < at ? hostEnd(text, at + 1) : 0;
    if (end) return text.substr(begin, end - begin);
  }
  return {};
}

void extract_dictionary_uris(pdf_document_s& document, pdf_object_s& object) {
  extractUris(document, object, object.dictionary);
  // A dictionary may be cut because it is too long, but its links still work.
  const uint32_t limit = document.config->dictMaxSize;
  const size_t begin = object.body.find("<<");
  if (limit && object.flags.has(PdfObjectFlag::incompleteObject) && object.body.size() > begin + 2 + limit)
    extractUris(document, object, object.body.substr(begin + 2 + limit));
}

void extract_raw_object_uri(pdf_document_s& document, pdf_object_s& object) {
  if (!object.plain() || object.flags.has(PdfObjectFlag::uri)) return;
  const std::string_view text = contentOf(object.body);
  if (!text.starts_with("(http") && !text.starts_with("(mailto")) return;
  const std::string_view string = text.substr(1);
  const size_t end = find_end_string(string);
  if (end != string.npos) addUri(document, object, string.substr(0, end), uriLimitReached(document));
}

void extract_stream_emails(pdf_document_s& document, pdf_object_s& object) {
  constexpr size_t window = 254, before = 64;
  if (object.subtype == PdfSubtype::image) return;
  const std::string_view data = object.data();
  auto& emails = document.emailsInStreams;
  const size_t known = emails.size();
  const uint32_t limit = document.config->emailStreamCountLimit;
  const bool enough = limit && known >= limit;  // those of one stream are all kept
  if (enough && document.flags.has(PdfFlag::emailStreamCountLimitReached)) return;

  size_t from = 0;
  for (size_t at = data.find('@'); at != data.npos; at = data.find('@', from)) {
    if (enough || emails.size() >= mostEmails) {
      document.flags.set(PdfFlag::emailStreamCountLimitReached);
      break;
    }
    const size_t begin = std::max(from, at - std::min(at, before));
    const std::string_view email = find_email(data.substr(begin, window));
    if (!email.empty()) {
      emails.emplace_back(email);
      from = static_cast<size_t>(email.data() + email.size() - data.data());
    } else if (data.size() - begin <= window) {
      break;
    } else {
      from = begin + window;
    }
  }
  if (emails.size() == known) return;
  object.flags.set(PdfObjectFlag::emailInStream);
  document.flags.set(PdfFlag::emailFoundInStream);
}
