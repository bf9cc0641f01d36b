#include "content/stylesheet.h"

#include <algorithm>
#include <string_view>

#include "content/htmlcontext.h"
#include "content/htmlstyle.h"
#include "content/tagparams.h"
#include "core/runs.h"

namespace {

constexpr size_t kStyleTextLimit = 1024;
constexpr int32_t kUncertain = -2;

bool isCombinator(uint8_t c) {
  return c == ' ' || c == '+' || c == '>';
}

bool beginsPart(uint8_t c) {
  return c == '.' || c == '#';
}

// Removes the rest of a text from the first byte that fits on; false without one.
template <class Fits>
bool dropFrom(TBLOCK& text, Fits fits) {
  TBLOCK rest = text;
  text = cutBefore(rest, fits).trimmed();
  return !rest.empty();
}

int32_t countWords(TBLOCK text) {
  int32_t count = 0;
  while (!nextWord(text, bitWordSep).empty()) ++count;
  return count;
}

TBLOCK trimToLetters(TBLOCK text) {
  while (!text.empty() && !(BitChars[text.front()] & bitAlpha)) text.advance(1);
  while (!text.empty() && !(BitChars[text.back()] & bitAlpha)) --text.len;
  return text;
}

struct Split {
  TBLOCK before, behind;
  bool found;
};

// The text before and behind a mark; all of it is before when there is none.
Split splitAt(TBLOCK text, std::string_view mark) {
  const int64_t at = TBLOCK::FindFolded(text, toBlock(mark));
  if (at < 0) return {text, {}, false};
  return {text.first(static_cast<uint32_t>(at)), text.from(static_cast<uint32_t>(at + mark.size())), true};
}

// Cuts off the rest of a block, with the brace that closes it.
TBLOCK cutBlock(TBLOCK& text) {
  uint32_t depth = 1;
  const TBLOCK block = cutBefore(text, [&](uint8_t c) { return !(depth += (c == '{') - (c == '}')); });
  text.advance(1);
  return block;
}

}  // namespace

TSTYLEITEM::TSTYLEITEM(TBLOCK selector) {
  selector = selector.trimmed();
  if (dropFrom(selector, isCombinator)) flags |= ssfMulti;
  if (dropFrom(selector, [](uint8_t c) { return c == ':'; })) flags |= ssfPseudo;
  while (!selector.empty()) {
    const uint8_t* next = std::find_if(selector.begin() + 1, selector.end(), beginsPart);
    const TBLOCK part = selector.first(static_cast<uint32_t>(next - selector.begin()));
    setSelector(part);
    selector.advance(part.len);
  }
}

void TSTYLEITEM::setSelector(TBLOCK part) {
  while (!part.empty() && (part.front() == ',' || BitChars[part.front()] & (bitSemicolon | bitWhiteSpace)))
    part.advance(1);
  if (part.empty()) return;
  switch (part.front()) {
    case '#':
      id = part.from(1);
      break;
    case '.':
      className = part.from(1);
      break;
    case ':':
    case '@':
      break;
    default:
      if (const THTMLTAG named = FindHtmlTag(part); named != htUnknown) tag = named;
  }
}

TSTYLEITEMVECT::Looks* TSTYLEITEMVECT::Names::find(TBLOCK name) {
  const int64_t at = index.find(name, false, static_cast<uint32_t>(entries.size()),
                                [this](uint32_t i) { return entries[i].name; });
  return at < 0 ? nullptr : &entries[static_cast<size_t>(at)].looks;
}

void TSTYLEITEMVECT::add(const TSTYLEITEM& rule) {
  ++count_;
  const auto addTo = [&](Looks& looks) {
    auto look = std::ranges::find(looks, rule.tag, &Look::tag);
    if (look == looks.end()) look = looks.insert(look, Look{rule.tag, {}});
    const int32_t values[] = {rule.color, rule.bgColor, rule.fontSize};
    for (size_t i = 0; i < std::size(values); ++i)
      if (values[i] != -1) look->setters[i] = {rule.flags ? kUncertain : values[i], count_};
  };
  const auto addToName = [&](Names& names, TBLOCK name) {
    if (!names.find(name)) names.entries.push_back({name, {}});
    addTo(*names.find(name));
  };
  if (rule.className.empty())
    addTo(tags_);
  else
    addToName(classes_, rule.className);
  if (!rule.id.empty()) addToName(ids_, rule.id);
}

void TSTYLEITEMVECT::getValues(THTMLTAG tag, TBLOCK className, TBLOCK id, int32_t& color, int32_t& bgColor,
                               int16_t& fontSize) {
  // Takes the values of those rules that were given last, for this tag or for any.
  const auto apply = [&](const Looks& looks, bool any) {
    std::array<Setter, 3> last{};
    for (const Look& look : looks) {
      if (look.tag != tag && !(any && look.tag == htUnknown)) continue;
      for (size_t i = 0; i < last.size(); ++i)
        if (look.setters[i].order > last[i].order) last[i] = look.setters[i];
    }
    if (last[0].order) color = last[0].value;
    if (last[1].order) bgColor = last[1].value;
    if (last[2].order) fontSize = static_cast<int16_t>(last[2].value);
  };
  apply(tags_, false);
  if (const Looks* looks = className.empty() ? nullptr : classes_.find(className)) apply(*looks, true);
  if (const Looks* looks = id.empty() ? nullptr : ids_.find(id)) apply(*looks, true);
}

void THTMLCONTEXT::parseStyle(TBLOCK element) {
  if (!TBLOCK::IsBlockPrefixedByStr(element, "<style")) return;
  TBLOCK body = splitAt(splitAt(element, ">").behind, "</style>").before;
  body = DecodeBlockEntities(body);
  if (body.view().starts_with("<!--")) body = splitAt(body.from(4), "-->").before;
  // The rules may be elsewhere, or were commented out by an editor.
  if (TBLOCK::BlockContainsStr(body, ".css") || TBLOCK::IsBlockPrefixedByStr(body, "{cke_protected}")) return;

  while (!body.empty()) {
    const Split rule = splitAt(body, "{");
    const Split block = splitAt(rule.behind, "}");
    const bool commented = splitAt(rule.before, "/*").found;
    const TBLOCK selectors = (commented ? splitAt(rule.before, "*/").behind : rule.before).trimmed();
    const TBLOCK declarations = block.before.trimmed();
    if (!block.found) {
      styleValue += countWords(trimToLetters(selectors)) + countWords(trimToLetters(declarations));
      break;
    }
    body = block.behind;
    if (selectors.find('@') >= 0 && declarations.find('{') >= 0) {
      // Rules for some devices only, such as phones or printers.
      body = rule.behind;
      styleValue -= countWords(selectors) + countWords(cutBlock(body));
      continue;
    }
    if (selectors.empty() || declarations.find(':') < 0) continue;
    styleValue -= countWords(selectors) + countWords(declarations);
    parseStyleBlock(selectors, declarations);
  }
}

void THTMLCONTEXT::parseStyleBlock(TBLOCK selectors, TBLOCK declarations) {
  if (styleText.size() + selectors.len + declarations.len + 2 <= kStyleTextLimit) {
    TBLOCK::AppendBlockToStr(selectors, styleText);
    styleText += '{';
    TBLOCK::AppendBlockToStr(declarations, styleText);
    styleText += "} ";
  }
  const StyleProps style(declarations);
  int32_t ruleColor = -1, ruleBgColor = -1;
  int16_t ruleFontSize = -1;
  TBLOCK imageUrl;
  GetStyleColor(style, ruleColor);
  GetStyleBackgroundColor(style, ruleBgColor, imageUrl);
  GetStyleFontSize(style, ruleFontSize);
  while (!selectors.empty()) {
    const TBLOCK selector = TBLOCK::BlockBeforeChar(selectors, ',', true);
    if (selector.empty() || selector.find('@') >= 0) continue;
    TSTYLEITEM rule(selector);
    rule.color = ruleColor;
    rule.bgColor = ruleBgColor;
    rule.fontSize = ruleFontSize;
    styles.add(rule);
  }
  if (ruleBgColor == -2 && IsAbsoluteUrl(imageUrl)) {
    images.add(imageUrl, {}, {});
    ++imageCount;
  }
}

void THTMLCONTEXT::getStyleValues(const THITEM& tag, int32_t& tagColor, int32_t& tagBgColor,
                                  int16_t& tagFontSize) {
  TBLOCK className, id;
  if (styles.hasClasses()) GetTagParamValue(tag, "class", className);
  if (styles.hasIds()) GetTagParamValue(tag, "id", id);
  styles.getValues(tag.tag, className, id, tagColor, tagBgColor, tagFontSize);
}
