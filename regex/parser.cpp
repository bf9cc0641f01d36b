#include "regex/parser.h"

#include <algorithm>

#include "regex/bracket.h"
#include "regex/character.h"

namespace {

// Matching, optimising and destroying recurse once a level.
constexpr uint32_t max_nesting = 1000;

constexpr uint32_t repetitions = 1000;  // of * and +

// Takes the last element out of a sequence; null when there is none.
ElementPtr remove_last_element(zb_regex_element& sequence) {
  if (sequence.children.empty()) return nullptr;
  ElementPtr element = std::move(sequence.children.back());
  sequence.children.pop_back();
  sequence.min_len -= saturated_product(element->min, element->min_len);
  sequence.max_len -= saturated_product(element->max, element->max_len);
  return element;
}

constexpr bool is_digit(char c) {
  return c >= '0' && c <= '9';
}

constexpr uint32_t hex_value(char c) {
  if (is_digit(c)) return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return 0;
}

class Parser {
 public:
  Parser(std::string_view pattern, bool captures, zb_reg_errcode_t& err)
      : pattern_(pattern), captures_(captures), err_(err) {}

  // One group up to its closing parenthesis, or the whole pattern: a sequence or an alternation.
  ElementPtr group(bool case_sensitive);
  uint32_t group_count() const { return static_cast<uint32_t>(groups_.size()); }

 private:
  bool at_end() const { return pos_ >= pattern_.size(); }
  bool skip(std::string_view token) {
    if (!pattern_.substr(pos_).starts_with(token)) return false;
    pos_ += static_cast<uint32_t>(token.size());
    return true;
  }
  ElementPtr fail(zb_reg_errcode_t err, ElementPtr element = nullptr) {
    err_ = err;
    return element;
  }

  ElementPtr atom(bool& case_sensitive);
  ElementPtr escape(bool case_sensitive);
  ElementPtr back_reference(bool case_sensitive);
  ElementPtr bracket(bool case_sensitive);
  void shorthand(zb_regex_element& bracket, char letter, bool case_sensitive);
  uint32_t escaped_member();
  void quantify(zb_regex_element& sequence);
  uint32_t number();

  // The character at the position, moving past it.
  uint32_t character() {
    const auto c = character_at(reinterpret_cast<const uint8_t*>(pattern_.data()), pos_,
                                static_cast<uint32_t>(pattern_.size()));
    pos_ += c.length;
    return c.value;
  }
  bool hex_character(uint32_t& c) {
    if (pattern_.size() - pos_ < 2) return false;
    c = hex_value(pattern_[pos_]) * 16 + hex_value(pattern_[pos_ + 1]);
    pos_ += 2;
    return true;
  }

  const std::string_view pattern_;
  const bool captures_;
  zb_reg_errcode_t& err_;
  uint32_t pos_ = 0;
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

// The byte of \b, \n, \r and \t; 0 for any other letter.
constexpr uint32_t control_escape(char letter) {
  return letter == 'b' ? 8 : letter == 'n' ? 10 : letter == 'r' ? 13 : letter == 't' ? 9 : 0;
}

ElementPtr Parser::group(bool case_sensitive) {
  const bool whole = groups_.empty();
  auto sequence = make_element(zb_reg_type::subexp);
  sequence->case_sensitive = case_sensitive;
  if (!whole && ++depth_ > max_nesting) return fail(ZB_REG_MEMORY, std::move(sequence));
  if ((whole || !skip("?:")) && (whole || captures_)) {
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

  while (!at_end()) {
    ElementPtr element = atom(case_sensitive);
    if (!element && err_ == ZB_REG_OK && at_end()) break;
    if (!element && err_ == ZB_REG_OK) {
      const char c = pattern_[pos_];
      if (c == '(') {
        ++pos_;
        element = this->group(case_sensitive);
      } else if (c == ')') {
        ++pos_;
        --depth_;
        if (whole) err_ = ZB_REG_CLOSING_PAREN;
        return close();
      } else if (c == '*' || c == '+' || c == '?' || c == '{') {
        quantify(*sequence);
        if (err_ != ZB_REG_OK) return sequence;
        continue;
      } else if (c == '|') {
        ++pos_;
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
        element = literal(character(), case_sensitive);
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
  if (skip("(?i)")) case_sensitive = false;
  if (skip("(?-i)")) case_sensitive = true;
  if (at_end()) return nullptr;
  switch (pattern_[pos_]) {
    case '^':
    case '$': {
      auto element = make_element(pattern_[pos_++] == '^' ? zb_reg_type::start_line : zb_reg_type::end_line);
      element->weight = 0.0f;
      return element;
    }
    case '.': {
      ++pos_;
      auto element = make_element(zb_reg_type::any_character);
      element->min_len = element->max_len = 1;
      element->wide = true;
      element->weight = -1.0f;
      return element;
    }
    case '[':
      ++pos_;
      return bracket(case_sensitive);
    case '\\':
      ++pos_;
      return escape(case_sensitive);
    default:
      return nullptr;
  }
}

ElementPtr Parser::escape(bool case_sensitive) {
  if (at_end()) return fail(ZB_REG_ESCAPE);
  const char letter = pattern_[pos_];
  if (is_digit(letter)) return back_reference(case_sensitive);
  if (std::string_view("dDsSwW").find(letter) != std::string_view::npos) {
    ++pos_;
    return shorthand_class(letter);
  }
  if (const uint32_t control = control_escape(letter)) {
    ++pos_;
    return byte_literal(control, false);
  }
  if (letter == 'x') {
    ++pos_;
    uint32_t c;
    if (!hex_character(c)) return fail(ZB_REG_ESCAPE);
    return code_point_literal(c, !case_sensitive);
  }
  return literal(character(), case_sensitive);
}

ElementPtr Parser::back_reference(bool case_sensitive) {
  auto element = make_element(zb_reg_type::backref);
  element->folded = !case_sensitive;
  element->wide = true;
  element->weight = -1.0f;
  element->ref_group = number();
  if (element->ref_group >= groups_.size()) return fail(ZB_REG_BACKREF, std::move(element));
  // One repetition's text. The group may still be open, so its least length can shrink.
  const zb_regex_element& group = *groups_[element->ref_group];
  element->min_len = group.min && group.min_len ? 1 : 0;
  element->max_len = unbounded;
  return element;
}

uint32_t Parser::number() {
  uint64_t n = 0;
  for (; !at_end() && is_digit(pattern_[pos_]); ++pos_) {
    n = std::min<uint64_t>(n * 10 + (pattern_[pos_] - '0'), unbounded);
  }
  return static_cast<uint32_t>(n);
}

void Parser::quantify(zb_regex_element& sequence) {
  ElementPtr element = remove_last_element(sequence);
  if (!element) {
    err_ = ZB_REG_REPEAT;
    return;
  }
  switch (pattern_[pos_++]) {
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
      const uint32_t min = number();
      uint32_t max = min;
      const bool interval = skip(",");
      if (interval) {
        max = number();
        if (max == 0) max = min < repetitions / 2 ? repetitions : unbounded;
      }
      if (!skip("}") || max == 0 || max < min) {
        err_ = ZB_REG_BRACE;
        return;
      }
      element->min = min;
      element->max = max;
    }
  }
  append_element(sequence, std::move(element));
}

ElementPtr Parser::bracket(bool case_sensitive) {
  auto element = make_element(zb_reg_type::interval_utf8);
  element->folded = !case_sensitive;
  element->min_len = element->max_len = 1;
  const bool negated = skip("^");
  const auto stored = [&](uint32_t c) { return case_sensitive ? c : fold(c); };
  const auto empty = [&] { return element->points.empty() && element->ranges.empty(); };

  constexpr uint32_t none = 0xFFFFFFFF;
  uint32_t last = none;  // the single member that a range can start from
  while (!at_end()) {
    if (skip("]")) {
      if (negated) element->positive = !element->positive;
      return empty() ? fail(ZB_REG_INTERVAL, std::move(element)) : std::move(element);
    }
    if (skip("-")) {
      if (at_end()) break;
      if (pattern_[pos_] != ']' && !empty()) {
        if (last == none) return fail(ZB_REG_CHARACTER, std::move(element));
        const uint32_t end = stored(skip("\\") ? escaped_member() : character());
        if (err_ != ZB_REG_OK) return element;
        if (end < last) return fail(ZB_REG_INTERVAL, std::move(element));
        add_range(*element, {last, end});
        last = none;
        continue;
      }
      last = '-';
    } else if (skip("\\")) {
      if (at_end()) break;
      const char letter = pattern_[pos_];
      if (std::string_view("dDsSwW").find(letter) != std::string_view::npos) {
        ++pos_;
        shorthand(*element, letter, case_sensitive);
        last = none;
        continue;
      }
      last = stored(escaped_member());
      if (err_ != ZB_REG_OK) return element;
    } else {
      last = stored(character());
    }
    add_member(*element, last);
  }
  return fail(ZB_REG_BRACKET, std::move(element));
}

// The character after a backslash that stands for one character.
uint32_t Parser::escaped_member() {
  if (at_end()) {
    err_ = ZB_REG_BRACKET;
    return 0;
  }
  const char letter = pattern_[pos_];
  if (const uint32_t control = control_escape(letter)) {
    ++pos_;
    return control;
  }
  if (letter != 'x') return character();
  ++pos_;
  uint32_t c = 0;
  if (!hex_character(c)) err_ = ZB_REG_BRACKET;
  return c;
}

// \D, \S and \W negate the whole class.
void Parser::shorthand(zb_regex_element& bracket, char letter, bool case_sensitive) {
  const char lower = static_cast<char>(letter | 0x20);
  if (lower == 's') {
    add_range(bracket, {9, 13});
    add_member(bracket, ' ');
  } else {
    add_range(bracket, {'0', '9'});
  }
  if (lower == 'w') {
    if (case_sensitive) add_range(bracket, {'a', 'z'});
    add_range(bracket, {'A', 'Z'});
    add_member(bracket, '_');
  }
  if (letter != lower) bracket.positive = false;
}

}  // namespace

ElementPtr parse_pattern(const PatternSource& source, uint32_t& group_count, zb_reg_errcode_t& err) {
  Parser parser(source.text, source.captures, err);
  ElementPtr root = parser.group(source.case_sensitive);
  group_count = parser.group_count();
  if (root->kind == zb_reg_type::alt) {
    auto sequence = make_element(zb_reg_type::subexp);
    root->group = -1;
    append_element(*sequence, std::move(root));
    root = std::move(sequence);
  }
  root->group = 0;
  return root;
}

void append_element(zb_regex_element& sequence, ElementPtr element) {
  sequence.min_len = saturated_sum(sequence.min_len, saturated_product(element->min, element->min_len));
  sequence.max_len = saturated_sum(sequence.max_len, saturated_product(element->max, element->max_len));
  sequence.children.push_back(std::move(element));
}

void add_alternative(zb_regex_element& alternation, ElementPtr element) {
  if (element->kind == zb_reg_type::alt && element->group == -1 && !element->repeats()) {
    for (ElementPtr& alternative : element->children) add_alternative(alternation, std::move(alternative));
    return;
  }
  const uint32_t min_len = saturated_product(element->min, element->min_len);
  const uint32_t max_len = saturated_product(element->max, element->max_len);
  const uint8_t first_byte = element->min ? element->first_byte : 0;
  if (alternation.children.empty()) {
    alternation.case_sensitive = element->case_sensitive;
    alternation.min_len = min_len;
    alternation.max_len = max_len;
    alternation.first_byte = first_byte;
  } else {
    alternation.min_len = std::min(alternation.min_len, min_len);
    alternation.max_len = std::max(alternation.max_len, max_len);
    if (first_byte != alternation.first_byte || element->case_sensitive != alternation.case_sensitive) {
      alternation.first_byte = 0;
    }
  }
  if (!first_byte || element->case_sensitive != alternation.case_sensitive) alternation.dispatch = false;
  alternation.children.push_back(std::move(element));
}
