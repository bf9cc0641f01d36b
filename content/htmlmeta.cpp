/*
 * Takes from a META tag the charset of the page, the address to which it refreshes, or a named
 * value such as its keywords. An http-equiv attribute is looked at first, then charset, then name,
 * so one tag serves one purpose. metaValue finds a value by the same table of names by which
 * parseMeta stored it.
 */
#include "content/htmlmeta.h"

#include "content/tagparams.h"
#include "core/compare.h"

namespace {

// In the order of HtmlMeta.
constexpr const char* HtmlMetaTokens[hmCount] = {
    "Title",         "Publisher", "Keywords",  "Reply-to",  "Category", "Robots",       "Description",
    "Revisit-after", "Author",    "Copyright", "Generator", "Abstract", "IdentifierUrl"};

// The value behind `name` and "=" in a text, up to a blank outside double quotes; false when there is none.
bool findParameter(TBLOCK content, std::string_view name, TBLOCK& value) {
  const int64_t at = syntax::find(content, name);
  if (at < 0) return false;
  value = content.from(static_cast<uint32_t>(at + name.size())).leftTrimmed();
  if (value.len < 2 || value.front() != '=') return false;
  value.advance(1);
  // `value` now begins behind "=". Of "a b" c the blank in quotes is passed over, and a b remains
  // without its quotes.
  const int64_t end = value.findUnquoted(' ');
  if (end >= 0) value.len = static_cast<uint32_t>(end);
  value = value.trimmed().unquoted();
  return true;
}

}  // namespace

const TBLOCK* THTMLCONTEXT::metaValue(TBLOCK name) const {
  for (uint32_t i = 0; i < hmCount; ++i)
    if (syntax::isSame(name, HtmlMetaTokens[i])) return &metaValues[i];
  return nullptr;
}

void parseMeta(const THITEM& tag, WBLOCK source, THTMLCONTEXT& page) {
  TBLOCK kind, content, value;
  const bool hasContent = GetTagParamValue(tag, "content", content);
  if (GetTagParamValue(tag, "http-equiv", kind)) {
    if (syntax::isSame(kind, "content-type") && findParameter(content, "charset", value)) {
      page.charset.clear();
      page.charset.setName(value);
    } else if (syntax::isSame(kind, "refresh") && findParameter(content, "url", value)) {
      WBLOCK url = source.at(value);
      page.links.add(url, toBlock("HttpRefresh"), &page.nestedUrls);
    }
  } else if (GetTagParamValue(tag, "charset", value)) {
    page.charset.clear();
    page.charset.setName(value);
  } else if (hasContent && GetTagParamValue(tag, "name", kind)) {
    // The value is a view into the tag, not a copy; a later META of the same name replaces it.
    for (uint32_t i = 0; i < hmCount; ++i)
      if (syntax::isSame(kind, HtmlMetaTokens[i])) page.metaValues[i] = content;
  }
}
