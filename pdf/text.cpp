#include "pdf/text.h"

#include <algorithm>

#include "core/ascii.h"
#include "core/charset.h"
#include "core/utf.h"
#include "pdf/cursor.h"
#include "pdf/document.h"

namespace {

// The byte of two hexadecimal digits, or -1.
int hexByte(std::string_view digits) {
  if (digits.size() < 2) return -1;
  const int high = hexValue(digits[0]), low = hexValue(digits[1]);
  return high < 0 || low < 0 ? -1 : high * 16 + low;
}

bool isPlainInName(char c) {
  return isGraph(c) && std::string_view("()<>[]{}/%#").find(c) == std::string_view::npos;
}
bool isText(char c) {
  return isGraph(c) || isSpace(c);
}

// An escape found in a text: its length, 0 if there is none, and the byte that it stands for.
struct Escape {
  size_t length = 0;
  char byte = 0;
};

// Replaces the escapes that `escapeAt` finds and whose byte `wanted` accepts. `next` gives the first place
// from one on where an escape may begin.
template <class Next, class EscapeAt, class Wanted>
Unescaped unescape(std::string_view text, Next next, EscapeAt escapeAt, Wanted wanted) {
  Unescaped result;
  size_t copied = 0;  // bytes of the text that are in the result
  for (size_t i = next(0); i < text.size(); i = next(i)) {
    const Escape escape = escapeAt(i);
    if (escape.length && wanted(escape.byte)) {
      result.text.append(text, copied, i - copied) += escape.byte;
      ++result.escapes;
      copied = i + escape.length;
    }
    i += escape.length ? escape.length : 1;
  }
  if (result.escapes) result.text.append(text, copied);
  return result;
}

// The first of two characters from `i` on.
size_t findEither(std::string_view text, char a, char b, size_t i) {
  while (i < text.size() && text[i] != a && text[i] != b) ++i;
  return i;
}

// The first "#" from `i` on that isn't in a string or a comment, where it would be no escape but, say, part
// of a link. `strings` becomes false at a string without end: what follows can't be told apart any more.
size_t findInNames(std::string_view text, size_t i, bool& strings) {
  for (; i < text.size() && text[i] != '#'; ++i) {
    if (text[i] == '%') {
      i = findEither(text, '\r', '\n', i);
    } else if (text[i] == '(' && strings) {
      const size_t length = find_end_string(text.substr(i + 1));
      strings = length != text.npos;
      if (strings) i += length + 1;
    }
  }
  return i;
}

}  // namespace

Unescaped decode_hex_to_str(std::string_view text, bool dictionary) {
  const auto escapeAt = [&](size_t i) -> Escape {
    const size_t start = text[i] == '#' ? 1 : 2;  // of the digits
    if (start == 2 && text.substr(i + 1, 1) != "x") return {};
    if (!dictionary && start == 1 && i && text[i - 1] == '&') return {};  // an HTML entity
    const int byte = hexByte(text.substr(std::min(i + start, text.size()), 2));
    if (byte < 0) return {};
    return {start + 2, static_cast<char>(byte)};
  };
  if (dictionary) {
    if (text.find('#') == text.npos) return {};
    bool strings = true;
    return unescape(
        text, [&](size_t i) { return findInNames(text, i, strings); }, escapeAt, isPlainInName);
  }
  return unescape(
      text, [&](size_t i) { return findEither(text, '#', '\\', i); }, escapeAt, isText);
}

namespace {

// `wanted` tells which bytes may take the place of an octal escape.
template <class Wanted>
PdfString decodeLiteral(std::string_view text, bool joinLines, Wanted wanted) {
  PdfString result;
  for (size_t i = 0; i < text.size(); ++i) {
    const std::string_view rest = text.substr(i + 1);
    if (text[i] != '\\' || rest.empty()) {
      result.text += text[i];
      continue;
    }
    size_t digits = 0;
    unsigned byte = 0;
    for (; digits < std::min<size_t>(3, rest.size()) && rest[digits] >= '0' && rest[digits] < '8'; ++digits)
      byte = byte * 8 + static_cast<unsigned>(rest[digits] - '0');
    const bool endsLine = rest[0] == '\r' || rest[0] == '\n';
    if (digits && wanted(digits, static_cast<char>(byte))) {
      result.text += static_cast<char>(byte);
      ++result.octalEscapes;
      i += digits;
    } else if (joinLines && endsLine) {
      result.split = true;
      i += rest.starts_with("\r\n") ? 2 : 1;
    } else if (isDigit(rest[0]) || endsLine) {
      result.text += '\\';
    } else {
      constexpr std::string_view names = "nrtbf", bytes = "\n\r\t\b\f";
      const size_t name = names.find(rest[0]);
      result.text += name == names.npos ? rest[0] : bytes[name];
      ++i;
    }
  }
  return result;
}

// A text that begins with the mark of its charset, in UTF-8; others are left out.
std::optional<std::string> markedText(std::string_view text) {
  constexpr std::string_view utf8 = "\xEF\xBB\xBF";
  if (text.starts_with(utf8)) return std::string(text.substr(utf8.size()));
  if (!HasUtf16Mark(toBlock(text))) return {};
  std::string out;
  decodeUtf16(toBlock(text.substr(2)), text[0] == '\xFE', [&](uint32_t codePoint) {
    uint8_t bytes[8];
    out.append(bytes, UcToUtf8(codePoint, bytes));
  });
  return out;
}

}  // namespace

PdfString decode_literal_string(std::string_view text, bool joinLines, bool octal) {
  if (!text.empty() && !isPrint(text[0] == '\\' ? '\0' : text[0])) {
    const auto all = [](size_t, char) { return true; };
    if (auto marked = markedText(decodeLiteral(text, true, all).text)) return {std::move(*marked)};
  }
  return decodeLiteral(text, joinLines,
                       [&](size_t digits, char byte) { return octal && digits > 1 && isText(byte); });
}

std::string string_of(std::string_view value) {
  std::string literal;
  if (value.starts_with('<') && !value.starts_with("<<")) value = literal = decode_hex_encoded_string(value);
  if (!value.starts_with('(')) return {};
  value.remove_prefix(1);
  if (value.ends_with(')')) value.remove_suffix(1);
  return decode_literal_string(value, true, true).text;
}

bool is_plain(std::string_view text) {
  return text.size() >= 8 && std::ranges::all_of(text, [](char c) { return isPrint(c) || isPdfSpace(c); });
}

std::string_view hex_string(std::string_view text, bool onlyPrintable) {
  if (!text.starts_with('<')) return {};
  size_t digits = 0;
  for (size_t i = 1; i < text.size(); ++i) {
    if (text[i] == '>' && digits > 1) return text.substr(0, i + 1);
    if (isPdfSpace(text[i])) continue;
    const int value = hexValue(text[i]);
    if (value < 0 || (onlyPrintable && digits % 2 == 0 && value > 7)) break;
    ++digits;
  }
  return {};
}

std::string decode_hex_encoded_string(std::string_view text) {
  std::string out;
  int high = -1;  // the first digit of a pair
  const auto add = [&](char digit) {
    const int value = std::max(hexValue(digit), 0);
    if (high < 0) {
      high = value;
      return;
    }
    const char byte = static_cast<char>(high * 16 + value);
    high = -1;
    // A backslash has to be escaped too, else it would keep the string from ending where it ends.
    if (byte == '(' || byte == ')' || byte == '\\') out += '\\';
    out += byte;
  };
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '<') {
      out += '(';
    } else if (c == '>') {
      out += ')';
    } else if (!isPdfSpace(c)) {
      add(c);
      if (high >= 0 && i + 2 == text.size()) add('0');
    }
  }
  return out;
}

void process_hex_encoded_string(pdf_document_s& document, pdf_object_s& object, bool onlyPrintable) {
  const std::string_view dictionary = object.dictionary;
  std::string out;
  size_t copied = 0;
  uint32_t replaced = 0;
  for (size_t at = dictionary.find('<'); at != dictionary.npos; at = dictionary.find('<', at + 1)) {
    const std::string_view string = hex_string(dictionary.substr(at), onlyPrintable);
    if (string.empty()) continue;
    out.append(dictionary, copied, at - copied) += decode_hex_encoded_string(string);
    copied = at + string.size();
    ++replaced;
  }
  if (!replaced) return;
  document.flags.set(PdfFlag::hexEncodedString);
  object.flags.set(PdfObjectFlag::hexEncodedString);
  out.append(dictionary, copied);
  object.dictionary = document.keep(std::move(out));
  object.hexStringsReplaced += replaced;
  document.hexStringsReplaced += replaced;
}

std::optional<std::string> remove_comments(std::string_view text) {
  if (text.find('%') == text.npos) return {};
  std::optional<std::string> out;
  size_t copied = 0;
  for (size_t i = findEither(text, '%', '(', 0); i < text.size(); i = findEither(text, '%', '(', i)) {
    if (text[i] == '(') {
      const size_t length = find_end_string(text.substr(i + 1));
      if (length == text.npos) break;
      i += length + 2;
    } else {
      if (!out) out.emplace();
      out->append(text, copied, i - copied);
      copied = i = findEither(text, '\r', '\n', i);
    }
  }
  if (out) out->append(text, copied);
  return out;
}

size_t find_end_string(std::string_view text) {
  size_t open = 1, i = 0;
  for (; i < text.size(); ++i) {
    switch (text[i]) {
      case '\\':
        ++i;
        break;
      case '(':
        ++open;
        break;
      case ')':
        --open;
    }
    if (!open) break;
  }
  payForReading(std::min(i, text.size()));
  return open ? text.npos : i;
}
