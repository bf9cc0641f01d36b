#include "toolkit/xml.h"

#include "toolkit/ascii.h"
#include "toolkit/escapes.h"

std::string xmlStartTag(std::string_view element) {
  return "<(" + std::string(element) + R"re()(\s|[/>]|$))re";
}

std::string xmlEndTag(std::string_view element) {
  return "</" + std::string(element) + ">";
}

std::string xmlAttribute(std::string_view attribute) {
  return std::string(attribute) + R"re(=("|'))re";
}

XmlResult findElement(std::string_view text, const Pattern& startTag, const Pattern& endTag, XmlElement& out,
                      size_t& cursor) {
  out = {};
  std::string_view rest = text.substr(std::min(cursor, text.size()));
  const auto start = startTag.find(rest);
  if (!start) return XmlResult::absent;
  const auto passTo = [&](const char* place) {
    rest.remove_prefix(static_cast<size_t>(place - rest.data()));
    cursor = text.size() - rest.size();
  };
  passTo(start->group(1).data() + start->group(1).size());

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

  const auto end = endTag.find(rest);
  if (!end) return XmlResult::malformed;
  const std::string_view value = rest.substr(0, end->end - end->whole.size());
  passTo(rest.data() + end->end - 1);
  out.attributes = attributes;
  if (value.empty()) return XmlResult::empty;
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
  const size_t length = findUnescaped(rest, match->group(1).front());
  if (length == rest.npos) return XmlResult::malformed;
  if (isBlank(rest.substr(0, length))) return XmlResult::empty;
  out = rest.substr(0, length);
  return XmlResult::found;
}
