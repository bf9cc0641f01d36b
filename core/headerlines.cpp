/*
 * Cuts headers into lines or fields, and message text into the parts between boundary lines.
 * GetBlockHeader and BlockParseHeader read by way of nextLine, while HeaderToBlocks runs its own
 * state machine over the bytes. BlockFindParts repeats BlockFindNextPart, which has
 * BlockFindBoundary look for the next boundary. The results point into the caller's text, which
 * must outlive them. Functions that take a WBLOCK may overwrite that text in place, but its length
 * stays the same.
 */
#include <algorithm>

#include "core/compare.h"
#include "core/rawtext.h"
#include "core/runs.h"
#include "core/tblock.h"
#include "core/tblockvect.h"
#include "core/wblock.h"

namespace {

// The next line of a header. Several CRs before an LF are one end; one by itself is text.
TBLOCK nextLine(TBLOCK& rest) {
  TBLOCK line = TBLOCK::NextHeaderLine(rest);
  while (!line.empty() && line.back() == '\r') --line.len;
  return line;
}

// Whether a text begins with what may follow a boundary in its line.
bool endsBoundary(TBLOCK text) {
  // A closing boundary has these two more; what follows them must still be blank up to the LF or
  // the end of the text.
  if (text.view().starts_with("--")) text.advance(2);
  const auto* const stop =
      std::ranges::find_if(text, [](uint8_t c) { return c != ' ' && c != '\t' && c != '\0' && c != '\r'; });
  return stop == text.end() || *stop == '\n';
}

}  // namespace

TBLOCK TBLOCK::NextHeaderLine(TBLOCK& rest) {
  TBLOCK line = rest;
  const int64_t lf = rest.find('\n');
  if (lf < 0) {
    rest.advance(rest.len);
    return line;
  }
  line.len = static_cast<uint32_t>(lf);
  uint32_t used = line.len + 1;
  // One CR beside the LF belongs to the line end, the one before it by preference: "a\r\n\rb"
  // gives "a" and leaves "\rb".
  if (line.len && line.back() == '\r')
    --line.len;
  else if (used < rest.len && rest[used] == '\r')
    ++used;
  rest.advance(used);
  return line;
}

TBLOCK TBLOCK::GetBlockHeader(TBLOCK msg, int& count) {
  count = 0;
  TBLOCK rest = msg;
  while (!rest.empty()) {
    const TBLOCK line = nextLine(rest);
    // The empty line is already taken from rest, so the header returned includes it.
    if (line.empty()) break;
    if (line.view().starts_with("--") || syntax::beginsWith(line, "this is a multipart")) ++count;
  }
  return msg.first(msg.len - rest.len);
}

uint32_t TBLOCK::BlockParseHeader(WBLOCK header, TBLOCKVECT& fields, bool unfold) {
  fields.empty();
  // Joining a continuation leaves a gap between the joined text and the end of the line that it came from.
  // The gap is blanked once a field is complete: to do so at each join would be quadratic.
  uint8_t* gap = nullptr;
  uint8_t* gapEnd = nullptr;
  TBLOCK rest = header;
  while (!rest.empty()) {
    TBLOCK line = nextLine(rest);
    if (line.empty()) break;
    uint8_t* const text = header.at(line.ptr);
    // Done before the test for a continuation, so that a line led by a tab counts as one too.
    for (const uint8_t c : {'\t', '\r'})  // few lines have one
      if (line.find(c) >= 0) std::replace(text, text + line.len, c, uint8_t{' '});

    if (!unfold || line.front() != ' ') {
      // A new field begins, so the one before it is complete and its gap can be blanked.
      std::fill(gap, gapEnd, ' ');
      gap = gapEnd = nullptr;
      fields.append(rightTrimmedRaw(line));
    } else if (fields.count()) {
      TBLOCK field = fields.back();
      // The gap now reaches to the end of this line; its start is set anew behind the joined text.
      gapEnd = text + line.len;
      line = line.leftTrimmed();
      gap = header.at(field.end());
      *gap++ = ' ';
      // Source and target may overlap, as the text moves just a few bytes to the left.
      std::memmove(gap, line.ptr, line.len);
      gap += line.len;
      field.len += 1 + line.len;
      // Trimmed again, because a continuation of blanks only would leave the joining space at the
      // end.
      fields.set(rightTrimmedRaw(field), fields.count() - 1);
    }
  }
  std::fill(gap, gapEnd, ' ');
  return header.len - rest.len;
}

// Splits at LF, CR LF, LF CR and CR CR, and returns the offset behind the empty line, or the whole
// length if there is none. A line is added once the byte after its end shows that it isn't
// continued.
uint32_t TBLOCK::HeaderToBlocks(WBLOCK text, TBLOCKVECT& lines, bool unfold) {
  enum { inLine, afterCr, afterLf, afterBoth, inEmptyLine } state = inLine;
  lines.empty();
  if (text.empty()) return 0;
  uint32_t start = 0;
  const auto addLine = [&](uint32_t end) { lines.append({end - start, text.ptr + start}); };

  for (uint32_t i = 0; i < text.len; ++i) {
    const uint8_t c = text[i];
    const bool blank = c == ' ' || c == '\t';
    switch (state) {
      case inLine:
        state = c == '\n' ? afterLf : c == '\r' ? afterCr : inLine;
        break;
      case afterCr:
        if (c == '\r') {
          // The first of the two CRs stays in the line: "A\r\rB" gives "A\r" and "B".
          addLine(i);
          start = i + 1;
        }
        state = c == '\n' ? afterBoth : inLine;
        break;
      case afterLf:
        if (c == '\r') {
          state = afterBoth;
          break;
        }
        state = inLine;
        if (blank) break;
        addLine(i - 1);
        if (c == '\n') return i + 1;
        start = i;
        break;
      case afterBoth:
        state = inLine;
        if (blank) {
          // The two end bytes and the blank become three spaces, so nothing moves: "A\r\n\tB"
          // turns into "A   B". A fold behind a single LF keeps its bytes.
          if (unfold) std::memset(text.ptr + i - 2, ' ', 3);
          break;
        }
        addLine(i - 2);
        start = i;
        // This byte opens the empty line; the next state takes a second CR or LF with it, if there
        // is one.
        if (c == '\n' || c == '\r') state = inEmptyLine;
        break;
      case inEmptyLine:
        return c == '\n' || c == '\r' ? i + 1 : i;
    }
  }
  // No byte follows the last line to complete it, so it is added here without its one or two end
  // bytes.
  if (start < text.len) addLine(text.len - (state == afterLf ? 1 : state == afterBoth ? 2 : 0));
  return text.len;
}

const uint8_t* TBLOCK::BlockFindBoundary(TBLOCK text, TBLOCK boundary) {
  // An empty boundary would match any line of just "--".
  if (boundary.empty()) return nullptr;
  const auto isBoundary = [=](TBLOCK rest) {
    return rest.view().starts_with("--") && rest.from(2).view().starts_with(boundary.view()) &&
           endsBoundary(rest.from(2 + boundary.len));
  };
  const uint8_t *line = text.begin(), *const end = text.end();
  while (line != end) {
    if (*line == '-' && isBoundary(TBLOCK::between(line, end))) return line;
    // Only an LF starts a new line here, so each byte is passed once even if the text is full of
    // CRs.
    line = static_cast<const uint8_t*>(std::memchr(line, '\n', static_cast<size_t>(end - line)));
    if (!line) break;
    ++line;
  }
  return nullptr;
}

// Returns 0 when nothing is left, -1 when no boundary follows and the part is all the rest, 3
// before a closing boundary, 1 if the part ends with an empty line in CR LF form, else 2.
int TBLOCK::BlockFindNextPart(TBLOCK& rest, TBLOCK& part, TBLOCK boundary) {
  part = {};
  if (rest.empty()) return 0;
  const uint8_t* const found = BlockFindBoundary(rest, boundary);
  int result = -1;
  if (!found) {
    part = rest;
    rest = {};
  } else {
    part = rest.first(static_cast<uint32_t>(found - rest.ptr));
    rest.advance(part.len + 2 + boundary.len);
    if (rest.view().starts_with("--"))
      result = 3;
    else
      result = part.view().ends_with("\r\n\r\n") ? 1 : 2;
    // Skips what is left of the boundary line, so that rest begins with the next part.
    NextHeaderLine(rest);
  }
  // Trimming has to wait until here, as it removes the empty line that result 1 depends on.
  part = rightTrimmedRaw(part);
  return result;
}

void TBLOCK::BlockFindParts(TBLOCK text, TBLOCK boundary, TBLOCKVECT& parts) {
  parts.empty();
  if (text.empty()) return;
  if (boundary.empty()) {
    parts.append(text);
    return;
  }
  TBLOCK part;
  // The first call takes off the text before the first boundary, and its part is discarded.
  // Without a boundary that is everything, and no parts result.
  BlockFindNextPart(text, part, boundary);
  while (!text.empty()) {
    BlockFindNextPart(text, part, boundary);
    if (!part.empty()) parts.append(part);
  }
}
