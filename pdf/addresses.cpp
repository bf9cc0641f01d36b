// Links and e-mail addresses.
#include <algorithm>

#include "pdf/cursor.h"
#include "pdf/find.h"
#include "pdf/findings.h"
#include "pdf/steps.h"
#include "pdf/text.h"
#include "pdf/values.h"

namespace {

constexpr uint64_t kLink = 2048;  // bytes that one costs: much is done with them later

// A flat price besides the length, so that many short links have their cost, too.
void payForLink(size_t length) {
  Purse::pay(kLink);
  payForKeeping(length);
}

constexpr bool isHostPart(char c) {
  return isLetter(c) || isDigit(c) || c == '-';
}
// The dot is missing here because an address can't begin with one; find_email allows it further
// in.
constexpr bool isUserStart(char c) {
  return isHostPart(c) || c == '_' || c == '+';
}

template <class Test>
size_t run(std::string_view text, size_t from, size_t most, Test test) {
  // `from` may be the end of the text but not beyond it, or the subtraction would wrap around.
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
  // Steps back until two letters or more follow. In "example.com." the rest begins at 8 and i at
  // 12; at 9 the letters "om" are found, so the host ends at 11, without the last dot.
  for (;; --i) {
    const size_t letters = run(text, i, most, isLetter);
    if (letters >= 2) return i + letters;
    if (i == rest) return 0;
  }
}

void extractEmail(pdf_document_s& document, pdf_object_s& object, std::string_view uri) {
  constexpr std::string_view scheme = "mailto:";
  // The scheme may stand anywhere in the link, not just at its start. When no address follows it,
  // the document is flagged as having a malformed one.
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

// The strings behind a key, wherever it stands.
std::vector<std::string> stringsOf(pdf_document_s& document, const pdf_object_s& object,
                                   std::string_view key) {
  std::vector<std::string> strings;
  const std::string_view text = object.dictionary;
  for (size_t at = find_text(text, key); at != npos; at = find_text(text, key, at + 1)) {
    std::string_view value = text.substr(at);
    // Takes the key off the front, so that the next value is the one behind it. The comparison
    // passes over longer names that merely begin like the key.
    if (take_value(value) != key) continue;
    std::string_view referred = follow_references(document, take_value(value));
    std::string string = string_of(take_value(referred));
    if (string.empty()) continue;
    payForKeeping(string.size());
    strings.push_back(std::move(string));
  }
  return strings;
}

// What relative links of the document begin with.
void findBases(pdf_document_s& document) {
  for (const pdf_object_s& object : document.objects) {
    for (std::string& base : stringsOf(document, object, "/Base"))
      document.linkBases.push_back(std::move(base));
  }
}

// Adds what a link that names no scheme leads to.
void addBehindBases(pdf_document_s& document, std::string_view uri) {
  // A colon before any slash ends a scheme: "mailto:a" leaves here, while "page.html" and "a/b:c"
  // go on.
  const size_t colon = uri.find_first_of("/:");
  if (colon != npos && uri[colon] == ':') return;
  if (uri.starts_with('/')) uri.remove_prefix(1);
  for (const std::string& base : document.linkBases) {
    payForLink(base.size() + uri.size());
    const bool isOpen = base.ends_with('/') || base.ends_with('?');
    document.furtherUris.insert(base + (isOpen ? "" : "/") + std::string(uri));
  }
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
    // Measured before asBrowsersDo takes characters out. The document's totals add up links with
    // escapes alone, so length and count speak of the same links.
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
  // In an encrypted document a text is used just when is_plain accepts it.
  if (document.encrypted && !is_plain(text)) return;
  const pdf_config_s& config = *document.config;
  payForLink(text.size());
  PdfString string = decode_literal_string(text, config.convertSplitUri, config.convertOctalString);
  // Cuts at the first zero byte; without one, find gives npos and the size is the smaller.
  string.text.resize(std::min(string.text.find('\0'), string.text.size()));
  // Links behind the limit are kept apart and set no flags, count no escapes and aren't searched
  // for e-mail addresses.
  if (isFurther) {
    std::string uri = asBrowsersDo(std::move(string.text));
    addBehindBases(document, uri);
    document.furtherUris.insert(std::move(uri));
    return;
  }
  std::string uri = processUri(document, object, std::move(string));
  if (config.detectDictEmail) extractEmail(document, object, uri);
  addBehindBases(document, uri);
  // Last, as the move empties the string that the calls above still read.
  document.uris.push_back(std::move(uri));
}

// Whether those that come now are behind the limit.
bool uriLimitReached(pdf_document_s& document) {
  // A limit of 0 means none. With 3, the flag is set when more is found after three links are
  // kept.
  const uint32_t limit = document.config->uriCountLimit;
  if (!limit || document.uris.size() < limit) return false;
  document.flags.set(PdfFlag::uriCountLimitReached);
  return true;
}

void extractUris(pdf_document_s& document, pdf_object_s& object, std::string_view text) {
  while (const auto found =
             document_extract_all_string_values(document, &object, text, PdfPattern::uriToken)) {
    // Asked once for each match, so all its strings go the same way even if they pass the limit
    // together.
    const bool isFurther = uriLimitReached(document);
    for (const auto& string : found->strings) {
      if (string.text.starts_with("textedit:///")) {
        document.flags.set(PdfFlag::texteditUriFound);
        object.flags.set(PdfObjectFlag::texteditUriFound);
      } else {
        addUri(document, object, string.text, isFurther);
      }
      // Besides marking the object, this keeps extractRawObjectUri from taking the same string
      // again when the walk gets there later.
      if (string.object) string.object->flags.set(PdfObjectFlag::uri);
    }
    text.remove_prefix(found->end);
  }
}

// Actions other than links may open files of the web, too.
void extractWebFiles(pdf_document_s& document, const pdf_object_s& object) {
  const auto add = [&](std::string uri) {
    // Line ends go first, or a scheme broken by one would fail the test below.
    uri = asBrowsersDo(std::move(uri));
    if (!startsWithNoCase(uri, "http://") && !startsWithNoCase(uri, "https://")) return;
    payForLink(uri.size());
    document.furtherUris.insert(std::move(uri));
  };
  for (std::string& uri : stringsOf(document, object, "/UF")) add(std::move(uri));
  std::string_view text = object.dictionary;
  while (const auto found = document_extract_all_string_values(document, &object, text, PdfPattern::fToken)) {
    for (const auto& string : found->strings) {
      if (string.text.size() < 8) continue;
      add(decode_literal_string(string.text, true, true).text);
    }
    text.remove_prefix(found->end);
  }
}

void extractRawObjectUri(pdf_document_s& document, pdf_object_s& object) {
  // For objects that are nothing but a string; those already marked as links are passed over.
  if (!object.plain() || object.flags.has(PdfObjectFlag::uri)) return;
  const std::string_view text = contentOf(object.body);
  if (!text.starts_with("(http") && !text.starts_with("(mailto")) return;
  const std::string_view string = text.substr(1);
  const size_t end = find_end_string(string);
  // A string that isn't closed is left out.
  if (end != string.npos) addUri(document, object, string.substr(0, end), uriLimitReached(document));
}

}  // namespace

// Returns a view into the given text, empty when there is no address. extract_stream_emails works
// out its next place from that pointer, so this must not become a copy.
std::string_view find_email(std::string_view text) {
  constexpr size_t most = 64;  // characters before the "@"
  for (size_t at = text.find('@'); at != text.npos; at = text.find('@', at + 1)) {
    // Paid for each "@", since the walk back from it may take as many steps.
    Purse::pay(most);
    size_t begin = at;
    while (begin && at - begin < most && (isUserStart(text[begin - 1]) || text[begin - 1] == '.')) --begin;
    while (begin < at && text[begin] == '.') ++begin;
    const size_t end = begin < at ? hostEnd(text, at + 1) : 0;
    if (end) return text.substr(begin, end - begin);
  }
  return {};
}

void extract_links(pdf_document_s& document) {
  const pdf_config_s& config = *document.config;
  if (config.convertHexString && !document.encrypted) {
    // Done for all objects before any link is read, as a reference may lead to an object further
    // on.
    for (pdf_object_s& object : document.objects) process_hex_encoded_string(document, object, true);
  }
  // Must be complete before the loop below, where addBehindBases joins links to these bases.
  findBases(document);
  for (pdf_object_s& object : document.objects) {
    if (config.detectDictUri) extractUris(document, object, object.dictionary);
    if (config.detectDictUri) extractWebFiles(document, object);
    if (config.detectRawObjectUri) extractRawObjectUri(document, object);
  }
}

void extract_stream_emails(pdf_document_s& document, pdf_object_s& object) {
  // find_email looks back 64 characters at most, so a window need not begin earlier before its
  // "@".
  constexpr size_t window = 254, before = 64;
  if (object.subtype == PdfSubtype::image) return;
  const std::string_view data = object.data();
  auto& emails = document.emailsInStreams;
  const size_t known = emails.size();
  const uint32_t limit = document.config->emailStreamCountLimit;
  // Measured once at the start, so a stream may go past the limit but the next one adds nothing;
  // its first "@" just sets the flag.
  const bool enough = limit && known >= limit;  // those of one stream are all kept
  if (enough && document.flags.has(PdfFlag::emailStreamCountLimitReached)) return;

  size_t from = 0;
  for (size_t at = data.find('@'); at != data.npos; at = data.find('@', from)) {
    if (enough) {
      document.flags.set(PdfFlag::emailStreamCountLimitReached);
      break;
    }
    // Never before `from`, so no address is found twice, and never below 0. With `from` 0 and an
    // "@" at 100 the window runs from 36 to 290.
    const size_t begin = std::max(from, at - std::min(at, before));
    const std::string_view email = find_email(data.substr(begin, window));
    if (!email.empty()) {
      Purse::pay(kLink);
      emails.emplace_back(email);
      from = static_cast<size_t>(email.data() + email.size() - data.data());
    } else if (data.size() - begin <= window) {
      // The window reached the end of the data, and find_email has tried every "@" in it.
      break;
    } else {
      // Lies behind the current "@", which is at most 64 from the window's start, so the loop
      // moves on each time.
      from = begin + window;
    }
  }
  if (emails.size() == known) return;
  object.flags.set(PdfObjectFlag::emailInStream);
  document.flags.set(PdfFlag::emailFoundInStream);
}
