// Times the patterns in use over the header lines and bodies of a directory of messages, side by side with
// PCRE2 without and with its JIT:
//   ./dev bench regex DIRECTORY [MESSAGES]
#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "bench/messages.h"
#include "office/patterns.h"
#include "pdf/patterns.h"
#include "regex/zb_regex.h"

namespace {

const std::vector<std::string> headerPatterns = {
#define HARD_CODED_REGEX(name, pattern) pattern,
#include "regex/hardcoded_regexes.inc"
#undef HARD_CODED_REGEX
};

// Those of the analysers of documents.
const std::vector<std::string> documentPatterns = [] {
  std::vector<std::string> texts;
  for (const PatternTable* table : {&pdf_patterns(), &office_patterns()})
    for (size_t i = 0; i < table->size(); ++i) texts.push_back((*table)[i].text());
  return texts;
}();

struct Texts {
  std::vector<std::string> lines;  // header fields without their names
  std::vector<std::string> bodies;
};

Texts readMessages(const char* directory, size_t limit) {
  const auto files = messageFiles(directory);
  const size_t step = std::max<size_t>(1, files.size() / limit);
  Texts texts;
  for (size_t i = 0; i < files.size(); i += step) {
    const BLOCK file(files[i].c_str());
    const std::string message(file.block().view());
    size_t pos = 0;
    while (pos < message.size() && message[pos] != '\n' && message[pos] != '\r') {
      const size_t end = std::min(message.find('\n', pos), message.size());
      const size_t colon = message.find(": ", pos);
      const size_t start = colon < end ? colon + 2 : pos;
      texts.lines.push_back(message.substr(start, end - start));
      pos = end + 1;
    }
    if (pos < message.size()) texts.bodies.push_back(message.substr(pos, 100'000));
  }
  return texts;
}

// Seconds of the fastest of some runs, and how many texts matched.
template <class Matches>
double measure(const std::vector<std::string>& texts, int& matched, const Matches& matches) {
  return fastestOf(3, [&] {
    matched = 0;
    for (const std::string& text : texts) matched += matches(text);
  });
}

struct Sum {
  double own = 0, plain = 0, jit = 0;
};

void compare(const char* what, const char* pattern, const std::vector<std::string>& texts, Sum& sum) {
  zb_regex* re = zb_regalloc();
  int error;
  PCRE2_SIZE where;
  const auto* source = reinterpret_cast<PCRE2_SPTR>(pattern);
  const uint32_t options = PCRE2_DOLLAR_ENDONLY;
  pcre2_code* plain = pcre2_compile(source, PCRE2_ZERO_TERMINATED, options, &error, &where, nullptr);
  pcre2_code* jit = pcre2_compile(source, PCRE2_ZERO_TERMINATED, options, &error, &where, nullptr);
  if (zb_regcomp(re, pattern, 0) != ZB_REG_OK || !plain || pcre2_jit_compile(jit, PCRE2_JIT_COMPLETE) != 0) {
    std::printf("%-7s not compiled: %s\n", what, pattern);
  } else {
    pcre2_match_data* data = pcre2_match_data_create(20, nullptr);
    const auto pcre = [&](const pcre2_code* code) {
      return [=](const std::string& text) {
        return pcre2_match(code, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), 0, 0, data,
                           nullptr) >= 0;
      };
    };
    int matched, plainMatched, jitMatched;
    zb_regmatch_t pairs[20];
    const double own = measure(texts, matched, [&](const std::string& text) {
      return zb_regexec_len(re, text.data(), 20, pairs, 0, static_cast<uint32_t>(text.size())) == ZB_REG_OK;
    });
    const double t = measure(texts, plainMatched, pcre(plain));
    const double j = measure(texts, jitMatched, pcre(jit));
    sum.own += own;
    sum.plain += t;
    sum.jit += j;
    std::printf("%-7s %8.2f %8.2f %8.2f  %5.2f %5.2f %c%6d %s\n", what, own * 1e3, t * 1e3, j * 1e3, own / t,
                own / j, matched == plainMatched ? ' ' : '!', matched, pattern);
    pcre2_match_data_free(data);
  }
  pcre2_code_free(plain);
  pcre2_code_free(jit);
  zb_regfree(re);
}

void printSum(const char* what, const Sum& sum) {
  std::printf("%-7s %8.2f %8.2f %8.2f  %5.2f %5.2f\n", what, sum.own * 1e3, sum.plain * 1e3, sum.jit * 1e3,
              sum.own / sum.plain, sum.own / sum.jit);
}

void compileAll() {
  for (const auto* patterns : {&headerPatterns, &documentPatterns}) {
    for (const std::string& pattern : *patterns) {
      zb_regex* re = zb_regalloc();
      zb_regcomp(re, pattern.c_str(), 0);
      zb_regfree(re);
    }
  }
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) return std::fprintf(stderr, "usage: regex_bench DIRECTORY [MESSAGES]\n"), 2;
  const Texts texts = readMessages(argv[1], argc > 2 ? std::strtoul(argv[2], nullptr, 10) : 200);
  std::printf("%zu header lines, %zu bodies; milliseconds\n", texts.lines.size(), texts.bodies.size());
  std::printf("%-7s %8s %8s %8s  %5s %5s  %6s\n", "", "own", "pcre2", "jit", "/plain", "/jit", "matched");
  Sum lines, bodies;
  for (const std::string& pattern : headerPatterns) compare("lines", pattern.c_str(), texts.lines, lines);
  for (const auto* patterns : {&headerPatterns, &documentPatterns})
    for (const std::string& pattern : *patterns) compare("bodies", pattern.c_str(), texts.bodies, bodies);
  printSum("lines", lines);
  printSum("bodies", bodies);
  std::printf("%zu patterns compiled in %.0f us\n", headerPatterns.size() + documentPatterns.size(),
              fastestOf(3, compileAll) * 1e6);
}
