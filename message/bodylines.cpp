// The lines of a body: the footers that virus scanners append, the outer lines, header-like lines.
#include <algorithm>
#include <vector>

#include "core/compare.h"
#include "message/stages.h"

namespace {

constexpr uint32_t kFooterLines = 8;  // at the end, among which a footer may begin
constexpr uint32_t kTokenLines = 31;  // examined for tokens
constexpr size_t kTokensInside = 2;   // header-like lines in a row that count,
constexpr size_t kTokensAtEnd = 3;    // and where no other line follows

bool isBlank(TBLOCK line) {
  return line.all(bitWhiteSpace);
}

bool beginsFooter(TBLOCK line) {
  return beginsWithAny(line.leftTrimmed(), {"--", "__", "No virus found"});
}

// The line that begins the last footer, or the number of lines without one. A footer has no lines but those
// that the dictionary lists, or it would hide what readers see.
uint32_t findFooter(const TBLOCKVECT& lines, const TQKSECTION* known, const HSTUFF& dico) {
  const uint32_t count = lines.count();
  uint32_t checked = count;
  bool namesVirus = false;
  for (uint32_t i = count; i > 0 && i + kFooterLines > count;) {
    if (!beginsFooter(lines[--i])) continue;
    while (checked > i) {
      const TBLOCK line = lines[--checked].trimmed();
      if (!line.empty() && !dico.matchSection(known, line)) return count;
      namesVirus |= containsAny(line, {"virus", "wirus"});
    }
    if (namesVirus) return i;
  }
  return count;
}

void dropBlankEnd(TBLOCKVECT& lines) {
  uint32_t n = lines.count();
  while (n && isBlank(lines[n - 1])) --n;
  lines.resize(n);
}

}  // namespace

void parseLines(BodyFacts& body) {
  TBLOCK::BlockRightTrimChars(body.content, " \t");
  body.lineCount = 0;
  for (TBLOCK rest = body.content; !rest.empty();) {
    const TBLOCK line = TBLOCK::NextHeaderLine(rest);
    const bool blank = isBlank(line);
    if (!blank) ++body.lineCount;
    if (!blank || body.lines.count()) body.lines.append(line);
  }
  dropBlankEnd(body.lines);
}

void removeFooters(const TQXMSG& message, BodyFacts& body) {
  const TQKSECTION* const known = message.dico->sectionByName("AntiVirusLines");
  while (known && body.lines.count() > 1) {
    const uint32_t footer = findFooter(body.lines, known, message.dico.index());
    if (footer == body.lines.count()) return;
    body.lines.resize(footer);
    dropBlankEnd(body.lines);
    ++body.footersRemoved;
    body.content.len =
        body.lines.count() ? static_cast<uint32_t>(body.lines.back().end() - body.content.ptr) : 0;
  }
}

void noteOuterLines(BodyFacts& body) {
  uint32_t i = body.lines.count();
  const auto lineBefore = [&] {
    while (i && body.lines[i - 1].empty()) --i;
    return STR(i ? body.lines[--i] : TBLOCK{});
  };
  body.firstLine = STR(body.lines[0]);
  body.lastLine = lineBefore();
  body.prevLine = lineBefore();
}

// The names of header-like lines at the top of a body, such as those of a forwarded mail or a form.
void parseBodyTokens(BodyFacts& body) {
  std::vector<TBLOCK> found, run;
  for (uint32_t i = 0; i < std::min(body.lines.count(), kTokenLines); ++i) {
    const int64_t colon = body.lines[i].find(':');
    const TBLOCK name = colon < 0 ? TBLOCK{} : body.lines[i].first(static_cast<uint32_t>(colon)).trimmed();
    if (!name.empty() && colon + 1 < int64_t{body.lines[i].len}) {
      run.push_back(name);
      continue;
    }
    if (run.size() >= kTokensInside) found.insert(found.end(), run.begin(), run.end());
    run.clear();
  }
  if (run.size() >= kTokensAtEnd) found.insert(found.end(), run.begin(), run.end());

  for (const TBLOCK name : found) {
    STR& token = body.tokens.append(STR());
    for (const uint8_t c : name)
      if (const uint8_t folded = TBLOCK::LowerConvTable[c]; BitChars[folded] & (bitAlpha | bitDigit))
        token += static_cast<char>(folded);
  }
}
