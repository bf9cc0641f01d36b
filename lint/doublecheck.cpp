/*
 * Finds lines of a compiled image that stand more than once after it was joined with the
 * dictionary it is added to. Each line becomes a key of its flags and text, and linesOf gathers
 * the keys of the section with the same name, from the joined dictionary and for a patch from the
 * base too. A line is reported when its key occurs at least twice in the joined section and an
 * earlier line of the image, or else the base, has it.
 */
#include "lint/doublecheck.h"

#include <map>
#include <span>
#include <string>
#include <unordered_map>

namespace {

// What makes a line another one: all but its score.
std::string keyOf(const TQKFILE& image, const TQKLINE& line) {
  // The blank ends the number: without it flags 1 with "2x" and flags 12 with "x" would share a
  // key.
  STR key = std::to_string(line.flags & ~KWLINEFLAGMULTI) + ' ';
  appendLineText(image, line, false, key);
  return std::string(key);
}

using LinesByKey = std::unordered_multimap<std::string, const TQKLINE*>;

LinesByKey linesOf(const HSTUFF* dictionary, const std::string& section) {
  LinesByKey lines;
  if (dictionary)
    for (const TQKLINE& line : dictionary->lines(dictionary->sectionByName(toBlock(section))))
      lines.emplace(keyOf(dictionary->image(), line), &line);
  return lines;
}

}  // namespace

void checkDoubles(const KwSource& source, const TQKFILE& own, const HSTUFF& all, const HSTUFF* base,
                  std::vector<KwReport>& reports) {
  std::map<std::string, std::unordered_map<std::string, uint32_t>> seen;  // lines, by section and key
  for (uint32_t i = 0; i < own.sectionCount; ++i) {
    const TQKSECTION& section = own.sections()[i];
    if (section.hasDigests() || section.kind == kwLiterals) continue;  // the latter are read in their order
    const std::string& name = source.nameOfSection(i);
    const LinesByKey whole = linesOf(&all, name),
                     before = linesOf(section.flags & kwPatch ? base : nullptr, name);
    const std::string effect = section.kind == kwKeywords ? "counts twice: " : "";
    for (const TQKLINE& line : std::span(own.lines() + section.firstLine, section.lineCount)) {
      if (line.patchAction > patchInsert) continue;
      const std::string key = keyOf(own, line);
      if (whole.count(key) < 2) continue;
      // emplace leaves an existing entry alone, so a third copy is also placed by the first.
      const auto [first, isNew] = seen[name].emplace(key, line.id);
      std::string other;
      if (!isNew)
        other = "is in " + source.placeOfLine(first->second) + " already";
      else if (const auto known = before.find(key); known != before.end())
        other = "the built-in dictionary has it with <" + std::to_string(known->second->score) +
                ">, which a line with \"-\" removes";
      if (!other.empty()) reports.push_back({source.placeOfLine(line.id), effect + other, false});
    }
  }
}
