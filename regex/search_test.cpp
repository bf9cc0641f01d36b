// Random patterns and texts, searched by the engine and by a plain backtracking matcher.
#include "regex/search.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "regex/compile.h"

namespace {

// One element of a pattern as the plain matcher sees it. PlainMatcher::once decides by the fields
// in this order: members for an anchor or atom, then reference, and otherwise the alternatives of
// a group.
struct Node {
  std::string members;   // an atom's bytes; empty: a group; "^" and "$" are the anchors
  bool negated = false;  // the atom is written as what it doesn't match
  int reference = 0;     // back-reference to this group
  std::vector<std::vector<Node>> alternatives = {};
  int group = 0;  // 0: doesn't capture
  int min = 1, max = 1;
  bool lazy = false;
};

// Tries everything in the usual order: leftmost alternative first, greedy or lazy as written.
class PlainMatcher {
 public:
  // Keeps a reference to the text, which must outlive the matcher. groups counts the whole match
  // too, so it is at least 1.
  PlainMatcher(const std::string& text, int groups, bool case_sensitive)
      : pairs(groups, {-1, -1}), text_(text), case_sensitive_(case_sensitive) {}

  // Fills pairs with the first match.
  bool search(const std::vector<Node>& nodes) {
    // Goes up to the size itself, since an empty match can stand at the end: "ab" is tried at 0, 1
    // and 2.
    for (int start = 0; start <= static_cast<int>(text_.size()); ++start) {
      if (matches_at(nodes, start, -1)) return true;
    }
    return false;
  }
  // With `wanted` only a match that ends there counts.
  bool matches_at(const std::vector<Node>& nodes, int start, int wanted) {
    // The last link of the chain: refusing an end with false sends the matcher back to its latest
    // choice for another one.
    return sequence(nodes, 0, start, [&](int end) {
      pairs[0] = {start, end};
      return wanted == -1 || end == wanted;
    });
  }

  std::vector<std::pair<int, int>> pairs;
  int steps = 0;
  static constexpr int max_steps = 200'000;  // then its answers mean nothing

 private:
  using Rest = std::function<bool(int)>;  // made of references: else each step would allocate
  bool sequence(const std::vector<Node>& nodes, size_t i, int pos, const Rest& rest) {
    // Past the limit every call answers false, so the recursion unwinds and compare drops the
    // result.
    if (++steps > max_steps) return false;
    if (i == nodes.size()) return rest(pos);
    // Each element gets what follows it as a callback, so true means that the whole rest matched
    // too. For a*a on "aa" the loop takes both bytes, the callback fails, and the loop makes do
    // with one, so that the match ends at 2. next lives in this frame, which outlasts its use by
    // reference.
    const auto next = [&](int end) { return sequence(nodes, i + 1, end, rest); };
    return repeat(nodes[i], 0, pos, std::ref(next));
  }

  bool repeat(const Node& node, int n, int pos, const Rest& rest) {
    const auto again = [&](int end) { return repeat(node, n + 1, end, rest); };
    // n grows even when the body matched nothing, so max ends a loop such as (a?)* too.
    const auto more = [&] { return n < node.max && once(node, pos, std::ref(again)); };
    if (n < node.min) return more();
    return node.lazy ? rest(pos) || more() : more() || rest(pos);
  }
  bool once(const Node& node, int pos, const Rest& rest) {
    const int len = static_cast<int>(text_.size());
    if (node.members == "^") return pos == 0 && rest(pos);
    if (node.members == "$") return pos == len && rest(pos);
    if (!node.members.empty()) return pos < len && matches(node, text_[pos]) && rest(pos + 1);
    if (node.reference) {
      const auto [start, end] = pairs[node.reference];
      // An unset group matches nothing, and a copy longer than the rest of the text is refused
      // before it is read. An empty group, such as (3,3), matches without moving on.
      if (end == -1 || end - start > len - pos) return false;
      for (int i = start; i < end; ++i) {
        if (!same(text_[i], text_[pos + i - start])) return false;
      }
      return rest(pos + end - start);
    }
    for (const auto& alternative : node.alternatives) {
      const auto old = pairs[node.group];
      const auto close = [&](int end) {
        // The pair is restored at two levels. inner is put back if what follows fails, so that the
        // alternative can try another end; old is put back when the alternative has no end left.
        // For (a|b)+ on "ab" the pair is (0,1), then (1,2); if the second round leads nowhere it
        // is (0,1) again.
        const auto inner = pairs[node.group];
        if (node.group) pairs[node.group] = {pos, end};
        if (rest(end)) return true;
        pairs[node.group] = inner;
        return false;
      };
      if (sequence(alternative, 0, pos, std::ref(close))) return true;
      pairs[node.group] = old;
    }
    return false;
  }

  // Enough for the bytes of alphabet: 'a' (0x61) and 'A' (0x41) swap, while the digit, the dash,
  // the space and the newline lie below 'A' and stay.
  static char other_case(char c) { return c >= 'A' ? c ^ 0x20 : c; }
  bool same(char a, char b) const { return a == b || (!case_sensitive_ && other_case(a) == b); }
  bool matches(const Node& node, char c) const {
    const bool exact = node.members.find(c) != std::string::npos;
    if (case_sensitive_) return exact;
    const bool other = node.members.find(other_case(c)) != std::string::npos;
    // A negated atom matches if neither case is excluded: with (?i)[^a], 'A' is in members but 'a'
    // isn't, so it fails. Otherwise one of the two is enough, as for 'a' with [A-Z].
    return node.negated ? exact && other : exact || other;
  }

  const std::string& text_;
  const bool case_sensitive_;
};

constexpr char alphabet[] = "abA1- \n";

struct Atom {
  const char* pattern;
  const char* members;
  bool negated = false;
};
// a and b stand twice and so are drawn more often. No text holds B, yet members has it as the
// other case of b: without it (?i)[^a] would refuse b.
constexpr Atom atoms[] = {{"a", "a"},      {"b", "b"},     {"A", "A"},       {"1", "1"},
                          {"-", "-"},      {" ", " "},     {"a", "a"},       {"b", "b"},
                          {"\\d", "1"},    {"\\s", " \n"}, {"\\w", "abAB1"}, {"\\W", "- \n", true},
                          {"[a-b]", "ab"}, {"[a1]", "a1"}, {"[A-Z]", "AB"},  {"[^a]", "bAB1- \n", true},
                          {".", "abAB1- "}};
struct Count {
  const char* pattern;
  int min, max;
};
// 1000 stands for no bound: the texts have at most 12 + 99 + 99 = 210 bytes.
constexpr Count counts[] = {{"?", 0, 1},     {"*", 0, 1000}, {"+", 1, 1000},
                            {"{1,2}", 1, 2}, {"{2}", 2, 2},  {"{2,3}", 2, 3}};

class Generator {
 public:
  explicit Generator(uint32_t seed) : random_(seed) {}
  int pick(int n) { return static_cast<int>(random_() % static_cast<uint32_t>(n)); }

  // Appends to the pattern text and builds the tree in step with it, with one to four elements, so
  // no branch is empty.
  std::vector<Node> sequence(int depth, std::string& pattern) {
    std::vector<Node> nodes;
    for (int i = pick(4); i >= 0; --i) nodes.push_back(node(depth, pattern));
    return nodes;
  }

  int groups = 1;

 private:
  Node node(int depth, std::string& pattern) {
    Node node;
    const Count* count = pick(5) < 2 ? &counts[pick(std::size(counts))] : nullptr;
    if (depth > 0 && pick(4) == 0) {
      // Takes its number before its contents are made, so groups are numbered by their opening
      // parentheses, as in the pattern.
      if (pick(2)) node.group = groups++;
      pattern += node.group ? "(" : "(?:";
      for (int i = 0; i == 0 || pick(2); ++i) {
        if (i) pattern += '|';
        node.alternatives.push_back(sequence(depth - 1, pattern));
      }
      pattern += ')';
    } else if (groups > 1 && pick(20) == 0) {
      // May name a group that is still open or stands in another branch, so unset groups are
      // referred to as well.
      node.reference = 1 + pick(groups - 1);
      pattern += '\\' + std::to_string(node.reference);
    } else {
      const Atom& atom = atoms[pick(std::size(atoms))];
      node.members = atom.members;
      node.negated = atom.negated;
      pattern += atom.pattern;
    }
    // Counts of a group around nothing but a repeated group multiply, which can choose another match.
    const auto& first_branch = node.alternatives.empty() ? std::vector<Node>() : node.alternatives.front();
    // Empty members also mean a back-reference, so a group around nothing but one stays without a
    // count as well.
    if (!node.group && node.alternatives.size() == 1 && first_branch.size() == 1 &&
        first_branch.front().members.empty()) {
      count = nullptr;
    }
    if (count) {
      node.min = count->min;
      node.max = count->max;
      pattern += count->pattern;
      node.lazy = count->min != count->max && pick(4) == 0;
      if (node.lazy) pattern += '?';
    }
    return node;
  }

  std::mt19937 random_;
};

struct Pattern {
  std::string text;
  std::vector<Node> nodes;
  int groups = 1;
  bool case_sensitive, anchored_start, anchored_end;
};

Pattern make_pattern(Generator& generator) {
  Pattern pattern;
  pattern.case_sensitive = generator.pick(6) != 0;
  pattern.anchored_start = generator.pick(5) == 0;
  pattern.anchored_end = generator.pick(6) == 0;
  if (!pattern.case_sensitive) pattern.text += "(?i)";
  if (pattern.anchored_start) pattern.text += '^';
  // Numbers start again for each pattern; 0 is the whole match.
  generator.groups = 1;
  pattern.nodes = generator.sequence(3, pattern.text);
  pattern.groups = generator.groups;
  if (pattern.anchored_start) pattern.nodes.insert(pattern.nodes.begin(), Node{"^"});
  if (pattern.anchored_end) {
    pattern.text += '$';
    pattern.nodes.push_back(Node{"$"});
  }
  return pattern;
}

std::string make_text(Generator& generator) {
  const auto any = [&] { return alphabet[generator.pick(sizeof alphabet - 1)]; };
  std::string text;
  for (int n = generator.pick(13); n > 0; --n) text += any();
  if (generator.pick(10) == 0) {
    text.insert(0, generator.pick(100), any());
    text.append(generator.pick(100), any());
  }
  return text;
}

// What is wrong with the engine's answer; empty when nothing is.
std::string compare(const Pattern& pattern, const std::string& text, const zb_regex* re,
                    zb_reg_errcode_t& answer) {
  const auto len = static_cast<uint32_t>(text.size());
  std::vector<zb_regmatch_t> pairs(pattern.groups);
  answer = zb_regexec_len(re, text.data(), pattern.groups, pairs.data(), 0, len);
  // A search that gave up claims nothing to compare with; the same goes for a plain matcher past
  // its steps.
  if (answer == ZB_REG_ABANDONED) return "";
  PlainMatcher plain(text, pattern.groups, pattern.case_sensitive);
  const bool expected = plain.search(pattern.nodes);
  if (plain.steps > PlainMatcher::max_steps) return "";

  std::string shown = "/" + pattern.text + "/ on \"" + text + "\" engine: " + std::to_string(answer);
  for (const auto& p : pairs) shown += " (" + std::to_string(p.start) + "," + std::to_string(p.end) + ")";
  shown += " plain:";
  for (const auto& p : plain.pairs)
    shown += " (" + std::to_string(p.first) + "," + std::to_string(p.second) + ")";

  if ((answer == ZB_REG_OK) != expected) return "wrong answer: " + shown;
  // Without pairs the search can return before groups are settled, but has to answer the same.
  if (zb_regexec_len(re, text.data(), 0, nullptr, 0, len) != answer)
    return "other answer without pairs: " + shown;
  if (!expected) return "";
  for (const zb_regmatch_t& p : pairs) {
    if (p.start != -1 && (p.start < pairs[0].start || p.end < p.start || p.end > pairs[0].end))
      return "group outside the match: " + shown;
  }
  // Another match than the leftmost may be found, unless the pattern goes from the start of the text on.
  PlainMatcher exact(text, pattern.groups, pattern.case_sensitive);
  if (!exact.matches_at(pattern.nodes, pairs[0].start, pairs[0].end) &&
      exact.steps <= PlainMatcher::max_steps) {
    return "no match there: " + shown;
  }
  // Groups are compared one by one only here: with ^ there is a single start, and without $ no
  // search from the end that could choose others.
  for (int g = 0; pattern.anchored_start && !pattern.anchored_end && g < pattern.groups; ++g) {
    if (pairs[g].start != plain.pairs[g].first || pairs[g].end != plain.pairs[g].second)
      return "groups: " + shown;
  }
  return "";
}

// REGEX_ROUNDS and REGEX_SEED make it a longer search for disagreements. One search in a million has one: its
// thorough pass gives up, or a group refers to itself.
TEST(Search, AgreesWithPlainMatcher) {
  const char* const rounds = std::getenv("REGEX_ROUNDS");
  const char* const seed = std::getenv("REGEX_SEED");
  Generator generator(seed ? std::atoi(seed) : 1);
  int searches = 0, matched = 0, abandoned = 0, wrong = 0;
  // 5000 patterns with five texts each unless REGEX_ROUNDS says otherwise; 20 faults end it early.
  for (int i = rounds ? std::atoi(rounds) : 5000; i > 0 && wrong < 20; --i) {
    const Pattern pattern = make_pattern(generator);
    zb_regex* re = zb_regalloc();
    if (zb_regcomp(re, pattern.text.c_str(), 0) == ZB_REG_OK) {
      for (int t = 0; t < 5; ++t) {
        zb_reg_errcode_t answer;
        const std::string fault = compare(pattern, make_text(generator), re, answer);
        EXPECT_EQ(fault, "");
        wrong += !fault.empty();
        ++searches;
        matched += answer == ZB_REG_OK;
        abandoned += answer == ZB_REG_ABANDONED;
      }
    }
    zb_regfree(re);
  }
  // Guards the test itself, which would prove little if few texts matched or many searches gave
  // up. 25,000 searches need more than 2,500 matches and fewer than 125 given up.
  EXPECT_GT(matched, searches / 10);
  EXPECT_LT(abandoned, searches / 200);
  if (rounds) std::printf("%d searches, %d matched, %d abandoned\n", searches, matched, abandoned);
}

// What a repetition takes and gives back costs both ways, else hostile texts get more than their limit.
TEST(Search, ChargesWhatIsGivenBack) {
  zb_regex re;
  ASSERT_EQ(compile_pattern(re, "^[a-y]*[y-z]", 0), ZB_REG_OK);
  const std::string text(900, 'a');
  uint64_t work = 0;
  EXPECT_EQ(search_text(re, reinterpret_cast<const uint8_t*>(text.data()), 900, 0, nullptr, &work),
            ZB_REG_NOMATCH);
  // The 900 bytes are taken first, and since no y or z follows they are given back, so at least 2
  // * 900 = 1800 is due.
  EXPECT_GE(work, 2 * text.size());
}

}  // namespace
