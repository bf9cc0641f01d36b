/*
 * Checks one line of attributes and answers with the first fault as a sentence for its writer, or
 * with an empty string. The attributes are read one by one and held against the known names and,
 * for some, against the form of a number. Only when all have passed are the items of the variable
 * checked, and after them the address.
 */
#include "lint/livelistcheck.h"

#include <algorithm>

#include "content/htmllexer.h"
#include "core/tblockvect.h"
#include "dictionary/hstuff.h"
#include "dictionary/tqexpr.h"

namespace {

constexpr const char* kAttributes[] = {"url",       "variable",      "spamstate",       "spamscore",
                                       "spamcause", "match",         "icase",           "comments",
                                       "profil",    "profilexclude", "updatefrequency", "incremental"};

// Those that are numbers.
constexpr struct {
  const char* name;
  const char* example;
} kNumbers[] = {{"spamstate", "1 for spam"},
                {"spamscore", "300"},
                {"match", "1 for yes"},
                {"icase", "1 for yes"},
                {"incremental", "1 for yes"},
                {"comments", "1"},
                {"updatefrequency", "30 for seconds"}};

// Of a variable such as "domain(Url[0:9])".
std::string faultOfVariable(TBLOCK text) {
  TBLOCK name = text;
  if (text.find('(') >= 0) {
    const TBLOCK function = TBLOCK::BlockBeforeChar(name, '(');
    if (!TQEXPR::_FuncNo(function)) return "no function " + std::string(function.view());
  }
  // True when only one of the two stands there, so "host(Url" and "Url)" are both refused.
  if ((text.find('(') >= 0) != text.view().ends_with(')'))
    return "a function has its field in parentheses: host(Url)";
  if (name.find('[') >= 0 && name.find(':') < 0) return "a part of a value is written as in Subject[0:9]";
  // Ends the name at the first "[" or ")": "Url[0:9])" becomes "Url". Without either, the search
  // gives npos and min() keeps the whole length.
  name = name.first(static_cast<uint32_t>(std::min(name.view().find_first_of("[)"), name.view().size())));
  const bool isField = name.find('@') < 0 && HSTUFF::getRegexField(name);  // those of headers need a rule
  return isField ? "" : "no field " + std::string(name.view());
}

}  // namespace

std::string faultOfLiveList(TBLOCK line) {
  const std::string tag = "< " + std::string(line.view());
  TBLOCK url, variables;
  bool hasState = false;
  TagParam attribute;
  for (TagParamReader reader(toBlock(tag)); reader.next(attribute);) {
    const auto is = [&](const char* name) { return TBLOCK::EqualFolded(attribute.name, toBlock(name)); };
    if (std::ranges::none_of(kAttributes, is)) {
      std::string fault = "no attribute " + std::string(attribute.name.view()) + "; there are";
      for (const char* name : kAttributes) fault.append(" ").append(name);
      return fault;
    }
    TBLOCK digits = attribute.value.trimmed();
    // One minus is let through, so "-300" leaves "300". A "-" alone leaves nothing and is refused
    // like an empty value or "3a".
    if (digits.view().starts_with('-')) digits.advance(1);
    const auto number = std::ranges::find_if(kNumbers, is, [](const auto& known) { return known.name; });
    if (number != std::end(kNumbers) && (digits.empty() || !digits.all(bitDigit)))
      return std::string(number->name) + " is a number, such as " + number->example;
    if (is("url")) url = attribute.value.trimmed();
    if (is("variable")) variables = attribute.value.trimmed();
    // Notes only that the attribute is there, whatever its number.
    hasState |= is("spamstate");
  }
  if (url.empty() || variables.empty()) return "a list needs url=\"...\" and variable=\"...\"";
  TBLOCKVECT items;
  items.fillFromBigBlock(variables, ',', true);
  for (const TBLOCK item : items)
    if (std::string fault = faultOfVariable(item); !fault.empty()) return fault;
  const std::string_view address = url.view(), scheme = address.substr(0, address.find("://"));
  if (address.starts_with('/') || (scheme != address && scheme != "http" && scheme != "https"))
    return "the address begins with https:// or http://, in small letters";
  if (url.find('?') < 0) return "the address needs a \"?\" at its end: since=1m is put behind it";
  // Stands last, so that this hint is given only when nothing else is wrong.
  return hasState ? "" : "without spamstate=1 messages on the list are clean";
}
