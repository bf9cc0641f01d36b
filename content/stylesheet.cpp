/*
 * Reads the text of style elements, one for each call of parseStyle. The text is tidied in place
 * and walked once: blocks such as @media are entered or skipped by how they hold for a larger
 * screen, and rules go to styles with a note of whether they are doubtful. Meanwhile page_ gets a
 * sample of the rules and a running count, which loose words raise and words of closed rules
 * lower. Text from content declarations goes to text_.
 */
#include "content/stylesheet.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "content/cssnumber.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/enclosed.h"
#include "core/runs.h"

namespace {

constexpr size_t kStyleTextLimit = 1024;

// Whether a condition holds for the page that a reader sees. The lesser answer is that to "and".
enum class Holds { no, perhaps, yes };

Holds opposite(Holds holds) {
  return holds == Holds::yes ? Holds::no : holds == Holds::no ? Holds::yes : holds;
}

// Whether a size that lies between two limits is at least, or at most, a number.
Holds compare(int32_t low, int32_t high, int32_t number, bool isMost) {
  // Only when both ends of the range fail is the answer no. For widths of 800 to 2500,
  // max-width:600px gives no, max-width:1000px perhaps and min-width:600px yes.
  const bool first = isMost ? low <= number : low >= number, last = isMost ? high <= number : high >= number;
  return first && last ? Holds::yes : first || last ? Holds::perhaps : Holds::no;
}

// A condition like "max-width:600px", on screens that aren't those of phones.
Holds holdsOnScreen(TBLOCK feature) {
  constexpr int32_t narrow = 800, wide = 2500, low = 500, high = 1500, sharp = 3;
  TBLOCK value = feature;
  const TBLOCK name = TBLOCK::BlockBeforeChar(value, ':', true).trimmed();
  const bool isLeast = syntax::beginsWith(name, "min-"), isMost = syntax::beginsWith(name, "max-");
  const auto number = cutCssNumber(value);
  value = value.trimmed();
  // Keywords are judged here, and so is a number without a least or most: "width:600px" ends as
  // perhaps. "-min-" takes in names like -webkit-min-device-pixel-ratio.
  if (!number || !(isLeast || isMost || syntax::contains(name, "-min-"))) {
    if (syntax::isAnyOf(value, {"light", "landscape", "hover", "fine"})) return Holds::yes;
    return syntax::isAnyOf(value, {"dark", "portrait", "none", "coarse"}) ? Holds::no : Holds::perhaps;
  }
  if (!value.empty()) return Holds::no;
  const bool isWidth = syntax::contains(name, "width"), isHeight = syntax::contains(name, "height");
  if (!isWidth && !isHeight) {
    const int32_t unit = number->hasUnit("dpi") ? 96'000 : 1000;
    return compare(unit, sharp * unit, number->thousandths, isMost);
  }
  if (number->thousandths && number->unit.empty()) return Holds::no;
  // Numbers are in thousandths, and an em counts as 16 pixels. 1000 / 16 is 62 in whole numbers,
  // so 800 pixels become 49'600, or 49.6em, and min-width:48em holds.
  const int32_t unit = number->hasUnit("em") || number->hasUnit("rem") ? 1000 / 16 : 1000;
  return isWidth ? compare(narrow * unit, wide * unit, number->thousandths, isMost)
                 : compare(low * unit, high * unit, number->thousandths, isMost);
}

// A media query like "only screen and (min-width:1px)". One that browsers don't understand fits nothing.
Holds fitsScreen(TBLOCK query) {
  Holds fits = Holds::yes;
  bool isNegated = false, isAfterWord = false;
  for (query = query.trimmed(); !query.empty(); query = query.leftTrimmed()) {
    const bool isFeature = query.front() == '(';
    if (isFeature) query.advance(1);
    const TBLOCK word =
        isFeature ? TBLOCK::BlockBeforeChar(query, ')', true) : nextWord(query, bitWhiteSpace);
    // Conditions and "and" take turns. "screen and" with nothing behind it fails, and another
    // joining word such as "or" leaves the answer open.
    if (isAfterWord) {
      if (query.empty()) return Holds::no;
      if (!syntax::isSame(word, "and")) return Holds::perhaps;
    } else if (isFeature) {
      fits = std::min(fits, holdsOnScreen(word));
    } else if (syntax::isAnyOf(word, {"not", "only"})) {
      isNegated = syntax::isSame(word, "not");
      continue;
    } else {
      fits = std::min(fits, syntax::isAnyOf(word, {"all", "screen"}) ? Holds::yes : Holds::no);
    }
    isAfterWord = !isAfterWord;
  }
  return isNegated ? opposite(fits) : fits;
}

Holds isForScreen(TBLOCK queries) {
  Holds fits = queries.trimmed().empty() ? Holds::yes : Holds::no;
  while (!queries.empty()) fits = std::max(fits, fitsScreen(TBLOCK::BlockBeforeChar(queries, ',', true)));
  return fits;
}

// Whether browsers know a declaration like "(display:grid)".
Holds isSupported(TBLOCK condition) {
  StyleCursor declaration(Unenclosed(condition, '(', ')'));
  TBLOCK name, value;
  // The answer is never no: what isn't a single known declaration stays perhaps, so the rules
  // inside are read as doubtful.
  const bool isKnown =
      GetFirstStyleProp(declaration, name, value) && declaration.empty() && IsStyleValue(name, value);
  return isKnown ? Holds::yes : Holds::perhaps;
}

// Whether the rules in the block of an at-rule count.
Holds hasRules(TBLOCK atRule) {
  const TBLOCK name =
      cutBefore(atRule, [](uint8_t c) { return BitChars[c] & (bitWhiteSpace | bitParenthesis); });
  if (syntax::isSame(name, "@media")) return isForScreen(atRule);
  if (syntax::isSame(name, "@supports")) return isSupported(atRule.trimmed());
  // Rules in these count less than later ones, or not for all elements.
  const bool isOther = syntax::isAnyOf(name, {"@layer", "@container", "@scope", "@starting-style"});
  return isOther ? Holds::perhaps : Holds::no;
}

// Collapses blanks. Other control bytes make no name of what they stand in.
WBLOCK withoutBlankRuns(WBLOCK text) {
  // Writing over the text being read works because out never gets ahead of the reading. last
  // starts as a blank so that leading ones vanish.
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

}  // namespace

void StyleSheets::parseStyle(const THITEM& element) {
  Holds holds = Holds::yes;  // for all rules of the element
  for (const auto& [name, value] : element.params) {
    if (syntax::isSame(name, "media")) holds = isForScreen(value);
    if (syntax::isSame(name, "type") && !value.empty() && !syntax::isSame(value, "text/css")) return;
  }
  if (holds == Holds::no) return;
  // The text between the first ">" and "</style" is changed in the source itself, and the
  // selectors and declarations cut from it below point there.
  const WBLOCK text = WithoutEscapes(
      withoutBlankRuns(source_.at(splitAt(splitAt(element.text, ">").behind, "</style").before)));
  TBLOCK body = text;
  // More rules may be elsewhere, or were commented out by an editor: then there is nothing to measure.
  const bool isPart = syntax::contains(body, ".css") || syntax::beginsWith(body, "{cke_protected}");
  const int32_t valueBefore = page_.styleValue;
  const size_t textBefore = page_.styleText.size();
  BlankComments(text);

  uint32_t conditions = 0;  // around the rules: they hold, but from some on only perhaps
  // The depth from which rules are only possible: 0 for the whole element, UINT32_MAX for none. In
  // "@media screen{@layer a{" both conditions and firstDoubt become 2; the next "}" takes
  // conditions to 1 and resets firstDoubt.
  uint32_t firstDoubt = holds == Holds::yes ? UINT32_MAX : 0;
  while (!(body = body.leftTrimmed()).empty()) {
    if (body.view().starts_with("<!--") || body.view().starts_with("-->")) {
      body.advance(body.front() == '<' ? 4 : 3);
      continue;
    }
    if (conditions && body.front() == '}') {
      if (conditions-- == firstDoubt) firstDoubt = UINT32_MAX;
      body.advance(1);
      continue;
    }
    const bool isAtRule = body.front() == '@';
    const TBLOCK selectors = CutStyleText(body, isAtRule ? "{;" : "{").rightTrimmed();
    if (body.empty()) page_.styleValue += countWords(trimToLetters(selectors));
    const bool hasBlock = !body.empty() && body.front() == '{';
    body.advance(1);
    if (!hasBlock) {
      page_.isCovered |=
          syntax::beginsWith(selectors, "@import") && syntax::containsAny(selectors, {"data:", "cid:"});
      continue;
    }
    if (const Holds condition = isAtRule ? hasRules(selectors) : Holds::no; condition != Holds::no) {
      // Only the brace is passed, so the next turns read the rules inside and meet the closing
      // brace above.
      page_.styleValue -= countWords(selectors);
      ++conditions;
      if (condition == Holds::perhaps) firstDoubt = std::min(firstDoubt, conditions);
      continue;
    }
    const TBLOCK declarations = CutStyleText(body, "}").trimmed();
    const bool isClosed = !body.empty();
    body.advance(1);
    if (isClosed && declarations.find(':') < 0) continue;
    const int32_t words = countWords(selectors) + countWords(declarations);
    // Words of a closed rule lower the count; a rule that never ends raises it, unless it is an
    // at-rule.
    page_.styleValue += isClosed || isAtRule ? -words : words;
    const bool hasInner = declarations.find('{') >= 0;
    // An at-rule that doesn't hold and has rules inside, such as @media print, goes no further.
    // @font-face has none and passes for its text and images; its "@" makes the selector invalid,
    // so no rule is added.
    if (!isAtRule || !hasInner) parseStyleBlock(selectors, declarations, conditions >= firstDoubt);
    if (!isAtRule && hasInner) parseInnerRules(declarations);
  }
  if (!isPart) return;
  // Only the count and the sample are taken back; rules, images and shown text already added stay.
  page_.styleValue = valueBefore;
  page_.styleText.resize(textBefore);
}

// Looks for text followed by "{". Only that brace is passed, so the inside is walked too and
// deeper rules are found. In "color:red;&:hover{color:blue}" the first piece ends at ";" and is
// skipped, and the second becomes a doubtful rule.
void StyleSheets::parseInnerRules(TBLOCK declarations) {
  while (!declarations.empty()) {
    const TBLOCK selectors = cutBefore(declarations, oneOf<";{}">);
    const bool isRule = !declarations.empty() && declarations.front() == '{';
    declarations.advance(1);
    TBLOCK rest = declarations;
    if (isRule) parseStyleBlock(selectors.trimmed(), cutBefore(rest, oneOf<"{}">), true);
  }
}

void StyleSheets::parseStyleBlock(TBLOCK selectors, TBLOCK declarations, bool isDoubtful) {
  if (page_.styleText.size() + selectors.len + declarations.len + 2 <= kStyleTextLimit) {
    TBLOCK::AppendBlockToStr(selectors, page_.styleText);
    page_.styleText += '{';
    TBLOCK::AppendBlockToStr(declarations, page_.styleText);
    page_.styleText += "} ";
  }
  Style style;
  style.read(source_.at(declarations), 0, isOldPage_);
  std::vector<TSTYLEITEM> items;
  size_t partCount = 0;
  // Browsers pass over the rule when they don't know one of its selectors.
  bool isInvalid = style.empty();
  // Selectors are gathered first, because an invalid one further on voids the whole list. In "p,"
  // the comma is still there after "p", so an empty selector is read next, which is invalid. A
  // doubt about one selector passes to the others.
  for (bool goesOn = true; goesOn && !isInvalid; selectors.advance(1)) {
    TSTYLEITEM item(CutStyleText(selectors, ","));
    isDoubtful |= item.isDoubtful;
    isInvalid = item.isInvalid;
    if (!item.parts.empty() && partCount <= TSTYLEITEMVECT::kMostParts) {
      partCount += item.parts.size();
      items.push_back(std::move(item));
    }
    goesOn = !selectors.empty();
  }
  if (!isInvalid)
    for (TSTYLEITEM& item : items) styles.add(std::move(item), style, isDoubtful);
  // Reached for invalid rules as well, so their content and images are noted too.
  addContent(style.content);
  page_.addStyleImage(style.imageUrl, {});
}

// Joins quoted pieces into one line and takes names from attr() until shownAttributes has 8; other
// bytes are passed one at a time. "'Hi' attr(title)" gives the text "Hi" and the name "title".
void StyleSheets::addContent(TBLOCK content) {
  constexpr size_t mostAttributes = 8;
  constexpr std::string_view attribute = "attr(";
  std::string shown;
  while (!content.empty()) {
    if (syntax::beginsWith(content, attribute)) {
      content.advance(static_cast<uint32_t>(attribute.size()));
      const TBLOCK name = nextWord(content, bitWhiteSpace | bitParenthesis | bitComma);
      if (shownAttributes.size() < mostAttributes) shownAttributes.push_back(name);
      continue;
    }
    const uint8_t quote = content.front();
    content.advance(1);
    if (isAny(quote, bitQuote)) shown += TBLOCK::BlockBeforeChar(content, static_cast<char>(quote)).view();
  }
  text_.addUnsureLine(toBlock(shown), Look());
}
