#include "regex/finder.h"

#include <algorithm>

#include "regex/character.h"
#include "regex/scan.h"

bool zb_regex_finder::next(const zb_regex_element& element, uint32_t& pos) {
  // After an occurrence of one length what follows must fit at once.
  const uint32_t length = element.one_byte ? 1 : static_cast<uint32_t>(element.bytes.size());
  const bool check_next = element.max == 1 && length && element.followed;
  for (;; pos = behind(element, pos)) {
    uint32_t start;
    do {
      start = pos = next_start(element, pos);
      if (pos == len_ || !reach_needed(element, pos)) return false;
    } while (pos != start);
    if (re_.has_before && !(pos == 0 ? re_.at_start : re_.before.has(text_[pos - 1]))) continue;
    if (check_next && (pos + length >= len_ || !element.follows.has(text_[pos + length]))) continue;
    return true;
  }
}

uint32_t zb_regex_finder::behind(const zb_regex_element& element, uint32_t pos) const {
  const bool characters = element.wide && !element.holds_children();
  return pos + (characters && pos < len_ ? character_at(text_, pos, len_).length : 1);
}

uint32_t zb_regex_finder::next_start(const zb_regex_element& element, uint32_t pos) {
  constexpr uint32_t long_text = 48;  // worth a scan for every alternative
  if (element.is_byte_literal()) return find_literal(element, pos);
  if (element.literal_heads && len_ - pos >= long_text) return next_head(element, pos);
  const uint32_t found = element.one_byte && element.min > 1
                             ? scan_run(text_, pos, len_, element.starts, element.min)
                         : element.starts_are_few ? scan_four(text_, pos, len_, element.few_starts)
                                                  : scan_set(text_, pos, len_, element.starts);
  work_ -= found - pos;
  return found;
}

// A match that begins with the pivot holds the needed literal, and within reach of its start. A run is
// entered at its first byte all the same: which of its places match depends on that.
bool zb_regex_finder::reach_needed(const zb_regex_element& element, uint32_t& pos) {
  const zb_regex_element& root = *re_.root;
  if (!root.needed || re_.pivot_index != 0) return true;
  if (pos < needed_from_ || pos > needed_at_) {
    needed_from_ = pos;
    needed_at_ = find_literal(*root.needed, pos);
  }
  if (needed_at_ == len_) return false;
  if (element.max == 1 && needed_at_ - pos > root.needed_after) pos = needed_at_ - root.needed_after;
  return true;
}

uint32_t zb_regex_finder::next_head(const zb_regex_element& alternation, uint32_t pos) {
  const size_t count = alternation.children.size();
  if (heads_of_ != &alternation || pos < heads_from_) {
    heads_of_ = &alternation;
    heads_from_ = pos;
    std::fill_n(heads_, count, pos);
  }
  // None is looked for much further than the nearest: an absent one would cost each search the whole text.
  for (uint32_t window = 1024;; window *= 2) {
    const uint32_t stop = len_ - pos > window ? pos + window : len_;
    uint32_t nearest = stop;
    for (size_t i = 0; i < count; ++i) {
      if (heads_[i] >= nearest) continue;
      const zb_regex_element& literal = *alternation.children[i]->literal_head();
      const auto end = static_cast<uint32_t>(std::min<uint64_t>(len_, nearest + literal.bytes.size() - 1));
      const uint32_t found = find_literal(literal, std::max(heads_[i], pos), end);
      nearest = heads_[i] = std::min(found, nearest);
    }
    if (nearest < stop || stop == len_) return nearest;
  }
}

uint32_t zb_regex_finder::find_literal(const zb_regex_element& literal, uint32_t pos, uint32_t end) {
  uint64_t steps = 0;
  const uint32_t found = scan_literal(text_, pos, end, literal.bytes, literal.folded, steps);
  work_ -= static_cast<int64_t>(steps + (found - pos) / 16);
  return found;
}
