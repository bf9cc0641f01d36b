/*
 * Splits a Received field into the values behind its keywords. parse takes one atom after another,
 * gathers those that are no keyword into a value and hands it to setBlockValue when the next
 * keyword or the end comes; parseFromIp runs last because it reads the finished fromPart. The
 * values are slices of the text passed in, which must outlive the object.
 */
#include "mime/received.h"

#include <algorithm>
#include <string_view>

#include "content/url.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/enclosed.h"
#include "regex/regex.h"

using namespace std::literals;

namespace {

// The index is the ReceivedKey and also the index into parts in setBlockValue, so all three must
// keep the same order.
constexpr std::string_view kKeywords[] = {"from", "by", "via", "with", "id", "for", ";", "through"};

constexpr ByteSet kSingle(",;<>@["sv);      // atoms of one byte
// "]" is missing here, so "[x]" gives the atoms "[" and "x]".
constexpr ByteSet kWordEnd(" @<>[,;\t"sv);  // what ends any other word
constexpr ByteSet kClosing(")]"sv);

// Length of the comment that begins a text, with its parentheses.
uint32_t commentLength(TBLOCK text) {
  // Comments nest: "(a (b) c) d" goes to depth 2 and back to 0 at the ninth byte, so the result is
  // 9. Callers make sure that the text begins with "(".
  uint32_t depth = 0;
  for (uint32_t i = 0; i < text.len; ++i) {
    if (i && text[i - 1] == '\\') continue;
    if (text[i] == '(') ++depth;
    if (text[i] == ')' && !--depth) return i + 1;
  }
  // A comment that is never closed takes all the rest.
  return text.len;
}

uint32_t quotedLength(TBLOCK text) {
  for (uint32_t i = 1; i < text.len; ++i)
    if (text[i] == '"' && text[i - 1] != '\\') return i + 1;
  return text.len;
}

// Cuts off a date that no semicolon announces. The blank before it comes with it.
TBLOCK cutDate(TBLOCK& rest, const REGEXPOOL* pool) {
  REGEXDETAILS details;
  if (!REGEX(REGEXPOOL::_BLOCKRECEIVED_PARSE, pool).matchWithDetails(rest, details)) return {};
  const int32_t start = details.pairs[0].start;
  // At 0 there is no byte before the match to include, and start - 1 would wrap around.
  if (start < 1) return {};
  const TBLOCK date = rest.from(static_cast<uint32_t>(start - 1));
  rest.len -= date.len;
  return date;
}

}  // namespace

ReceivedKey receivedKey(TBLOCK word) {
  const auto found = std::find_if(std::begin(kKeywords), std::end(kKeywords), [=](std::string_view k) {
    return k.size() == word.len && syntax::equal(word, toBlock(k));
  });
  return found == std::end(kKeywords) ? rkNone : static_cast<ReceivedKey>(found - kKeywords);
}

TBLOCK BLOCKRECEIVED::nextAtom(TBLOCK& rest) {
  rest = rest.leftTrimmed();
  if (rest.empty()) return {};
  // At least one byte is taken, so the loop in parse always advances, and an empty atom means the
  // end.
  uint32_t length = 1;
  if (rest.front() == '"')
    length = quotedLength(rest);
  else if (rest.front() == '(')
    length = commentLength(rest);
  else if (!kSingle.has(rest.front()))
    while (length < rest.len && !kWordEnd.has(rest[length])) ++length;
  const TBLOCK atom = rest.first(length);
  rest.advance(length);
  return atom;
}

void BLOCKRECEIVED::parse(TBLOCK text, const REGEXPOOL* pool) {
  *this = BLOCKRECEIVED();
  source = text;
  TBLOCK rest = text.rightTrimmed();
  // Only the last semicolon announces the date. Earlier ones are ordinary atoms and stay within
  // the value, which is why the loop compares positions.
  const size_t semicolon = rest.view().rfind(';');
  const uint8_t* const dateStart = semicolon == std::string_view::npos ? nullptr : rest.ptr + semicolon;
  if (!dateStart) datePart = cutDate(rest, pool);

  ReceivedKey key = rkNone;
  TBLOCK value;
  for (TBLOCK atom = nextAtom(rest); !atom.empty(); atom = nextAtom(rest)) {
    const ReceivedKey next = receivedKey(atom);
    if (next != rkNone && (next != rkDate || atom.ptr == dateStart)) {
      setBlockValue(key, value);
      key = next;
      value = {};
    } else {
      // Stretches from the first atom to this one, keeping the blanks and comments between them.
      value = TBLOCK::between(value.ptr ? value.ptr : atom.ptr, atom.end());
    }
  }
  // No keyword follows the last value, so it is stored here.
  setBlockValue(key, value);
  parseFromIp();
}

void BLOCKRECEIVED::setBlockValue(ReceivedKey key, TBLOCK value) {
  value = value.trimmed();
  if (value.empty()) return;
  if (key == rkNone) {
    leadingText = value.front() != '(';
    return;
  }
  // By key; the first value counts.
  TBLOCK* const parts[] = {&fromPart, &byPart, &viaPart, &withPart, &idPart, &forPart, &datePart, &viaPart};
  // "via" and "through" share viaPart, so whichever comes first wins.
  TBLOCK& part = *parts[key];
  if (!part.empty()) return;
  part = key == rkFor ? Unenclosed(value, '<', '>') : value;
}

void BLOCKRECEIVED::parseFromIp() {
  constexpr auto mapped = "::ffff:"sv;  // before an IPv4 address
  for (TBLOCK rest = fromPart; !rest.empty();) {
    TBLOCK word = rest.firstWord();
    // Must precede the shortening below, or the closing brackets cut off would come back as the
    // next word.
    rest = TBLOCK::between(word.end(), rest.end());
    while (!word.empty() && kClosing.has(word.back())) --word.len;
    // Before the address there may be a user or the name of the host.
    const uint8_t* start = word.end();
    while (start != word.begin() && !oneOf<"@([">(start[-1])) --start;
    const TBLOCK address = IpAddress(TBLOCK::between(start, word.end()));
    if (address.empty()) continue;
    // There is no break, so the last address in the part wins.
    fromIp = syntax::beginsWith(address, mapped.data()) ? address.from(mapped.size()) : address;
  }
}

TBLOCK BLOCKRECEIVED::getFieldDomain(TBLOCK part) const {
  // Works on a copy of the slice; the stored part keeps its comment.
  if (!part.empty() && part.front() == '(') part.advance(commentLength(part));
  const TBLOCK word = part.firstWord();
  TBLOCK domain, tld;
  if (!syntax::isSame(word, "unknown") && !IsIpLiteral(word))
    TBLOCKURL::HostToDomain(word, domain, tld, nullptr);
  return domain;
}

bool BLOCKRECEIVED::isSmtpComment() const {
  if (syntax::isSame(source, "from not found")) return true;
  // A date implies that source isn't empty, so front() has a byte to read.
  return fromPart.empty() && byPart.empty() && withPart.empty() && idPart.empty() && forPart.empty() &&
         !datePart.empty() && source.front() == '(';
}
