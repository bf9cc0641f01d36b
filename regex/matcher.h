// Matches the elements of a pattern at places of a text, and finds their other ways of matching when what
// stands next to them fails.
//
// Where a match may begin anywhere, a search starts from its pivot, the child of the pattern that is rarest.
// For example, that of `[a-z]+ \d+ (mg|g)` is the first blank. In "buy 20 kg or 300 mg" it is found behind
// "buy", which fits leftwards; rightwards "20 " fits, but not "kg". So all of this is undone, the pivot moves
// on to the blank behind "or", and the match is "or 300 mg".
//
// Those elements of the pivot that its match can begin with are marked `pivot`: a, b and c of `(a|b)?c`. The
// first of them that matches takes a place in the text, the next ones follow it like any other element.
// `placed_` counts those that are matched now:
// - At 0 the next one takes a place, `place_`: it is looked for from the given position on.
// - At 1 that one can't just be undone: it moves on to its next place, and fails only at the end of the text.
// - Above 1 a pivot element is undone like any other.
// What holds pivot elements is marked `leads`. Even when it is only to be undone it tries its other
// alternatives, and fewer repetitions, since each may have a place further on. While it matches nothing there
// is no place yet, and its match begins at 0 until what follows takes one. With placed_ at 1 from the start
// nothing is looked for, as for patterns that begin with ^. Leftwards there is no pivot.
#pragma once

#include <algorithm>
#include <cstdint>

#include "regex/atom.h"
#include "regex/element.h"
#include "regex/finder.h"
#include "regex/undo_stack.h"
#include "regex/zb_regex.h"

class zb_regex_matcher {
 public:
  using Element = zb_regex_element;
  using Code = zb_reg_errcode_t;

  // `pairs` has one for each group, or is null when nobody asks for them.
  zb_regex_matcher(const zb_regex& re, const uint8_t* text, uint32_t len, zb_regmatch_t* pairs)
      : re_(re), text_(text), len_(len), pairs_(pairs), finder_(re, text, len, work_) {}

  // The match begins where matching begins: no pivot is looked for.
  void stay_in_place() { placed_ = 1; }
  // To be called before each search of the text. After one `guessed` tells whether it may have missed a
  // match. A thorough one misses none, and has only the work that the last one left.
  void begin(bool thorough) {
    if (!thorough) {
      owed();
      const int64_t work = free_work + free_per_byte * len_;
      granted_ += work - work_;
      work_ = work;
      may_take_ = true;
      guessed_ = false;
    }
    thorough_ = thorough;
    no_backtrack_ = false;
    placed_ = place_ = 0;
    stack_.clear();
  }
  bool guessed() const { return guessed_; }
  // What all searches cost together, and how much of it wasn't free.
  uint64_t spent() const { return static_cast<uint64_t>(granted_ - work_); }
  uint64_t owed() {
    owed_ += static_cast<uint64_t>(taken_ - std::clamp<int64_t>(work_, 0, taken_));
    taken_ = 0;
    return owed_;
  }
  // Elements with a choice give up, which answers ABANDONED.
  void refuse_choices() { no_backtrack_ = true; }

  // An element with its repetitions. `match` tries its first way of matching at pos: OK, or NOMATCH with all
  // as it was. `backtrack`, on an element whose match is in force with everything after it undone, looks for
  // its next way: OK, or NOMATCH with the element undone. With undo_only it only undoes itself; a pivot
  // element then still moves on to its next place. Any other answer ends the search.
  template <Dir D>
  Code match(const Element& e, uint32_t& pos);
  template <Dir D>
  Code backtrack(const Element& e, uint32_t& pos, bool undo_only);

  // The same for a run of a sequence's children, in the direction's order.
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

  // Where the pivot stands; 0 while no pivot element had to match anything.
  uint32_t place() const { return placed_ ? place_ : 0; }
  bool text_has(const Element& literal) { return finder_.find_literal(literal, 0) != len_; }

 private:
  // Work is counted in bytes passed over in a simple loop, about a nanosecond each; a step with calls and
  // choices takes some thirty times as long.
  static constexpr int64_t least_work = 20'000'000;
  static constexpr int64_t work_per_byte = 700;
  static constexpr int64_t free_work = 100'000;
  static constexpr int64_t free_per_byte = 32;
  static constexpr uint32_t step = 32;

  // `match` and `backtrack` for one occurrence, recording its group and looking for the pivot.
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
  uint32_t backref_width(const Element& e, uint32_t pos);

  template <Dir D>
  Code settle(Run<D> run, uint32_t& pos, uint32_t i, bool retreat, bool undo_only);
  template <Dir D>
  Code match_alternative(const Element& e, uint32_t& pos, uint32_t i);

  // The first place at or after pos where one occurrence matches.
  Code find(const Element& e, uint32_t& pos);

  // Whether the element, or the next one when it is optional, may begin at pos (leftwards: end there). At the
  // end of a repeated group its next repetition might, or what follows it: a guess says no, which spares most
  // searches much work.
  template <Dir D>
  bool can_begin(const Element& e, uint32_t pos);
  // Whether the element's known beginning stands at pos.
  bool opens(const Element& e, uint32_t pos) const { return ::opens(e, text_ + pos, len_ - pos); }
  // Whether what stands after the element surely fails at pos.
  bool cannot_follow(const Element& e, uint32_t pos) const {
    return e.followed && (pos == len_ || !e.follows.has(text_[pos]));
  }

  template <Dir D>
  Code repeat(const Element& e, uint32_t& pos, uint32_t& n, uint32_t limit);
  template <Dir D>
  Code unrepeat(const Element& e, uint32_t& pos, uint32_t& n, bool undo_only);
  template <Dir D>
  Code lengthen(const Element& e, uint32_t& pos, uint32_t& n);
  template <Dir D>
  Code shorten(const Element& e, uint32_t& pos, uint32_t& n);
  template <Dir D>
  Code backtrack_repeated(const Element& e, uint32_t& pos, bool undo_only);
  void skip_run(const Element& e, uint32_t end, uint32_t n);

  Code held(uint32_t word) { return stack_.push(word) ? ZB_REG_OK : ZB_REG_MEMORY; }
  bool fails_too_often() { return ++failures_ > max_failures || !spend(step); }
  bool spend(uint64_t work) { return (work_ -= static_cast<int64_t>(work)) >= 0 || take_more(); }
  bool take_more();
  bool records(const Element& e) const { return pairs_ && e.group != -1; }
  // The byte next to pos in what was matched last.
  template <Dir D>
  uint8_t last_byte(uint32_t pos) const {
    return text_[D == Dir::right ? pos - 1 : pos];
  }

  static constexpr uint32_t max_failures = 1000;

  const zb_regex& re_;
  const uint8_t* const text_;
  const uint32_t len_;
  zb_regmatch_t* const pairs_;
  int64_t work_ = 0;  // left to do
  int64_t granted_ = 0;
  int64_t taken_ = 0;  // of that, what isn't free
  uint64_t owed_ = 0;
  bool may_take_ = false;
  zb_regex_finder finder_;
  zb_regex_stack stack_;
  uint32_t placed_ = 0;  // pivot elements that are matched now
  uint32_t place_ = 0;   // where the first of them stands
  uint32_t failures_ = 0;
  bool no_backtrack_ = false;
  bool thorough_ = false;
  bool guessed_ = false;
};
