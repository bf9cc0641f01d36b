#include "network/httpmessages.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

using testing::ElementsAre;

std::string written(const _http_query& query) {
  char buffer[512];
  return {buffer, http_buildQuery(query, buffer, sizeof buffer)};
}

TEST(HttpMessages, RequestsAreWrittenByVersion) {
  _http_query query;
  query.target = "/a";
  query.parameterCount = 2;
  query.parameters[0] = {"x", "1"};
  query.parameters[1] = {"y", "2"};
  query.host = "h";
  query.userAgent = "me";
  query.accept = "text/plain";
  query.acceptCharset = "utf-8";
  query.extraLineCount = 3;
  query.extraLines = {"X-One: 1", "X-Two: 2"};
  query.body = "body";
  EXPECT_EQ(written(query), "GET /a?x=1&y=2\r\n\r\nbody");
  query.version = HTTP_1_0;
  EXPECT_EQ(written(query),
            "GET /a?x=1&y=2 HTTP/1.0\r\nHost: h\r\nUser-Agent: me\r\nX-One: 1\r\nX-Two: 2\r\n\r\nbody");
  query.version = HTTP_1_1;
  query.method = HTTP_POST;
  const std::string full =
      "POST /a?x=1&y=2 HTTP/1.1\r\nHost: h\r\nUser-Agent: me\r\nAccept-Charset: utf-8\r\nAccept: "
      "text/plain\r\n"
      "X-One: 1\r\nX-Two: 2\r\n\r\nbody";
  EXPECT_EQ(written(query), full);

  std::string buffer(full.size() + 1, 'x');
  EXPECT_EQ(http_buildQuery(query, buffer.data(), full.size()), 0u);  // no room for the NUL
  EXPECT_EQ(http_buildQuery(query, buffer.data(), full.size() + 1), full.size());
  EXPECT_EQ(buffer, full + '\0');
}

TEST(HttpMessages, ResponsesAreRead) {
  _http_response response;
  const std::string text =
      "HTTP/1.1 200 OK\r\ncontent-length : 5\r\nServer:\r\nServer-Timing: "
      "1\nDate:\t\tnow\r\nTransfer-Encoding: a\r\n"
      "Transfer-Encoding:  chunked\r\n\r\nhello";
  EXPECT_EQ(http_parseResponse(text, response), text.size());
  EXPECT_EQ(response.version, HTTP_1_1);
  EXPECT_EQ(response.status, "200 OK");
  EXPECT_EQ(response.code(), 200);
  EXPECT_EQ(response.contentLength, "5");
  EXPECT_EQ(response.server, "");
  EXPECT_EQ(response.date, "now");
  EXPECT_FALSE(response.expires);
  EXPECT_EQ(response.transferEncoding, "chunked");
  EXPECT_EQ(response.otherLineCount, 1u);
  EXPECT_EQ(response.otherLines[0], "Server-Timing: 1");
  EXPECT_EQ(response.body, "hello");

  std::string many = "http/1.0 404 Not Found\r\nTransfer-Encoding: chunked\r\n";
  for (char c = 'a'; c < 'k'; ++c) many += std::string("X-") + c + ": 1\r\n";
  EXPECT_EQ(http_parseResponse(many, response), many.size());  // the end of the header is missing
  EXPECT_EQ(response.version, HTTP_1_0);
  EXPECT_EQ(response.code(), 404);
  EXPECT_FALSE(response.transferEncoding);
  EXPECT_EQ(response.otherLineCount, 10u);
  EXPECT_EQ(response.otherLines[9], "X-i: 1");
  EXPECT_EQ(response.body, "");

  EXPECT_EQ(http_parseResponse("a\nb\n", response), 4u);
  EXPECT_EQ(response.version, HTTP_none);
  EXPECT_EQ(response.body, "a\nb\n");
  EXPECT_EQ(response.code(), 0);
}

TEST(HttpMessages, MalformedResponsesAreRefused) {
  for (const char* text : {"", "HTTP/1.1", "HTTP/1.1\r\n", "HTTP/1.12 200 OK\r\n\r\n", "HTTP/1.1 200 OK",
                           "HTTP/1.1 200 OK\r", "HTTP/1.1 200\vOK\r\n\r\n",
                           "HTTP/1.1 200 OK\r\nContent-Length 5\r\n\r\n", "HTTP/1.1 200 OK\r\nServer: x"}) {
    _http_response response;
    EXPECT_EQ(http_parseResponse(text, response), 0u) << text;
  }
}

TEST(HttpMessages, UrlsAreSplit) {
  std::string_view host = "unchanged", path;
  EXPECT_FALSE(http_parse_url("https://host/", host, path));
  EXPECT_EQ(host, "unchanged");
  EXPECT_TRUE(http_parse_url("http://host:8080/a/b c", host, path));
  EXPECT_EQ(host, "host:8080");
  EXPECT_EQ(path, "/a/b");
  EXPECT_TRUE(http_parse_url("HTTP://host", host, path));
  EXPECT_EQ(host, "host");
  EXPECT_EQ(path, "");
}

TEST(HttpMessages, ChunkSizesAreReadAsFarAsTheyGo) {
  const struct {
    const char* text;
    int length;
    uint32_t size;
  } cases[] = {
      {"1A\r\nabc", 4, 26},
      {"fffffff\r\n", 9, 0xFFFFFFF},
      {"\r\n", 2, 0},
      {"0\r\n\r\n", 3, 0},
      {"", 0, 0},
      {"1", 0, 1},
      {"1\r", 0, 1},
      {"1\rx", -1, 1},
      {"1a;ext=1\r\n", -1, 26},
  };
  for (const auto& c : cases) {
    uint32_t size = 99;
    EXPECT_EQ(http_chunkSize(c.text, size), c.length) << c.text;
    EXPECT_EQ(size, c.size) << c.text;
  }
  uint32_t size;
  EXPECT_EQ(http_chunkSize("10000000\r\n", size), -1);
}

TEST(HttpMessages, BodiesAreCutAtLinesAndTags) {
  const std::string text = "a\n<b>c" + std::string(9000, 'x');
  std::string_view body = text;
  std::vector<std::string_view> pieces;
  while (!body.empty()) pieces.push_back(http_nextPiece(body));
  EXPECT_THAT(pieces, ElementsAre("a\n<b>", 'c' + std::string(8191, 'x'), std::string(809, 'x')));
}

}  // namespace
