/*
 * Looks up the attributes of a tag by name, either in the list that a THITEM carries or straight
 * from the text of the tag, and gathers microdata from that list. Both lookups share one name test
 * and stop at the first match, so a later duplicate is not seen.
 */
#include "content/tagparams.h"

#include <algorithm>

#include "core/compare.h"

namespace {

bool isParam(const TagParam& param, std::string_view name) {
  return param.name.len == name.size() && std::ranges::equal(param.name, name, [](uint8_t c, char wanted) {
           return wanted == '~' || syntax::fold[c] == static_cast<uint8_t>(wanted);
         });
}

}  // namespace

const TagParam* SearchTagParams(const THITEM& tag, std::string_view name) {
  const auto found = std::ranges::find_if(tag.params, [=](const TagParam& p) { return isParam(p, name); });
  return found == tag.params.end() ? nullptr : &*found;
}

bool GetTagParamValue(TBLOCK tag, std::string_view name, TBLOCK& value) {
  TagParam param;
  for (TagParamReader reader(tag); reader.next(param);) {
    if (!isParam(param, name)) continue;
    value = param.value.trimmed();
    return !value.empty();
  }
  value = {};
  return false;
}

TMICRODATA ReadMicroData(const THITEM& tag) {
  TMICRODATA data;
  for (const auto& [name, value] : tag.params) {
    if (syntax::isSame(name, "itemtype")) {
      const size_t slash = value.view().rfind('/');
      // Without a slash rfind gives npos, and adding 1 wraps it to 0, so the whole value stays:
      // "a/b/Order" gives "Order", "Plain" gives "Plain".
      TBLOCK::AppendBlockToStr(value.from(static_cast<uint32_t>(slash + 1)), data.itemType);
    } else if (syntax::isSame(name, "itemprop")) {
      TBLOCK::AppendBlockToStr(value, data.itemProp);
    } else if (syntax::isAnyOf(name, {"content", "href", "src"})) {
      TBLOCK::AppendBlockToStr(value, data.content);
    }
  }
  return data;
}
