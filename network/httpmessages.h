// The messages of HTTP/1.x as texts: requests written, response headers read, the framing of chunked bodies.
// Nothing here allocates; all records view the bytes of their callers.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

enum HTTP_commande { HTTP_GET, HTTP_POST, HTTP_CONNECT };
enum HTTP_version { HTTP_none, HTTP_1_0, HTTP_1_1 };  // none: a bare request line, a bare body

using http_field = std::optional<std::string_view>;  // absent or a value, maybe an empty one

struct _http_query {
  HTTP_commande method = HTTP_GET;
  std::string_view target;  // a path, or a whole URL for a proxy
  HTTP_version version = HTTP_none;
  uint32_t parameterCount = 0;
  std::array<std::array<std::string_view, 2>, 20> parameters;  // names and values, written without escaping
  http_field host, authorization, contentEncoding, contentLanguage, contentLength, contentType, date,
      forwarded, from, ifModifiedSince, link, origUrl, referer, userAgent, cookie, cacheControl, keepAlive;
  http_field accept, acceptCharset, acceptEncoding, acceptLanguage, transferEncoding, connection;  // HTTP/1.1
  uint32_t extraLineCount = 0;
  std::array<std::string_view, 10> extraLines;  // whole lines, without their ends
  std::string_view body;
};

struct _http_response {
  HTTP_version version = HTTP_none;
  std::string_view status;  // code and reason, such as "200 OK"
  http_field contentEncoding, contentLanguage, contentLength, contentType, date, expires, forwarded, location,
      server, lastModified, pragma, wwwAuthenticate, setCookie, cacheControl, keepAlive;
  http_field transferEncoding, connection;  // HTTP/1.1
  uint32_t otherLineCount = 0;
  std::array<std::string_view, 10> otherLines;
  std::string_view body;  // what follows the header

  int code() const;  // of the status; 0 without one
};

// Writes the request and a NUL behind it; its length without the NUL, or 0 when both don't fit.
size_t http_buildQuery(const _http_query& query, char* buffer, size_t size);

// Reads a response header: the length of the text, or 0 when it is malformed. A text that doesn't begin with
// an HTTP version is all body.
size_t http_parseResponse(std::string_view text, _http_response& response);

// Splits an "http://" URL; false, nothing changed, for any other. The host keeps its port. For other
// programs.
bool http_parse_url(std::string_view url, std::string_view& host, std::string_view& path);

// Whether a body with this field comes in chunks.
bool http_isChunked(const http_field& transferEncoding);

// The next piece of a body that is sent in chunks, cut off its front: at most 8,192 bytes, which end with a
// line or a tag where there is one.
std::string_view http_nextPiece(std::string_view& body);

// Reads the size line at the start of a chunk: its length, 0 when more bytes must come first, -1 when it is
// none.
int http_chunkSize(std::string_view text, uint32_t& size);
