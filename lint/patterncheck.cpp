/*
 * Searches the text of a pattern for signs that are valid but mean something else to the engine
 * than elsewhere, and answers with a sentence or an empty string. One walk over the bytes judges
 * escapes, classes and remarks, and the two ends of the text are looked at after it. A separate
 * walk finds further criteria within a pattern, and a last test tries a compiled pattern on two
 * tiny texts.
 */
#include "lint/patterncheck.h"

#include <algorithm>

#include "core/ascii.h"
#include "dictionary/hstuff.h"

namespace {

constexpr std::string_view kKnownEscapes = "bdDsSwWnrtx";
constexpr struct {
  char letter;
  const char* right;
} kForeignEscapes[] = {{'A', "^"}, {'z', "$"}, {'Z', "$"}, {'h', "[ \\t]"}, {'R', "\\r?\\n"}};

std::string faultOfEscape(char letter) {
  // Has to come first, since "b" is among the known escapes too and would pass below.
  if (letter == 'b')
    return "\\b is a backspace, no word's edge: write (^|\\W) before the word, (\\W|$) behind it";
  if (!(BitChars[static_cast<uint8_t>(letter)] & bitAlpha) ||
      kKnownEscapes.find(letter) != kKnownEscapes.npos)
    return {};
  const std::string fault = std::string("\\") + letter + " is the letter " + letter;
  for (const auto& foreign : kForeignEscapes)
    if (foreign.letter == letter) return fault + ": write " + foreign.right;
  return fault;
}

// As in " # a remark", not in " #123".
bool isRemark(std::string_view text) {
  if (!text.starts_with(" #")) return false;
  const size_t begin = text.find_first_not_of(' ', 2);
  // A "#" with only blanks behind it gives npos and is no remark, while " #remark" is one.
  return begin != text.npos && BitChars[static_cast<uint8_t>(text[begin])] & bitAlpha;
}

// The text up to the next byte that no name of a field or header has.
std::string_view nameIn(std::string_view text) {
  const auto end = std::ranges::find_if_not(text, [](char c) {
    return BitChars[static_cast<uint8_t>(c)] & (bitAlpha | bitDigit | bitDash) || c == '@';
  });
  return {text.begin(), end};
}

}  // namespace

std::string faultOfPattern(TBLOCK pattern) {
  const std::string_view text = pattern.view();
  const auto isHex = [&](size_t i) {
    return i < text.size() && BitChars[static_cast<uint8_t>(text[i])] & bitHexa;
  };
  bool inClass = false;
  // Stops before the last byte, so text[i + 1] exists throughout and a lone backslash at the end
  // isn't taken for an escape.
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    const char c = text[i];
    if (c == '\\') {
      // Steps over the escaped byte, so "\[" opens no class, "\]" closes none, and the "b" in
      // "\\b" is an ordinary letter.
      const char letter = text[++i];
      if (letter == 'x' && !(isHex(i + 1) && isHex(i + 2))) return "two hexadecimal digits stand behind \\x";
      // Within a class "\b" may well be meant as the backspace, so nothing is said there.
      if (std::string fault = inClass && letter == 'b' ? "" : faultOfEscape(letter); !fault.empty())
        return fault;
    } else if (inClass && c == '[' && text[i + 1] == ':') {
      // In "[[:digit:]]" the inner "[" is at 1 and ":]" at 8, so the 9 bytes "[:digit:]" are
      // quoted.
      const size_t end = text.find(":]", i + 2);
      if (end != text.npos)
        return std::string(text.substr(i, end + 2 - i)) +
               " is a list of these characters: write \\d, \\w, \\s or the letters, such as a-z";
    } else if (!inClass && i && isRemark(text.substr(i))) {
      return "what stands behind # belongs to the pattern: remarks begin with \";\"";
    } else if (c == '[') {
      inClass = true;
    } else if (c == ']') {
      inClass = false;
    }
  }
  if (text.starts_with('~')) return "the \"~\" belongs to the pattern: rules compare with = alone";
  // "/a/i" is the shortest text that counts: "//i" has nothing between its slashes.
  if (text.size() > 3 && text.front() == '/' && text.ends_with("/i"))
    return "the slashes belong to the pattern: begin it with (?i)";
  if (text.size() > 2 && (text.front() == '"' || text.front() == '\'') && text.back() == text.front())
    return "the quotes belong to the pattern";
  return {};
}

bool fitsEveryText(const REGEX& pattern) {
  // A pattern has to fit both the empty text and a lone control byte: "a|" does, while "^$|a" fits
  // only the first.
  return pattern.pattern().find('|') >= 0 && !pattern.match(toBlock("")) && !pattern.match(toBlock("\1"));
}

std::string faultOfJoint(TBLOCK pattern) {
  const std::string_view text = pattern.view();
  for (size_t i = 1; i < text.size(); ++i) {
    const std::string_view from = text.substr(i);
    const bool isSign = text[i] == '&' || text[i] == '|' || text[i] == '+';
    const size_t length = isSign                            ? 1
                          : startsWithNoCase(from, " and ") ? 5
                          : startsWithNoCase(from, " or ")  ? 4
                                                            : 0;
    if (!length) continue;
    std::string_view rest = from.substr(length);
    // " and " and " or " bring their own blanks; a sign needs one on either side.
    const bool spaced = !isSign || text[i - 1] == ' ' || rest.starts_with(' ');
    // When only blanks are left the search gives npos, and min() keeps remove_prefix() within the
    // text.
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    const std::string_view written = nameIn(rest);
    TBLOCK name = toBlock(written);
    const int field = HSTUFF::getRegexField(name);
    rest.remove_prefix(written.size());
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    // A field's number is one more than its index, and 0 means none. In "a & Addr=b" the name is
    // "Addr" and "=" follows, so a second criterion begins here.
    if (!field || rest.empty() || std::string_view("=<!$[").find(rest.front()) == std::string_view::npos)
      continue;
    // "&id=" may stand in an address.
    if (spaced || written.starts_with('@') || HSTUFF::getRegexFieldName(field - 1).equals(name))
      return "criteria that are joined stand in parentheses: (Subject=a) & (Addr=b)";
  }
  return {};
}
