/*
 * Rebuilds the parsed tree from the root down: a sequence or alternation gives up its children,
 * has them optimised and takes the results back one at a time. On that path neighbouring literals
 * join into strings, classes get a narrower kind and groups of one element dissolve. Weights and
 * first bytes are worked out on the way back up, so a parent reads them after its children are
 * done. The first error stays in err_ and ends the walk.
 */
#include "regex/optimiser.h"

#include <algorithm>

namespace {

class Optimiser {
 public:
  // The element that takes this one's place; null when it joined the parent's last element or on an error.
  ElementPtr optimise(ElementPtr element, zb_regex_element* parent);
  void sequence(zb_regex_element& sequence);
  zb_reg_errcode_t error() const { return err_; }

 private:
  ElementPtr collapse(ElementPtr sequence);
  void alternation(zb_regex_element& alternation);
  ElementPtr literal(ElementPtr element, zb_regex_element* parent);
  void bracket(zb_regex_element& bracket);

  zb_reg_errcode_t err_ = ZB_REG_OK;
};

ElementPtr Optimiser::optimise(ElementPtr element, zb_regex_element* parent) {
  switch (element->kind) {
    case zb_reg_type::subexp:
      sequence(*element);
      return err_ == ZB_REG_OK ? collapse(std::move(element)) : nullptr;
    case zb_reg_type::alt:
      alternation(*element);
      return element;
    case zb_reg_type::character_ascii:
    case zb_reg_type::character_utf8:
      return literal(std::move(element), parent);
    case zb_reg_type::interval_utf8:
      bracket(*element);
      return element;
    case zb_reg_type::start_line:
    case zb_reg_type::end_line:
      element->min = element->max = 1;
      return element;
    default:
      return element;
  }
}

// Cost of an element among others: that of one occurrence over the least number of them.
float weight_of(const zb_regex_element& element) {
  // A cost of -1 means unknown; a minimum of 0 gives the same and keeps the division from a zero
  // divisor. An element of weight 2 with a minimum of 4 costs 0.5.
  return element.weight == -1.0f || element.min == 0 ? -1.0f
                                                     : element.weight / static_cast<float>(element.min);
}

void Optimiser::sequence(zb_regex_element& sequence) {
  std::vector<ElementPtr> children = std::move(sequence.children);
  sequence.children.clear();
  sequence.children.reserve(children.size());
  sequence.min_len = sequence.max_len = 0;
  for (ElementPtr& child : children) {
    ElementPtr element = optimise(std::move(child), &sequence);
    if (err_ != ZB_REG_OK) return;
    // Null without an error: a literal joined the child before it and has already been counted in
    // the lengths of this sequence.
    if (!element) continue;
    // Tested before the move leaves element null. min_len is that of one repetition, so b* passes
    // with 1, while (b*)* could repeat an empty text up to 1000 times and ends in ZB_REG_REPEAT. A
    // maximum of 5 is still allowed.
    const bool endless = element->min_len == 0 && element->max > 5;
    append_element(sequence, std::move(element));
    if (endless) {
      err_ = ZB_REG_REPEAT;
      return;
    }
  }
  if (sequence.children.empty()) {
    err_ = ZB_REG_CLOSING_PAREN;
    return;
  }
  const zb_regex_element& first = *sequence.children.front();
  // In x*y a match may begin without an x, so an optional first element leaves 0, for no known
  // byte.
  sequence.first_byte = first.min ? first.first_byte : 0;
  sequence.case_sensitive = first.case_sensitive;
  sequence.weight = weight_of(first);
}

// A group around one element is that element, unless both capture or their counts don't multiply.
ElementPtr Optimiser::collapse(ElementPtr sequence) {
  if (sequence->children.size() != 1) return sequence;
  zb_regex_element& child = *sequence->children.front();
  const bool captures = sequence->group != -1;
  if (captures && child.group != -1) return sequence;
  const bool fixed = sequence->min == sequence->max;
  const bool child_fixed = child.min == child.max;
  if (child.repeats()) {
    // (a+) stays a group, for its number must cover the whole run; (a)+ goes on and becomes a+
    // with the number, which then stands for one repetition.
    if (captures) return sequence;
    if (!fixed && !child_fixed && sequence->lazy != child.lazy) return sequence;
    // The product must not admit totals the pattern excludes. (?:a{2}){3} becomes a{6}, but
    // (?:a{2}){1,2} means two or four a's, and a{2,4} would accept three, so that group stays.
    const bool multiplies =
        child.min <= 1 || !sequence->repeats() || (child.group == -1 && fixed && child_fixed);
    if (!multiplies) return sequence;
  }
  if (captures) child.group = sequence->group;
  if (!fixed) child.lazy = sequence->lazy;
  child.min = saturated_product(sequence->min, child.min);
  child.max = saturated_product(sequence->max, child.max);
  return std::move(sequence->children.front());
}

void Optimiser::alternation(zb_regex_element& alternation) {
  std::vector<ElementPtr> alternatives = std::move(alternation.children);
  alternation.children.clear();
  alternation.dispatch = true;
  alternation.first_byte = 0;
  float weight = 0.0f;
  for (ElementPtr& alternative : alternatives) {
    ElementPtr element = optimise(std::move(alternative), nullptr);
    if (err_ != ZB_REG_OK) return;
    const float cost = weight_of(*element);
    weight = weight == -1.0f || cost == -1.0f ? -1.0f : weight + cost;
    add_alternative(alternation, std::move(element));
  }
  alternation.weight = weight;
}

// Literals of one case mode and group, each once, join into a string.
ElementPtr Optimiser::literal(ElementPtr element, zb_regex_element* parent) {
  zb_regex_element* last = parent && !parent->children.empty() ? parent->children.back().get() : nullptr;
  // A count belongs to one character: in ab+cde the b joins neither a nor c, and just cde becomes
  // a string.
  if (last && (last->repeats() || element->repeats() || last->case_sensitive != element->case_sensitive ||
               last->group != element->group)) {
    last = nullptr;
  }
  const auto joins = [&](zb_reg_type character, zb_reg_type characters) {
    if (!last || (last->kind != character && last->kind != characters)) return false;
    last->kind = characters;
    // The case mode decides, not the first character: a 1 has no case and isn't folded, but in 1a
    // the a may have to be.
    last->folded = !last->case_sensitive;
    ++last->min_len;
    ++last->max_len;
    parent->min_len = saturated_sum(parent->min_len, 1);
    parent->max_len = saturated_sum(parent->max_len, 1);
    return true;
  };
  // A code point below 128, as \x41 gives, may continue a UTF-8 string; if it can't, it turns into
  // a byte and gets a second chance in an ASCII string.
  if (element->kind == zb_reg_type::character_utf8) {
    if (joins(zb_reg_type::character_utf8, zb_reg_type::characters_utf8)) {
      last->points.push_back(element->points.front());
      return nullptr;
    }
    const uint32_t c = element->points.front();
    if (c > 127) {
      element->wide = true;
      return element;
    }
    element->kind = zb_reg_type::character_ascii;
    element->folded = element->folded && has_case(c);
    element->bytes.assign(1, static_cast<char>(c));
    element->first_byte = static_cast<uint8_t>(c);
  }
  if (joins(zb_reg_type::character_ascii, zb_reg_type::characters_ascii)) {
    last->bytes += element->bytes;
    return nullptr;
  }
  return element;
}

// The smallest kind that holds the class.
void Optimiser::bracket(zb_regex_element& bracket) {
  const auto& singles = bracket.points;
  const auto& ranges = bracket.ranges;
  float weight = static_cast<float>(singles.size());
  for (const zb_regex_range& r : ranges) weight += static_cast<float>(r.hi - r.lo);
  bracket.weight = bracket.positive ? weight : -1.0f;

  const auto above_ascii = [](const zb_regex_range& r) { return r.hi > 127; };
  // Looks at the last single alone, so points must be in ascending order.
  if ((!singles.empty() && singles.back() > 127) || std::any_of(ranges.begin(), ranges.end(), above_ascii)) {
    bracket.wide = true;
    return;
  }
  const auto has_range = [&](uint32_t lo, uint32_t hi) {
    return std::any_of(ranges.begin(), ranges.end(), [=](const auto& r) { return r.lo == lo && r.hi == hi; });
  };
  if (singles.size() == 1 && ranges.empty()) {
    const uint32_t c = singles.front();
    bracket.bytes.assign(1, static_cast<char>(c));
    bracket.folded = bracket.folded && has_case(c);
    if (bracket.positive) {
      bracket.kind = zb_reg_type::character_ascii;
      bracket.first_byte = static_cast<uint8_t>(c);
      bracket.weight = 1.0f;
    } else {
      bracket.kind = zb_reg_type::other_character_ascii;
    }
  } else if (singles.empty() && ranges.size() == 1) {
    bracket.kind = has_range('0', '9') ? zb_reg_type::digit : zb_reg_type::range;
  } else if (singles.size() == 1 && singles.front() == ' ' && ranges.size() == 1 && has_range(9, 13)) {
    bracket.kind = zb_reg_type::space;
  } else if (singles.size() == 1 && singles.front() == '_' && has_range('0', '9') && has_range('A', 'Z') &&
             (ranges.size() == 2 ? bracket.folded : ranges.size() == 3 && has_range('a', 'z'))) {
    bracket.kind = zb_reg_type::word;
  } else {
    bracket.kind = zb_reg_type::interval_ascii;
  }
}

}  // namespace

zb_reg_errcode_t optimise_tree(zb_regex_element& root) {
  Optimiser optimiser;
  // Called directly, not through optimise, so a root with one child isn't unwrapped and the
  // caller's reference stays good.
  optimiser.sequence(root);
  return optimiser.error();
}
