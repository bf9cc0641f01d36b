/*
 * Puts elements into sequences and alternations and keeps the parent's lengths in step. Children
 * are owned by their parent and move in and out as unique pointers. Lengths are still those of one
 * occurrence here, so each is multiplied by the child's counts: a{2,5} adds 2 and 5 to a sequence.
 */
#include "regex/element.h"

#include <algorithm>

void append_element(zb_regex_element& sequence, ElementPtr element) {
  sequence.min_len = saturated_sum(sequence.min_len, saturated_product(element->min, element->min_len));
  sequence.max_len = saturated_sum(sequence.max_len, saturated_product(element->max, element->max_len));
  sequence.children.push_back(std::move(element));
}

ElementPtr remove_last_element(zb_regex_element& sequence) {
  if (sequence.children.empty()) return nullptr;
  ElementPtr element = std::move(sequence.children.back());
  sequence.children.pop_back();
  // The counts must still be those the element was appended with, or the subtraction takes off a
  // different amount.
  sequence.min_len -= saturated_product(element->min, element->min_len);
  sequence.max_len -= saturated_product(element->max, element->max_len);
  return element;
}

void add_alternative(zb_regex_element& alternation, ElementPtr element) {
  // A plain nested alternation is dissolved into its parent. One that records a group or repeats
  // must stay whole.
  if (element->kind == zb_reg_type::alt && element->group == -1 && !element->repeats()) {
    for (ElementPtr& alternative : element->children) add_alternative(alternation, std::move(alternative));
    return;
  }
  const uint32_t min_len = saturated_product(element->min, element->min_len);
  const uint32_t max_len = saturated_product(element->max, element->max_len);
  // An optional alternative can match nothing, so no first byte is certain.
  const uint8_t first_byte = element->min ? element->first_byte : 0;
  // The first alternative sets the values outright, since a minimum taken against the initial 0
  // would stay 0.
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
  // Different first bytes are fine for dispatch, a missing one isn't. The flag is only ever
  // cleared here.
  if (!first_byte || element->case_sensitive != alternation.case_sensitive) alternation.dispatch = false;
  alternation.children.push_back(std::move(element));
}
