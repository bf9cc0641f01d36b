/*
 * Compares, searches and edits strings with ASCII folding, and splits them into tokens. STRTOKEN
 * keeps a place in its own copy of the text: init sets it behind one leading separator, next cuts
 * a token and moves it on, and the constructor runs through once to count before it rewinds.
 */
#include "core/str.h"

#include <algorithm>

#include "core/ascii.h"

namespace {

bool equalNoCase(char a, char b) {
  return ::toLower(a) == ::toLower(b);
}

}  // namespace

bool STR::streq(const char* s) const {
  return s && equalsNoCase(*this, s);
}

bool STR::operator<(const char* s) const {
  if (!s) return false;
  const std::string_view other(s);
  const auto [a, b] = std::ranges::mismatch(*this, other, equalNoCase);
  if (a == end()) return true;
  // Upper case decides: "a" comes before "_", since 0x41 is below 0x5F. As unsigned bytes, those
  // above 0x7F come after ASCII.
  return b != other.end() && static_cast<uint8_t>(::toUpper(*a)) < static_cast<uint8_t>(::toUpper(*b));
}

int32_t STR::hasin(const char* s, int32_t from, bool icase) const {
  if (!s || from < 0 || static_cast<size_t>(from) > size()) return -1;
  const std::string_view needle(s);
  // npos becomes -1 in 32 bits.
  if (!icase) return static_cast<int32_t>(find(needle, from));
  const auto found = std::search(begin() + from, end(), needle.begin(), needle.end(), equalNoCase);
  // An empty needle at `from` == size() is a hit, though the search returns end().
  return found == end() && !needle.empty() ? -1 : static_cast<int32_t>(found - begin());
}

int32_t STR::hasin(char c, int32_t from, bool icase) const {
  if (from < 0 || static_cast<size_t>(from) > size()) return -1;
  const auto found =
      std::find_if(begin() + from, end(), [=](char d) { return icase ? equalNoCase(c, d) : c == d; });
  return found == end() && c ? -1 : static_cast<int32_t>(found - begin());
}

void STR::noFrontSpace() {
  erase(begin(), std::find_if_not(begin(), end(), isSpace));
}

void STR::noTrailSpace() {
  erase(std::find_if_not(rbegin(), rend(), isSpace).base(), end());
}

void STR::toUpper() {
  std::ranges::transform(*this, begin(), ::toUpper);
}

void STR::toLower() {
  std::ranges::transform(*this, begin(), ::toLower);
}

void STR::reverse() {
  std::ranges::reverse(*this);
}

STRTOKEN::STRTOKEN(const char* text, const char* sep) : text_(text), sep_(sep) {
  init();
  while (next()) ++count_;
  init();
}

void STRTOKEN::init() {
  pos_ = !sep_.empty() && text_.starts_with(sep_) ? sep_.size() : 0;
}

const char* STRTOKEN::next() {
  if (pos_ >= text_.size()) return nullptr;
  const size_t end = sep_.empty() ? npos : text_.find(sep_, pos_);
  token_ = text_.substr(pos_, end - pos_);
  // Behind the last token, or a separator at the very end, pos_ is the size and the following call
  // returns null.
  pos_ = end == npos ? text_.size() : end + sep_.size();
  return token_.c_str();
}
