/*
 * Runs the engine's compiled patterns on behalf of a REGEX, which either points into a pool or
 * owns what it compiled itself. set makes that choice; match and matchWithDetails both go through
 * search, which answers ZB_REG_ABANDONED when there is no usable pattern. The free functions build
 * on these methods, with a REGEX made for the one call where none is given.
 */
#include "regex/regex.h"

#include <algorithm>

#include "regex/compile.h"
#include "regex/needed.h"
#include "regex/search.h"

bool REGEXDETAILS::getDetail(uint32_t i, int32_t& start, int32_t& end) const {
  const bool known = i < pairs.size();
  start = known ? pairs[i].start : -1;
  end = known ? pairs[i].end : -1;
  return known;
}

TBLOCK REGEXDETAILS::get(uint32_t i, TBLOCK text) const {
  int32_t start, end;
  getDetail(i, start, end);
  return start < 0 ? TBLOCK{} : text.first(end).from(start);
}

bool REGEX::set(TBLOCK pattern, const REGEXPOOL* pool, bool noSubmatch) {
  clear();
  pattern_ = pattern;
  // The assignment is meant. On a hit own_ stays empty and error_ keeps the ZB_REG_OK that clear
  // left, so failed is false.
  if (pool && (pooled_ = pool->find(pattern, noSubmatch))) return true;
  own_.reset(new zb_regex);
  error_ = compile_pattern(*own_, pattern.view(), noSubmatch ? ZB_REG_NOSUBMATCH : 0);
  return !failed();
}

bool REGEX::share(TBLOCK pattern, REGEXPOOL& pool, bool noSubmatch) {
  zb_reg_errcode_t ignored;
  // The error may be ignored: if the pool doesn't hold the pattern afterwards, set compiles it
  // again into own_ and keeps the error for getError.
  pool.addCompiledRegex(pattern, ignored, noSubmatch);
  return set(pattern, &pool, noSubmatch);
}

void REGEX::clear() {
  *this = REGEX();
}

zb_reg_errcode_t REGEX::search(TBLOCK text, uint32_t count, zb_regmatch_t* pairs) const {
  const zb_regex* re = own_ ? own_.get() : pooled_;
  if (pattern_.empty() || !re || failed()) return ZB_REG_ABANDONED;
  return search_text(*re, text.ptr, text.empty() ? 0 : text.len, count, pairs);
}

int REGEX::match(TBLOCK text) const {
  return std::min<int>(search(text, 0, nullptr), 2);
}

uint32_t REGEX::matchWithDetails(TBLOCK text, REGEXDETAILS& details) const {
  auto& pairs = details.pairs;
  const zb_regex* re = own_ ? own_.get() : pooled_;
  // Groups beyond the text's length are not reported.
  pairs.assign(re ? std::min<uint64_t>(re->group_count, uint64_t{text.len} + 1) : 0, {-1, -1});
  // A failed search leaves no pairs at all. After a match, groups at the end that took no part are
  // dropped: (a)(b)? on "a" gives 2 pairs, not 3.
  if (search(text, static_cast<uint32_t>(pairs.size()), pairs.data()) != ZB_REG_OK) pairs.clear();
  while (!pairs.empty() && pairs.back().start < 0) pairs.pop_back();
  return static_cast<uint32_t>(pairs.size());
}

std::vector<std::string> REGEX::neededLiterals() const {
  const zb_regex* re = own_ ? own_.get() : pooled_;
  return re ? needed_literals(*re) : std::vector<std::string>{};
}

void REGEX::getError(char* buf, uint32_t size) const {
  if (size) zb_regerror(error_, own_ ? own_.get() : pooled_, buf, size - 1);
}

std::string REGEX::getError() const {
  std::string text(pattern_.len + 100, '\0');
  getError(text.data(), static_cast<uint32_t>(text.size()));
  return text.c_str();
}

int BlockMatchRegex(TBLOCK text, TBLOCK pattern, const REGEXPOOL* pool, const REGEX* re) {
  // What most rules ask: is there a value at all.
  if (text.empty() ? pattern.view() == "^$" : pattern.view() == ".") return 0;
  return re ? re->match(text) : REGEX(pattern, pool).match(text);
}

int BlockMatchRegex(TBLOCK text, const char* pattern, const REGEXPOOL* pool) {
  return BlockMatchRegex(text, toBlock(pattern), pool);
}

void ReplaceRegex(const REGEX& re, TBLOCK text, TBLOCK replacement, STR& out) {
  out.clear();
  REGEXDETAILS details;
  // Pairs count from the start of what remains of the text. Each round shortens it by at least a
  // byte, so the loop ends: x* on "ab" gives "-a-b", with no search in the empty rest.
  while (!text.empty() && re.matchWithDetails(text, details)) {
    const auto [start, end] = details.pairs[0];
    out.add(text.first(start));
    out.add(replacement);
    text.advance(end);
    if (start == end) {  // an empty match: the next search begins one byte further on
      out.add(text.first(1));
      text.advance(1);
    }
  }
  out.add(text);
  // One NUL at the end goes before the others are replaced, so it doesn't show up as 0xA7.
  if (!out.empty() && !out.back()) out.pop_back();
  std::replace(out.begin(), out.end(), '\0', '\xA7');
}

void ReplaceRegex(TBLOCK pattern, TBLOCK text, TBLOCK replacement, STR& out, const REGEXPOOL* pool) {
  ReplaceRegex(REGEX(pattern, pool), text, replacement, out);
}
