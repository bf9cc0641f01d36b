// Times the reading of mail: headers and parts alone, and with every part decoded.
//   ./dev bench mime DIRECTORY
#include <cstdio>

#include "bench/messages.h"
#include "mime/blockmsg.h"

int main(int argc, char** argv) {
  if (argc != 2) return std::fprintf(stderr, "usage: mime_bench DIRECTORY\n"), 2;
  const std::vector<BLOCK> messages = loadMessages(argv[1]);
  uint64_t bytes = 0;
  for (const BLOCK& message : messages) bytes += message.length();

  BLOCKMSG reader;
  for (const bool decode : {false, true}) {
    const double seconds = fastestOf(10, [&] {
      for (const BLOCK& message : messages) {
        reader.clear();
        reader.parse(message.block());
        if (!decode) continue;
        for (BLOCKPART* part : reader.parts) part->decodeContent();
      }
    });
    std::printf("%-16s %9.0f messages/s %7.1f MB/s\n", decode ? "all decoded" : "main text only",
                static_cast<double>(messages.size()) / seconds, static_cast<double>(bytes) / 1e6 / seconds);
  }
}
