#include "mime/othersource.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "core/compare.h"
#include "core/runs.h"
#include "mime/blockmsg.h"
#include "mime/headerend.h"

namespace {

struct Insertion {
  const uint8_t* place;
  STR text;
};
using Insertions = std::vector<Insertion>;

// --- Some programs end a line at a CR alone ---

// Writes LF for each such CR; false without one.
bool replaceCrs(TBLOCK text, STR& out) {
  bool isOther = false;
  for (int64_t at = -1; (at = text.find('\r', static_cast<uint32_t>(at + 1))) >= 0;) {
    const uint8_t* const start = text.begin() + at;
    const uint8_t* const behind = std::find_if(start, text.end(), [](uint8_t c) { return c != '\r'; });
    at = behind - text.begin() - 1;
    if (behind == text.end() || *behind == '\n') continue;
    if (!isOther) out = STR(text);
    isOther = true;
    std::fill(out.begin() + (start - text.begin()), out.begin() + (behind - text.begin()), '\n');
  }
  return isOther;
}

// --- Of several fields of one name some take the last, and some fields only some find: then the body is in
// another encoding than the header tells ---

constexpr auto kOfBase64 = [] {
  CharTable<bool> isInside{};
  for (int c = 0; c < 256; ++c)
    isInside[c] = c == '=' || (TBLOCK::Base64DecodeTable[c] <= 63 && c != '-' && c != '_');
  return isInside;
}();

// Whether a text is base64 in which a text is encoded.
bool isTextInBase64(TBLOCK body) {
  constexpr uint32_t kShortest = 40, kDecoded = 96;
  constexpr size_t kStart = kDecoded / 3 * 4;
  const uint32_t half = body.len / 2;
  uint32_t inside = 0, outside = 0;
  STR start;
  while (!body.empty() && outside <= half && (inside <= half || start.size() < kStart)) {
    const TBLOCK line = TBLOCK::BlockBeforeChar(body, '\n', true);
    const bool isInside = std::ranges::all_of(line, [](uint8_t c) { return kOfBase64[c]; });
    (isInside ? inside : outside) += line.len;
    if (isInside && start.size() < kStart) start.add(line);
  }
  if (inside <= outside || start.size() < kShortest) return false;
  uint8_t bytes[kDecoded];
  const auto n = static_cast<int>(std::min<size_t>(start.size() / 4 * 3, kDecoded)) - 2;  // but for padding
  return TBLOCK::BlockUnbase64Bytes(start.block(), bytes, n) && std::all_of(bytes, bytes + n, [](uint8_t c) {
           return c >= ' ' || !c || (BitChars[c] & bitWhiteSpace && c >= '\t' && c <= '\r');
         });
}

// Whether the "=" at a place of a text stands behind the name of a URL's parameter.
bool isOfParameter(TBLOCK text, uint32_t place) {
  constexpr uint32_t kLongestName = 32;
  for (uint32_t i = 1; i <= std::min(place, kLongestName); ++i) {
    const uint8_t c = text[place - i];
    if (c == '?' || c == '&' || c == ';') return i > 1;
    if (!(BitChars[c] & (bitAlpha | bitDigit)) && c != '_' && c != '-' && c != '.') return false;
  }
  return false;
}

bool isQuotedPrintable(TBLOCK body) {
  constexpr uint32_t kLeast = 3;
  constexpr uint32_t kMostOthers = 16;  // more than escapes: readers would see them
  uint32_t escapes = 0, others = 0;
  for (int64_t at = -1;
       others <= escapes + kMostOthers && (at = body.find('=', static_cast<uint32_t>(at + 1))) >= 0;) {
    const TBLOCK next = body.from(static_cast<uint32_t>(at) + 1);
    const bool isByte = next.len > 1 && BitChars[next[0]] & bitHexa && BitChars[next[1]] & bitHexa;
    const bool isEscape =
        isByte ? syntax::beginsWith(next, "3D") || !isOfParameter(body, static_cast<uint32_t>(at))
               : next.view().starts_with('\n') || next.view().starts_with("\r\n");
    ++(isEscape ? escapes : others);
  }
  return escapes >= kLeast && escapes > others;
}

TBLOCK bodyOf(const BLOCKPART& part) {
  return part.partText.from(part.partText.len - part.bodyLength);
}

// The encoding that the body of a text has in place of the one that its header tells; null when it has that.
const char* otherEncoding(const BLOCKPART& part) {
  const bool isText = part.contentKind == pcText || part.contentKind == pcNone;
  const TBLOCK body = bodyOf(part);
  if (!isText || body.empty()) return nullptr;
  if (isTextInBase64(body)) return syntax::isSame(part.encoding, "base64") ? nullptr : "base64";
  if (syntax::isSame(part.encoding, "quoted-printable")) return nullptr;
  if (isQuotedPrintable(body)) return "quoted-printable";
  const bool isDecoded = syntax::isAnyOf(part.encoding, {"base64", "uuencode", "x-uuencode", "uue", "x-uue"});
  return isDecoded ? "8bit" : nullptr;
}

// Whether the body shows that it is in the encoding that its header tells first.
bool isAsTold(const BLOCKPART& part) {
  const TBLOCK body = bodyOf(part);
  return (syntax::isSame(part.encoding, "quoted-printable") && isQuotedPrintable(body)) ||
         (syntax::isSame(part.encoding, "base64") && isTextInBase64(body));
}

// What stands first counts.
void addFields(const BLOCKPART& part, Insertions& out) {
  STR lines;
  constexpr const char* kEncoding = "Content-Transfer-Encoding";
  for (const char* const name : {"Content-Type", kEncoding, "Content-Disposition"}) {
    TBLOCKVECT values;
    part.findHeaderValues(toBlock(name), values);
    if (!values.count() || syntax::isSame(values[0], values.back())) continue;
    if (name == kEncoding && isAsTold(part)) continue;
    lines.append(name).append(": ").append(values.back().view());
    lines += '\n';
  }
  if (const char* const encoding = lines.empty() ? otherEncoding(part) : nullptr)
    lines.append("Content-Transfer-Encoding: ").append(encoding) += '\n';
  if (!lines.empty()) out.push_back({part.partText.begin(), std::move(lines)});
}

// --- Some end a header before its first line that is no field ---

// There follows text, but From, Date and the like still count.
void endHeader(const BLOCKPART& part, Insertions& out) {
  int unused;
  TBLOCK header = HeaderOf(part.partText, unused);
  const uint8_t* text = nullptr;
  STR fields;
  for (bool isWanted = false; !header.empty();) {
    const uint8_t* const start = header.begin();
    const TBLOCK line = TBLOCK::NextHeaderLine(header);
    if (line.empty()) break;
    if (line.front() > ' ') {
      const bool isField = IsHeaderField(line);
      if (!isField && !text) text = start;
      isWanted = text && isField && !syntax::beginsWith(line, "content-");
    }
    if (isWanted) fields.add(TBLOCK::between(start, header.begin()));
  }
  if (text) out.push_back({text, std::move(fields) + '\n'});
}

// Asks `look` for what each part lacks; false when that is nothing.
bool insert(const BLOCKMSG& message, void (*look)(const BLOCKPART&, Insertions&), STR& out) {
  Insertions insertions;
  look(message, insertions);
  for (const BLOCKPART* const part : message.parts)
    if (part != &message && !part->partText.empty()) look(*part, insertions);
  if (insertions.empty()) return false;

  std::ranges::stable_sort(insertions, {}, &Insertion::place);
  out.clear();
  const uint8_t* written = message.partText.begin();
  for (const Insertion& insertion : insertions) {
    out.add(TBLOCK::between(written, insertion.place));
    out += insertion.text;
    written = insertion.place;
  }
  out.add(TBLOCK::between(written, message.partText.end()));
  return true;
}

}  // namespace

bool WriteOtherSource(const BLOCKMSG& message, STR& out) {
  return insert(message, addFields, out) || replaceCrs(message.partText, out) ||
         insert(message, endHeader, out);
}
