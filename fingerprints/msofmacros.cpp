/*
 * Finds the macros of a project, unpacks them and rates each by the words of a dictionary section.
 * readMacros gets the modules' names and offsets from listModules, matches the names with the
 * directory's streams, and unpacks each match on half of the remaining purse. The source is stored
 * in the caller's list and rated there by msof_analyze_vba, which adds size and verdict to the
 * fingerprint. MacroWords is built once for a project and reused for all its modules.
 */
#include "fingerprints/msofmacros.h"

#include <algorithm>

#include "core/ascii.h"
#include "core/purse.h"
#include "fingerprints/sizeletter.h"
#include "fingerprints/textsearch.h"
#include "toolkit/vbadecompress.h"

namespace {

struct Module {
  std::string name;
  uint32_t offset;  // of its source in the stream of its name
};

// Reads 16-bit numbers. Once one would lie behind the end, all are 0 and `failed` is true.
struct Words {
  std::string_view data;
  bool failed = false;

  uint32_t at(uint64_t offset) {
    // Once failed, always failed: a series of reads needs a single check at its end.
    if (offset + 2 > data.size()) failed = true;
    return failed ? 0 : numberAt<uint16_t>(data.data() + offset);
  }
  // Behind the next word of ones.
  uint64_t behindMark(uint64_t offset) {
    while (at(offset) != 0xFFFF && !failed) offset += 2;
    return offset + 2;
  }
};

// The modules of a project as offices until 2003 list them: empty when the list is damaged.
std::vector<Module> listModules(std::string_view project) {
  constexpr uint32_t most = 20, longestName = 32;
  Words words{project};
  if (words.at(0) != 0x61CC) return {};
  const uint64_t mark = words.behindMark(34);
  // Two marks must follow each other directly. With the first at 40 the second is at 42, and the
  // search goes on at 44; a third at 60 puts the count at 162 and the first module at 164.
  if (words.at(mark) != 0xFFFF) return {};
  uint64_t place = words.behindMark(mark + 2) + 100;
  const uint32_t count = std::min(words.at(place), most);
  place += 2;

  std::vector<Module> modules;
  while (modules.size() < count) {
    const uint32_t nameLength = words.at(place);
    const uint64_t name = place + 2, second = name + nameLength;
    const uint32_t secondLength = words.at(second);
    if (!nameLength || !secondLength) return {};

    uint64_t third = second + 2 + secondLength;
    uint32_t thirdLength = words.at(third);
    third += 2;
    // A length of all ones is a mark; the real one stands two bytes further on, and `third` moves
    // there with it.
    if (thirdLength == 0xFFFF) thirdLength = words.at(third += 2);
    const uint64_t list = third + thirdLength + 10;
    // The list has 8 bytes for each item. With a list at 300 that counts two, the offset of the
    // source is at 300 + 16 + 7 = 323 and the next module at 329.
    const uint64_t offset = list + 8 * uint64_t{words.at(list)} + 7;
    const uint32_t source = words.at(offset) | words.at(offset + 2) << 16;
    // A top bit in the offset counts as damage, so adding 1 to it later can't overflow.
    if (words.failed || source >> 31) return {};

    Module& module = modules.emplace_back(Module{{}, source});
    // The length is in bytes, two for a character. Taking the low ones up to a zero matches what
    // Entry::name does, so the two can be compared. The words read behind the name prove that it
    // lies within the project.
    for (uint32_t i = 0; i < nameLength && i < 2 * longestName && project[name + i]; i += 2) {
      module.name += project[name + i];
    }
    place = offset + 6;
    if (place > project.size()) return {};
  }
  return modules;
}

}  // namespace

MacroWords::MacroWords(const HSTUFF& dico, const SectionName& section) {
  const TQKSECTION* words = dico.sectionByName(section);
  // A missing section differs from one without words: it leaves the macros unrated.
  known_ = words;
  for (const TQKLINE& line : dico.lines(words)) {
    STR word;
    TBLOCK::AppendBlockToStr(dico.lineText(line), word);
    // Words too short for the literal set are searched one by one in rate.
    if (word.size() < LiteralSet::shortest) {
      shortWords_.emplace_back(std::move(word), line.score);
      continue;
    }
    std::ranges::transform(word, word.begin(), toLower);
    // The number given to a word is its index in points_, so both must grow together.
    literals_.add(std::move(word), literals_.count());
    points_.push_back(line.score);
  }
  literals_.build();
}

int64_t MacroWords::rate(std::string_view source) const {
  int64_t sum = 0;
  std::vector<uint8_t> found(points_.size());
  literals_.find(toBlock(source), found.data());
  for (size_t i = 0; i < found.size(); ++i) {
    // A word counts once, however often it occurs. Points may be negative and outweigh others.
    if (found[i]) sum += points_[i];
  }
  for (const auto& [word, points] : shortWords_) {
    if (containsNoCase(source, word)) sum += points;
  }
  return sum;
}

void msof_analyze_vba(const MacroWords& words, std::string_view source, MacroToken form, STR& fingerprint,
                      bool isCut) {
  const bool older = form == MacroToken::older;
  fingerprint += older ? ":SM=" : ":";
  fingerprint += sizeLetter(source.size());
  if (!words.known()) return;
  // A source that couldn't be unpacked to its end is a hit without being searched.
  const bool hit = isCut || words.rate(source) > 0;
  fingerprint += older ? (hit ? "W1" : "W0") : (hit ? "W" : "w");
}

MacroResult readMacros(MsofFile& file, std::string_view project, const HSTUFF& dico,
                       const SectionName& section, STR& fingerprint, STRVECT& sources) {
  const std::vector<Module> modules = listModules(project);
  if (modules.empty()) return MacroResult::none;
  const MacroWords words(dico, section);

  MacroResult result = MacroResult::none;
  MsofFile::Stream stream;
  for (const MsofFile::Entry& entry : file.entries()) {
    if (!entry.isStream()) continue;
    const std::string name = entry.name();
    const auto isNamed = [&](const Module& module) { return module.name == name; };
    if (std::ranges::none_of(modules, isNamed) || !file.read(entry, stream)) continue;

    for (const Module& module : modules) {
      if (!isNamed(module)) continue;
      // In front of the chunks stands a signature.
      const std::string_view content = stream.content();
      // One byte is skipped for the signature. The minimum keeps substr from throwing when the
      // offset lies behind the end of the stream.
      const std::string_view chunks = content.substr(std::min<size_t>(content.size(), module.offset + 1));
      std::string source;
      // What was unpacked before the purse ran out stays in `source` and is still rated, as cut.
      const bool isWhole = Purse::payHalfFor([&] { decompressVbaChunks(chunks, source); });
      if (source.empty()) {
        // Each module overwrites the result, so the last one handled decides what the caller
        // reports.
        result = MacroResult::none;
        continue;
      }
      // The source ends at its first zero byte; without one the minimum keeps its full length.
      source.resize(std::min(source.find('\0'), source.size()));
      msof_analyze_vba(words, sources.append(std::move(source)), MacroToken::older, fingerprint, !isWhole);
      result = words.known() ? MacroResult::rated : MacroResult::unknownWords;
    }
  }
  return result;
}
