/*
 * Finds the sections that belong to a group of words by adding fixed endings to its name, and
 * builds the subgroups that a list of the same name mentions. Each subgroup runs the same
 * constructor, so groups nest, and all of them draw on one budget.
 */
#include "dictionary/wordgroup.h"

#include <algorithm>

#include "core/saturated.h"

WordGroup::WordGroup(const HSTUFF& index, TBLOCK text, uint32_t& budget)
    : allWords(!text.empty() && text.front() == '+') {
  name.add(allWords ? text.from(1) : text);
  const auto find = [&](const std::string& full) { return index.sectionByName(toBlock(full)); };
  const auto with = [&](const char* end) { return Pass::Section{find(name + end), end}; };
  first = {with("-AliasGroup"), with("-SubjectGroup"), with("-Group"), with("-GroupRegex")};
  second = {with("-AliasWords"), with("-SubjectWords"), with("-Words"), with("-Regex")};
  claims = find(name + "-Claims");
  for (const HSTUFF::Member& section : index.members(claims)) {
    int32_t most = 0;
    // The highest line of each section is added up: sections with at most 30 and 20 points give
    // 50. Starting from 0 keeps negative scores from lowering the sum.
    for (const TQKLINE& line : index.lines(section.section)) most = std::max(most, int32_t{line.score});
    claimsAtMost = saturated(int64_t{claimsAtMost} + most);
  }
  off = find("No-" + name + "-Regex");

  const TQKSECTION* list = find(name);
  if (!list || list->kind != kwSectionList) return;
  for (const TQKLINE& line : index.lines(list)) {
    if (!budget) return;
    --budget;
    const std::string_view subgroup = index.lineText(line).view();
    const bool all = allWords || subgroup.starts_with('+');
    // A plus is inherited and always moves to the front: "+b" in the list of "a" becomes "+a\b",
    // whose constructor strips it again.
    subgroups.emplace_back(
        index,
        toBlock((all ? "+" : "") + name + '\\' + std::string(subgroup.substr(subgroup.starts_with('+')))),
        budget);
  }
}
