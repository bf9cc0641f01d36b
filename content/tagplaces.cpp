/*
 * Tells whether a byte of a tag stands in a bare value, in a quoted one or outside both. A state
 * machine walks from the '<' up to the place asked for and keeps its position and state for the
 * next call, so places must come in ascending order. The table of kinds tells it which bytes
 * separate names and values.
 */
#include "content/tagplaces.h"

#include <cstring>

#include "core/chartab.h"

namespace {

enum : uint8_t { blank = 1, slash = 2, equals = 4, quoteMark = 8 };
constexpr auto kinds = chartab::classes<uint8_t>(
    {{blank, {'\t', '\n', '\f', '\r', ' '}}, {slash, {'/'}}, {equals, {'='}}, {quoteMark, {'"', '\''}}});

}  // namespace

TagPlace TagPlaces::operator()(const uint8_t* place) {
  // These move on to the next byte that is, or isn't, of some kinds; false when the place comes first.
  const auto find = [&](uint8_t kind) {
    while (at_ < place && !(kinds[*at_] & kind)) ++at_;
    return at_ < place;
  };
  const auto pass = [&](uint8_t kind) {
    while (at_ < place && kinds[*at_] & kind) ++at_;
    return at_ < place;
  };
  for (;;) {
    switch (state_) {
      case State::tagName:
        if (!find(blank | slash)) return TagPlace::outside;
        state_ = State::gap;
        [[fallthrough]];
      case State::gap:
        if (!pass(blank | slash)) return TagPlace::outside;
        ++at_;  // even "=" begins a name
        state_ = State::name;
        [[fallthrough]];
      case State::name:
        if (!find(blank | slash | equals)) return TagPlace::outside;
        state_ = State::behindName;
        [[fallthrough]];
      case State::behindName:
        if (!pass(blank)) return TagPlace::outside;
        // Without "=" the name has no value, and at_ stays on this byte, which may begin the next
        // name.
        state_ = *at_ == '=' ? State::behindEquals : State::gap;
        if (state_ == State::gap) break;
        ++at_;
        [[fallthrough]];
      case State::behindEquals:
        if (!pass(blank)) return TagPlace::outside;
        state_ = kinds[*at_] & quoteMark ? State::quotedValue : State::bareValue;
        // For a bare value this is merely its first byte.
        quote_ = *at_++;
        break;
      case State::bareValue:
        if (!find(blank)) return TagPlace::bareValue;
        state_ = State::gap;
        break;
      case State::quotedValue: {
        const void* const close =
            at_ < place ? std::memchr(at_, quote_, static_cast<size_t>(place - at_)) : nullptr;
        at_ = close ? static_cast<const uint8_t*>(close) + 1 : place;
        // The search ends before place, so the closing quote itself still counts as part of the
        // value.
        if (!close) return TagPlace::quotedValue;
        state_ = State::gap;
      }
    }
  }
}
