/*
 * Finds the opening tag of a script that names its language, and the closing tag, in one forward
 * pass. Both searches go from "<" to "<" and let passScript read the tag's name; the opening one
 * then has speaksJavascript look through the attributes. The helpers shorten the view they are
 * given as they match, so what remains of it tells the place in the text.
 */
#include "pdf/scripttags.h"

#include "pdf/cursor.h"
#include "pdf/find.h"

namespace {

constexpr ScriptTag none{npos, npos};

// Passes a letter, plain or as an entity.
bool passLetter(std::string_view& text, char letter) {
  // The text stays as it was when the letter doesn't match, so a caller may try another one.
  if (text.starts_with(letter)) {
    text.remove_prefix(1);
    return true;
  }
  if (!text.starts_with("&#")) return false;
  const std::string_view digits = PdfCursor(text.substr(2)).digits();
  const auto code = static_cast<unsigned char>(letter);
  // Three decimal digits, of which a leading zero is dropped: "s" gives 115, "a" gives 097 and
  // then 97. They are compared as text, so the entity has to be written in just this way.
  const char expected[] = {static_cast<char>('0' + code / 100), static_cast<char>('0' + code / 10 % 10),
                           static_cast<char>('0' + code % 10)};
  const std::string_view number = std::string_view(expected, 3).substr(code < 100);
  if (digits != number || !text.substr(2 + digits.size()).starts_with(';')) return false;
  text.remove_prefix(3 + digits.size());
  return true;
}

// On failure the letters matched so far are already gone from the text.
bool passWord(std::string_view& text, std::string_view word) {
  for (const char letter : word) {
    if (!passLetter(text, letter)) return false;
  }
  return true;
}

constexpr bool isNamePart(char c) {
  return isLetter(c) || isDigit(c);
}

// Passes "script", with or without a prefix as in "xfa:script".
bool passScript(std::string_view& text) {
  constexpr size_t kTag = 64;  // what any costs
  size_t prefix = 0;
  while (prefix < text.size() && isNamePart(text[prefix])) ++prefix;
  payForReading(kTag + prefix);
  // A name that reaches the end of the text is no tag. This also keeps the indexing below in
  // bounds when the text is empty.
  if (prefix == text.size()) return false;
  if (prefix && text[prefix] == ':') {
    // A copy, since the word may fail halfway and the text is still needed from its start below.
    std::string_view behind = text.substr(prefix + 1);
    if (passWord(behind, "script")) {
      text = behind;
      return true;
    }
  }
  return (prefix || text[0] == '&') && passWord(text, "script");
}

// Whether attributes name the language, with something before it and behind it.
bool speaksJavascript(std::string_view attributes) {
  constexpr uint64_t kCost = 4;  // of a place where the name may begin
  Purse::pay(kCost * attributes.size());
  // Starting at 1 leaves a character before the name. Only "j" and "s" may be capitals, so
  // "JAVASCRIPT" isn't found.
  for (size_t i = 1; i < attributes.size(); ++i) {
    std::string_view text = attributes.substr(i);
    const auto pass = [&](char small, char capital) {
      return passLetter(text, small) || passLetter(text, capital);
    };
    if (pass('j', 'J') && passWord(text, "ava") && pass('s', 'S') && passWord(text, "cript") && !text.empty())
      return true;
  }
  return false;
}

}  // namespace

ScriptTag find_script_begin(std::string_view text) {
  for (size_t at = find_text(text, "<"); at != npos; at = find_text(text, "<", at + 1)) {
    while (at + 1 < text.size() && text[at + 1] == '<') ++at;
    std::string_view rest = text.substr(at + 1);
    if (!passScript(rest)) continue;
    const size_t length = find_text(rest, ">");
    // Without a ">" from here on no later tag can end either, and looking on would read the same
    // rest repeatedly.
    if (length == npos) break;
    // The rest is the tail of the text, so the difference in size is where the attributes begin.
    // For "<script a>" this is 10 - 3 + 2 = 9, the place of ">".
    const size_t end = text.size() - rest.size() + length;
    if (speaksJavascript(rest.substr(0, length))) return {at, end + 1};
    at = end;  // a tag within it has but a part of its attributes
  }
  return none;
}

ScriptTag find_script_end(std::string_view text) {
  for (size_t at = find_text(text, "</"); at != npos; at = find_text(text, "</", at + 1)) {
    std::string_view rest = text.substr(at + 2);
    if (!passScript(rest)) continue;
    // Space may stand before the ">": "</x:script >" gives 0 and 12.
    PdfCursor cursor(rest);
    cursor.spaces();
    if (cursor.pass(">")) return {at, text.size() - rest.size() + cursor.offset()};
  }
  return none;
}
