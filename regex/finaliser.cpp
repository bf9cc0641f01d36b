#include "regex/finaliser.h"

#include <algorithm>

#include "regex/edges.h"

namespace {

void note_few_starts(zb_regex_element& element) {
  uint32_t count = 0;
  for (uint32_t c = 0; c < 256; ++c)
    if (element.starts.has(static_cast<uint8_t>(c)) && count++ < element.few_starts.size())
      std::fill(element.few_starts.begin() + count - 1, element.few_starts.end(), static_cast<uint8_t>(c));
  element.starts_are_few = count && count <= element.few_starts.size();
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
  element.head = element.literal_head();
  for (const ElementPtr& child : element.children) element.wide = element.wide || child->wide;
  element.starts = starts_of(element);
  if (element.pivot) note_few_starts(element);
  element.literal_heads =
      element.dispatch && element.pivot && element.children.size() <= max_literal_heads &&
      std::all_of(element.children.begin(), element.children.end(),
                  [](const ElementPtr& child) { return child->literal_head() != nullptr; });
  element.one_byte = element.min_len == 1 && element.max_len == 1 && !element.wide;
  element.min_len = saturated_product(element.min, element.min_len);
  element.max_len = saturated_product(element.max, element.max_len);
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
  element.passed = passed_by(element);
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
    if (child.min_len) follows = {};
    follows |= child.starts;
    followed = followed || child.min_len;
  }
}

// The cheapest child to look for, the first of equal ones.
uint32_t choose_pivot(const zb_regex_element& root) {
  uint32_t pivot = 0;
  float best = -1.0f;
  for (uint32_t i = 0; i < root.children.size(); ++i) {
    const zb_regex_element& child = *root.children[i];
    if (child.weight == -1.0f || child.min == 0 || (best != -1.0f && child.weight >= best)) continue;
    best = child.weight;
    pivot = i;
  }
  return pivot;
}

// Whether each occurrence takes a byte or stands at the start of the text.
bool is_edge(const zb_regex_element& element) {
  if (element.min == 0) return false;
  if (element.kind == zb_reg_type::alt)
    return std::all_of(element.children.begin(), element.children.end(),
                       [](const ElementPtr& alternative) { return is_edge(*alternative); });
  return element.min_len != 0 || element.kind == zb_reg_type::start_line;
}

}  // namespace

void finalise_pattern(zb_regex& re) {
  zb_regex_element& root = *re.root;
  const auto& children = root.children;
  const auto is_anchor = [](const zb_regex_element& e, zb_reg_type kind) { return e.kind == kind && e.min; };
  re.anchored_start = is_anchor(*children.front(), zb_reg_type::start_line);
  re.first = re.anchored_start && children.size() > 1 ? children[1].get() : nullptr;
  const zb_regex_element& last = *children.back();
  const bool is_literal = children.size() == 1u + re.anchored_start && last.is_byte_literal() &&
                          !last.repeats() && re.group_count == 1;
  re.literal = is_literal ? &last : nullptr;
  re.anchored_end = is_anchor(*children.back(), zb_reg_type::end_line);

  // What a back-reference repeats must have matched before it.
  re.pivot_index = re.has_backref ? 0 : choose_pivot(root);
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
    re.has_before = is_edge(*children[i]);
    re.at_start = children[i]->min_len == 0;
  }
  link(root, nullptr, nullptr);
}
