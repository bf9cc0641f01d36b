// Finds single elements in XML texts without parsing them: no entities, no namespaces, no nesting. Where a
// sender may hide something from such a search, XmlTags reads the tags as parsers do.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "toolkit/pattern.h"

enum class XmlResult {
  found = 0,
  absent = 1,
  malformed = 3,  // a tag, an element or a value that doesn't end
  empty = 4,
};

// Views into the text searched, empty when there is none.
struct XmlElement {
  std::string_view value;       // between the tags; " " when that is all white space
  std::string_view attributes;  // what the start tag has behind the name, leading blanks included
};

// Patterns for the tags of an element and for an attribute up to its opening quote.
std::string xmlStartTag(std::string_view element);
std::string xmlEndTag(std::string_view element);
std::string xmlAttribute(std::string_view attribute);

// The first element behind the cursor, which moves behind what was read of it. `out` is set when it is found,
// and when it is empty, then with its attributes if it has any.
XmlResult findElement(std::string_view text, const Pattern& startTag, const Pattern& endTag, XmlElement& out,
                      size_t& cursor);

// All elements with a value or attributes, at most `max`. Found when any has a value, empty when there are
// only empty ones. One that is malformed voids all before it.
XmlResult findElements(std::string_view text, const Pattern& startTag, const Pattern& endTag,
                       std::vector<XmlElement>& out, size_t max = SIZE_MAX);

// The value of an attribute, without its quotes; empty when it is blank.
XmlResult findAttribute(std::string_view attributes, const Pattern& attribute, std::string_view& out);

// The text with characters of ASCII in place of references to them by number.
std::string undoXmlReferences(std::string_view text);

// The tags of a text, one after the other.
class XmlTags {
 public:
  explicit XmlTags(std::string_view text) : rest_(text) {}

  // False behind the last one, and at one that doesn't end.
  bool next();

  std::string_view name() const { return name_; }  // without a prefix
  bool opens() const { return !closing_ && !empty_; }
  bool closes() const { return closing_; }
  bool broken() const { return broken_; }
  // The value of an attribute, its character references of ASCII undone; empty without one.
  std::string attribute(std::string_view name) const;

 private:
  std::string_view rest_;
  std::string_view name_, attributes_;
  bool closing_ = false, empty_ = false, broken_ = false;
};

// A text in UTF-16 as ASCII, with "?" for what isn't; false, and `out` untouched, for any other text.
bool xmlFromUtf16(std::string_view text, std::string& out);
