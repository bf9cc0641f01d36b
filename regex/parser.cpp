/*
 * Reads a pattern by recursive descent. read_group handles one nesting level: it asks atom for
 * anchors, classes and escapes, deals with groups, alternatives and counts itself and takes what
 * is left as a literal. The case mode travels down as a parameter, while the position, depth,
 * group list and error belong to the Parser and are shared by all levels. Once err_ is set, each
 * level returns early, so err_ must be looked at before the result. At the end parse_pattern makes
 * sure that the root is a sequence with group number 0.
 */
#include "regex/parser.h"

#include <algorithm>

#include "regex/bracket.h"
#include "regex/pattern_reader.h"

namespace {

// Matching, optimising and destroying recurse once a level.
constexpr uint32_t max_nesting = 1000;

constexpr uint32_t repetitions = 1000;  // of * and +

class Parser {
 public:
  Parser(std::string_view pattern, bool captures, zb_reg_errcode_t& err)
      : in_(pattern), captures_(captures), err_(err) {}

  // One group up to its closing parenthesis, or the whole pattern: a sequence or an alternation.
  ElementPtr read_group(bool case_sensitive);
  uint32_t group_count() const { return static_cast<uint32_t>(groups_.size()); }

 private:
  ElementPtr fail(zb_reg_errcode_t err, ElementPtr element = nullptr) {
    err_ = err;
    return element;
  }

  ElementPtr atom(bool& case_sensitive);
  ElementPtr escape(bool case_sensitive);
  ElementPtr back_reference(bool case_sensitive);
  void quantify(zb_regex_element& sequence);

  PatternReader in_;
  const bool captures_;
  zb_reg_errcode_t& err_;
  uint32_t depth_ = 0;
  std::vector<const zb_regex_element*> groups_;  // by number
};

ElementPtr byte_literal(uint32_t c, bool folded) {
  auto element = make_element(zb_reg_type::character_ascii);
  element->folded = folded && has_case(c);
  element->bytes.assign(1, static_cast<char>(element->folded ? fold(c) : c));
  element->first_byte = static_cast<uint8_t>(element->bytes[0]);
  element->min_len = element->max_len = 1;
  return element;
}

ElementPtr code_point_literal(uint32_t c, bool folded) {
  auto element = make_element(zb_reg_type::character_utf8);
  element->folded = folded;
  element->points.assign(1, folded ? fold(c) : c);
  element->min_len = element->max_len = 1;
  return element;
}

ElementPtr literal(uint32_t c, bool case_sensitive) {
  const bool folded = !case_sensitive && (c > 0xFF || has_case(c));
  return c < 0x80 ? byte_literal(c, folded) : code_point_literal(c, folded);
}

ElementPtr shorthand_class(char letter) {
  const char lower = static_cast<char>(letter | 0x20);
  auto element = make_element(lower == 'd'   ? zb_reg_type::digit
                              : lower == 's' ? zb_reg_type::space
                                             : zb_reg_type::word);
  element->positive = letter == lower;
  element->min_len = element->max_len = 1;
  return element;
}

ElementPtr Parser::read_group(bool case_sensitive) {
  // True for the outermost call alone, which enters itself as group 0 even when captures_ is
  // false.
  const bool whole = groups_.empty();
  auto sequence = make_element(zb_reg_type::subexp);
  sequence->case_sensitive = case_sensitive;
  if (!whole && ++depth_ > max_nesting) return fail(ZB_REG_MEMORY, std::move(sequence));
  // The order counts: skip must run for an inner group even when captures_ is false, or its ?:
  // would be read as part of the pattern.
  if ((whole || !in_.skip("?:")) && (whole || captures_)) {
    sequence->group = static_cast<int32_t>(groups_.size());
    groups_.push_back(sequence.get());
  }
  const int32_t group = sequence->group;
  const bool entry_mode = case_sensitive;
  ElementPtr alternation;

  // The whole group, once its last alternative is complete.
  const auto close = [&]() -> ElementPtr {
    if (!alternation) return std::move(sequence);
    add_alternative(*alternation, std::move(sequence));
    return std::move(alternation);
  };

  while (!in_.at_end()) {
    ElementPtr element = atom(case_sensitive);
    // After a case switch at the very end, as in a(?i), atom returns null and nothing is left for
    // peek to read.
    if (!element && err_ == ZB_REG_OK && in_.at_end()) break;
    if (!element && err_ == ZB_REG_OK) {
      const char c = in_.peek();
      if (c == '(') {
        in_.next();
        // The mode goes in by value, so a switch made inside ends with the inner group: in
        // a(?:(?i)b)c it reaches b but not c.
        element = read_group(case_sensitive);
      } else if (c == ')') {
        in_.next();
        --depth_;
        if (whole) err_ = ZB_REG_CLOSING_PAREN;
        return close();
      } else if (c == '*' || c == '+' || c == '?' || c == '{') {
        quantify(*sequence);
        if (err_ != ZB_REG_OK) return sequence;
        continue;
      } else if (c == '|') {
        in_.next();
        // The first | hands the group's number and its entry in groups_ to the alternation, so a
        // later back reference means the whole choice and not the first alternative.
        if (!alternation) {
          alternation = make_element(zb_reg_type::alt);
          alternation->dispatch = true;
          alternation->group = group;
          if (group >= 0) groups_[group] = alternation.get();
          sequence->group = -1;
        }
        add_alternative(*alternation, std::move(sequence));
        sequence = make_element(zb_reg_type::subexp);
        sequence->case_sensitive = entry_mode;
        continue;
      } else {
        element = literal(in_.character(), case_sensitive);
      }
    }
    if (element) {
      element->case_sensitive = case_sensitive;
      append_element(*sequence, std::move(element));
    }
    if (err_ != ZB_REG_OK) return sequence;
  }
  if (!whole) err_ = ZB_REG_PAREN;
  return close();
}

// An element that one construct of the syntax makes on its own; null when the position holds none. A case
// switch only changes the mode.
ElementPtr Parser::atom(bool& case_sensitive) {
  if (in_.skip("(?i)")) case_sensitive = false;
  if (in_.skip("(?-i)")) case_sensitive = true;
  if (in_.at_end()) return nullptr;
  switch (in_.peek()) {
    case '^':
    case '$': {
      auto element = make_element(in_.next() == '^' ? zb_reg_type::start_line : zb_reg_type::end_line);
      element->weight = 0.0f;
      return element;
    }
    case '.': {
      in_.next();
      auto element = make_element(zb_reg_type::any_character);
      element->min_len = element->max_len = 1;
      element->wide = true;
      element->weight = -1.0f;
      return element;
    }
    case '[':
      in_.next();
      return read_bracket(in_, case_sensitive, err_);
    case '\\':
      in_.next();
      return escape(case_sensitive);
    default:
      return nullptr;
  }
}

ElementPtr Parser::escape(bool case_sensitive) {
  if (in_.at_end()) return fail(ZB_REG_ESCAPE);
  // The order decides the meaning: a digit starts a back reference, then come the class letters,
  // then b, n, r and t as control bytes. \x needs two more characters, and whatever remains, as \.
  // or \(, stands for itself.
  if (isDigit(in_.peek())) return back_reference(case_sensitive);
  if (const char letter = in_.shorthand()) return shorthand_class(letter);
  uint32_t c;
  if (in_.control_escape(c)) return byte_literal(c, false);
  if (!in_.skip("x")) return literal(in_.character(), case_sensitive);
  return in_.hex_character(c) ? code_point_literal(c, !case_sensitive) : fail(ZB_REG_ESCAPE);
}

ElementPtr Parser::back_reference(bool case_sensitive) {
  auto element = make_element(zb_reg_type::backref);
  element->folded = !case_sensitive;
  element->wide = true;
  element->weight = -1.0f;
  element->ref_group = in_.number();
  // Entry 0 is the whole pattern, so after (a) the list holds two entries and \2 is refused. So is
  // \1 when parentheses don't capture, and so is a group that opens later.
  if (element->ref_group >= groups_.size()) return fail(ZB_REG_BACKREF, std::move(element));
  // One repetition's text. The group may still be open, so its least length can shrink.
  const zb_regex_element& group = *groups_[element->ref_group];
  element->min_len = group.min && group.min_len ? 1 : 0;
  element->max_len = unbounded;
  return element;
}

void Parser::quantify(zb_regex_element& sequence) {
  // The element is taken out, given its counts and appended again, not changed in place, because
  // the sequence's own lengths depend on them. A count with nothing before it, as in *a, is an
  // error.
  ElementPtr element = remove_last_element(sequence);
  if (!element) {
    err_ = ZB_REG_REPEAT;
    return;
  }
  switch (in_.next()) {
    case '*':
      element->min = 0;
      element->max = repetitions;
      break;
    case '+':
      element->min = 1;
      element->max = repetitions;
      break;
    case '?':
      if (element->min == element->max) {
        element->min = 0;
        element->max = 1;
      } else {
        element->lazy = true;
      }
      break;
    default: {
      const uint32_t min = in_.number();
      uint32_t max = min;
      const bool interval = in_.skip(",");
      if (interval) {
        max = in_.number();
        // A missing maximum reads as 0: {3,} gets 1000, but {600,} gets unbounded, since 600 isn't
        // below 500. {0} has no comma, keeps its 0 and fails the next test, as {5,2} does.
        if (max == 0) max = min < repetitions / 2 ? repetitions : unbounded;
      }
      if (!in_.skip("}") || max == 0 || max < min) {
        err_ = ZB_REG_BRACE;
        return;
      }
      element->min = min;
      element->max = max;
    }
  }
  append_element(sequence, std::move(element));
}

}  // namespace

ElementPtr parse_pattern(const PatternSource& source, uint32_t& group_count, zb_reg_errcode_t& err) {
  // err must come in as ZB_REG_OK: the parser writes to it on an error and takes any other value
  // as a reason to stop.
  Parser parser(source.text, source.captures, err);
  ElementPtr root = parser.read_group(source.case_sensitive);
  group_count = parser.group_count();
  // The optimiser starts with a sequence, so the alternation of a|b becomes the single child of a
  // new one. It gives up its number first, or two elements would both be group 0.
  if (root->kind == zb_reg_type::alt) {
    auto sequence = make_element(zb_reg_type::subexp);
    root->group = -1;
    append_element(*sequence, std::move(root));
    root = std::move(sequence);
  }
  root->group = 0;
  return root;
}
