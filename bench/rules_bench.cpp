// Times the rules of a dictionary over mail files.
//   rules_bench DIRECTORY IMAGE
#include <cstdio>
#include <ctime>

#include "bench/messages.h"
#include "checks/scoring.h"
#include "dictionary/hstuff.h"

int main(int argc, char** argv) {
  if (argc != 3) return std::fprintf(stderr, "usage: rules_bench DIRECTORY IMAGE\n"), 2;
  const auto dictionary = HSTUFF::loadFile(argv[2]);
  if (!dictionary) return std::fprintf(stderr, "%s: no dictionary\n", argv[2]), 1;
  dictionary->precompile();
  const auto files = messageFiles(argv[1]);
  TQXMSG message;
  std::clock_t time = 0;
  int64_t matches = 0;
  for (const auto& file : files) {
    message.Init(nullptr, dictionary, nullptr);
    if (!message.loadFromFile(file.c_str())) continue;
    message.parse();
    const std::clock_t start = std::clock();
    matches += checkRuleSection(message, message.evidence, "=SpamRegex", false);
    time += std::clock() - start;
  }
  std::printf("%zu messages, %ld matches, %.1f us a message\n", files.size(), static_cast<long>(matches),
              1e6 * static_cast<double>(time) / CLOCKS_PER_SEC / static_cast<double>(files.size()));
}
