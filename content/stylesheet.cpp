#include "content/stylesheet.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "content/cssnumber.h"
#include "content/htmlcontext.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/enclosed.h"
#include "core/runs.h"

namespace {

constexpr size_t kStyleTextLimit = 1024;
constexpr uint32_t kMaxRules = 20'000;     // of one body
constexpr uint32_t kMaxLooks = 1'000'000;  // at elements, for selectors that name several
constexpr int32_t kScreenWidth = 1000;     // and height
constexpr int kMaxClasses = 8;             // that a selector names of one element

// What it costs to look whether an element fits a part of a selector.
uint64_t costOf(const TagNames& element, const TSTYLEITEM::Part& part) {
  const uint64_t cost = 1 + element.classes.len / 64 + part.length / 256;
  if (part.attributes.empty() || element.params.empty()) return cost;
  const TBLOCK params = TBLOCK::between(element.params.front().name.ptr, element.params.back().value.end());
  return cost + uint64_t{part.length} * params.len / 4096;
}

bool isSameName(TBLOCK a, TBLOCK b, bool isExact) {
  return a.len == b.len && (isExact ? a.equals(b) : syntax::equal(a, b));
}

// Whether a list of names, parted by blanks, has each name of a list parted by dots.
bool hasClasses(TBLOCK list, TBLOCK wanted, bool isExact) {
  for (TBLOCK name; !(name = textBefore(wanted, '.')).empty(); wanted.advance(name.len + 1)) {
    if (name.len > list.len) return false;
    TBLOCK rest = list, next;
    while (!(next = nextWord(rest, bitWhiteSpace)).empty() && !isSameName(next, name, isExact)) {
    }
    if (next.empty()) return false;
  }
  return true;
}

// Whether a condition like "max-width:600px" holds on a screen.
bool holdsOnScreen(TBLOCK feature) {
  TBLOCK value = feature;
  const TBLOCK name = TBLOCK::BlockBeforeChar(value, ':', true);
  const bool isLeast = syntax::beginsWith(name, "min-"), isMost = syntax::beginsWith(name, "max-");
  const auto number = cutCssNumber(value);
  if (!number || !(isLeast || isMost || syntax::contains(name, "-min-")))
    return syntax::isAnyOf(value.trimmed(), {"light", "landscape", "hover", "fine"});
  const bool isLength = syntax::containsAny(name, {"width", "height"});
  if (!value.trimmed().empty() || (isLength && number->thousandths && number->unit.empty())) return false;
  int32_t size = isLength ? kScreenWidth : 1;
  if (number->hasUnit("em") || number->hasUnit("rem")) size /= 16;
  if (number->hasUnit("dpi")) size = 96;
  return isMost ? number->thousandths >= size * 1000 : number->thousandths <= size * 1000;
}

// Whether a media query like "only screen and (min-width:1px)" fits a screen. One that browsers don't
// understand fits nothing.
bool fitsScreen(TBLOCK query) {
  bool fits = true, isNegated = false, isAfterWord = false, isSure = true;
  for (query = query.trimmed(); !query.empty(); query = query.leftTrimmed()) {
    const bool isFeature = query.front() == '(';
    if (isFeature) query.advance(1);
    const TBLOCK word =
        isFeature ? TBLOCK::BlockBeforeChar(query, ')', true) : nextWord(query, bitWhiteSpace);
    if (isAfterWord) {
      if (!syntax::isSame(word, "and") || query.empty()) return false;
    } else if (isFeature) {
      fits &= holdsOnScreen(word);
      isSure &= word.any(bitDigit);
    } else if (syntax::isAnyOf(word, {"not", "only"})) {
      isNegated = syntax::isSame(word, "not");
      continue;
    } else {
      fits &= syntax::isAnyOf(word, {"all", "screen"});
    }
    isAfterWord = !isAfterWord;
  }
  return isNegated ? !fits && isSure : fits;
}

bool isForScreen(TBLOCK queries) {
  bool fits = queries.trimmed().empty();
  while (!fits && !queries.empty()) fits = fitsScreen(TBLOCK::BlockBeforeChar(queries, ',', true));
  return fits;
}

// Whether browsers know a declaration like "(display:grid)".
bool isSupported(TBLOCK condition) {
  StyleCursor declaration(Unenclosed(condition, '(', ')'));
  TBLOCK name, value;
  return GetFirstStyleProp(declaration, name, value) && declaration.empty() && IsStyleValue(name, value);
}

// Whether the rules in the block of an at-rule count.
bool hasRules(TBLOCK atRule) {
  const TBLOCK name =
      cutBefore(atRule, [](uint8_t c) { return BitChars[c] & (bitWhiteSpace | bitParenthesis); });
  if (syntax::isSame(name, "@media")) return isForScreen(atRule);
  if (syntax::isSame(name, "@supports")) return isSupported(atRule.trimmed());
  return syntax::isSame(name, "@layer");
}

// Collapses blanks. Other control bytes make no name of what they stand in.
WBLOCK withoutBlankRuns(WBLOCK text) {
  uint8_t *out = text.ptr, last = ' ';
  for (uint8_t c : text) {
    if (c <= ' ') c = isAny(c, bitWhiteSpace) ? ' ' : '?';
    if (c == ' ' && last == ' ') continue;
    *out++ = last = c;
  }
  return WBLOCK::between(text.ptr, out);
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
  const int64_t at = syntax::find(text, mark);
  if (at < 0) return {text, {}, false};
  return {text.first(static_cast<uint32_t>(at)), text.from(static_cast<uint32_t>(at + mark.size())), true};
}

// Pseudo-classes and -elements that browsers know: no element fits them as it is at first, or this can't be
// told.
constexpr const char* kPseudos[] = {"active",
                                    "after",
                                    "any-link",
                                    "autofill",
                                    "backdrop",
                                    "before",
                                    "checked",
                                    "default",
                                    "defined",
                                    "dir",
                                    "disabled",
                                    "empty",
                                    "enabled",
                                    "first-child",
                                    "first-letter",
                                    "first-line",
                                    "first-of-type",
                                    "focus",
                                    "focus-visible",
                                    "focus-within",
                                    "has",
                                    "host",
                                    "hover",
                                    "in-range",
                                    "indeterminate",
                                    "invalid",
                                    "is",
                                    "lang",
                                    "last-child",
                                    "last-of-type",
                                    "link",
                                    "marker",
                                    "not",
                                    "nth-child",
                                    "nth-last-child",
                                    "nth-last-of-type",
                                    "nth-of-type",
                                    "only-child",
                                    "only-of-type",
                                    "optional",
                                    "out-of-range",
                                    "placeholder",
                                    "placeholder-shown",
                                    "read-only",
                                    "read-write",
                                    "required",
                                    "root",
                                    "selection",
                                    "target",
                                    "valid",
                                    "visited",
                                    "where"};

bool isNameByte(uint8_t c) {
  return isAny(c, bitAlpha | bitDigit) || c == '-' || c == '_' || c == '\\' || c >= 0x80;
}

// Whether an element has an attribute as in "title", "title=x" or "title~=x".
bool hasAttribute(const TagNames& element, TBLOCK condition) {
  const TBLOCK name = cutBefore(condition, oneOf<"~|^$*= ">).trimmed();
  condition = condition.leftTrimmed();
  const uint8_t relation = condition.empty() ? 0 : condition.front();
  if (relation && relation != '=') condition.advance(1);
  condition.advance(relation != 0);
  TBLOCK wanted = condition.trimmed();
  TBLOCK::BlockUnquote(wanted);
  return std::ranges::any_of(element.params, [&](const TagParam& param) {
    if (!syntax::equal(param.name, name)) return false;
    const std::string_view value = param.value.view(), part = wanted.view();
    switch (relation) {
      case 0:
        return true;
      case '=':
        return value == part;
      case '~':
        return hasClasses(param.value, wanted, true);
      case '|':
        return value.starts_with(part) && (value.size() == part.size() || value[part.size()] == '-');
    }
    return !part.empty() && (relation == '^'   ? value.starts_with(part)
                             : relation == '$' ? value.ends_with(part)
                                               : value.find(part) != value.npos);
  });
}

}  // namespace

bool TSTYLEITEM::readPart(TBLOCK& rest) {
  Part& part = parts.emplace_back();
  TagNames& names = part.names;
  for (bool isFirst = true; !rest.empty() && !oneOf<" >+~">(rest.front()); isFirst = false) {
    const uint8_t mark = isNameByte(rest.front()) ? 0 : rest.front();
    if (mark) rest.advance(mark == ':' && rest.view().starts_with("::") ? 2 : 1);
    if (mark == '[') {
      part.attributes.push_back(CutStyleText(rest, "]").trimmed());
      isInvalid |= rest.empty() || part.attributes.back().empty();
      rest.advance(1);
      continue;
    }
    const TBLOCK name = cutBefore(rest, [](uint8_t c) { return !isNameByte(c); });
    isInvalid |= mark != '*' && (name.empty() || isAny(name.front(), bitDigit));
    if (!mark || mark == '*') {
      isInvalid |= !isFirst || (mark && !name.empty());
      names.tag = name;
    } else if (mark == '#') {
      names.id = name;
    } else if (mark == '.') {
      names.classes = names.classes.empty() ? name : TBLOCK::between(names.classes.ptr, name.end());
    } else if (mark == ':' && syntax::isSame(name, "link") &&
               (names.tag.empty() || syntax::isSame(names.tag, "a"))) {
      part.attributes.push_back(toBlock("href"));
    } else {
      isInvalid |= mark != ':' || !(syntax::isAnyOf(name, kPseudos) || syntax::beginsWith(name, "-webkit-"));
      return false;
    }
  }
  // A class behind an attribute isn't followed by a dot alone.
  return names.classes.find('[') < 0 && std::ranges::count(names.classes, '.') < kMaxClasses;
}

TSTYLEITEM::TSTYLEITEM(TBLOCK selector) {
  const auto isGap = oneOf<" >+~">;
  TBLOCK rest = selector.trimmed();
  isInvalid = rest.empty() || isGap(rest.front()) || isGap(rest.back());
  while (!isInvalid && !rest.empty()) {
    const uint32_t length = rest.len;
    const bool isUnderstood = readPart(rest);
    parts.back().length = length - rest.len;
    const TBLOCK gap = cutBefore(rest, [&](uint8_t c) { return !isGap(c); });
    isInvalid |= std::ranges::count_if(gap, oneOf<">+~">) > 1;
    parts.back().isParent = gap.find('>') >= 0;
    if (isInvalid || !isUnderstood || std::ranges::any_of(gap, oneOf<"+~">)) {
      parts.clear();
      return;
    }
  }
  // All elements stand in this one, of whose attributes nothing is known.
  if (parts.size() < 2 || !syntax::isSame(parts.front().names.tag, "html")) return;
  const Part& page = parts.front();
  if (page.attributes.empty() && page.names.id.empty() && page.names.classes.empty())
    parts.erase(parts.begin());
}

uint32_t TSTYLEITEM::specificity() const {
  uint32_t idCount = 0, classCount = 0, tagCount = 0;
  for (const Part& part : parts) {
    idCount += !part.names.id.empty();
    tagCount += !part.names.tag.empty();
    classCount += static_cast<uint32_t>(part.attributes.size());
    if (!part.names.classes.empty())
      classCount += 1 + static_cast<uint32_t>(std::ranges::count(part.names.classes, '.'));
  }
  return std::min(idCount, 7u) << 7 | std::min(classCount, 15u) << 3 | std::min(tagCount, 7u);
}

bool TSTYLEITEM::Part::fits(const TagNames& element, bool isExact) const {
  return (names.tag.empty() || syntax::equal(names.tag, element.tag)) &&
         (names.id.empty() || isSameName(names.id, element.id, isExact)) &&
         (names.classes.empty() ||
          (!element.classes.empty() && hasClasses(element.classes, names.classes, isExact))) &&
         std::ranges::all_of(attributes, [&](TBLOCK condition) { return hasAttribute(element, condition); });
}

TSTYLEITEMVECT::Entry* TSTYLEITEMVECT::Names::find(TBLOCK name, bool isExact) {
  if (!(marks & markOf(name))) return nullptr;
  const int64_t at = index.find(name, isExact, static_cast<uint32_t>(entries.size()),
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
  const bool isExact = isExact_ && &names != &tags_;
  if (!names.find(name, isExact)) {
    names.entries.push_back({name, {}, {}});
    names.marks |= Names::markOf(name);
  }
  Entry& entry = *names.find(name, isExact);
  const bool isShort = selector.parts.size() == 1 && classes.empty() &&
                       selector.parts.back().attributes.empty() &&
                       !last.id.empty() + !className.empty() + !last.tag.empty() <= 1;
  if (!isShort) entry.longer.push_back({selector, {}});
  (isShort ? entry.style : entry.longer.back().style).add(declared, rank);
}

bool TSTYLEITEMVECT::fits(const TSTYLEITEM& selector, const TagNames& element,
                          const std::vector<Element>& outer) {
  if (!selector.parts.back().fits(element, isExact_)) return false;
  size_t place = outer.size();
  for (size_t i = selector.parts.size() - 1; i-- > 0;) {
    const TSTYLEITEM::Part& part = selector.parts[i];
    for (bool fits = false; !fits;) {
      if (!place) return false;
      const TagNames& names = outer[--place].names;
      looks_ += costOf(names, part);
      fits = looks_ < kMaxLooks && part.fits(names, isExact_);
      if (!fits && (part.isParent || looks_ >= kMaxLooks)) return false;
    }
  }
  return true;
}

void TSTYLEITEMVECT::find(const TagNames& element, const std::vector<Element>& outer, Style& style) {
  const auto addRules = [&](Names& names, TBLOCK name) {
    const Entry* const entry = names.find(name, isExact_ && &names != &tags_);
    if (!entry) return;
    style.add(entry->style);
    for (const Rule& rule : entry->longer) {
      if ((looks_ += costOf(element, rule.selector.parts.back())) >= kMaxLooks) return;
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
  for (const auto& [name, value] : element.params) {
    if (syntax::isSame(name, "media") && !isForScreen(value)) return;
    if (syntax::isSame(name, "type") && !value.empty() && !syntax::isSame(value, "text/css")) return;
  }
  const WBLOCK text = WithoutEscapes(
      withoutBlankRuns(source.at(splitAt(splitAt(element.text, ">").behind, "</style").before)));
  TBLOCK body = text;
  // More rules may be elsewhere, or were commented out by an editor: then there is nothing to measure.
  const bool isPart = syntax::contains(body, ".css") || syntax::beginsWith(body, "{cke_protected}");
  const int32_t valueBefore = styleValue;
  const size_t textBefore = styleText.size();
  BlankComments(text);

  uint32_t conditions = 0;  // that hold around the rules
  while (!(body = body.leftTrimmed()).empty()) {
    if (body.view().starts_with("<!--") || body.view().starts_with("-->")) {
      body.advance(body.front() == '<' ? 4 : 3);
      continue;
    }
    if (conditions && body.front() == '}') {
      --conditions;
      body.advance(1);
      continue;
    }
    const bool isAtRule = body.front() == '@';
    const TBLOCK selectors = CutStyleText(body, isAtRule ? "{;" : "{").rightTrimmed();
    if (body.empty()) styleValue += countWords(trimToLetters(selectors));
    const bool hasBlock = !body.empty() && body.front() == '{';
    body.advance(1);
    if (!hasBlock) continue;
    if (isAtRule && hasRules(selectors)) {
      styleValue -= countWords(selectors);
      ++conditions;
      continue;
    }
    const TBLOCK declarations = CutStyleText(body, "}").trimmed();
    const bool isClosed = !body.empty();
    body.advance(1);
    if (isClosed && declarations.find(':') < 0) continue;
    const int32_t words = countWords(selectors) + countWords(declarations);
    styleValue += isClosed || isAtRule ? -words : words;
    if (!isAtRule || declarations.find('{') < 0) parseStyleBlock(selectors, declarations);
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
  std::vector<TSTYLEITEM> items;
  for (bool goesOn = true; goesOn; selectors.advance(1)) {
    items.emplace_back(CutStyleText(selectors, ","));
    goesOn = !selectors.empty();
  }
  if (std::ranges::none_of(items, &TSTYLEITEM::isInvalid))
    for (const TSTYLEITEM& item : items) styles.add(item, style);
  if (IsAbsoluteUrl(style.imageUrl)) {
    images.add(style.imageUrl, {}, {});
    ++imageCount;
  }
}
