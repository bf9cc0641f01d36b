/*
 * Finds domains whose names are strung together from the words of one dictionary line. Each added
 * line is split into views of its keys and words. find reduces a domain to the letters of its
 * first label, looks for a key in them and only then lets compose take the name apart; the line
 * added first wins.
 */
#include "dictionary/domainwords.h"

#include <algorithm>

#include "core/str.h"

namespace {

constexpr size_t kLongestLabel = 63;

// Empty words are left out: in compose one would fit everywhere without shortening the name, and
// the loop would never end.
void appendWords(TBLOCK list, TBLOCKVECT& words) {
  while (!list.empty())
    if (const TBLOCK word = TBLOCK::BlockBeforeChar(list, ',', true); !word.empty()) words.append(word);
}

// The letters that a domain's first label begins with, without its dashes.
STR nameOf(TBLOCK domain) {
  // "buy-cheap-meds" becomes "buycheapmeds" and "easyloan24" becomes "easyloan", while
  // "4cheappills" gives nothing.
  STR name;
  for (const uint8_t c : TBLOCK::BlockBeforeChar(domain, '.').first(kLongestLabel)) {
    if (c == '-') continue;
    if (!(BitChars[c] & bitAlpha)) break;
    name += static_cast<char>(c);
  }
  return name;
}

}  // namespace

void DomainWords::add(const TQKLINE& line, TBLOCK text) {
  Line& added = lines_.emplace_back();
  added.line = &line;
  const TBLOCK keys = TBLOCK::BlockBeforeChar(text, '=');
  appendWords(keys, added.keys);
  appendWords(text, added.words);
  appendWords(keys, added.words);
}

const TQKLINE* DomainWords::find(TBLOCK domain) const {
  if (lines_.empty()) return nullptr;
  const STR name = nameOf(domain);
  const auto found = std::ranges::find_if(lines_, [&](const Line& line) {
    return std::ranges::any_of(line.keys,
                               [&](TBLOCK key) { return TBLOCK::FindFolded(name.block(), key) >= 0; }) &&
           line.compose(name.block());
  });
  return found == lines_.end() ? nullptr : found->line;
}

// Works from the end and takes the first word that fits, without going back: "cheapxpills" loses
// "pills", then "x" as the one letter to skip, then "cheap".
bool DomainWords::Line::compose(TBLOCK name) const {
  bool skipped = false;
  int count = 0;
  while (!name.empty()) {
    const auto word = std::ranges::find_if(words, [=](TBLOCK w) {
      return w.len <= name.len && TBLOCK::EqualFolded(name.from(name.len - w.len), w);
    });
    if (word != words.end()) {
      name.len -= word->len;
      ++count;
    } else if (!skipped) {
      --name.len;
      skipped = true;
    } else {
      return false;
    }
  }
  return count > 1;
}
