#include "toolkit/pattern.h"

#include <algorithm>

#include "core/purse.h"
#include "regex/compile.h"
#include "regex/search.h"
#include "toolkit/dump.h"
#include "toolkit/search.h"

namespace {

constexpr std::string_view operators = "^$()[]{}*+?.|\\";
constexpr uint64_t kSearch = 100;  // of any, besides the bytes passed over

// The bytes that a pattern without operators stands for.
std::optional<std::string> literalOf(std::string_view pattern) {
  std::string bytes;
  for (size_t i = 0; i < pattern.size(); ++i) {
    if (pattern[i] == '\\') {
      if (++i == pattern.size()) break;
      if (operators.find(pattern[i]) == operators.npos) return {};
    } else if (operators.find(pattern[i]) != operators.npos) {
      return {};
    }
    bytes += pattern[i];
  }
  return bytes;
}

}  // namespace

Pattern::Pattern(std::string_view name, std::string_view pattern)
    : name_(name), text_(pattern), literal_(literalOf(pattern)) {
  if (!literal_) compile_pattern(compiled_, text_);
}

std::optional<Pattern::Match> Pattern::find(std::string_view text) const {
  uses_.fetch_add(1, std::memory_order_relaxed);
  Match match;
  if (literal_) {
    Purse::pay(kSearch);
    const size_t at = findBytes(text, *literal_);
    if (at == text.npos) return {};
    match.whole = text.substr(at, literal_->size());
    match.end = at + literal_->size();
    return match;
  }
  text = text.substr(0, INT32_MAX);  // the engine's places have 32 bits
  std::array<zb_regmatch_t, 1 + std::tuple_size_v<decltype(match.groups)>> pairs;
  pairs.fill({-1, -1});
  uint64_t work = kSearch;
  const auto result = search_text(compiled_, reinterpret_cast<const uint8_t*>(text.data()),
                                  static_cast<uint32_t>(text.size()), pairs.size(), pairs.data(), &work);
  Purse::pay(work);
  if (result != ZB_REG_OK) return {};
  const auto view = [&](zb_regmatch_t pair) {
    return pair.start < 0 ? std::string_view() : text.substr(pair.start, pair.end - pair.start);
  };
  match.whole = view(pairs[0]);
  std::transform(pairs.begin() + 1, pairs.end(), match.groups.begin(), view);
  match.end = static_cast<size_t>(pairs[0].end);
  return match;
}

std::vector<std::string_view> Pattern::findAll(std::string_view text, size_t group, size_t max) const {
  std::vector<std::string_view> found;
  while (found.size() < max && !text.empty()) {
    const auto match = find(text);
    if (!match || match->group(group).empty()) break;
    found.push_back(match->group(group));
    text.remove_prefix(static_cast<size_t>(found.back().data() + found.back().size() - text.data()));
  }
  return found;
}

void Pattern::print(Dump& out, std::string_view text, const std::optional<Match>& match) const {
  out.text(false, "input buffer: ");
  out.printable(text);
  out.line(false, "regexp: %s", text_.c_str());
  if (!match) out.line(false, "no match");
  const size_t groups = literal_ ? 0 : std::min<size_t>(compiled_.group_count - 1, Match().groups.size());
  for (size_t i = 0; match && i <= groups; ++i) {
    out.text(false, "match %zu: ", i);
    out.printable(match->group(i).empty() ? "NULL" : match->group(i));
  }
}

PatternTable::PatternTable(std::span<const Row> rows) {
  for (const Row& row : rows) patterns_.emplace_back(row.name, row.pattern);
}

bool PatternTable::ready() const {
  return std::all_of(patterns_.begin(), patterns_.end(), [](const Pattern& p) { return p.ready(); });
}

void PatternTable::print(Dump& out) const {
  out.line(false, "regexp statistics");
  out.indent(2);
  for (const Pattern& p : patterns_) {
    if (p.uses()) out.line(true, "regexp \"%s\" used %u times", p.name().c_str(), p.uses());
  }
  out.indent(-2);
  out.line(false, "end of regexp statistics");
}
