/*
 * Keeps open tags in a vector and chains the entries by tag, own colour and own background, so
 * that the newest of each is found without searching them all. pop marks an entry as closed, but
 * it leaves the vector only when no open one lies above it. Until then newest passes over it and
 * shortens the chain on the way.
 */
#include "content/tagstack.h"

#include <utility>

template <class Visit>
void TagStack::forChains(const TAGSTATE& state, Visit visit) {
  visit(static_cast<uint32_t>(state.tag));
  if (state.color != -1) visit(ofColor);
  if (state.bgColor != -1) visit(ofBackground);
}

int32_t& TagStack::Entry::older(uint32_t chain) {
  return chain == ofColor ? olderOfColor : chain == ofBackground ? olderOfBackground : olderOfTag;
}

void TagStack::clear() {
  entries_.clear();
  newest_.fill(none);
  push(TAGSTATE{});
}

void TagStack::push(const TAGSTATE& state) {
  const auto place = static_cast<int32_t>(entries_.size());
  Entry& entry = entries_.emplace_back();
  entry.state = state;
  forChains(state, [&](uint32_t chain) { entry.older(chain) = std::exchange(newest_[chain], place); });
}

int32_t TagStack::newest(uint32_t chain) {
  int32_t& place = newest_[chain];
  while (place != none && !entries_[place].open) place = entries_[place].older(chain);
  return place;
}

void TagStack::dropLast() {
  Entry& last = entries_.back();
  const auto place = static_cast<int32_t>(entries_.size()) - 1;
  forChains(last.state, [&](uint32_t chain) {
    // newest may have moved the head past this entry already, when it was closed.
    if (newest_[chain] == place) newest_[chain] = last.older(chain);
  });
  entries_.pop_back();
}

std::optional<TAGSTATE> TagStack::pop(THTMLTAG tag) {
  const int32_t place = newest(static_cast<uint32_t>(tag));
  const bool isCell = tag == htTd, isRow = tag == htTr;
  // Without an open row or table newest gives -1, which no place is below, so the test then
  // passes.
  if (place == none || (isCell && place < newest(htTr)) || ((isCell || isRow) && place < newest(htTable)))
    return std::nullopt;
  const TAGSTATE state = entries_[place].state;
  if (isCell || isRow || tag == htTable)
    while (entries_.size() > static_cast<size_t>(place) + 1) dropLast();
  entries_[place].open = false;
  while (!entries_.back().open) dropLast();
  return state;
}
