/*
 * Finds the first mailbox of a text, splits it into name and address, and rates how the words of
 * the name relate to the part before the "@". ParseMailBox keeps a fixed order: splitText for the
 * usual forms, findAddress if that gave no address, then host and domain, the unquoting of the
 * name, the scheme, and at last the adn, which reads what the other steps set. Name and address
 * are views into the caller's text, which must outlive them, except for an address joined from
 * pieces, which box.joined keeps alive.
 */
#include "mime/mailbox.h"

#include <algorithm>

#include "content/url.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/domainname.h"
#include "core/runs.h"
#include "core/words.h"
#include "mime/namewords.h"

namespace {

bool isLower(TBLOCK b) {
  return std::all_of(b.begin(), b.end(), [](uint8_t c) { return TBLOCK::LowerConvTable[c] == c; });
}

bool hasNoLower(TBLOCK b) {
  return std::all_of(b.begin(), b.end(), [](uint8_t c) { return TBLOCK::UpperConvTable[c] == c; });
}

bool isCapitalised(TBLOCK b) {
  return b.len > 1 && BitChars[b.front()] & bitUpperA && isLower(b.from(1));
}

TBLOCK withoutOuterCommas(TBLOCK b) {
  const auto outer = [](uint8_t c) { return (BitChars[c] & (bitWhiteSpace | bitComma)) != 0; };
  while (!b.empty() && outer(b.front())) b.advance(1);
  while (!b.empty() && outer(b.back())) --b.len;
  return b;
}

// The first mailbox of a text. A comma belongs to it until there is an address: "Doe, John <j@host>".
TBLOCK firstMailbox(TBLOCK text) {
  // In "Doe, John <j@host>, x@y" the piece "Doe" has no "@", so the next one is taken too, and the
  // result runs from the start of the text to the end of "John <j@host>".
  TBLOCK rest = text;
  TBLOCK piece = TBLOCK::BlockBeforeUnquotedChar(rest, ',');
  while (!rest.empty() && piece.find('@') < 0) {
    rest = withoutOuterCommas(rest);
    piece = TBLOCK::BlockBeforeUnquotedChar(rest, ',');
  }
  return TBLOCK::between(text.begin(), piece.end());
}

// Where the comment begins that ends a text, which may be nested; npos when its parentheses don't match.
size_t findComment(TBLOCK text) {
  // Counts from the end, where a ")" has to stand: "a (b (c))" reaches depth 2 and is back at 0 at
  // index 2.
  uint32_t depth = 0;
  for (uint32_t i = text.len; i--;) {
    if (text[i] == ')') ++depth;
    if (text[i] == '(' && !--depth) return i;
  }
  return std::string_view::npos;
}

// Drops comments and blanks, quoted ones excepted.
STR withoutRemarks(TBLOCK text) {
  uint32_t depth = 0;
  bool quoted = false;
  STR out;
  for (const uint8_t c : text) {
    // The depth rises before the test and falls behind it, so both parentheses go with their
    // comment: "j (x) @host" becomes "j@host". Quotes within comments don't count.
    quoted ^= c == '"' && !depth;
    depth += c == '(' && !quoted;
    if (!depth && (quoted || !isAny(c, bitWhiteSpace))) out += static_cast<char>(c);
    depth -= c == ')' && depth;
  }
  return out;
}

// What stands around the last "@" of a text, up to one of some marks; empty without one.
TBLOCK findWord(TBLOCK text, std::string_view marks) {
  const size_t at = text.view().rfind('@');
  if (at == std::string_view::npos) return {};
  size_t start = 0;
  const size_t end = std::min<size_t>(text.view().find_first_of(marks, at), text.len);
  // A quote right before the "@" ends a quoted user, which may contain the marks, so the word then
  // begins where the text does.
  if (at && text.view()[at - 1] != '"') start = text.view().find_last_of(marks, at) + 1;
  return text.first(static_cast<uint32_t>(end)).from(static_cast<uint32_t>(start)).unquoted();
}

// Finds the address in brackets, whatever is in its place.
void readBracketed(TMAILBOX& box, TBLOCK inside) {
  const auto joined = std::make_shared<const STR>(withoutRemarks(inside));
  const TBLOCK word = findWord(joined->block(), ":;\"");  // also behind "mailto:"
  if (word.empty()) return;
  // If the word stands there unbroken, the address points into the text. Otherwise, as with "j
  // @host", it points into the joined copy, which the box then shares to keep its bytes.
  if (const int64_t place = findExact(inside, word); place >= 0) {
    box.address = inside.from(static_cast<uint32_t>(place)).first(word.len);
  } else {
    box.address = word;
    box.joined = joined;
  }
}

// The last "<" before an "@", outside quotes and comments or anywhere; null without one.
const uint8_t* findBracket(TBLOCK text, bool anywhere) {
  const uint8_t *found = nullptr, *open = nullptr;
  bool quoted = false;
  uint32_t depth = 0;
  for (const uint8_t& c : text) {
    quoted ^= c == '"' && !depth;
    depth += c == '(' && !quoted;
    if (anywhere || (!quoted && !depth)) {
      if (c == '<') open = &c;
      if (c == '>') open = nullptr;
      // A "<" that a ">" has closed no longer counts, so "<x> <j@host>" gives the second one.
      if (c == '@' && open) found = open;
    }
    depth -= c == ')' && !quoted && depth;
  }
  return found;
}

// Finds the address in a text of no known form, as mail programs do.
void findAddress(TMAILBOX& box, TBLOCK text) {
  constexpr ByteSet before(" \t,:;(["), behind(" \t,:;)]\"");
  const uint8_t* open = findBracket(text, false);
  // An unclosed quote or parenthesis would hide the bracket, so the second search ignores both.
  if (!open) open = findBracket(text, true);
  TBLOCK rest = text;
  if (open) {
    box.flags = TMAILBOX::angled;
    rest = TBLOCK::between(open + 1, text.end());
    readBracketed(box, TBLOCK::BlockBeforeChar(rest, '>'));
  } else {
    const TBLOCK word = findWord(text, " \t,:;()[]\"");
    if (!IsMailAddress(word)) return;
    open = word.begin();
    rest = TBLOCK::between(word.end(), text.end());
    box.address = word;
  }
  box.name = TBLOCK::between(text.begin(), open);
  while (!box.name.empty() && before.has(box.name.back())) --box.name.len;
  // With nothing before the address, what follows it becomes the name: "Doe" in "j@host Doe".
  if (!box.name.empty()) return;
  while (!rest.empty() && behind.has(rest.front())) rest.advance(1);
  box.name = rest;
}

// Finds name and address in "name <address>", "address (name)" or one of both. Behind either there may be
// remarks.
void splitText(TMAILBOX& box) {
  TBLOCK& text = box.text;
  size_t open = std::string_view::npos;
  // Comments at the end are dropped as long as a ">" or another ")" precedes them: "Doe <j@host>
  // (x)" loses "(x)", while "j@host (Doe)" keeps its comment as the name. If the parentheses don't
  // match, the last "(" serves. The text mustn't be empty.
  while (text.back() == ')') {
    open = text.view().rfind('(');
    const size_t comment = findComment(text);
    if (comment == std::string_view::npos) break;
    open = comment;
    const TBLOCK before = text.first(static_cast<uint32_t>(open)).rightTrimmed();
    if (before.empty() || (before.back() != '>' && before.back() != ')')) break;
    text = before;
  }
  const bool comment = text.back() == ')';
  if (text.back() == '>') {
    box.flags = TMAILBOX::angled;
    open = text.view().rfind('<');
    // Behind the address there may be more brackets.
    text.len = static_cast<uint32_t>(text.view().find('>', open == text.view().npos ? 0 : open)) + 1;
  }
  if (open == std::string_view::npos) {
    (IsMailAddress(text) ? box.address : box.name) = text;
    return;
  }
  const TBLOCK before = text.first(static_cast<uint32_t>(open));
  const TBLOCK inside = text.first(text.len - 1).from(before.len + 1);
  box.name = comment ? inside : before;
  const TBLOCK address = (comment ? before : inside).trimmed();
  if (IsMailAddress(address))
    box.address = address;
  else if (!comment)
    readBracketed(box, address);
  // "<Doe>" has neither a name before it nor an address in it, so "Doe" becomes the name.
  if (box.address.empty() && box.name.empty()) box.name = address;
}

int pairScheme(const NameWord& a, const NameWord& b, TBLOCK local) {
  const uint64_t n = local.len;
  const uint64_t ab = uint64_t{a.begins} + b.ends, ba = uint64_t{b.begins} + a.ends;
  // One byte may be left over, such as a dot between the words: lengths of 4 and 3 fill a local
  // part of 7 or 8 bytes.
  const auto fills = [n](uint64_t sum) { return sum > 3 && sum <= n && n <= sum + 1; };
  // The first rule that holds gives the number, so their order matters: 6 and 7 get just the sums
  // up to 3, as larger ones have matched above.
  if (fills(ab)) return 1;
  if (fills(ba)) return 2;
  if (b.begins > 3 && b.begins == b.text.len) return 3;
  if (b.begins > 4) return 4;
  if (b.ends > 3 && b.ends == b.text.len) return 5;
  if (a.begins && b.ends && ab == n) return 6;
  if (b.begins && a.ends && ba == n) return 7;
  // For "John" and "Doe" these are "J", "D" and "e", which fit the user "jde".
  const uint8_t initials[] = {a.text.front(), b.text.front(), b.text.back()};
  if (n == 3 && b.text.len > 2 && TBLOCK::EqualFolded(local, {3, initials})) return 8;
  return 0;
}

char wordShape(TBLOCK word) {
  // "Doe" gives c, "DOE" u and "McDoe" w. A single "A" is too short for c and gives u; digits
  // alone count as l.
  return isLower(word) ? 'l' : isCapitalised(word) ? 'c' : hasNoLower(word) ? 'u' : 'w';
}

}  // namespace

bool TMAILBOX::fits(TBLOCK pattern) const {
  return pattern.find('@') < 0 ? TBLOCK::BlockMatchBuf(name, pattern) : syntax::matchBuf(address, pattern);
}

const TMAILBOX& TMAILBOXVECT::get(uint32_t i) const {
  // Callers get a reference, so for an index out of range it has to be to something that outlives
  // the call.
  static const TMAILBOX none;
  return i < boxes_.size() ? boxes_[i] : none;
}

void TMAILBOXVECT::ins(const TMAILBOX& box, uint32_t i) {
  boxes_.insert(boxes_.begin() + std::min(i, count()), box);
}

void TMAILBOXVECT::set(const TMAILBOX& box, uint32_t i) {
  if (i < boxes_.size()) boxes_[i] = box;
}

void TMAILBOXVECT::del(uint32_t i) {
  if (i < boxes_.size()) boxes_.erase(boxes_.begin() + i);
}

int32_t TMAILBOXVECT::pos(const TMAILBOX& box) const {
  const auto found = std::find_if(begin(), end(), [&](const TMAILBOX& b) {
    return b.address.ptr && box.address.ptr && syntax::equal(b.address, box.address);
  });
  return found == end() ? -1 : static_cast<int32_t>(found - begin());
}

TMAILBOX ParseMailBox(TBLOCK text, const HSTUFF* dico) {
  TMAILBOX box;
  text = withoutOuterCommas(text);
  if (text.empty()) return box;
  box.text = firstMailbox(text);
  if (box.text.empty()) return box;
  splitText(box);
  // It gets the whole text, not box.text, so it also sees what firstMailbox or splitText cut off.
  if (box.address.empty()) findAddress(box, text);
  while (!box.address.empty() && box.address.back() == '.') --box.address.len;  // of the root
  if (!box.address.empty()) {
    box.host = box.address.from(static_cast<uint32_t>(box.address.view().rfind('@') + 1));
    TBLOCK tld;
    if (box.host.all(bitDomain)) TBLOCKURL::HostToDomain(box.host, box.domain, tld, dico);
  }
  if (TBLOCK::BlockUnquote(box.name)) box.flags |= TMAILBOX::quotedName;
  box.scheme = ParseRecipientScheme(box);
  SetMailboxAdn(box);
  return box;
}

int ParseRecipientScheme(const TMAILBOX& box) {
  if (TBLOCK::EqualFolded(box.name, UserOf(box.address))) return 0;
  const TBLOCK local = UserWithoutNumber(box.address);
  if (local.len < 2 || box.name.empty() || syntax::contains(box.name, box.address)) return 0;

  const std::vector<NameWord> words = FindNameWords(box.name, local);
  // Words are paired with those behind them: A, B and C give AB, AC and BC, and the first pair
  // that fits ends the search.
  for (auto a = words.begin(); a != words.end(); ++a)
    for (auto b = a + 1; b != words.end(); ++b)
      if (const int scheme = pairScheme(*a, *b, local)) return scheme;
  return 0;
}

// Describes the mailbox in up to 30 letters, with NULs behind them. The name "Big Sale today",
// written in quotes, with the address x@host in brackets gives "qcclb": q for the quotes, one
// letter for each word, b for the brackets. A scheme above 0 puts a single s in place of the
// words.
void SetMailboxAdn(TMAILBOX& box) {
  std::fill(std::begin(box.adn), std::end(box.adn), '\0');
  uint32_t n = 0;
  const auto add = [&](char letter) {
    if (n < 30) box.adn[n++] = letter;
  };
  if (!box.name.empty()) {
    const TBLOCK local = UserOf(box.address);
    if (box.flags & TMAILBOX::quotedName) add('q');
    if (syntax::beginsWith(box.name, "undisclosed-recipients:")) {
      add('u');
    } else if (box.scheme > 0) {
      add('s');
    } else if (TBLOCK::EqualFolded(box.name, local) && isCapitalised(box.name) && !isCapitalised(local)) {
      add('f');
    } else {
      TBLOCKVECT words;
      TBLOCK::GetBlockWordList(box.name, words, bitWhiteSpace, 30);
      for (TBLOCK word : words) add(wordShape(word));
    }
  }
  if (!box.address.empty()) add(box.flags & TMAILBOX::angled ? 'b' : 'e');
}
