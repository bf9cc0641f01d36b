#include "regex/optimiser.h"

#include <algorithm>

#include "regex/bracket.h"
#include "regex/parser.h"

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
    if (!element) continue;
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
    if (captures) return sequence;
    if (!fixed && !child_fixed && sequence->lazy != child.lazy) return sequence;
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
  if (last && (last->repeats() || element->repeats() || last->case_sensitive != element->case_sensitive ||
               last->group != element->group)) {
    last = nullptr;
  }
  const auto joins = [&](zb_reg_type character, zb_reg_type characters) {
    if (!last || (last->kind != character && last->kind != characters)) return false;
    last->kind = characters;
    last->folded = !last->case_sensitive;
    ++last->min_len;
    ++last->max_len;
    parent->min_len = saturated_sum(parent->min_len, 1);
    parent->max_len = saturated_sum(parent->max_len, 1);
    return true;
  };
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

constexpr ByteSet range_set(uint8_t lo, uint8_t hi) {
  ByteSet set;
  for (uint32_t b = lo; b <= hi; ++b) set.add(static_cast<uint8_t>(b));
  return set;
}
constexpr ByteSet operator|(ByteSet a, const ByteSet& b) {
  return a |= b;
}

constexpr ByteSet digits = range_set('0', '9');
constexpr ByteSet spaces = range_set(9, 13) | range_set(' ', ' ');
constexpr ByteSet words = digits | range_set('A', 'Z') | range_set('a', 'z') | range_set('_', '_');
constexpr ByteSet line_breaks = range_set('\r', '\r') | range_set('\n', '\n');
constexpr ByteSet high_bytes = range_set(0x80, 0xFF);

// The bytes that an occurrence can begin with when it isn't empty.
ByteSet starts_of(const zb_regex_element& element) {
  ByteSet set;
  switch (element.kind) {
    case zb_reg_type::subexp:
      for (const ElementPtr& child : element.children) {
        set |= child->starts;
        if (child->min_len) break;
      }
      return set;
    case zb_reg_type::alt:
      for (const ElementPtr& child : element.children) set |= child->starts;
      return set;
    case zb_reg_type::start_line:
    case zb_reg_type::end_line:
      return set;
    case zb_reg_type::backref:
      return ~set;
    case zb_reg_type::character_utf8:
    case zb_reg_type::characters_utf8:
      return high_bytes;
    case zb_reg_type::any_character:
      return ~line_breaks;
    case zb_reg_type::digit:
      set = digits;
      break;
    case zb_reg_type::space:
      set = spaces;
      break;
    case zb_reg_type::word:
      set = words;
      break;
    case zb_reg_type::character_ascii:
    case zb_reg_type::characters_ascii:
    case zb_reg_type::other_character_ascii: {
      const uint8_t b = static_cast<uint8_t>(element.bytes[0]);
      set.add(b);
      if (element.folded && has_case(b)) set.add(b | 0x20);
      break;
    }
    default: {  // classes
      for (const uint32_t c : element.points) {
        if (c < 256) set.add(static_cast<uint8_t>(c));
      }
      for (const zb_regex_range& r : element.ranges) {
        for (uint32_t c = r.lo; c <= r.hi && c < 256; ++c) set.add(static_cast<uint8_t>(c));
      }
      if (element.folded) {
        const ByteSet stored = set;
        set = {};
        for (uint32_t b = 0; b < 256; ++b) {
          if (stored.has(static_cast<uint8_t>(fold(b)))) set.add(static_cast<uint8_t>(b));
        }
      }
    }
  }
  if (!element.positive) set = ~set;
  return element.wide ? set | high_bytes : set;  // wide characters are decided as a whole
}

// Marks the pivot elements: the first child that must occur and the optional ones before it. `pivot` is true
// while they are still to come. Lengths become those of all repetitions together.
void finalise(zb_regex_element& element, bool& pivot) {
  const bool wanted = pivot;
  if (element.kind == zb_reg_type::alt) {
    // Alternatives with known first bytes are looked for together, others one after another.
    bool open = false;
    for (const ElementPtr& alternative : element.children) {
      bool mark = wanted && !element.dispatch;
      finalise(*alternative, mark);
      open = open || mark;
    }
    element.pivot = wanted && element.dispatch;
    element.leads = wanted && !element.dispatch;
    pivot = wanted && (open || element.min == 0);
  } else if (element.kind == zb_reg_type::subexp) {
    for (const ElementPtr& child : element.children) finalise(*child, pivot);
    element.leads = wanted;
    pivot = wanted && (pivot || element.min == 0);
  } else {
    element.pivot = wanted;
    pivot = wanted && element.min == 0;
  }
  for (const ElementPtr& child : element.children) element.wide = element.wide || child->wide;
  element.starts = starts_of(element);
  element.literal_heads =
      element.dispatch && element.pivot && element.children.size() <= max_literal_heads &&
      std::all_of(element.children.begin(), element.children.end(),
                  [](const ElementPtr& child) { return child->literal_head() != nullptr; });
  element.one_byte = element.min_len == 1 && element.max_len == 1 && !element.wide;
  element.min_len = saturated_product(element.min, element.min_len);
  element.max_len = saturated_product(element.max, element.max_len);
}

// The bytes that what the element matches can end with when it isn't empty.
ByteSet ends_of(const zb_regex_element& element) {
  ByteSet set;
  switch (element.kind) {
    case zb_reg_type::subexp:
      for (size_t i = element.children.size(); i-- > 0;) {
        set |= ends_of(*element.children[i]);
        if (element.children[i]->min_len) break;
      }
      return set;
    case zb_reg_type::alt:
      for (const ElementPtr& child : element.children) set |= ends_of(*child);
      return set;
    case zb_reg_type::characters_ascii: {
      const uint8_t b = static_cast<uint8_t>(element.bytes.back());
      set.add(b);
      if (element.folded && has_case(b)) set.add(b | 0x20);
      return set;
    }
    case zb_reg_type::characters_utf8:
      return ~set;
    default:
      return element.starts;
  }
}

// Notes for `whole` the longest literal, the pivot aside, that every match of the sequence holds; `before` is
// the most bytes that can stand before the sequence.
void find_needed(const zb_regex_element& sequence, uint32_t before, zb_regex_element& whole) {
  for (const ElementPtr& child : sequence.children) {
    if (child->min && child->kind == zb_reg_type::subexp) find_needed(*child, before, whole);
    if (child->min && child->is_byte_literal() && !child->pivot &&
        (!whole.needed || child->bytes.size() > whole.needed->bytes.size())) {
      whole.needed = child.get();
      whole.needed_after = before;
    }
    before = child->wide ? unbounded : saturated_sum(before, child->max_len);
  }
}

void set_needed(zb_regex_element& whole) {
  if (whole.kind != zb_reg_type::subexp || whole.min == 0) return;
  find_needed(whole, 0, whole);
}

void set_needed_by_alternatives(const zb_regex_element& element) {
  for (const ElementPtr& child : element.children) {
    if (element.kind == zb_reg_type::alt && element.leads) set_needed(*child);
    if (child->leads) set_needed_by_alternatives(*child);
  }
}

// Tells every element its neighbours and what can follow it. A group that is repeated keeps its neighbours
// from its children.
void link(zb_regex_element& element, zb_regex_element* previous, zb_regex_element* next) {
  element.previous = previous;
  element.next = next;
  ByteSet follows = element.follows;
  bool followed = element.followed;
  if (element.max != 1) {
    previous = next = nullptr;
    follows |= element.starts;
  }
  const auto& children = element.children;
  const bool sequence = element.kind == zb_reg_type::subexp;
  for (size_t i = children.size(); i-- > 0;) {
    zb_regex_element& child = *children[i];
    child.follows = follows;
    child.followed = followed;
    link(child, sequence && i ? children[i - 1].get() : previous,
         sequence && i + 1 < children.size() ? children[i + 1].get() : next);
    if (!sequence) continue;
    follows = child.min_len ? child.starts : follows | child.starts;
    followed = followed || child.min_len;
  }
}

}  // namespace

zb_reg_errcode_t optimise_pattern(zb_regex& re) {
  Optimiser optimiser;
  zb_regex_element& root = *re.root;
  optimiser.sequence(root);
  if (optimiser.error() != ZB_REG_OK) return optimiser.error();

  const auto& children = root.children;
  const auto is_anchor = [](const zb_regex_element& e, zb_reg_type kind) { return e.kind == kind && e.min; };
  re.anchored_start = is_anchor(*children.front(), zb_reg_type::start_line);
  re.anchored_end = is_anchor(*children.back(), zb_reg_type::end_line);

  re.pivot_index = 0;
  if (!re.has_backref) {
    float best = -1.0f;
    for (uint32_t i = 0; i < children.size(); ++i) {
      const zb_regex_element& child = *children[i];
      if (child.weight == -1.0f || child.min == 0 || (best != -1.0f && child.weight >= best)) continue;
      best = child.weight;
      re.pivot_index = i;
    }
  }
  bool pivot = false;
  for (uint32_t i = 0; i < children.size(); ++i) {
    if (i == re.pivot_index) pivot = true;
    finalise(*children[i], pivot);
    root.wide = root.wide || children[i]->wide;
  }
  root.starts = starts_of(root);
  set_needed(root);
  set_needed_by_alternatives(root);
  for (uint32_t i = re.pivot_index; i-- > 0 && !re.has_before;) {
    re.before |= ends_of(*children[i]);
    re.has_before = children[i]->min_len != 0;
  }
  link(root, nullptr, nullptr);
  return ZB_REG_OK;
}
