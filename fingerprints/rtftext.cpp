/*
 * Splits an RTF document in a single pass into its shown text with the data of objects, and the
 * texts of its template groups. RtfReader takes one character after another from the front of
 * rest_: braces change depth_, a backslash starts a control, and the others go to addShown, which
 * chooses where they belong or drops them. The constructor of RtfText runs it once and lends
 * itself as the place for the results.
 */
#include "fingerprints/rtftext.h"

#include <algorithm>
#include <charconv>

#include "core/ascii.h"
#include "core/purse.h"

namespace {

class RtfReader {
 public:
  RtfReader(std::string_view rtf, bool withInnerGroups, RtfText& out)
      : rest_(rtf), withInnerGroups_(withInnerGroups), out_(out) {}

  void read() {
    while (!rest_.empty()) {
      const char c = take();
      if (c == '{')
        openGroup();
      else if (c == '}')
        closeGroup();
      else if (c == '\\' && !rest_.empty())
        readControl();
      else
        addShown(c);
    }
  }

 private:
  char take() {
    const char c = rest_.front();
    rest_.remove_prefix(1);
    return c;
  }

  void openGroup() {
    ++depth_;
    // A brace ends the run of substitutes, so that a group with too few of them doesn't cost text
    // behind it.
    unshown_ = 0;
    if (!object_) out_.data += '{';
    if (!object_ || passed_) return;
    out_.hasInnerGroups = true;
    if (!withInnerGroups_) passed_ = depth_;
  }
  void closeGroup() {
    // The marks are compared before depth_ drops. object_ goes before the brace is written, so
    // "{\objdata 01}" gives "{{01}".
    if (object_ == depth_) object_ = 0;
    if (template_ == depth_) template_ = 0;
    if (passed_ == depth_) passed_ = 0;
    // Stays at 1 or above, since 0 means "not in any" in the marks: surplus closing braces can't
    // match it.
    if (depth_ > 1) --depth_;
    unshown_ = 0;
    if (!object_) out_.data += '}';
  }

  void readControl() {
    if (isLetter(rest_.front())) return readWord();
    const char c = take();
    if (c == '\'') {
      // "\'4D" gives 4 * 16 + 13 = 77, an "M". Without two digits only the quote is gone, and what
      // follows is read as usual.
      const int high = rest_.size() > 1 ? hexValue(rest_[0]) : -1, low = high < 0 ? -1 : hexValue(rest_[1]);
      if (low < 0) return;
      rest_.remove_prefix(2);
      if (!object_) addShown(static_cast<char>(high * 16 + low));
    } else if (c == '*') {
      // Of a group that not every reader knows, within an object.
      if (object_ && depth_ > object_ && !passed_) passed_ = depth_;
    } else if (!object_) {
      addShown(c);
    }
  }

  void readWord() {
    const auto end = std::ranges::find_if_not(rest_, isLetter);
    const std::string_view word = rest_.substr(0, static_cast<size_t>(end - rest_.begin()));
    rest_.remove_prefix(word.size());
    int32_t number = 0;
    // Without digits, or when they overflow, number stays 0; digits that overflow are passed over
    // all the same.
    const auto [behind, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), number);
    rest_.remove_prefix(static_cast<size_t>(behind - rest_.data()));
    if (!rest_.empty() && isSpace(rest_.front())) rest_.remove_prefix(1);

    if (word == "objdata") {
      object_ = depth_;
      passed_ = 0;
      out_.data += '{';
    } else if (word == "template") {
      template_ = depth_;
      out_.templates.emplace_back();
    } else if (word == "bin" && number > 0 && static_cast<uint32_t>(number) <= rest_.size()) {
      // Taken as one block, so that braces and backslashes among the bytes don't count as markup.
      addBytes(rest_.substr(0, static_cast<uint32_t>(number)));
      rest_.remove_prefix(static_cast<uint32_t>(number));
    } else if (word == "uc") {
      substitutes_ = number;
    } else if (word == "u" && !object_) {
      addShown(number > 0 && number < 0x80 ? static_cast<char>(number) : '?');
      unshown_ = substitutes_;
    }
  }

  // Characters behind one in Unicode are for readers that don't know it.
  void addShown(char c) {
    if (unshown_ > 0 && !isSpace(c)) {
      --unshown_;
      return;
    }
    if (template_) {
      if (c != '\r' && c != '\n') out_.templates.back() += c;
    } else if (!passed_ && !isSpace(c)) {
      out_.data += toLower(c);
    }
  }
  void addBytes(std::string_view bytes) {
    if (!object_ || passed_) return;
    constexpr std::string_view digits = "0123456789abcdef";
    for (const char c : bytes) (out_.data += digits[static_cast<uint8_t>(c) >> 4]) += digits[c & 15];
  }

  std::string_view rest_;
  const bool withInnerGroups_;
  RtfText& out_;
  // How deep groups are nested, and where these began; 0: not in any.
  size_t depth_ = 1, object_ = 0, template_ = 0, passed_ = 0;
  int32_t substitutes_ = 1, unshown_ = 0;
};

}  // namespace

RtfText::RtfText(std::string_view rtf, bool withInnerGroups) {
  constexpr uint64_t kCost = 8;  // of a byte
  Purse::pay(kCost * rtf.size());
  RtfReader(rtf, withInnerGroups, *this).read();
}
