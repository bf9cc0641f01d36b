/*
 * Writes requests and reads response headers through tables that tie the name of a field to the
 * member that holds it; fields of HTTP/1.1 have tables of their own. Writing goes through a Writer
 * that remembers when something didn't fit, so this is tested once at the end. Reading takes a
 * line at a time and stores views, so the text must outlive the record. The last functions cut a
 * body into pieces and read the size of a chunk.
 */
#include "network/httpmessages.h"

#include <algorithm>
#include <charconv>

#include "core/tblock.h"

namespace {

template <class Record>
struct FieldRow {
  std::string_view name;
  http_field Record::*value;
};

using Query = _http_query;
using Response = _http_response;

// Fields are written in this order.
constexpr FieldRow<Query> kQueryFields[] = {
    {"Host", &Query::host},
    {"Authorization", &Query::authorization},
    {"Content-Encoding", &Query::contentEncoding},
    {"Content-Language", &Query::contentLanguage},
    {"Content-Length", &Query::contentLength},
    {"Content-Type", &Query::contentType},
    {"Date", &Query::date},
    {"Forwarded", &Query::forwarded},
    {"From", &Query::from},
    {"If-Modified-Since", &Query::ifModifiedSince},
    {"Link", &Query::link},
    {"Orig-URL", &Query::origUrl},
    {"Referer", &Query::referer},
    {"User-Agent", &Query::userAgent},
    {"Cookie", &Query::cookie},
    {"Cache-Control", &Query::cacheControl},
    {"Keep-Alive", &Query::keepAlive},
};
constexpr FieldRow<Query> kQueryFields11[] = {
    {"Accept-Charset", &Query::acceptCharset},       {"Accept-Encoding", &Query::acceptEncoding},
    {"Accept-Language", &Query::acceptLanguage},     {"Accept", &Query::accept},
    {"Transfer-Encoding", &Query::transferEncoding}, {"Connection", &Query::connection},
};

constexpr FieldRow<Response> kResponseFields[] = {
    {"Content-Encoding", &Response::contentEncoding},
    {"Content-Language", &Response::contentLanguage},
    {"Content-Length", &Response::contentLength},
    {"Content-Type", &Response::contentType},
    {"Date", &Response::date},
    {"Expires", &Response::expires},
    {"Forwarded", &Response::forwarded},
    {"Location", &Response::location},
    {"Server", &Response::server},
    {"Last-Modified", &Response::lastModified},
    {"Pragma", &Response::pragma},
    {"WWW-Authenticate", &Response::wwwAuthenticate},
    {"Set-Cookie", &Response::setCookie},
    {"Cache-Control", &Response::cacheControl},
    {"Keep-Alive", &Response::keepAlive},
};
constexpr FieldRow<Response> kResponseFields11[] = {
    {"Transfer-Encoding", &Response::transferEncoding},
    {"Connection", &Response::connection},
};

bool equal(std::string_view a, std::string_view b) {
  return TBLOCK::EqualFolded(toBlock(a), toBlock(b), TBLOCK::AsciiLowerTable);
}

bool beginsWith(std::string_view text, std::string_view prefix) {
  return equal(text.substr(0, prefix.size()), prefix);
}

// Puts texts one behind another while they fit.
class Writer {
 public:
  Writer(char* buffer, size_t size) : buffer_(buffer), size_(size) {}
  template <class... Texts>
  void put(const Texts&... texts) {
    (append(texts), ...);
  }
  bool fits() const { return fits_; }
  size_t length() const { return length_; }

 private:
  void append(std::string_view text) {
    // The subtraction can't wrap, since length_ grows only by what fits. After the first text that
    // doesn't fit, shorter ones are refused too, so nothing is written behind a gap.
    fits_ = fits_ && text.size() <= size_ - length_;
    if (fits_) length_ += text.copy(buffer_ + length_, text.size());
  }

  char* buffer_;
  size_t size_, length_ = 0;
  bool fits_ = true;
};

// Takes the line at `pos`, which ends at its first control byte but a tab; false unless that is a line end.
bool takeLine(std::string_view text, size_t& pos, std::string_view& line) {
  const size_t start = pos;
  while (pos < text.size() && (static_cast<uint8_t>(text[pos]) >= ' ' || text[pos] == '\t')) ++pos;
  line = text.substr(start, pos - start);
  if (text.substr(pos, 1) == "\r") ++pos;
  // A line feed alone will do, a lone carriage return won't. At the end of the text this fails and
  // leaves pos beyond it, where substr would throw, so callers must give up on false.
  return text.substr(pos++, 1) == "\n";
}

enum class Match { none, value, malformed };

template <size_t N>
Match readField(const FieldRow<Response> (&rows)[N], std::string_view line, Response& response) {
  constexpr std::string_view blanks = " \t";
  const std::string_view name = line.substr(0, line.find_first_of(": \t"));
  const auto row = std::ranges::find_if(rows, [&](const auto& r) { return equal(r.name, name); });
  if (row == std::end(rows)) return Match::none;
  // A known name must be followed by a colon, maybe after blanks: "Content-Length 5" is malformed.
  // Unknown names have left above without this test.
  const size_t colon = line.find_first_not_of(blanks, name.size());
  if (colon == line.npos || line[colon] != ':') return Match::malformed;
  const size_t value = line.find_first_not_of(blanks, colon + 1);
  // Blanks behind the value stay in it, and a missing value becomes empty, not absent. A later
  // field of the same name replaces this one.
  response.*row->value = value == line.npos ? std::string_view{} : line.substr(value);
  return Match::value;
}

}  // namespace

int _http_response::code() const {
  // For blanks alone, or nothing, the search gives npos, with which substr would throw; min turns
  // that into an empty text, and the code stays 0.
  const std::string_view digits = status.substr(std::min(status.find_first_not_of(' '), status.size()));
  int code = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), code);
  return code;
}

size_t http_buildQuery(const Query& query, char* buffer, size_t size) {
  // Both tables are indexed by the enums HTTP_commande and HTTP_version and must keep their order.
  static constexpr std::string_view kMethods[] = {"GET", "POST", "CONNECT"};
  static constexpr std::string_view kVersions[] = {"", " HTTP/1.0", " HTTP/1.1"};
  Writer out(buffer, size);

  out.put(kMethods[query.method], " ", query.target);
  // The count may exceed the array, hence the min. Target "/a" with x = 1 and y = 2 becomes
  // "/a?x=1&y=2".
  for (uint32_t i = 0; i < std::min<size_t>(query.parameterCount, query.parameters.size()); ++i)
    out.put(i ? "&" : "?", query.parameters[i][0], "=", query.parameters[i][1]);
  out.put(kVersions[query.version], "\r\n");

  const auto putFields = [&](const auto& rows) {
    for (const auto& [name, value] : rows)
      if (query.*value) out.put(name, ": ", *(query.*value), "\r\n");
  };
  if (query.version != HTTP_none) putFields(kQueryFields);
  if (query.version == HTTP_1_1) putFields(kQueryFields11);
  if (query.version != HTTP_none)
    for (uint32_t i = 0; i < std::min<size_t>(query.extraLineCount, query.extraLines.size()); ++i) {
      if (query.extraLines[i].empty()) break;  // it would end the header
      out.put(query.extraLines[i], "\r\n");
    }
  out.put("\r\n", query.body);
  // Taken before the NUL, which must fit but isn't counted: a request of 36 bytes needs a buffer
  // of 37.
  const size_t length = out.length();
  out.put(std::string_view("", 1));
  return out.fits() ? length : 0;
}

size_t http_parseResponse(std::string_view text, Response& response) {
  response = {};
  response.version = beginsWith(text, "HTTP/1.0")   ? HTTP_1_0
                     : beginsWith(text, "HTTP/1.1") ? HTTP_1_1
                                                    : HTTP_none;
  if (response.version == HTTP_none) {
    response.body = text;
    return text.size();
  }
  if (text.substr(8, 1) != " ") return 0;
  size_t pos = 9;
  if (!takeLine(text, pos, response.status)) return 0;

  while (pos < text.size()) {
    if (text.substr(pos, 2) == "\r\n") {
      response.body = text.substr(pos + 2);
      break;
    }
    std::string_view line;
    if (!takeLine(text, pos, line)) return 0;
    Match match = readField(kResponseFields, line, response);
    // Under HTTP/1.0 these fields are not recognized and go to the other lines, of which those
    // beyond the tenth are dropped.
    if (match == Match::none && response.version == HTTP_1_1)
      match = readField(kResponseFields11, line, response);
    if (match == Match::malformed) return 0;
    if (match == Match::none && response.otherLineCount < response.otherLines.size())
      response.otherLines[response.otherLineCount++] = line;
  }
  return text.size();
}

bool http_parse_url(std::string_view url, std::string_view& host, std::string_view& path) {
  constexpr std::string_view scheme = "http://";
  if (!beginsWith(url, scheme)) return false;
  url.remove_prefix(scheme.size());
  host = url.substr(0, url.find('/'));
  path = url.substr(host.size());
  const auto end = std::ranges::find_if(path, [](uint8_t c) { return c <= ' ' || c >= 0x80; });
  path = path.substr(0, static_cast<size_t>(end - path.begin()));
  return true;
}

bool http_isChunked(const http_field& transferEncoding) {
  const std::string_view coding = transferEncoding.value_or("");
  // For blanks alone, or no field, the search returns npos, and npos + 1 is 0, which leaves an
  // empty text to compare.
  return equal(coding.substr(0, coding.find_last_not_of(" \t") + 1), "chunked");
}

std::string_view http_nextPiece(std::string_view& body) {
  std::string_view piece = body.substr(0, 8192);
  const size_t end = piece.find_last_of("\n>");
  // Cuts behind the last line feed or '>', so "one\ntwo" goes as "one\n" and "two". A piece is
  // empty only when the body is, so repeated calls come to an end.
  if (end != piece.npos) piece = piece.substr(0, end + 1);
  body.remove_prefix(piece.size());
  return piece;
}

int http_chunkSize(std::string_view text, uint32_t& size) {
  constexpr size_t kMostDigits = 7;
  size = 0;
  size_t digits = 0;
  while (digits < text.size() && BitChars[static_cast<uint8_t>(text[digits])] & bitHexa)
    size = size << 4 | TBLOCK::Hexatable[static_cast<uint8_t>(text[digits++])];
  const std::string_view end = text.substr(digits, 2);
  // Seven digits reach 0xFFFFFFF, which fits size; longer numbers, which may have lost bits in the
  // shift, are refused. What follows must be a line end or the start of one: "10\r" returns 0 to
  // wait for more, "3FE\r\n" sets 1,022 and returns 5, "abc=" returns -1.
  if (digits > kMostDigits || !std::string_view("\r\n").starts_with(end)) return -1;
  return end.size() == 2 ? static_cast<int>(digits) + 2 : 0;
}
