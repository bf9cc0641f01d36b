/*
 * Walks the element tree over the text in either direction and, when a later element fails, goes
 * back through the earlier ones for another way. Repetitions call the code for one occurrence,
 * which calls that for the kind; groups and alternatives lead from there back to the elements
 * inside. What is needed to undo a match lies on stack_, so words must be popped in exactly the
 * reverse order of pushing, and elements undone last to first. Loops pay through spend, and once
 * the work runs out ABANDONED ends the search.
 */
#include "regex/matcher.h"

#include <algorithm>
#include <utility>

#include "core/purse.h"
#include "regex/character.h"

using Code = zb_reg_errcode_t;

// Up to the limit of a search, or one more than the purse has: paying for it then ends all work. That takes
// many searches, however long the text: some patterns are hard for each, for which the mail isn't to blame.
bool zb_regex_matcher::take_more() {
  // Takes at most once after each begin that isn't thorough. work_ is already below zero here, so
  // even a grant can be too small.
  if (!std::exchange(may_take_, false)) return false;
  const int64_t for_bytes = Purse::isForText() ? 0 : (work_per_byte - free_per_byte) * len_;
  const int64_t most = least_work - free_work + for_bytes;
  // Subtracting before the minimum and adding after it keeps a huge room from wrapping round. With
  // 500 in the purse, 501 are taken.
  taken_ = static_cast<int64_t>(std::min(static_cast<uint64_t>(most) - 1, Purse::room())) + 1;
  granted_ += taken_;
  work_ += taken_;
  return work_ >= 0;
}

// ---- Atoms

uint32_t zb_regex_matcher::backref_width(const Element& e, uint32_t pos) {
  // A group that is unset fails, while one that captured nothing gives width 0.
  if (!pairs_ || pairs_[e.ref_group].end == -1) return no_width;
  auto from = static_cast<uint32_t>(pairs_[e.ref_group].start);
  const auto to = static_cast<uint32_t>(pairs_[e.ref_group].end);
  uint32_t p = pos;
  while (from < to) {
    if (p == len_) return no_width;
    const auto captured = character_at(text_, from, to);
    const auto c = character_at(text_, p, len_);
    spend(2);
    if (e.folded ? fold(captured.value) != fold(c.value) : captured.value != c.value) return no_width;
    from += captured.length;
    p += c.length;
  }
  // Counted in the text, not in the group: characters that are equal when folded can differ in
  // length.
  return p - pos;
}

template <Dir D>
Code zb_regex_matcher::take(const Element& e, uint32_t& pos) {
  if (e.kind == zb_reg_type::subexp) return match_run(all<D>(e), pos);
  if (e.kind == zb_reg_type::alt) {
    if (D == Dir::left && no_backtrack_) return ZB_REG_ABANDONED;
    return match_alternative<D>(e, pos, 0);
  }
  // Leftwards the group referred to stands further on and hasn't been matched yet, so there is
  // nothing to compare with.
  if (D == Dir::left && e.kind == zb_reg_type::backref) return ZB_REG_ABANDONED;
  const uint32_t taken =
      e.kind == zb_reg_type::backref ? backref_width(e, pos) : atom_width<D>(e, text_, len_, pos);
  if (taken == no_width) return ZB_REG_NOMATCH;
  pos = ahead<D>(pos, taken);
  // The width of a character below 0x80 shows when it is given back.
  return e.wide && (!e.is_character() || last_byte<D>(pos) >= 0x80) ? held(taken) : ZB_REG_OK;
}

template <Dir D>
Code zb_regex_matcher::give_back(const Element& e, uint32_t& pos, bool undo_only) {
  if (e.kind == zb_reg_type::subexp) return backtrack_run(all<D>(e), pos, undo_only);
  if (e.kind == zb_reg_type::alt) {
    // The index lies above all that the alternative pushed, so it has to come off before the
    // alternative is asked.
    const uint32_t i = stack_.pop();
    const Code r = backtrack<D>(*e.children[i], pos, undo_only);
    if (r == ZB_REG_OK) return held(i);
    if (r != ZB_REG_NOMATCH) return r;
    // An alternative that lost its place in the text leaves the search to the others.
    const bool searches = D == Dir::right && e.leads && placed_ == 0;
    return undo_only && !searches ? ZB_REG_NOMATCH : match_alternative<D>(e, pos, i + 1);
  }
  if (e.is_character()) {
    give_back_character<D>(e, pos);
  } else {
    // Elements that aren't wide pushed nothing, so their width must be the length of their bytes.
    pos = back<D>(pos, e.wide ? stack_.pop() : static_cast<uint32_t>(e.bytes.size()));
  }
  return ZB_REG_NOMATCH;
}

// ---- Groups

// Goes through a run from child i on; `retreat` begins with asking the children before i for another way.
template <Dir D>
Code zb_regex_matcher::settle(Run<D> run, uint32_t& pos, uint32_t i, bool retreat, bool undo_only) {
  // Children before i are matched, those from i on are not. If the third of three fails, i is 2
  // and the second is asked for another way: if it has one the third is tried again, otherwise i
  // falls to 1 and the first is asked.
  for (;;) {
    if (retreat) {
      if (i == 0) return ZB_REG_NOMATCH;
      const Code r = backtrack<D>(run[i - 1], pos, undo_only);
      if (r == ZB_REG_OK) {
        // Once a child stands again, undoing is over, and the children behind it start afresh with
        // all their ways.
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
        // A mismatch leftwards without backtracking ends up here too: it ends the pass and leaves
        // the stack as it is.
        return r;
      }
    }
  }
}

// Tries the alternatives from i on.
template <Dir D>
Code zb_regex_matcher::match_alternative(const Element& e, uint32_t& pos, uint32_t i) {
  const uint32_t room = D == Dir::right ? len_ - pos : pos;
  const bool searches = D == Dir::right && e.leads && placed_ == 0;
  const bool in_place = D == Dir::right && !searches;
  const auto count = static_cast<uint32_t>(e.children.size());
  for (; i < count; ++i) {
    if (!spend(4)) return ZB_REG_ABANDONED;
    const Element& alternative = *e.children[i];
    // In place, an alternative has to open at pos. While a place is still sought it may begin
    // further on, so only the room left can rule it out.
    if (in_place ? !opens(alternative, pos) : alternative.min_len > room) continue;
    if (searches && alternative.needed && finder_.find_literal(*alternative.needed, pos) == len_) continue;
    const Code r = match<D>(alternative, pos);
    if (r == ZB_REG_OK) return held(i);
    if (r != ZB_REG_NOMATCH) return r;
  }
  return ZB_REG_NOMATCH;
}

// ---- One occurrence

Code zb_regex_matcher::find(const Element& e, uint32_t& pos) {
  // Starting anew here makes max_failures a limit for the tries between two searches for a place,
  // not for the whole text.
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
      place_ = place;
      pos = end;
    }
    // The place at len_ is tried as well, since an element may match without taking a byte.
    if (r != ZB_REG_NOMATCH || place == len_) return r;
  }
}

template <Dir D>
Code zb_regex_matcher::match_one(const Element& e, uint32_t& pos) {
  const uint32_t entry = pos;
  // Has to be read before matching, which can raise placed_.
  const bool searches = D == Dir::right && placed_ == 0;
  const Code r = searches && e.pivot ? find(e, pos) : take<D>(e, pos);
  if (r != ZB_REG_OK) return r;
  if (D == Dir::right && e.pivot) ++placed_;
  if (!records(e)) return ZB_REG_OK;

  zb_regmatch_t& pair = pairs_[e.group];
  // The old pair is kept so that undoing a repetition brings back what the one before it recorded.
  if (!stack_.push(pair.start) || !stack_.push(pair.end)) return ZB_REG_MEMORY;
  if (D == Dir::right) {
    // If this match took the place, the group begins there: searched for from 0 and found at 6, it
    // starts at 6.
    const uint32_t start = searches && placed_ ? place_ : entry;
    pair = {static_cast<int32_t>(start), static_cast<int32_t>(pos)};
    return ZB_REG_OK;
  }
  // Leftwards the last repetition comes first and stays.
  if (pair.end == -1) pair = {static_cast<int32_t>(pos), static_cast<int32_t>(entry)};
  // A third word keeps where this occurrence ends, since the pair may belong to another
  // repetition.
  return held(entry);
}

template <Dir D>
Code zb_regex_matcher::backtrack_one(const Element& e, uint32_t& pos, bool undo_only) {
  const bool recorded = records(e);
  uint32_t start = pos;
  uint32_t end = pos;
  // Words come off in the reverse order of match_one, and before give_back, whose own words lie
  // beneath them.
  if (recorded) {
    if (D == Dir::left) end = stack_.pop();
    zb_regmatch_t& pair = pairs_[e.group];
    start = static_cast<uint32_t>(pair.start);
    pair.end = static_cast<int32_t>(stack_.pop());
    pair.start = static_cast<int32_t>(stack_.pop());
  }
  const uint32_t place = place_;
  Code r = give_back<D>(e, pos, undo_only);
  if (D == Dir::right && e.pivot && r == ZB_REG_NOMATCH) {
    if (placed_ == 1) {
      // The place itself is given up: on to the next.
      pos = finder_.behind(e, place_);
      r = find(e, pos);
    }
    // With no place left the position returns to 0, from where the next pivot element looks for
    // its own.
    if (r == ZB_REG_NOMATCH && --placed_ == 0) pos = 0;
  }
  if (r != ZB_REG_OK || !recorded) return r;

  zb_regmatch_t& pair = pairs_[e.group];
  if (!stack_.push(pair.start) || !stack_.push(pair.end)) return ZB_REG_MEMORY;
  if (D == Dir::right) {
    // The earlier start holds only while the place hasn't moved; a leading group without a place
    // starts at 0.
    if (place_ != place || (placed_ && start < place_)) start = place_;
    if (e.leads && placed_ == 0) start = 0;
    pair = {static_cast<int32_t>(start), static_cast<int32_t>(pos)};
    return ZB_REG_OK;
  }
  if (pair.end == -1) pair = {static_cast<int32_t>(pos), static_cast<int32_t>(end)};
  return held(end);
}

// ---- Repetition

template <Dir D>
bool zb_regex_matcher::can_begin(const Element& e, uint32_t pos) {
  for (const Element* x = &e; x; x = D == Dir::right ? x->next : x->previous) {
    // Doubt counts as yes, which costs just a try. With the work used up, the next step that pays
    // ends the search.
    if (!spend(4)) return true;
    if (D == Dir::right && !opens(*x, pos)) return false;
    bool can = false;
    if (x->kind == zb_reg_type::subexp) {
      can = can_begin<D>(D == Dir::right ? *x->children.front() : *x->children.back(), pos);
    } else if (x->kind == zb_reg_type::alt) {
      can = std::any_of(x->children.begin(), x->children.end(),
                        [&](const ElementPtr& alternative) { return can_begin<D>(*alternative, pos); });
    } else {
      can = x->kind == zb_reg_type::backref || atom_width<D>(*x, text_, len_, pos) != no_width;
    }
    if (can) return true;
    // A repeated group's children have no neighbours outside, so nothing has asked yet what follows it.
    const bool skipped = x->holds_children() && x->max != 1 && x->min_len == 0;
    // An element that may match nothing lets its neighbour begin here, so the loop goes on to
    // that; a required one settles the answer.
    if (x->min && !skipped) return false;
  }
  guessed_ = true;
  return thorough_;
}

// Adds repetitions up to a limit.
template <Dir D>
Code zb_regex_matcher::repeat(const Element& e, uint32_t& pos, uint32_t& n, uint32_t limit) {
  const bool runs = e.is_character() && !records(e);
  while (n < limit) {
    // Plain characters are taken as a whole run, but a pivot must first get its place through
    // match_one.
    if (runs && !(D == Dir::right && e.pivot && placed_ == 0)) {
      // No widths are pushed for a run, so that of a wide element may hold only bytes below 0x80.
      // Longer characters go through match_one, which pushes theirs.
      const uint32_t length = run_length<D>(e, text_, len_, pos, limit - n);
      pos = ahead<D>(pos, length);
      n += length;
      if (D == Dir::right && e.pivot) placed_ += length;
      if (!spend(length)) return ZB_REG_ABANDONED;
      if (n == limit) break;
      if (!e.wide) return ZB_REG_NOMATCH;
    }
    if (!spend(step)) return ZB_REG_ABANDONED;
    // This test needs ZB_REG_OK to be zero, and those for errors need the other codes to stand
    // above ZB_REG_NOMATCH.
    if (const Code r = match_one<D>(e, pos)) return r;
    ++n;
  }
  return ZB_REG_OK;
}

// Gives repetitions back: NOMATCH when all are undone, OK when one matched another way.
template <Dir D>
Code zb_regex_matcher::unrepeat(const Element& e, uint32_t& pos, uint32_t& n, bool undo_only) {
  if (n && e.is_character() && !records(e)) {
    // All at once, but for the one that holds the pivot's place.
    const bool seeks = D == Dir::right && e.pivot;
    // placed_ equal to n means that the first repetition took the place. Of 5, then, 4 are dropped
    // at once, and backtrack_one moves the last one on.
    const uint32_t length = seeks && placed_ == n ? n - 1 : n;
    if (e.wide)
      for (uint32_t i = 0; i < length; ++i) give_back_character<D>(e, pos);
    else
      pos = back<D>(pos, length);
    n -= length;
    if (seeks) placed_ -= length;
  }
  while (n) {
    if (const Code r = backtrack_one<D>(e, pos, undo_only); r != ZB_REG_NOMATCH) return r;
    --n;
  }
  return ZB_REG_NOMATCH;
}

template <Dir D>
Code zb_regex_matcher::match(const Element& e, uint32_t& pos) {
  if (!e.repeats()) return match_one<D>(e, pos);
  if (D == Dir::left && no_backtrack_ && e.min != e.max) return ZB_REG_ABANDONED;
  // For `(a|ab){2}` in "aba" the first round takes "a" and stops at "b" with n at 1. unrepeat
  // turns that "a" into "ab", and the second round adds the last "a".
  for (uint32_t n = 0;;) {
    Code r = repeat<D>(e, pos, n, e.lazy ? e.min : e.max);
    if (r > ZB_REG_NOMATCH) return r;
    // The count goes on top of what the repetitions pushed, where backtrack_repeated expects it.
    if (n >= e.min) return held(n);
    if (D == Dir::left && no_backtrack_) return ZB_REG_NOMATCH;  // ends the pass
    if (fails_too_often()) return ZB_REG_ABANDONED;
    r = unrepeat<D>(e, pos, n, false);
    if (r != ZB_REG_OK) return r;
  }
}

template <Dir D>
Code zb_regex_matcher::backtrack(const Element& e, uint32_t& pos, bool undo_only) {
  return e.repeats() ? backtrack_repeated<D>(e, pos, undo_only) : backtrack_one<D>(e, pos, undo_only);
}

// Lazy elements take one more repetition, and further ones where what follows cannot begin.
template <Dir D>
Code zb_regex_matcher::lengthen(const Element& e, uint32_t& pos, uint32_t& n) {
  do {
    if (!spend(step)) return ZB_REG_ABANDONED;
    if (const Code r = match_one<D>(e, pos)) return r;
    ++n;
    // These repetitions bypass match_one, which would leave placed_ and the pairs behind for
    // pivots and recorded groups. Nothing is pushed either, so a byte in e.passed must be a whole
    // occurrence.
    if (D == Dir::right && !e.pivot && !records(e)) {
      const uint32_t start = pos;
      while (n < e.max && pos < len_ && e.passed.has(text_[pos])) ++pos, ++n;
      spend(pos - start);
    }
  } while (n < e.max && D == Dir::right && cannot_follow(e, pos));
  return held(n);
}

// Greedy elements give back repetitions until what stands next to them may match. NOMATCH when it cannot:
// then only the repetition that holds the pivot's place is left, with as many as the element needs.
template <Dir D>
Code zb_regex_matcher::shorten(const Element& e, uint32_t& pos, uint32_t& n) {
  if (fails_too_often()) return ZB_REG_ABANDONED;
  const bool seeks = D == Dir::right && e.pivot;
  const bool holds_place = seeks && placed_ == n;
  // Another way of a repetition makes no difference to what follows.
  const bool jumps = !e.holds_children() || (e.one_byte && !re_.has_backref && !(D == Dir::right && e.leads));
  const bool plain = e.is_character() && !records(e);
  const Element* const neighbour = D == Dir::right ? e.next : e.previous;
  const auto fits = [&] {
    spend(2);
    if (D == Dir::right && cannot_follow(e, pos)) return false;
    return !neighbour || can_begin<D>(*neighbour, pos);
  };
  const uint32_t end = pos;
  const uint32_t run = n;
  // The repetition that took the place stays even if min is 0; backtrack_repeated moves it on.
  const uint32_t least = holds_place ? std::max(e.min, 1u) : e.min;
  while (n > least) {
    if (plain) {
      const uint32_t before = n;
      // What follows can't begin at a byte in e.passed, so such counts are left out. With 5
      // repetitions, least 1 and two such bytes at the end, two go here and one below: n is 2, and
      // a pivot's placed_ falls by 3.
      if (D == Dir::right)
        while (n > least + 1 && e.passed.has(text_[pos - 1])) --pos, --n;
      spend(before - n);
      give_back_character<D>(e, pos);
      --n;
      if (seeks) placed_ -= before - n;
    } else {
      Code r = backtrack_one<D>(e, pos, jumps);
      // The last repetition now ends elsewhere, so greedy repeating goes on from there.
      if (r == ZB_REG_OK) {
        r = repeat<D>(e, pos, n, e.max);
        return r > ZB_REG_NOMATCH ? r : held(n);
      }
      if (r != ZB_REG_NOMATCH) return r;
      --n;
    }
    if (!jumps || fits()) return held(n);
  }
  // Without a held place the loop runs out only if jumps is set, so nothing is lost by not asking
  // for other ways.
  if (!holds_place) return unrepeat<D>(e, pos, n, true);
  // This has to move place_ before backtrack_repeated looks for the next place behind it.
  if (e.one_byte && !re_.has_backref) skip_run(e, end, run);
  return ZB_REG_NOMATCH;
}

template <Dir D>
Code zb_regex_matcher::backtrack_repeated(const Element& e, uint32_t& pos, bool undo_only) {
  uint32_t n = stack_.pop();
  const bool seeks = D == Dir::right && (e.pivot || e.leads);
  if (undo_only && !seeks) return unrepeat<D>(e, pos, n, true);
  if (!undo_only && (e.lazy ? n < e.max : n > e.min)) {
    const Code r = e.lazy ? lengthen<D>(e, pos, n) : shorten<D>(e, pos, n);
    if (r != ZB_REG_NOMATCH) return r;
  }
  // shorten may have undone all repetitions, which shows in n.
  if (n == 0) return ZB_REG_NOMATCH;
  do {
    if (fails_too_often()) return ZB_REG_ABANDONED;
    Code r = unrepeat<D>(e, pos, n, undo_only);
    if (r > ZB_REG_NOMATCH) return r;
    // Matching nothing is the last way of a greedy optional element. The 0 pushed for it makes the
    // next call fail at once.
    if (r == ZB_REG_NOMATCH) return seeks && !e.lazy && e.min == 0 ? held(0) : ZB_REG_NOMATCH;
    undo_only = false;
    r = repeat<D>(e, pos, n, e.lazy ? e.min : e.max);
    if (r > ZB_REG_NOMATCH) return r;
  } while (n < e.min);
  return held(n);
}

// What follows the pivot fits nowhere in its run, which now has n bytes: leaves out the places inside, but
// for those from which a run that its maximum cut short could reach further.
void zb_regex_matcher::skip_run(const Element& e, uint32_t end, uint32_t n) {
  // Earlier calls may have shortened the run, so its full length is counted again from end on.
  uint32_t longest = n;
  for (uint32_t p = end; longest < e.max && p < len_ && e.starts.has(text_[p]); ++p) ++longest;
  if (!spend(longest - n)) return;
  // The maximum cut nothing off, so places inside reach no end that hasn't failed already. With
  // end at 4, place_ becomes 3 and the search goes on at 4.
  if (longest < e.max) {
    place_ = end - 1;
  } else if (re_.pivot_index == 0) {
    place_ = end - std::max(e.min, 1u);
  }
}

// The templates are defined in this file alone, so callers elsewhere can link only to what is
// instantiated here.
template zb_reg_errcode_t zb_regex_matcher::match<Dir::right>(const Element&, uint32_t&);
template zb_reg_errcode_t zb_regex_matcher::backtrack<Dir::right>(const Element&, uint32_t&, bool);
template zb_reg_errcode_t zb_regex_matcher::settle(Run<Dir::right>, uint32_t&, uint32_t, bool, bool);
template zb_reg_errcode_t zb_regex_matcher::settle(Run<Dir::left>, uint32_t&, uint32_t, bool, bool);
