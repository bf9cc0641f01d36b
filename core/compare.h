// Comparisons of whole texts, and of one with many. Texts for people are compared without case and accents;
// what programs read has its own family, `syntax`.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <string_view>

#include "core/tblock.h"

inline bool EndsWith(TBLOCK text, std::string_view end) {
  const auto n = static_cast<uint32_t>(end.size());
  return text.len >= n && TBLOCK::EqualFolded(text.from(text.len - n), toBlock(end));
}

// Whether both are the same and not empty.
inline bool isSame(TBLOCK a, TBLOCK b) {
  return !a.empty() && TBLOCK::EqualFolded(a, b);
}

// How many bytes both texts begin with.
inline uint32_t commonStart(TBLOCK a, TBLOCK b) {
  constexpr auto& fold = TBLOCK::LowerConvTable;
  const auto same = [](uint8_t x, uint8_t y) { return fold[x] == fold[y]; };
  return static_cast<uint32_t>(std::mismatch(a.begin(), a.end(), b.begin(), b.end(), same).first - a.begin());
}

// As TBLOCK::FindFolded, but only the very same bytes are equal.
int64_t findExact(TBLOCK text, TBLOCK needle);

// A list of texts is any range, or written in braces; none of them is empty.
template <class List = std::initializer_list<std::string_view>>
bool isAnyOf(TBLOCK text, const List& list) {
  return std::ranges::any_of(list, [=](std::string_view item) { return isSame(text, toBlock(item)); });
}

template <class List = std::initializer_list<std::string_view>>
bool beginsWithAny(TBLOCK text, const List& list) {
  return std::ranges::any_of(list, [=](std::string_view start) {
    return TBLOCK::EqualFolded(text.first(static_cast<uint32_t>(start.size())), toBlock(start));
  });
}

template <class List = std::initializer_list<std::string_view>>
bool containsAny(TBLOCK text, const List& list) {
  return std::ranges::any_of(
      list, [=](std::string_view part) { return TBLOCK::FindFolded(text, toBlock(part)) >= 0; });
}

// For names and values that programs read: header fields, encodings, boundaries, addresses, hosts, tags,
// styles. There only A to Z have two forms, and "b\xE4se64" is no encoding.
namespace syntax {

inline constexpr CharTable<uint8_t> fold = chartab::shifted(chartab::identity(), 'A', 'Z', 0x20);

// Two empty texts are equal, but not the same.
inline bool equal(TBLOCK a, TBLOCK b) {
  return TBLOCK::EqualFolded(a, b, fold);
}
inline bool isSame(TBLOCK a, TBLOCK b) {
  return !a.empty() && equal(a, b);
}
inline bool isSame(TBLOCK a, std::string_view b) {
  return !a.empty() && equal(a, toBlock(b));
}
inline bool beginsWith(TBLOCK text, std::string_view start) {
  return equal(text.first(static_cast<uint32_t>(start.size())), toBlock(start));
}
inline bool endsWith(TBLOCK text, std::string_view end) {
  const auto n = static_cast<uint32_t>(end.size());
  return text.len >= n && equal(text.from(text.len - n), toBlock(end));
}
// As TBLOCK::FindFolded.
int64_t find(TBLOCK text, TBLOCK needle);
inline int64_t find(TBLOCK text, std::string_view needle) {
  return find(text, toBlock(needle));
}
inline bool contains(TBLOCK text, TBLOCK part) {
  return find(text, part) >= 0;
}
inline bool contains(TBLOCK text, std::string_view part) {
  return find(text, toBlock(part)) >= 0;
}

template <class List = std::initializer_list<std::string_view>>
bool isAnyOf(TBLOCK text, const List& list) {
  return std::ranges::any_of(list, [=](std::string_view item) { return isSame(text, item); });
}
template <class List = std::initializer_list<std::string_view>>
bool beginsWithAny(TBLOCK text, const List& list) {
  return std::ranges::any_of(list, [=](std::string_view start) { return beginsWith(text, start); });
}
template <class List = std::initializer_list<std::string_view>>
bool containsAny(TBLOCK text, const List& list) {
  return std::ranges::any_of(list, [=](std::string_view part) { return contains(text, part); });
}

// As TBLOCK::BlockMatchBuf and matchStarPattern.
bool matchBuf(TBLOCK text, TBLOCK pattern);
bool matchStarPattern(TBLOCK text, TBLOCK pattern);

}  // namespace syntax
