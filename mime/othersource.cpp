#include "mime/othersource.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/charset.h"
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

// What a text encodes when most of it is base64.
struct Encoded {
  std::string start;          // its first bytes; none when it isn't
  bool hasLongLines = false;  // words have short ones
};

// Of quoted-printable, a line that ends in "=" goes on in the next: it is no base64.
Encoded readBase64(TBLOCK body, bool isQuoted = false) {
  constexpr uint32_t kDecoded = 96, kLongLine = 40;
  constexpr size_t kStart = kDecoded / 3 * 4, kPadding = 2;
  const uint32_t half = body.len / 2;
  uint32_t inside = 0, outside = 0, lines = 0;
  STR text;
  while (!body.empty() && outside <= half && (inside <= half || text.size() < kStart)) {
    const TBLOCK line = TBLOCK::BlockBeforeChar(body, '\n', true);
    const bool goesOn = isQuoted && !line.empty() && line.back() == '=';
    const bool isInside = !goesOn && std::ranges::all_of(line, [](uint8_t c) { return kOfBase64[c]; });
    (isInside ? inside : outside) += line.len;
    lines += isInside;
    if (isInside && text.size() < kStart) text.add(line);
  }
  std::string start(std::min<size_t>(text.size() / 4 * 3, kDecoded), 0);
  if (inside <= outside || start.size() <= kPadding) return {};
  start.resize(start.size() - kPadding);
  if (!TBLOCK::BlockUnbase64Bytes(text.block(), reinterpret_cast<uint8_t*>(start.data()),
                                  static_cast<int>(start.size())))
    return {};
  return {start, inside / lines >= kLongLine};
}

bool hasControls(std::string_view bytes) {
  return std::ranges::any_of(bytes, [](char c) { return c > 0 && c < ' ' && (c < '\t' || c > '\r'); });
}

// Whether bytes are surely the start of a text, not what words and numbers become that are taken for base64.
bool isStartOfText(std::string_view bytes) {
  constexpr size_t kShortest = 28, kLongestWord = 12;
  constexpr size_t kCut = 3;  // bytes of the last letter
  if (bytes.size() < kShortest || hasControls(bytes)) return false;
  const auto blanks =
      static_cast<size_t>(std::ranges::count_if(bytes, [](char c) { return c >= 0 && c <= ' '; }));
  size_t alone = 0;  // bytes beyond ASCII that are no UTF-8
  TBLOCK rest = toBlock(bytes);
  for (uint32_t length, character; !rest.empty(); rest.advance(length)) {
    length = Utf8ToUc(rest, character);
    alone += length == 1 && rest.front() >= 0x80;
  }
  return alone <= kCut || blanks * kLongestWord >= bytes.size();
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

TBLOCK headerOf(const BLOCKPART& part) {
  return part.partText.first(part.partText.len - part.bodyLength);
}

TBLOCK bodyOf(const BLOCKPART& part) {
  return part.partText.from(part.partText.len - part.bodyLength);
}

// Whether the body shows that it is in the encoding that its header tells first.
bool isAsTold(const BLOCKPART& part) {
  const TBLOCK body = bodyOf(part);
  if (syntax::isSame(part.encoding, "quoted-printable"))
    return isQuotedPrintable(body) && !isStartOfText(readBase64(body, true).start);
  const Encoded encoded = syntax::isSame(part.encoding, "base64") ? readBase64(body) : Encoded();
  return encoded.hasLongLines || (!encoded.start.empty() && !hasControls(encoded.start));
}

// Whether the header of a part, or of one around it, has the name of an encoding. Else no program undoes it.
class NamedEncoding {
 public:
  explicit NamedEncoding(const char* name) : name_(name) {}
  bool isFor(const BLOCKPART& part) {
    return syntax::contains(headerOf(part), name_) || (part.parent && isForAllIn(*part.parent));
  }

 private:
  // Thousands of parts may ask for a long header.
  bool isForAllIn(const BLOCKPART& outer) {
    if (const auto known = known_.find(&outer); known != known_.end()) return known->second;
    return known_[&outer] = isFor(outer);
  }

  const char* name_;
  std::unordered_map<const BLOCKPART*, bool> known_;
};

struct NamedEncodings {
  NamedEncoding base64{"base64"}, quotedPrintable{"quoted-printable"};
};

// The encoding that the body of a text has in place of the one that its header tells; null when it has that.
const char* otherEncoding(const BLOCKPART& part, NamedEncodings& named) {
  const bool isOfText = part.contentKind == pcText || part.contentKind == pcNone;
  const TBLOCK body = bodyOf(part);
  if (!isOfText || body.empty()) return nullptr;
  const bool isQuoted = syntax::isSame(part.encoding, "quoted-printable");
  if (!isQuoted && isAsTold(part)) return nullptr;
  // Headers are short, and most name no other encoding: that spares looks at the body.
  if (named.base64.isFor(part) && isStartOfText(readBase64(body, isQuoted).start)) return "base64";
  if (isQuoted) return nullptr;
  if (isQuotedPrintable(body) && named.quotedPrintable.isFor(part)) return "quoted-printable";
  const bool isDecoded = syntax::isAnyOf(part.encoding, {"base64", "uuencode", "x-uuencode", "uue", "x-uue"});
  return isDecoded ? "8bit" : nullptr;
}

// What stands first counts.
void addFields(const BLOCKPART& part, NamedEncodings& named, Insertions& out) {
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
  if (const char* const encoding = lines.empty() ? otherEncoding(part, named) : nullptr)
    lines.append("Content-Transfer-Encoding: ").append(encoding) += '\n';
  if (!lines.empty()) out.push_back({part.partText.begin(), std::move(lines)});
}

// --- Some end a header before its first line that is no field ---

// There follows text, but From, Date and the like still count.
void endHeader(const BLOCKPART& part, Insertions& out) {
  TBLOCK header = headerOf(part);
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
template <class Look>
bool insert(const BLOCKMSG& message, const Look& look, STR& out) {
  Insertions insertions;
  look(message, insertions);
  for (const BLOCKPART* const part : message.parts)
    if (part != &message && part->message == &message && !part->partText.empty()) look(*part, insertions);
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
  NamedEncodings named;
  const auto look = [&](const BLOCKPART& part, Insertions& lacking) { addFields(part, named, lacking); };
  return insert(message, look, out) || replaceCrs(message.partText, out) || insert(message, endHeader, out);
}
