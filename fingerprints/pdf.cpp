/*
 * Boils a PDF down to a short text: its minor version, then for each object a slash, its shortened
 * names and a mark if it has a stream. The bytes are searched as they stand, without unpacking. A
 * wrong start or the name of an embedded macro document gives a fixed verdict instead. The cutting
 * helpers take a piece off the front of a block and move the block on, which is how both the
 * fingerprint and the list of links advance.
 */
#include "fingerprints/pdf.h"

#include "core/compare.h"
#include "core/runs.h"
#include "fingerprints/textsearch.h"
#include "regex/regex.h"

namespace {

constexpr const char* kPdfStart = "%PDF-1.";

// Documents that run their macros when the PDF opens them.
constexpr struct {
  std::string_view name;
  const char* token;
} kEmbedded[] = {{".docm)/EF", "PDF:Exploit:Docm"},
                 {".xlsm)/EF", "PDF:Exploit:Xlsm"},
                 {".doc)/EF", "PDF:Exploit:Doc"},
                 {".xls)/EF", "PDF:Exploit:Xls"}};

TBLOCK cutWord(TBLOCK& text) {
  return cutBefore(text, [](uint8_t c) { return isAny(c, bitWhiteSpace); });
}

// What stands before a word, or all; `text` moves behind the word.
TBLOCK cutBeforeWord(TBLOCK& text, std::string_view word, bool* found = nullptr) {
  const int64_t place = TBLOCK::FindFolded(text, toBlock(word));
  if (found) *found = place >= 0;
  const TBLOCK before = place < 0 ? text : text.first(static_cast<uint32_t>(place));
  text.advance(place < 0 ? text.len : before.len + static_cast<uint32_t>(word.size()));
  return before;
}

// The capitals of a name, or its first three letters when it has but one.
void addShortName(TBLOCK name, STR& out) {
  const size_t start = out.size();
  for (const uint8_t c : name) {
    if (isAny(c, bitUpper)) out += static_cast<char>(c);
  }
  if (out.size() - start > 1) return;
  // Takes a lone capital back first, so Type gives Typ and not TTyp; OpenAction has already
  // returned as OA.
  out.resize(start);
  out.add(name.first(3));
}

void describeObject(TBLOCK object, STR& out) {
  out += '/';
  bool hasStream, first = true;
  // Names inside the stream's data do not count: "<</Length 5>>stream /Not" gives "/Len!".
  TBLOCK names = cutBeforeWord(object, "stream", &hasStream);
  for (;;) {
    cutBefore(names, [](uint8_t c) { return c == '/'; });
    if (names.empty()) break;
    names.advance(1);
    const TBLOCK name = cutBefore(names, [](uint8_t c) { return !isAny(c, bitLetter); });
    if (name.empty()) continue;
    if (!first) out += ',';
    first = false;
    addShortName(name, out);
  }
  if (hasStream) out += '!';
}

}  // namespace

void AdnFromBlockPDF(TBLOCK document, const REGEXPOOL* pool, STR& fingerprint) {
  fingerprint.clear();
  if (!syntax::beginsWith(document, kPdfStart)) {
    fingerprint = "PDF:Error";
    return;
  }
  for (const auto& [name, token] : kEmbedded) {
    if (!containsFolded(document, name)) continue;
    fingerprint = token;
    return;
  }

  TBLOCK rest = document.from(7).leftTrimmed();
  fingerprint = "PDF:";
  TBLOCK::AppendBlockToStr(cutWord(rest), fingerprint);
  const REGEX object(REGEXPOOL::_PDF_STUFF, pool);
  for (rest = rest.leftTrimmed(); !rest.empty(); rest = rest.leftTrimmed()) {
    // The cheap look at the digit comes before the expression, which must match at the very front.
    // Otherwise one word is dropped, so the loop moves on in either case.
    if (isAny(rest.front(), bitDigit) && object.match(rest) == 0) {
      describeObject(cutBeforeWord(rest, "endobj"), fingerprint);
    } else {
      cutWord(rest);
    }
  }
}

void listPdfUris(TBLOCK document, STRVECT& uris) {
  constexpr uint32_t longest = 1023;
  if (!syntax::beginsWith(document, kPdfStart)) return;
  for (;;) {
    cutBeforeWord(document, "/URI(");
    // Looks one character past the longest, so that 1023 characters and their bracket still fit.
    // An empty, longer or unclosed target ends the whole list, not just this link.
    const int64_t length = document.first(longest + 1).find(')');
    if (length <= 0) return;
    STR uri;
    TBLOCK::AppendBlockToStr(document.first(static_cast<uint32_t>(length)), uri);
    uris.append(uri.block());
    document.advance(static_cast<uint32_t>(length) + 1);
  }
}
