// Finds single elements in XML texts without parsing them: no entities, no namespaces, no nesting.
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
