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
constexpr const char* kNumbers[] = {"spamstate", "spamscore",   "match",          "icase",
                                    "comments",  "incremental", "updatefrequency"};

// Of a variable such as "domain(Url[0:9])".
std::string faultOfVariable(TBLOCK text) {
  TBLOCK name = text;
  if (text.find('(') >= 0) {
    const TBLOCK function = TBLOCK::BlockBeforeChar(name, '(');
    if (!TQEXPR::_FuncNo(function)) return "no function " + std::string(function.view());
  }
  name = name.first(static_cast<uint32_t>(std::min(name.view().find_first_of("[)"), name.view().size())));
  return HSTUFF::getRegexField(name) ? "" : "no field " + std::string(name.view());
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
    if (digits.view().starts_with('-')) digits.advance(1);
    if (std::ranges::any_of(kNumbers, is) && (digits.empty() || !digits.all(bitDigit)))
      return std::string(attribute.name.view()) + " is a number, such as 1 for yes";
    if (is("url")) url = attribute.value.trimmed();
    if (is("variable")) variables = attribute.value.trimmed();
    hasState |= is("spamstate");
  }
  if (url.empty() || variables.empty()) return "a list needs url=\"...\" and variable=\"...\"";
  TBLOCKVECT items;
  items.fillFromBigBlock(variables, ',', true);
  for (const TBLOCK item : items)
    if (std::string fault = faultOfVariable(item); !fault.empty()) return fault;
  if (url.find('?') < 0) return "the address needs a \"?\" at its end: since=1m is put behind it";
  return hasState ? "" : "without spamstate=1 messages on the list are clean";
}
