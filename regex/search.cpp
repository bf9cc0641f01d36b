#include "regex/search.h"

#include <algorithm>
#include <vector>

#include "regex/bracket.h"
#include "regex/character.h"
#include "regex/element.h"
#include "regex/finder.h"
#include "regex/scan.h"
#include "regex/undo_stack.h"

namespace {

using Element = zb_regex_element;
using Code = zb_reg_errcode_t;

constexpr uint32_t max_failures = 1000;

// Work is counted in bytes passed over in a simple loop, about a nanosecond each; a step with calls and
// choices takes some thirty times as long.
constexpr int64_t least_work = 20'000'000;
constexpr int64_t work_per_byte = 700;
constexpr uint32_t step = 32;

// Every operation exists in both directions. Rightwards a position is where a match begins and then where it
// ends, leftwards the other way round.
enum class Dir { right, left };

template <Dir D>
uint32_t ahead(uint32_t pos, uint32_t width) {
  return D == Dir::right ? pos + width : pos - width;
}
template <Dir D>
uint32_t back(uint32_t pos, uint32_t width) {
  return D == Dir::right ? pos - width : pos + width;
}

class Search {
 public:
  Search(const zb_regex& re, const uint8_t* text, uint32_t len, zb_regmatch_t* pairs)
      : re_(re),
        text_(text),
        len_(len),
        pairs_(pairs),
        work_(least_work + work_per_byte * len),
        finder_(re, text, len, work_) {}

  Code from_end();
  Code forward();

 private:
  // An element with its repetitions. `match` tries its first way of matching at pos: OK, or NOMATCH with all
  // as it was. `backtrack`, on an element whose match is in force with everything after it undone, looks for
  // its next way: OK, or NOMATCH with the element undone. With undo_only it only undoes itself; a pivot
  // element then still moves on to its next place. Any other answer ends the search.
  template <Dir D>
  Code match(const Element& e, uint32_t& pos);
  template <Dir D>
  Code backtrack(const Element& e, uint32_t& pos, bool undo_only);

  // The same for one occurrence, recording its group and looking for the pivot.
  template <Dir D>
  Code match_one(const Element& e, uint32_t& pos);
  template <Dir D>
  Code backtrack_one(const Element& e, uint32_t& pos, bool undo_only);

  // The same for what the kind itself matches.
  template <Dir D>
  Code take(const Element& e, uint32_t& pos);
  template <Dir D>
  Code give_back(const Element& e, uint32_t& pos, bool undo_only);

  template <Dir D>
  void give_back_character(const Element& e, uint32_t& pos) {
    pos = back<D>(pos, e.wide && last_byte<D>(pos) >= 0x80 ? stack_.pop() : 1);
  }

  // The first place at or after pos where one occurrence matches.
  Code find(const Element& e, uint32_t& pos);

  static constexpr uint32_t none = 0xFFFFFFFF;
  // Bytes that one occurrence of an atom takes at pos, or none.
  template <Dir D>
  uint32_t width(const Element& e, uint32_t pos);
  template <Dir D>
  uint32_t string_width(const Element& e, uint32_t pos) const;
  uint32_t backref_width(const Element& e, uint32_t pos);

  // Whether the element, or the next one when it is optional, may begin at pos (leftwards: end there).
  template <Dir D>
  bool can_begin(const Element& e, uint32_t pos);

  // Whether what stands after the element surely fails at pos.
  bool cannot_follow(const Element& e, uint32_t pos) const {
    return e.followed && (pos == len_ || !e.follows.has(text_[pos]));
  }
  template <Dir D>
  uint32_t run_length(const Element& e, uint32_t pos, uint32_t limit) const;
  template <Dir D>
  Code repeat(const Element& e, uint32_t& pos, uint32_t& n, uint32_t limit);
  template <Dir D>
  Code unrepeat(const Element& e, uint32_t& pos, uint32_t& n, bool undo_only);
  template <Dir D>
  Code backtrack_repeated(const Element& e, uint32_t& pos, bool undo_only);
  void skip_run(const Element& e, uint32_t end, uint32_t n);

  // A run of a sequence's children, in the direction's order.
  template <Dir D>
  struct Run {
    const ElementPtr* first;
    uint32_t count;
    const Element& operator[](uint32_t i) const { return *first[D == Dir::right ? i : count - 1 - i]; }
  };
  template <Dir D>
  static Run<D> all(const Element& e) {
    return {e.children.data(), static_cast<uint32_t>(e.children.size())};
  }
  template <Dir D>
  Code match_run(Run<D> run, uint32_t& pos) {
    return settle(run, pos, 0, false, false);
  }
  template <Dir D>
  Code backtrack_run(Run<D> run, uint32_t& pos, bool undo_only) {
    return settle(run, pos, run.count, true, undo_only);
  }
  template <Dir D>
  Code settle(Run<D> run, uint32_t& pos, uint32_t i, bool retreat, bool undo_only);

  template <Dir D>
  Code match_alternative(const Element& e, uint32_t& pos, uint32_t i);

  Code held(uint32_t word) { return stack_.push(word) ? ZB_REG_OK : ZB_REG_MEMORY; }
  bool fails_too_often() { return ++failures_ > max_failures || !spend(step); }
  bool spend(uint64_t work) { return (work_ -= static_cast<int64_t>(work)) >= 0; }
  bool records(const Element& e) const { return pairs_ && e.group != -1; }
  // The byte next to pos in what was matched last.
  template <Dir D>
  uint8_t last_byte(uint32_t pos) const {
    return text_[D == Dir::right ? pos - 1 : pos];
  }

  const zb_regex& re_;
  const uint8_t* const text_;
  const uint32_t len_;
  zb_regmatch_t* const pairs_;  // null: nobody asks for them
  int64_t work_;                // left to do
  zb_regex_finder finder_;
  zb_regex_stack stack_;
  uint32_t pass_ = 0;       // matches of pivot elements in force; at 0 the next one is looked for
  uint32_t pivot_pos_ = 0;  // the pivot's current place
  uint32_t failures_ = 0;
  bool no_backtrack_ = false;  // the leftward pass over ^...$: elements with a choice give up
};

// ---- Atoms

template <Dir D>
uint32_t Search::width(const Element& e, uint32_t pos) {
  if (e.one_byte) {
    if (pos == (D == Dir::right ? len_ : 0)) return none;
    return e.starts.has(text_[D == Dir::right ? pos : pos - 1]) ? 1 : none;
  }
  switch (e.kind) {
    case zb_reg_type::characters_ascii:
    case zb_reg_type::characters_utf8:
      return string_width<D>(e, pos);
    case zb_reg_type::start_line:
      return pos == 0 ? 0 : none;
    case zb_reg_type::end_line:
      return pos == len_ ? 0 : none;
    case zb_reg_type::backref:
      return backref_width(e, pos);
    default:
      break;
  }
  if (pos == (D == Dir::right ? len_ : 0)) return none;
  const uint8_t b = text_[D == Dir::right ? pos : pos - 1];
  if (b < 0x80) return e.starts.has(b) ? 1 : none;
  const auto c = D == Dir::right ? character_at(text_, pos, len_) : character_before(text_, pos);
  if (e.kind == zb_reg_type::any_character) return c.length;
  if (e.kind == zb_reg_type::interval_utf8) return bracket_matches(e, c.value) ? c.length : none;
  const uint32_t wanted = e.points.front();
  if ((e.folded ? fold(c.value) : c.value) == wanted) return c.length;
  return (e.folded ? fold(b) : b) == wanted ? 1 : none;
}

template <Dir D>
uint32_t Search::string_width(const Element& e, uint32_t pos) const {
  const uint32_t room = D == Dir::right ? len_ - pos : pos;
  if (e.kind == zb_reg_type::characters_ascii) {
    const auto size = static_cast<uint32_t>(e.bytes.size());
    if (room < size) return none;
    return literal_at(text_ + (D == Dir::right ? pos : pos - size), e.bytes, e.folded) ? size : none;
  }
  const auto count = static_cast<uint32_t>(e.points.size());
  if (room < count) return none;
  uint32_t p = pos;
  for (uint32_t i = 0; i < count; ++i) {
    if (p == (D == Dir::right ? len_ : 0)) return none;
    const auto c = D == Dir::right ? character_at(text_, p, len_) : character_before(text_, p);
    if ((e.folded ? fold(c.value) : c.value) != e.points[D == Dir::right ? i : count - 1 - i]) return none;
    p = ahead<D>(p, c.length);
  }
  return D == Dir::right ? p - pos : pos - p;
}

uint32_t Search::backref_width(const Element& e, uint32_t pos) {
  if (!pairs_ || pairs_[e.ref_group].end == -1) return none;
  auto from = static_cast<uint32_t>(pairs_[e.ref_group].start);
  const auto to = static_cast<uint32_t>(pairs_[e.ref_group].end);
  uint32_t p = pos;
  while (from < to) {
    if (p == len_) return none;
    const auto captured = character_at(text_, from, to);
    const auto c = character_at(text_, p, len_);
    spend(2);
    if (e.folded ? fold(captured.value) != fold(c.value) : captured.value != c.value) return none;
    from += captured.length;
    p += c.length;
  }
  return p - pos;
}

template <Dir D>
Code Search::take(const Element& e, uint32_t& pos) {
  if (e.kind == zb_reg_type::subexp) return match_run(all<D>(e), pos);
  if (e.kind == zb_reg_type::alt) {
    if (D == Dir::left && no_backtrack_) return ZB_REG_ABANDONED;
    return match_alternative<D>(e, pos, 0);
  }
  if (D == Dir::left && e.kind == zb_reg_type::backref) return ZB_REG_ABANDONED;
  const uint32_t taken = width<D>(e, pos);
  if (taken == none) return ZB_REG_NOMATCH;
  pos = ahead<D>(pos, taken);
  // The width of a character below 0x80 shows when it is given back.
  return e.wide && (!e.is_character() || last_byte<D>(pos) >= 0x80) ? held(taken) : ZB_REG_OK;
}

template <Dir D>
Code Search::give_back(const Element& e, uint32_t& pos, bool undo_only) {
  if (e.kind == zb_reg_type::subexp) return backtrack_run(all<D>(e), pos, undo_only);
  if (e.kind == zb_reg_type::alt) {
    const uint32_t i = stack_.pop();
    const Code r = backtrack<D>(*e.children[i], pos, undo_only);
    if (r == ZB_REG_OK) return held(i);
    if (r != ZB_REG_NOMATCH) return r;
    // An alternative that lost its place in the text leaves the search to the others.
    const bool searches = D == Dir::right && e.leads && pass_ == 0;
    return undo_only && !searches ? ZB_REG_NOMATCH : match_alternative<D>(e, pos, i + 1);
  }
  if (e.is_character()) {
    give_back_character<D>(e, pos);
  } else {
    pos = back<D>(pos, e.wide ? stack_.pop() : static_cast<uint32_t>(e.bytes.size()));
  }
  return ZB_REG_NOMATCH;
}

// ---- Groups

// Goes through a run from child i on; `retreat` begins with asking the children before i for another way.
template <Dir D>
Code Search::settle(Run<D> run, uint32_t& pos, uint32_t i, bool retreat, bool undo_only) {
  for (;;) {
    if (retreat) {
      if (i == 0) return ZB_REG_NOMATCH;
      const Code r = backtrack<D>(run[i - 1], pos, undo_only);
      if (r == ZB_REG_OK) {
        retreat = undo_only = false;
      } else if (r == ZB_REG_NOMATCH) {
        --i;
      } else {
        return r;
      }
    } else {
      if (i == run.count) return ZB_REG_OK;
      if (!spend(step)) return ZB_REG_ABANDONED;
      const Code r = match<D>(run[i], pos);
      if (r == ZB_REG_OK) {
        ++i;
      } else if (r == ZB_REG_NOMATCH && !(D == Dir::left && no_backtrack_)) {
        retreat = true;
      } else {
        return r;
      }
    }
  }
}

// Tries the alternatives from i on.
template <Dir D>
Code Search::match_alternative(const Element& e, uint32_t& pos, uint32_t i) {
  const uint32_t room = D == Dir::right ? len_ - pos : pos;
  const bool searches = D == Dir::right && e.leads && pass_ == 0;
  const bool in_place = D == Dir::right && room && !searches;
  const auto count = static_cast<uint32_t>(e.children.size());
  for (; i < count; ++i) {
    if (!spend(4)) return ZB_REG_ABANDONED;
    const Element& alternative = *e.children[i];
    if (alternative.min_len > room) continue;
    if (in_place && alternative.min_len && !alternative.starts.has(text_[pos])) continue;
    if (searches && alternative.needed && finder_.find_literal(*alternative.needed, pos) == len_) continue;
    const Code r = match<D>(alternative, pos);
    if (r == ZB_REG_OK) return held(i);
    if (r != ZB_REG_NOMATCH) return r;
  }
  return ZB_REG_NOMATCH;
}

// ---- One occurrence

Code Search::find(const Element& e, uint32_t& pos) {
  failures_ = 0;
  if (pos > len_) return ZB_REG_NOMATCH;
  for (uint32_t place = pos;; place = finder_.behind(e, place)) {
    if (!spend(step)) return ZB_REG_ABANDONED;
    if (e.kind == zb_reg_type::end_line) {
      place = len_;
    } else if (e.kind == zb_reg_type::start_line) {
      if (place) return ZB_REG_NOMATCH;
    } else if (e.kind != zb_reg_type::backref && !finder_.next(e, place)) {
      return ZB_REG_NOMATCH;
    }
    uint32_t end = place;
    const Code r = take<Dir::right>(e, end);
    if (r == ZB_REG_OK) {
      pivot_pos_ = place;
      pos = end;
    }
    if (r != ZB_REG_NOMATCH || place == len_) return r;
  }
}

template <Dir D>
Code Search::match_one(const Element& e, uint32_t& pos) {
  const uint32_t entry = pos;
  const bool searches = D == Dir::right && pass_ == 0;
  const Code r = searches && e.pivot ? find(e, pos) : take<D>(e, pos);
  if (r != ZB_REG_OK) return r;
  if (D == Dir::right && e.pivot) ++pass_;
  if (!records(e)) return ZB_REG_OK;

  zb_regmatch_t& pair = pairs_[e.group];
  if (!stack_.push(pair.start) || !stack_.push(pair.end)) return ZB_REG_MEMORY;
  if (D == Dir::right) {
    const uint32_t start = searches && pass_ ? pivot_pos_ : entry;
    pair = {static_cast<int32_t>(start), static_cast<int32_t>(pos)};
    return ZB_REG_OK;
  }
  // Leftwards the last repetition comes first and stays.
  if (pair.end == -1) pair = {static_cast<int32_t>(pos), static_cast<int32_t>(entry)};
  return held(entry);
}

template <Dir D>
Code Search::backtrack_one(const Element& e, uint32_t& pos, bool undo_only) {
  const bool recorded = records(e);
  uint32_t start = pos;
  uint32_t end = pos;
  if (recorded) {
    if (D == Dir::left) end = stack_.pop();
    zb_regmatch_t& pair = pairs_[e.group];
    start = static_cast<uint32_t>(pair.start);
    pair.end = static_cast<int32_t>(stack_.pop());
    pair.start = static_cast<int32_t>(stack_.pop());
  }
  const uint32_t place = pivot_pos_;
  Code r = give_back<D>(e, pos, undo_only);
  if (D == Dir::right && e.pivot && r == ZB_REG_NOMATCH) {
    if (pass_ == 1) {
      // The place itself is given up: on to the next.
      pos = finder_.behind(e, pivot_pos_);
      r = find(e, pos);
    }
    if (r == ZB_REG_NOMATCH && --pass_ == 0) pos = 0;
  }
  if (r != ZB_REG_OK || !recorded) return r;

  zb_regmatch_t& pair = pairs_[e.group];
  if (!stack_.push(pair.start) || !stack_.push(pair.end)) return ZB_REG_MEMORY;
  if (D == Dir::right) {
    if (pivot_pos_ != place) start = pivot_pos_;
    if (e.leads && pass_ == 0) start = 0;
    pair = {static_cast<int32_t>(start), static_cast<int32_t>(pos)};
    return ZB_REG_OK;
  }
  if (pair.end == -1) pair = {static_cast<int32_t>(pos), static_cast<int32_t>(end)};
  return held(end);
}

// ---- Repetition

template <Dir D>
bool Search::can_begin(const Element& e, uint32_t pos) {
  for (const Element* x = &e; x; x = D == Dir::right ? x->next : x->previous) {
    if (!spend(4)) return true;
    bool can = false;
    if (x->kind == zb_reg_type::subexp) {
      can = can_begin<D>(D == Dir::right ? *x->children.front() : *x->children.back(), pos);
    } else if (x->kind == zb_reg_type::alt) {
      can = std::any_of(x->children.begin(), x->children.end(),
                        [&](const ElementPtr& alternative) { return can_begin<D>(*alternative, pos); });
    } else {
      can = x->kind == zb_reg_type::backref || width<D>(*x, pos) != none;
    }
    if (can) return true;
    if (x->min) return false;
  }
  return false;
}

// Bytes from pos on that repeat a character, at most `limit`; wide characters only below 0x80.
template <Dir D>
uint32_t Search::run_length(const Element& e, uint32_t pos, uint32_t limit) const {
  const uint32_t room = std::min(limit, D == Dir::right ? len_ - pos : pos);
  const uint8_t* const text = D == Dir::right ? text_ + pos : text_ + pos - 1;
  const uint8_t highest = e.wide ? 0x7F : 0xFF;
  uint32_t n = 0;
  while (n < room) {
    const uint8_t b = D == Dir::right ? text[n] : *(text - n);
    if (b > highest || !e.starts.has(b)) break;
    ++n;
  }
  return n;
}

// Adds repetitions up to a limit.
template <Dir D>
Code Search::repeat(const Element& e, uint32_t& pos, uint32_t& n, uint32_t limit) {
  const bool runs = e.is_character() && !records(e);
  while (n < limit) {
    if (runs && !(D == Dir::right && e.pivot && pass_ == 0)) {
      const uint32_t length = run_length<D>(e, pos, limit - n);
      pos = ahead<D>(pos, length);
      n += length;
      if (D == Dir::right && e.pivot) pass_ += length;
      if (!spend(length)) return ZB_REG_ABANDONED;
      if (n == limit) break;
      if (!e.wide) return ZB_REG_NOMATCH;
    }
    if (!spend(step)) return ZB_REG_ABANDONED;
    if (const Code r = match_one<D>(e, pos)) return r;
    ++n;
  }
  return ZB_REG_OK;
}

// Gives repetitions back: NOMATCH when all are undone, OK when one matched another way.
template <Dir D>
Code Search::unrepeat(const Element& e, uint32_t& pos, uint32_t& n, bool undo_only) {
  if (n && e.one_byte && !e.holds_children() && !records(e)) {
    // All at once, but for the one that holds the pivot's place.
    const bool seeks = D == Dir::right && e.pivot;
    const uint32_t length = seeks && pass_ == n ? n - 1 : n;
    pos = back<D>(pos, length);
    n -= length;
    if (seeks) pass_ -= length;
  }
  while (n) {
    if (const Code r = backtrack_one<D>(e, pos, undo_only); r != ZB_REG_NOMATCH) return r;
    --n;
  }
  return ZB_REG_NOMATCH;
}

template <Dir D>
Code Search::match(const Element& e, uint32_t& pos) {
  if (!e.repeats()) return match_one<D>(e, pos);
  if (D == Dir::left && no_backtrack_ && e.min != e.max) return ZB_REG_ABANDONED;
  for (uint32_t n = 0;;) {
    Code r = repeat<D>(e, pos, n, e.lazy ? e.min : e.max);
    if (r > ZB_REG_NOMATCH) return r;
    if (n >= e.min) return held(n);
    if (D == Dir::left && no_backtrack_) return ZB_REG_NOMATCH;  // ends the pass
    if (fails_too_often()) return ZB_REG_ABANDONED;
    r = unrepeat<D>(e, pos, n, false);
    if (r != ZB_REG_OK) return r;
  }
}

template <Dir D>
Code Search::backtrack(const Element& e, uint32_t& pos, bool undo_only) {
  return e.repeats() ? backtrack_repeated<D>(e, pos, undo_only) : backtrack_one<D>(e, pos, undo_only);
}

template <Dir D>
Code Search::backtrack_repeated(const Element& e, uint32_t& pos, bool undo_only) {
  uint32_t n = stack_.pop();
  Code r;
  const bool seeks = D == Dir::right && (e.pivot || e.leads);
  if (undo_only && !seeks) return unrepeat<D>(e, pos, n, true);
  if (e.lazy) {
    if (n < e.max && !undo_only) {
      do {
        if (!spend(step)) return ZB_REG_ABANDONED;
        r = match_one<D>(e, pos);
        if (r > ZB_REG_NOMATCH) return r;
        if (r == ZB_REG_OK) ++n;
      } while (r == ZB_REG_OK && n < e.max && D == Dir::right && cannot_follow(e, pos));
      if (r == ZB_REG_OK) return held(n);
    }
  } else if (n > e.min && !undo_only) {
    if (fails_too_often()) return ZB_REG_ABANDONED;
    const Element* const neighbour = D == Dir::right ? e.next : e.previous;
    // The first repetition may hold the pivot's place, and is kept then.
    const bool holds_place = seeks && e.pivot && pass_ == n;
    // Another way of a repetition makes no difference to what follows.
    const bool jumps = !e.holds_children() || (e.one_byte && !re_.has_backref && !(seeks && e.leads));
    const uint32_t end = pos;
    const uint32_t run = n;
    const uint32_t least = holds_place ? std::max(e.min, 1u) : e.min;
    const bool plain = e.is_character() && !records(e);
    // Whether what stands next to the element may match from here.
    const auto fits = [&] {
      spend(2);
      if (D == Dir::right && cannot_follow(e, pos)) return false;
      return !neighbour || can_begin<D>(*neighbour, pos);
    };
    while (n > least) {
      if (plain) {
        give_back_character<D>(e, pos);
        if (D == Dir::right && e.pivot) --pass_;
      } else {
        r = backtrack_one<D>(e, pos, jumps);
        if (r > ZB_REG_NOMATCH) return r;
        if (r == ZB_REG_OK) {
          r = repeat<D>(e, pos, n, e.max);
          return r > ZB_REG_NOMATCH ? r : held(n);
        }
      }
      --n;
      if (!jumps || fits()) return held(n);
    }
    if (!holds_place) return unrepeat<D>(e, pos, n, true);
    if (e.one_byte && !re_.has_backref) skip_run(e, end, run);
  }
  if (n == 0) return ZB_REG_NOMATCH;
  do {
    if (fails_too_often()) return ZB_REG_ABANDONED;
    r = unrepeat<D>(e, pos, n, undo_only);
    if (r > ZB_REG_NOMATCH) return r;
    if (r == ZB_REG_NOMATCH) return seeks && !e.lazy && e.min == 0 ? held(0) : ZB_REG_NOMATCH;
    undo_only = false;
    r = repeat<D>(e, pos, n, e.lazy ? e.min : e.max);
    if (r > ZB_REG_NOMATCH) return r;
  } while (n < e.min);
  return held(n);
}

// What follows the pivot fits nowhere in its run, which now has n bytes: leaves out the places inside, but
// for those from which a run that its maximum cut short could reach further.
void Search::skip_run(const Element& e, uint32_t end, uint32_t n) {
  uint32_t longest = n;
  for (uint32_t p = end; longest < e.max && p < len_ && e.starts.has(text_[p]); ++p) ++longest;
  if (!spend(longest - n)) return;
  if (longest < e.max) {
    pivot_pos_ = end - 1;
  } else if (re_.pivot_index == 0) {
    pivot_pos_ = end - std::max(e.min, 1u);
  }
}

// ---- The whole pattern

// Matches leftwards from the end of the text; a trailing $ already holds there.
Code Search::from_end() {
  Run<Dir::left> run = all<Dir::left>(*re_.root);
  if (run[0].group == -1) --run.count;
  no_backtrack_ = re_.anchored_start;
  uint32_t pos = len_;
  const Code r = match_run(run, pos);
  if (r == ZB_REG_OK && pairs_) pairs_[0] = {static_cast<int32_t>(pos), static_cast<int32_t>(len_)};
  return r;
}

Code Search::forward() {
  const uint32_t pivot_index = re_.pivot_index;
  const Run<Dir::right> children = all<Dir::right>(*re_.root);
  const Element& pivot = children[pivot_index];
  const Run<Dir::left> before{children.first, pivot_index};
  const Run<Dir::right> after{children.first + pivot_index + 1, children.count - pivot_index - 1};

  uint32_t pos = 0;
  if (re_.anchored_start) {
    pass_ = 1;
    const Code r = match_run(children, pos);
    if (r == ZB_REG_OK && pairs_) pairs_[0] = {0, static_cast<int32_t>(pos)};
    return r;
  }
  if (pivot_index && re_.root->needed && finder_.find_literal(*re_.root->needed, 0) == len_)
    return ZB_REG_NOMATCH;
  Code r = match<Dir::right>(pivot, pos);
  while (r == ZB_REG_OK) {
    // What stands before the pivot and what stands after it don't depend on each other.
    uint32_t left = pivot_pos_;
    r = match_run(before, left);
    const bool elsewhere = r == ZB_REG_NOMATCH;
    if (r == ZB_REG_OK) {
      r = match_run(after, pos);
      if (r == ZB_REG_OK) {
        if (!pairs_) return r;
        if (pivot_index == 0) left = pass_ ? pivot_pos_ : 0;
        pairs_[0] = {static_cast<int32_t>(left), static_cast<int32_t>(pos)};
        // Groups that matched nothing before the pivot was found have their place only now.
        for (uint32_t i = 1; i < re_.group_count; ++i) {
          if (pairs_[i].end != -1 && pairs_[i].start < pairs_[0].start)
            pairs_[i] = {pairs_[0].start, pairs_[0].start};
        }
        return r;
      }
      if (r == ZB_REG_NOMATCH) r = backtrack_run(before, left, true);
    }
    if (r != ZB_REG_NOMATCH) return r;
    r = backtrack<Dir::right>(pivot, pos, elsewhere);
  }
  return r;
}

}  // namespace

zb_reg_errcode_t search_text(const zb_regex& re, const uint8_t* text, uint32_t len, uint32_t nmatch,
                             zb_regmatch_t* pmatch) {
  if (!re.compiled || len > INT32_MAX) return ZB_REG_ABANDONED;
  const Element& root = *re.root;
  if (root.min_len > len) return ZB_REG_NOMATCH;
  const bool anchored_both = re.anchored_start && re.anchored_end;
  if (anchored_both && root.max_len < len && !root.wide) return ZB_REG_NOMATCH;
  if (re.anchored_start && root.min_len && !root.starts.has(text[0])) return ZB_REG_NOMATCH;

  constexpr uint32_t inline_pairs = 100;
  zb_regmatch_t few[inline_pairs];
  std::vector<zb_regmatch_t> many;
  zb_regmatch_t* pairs = nullptr;
  if ((nmatch && pmatch) || re.has_backref) {
    if (re.group_count > inline_pairs) many.resize(re.group_count);
    pairs = many.empty() ? few : many.data();
  }
  const auto reset = [&] {
    if (pairs) std::fill_n(pairs, re.group_count, zb_regmatch_t{-1, -1});
  };

  Code r = ZB_REG_ABANDONED;
  reset();
  if (re.anchored_end) r = Search(re, text, len, pairs).from_end();
  if (r == ZB_REG_ABANDONED) {
    reset();
    r = Search(re, text, len, pairs).forward();
  }
  if (r == ZB_REG_OK && pmatch) std::copy_n(pairs, std::min(nmatch, re.group_count), pmatch);
  return r;
}
