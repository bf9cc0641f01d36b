/*
 * Parses the text of a rule into a tree of criteria. A parenthesised group becomes the left child
 * of its node, and the next member of a chain hangs on the right, with the joining sign kept in
 * the node before it. A single criterion is cut into count, variable, operator and value, after
 * which the variable is resolved to a field or a section and the value is compiled or looked up.
 * Errors travel upwards: each level copies the message of the node that failed, so the root tells
 * what went wrong.
 */
#include "dictionary/tqexpr.h"

#include <algorithm>

#include "core/compare.h"
#include "dictionary/regexfields.h"

namespace {

// Nested parentheses are parsed by recursion; this limit keeps a hostile or broken rule from using
// up the stack.
constexpr int kMaxNesting = 100;

// The position of a name plus one is its Function value in _FuncNo, so the order here must follow
// that enumeration.
constexpr const char* kFunctions[] = {"cvd", "sort", "befat", "aftat", "class", "alpha", "atsort",
                                      "len", "rev",  "lower", "seq",   "uniq",  "host",  "domain"};

// Tried from top to bottom by their beginnings, so "==" has to stand before "=".
constexpr struct {
  std::string_view text;
  TQEXPR::Op op;
} kOperators[] = {{"==", TQEXPR::allMatch},
                  {"=", TQEXPR::countMatching},
                  {"<>", TQEXPR::countOthers},
                  {"!=", TQEXPR::noneMatches}};

// Cuts b in two around the byte at `at`.
TBLOCK before(TBLOCK b, int64_t at) {
  return b.first(static_cast<uint32_t>(at));
}
TBLOCK behind(TBLOCK b, int64_t at) {
  return b.from(static_cast<uint32_t>(at) + 1);
}

// Reads "start separator end" into from and to; an empty part leaves its bound alone. False without a valid
// start (-1 can't be one) or end (nor can 0).
bool readBounds(TBLOCK inside, int64_t separator, int32_t& from, int32_t& to) {
  const TBLOCK start = before(inside, separator).trimmed(), end = behind(inside, separator).trimmed();
  if (!start.empty()) from = TBLOCK::BlockToInt(start, -1);
  if (!end.empty()) to = TBLOCK::BlockToInt(end, 0);
  return (start.empty() || from != -1) && to != 0;
}

}  // namespace

// A chain may be long: its links are destroyed one by one, not from within each other.
TQEXPR::~TQEXPR() {
  while (right) right = std::move(right->right);
}

// Returns false in every case, which lets callers write `return ok || fail(...)`.
bool TQEXPR::fail(std::string message) {
  failed = true;
  error = std::move(message);
  return false;
}

bool TQEXPR::fail(const char* message, TBLOCK piece) {
  constexpr uint32_t longest = 40;
  std::string shown(piece.first(longest).view());
  if (piece.len >= longest) shown += "...";
  return fail(message + shown);
}

// Moves `line` behind the colon only when there is a name: "N.1 : x" gives "N.1" and leaves " x".
// Otherwise the result is empty and `line` is unchanged.
TBLOCK TQEXPR::ParseRuleName(TBLOCK& line) {
  const TBLOCK start = line.leftTrimmed();
  TBLOCK rest = start;
  while (!rest.empty() && BitChars[rest.front()] & (bitAlpha | bitDigit | bitDash | bitArobas | bitDot))
    rest.advance(1);
  const TBLOCK name = start.first(start.len - rest.len);
  rest = rest.leftTrimmed();
  if (name.empty() || rest.empty() || rest.front() != ':') return {};
  line = rest.from(1);
  return name;
}

TQEXPR::Function TQEXPR::_FuncNo(TBLOCK name) {
  const auto found = std::ranges::find_if(
      kFunctions, [&](const char* known) { return syntax::equal(name, toBlock(known)); });
  return found == std::end(kFunctions) ? fnNone : static_cast<Function>(found - kFunctions + 1);
}

bool TQEXPR::ParseRule(TBLOCK rule) {
  return parseChain(rule.leftTrimmed(), kMaxNesting);
}

// Members of a chain are handled in a loop and use up no levels; only groups within groups do.
// Text that doesn't begin with a parenthesis is taken as one criterion, without any joining.
bool TQEXPR::parseChain(TBLOCK rest, int levels) {
  if (rest.empty() || rest.front() != '(') return parse(rest);
  for (TQEXPR* node = this;; node = node->right.get()) {
    if (!node->parseParentheses(rest, levels)) return fail(node->error);
    rest = rest.leftTrimmed();
    if (rest.empty()) return true;

    node->join = static_cast<char>(rest.front());
    if (std::string_view("|&+").find(node->join) == std::string_view::npos)
      return fail("Missing operator : -> ", rest);
    rest = rest.from(1).leftTrimmed();
    if (rest.empty() || rest.front() != '(') return fail("Missing criteria : -> ", rest);
    node->right = another();
  }
}

// Parses the parenthesised part that rest begins with into this node; rest moves behind it.
bool TQEXPR::parseParentheses(TBLOCK& rest, int levels) {
  rest.advance(1);
  uint32_t end = 0;
  for (int depth = 1; end < rest.len; ++end) {
    // A parenthesis behind a backslash belongs to a pattern and doesn't count towards the depth.
    if (end && rest[end - 1] == '\\') continue;
    if (rest[end] == '(') ++depth;
    if (rest[end] == ')' && !--depth) break;
  }
  // Too deep a nesting ends here with the same message as a parenthesis left open.
  if (end == rest.len || !levels) return fail("Missing parenthesis : -> ", rest);

  const TBLOCK inside = rest.first(end).leftTrimmed();
  rest.advance(end + 1);
  if (inside.empty() || inside.front() != '(') return parse(inside);
  text = inside;
  left = another();
  return left->parseChain(inside, levels - 1) || fail(left->error);
}

bool TQEXPR::parse(TBLOCK criterion) {
  // Set at the start, so that each early return leaves the node marked as failed, even one that
  // gives no message.
  failed = true;
  if (!index) return false;
  text = criterion.leftTrimmed();
  if (text.empty()) return fail("Empty criteria");
  TBLOCK rest = text;
  // The count must go first: in "2<Subject=x" its "<" would otherwise be taken for the operator.
  if (!parseCount(rest)) return false;

  const size_t stop = rest.view().find_first_of("=<>!#$");
  if (stop == std::string_view::npos) return fail("Missing variable : -> ", rest.rightTrimmed());
  variable = before(rest, stop).trimmed();
  rest.advance(static_cast<uint32_t>(stop));
  const bool bySection = rest.front() == '$';
  if (bySection) rest = rest.from(1).leftTrimmed();
  if (rest.empty()) return fail("Unknown operator");
  if (!parseOperator(rest)) return fail("Unknown operator : -> ", rest);
  // Not trimmed: blanks behind the operator are part of the value.
  value = rest;
  if (variable.empty()) return fail("Missing variable");
  if (value.empty()) return fail("Missing regular expression");

  // The variable is taken apart from the outside in. "lower(Subject[0:9])" first loses the
  // function, then the range 0 to 9, and "Subject" remains. Selectors go before the comma is
  // looked for, so that the one in "Subject[1,2]" doesn't split the variable in two.
  if (variable.back() == ')' && !parseFunction()) return false;
  while (!variable.empty() && variable.back() == ']')
    if (!parseSelector()) return false;
  if (const int64_t comma = variable.find(','); comma >= 0) {
    variable2 = behind(variable, comma).trimmed();
    variable = before(variable, comma).trimmed();
  }
  field = HSTUFF::getRegexField(variable);
  field2 = HSTUFF::getRegexField(variable2);
  failed = !(bySection ? findSection() : compilePattern());
  return !failed;
}

// How many values must satisfy the criterion: "2<" more than 2, "2>" one or more but fewer than 2, "2=" just
// 2.
bool TQEXPR::parseCount(TBLOCK& rest) {
  if (!(BitChars[rest.front()] & bitDigit)) return true;
  uint32_t n = 0;
  // Held at two below the 32-bit limit, so that n + 1 can't wrap to 0; the product is formed in 64
  // bits for the same reason. The largest value, -1u, stands for no upper limit.
  for (; !rest.empty() && BitChars[rest.front()] & bitDigit; rest.advance(1))
    n = static_cast<uint32_t>(std::min<uint64_t>(n * 10ull + (rest.front() - '0'), -2u));
  rest = rest.leftTrimmed();
  if (rest.empty()) return false;
  switch (rest.front()) {
    case '<':
      countMin = n + 1;
      break;
    case '>':
      countMax = n - 1;
      break;
    case '=':
      countMin = countMax = n;
      break;
    default:
      return fail("Unknown operator : -> ", rest);
  }
  rest = rest.from(1).leftTrimmed();
  return true;
}

bool TQEXPR::parseOperator(TBLOCK& rest) {
  for (const auto& known : kOperators) {
    if (!rest.view().starts_with(known.text)) continue;
    op = known.op;
    rest.advance(static_cast<uint32_t>(known.text.size()));
    return true;
  }
  return false;
}

bool TQEXPR::parseFunction() {
  --variable.len;
  const int64_t open = variable.find('(');
  const TBLOCK name = open < 0 ? variable : before(variable, open);
  variable = open < 0 ? TBLOCK{} : behind(variable, open);
  function = _FuncNo(name);
  return function || fail("Unknown function : -> ", name);
}

bool TQEXPR::parseSelector() {
  --variable.len;
  // Takes the last pair of brackets; parse calls again while another one is left at the end.
  const size_t open = variable.view().rfind('[');
  TBLOCK inside;
  if (open != std::string_view::npos) {
    inside = behind(variable, open);
    variable = before(variable, open);
  }
  // A comma separates two indexes and a colon the two ends of a range; a lone number such as [3]
  // is both first and last index.
  if (const int64_t comma = inside.find(','); comma >= 0)
    return readBounds(inside, comma, indexFrom, indexTo) || fail("Bad index");
  if (const int64_t colon = inside.find(':'); colon >= 0)
    return readBounds(inside, colon, rangeFrom, rangeTo) || fail("Bad range");
  constexpr int32_t none = 4092;
  // The number 4092 marks an unreadable index, so it can't be used as an index itself.
  indexFrom = indexTo = TBLOCK::BlockToInt(inside, none);
  return indexFrom != none || fail("Bad index");
}

bool TQEXPR::compilePattern() {
  if (!field) return fail("Unknown variable : -> ", variable);
  if (!variable2.empty() && !field2) return fail("Unknown variable : -> ", variable2);
  const bool compiled = shared ? regex.share(value, *shared, true) : regex.set(value, pool, true);
  return compiled || fail(regex.getError());
}

// For rules of a section "none" is the opposite of "some", which the count tells.
bool TQEXPR::invertCount() {
  // "Some", 1 without limit, becomes 0 to 0, and "2<", 3 without limit, becomes 0 to 2. A count
  // from 0 turns the other way: 0 to 0 becomes 1 without limit. The opposite of "2=" would be two
  // separate ranges, which one pair of bounds can't hold.
  if (countMax == -1u) {
    countMax = countMin - 1;
    countMin = 0;
  } else if (countMin == 0) {
    countMin = countMax + 1;
    countMax = -1u;
  } else {
    return fail("Count before a section with <> or != : -> ", variable);
  }
  return true;
}

bool TQEXPR::findSection() {
  const bool isHeader = field == regexField("@Hdr");
  // The left side may name a section of rules, in which case the value names the rules to count.
  // Two variables or the header field exclude that reading.
  if (variable2.empty() && !isHeader) section = index->sectionByName(variable);
  if (section && section->kind == kwRules) {
    field = 0;  // its rules are counted
    rules = index->rulesNamed(section, value);
    return op == countMatching || op == allMatch || invertCount();
  }
  // A section of another kind on the left is dropped. The left side must then be a field and the
  // value the name of the section to match it against, as in "Subject$=Words".
  section = nullptr;
  if (!field) return fail("Unknown variable, unknown or empty section: -> ", variable);
  section = index->sectionByName(value);
  return section || fail("Unknown or empty section : -> ", value);
}
