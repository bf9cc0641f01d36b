// Times the search of text bodies for the 2,000 lines of a keyword section, made of words that the bodies
// have.
//   ./dev bench keywords DIRECTORY
#include <cstdio>
#include <map>
#include <string>

#include "bench/messages.h"
#include "compiler/kwsource.h"
#include "core/words.h"
#include "dictionary/keywordsearch.h"
#include "dictionary/tqxdico.h"
#include "mime/blockmsg.h"

namespace {

constexpr uint32_t kLines = 2000;
constexpr uint32_t kMaxWords = 4096;

// Lines of two words, or of one that is common to many bodies.
std::string makeSection(const std::vector<TBLOCKVECT>& bodies, const char* options) {
  std::map<std::string, uint32_t> counts;
  for (const TBLOCKVECT& words : bodies)
    for (TBLOCK word : words) {
      std::string text(word.view());
      for (char& c : text) c = static_cast<char>(TBLOCK::LowerConvTable[static_cast<uint8_t>(c)]);
      if (text.size() > 3 && toBlock(text).all(bitLower)) ++counts[text];
    }
  std::vector<std::pair<uint32_t, std::string>> common;
  for (const auto& [text, count] : counts) common.emplace_back(count, text);
  std::ranges::sort(common, std::greater());
  std::string section = "[Words]\n";
  for (uint32_t i = 0; i < kLines && 3 * i + 1 < common.size(); ++i)
    section += options + common[3 * i].second + (i % 2 ? "" : " " + common[3 * i + 1].second) + '\n';
  return section;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return std::fprintf(stderr, "usage: keywords_bench DIRECTORY\n"), 2;
  const std::vector<BLOCK> messages = loadMessages(argv[1]);
  std::vector<std::string> texts;
  BLOCKMSG reader;
  for (const BLOCK& message : messages) {
    reader.clear();
    reader.parse(message.block());
    texts.emplace_back(reader.getTextBlock().view());
  }
  std::vector<TBLOCKVECT> bodies(texts.size());
  uint64_t words = 0;
  for (size_t i = 0; i < texts.size(); ++i) {
    BlockToWords(toBlock(texts[i]), bodies[i], kMaxWords);
    words += bodies[i].count();
  }

  for (const char* options : {"", "(~)", "(!)"}) {
    KwSource source;
    source.addText(toBlock(makeSection(bodies, options)), "words");
    BLOCK image;
    source.compile(image);
    TQXDICO dico(HSTUFF::load(std::move(image)));
    const TQKSECTION* section = dico->sectionByName("Words");
    uint64_t found = 0;
    const double seconds = fastestOf(10, [&] {
      found = 0;
      for (const TBLOCKVECT& body : bodies) found += dico.findKeywords(section, SearchedWords(body));
    });
    std::printf("options %-4s %6.1f us a body of %.0f words, %6.1f ns a word, %.1f lines found\n", options,
                seconds * 1e6 / static_cast<double>(bodies.size()),
                static_cast<double>(words) / static_cast<double>(bodies.size()),
                seconds * 1e9 / static_cast<double>(words),
                static_cast<double>(found) / static_cast<double>(bodies.size()));
  }
}
