// Times the interpretation of the HTML bodies of a directory of messages, links and styles included:
//   ./dev bench html DIRECTORY
#include <cstdio>

#include "bench/messages.h"
#include "content/htmlcontext.h"
#include "mime/blockmsg.h"

int main(int argc, char** argv) {
  if (argc != 2) return std::fprintf(stderr, "usage: html_bench DIRECTORY\n"), 2;
  struct Body {
    STR html;
    bool hasCharset;
  };
  std::vector<Body> bodies;
  uint64_t bytes = 0;
  BLOCKMSG reader;
  const std::vector<BLOCK> messages = loadMessages(argv[1]);
  for (const BLOCK& message : messages) {
    reader.clear();
    reader.parse(message.block());
    const TBLOCK html = reader.getHtmlBlock();
    if (html.empty()) continue;
    bodies.push_back({STR(html), !reader.htmlPart->charset.name.empty()});
    bytes += html.len;
  }

  TQXDICO dictionary(HSTUFF::embedded());
  THTMLCONTEXT context;
  TCharset named;
  named.name = toBlock("utf-8");
  const double seconds = fastestOf(10, [&] {
    for (const Body& body : bodies) {
      STR html = body.html;  // the interpreter rewrites it; the copy takes next to no time
      context.clear();
      QxHtmlParse(html.block(), context, &dictionary, body.hasCharset ? &named : nullptr);
    }
  });
  std::printf("%zu bodies %9.0f bodies/s %7.1f MB/s\n", bodies.size(),
              static_cast<double>(bodies.size()) / seconds, static_cast<double>(bytes) / 1e6 / seconds);
}
