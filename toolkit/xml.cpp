/*
 * Searches XML text in two ways, neither of which builds a tree. findElement, findElements and
 * findAttribute look for patterns made by the three small functions before them, and a cursor
 * carries the position from one element to the next. XmlTags goes from tag to tag instead, passes
 * over comments, CDATA and declarations, and heeds quotes; attribute() then reads from the tag
 * that next() stopped at. Both hand out views, so the text must outlive them.
 */
#include "toolkit/xml.h"

#include <algorithm>
#include <charconv>

#include "core/ascii.h"
#include "core/purse.h"
#include "toolkit/escapes.h"
#include "toolkit/reader.h"
#include "toolkit/search.h"

using namespace std::string_view_literals;

namespace {

size_t nameLength(std::string_view text) {
  return static_cast<size_t>(
      std::find_if(text.begin(), text.end(),
                   [](char c) { return isSpace(c) || c == '=' || c == '/' || c == '>'; }) -
      text.begin());
}

void skipBlanks(std::string_view& text) {
  text.remove_prefix(static_cast<size_t>(std::find_if_not(text.begin(), text.end(), isSpace) - text.begin()));
}

// Where the tag ends that a text begins with, or npos. Quoted values may hold any character.
size_t tagEnd(std::string_view text) {
  // In `a u='>'>` the quote at 4 leads to its partner at 6, and the result is 7. A backslash
  // before a quote means nothing here.
  for (size_t at = 0; (at = text.find_first_of("\"'>", at)) != text.npos; ++at) {
    if (text[at] == '>') return at;
    at = text.find(text[at], at + 1);
    // Without this, ++at would turn npos into 0 and the search would start over without end.
    if (at == text.npos) break;
  }
  return text.npos;
}

}  // namespace

// Group 1 is the name alone; findElement goes on right behind it and so still sees the "/" or ">"
// that follows. The `$` lets a tag cut off after its name match, to be reported as malformed. The
// name goes in unescaped, as part of the pattern.
std::string xmlStartTag(std::string_view element) {
  return "<(" + std::string(element) + R"re()(\s|[/>]|$))re";
}

std::string xmlEndTag(std::string_view element) {
  return "</" + std::string(element) + ">";
}

// Group 1 is the opening quote, which tells findAttribute what closes the value.
std::string xmlAttribute(std::string_view attribute) {
  return std::string(attribute) + R"re(=("|'))re";
}

XmlResult findElement(std::string_view text, const Pattern& startTag, const Pattern& endTag, XmlElement& out,
                      size_t& cursor) {
  out = {};
  std::string_view rest = text.substr(std::min(cursor, text.size()));
  const auto start = startTag.find(rest);
  if (!start) return XmlResult::absent;
  // Keeps `rest` a suffix of `text`, from which the cursor follows. `place` must point into
  // `rest`.
  const auto passTo = [&](const char* place) {
    rest.remove_prefix(static_cast<size_t>(place - rest.data()));
    cursor = text.size() - rest.size();
  };
  passTo(start->group(1).data() + start->group(1).size());

  // Unlike in tagEnd, a backslash shields the character behind it. When nothing closes the tag,
  // the cursor stays behind the name.
  const size_t close = findUnescaped(rest, '>');
  if (close == rest.npos) return XmlResult::malformed;
  std::string_view attributes = rest.substr(0, close);
  const bool selfClosing = attributes.ends_with('/');
  if (selfClosing) attributes.remove_suffix(1);
  if (isBlank(attributes)) attributes = {};
  passTo(rest.data() + close + 1);
  if (selfClosing) {
    out.attributes = attributes;
    return XmlResult::empty;
  }

  // The first end tag counts, even that of an inner element with the same name.
  const auto end = endTag.find(rest);
  if (!end) return XmlResult::malformed;
  const std::string_view value = rest.substr(0, end->end - end->whole.size());
  // Leaves the cursor on the ">" of the end tag: 15 after the 16 characters of x<a:b>text</a:b>.
  passTo(rest.data() + end->end - 1);
  out.attributes = attributes;
  if (value.empty()) return XmlResult::empty;
  // The single blank is a literal, so this view doesn't point into `text`.
  out.value = isBlank(value) ? " " : value;
  return XmlResult::found;
}

XmlResult findElements(std::string_view text, const Pattern& startTag, const Pattern& endTag,
                       std::vector<XmlElement>& out, size_t max) {
  out.clear();
  XmlResult result = XmlResult::absent;
  XmlElement element;
  for (size_t cursor = 0; out.size() < max;) {
    const XmlResult next = findElement(text, startTag, endTag, element, cursor);
    if (next == XmlResult::absent) break;
    // Only reached while there are fewer than `max`: damage behind the last element wanted goes
    // unnoticed.
    if (next == XmlResult::malformed) {
      out.clear();
      return next;
    }
    if (result != XmlResult::found) result = next;
    if (next == XmlResult::found || !element.attributes.empty()) out.push_back(element);
  }
  return result;
}

XmlResult findAttribute(std::string_view attributes, const Pattern& attribute, std::string_view& out) {
  const auto match = attribute.find(attributes);
  if (!match || match->group(1).empty()) return XmlResult::absent;
  const std::string_view rest = attributes.substr(match->end);
  // Only the kind of quote that opened the value closes it. `out` is set for a found value alone,
  // so callers keep their old one otherwise.
  const size_t length = findUnescaped(rest, match->group(1).front());
  if (length == rest.npos) return XmlResult::malformed;
  if (isBlank(rest.substr(0, length))) return XmlResult::empty;
  out = rest.substr(0, length);
  return XmlResult::found;
}

std::string undoXmlReferences(std::string_view text) {
  std::string plain;
  for (size_t at; (at = text.find("&#")) != text.npos;) {
    plain += text.substr(0, at);
    text.remove_prefix(at);
    const bool hex = text.size() > 2 && text[2] == 'x';
    const char* const digits = text.data() + (hex ? 3 : 2);
    uint32_t code = 0;
    const auto [end, error] = std::from_chars(digits, text.data() + text.size(), code, hex ? 16 : 10);
    // A number too large for `code` is an error, and `end` is compared before it is read. Whatever
    // isn't known loses just its "&" to `plain`, and the rest follows as text: &#1234; stays as it
    // is. Results aren't searched again, so &#38;#104; becomes &#104;.
    const bool known = error == std::errc() && end != text.data() + text.size() && *end == ';' && code < 0x80;
    plain += known ? static_cast<char>(code) : '&';
    text.remove_prefix(known ? static_cast<size_t>(end + 1 - text.data()) : 1);
  }
  return plain += text;
}

bool XmlTags::next() {
  // The first match counts, so "!" must come after the two longer marks that begin with it.
  constexpr std::pair<std::string_view, std::string_view> passed[] = {
      {"!--", "-->"}, {"![CDATA[", "]]>"}, {"?", "?>"}, {"!", ">"}};
  for (size_t open; (open = rest_.find('<')) != rest_.npos;) {
    const size_t before = rest_.size();
    rest_.remove_prefix(open + 1);
    const auto* const section =
        std::ranges::find_if(passed, [&](const auto& mark) { return rest_.starts_with(mark.first); });
    const bool isTag = section == std::end(passed);
    const size_t end = isTag ? tagEnd(rest_) : findBytes(rest_, section->second, section->first.size());
    // Pays for the text before the tag and for the tag; without an end, for all that is left.
    Purse::pay(before - rest_.size() + std::min(end, rest_.size()));
    broken_ = end == rest_.npos;
    // Leaving the loop empties `rest_`, so later calls return false too and `broken_` stays set.
    if (broken_) break;
    if (isTag) {
      std::string_view tag = rest_.substr(0, end);
      closing_ = tag.starts_with('/');
      if (closing_) tag.remove_prefix(1);
      empty_ = tag.ends_with('/');
      if (empty_) tag.remove_suffix(1);
      name_ = tag.substr(0, nameLength(tag));
      attributes_ = tag.substr(name_.size());
      // Must follow the line above, which needs the length with the prefix. Without a colon, npos
      // + 1 is 0 and nothing is removed.
      name_.remove_prefix(name_.find(':') + 1);
      rest_.remove_prefix(end + 1);
      return true;
    }
    rest_.remove_prefix(end + section->second.size());
  }
  rest_ = {};
  return false;
}

// Names are compared with their prefix, so x:t isn't t, and the first match counts. The search
// stops at the first thing that isn't a name, "=" and a quoted value. Each call pays for all
// attributes again.
std::string XmlTags::attribute(std::string_view name) const {
  Purse::pay(attributes_.size());
  for (std::string_view rest = attributes_; skipBlanks(rest), !rest.empty();) {
    const std::string_view found = rest.substr(0, nameLength(rest));
    rest.remove_prefix(found.size());
    skipBlanks(rest);
    if (!rest.starts_with('=')) break;
    rest.remove_prefix(1);
    skipBlanks(rest);
    if (rest.empty() || (rest.front() != '"' && rest.front() != '\'')) break;
    const size_t end = rest.find(rest.front(), 1);
    if (end == rest.npos) break;
    if (found == name) return undoXmlReferences(rest.substr(1, end - 1));
    rest.remove_prefix(end + 1);
  }
  return {};
}

bool xmlFromUtf16(std::string_view text, std::string& out) {
  // By its mark, or by the NUL beside a first character as XML has it.
  const auto begins = [&](size_t first, size_t second) {
    return text.size() > 1 && (text[first] == '<' || isSpace(text[first])) && !text[second];
  };
  const bool little = text.starts_with("\xFF\xFE") || begins(0, 1);
  if (!little && !text.starts_with("\xFE\xFF") && !begins(1, 0)) return false;
  std::string plain;
  plain.reserve(text.size() / 2);
  for (; text.size() >= 2; text.remove_prefix(2)) {
    const auto unit = numberAt<uint16_t>(text.data(), little ? std::endian::little : std::endian::big);
    if (unit != 0xFEFF) plain += unit < 0x80 ? static_cast<char>(unit) : '?';
  }
  out = std::move(plain);
  return true;
}
