// Reads along a text as the patterns of the analyser would, but much faster than the regular-expression
// engine. Like there, a repetition takes at most 1000 characters, but for white space, which hides nothing.
#pragma once

#include <string_view>

#include "core/ascii.h"
#include "core/numbers.h"

// To PDF a zero is white space, too.
constexpr bool isPdfSpace(char c) {
  return isSpace(c) || !c;
}

class PdfCursor {
 public:
  static constexpr size_t most = 1000;

  explicit PdfCursor(std::string_view text) : text_(text) {}

  size_t offset() const { return offset_; }
  std::string_view rest() const { return text_.substr(offset_); }

  std::string_view spaces() { return run(isPdfSpace, text_.size()); }
  std::string_view digits() { return run(isDigit); }
  bool pass(std::string_view word) {
    if (text_.compare(offset_, word.size(), word) != 0) return false;
    offset_ += word.size();
    return true;
  }
  // Two numbers with white space between them, after white space.
  bool twoNumbers(std::string_view& first, std::string_view& second) {
    spaces();
    first = digits();
    if (first.empty() || spaces().empty()) return false;
    second = digits();
    return !second.empty();
  }
  // What stands behind a "/", after white space; empty when there is no name.
  std::string_view name() {
    spaces();
    if (!pass("/")) return {};
    const size_t begin = offset_;
    while (offset_ < text_.size() && !endsName(text_[offset_])) ++offset_;
    return since(begin);
  }
  // An array up to its first "]", with both brackets, after white space; empty when there is none.
  std::string_view array() {
    spaces();
    const size_t begin = offset_;
    if (!pass("[")) return {};
    if (run([](char c) { return c != ']'; }).empty()) return {};
    spaces();
    return pass("]") ? since(begin) : std::string_view();
  }

  static constexpr bool endsName(char c) {
    return isPdfSpace(c) || c == '/' || c == '<' || c == '>' || c == '[' || c == ']' || c == '(' || c == '%';
  }

 private:
  std::string_view since(size_t begin) const { return {text_.data() + begin, offset_ - begin}; }

  template <class Test>
  std::string_view run(Test test, size_t longest = most) {
    const size_t begin = offset_;
    const size_t limit = begin + std::min(longest, text_.size() - begin);
    while (offset_ < limit && test(text_[offset_])) ++offset_;
    return since(begin);
  }

  std::string_view text_;
  size_t offset_ = 0;
};

// The number that digits stand for, at most 2^31 - 1.
inline uint32_t numberOf(std::string_view digits) {
  return static_cast<uint32_t>(toInt32(digits));
}

// Without the white space in front, however much there is.
constexpr std::string_view afterSpace(std::string_view text) {
  size_t i = 0;
  while (i < text.size() && isPdfSpace(text[i])) ++i;
  return text.substr(i);
}

// Without the white space and comments in front.
constexpr std::string_view contentOf(std::string_view text) {
  text = afterSpace(text);
  while (text.starts_with('%'))
    text = afterSpace(text.substr(std::min(text.find_first_of("\r\n"), text.size())));
  return text;
}
