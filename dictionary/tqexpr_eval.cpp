// Evaluates criteria: selects values, transforms them and compares them.
#include <algorithm>
#include <utility>

#include "dictionary/tqexpr.h"

namespace {

// The places from..to among n > 0, those below 0 counted from the end. Empty when first > last.
struct Places {
  // With three values, [-2,-1] becomes 1 to 2. A first that is still negative after adding n
  // becomes 0, so [-5,-1] is 0 to 2. A first beyond the end isn't capped, and that is what makes
  // the selection empty.
  int64_t first, last;
  Places(int32_t from, int32_t to, int64_t n) : first(from), last(to) {
    if (first < 0) first = std::max<int64_t>(first + n, 0);
    if (last < 0) last += n;
    if (last < 0 || last >= n) last = n - 1;
  }
};

// A character whose masked class bits fit none of the listed pairs is returned unchanged, so
// "Ab1-" gives "Vcd-".
uint8_t letterShape(uint8_t c) {
  switch (BitChars[c] & (bitAlpha | bitVowel | bitConsonant | bitDigit)) {
    case bitLower | bitVowel:
      return 'v';
    case bitUpper | bitVowel:
      return 'V';
    case bitLower | bitConsonant:
      return 'c';
    case bitUpper | bitConsonant:
      return 'C';
    case bitDigit:
      return 'd';
    default:
      return c;
  }
}

bool isSeparator(uint8_t c) {
  return ExtBitChars[c] & (extBitSlash | extBitArobas | extBitEquals);
}

// What follows the first "@", "/" or "=" outside of double quotes; all of value without one.
TBLOCK fromSeparator(TBLOCK value) {
  // The result starts with the separator itself. A quote that is never closed hides every
  // separator after it, and then the whole value is returned.
  bool quoted = false;
  for (uint32_t i = 0; i < value.len; ++i) {
    if (isSeparator(value[i]) && !quoted) return value.from(i);
    if (value[i] == '"') quoted = !quoted;
  }
  return value;
}

// The part of a host name behind its first label.
TBLOCK parentDomain(TBLOCK host) {
  // Repeated calls walk up the name: "a.b.p" gives "b.p", then "p", then nothing, which ends the
  // loop in knownHost.
  const int64_t dot = host.find('.');
  return dot < 0 ? TBLOCK{} : host.from(static_cast<uint32_t>(dot) + 1);
}

// The registered domain of a host name, or the name itself when its last label is a top-level domain.
TBLOCK knownHost(TBLOCK host, bool domainOnly, const HSTUFF& index, const TQKSECTION* tlds) {
  constexpr uint32_t longestName = 255;  // no name has more bytes, so no listed suffix does
  // For "host" only the last label is looked up, and a name without a dot gives nothing.
  if (!domainOnly) {
    const size_t dot = host.view().rfind('.');
    const bool known =
        dot != std::string_view::npos && index.matchSection(tlds, host.from(static_cast<uint32_t>(dot) + 1));
    return known ? host : TBLOCK{};
  }
  // The longest suffix is tried first and host stays one label ahead of it. With "q.p" and "p"
  // listed, "m.n.q.p" fails on "n.q.p", then meets "q.p" and returns "n.q.p". Skipping overlong
  // suffixes keeps the cost of the lookups in proportion to the length of the name.
  for (TBLOCK suffix = parentDomain(host); !suffix.empty(); host = suffix, suffix = parentDomain(suffix))
    if (suffix.len <= longestName && index.matchSection(tlds, suffix)) return host;
  return {};
}

// The first host name in an address, a link or a parameter.
TBLOCK findHost(TBLOCK value, bool domainOnly, const HSTUFF& index) {
  const TQKSECTION* tlds = index.sectionByName("Tld");
  if (!tlds) return {};
  const auto isHost = [](uint8_t c) { return (BitChars[c] & bitHost) != 0; };
  // Each round tries one run of host characters and goes on at the next separator behind it. In
  // "/m.n.z/a.b.p./" the first run has no listed suffix; the second loses its final dot and gives
  // "b.p" as the domain. A round that goes on has consumed at least one character, so the loop
  // ends.
  for (TBLOCK rest = fromSeparator(value);;) {
    const uint8_t* first = std::find_if(rest.begin(), rest.end(), isHost);
    const uint8_t* last = std::find_if_not(first, rest.end(), isHost);
    TBLOCK host{static_cast<uint32_t>(last - first), first};
    while (!host.empty() && host.back() == '.') --host.len;
    if (host.empty()) return {};
    if (const TBLOCK known = knownHost(host, domainOnly, index, tlds); !known.empty()) return known;
    first = std::find_if(last, rest.end(), isSeparator);
    rest = {static_cast<uint32_t>(rest.end() - first), first};
  }
}

}  // namespace

// The cases that cut a piece off return a view of value, the others build their result in out. As
// copy clears out first, value must not be a view of out in those cases.
TBLOCK TQEXPR::ApplyFunc(TBLOCK value, Function function, STR& out, const HSTUFF* index) {
  const std::string_view all = value.view();
  const auto copy = [&out](std::string_view s) {
    out.clear();
    TBLOCK::AppendBlockToStr(toBlock(s), out);
  };
  switch (function) {
    case fnBefat:
      return toBlock(all.substr(0, all.find('@')));
    case fnAftat:
      return toBlock(all.substr(all.rfind('@') + 1));  // all without an "@"
    case fnHost:
    case fnDomain:
      return index ? findHost(value, function == fnDomain, *index) : TBLOCK{};
    case fnLen:
      out = std::to_string(all.size());
      break;
    case fnCvd:
      copy(all);
      for (char& c : out) c = static_cast<char>(letterShape(static_cast<uint8_t>(c)));
      break;
    case fnLower:
      copy(all);
      for (char& c : out) c = static_cast<char>(TBLOCK::UpperToLower[static_cast<uint8_t>(c)]);
      break;
    case fnSort:
      copy(all);
      TBLOCK::BlockSort(writable(out));
      break;
    case fnAtsort:
      copy(all.substr(0, all.find('@')));
      TBLOCK::BlockSort(writable(out));
      break;
    case fnClass:
      copy(all.substr(0, all.rfind('.') + 1));  // nothing without a "."
      if (out.empty()) copy(all);
      out += '*';
      break;
    case fnAlpha:
      copy(all);
      std::erase_if(out, [](char c) {
        return BitChars[static_cast<uint8_t>(c)] & (bitWordBreak | bitWhite | bitNonBreaking | bitUseless);
      });
      break;
    case fnRev:
      copy(all);
      std::ranges::reverse(out);
      break;
    default:  // seq and uniq concern the list of values
      return value;
  }
  return out.block();
}

int TQEXPR::checkBlock(TBLOCK input, STR& scratch) const {
  const TBLOCK transformed = function ? ApplyFunc(input, function, scratch, index) : input;
  // A section lookup gives only 0 or 1; the answer 2 can come from the regular expression alone.
  if (section) return index->matchSection(section, transformed) ? 0 : 1;
  return BlockMatchRegex(transformed, value, nullptr, &regex);
}

// Narrows the values to those that the selectors and "uniq" leave.
void TQEXPR::select(TBLOCKVECT& values, TBLOCKVECT& spare) const {
  const int64_t n = values.count();
  if (!n) return;
  const Places chosen(indexFrom, indexTo, n);
  const bool cuts = rangeFrom != 0 || rangeTo != -1;
  // When nothing would be dropped, cut or merged, the list stays as it is and no copy is made.
  if (function != fnUniq && !cuts && chosen.first == 0 && chosen.last == n - 1) return;
  for (int64_t i = chosen.first; i <= chosen.last; ++i) {
    TBLOCK b = values[static_cast<uint32_t>(i)];
    if (b.empty()) b = toBlock("");
    if (cuts && !b.empty()) {
      // Places needs a length above 0, hence the test for empty values. The end is cut off before
      // the start, so both positions count from the start of the uncut value: [-3:] on "abcdef"
      // keeps 3 to 5, "def".
      const Places kept(rangeFrom, rangeTo, b.len);
      b = b.first(static_cast<uint32_t>(kept.last + 1)).from(static_cast<uint32_t>(kept.first));
    }
    // Duplicates are looked for after the cut, so values that differ only in the removed
    // characters count as one.
    if (function == fnUniq)
      spare.addUnique(b, true);
    else
      spare.append(b);
  }
  // The caller passes its result list as spare, so it must be empty again before matches are
  // collected in it.
  std::swap(values, spare);
  spare.empty();
}

int TQEXPR::checkBlockList(TBLOCKVECT& values, TBLOCKVECT& matched, STR& scratch) const {
  matched.empty();
  select(values, matched);
  const bool wanted = op == countMatching || op == allMatch;  // values that match satisfy the criterion
  // Without values "=" and "==" fail unless a count of 0 is allowed, while "<>" and "!=" hold as
  // long as no count was given: "1<To!=a" asks for two values and fails.
  if (!values.count()) return countMin == 0 || (!wanted && countMin == 1 && countMax == -1u);

  if (function == fnSeq) {
    scratch.clear();
    for (const TBLOCK& b : values) {
      if (&b != values.begin()) scratch += '#';
      TBLOCK::AppendBlockToStr(b, scratch);
    }
    // The joined text is both input and scratch here. That works because ApplyFunc returns the
    // value untouched for fnSeq and never clears scratch. The count isn't consulted, since there
    // is just one text to test.
    const int result = checkBlock(scratch.block(), scratch);
    if (result == 2) {
      matched.append(scratch.block());
      return -1;
    }
    if ((result == 0) != wanted) return 0;
    matched = values;
    return 1;
  }

  for (TBLOCK b : values) {
    const int result = checkBlock(b, scratch);
    // One undecided value overrides the matches found before it, and the values behind it are not
    // tested.
    if (result == 2) {
      matched.empty();
      matched.append(b);
      return -1;
    }
    // With "==" and "!=" the first value that fails settles the matter, and matched keeps those
    // before it. With "=" and "<>" each value is tested, because the count is compared only at the
    // end.
    if ((result == 0) == wanted)
      matched.append(b);
    else if (op == allMatch || op == noneMatches)
      return 0;
  }
  return countMin <= matched.count() && matched.count() <= countMax;
}
