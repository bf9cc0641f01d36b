// Reads along a text as the patterns of the analyser would, but much faster than the regular-expression
// engine, and without its limit to repetitions.
#pragma once

#include <string_view>

#include "core/ascii.h"
#include "core/numbers.h"
#include "core/purse.h"

// To PDF a zero is white space, too.
constexpr bool isPdfSpace(char c) {
  return isSpace(c) || !c;
}

// What a look at an object or a value costs, however short it is.
constexpr uint64_t kPdfLook = 16;

// Pays for characters that were read one by one. Short runs cost less than to pay for them: whoever reads on
// behind them pays.
inline void payForReading(size_t characters) {
  if (characters >= 64) Purse::pay(characters);
}

class PdfCursor {
 public:
  explicit PdfCursor(std::string_view text) : text_(text) {}

  size_t offset() const { return offset_; }
  std::string_view rest() const { return text_.substr(offset_); }

  std::string_view spaces() { return run(isPdfSpace); }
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
    return run([](char c) { return !endsName(c); });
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
  std::string_view run(Test test) {
    const size_t begin = offset_;
    while (offset_ < text_.size() && test(text_[offset_])) ++offset_;
    payForReading(offset_ - begin);
    return since(begin);
  }

  std::string_view text_;
  size_t offset_ = 0;
};

// The number that digits stand for, at most 2^31 - 1.
inline uint32_t numberOf(std::string_view digits) {
  return static_cast<uint32_t>(toInt32(digits));
}

// Where the line ends that a place stands in, or the text.
inline size_t endOfLine(std::string_view text, size_t from = 0) {
  while (from < text.size() && text[from] != '\r' && text[from] != '\n') ++from;
  return from;
}

// Without the white space in front, however much there is.
inline std::string_view afterSpace(std::string_view text) {
  PdfCursor cursor(text);
  cursor.spaces();
  return cursor.rest();
}

// Without the white space and comments in front.
inline std::string_view contentOf(std::string_view text) {
  const size_t size = text.size();
  text = afterSpace(text);
  while (text.starts_with('%')) {
    Purse::pay(kPdfLook);
    text = afterSpace(text.substr(endOfLine(text)));
  }
  payForReading(size - text.size());
  return text;
}
