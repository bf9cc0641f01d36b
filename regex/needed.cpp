/*
 * Collects lower-case literals of which at least one must stand, in some case, in whatever the
 * pattern matches; an empty list means that none is known and rules nothing out.
 */
#include "regex/needed.h"

#include <algorithm>

#include "core/ascii.h"
#include "regex/element.h"

namespace {

using Literals = std::vector<std::string>;
constexpr size_t max_literals = 256;

size_t shortest(const Literals& literals) {
  size_t length = literals.empty() ? 0 : literals.front().size();
  for (const std::string& literal : literals) length = std::min(length, literal.size());
  return length;
}

Literals needed_by(const zb_regex_element& element) {
  if (element.min == 0) return {};
  Literals literals;
  if (element.is_byte_literal()) {
    literals.push_back(element.bytes);
    for (char& c : literals.front()) c = toLower(c);
  } else if (element.kind == zb_reg_type::subexp) {
    // One child's list is enough, and the one whose shortest literal is longest wins: {total} with
    // 5 beats {mg, gram} with 2.
    for (const ElementPtr& child : element.children)
      if (Literals found = needed_by(*child); shortest(found) > shortest(literals))
        literals = std::move(found);
  } else if (element.kind == zb_reg_type::alt) {
    for (const ElementPtr& child : element.children) {
      const Literals found = needed_by(*child);
      // A match could go through an alternative without literals, so one such alternative empties
      // the whole list.
      if (found.empty() || literals.size() + found.size() > max_literals) return {};
      literals.insert(literals.end(), found.begin(), found.end());
    }
  }
  return literals;
}

}  // namespace

std::vector<std::string> needed_literals(const zb_regex& re) {
  return re.compiled && re.root ? needed_by(*re.root) : Literals{};
}
