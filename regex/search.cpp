/*
 * Turns away texts that can't match by length, first byte and opening, answers a plain literal
 * through scan_literal, and gives the rest to a Matcher. search_text owns the group pairs, shares
 * them with the matcher and resets them before each attempt. A pattern anchored at the end is
 * tried from there first, then from the start or around the pivot. All of this is done once more
 * if the quick pass found nothing but had guessed.
 */
#include "regex/search.h"

#include <algorithm>
#include <vector>

#include "core/purse.h"
#include "regex/element.h"
#include "regex/matcher.h"
#include "regex/scan.h"

namespace {

using Matcher = zb_regex_matcher;

// The casts lose nothing, as search_text refuses texts longer than INT32_MAX.
zb_regmatch_t pair_of(uint32_t start, uint32_t end) {
  return {static_cast<int32_t>(start), static_cast<int32_t>(end)};
}

// Leftwards from the end of the text; a trailing $ already holds there.
zb_reg_errcode_t search_from_end(const zb_regex& re, Matcher& matcher, uint32_t len, zb_regmatch_t* pairs) {
  if (re.anchored_start) matcher.refuse_choices();
  auto run = Matcher::all<Dir::left>(*re.root);
  // Leftwards, run[0] is the element at the right end, so a smaller count drops the trailing $.
  if (run[0].group == -1) --run.count;
  uint32_t pos = len;
  const auto r = matcher.match_run(run, pos);
  if (r == ZB_REG_OK && pairs) pairs[0] = pair_of(pos, len);
  return r;
}

zb_reg_errcode_t search_at_start(const zb_regex& re, Matcher& matcher, zb_regmatch_t* pairs) {
  matcher.stay_in_place();
  uint32_t pos = 0;
  const auto r = matcher.match_run(Matcher::all<Dir::right>(*re.root), pos);
  if (r == ZB_REG_OK && pairs) pairs[0] = pair_of(0, pos);
  return r;
}

// From one place of the pivot to the next.
zb_reg_errcode_t search_around_pivot(const zb_regex& re, Matcher& matcher, zb_regmatch_t* pairs) {
  const zb_regex_element& root = *re.root;
  if (re.pivot_index && root.needed && !matcher.text_has(*root.needed)) return ZB_REG_NOMATCH;

  const auto children = Matcher::all<Dir::right>(root);
  const zb_regex_element& pivot = children[re.pivot_index];
  // With five children and the pivot at 2, before has children 0 and 1, and after has 5 - 2 - 1 =
  // 2, children 3 and 4.
  const Matcher::Run<Dir::left> before{children.first, re.pivot_index};
  const Matcher::Run<Dir::right> after{children.first + re.pivot_index + 1,
                                       children.count - re.pivot_index - 1};

  uint32_t end = 0;
  auto r = matcher.match<Dir::right>(pivot, end);
  while (r == ZB_REG_OK) {
    // What stands before the pivot and what stands after it don't depend on each other.
    uint32_t start = matcher.place();
    r = matcher.match_run(before, start);
    // The part before depends on where the pivot starts, not on where it ends, so its failure is
    // told apart from one of the part after.
    const bool elsewhere = r == ZB_REG_NOMATCH;
    if (r == ZB_REG_OK) {
      r = matcher.match_run(after, end);
      if (r == ZB_REG_OK) {
        if (!pairs) return r;
        if (re.pivot_index == 0) start = matcher.place();  // `after` may have found it
        pairs[0] = pair_of(start, end);
        // Groups that matched nothing before the pivot was found have their place only now.
        for (uint32_t i = 1; i < re.group_count; ++i) {
          // A group left at (0,0) in a match from 3 to 7 becomes (3,3); unset ones stay at -1.
          if (pairs[i].end != -1 && pairs[i].start < pairs[0].start) pairs[i] = pair_of(start, start);
        }
        return r;
      }
      if (r == ZB_REG_NOMATCH) r = matcher.backtrack_run(before, start, true);
    }
    if (r != ZB_REG_NOMATCH) return r;
    r = matcher.backtrack<Dir::right>(pivot, end, elsewhere);
  }
  return r;
}

// Tells most texts apart before anything is set up for a search.
bool may_begin(const zb_regex_element& first, const uint8_t* text, uint32_t len) {
  const auto fits = [=](const ElementPtr& alternative) { return opens(*alternative, text, len); };
  // An alternation that has to occur also needs an alternative that opens. With min 0 it may be
  // absent, so its alternatives rule nothing out.
  return opens(first, text, len) && (first.kind != zb_reg_type::alt || first.min == 0 ||
                                     std::any_of(first.children.begin(), first.children.end(), fits));
}

}  // namespace

zb_reg_errcode_t search_text(const zb_regex& re, const uint8_t* text, uint32_t len, uint32_t nmatch,
                             zb_regmatch_t* pmatch, uint64_t* work) {
  if (!re.compiled || len > INT32_MAX) return ZB_REG_ABANDONED;
  const zb_regex_element& root = *re.root;
  if (root.min_len > len) return ZB_REG_NOMATCH;
  const bool anchored_both = re.anchored_start && re.anchored_end;
  if (anchored_both && root.max_len < len && !root.wide) return ZB_REG_NOMATCH;
  // text[0] can be read: min_len is at least 1 here and len is no smaller.
  if (re.anchored_start && root.min_len && !root.starts.has(text[0])) return ZB_REG_NOMATCH;
  if (re.first && !may_begin(*re.first, text, len)) return ZB_REG_NOMATCH;
  if (re.literal) {
    const auto size = static_cast<uint32_t>(re.literal->bytes.size());
    uint64_t steps = 0;
    const uint32_t start =
        re.anchored_start ? 0 : scan_literal(text, 0, len, re.literal->bytes, re.literal->folded, steps);
    // What was passed over counts too: a literal of 3 bytes found at 40 after one comparison costs
    // 43.
    if (work) *work += steps + start;
    if (start == len) return ZB_REG_NOMATCH;
    if (pmatch && nmatch) *pmatch = pair_of(start, start + size);
    return ZB_REG_OK;
  }

  constexpr uint32_t inline_pairs = 100;
  zb_regmatch_t few[inline_pairs];
  std::vector<zb_regmatch_t> many;
  zb_regmatch_t* pairs = nullptr;
  // Back-references need the pairs even when the caller wants none.
  if ((nmatch && pmatch) || re.has_backref) {
    if (re.group_count > inline_pairs) many.resize(re.group_count);
    pairs = many.empty() ? few : many.data();
  }
  Matcher matcher(re, text, len, pairs);
  const auto begin = [&](bool thorough) {
    if (pairs) std::fill_n(pairs, re.group_count, zb_regmatch_t{-1, -1});
    matcher.begin(thorough);
  };
  const auto search = [&](bool thorough) {
    if (re.anchored_end) {
      begin(thorough);
      const auto r = search_from_end(re, matcher, len, pairs);
      // An abandoned attempt goes on to the forward search; a match or none from the end is final.
      if (r != ZB_REG_ABANDONED) return r;
    }
    begin(thorough);
    return (re.anchored_start ? search_at_start : search_around_pivot)(re, matcher, pairs);
  };

  auto r = search(false);
  if (r == ZB_REG_NOMATCH && matcher.guessed()) {
    r = search(true);
    // The quick pass had found no match; a thorough one that gives up leaves that answer standing.
    if (r == ZB_REG_ABANDONED) r = ZB_REG_NOMATCH;
  }
  if (work)
    *work += matcher.spent();
  else
    Purse::pay(matcher.owed());
  // Written only after a match; entries of the caller beyond group_count keep what they held.
  if (r == ZB_REG_OK && pmatch) std::copy_n(pairs, std::min(nmatch, re.group_count), pmatch);
  return r;
}
