// Texts against sections of the index: strings with stars, patterns, digests.
#include <algorithm>

#include "dictionary/hstuff.h"

namespace {

// The result of find_if is kept as a plain pointer, so the iterators of Lines must be pointers;
// the end of the range becomes null.
template <class Fits>
const TQKLINE* firstLine(HSTUFF::Lines lines, Fits fits) {
  const TQKLINE* found = std::ranges::find_if(lines, fits);
  return found == lines.end() ? nullptr : found;
}

}  // namespace

// A section of digests can match without having a line to show: the result is then true while the
// line is null. Callers that need to know about a match must look at the result, not at the line.
bool HSTUFF::matchSection(const TQKSECTION* section, TBLOCK text, const TQKLINE** line) const {
  const TQKLINE* found = nullptr;
  bool matches = false;
  if (section && !text.empty()) {
    // The order of the tests matters: digests and the hashed flag are asked for before the kind.
    // What falls through to compareRegex, such as keywords or rules, is turned down there by its
    // kind.
    if (section->hasDigests())
      matches = findSortedMd5(section, MD5::digest(text).data());
    else if (section->flags & kwHashed)
      found = hashedFind(section, text);
    else if (section->kind == kwStrings)
      found = findLabelled(section, text);
    else if (section->kind == kwNamedRegexes)
      found = compareNamedRegex(section, text);
    else
      found = compareRegex(section, text);
  }
  // Written on failure too, so the caller's pointer needs no value beforehand.
  if (line) *line = found;
  return found || matches;
}

// --- Strings ---

const TQKLINE* HSTUFF::searchString(const TQKSECTION* section, TBLOCK text) const {
  if (!section || section->kind != kwStrings || text.empty()) return nullptr;
  return firstLine(lines(section),
                   [&](const TQKLINE& line) { return matchStarPattern(text, lineText(line)); });
}

TBLOCK HSTUFF::matchFirstNamedLine(const SectionName& name, TBLOCK text) const {
  const TQKSECTION* section = sectionByName(name);
  if (!section || section->kind != kwStrings || text.empty()) return {};
  for (const TQKLINE& line : lines(section)) {
    const TBLOCK named = lineText(line);
    // A missing colon (-1) and a colon at the very start both become 0, and such lines are
    // skipped. In "Bank : *loan*" the colon is at 5: the pattern is what follows it and the label
    // is "Bank" after trimming.
    const auto colon = static_cast<uint32_t>(std::max<int64_t>(named.find(':'), 0));
    if (!colon || !matchStarPattern(text, named.from(colon + 1))) continue;
    if (const TBLOCK label = named.first(colon).trimmed(); !label.empty()) return label;
  }
  return {};
}

// --- Patterns ---

// The first line whose pattern is found in the text; `use` sees its compiled form.
template <class Use>
const TQKLINE* HSTUFF::firstPattern(const TQKSECTION* section, KwKind kind, Use use) const {
  if (!section || section->kind != kind) return nullptr;
  return firstLine(lines(section), [&](const TQKLINE& line) {
    // A line without a shared compiled form is compiled here for this one use, so `use` must not
    // keep a pointer to the form it is given.
    if (const CompiledLine* shared = compiled(line)) return use(*shared);
    return use(compile(*section, line));
  });
}

const TQKLINE* HSTUFF::compareRegex(const TQKSECTION* section, TBLOCK text) const {
  if (text.empty()) return nullptr;
  return firstPattern(section, kwRegexes, [&](const CompiledLine& line) { return line.matches(text); });
}

const TQKLINE* HSTUFF::compareNamedRegex(const TQKSECTION* section, TBLOCK text, TBLOCK* name) const {
  if (text.empty()) return nullptr;
  return firstPattern(section, kwNamedRegexes, [&](const CompiledLine& line) {
    // Lines without a name are passed over even if their pattern would match; `name` is left
    // untouched unless a line matches.
    if (line.name.empty() || !line.matches(text)) return false;
    if (name) *name = line.name;
    return true;
  });
}

TBLOCK HSTUFF::matchFirstNamedRegex(const SectionName& section, TBLOCK text) const {
  TBLOCK name;
  compareNamedRegex(sectionByName(section), text, &name);
  return name;
}

void HSTUFF::replaceRegexMacro(const SectionName& section, TBLOCK text, STR& out, const char* before,
                               const char* after) const {
  STR replaced, replacement;
  out.clear();
  TBLOCK::AppendBlockToStr(text, out);
  // The callback returns false each time, which makes firstPattern go through all the lines. Each
  // pattern works on what the previous ones left, so a later one can also match inside names put
  // in earlier.
  firstPattern(sectionByName(section), kwNamedRegexes, [&](const CompiledLine& line) {
    if (line.name.empty() || !line.pattern) return false;
    replacement = before;
    replacement.add(line.name);
    replacement += after;
    ReplaceRegex(*line.pattern, out.block(), replacement.block(), replaced);
    out.swap(replaced);
    return false;
  });
}

// --- Digests ---

bool HSTUFF::findSortedMd5(const TQKSECTION* section, const uint8_t* digest) const {
  if (!section || !section->hasDigests() || !digest) return false;
  MD5::Digest wanted;
  std::copy_n(digest, wanted.size(), wanted.begin());
  // For digests firstLine is an offset into the text pool, not an index of lines. The binary
  // search relies on the digests lying there back to back in ascending order.
  const auto* first = reinterpret_cast<const MD5::Digest*>(image_->text(section->firstLine, 0).ptr);
  return std::binary_search(first, first + section->lineCount, wanted);
}
