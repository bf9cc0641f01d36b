#include "content/stylesheet.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "content/cssnumber.h"
#include "content/htmlcontext.h"
#include "content/tagparams.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

constexpr size_t kStyleTextLimit = 1024;
constexpr uint32_t kMaxRules = 20'000;     // of one body
constexpr uint32_t kMaxLooks = 1'000'000;  // at elements, for selectors that name several
constexpr int32_t kScreenWidth = 1000;     // and height
constexpr int kMaxClasses = 8;             // that a selector names of one element

// What it costs to look for some classes among those of an element.
uint32_t costOf(const TagNames& element) {
  return 1 + element.classes.len / 64;
}

// Whether a list of names, parted by blanks, has each name of a list parted by dots.
bool hasClasses(TBLOCK list, TBLOCK wanted) {
  for (TBLOCK name; !(name = textBefore(wanted, '.')).empty(); wanted.advance(name.len + 1)) {
    if (name.len > list.len) return false;
    TBLOCK rest = list, next;
    while (!(next = nextWord(rest, bitWhiteSpace)).empty() && !TBLOCK::EqualFolded(next, name)) {
    }
    if (next.empty()) return false;
  }
  return true;
}

// Whether a condition like "max-width:600px" holds on a screen.
bool holdsOnScreen(TBLOCK feature) {
  TBLOCK value = feature;
  const TBLOCK name = TBLOCK::BlockBeforeChar(value, ':', true);
  const bool isLeast = TBLOCK::IsBlockPrefixedByStr(name, "min-"),
             isMost = TBLOCK::IsBlockPrefixedByStr(name, "max-");
  const auto number = cutCssNumber(value);
  if (!number || !(isLeast || isMost || TBLOCK::BlockContainsStr(name, "-min-")))
    return isAnyOf(value.trimmed(), {"light", "landscape", "hover", "fine"});
  int32_t size = containsAny(name, {"width", "height"}) ? kScreenWidth : 1;
  if (number->hasUnit("em") || number->hasUnit("rem")) size /= 16;
  if (number->hasUnit("dpi")) size = 96;
  return isMost ? number->thousandths >= size * 1000 : number->thousandths <= size * 1000;
}

// Whether one of several media queries fits a screen.
bool isForScreen(TBLOCK queries) {
  while (!queries.empty()) {
    TBLOCK query = TBLOCK::BlockBeforeChar(queries, ',', true);
    bool fits = true, isNegated = false;
    while (!query.empty()) {
      if (query.front() == ')') {
        query.advance(1);
      } else if (query.front() == '(') {
        query.advance(1);
        fits &= holdsOnScreen(TBLOCK::BlockBeforeChar(query, ')', true));
      } else {
        const TBLOCK word =
            cutBefore(query, [](uint8_t c) { return BitChars[c] & (bitWhiteSpace | bitParenthesis); });
        if (TBLOCK::BlockCompareStr(word, "not"))
          isNegated = true;
        else
          fits &= isAnyOf(word, {"only", "and", "all", "screen"});
      }
      query = query.leftTrimmed();
    }
    if (fits != isNegated) return true;
  }
  return false;
}

// Whether the rules in the block of an at-rule count.
bool hasRules(TBLOCK atRule) {
  const TBLOCK name =
      cutBefore(atRule, [](uint8_t c) { return BitChars[c] & (bitWhiteSpace | bitParenthesis); });
  if (TBLOCK::BlockCompareStr(name, "@media")) return isForScreen(atRule.trimmed());
  if (TBLOCK::BlockCompareStr(name, "@supports"))
    return !TBLOCK::IsBlockPrefixedByStr(atRule.trimmed(), "not");
  return TBLOCK::BlockCompareStr(name, "@layer");
}

int32_t countWords(TBLOCK text) {
  int32_t count = 0;
  bool inWord = false;
  for (const uint8_t c : text) {
    const bool wasInWord = std::exchange(inWord, !isAny(c, bitWordSep));
    count += inWord && !wasInWord;
  }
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
  constexpr ByteSet nameEnd(" >+~.#:[*("sv);
  const auto isGap = [](uint8_t c) { return c == ' ' || c == '>'; };
  parts.emplace_back();
  for (TBLOCK rest = selector.trimmed(); !rest.empty();) {
    if (isGap(rest.front())) {
      const TBLOCK gap = cutBefore(rest, [&](uint8_t c) { return !isGap(c); });
      parts.back().isParent = gap.find('>') >= 0;
      parts.emplace_back();
      continue;
    }
    const uint8_t mark = nameEnd.has(rest.front()) ? rest.front() : 0;
    if (mark) rest.advance(1);
    const TBLOCK name = cutBefore(rest, nameEnd);
    TagNames& names = parts.back().names;
    if (!mark && !name.empty())
      names.tag = name;
    else if (mark == '#' && !name.empty())
      names.id = name;
    else if (mark == '.' && !name.empty())
      names.classes = names.classes.empty() ? name : TBLOCK::between(names.classes.ptr, name.end());
    else if (mark != '*' && !(mark == ':' && TBLOCK::BlockCompareStr(name, "link"))) {
      parts.clear();
      return;
    }
  }
  const auto isTooLong = [](const Part& part) {
    return std::ranges::count(part.names.classes, '.') >= kMaxClasses;
  };
  if (std::ranges::any_of(parts, isTooLong)) parts.clear();
  // All elements stand in this one.
  if (parts.size() > 1 && TBLOCK::BlockCompareStr(parts.front().names.tag, "html"))
    parts.erase(parts.begin());
}

uint32_t TSTYLEITEM::specificity() const {
  uint32_t idCount = 0, classCount = 0, tagCount = 0;
  for (const Part& part : parts) {
    idCount += !part.names.id.empty();
    tagCount += !part.names.tag.empty();
    if (!part.names.classes.empty())
      classCount += 1 + static_cast<uint32_t>(std::ranges::count(part.names.classes, '.'));
  }
  return std::min(idCount, 7u) << 7 | std::min(classCount, 15u) << 3 | std::min(tagCount, 7u);
}

bool TSTYLEITEM::Part::fits(const TagNames& element) const {
  return (names.tag.empty() || TBLOCK::EqualFolded(names.tag, element.tag)) &&
         (names.id.empty() || TBLOCK::EqualFolded(names.id, element.id)) &&
         (names.classes.empty() || (!element.classes.empty() && hasClasses(element.classes, names.classes)));
}

TSTYLEITEMVECT::Entry* TSTYLEITEMVECT::Names::find(TBLOCK name) {
  if (!(marks & markOf(name))) return nullptr;
  const int64_t at = index.find(name, false, static_cast<uint32_t>(entries.size()),
                                [this](uint32_t i) { return entries[i].name; });
  return at < 0 ? nullptr : &entries[static_cast<size_t>(at)];
}

void TSTYLEITEMVECT::add(const TSTYLEITEM& selector, const Style& declared) {
  if (declared.empty() || selector.parts.empty() || count_ == kMaxRules) return;
  const uint32_t rank = selector.specificity() << 20 | ++count_;
  const TagNames& last = selector.parts.back().names;
  TBLOCK classes = last.classes;
  const TBLOCK className = TBLOCK::BlockBeforeChar(classes, '.');
  const TBLOCK name = !last.id.empty()     ? last.id
                      : !className.empty() ? className
                      : last.tag.empty()   ? toBlock("*")
                                           : last.tag;
  Names& names = !last.id.empty() ? ids_ : !className.empty() ? classes_ : tags_;
  if (!names.find(name)) {
    names.entries.push_back({name, {}, {}});
    names.marks |= Names::markOf(name);
  }
  Entry& entry = *names.find(name);
  const bool isShort = selector.parts.size() == 1 && classes.empty() &&
                       !last.id.empty() + !className.empty() + !last.tag.empty() <= 1;
  if (!isShort) entry.longer.push_back({selector, {}});
  (isShort ? entry.style : entry.longer.back().style).add(declared, rank);
}

bool TSTYLEITEMVECT::fits(const TSTYLEITEM& selector, const TagNames& element,
                          const std::vector<Element>& outer) {
  if (!selector.parts.back().fits(element)) return false;
  size_t place = outer.size();
  for (size_t i = selector.parts.size() - 1; i-- > 0;) {
    const TSTYLEITEM::Part& part = selector.parts[i];
    for (bool fits = false; !fits;) {
      if (!place) return false;
      const TagNames& names = outer[--place].names;
      looks_ += costOf(names);
      fits = looks_ < kMaxLooks && part.fits(names);
      if (!fits && (part.isParent || looks_ >= kMaxLooks)) return false;
    }
  }
  return true;
}

void TSTYLEITEMVECT::find(const TagNames& element, const std::vector<Element>& outer, Style& style) {
  const auto addRules = [&](Names& names, TBLOCK name) {
    const Entry* const entry = names.find(name);
    if (!entry) return;
    style.add(entry->style);
    for (const Rule& rule : entry->longer) {
      if ((looks_ += costOf(element)) >= kMaxLooks) return;
      if (fits(rule.selector, element, outer)) style.add(rule.style);
    }
  };
  addRules(tags_, toBlock("*"));
  addRules(tags_, element.tag);
  if (!element.id.empty()) addRules(ids_, element.id);
  TBLOCK classes = element.classes;
  for (TBLOCK name; !(name = nextWord(classes, bitWhiteSpace)).empty();) addRules(classes_, name);
}

void THTMLCONTEXT::parseStyle(const THITEM& element) {
  TBLOCK value;
  if (GetTagParamValue(element, "media", value) && !isForScreen(value)) return;
  if (GetTagParamValue(element, "type", value) && !TBLOCK::BlockCompareStr(value, "text/css")) return;
  const WBLOCK text =
      DecodeBlockEntities(source.at(splitAt(splitAt(element.text, ">").behind, "</style").before));
  TBLOCK body = text;
  // More rules may be elsewhere, or were commented out by an editor: then there is nothing to measure.
  const bool isPart =
      TBLOCK::BlockContainsStr(body, ".css") || TBLOCK::IsBlockPrefixedByStr(body, "{cke_protected}");
  const int32_t valueBefore = styleValue;
  const size_t textBefore = styleText.size();
  BlankComments(text);
  for (const std::string_view mark : {"<!--", "-->"})
    if (const size_t at = body.view().find(mark); at != std::string_view::npos)
      std::fill_n(text.ptr + at, mark.size(), ' ');

  NextByte nextEnd([](uint8_t c) { return c == '}'; });
  while (!body.empty()) {
    const Split rule = splitAt(body, "{");
    const uint8_t* const end = rule.found ? nextEnd(rule.behind.begin(), body.end()) : body.end();
    TBLOCK selectors = rule.before;
    while (!selectors.empty() && (selectors.front() == '}' || selectors.front() == ' ')) selectors.advance(1);
    selectors = selectors.rightTrimmed();
    const TBLOCK declarations = rule.found ? TBLOCK::between(rule.behind.begin(), end).trimmed() : TBLOCK{};
    if (end == body.end()) {
      styleValue += countWords(trimToLetters(selectors)) + countWords(trimToLetters(declarations));
      break;
    }
    // Such as "@import x;", in front of a rule.
    if (const size_t mark = selectors.view().rfind(';'); mark != std::string_view::npos)
      selectors = selectors.from(static_cast<uint32_t>(mark) + 1).leftTrimmed();
    body = TBLOCK::between(end + 1, body.end());
    if (selectors.find('@') >= 0 && declarations.find('{') >= 0) {
      body = rule.behind;
      styleValue -= countWords(selectors);
      if (!hasRules(selectors)) styleValue -= countWords(cutBlock(body));
      continue;
    }
    if (selectors.empty() || declarations.find(':') < 0) continue;
    styleValue -= countWords(selectors) + countWords(declarations);
    parseStyleBlock(selectors, declarations);
  }
  if (!isPart) return;
  styleValue = valueBefore;
  styleText.resize(textBefore);
}

void THTMLCONTEXT::parseStyleBlock(TBLOCK selectors, TBLOCK declarations) {
  if (styleText.size() + selectors.len + declarations.len + 2 <= kStyleTextLimit) {
    TBLOCK::AppendBlockToStr(selectors, styleText);
    styleText += '{';
    TBLOCK::AppendBlockToStr(declarations, styleText);
    styleText += "} ";
  }
  Style style;
  style.read(source.at(declarations), 0, isOldPage);
  while (!selectors.empty())
    if (const TBLOCK selector = TBLOCK::BlockBeforeChar(selectors, ',', true); selector.find('@') < 0)
      styles.add(TSTYLEITEM(selector), style);
  if (IsAbsoluteUrl(style.imageUrl)) {
    images.add(style.imageUrl, {}, {});
    ++imageCount;
  }
}
