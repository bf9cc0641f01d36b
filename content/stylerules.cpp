/*
 * Turns selector text into parts, files each rule under one name of its last part, and later finds
 * the filed rules that fit an element. A selector that can't fit at first loses its parts and is
 * dropped by add; one that is only partly understood is kept as doubtful. Rules must be added
 * before find is asked. Matching pays from one budget, and when that is gone find adds doubts.
 * Names point into the selector's text, which must outlive the rules.
 */
#include "content/stylerules.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "core/byteset.h"
#include "core/enclosed.h"
#include "core/runs.h"

namespace {

constexpr uint32_t kMaxRules = 20'000;  // of one body
constexpr size_t kMaxParts = 50;        // of a selector: of more only the last are kept
constexpr int kMaxClasses = 8;          // and attributes, that a selector names of one element

bool isSameName(TBLOCK a, TBLOCK b, bool isExact) {
  return a.len == b.len && (isExact ? a.equals(b) : syntax::equal(a, b));
}

// Whether a list of names, parted by blanks, has one of them.
bool hasName(TBLOCK list, TBLOCK wanted, bool isExact) {
  if (wanted.len > list.len || (isExact && findExact(list, wanted) < 0)) return false;
  TBLOCK next;
  while (!(next = nextWord(list, bitWhiteSpace)).empty() && !isSameName(next, wanted, isExact)) {
  }
  return !next.empty();
}

// Pseudo-classes and -elements that no element has at first, and pieces of elements.
constexpr std::string_view kNeverAtFirst[] = {
    "active",        "after",   "autofill",  "backdrop",    "before",  "first-letter",
    "focus",         "hover",   "marker",    "placeholder", "visited", "target",
    "focus-visible", "invalid", "selection", "future",      "past",    "focus-within"};

bool isNameByte(uint8_t c) {
  return isAny(c, bitAlpha | bitDigit) || c == '-' || c == '_' || c == '\\' || c >= 0x80;
}

// Whether an element has an attribute as in "title", "title=x" or "title~=x".
bool hasAttribute(const TagNames& element, TBLOCK condition, LookBudget& budget) {
  const TBLOCK name = cutBefore(condition, oneOf<"~|^$*= ">).trimmed();
  condition = condition.leftTrimmed();
  const uint8_t relation = condition.empty() ? 0 : condition.front();
  // Relations of two bytes lose the first here and the "=" below: "title~=x" leaves "=x", then
  // "x". For "title=x" only the second step moves.
  if (relation && relation != '=') condition.advance(1);
  condition.advance(relation != 0);
  TBLOCK wanted = condition.trimmed();
  TBLOCK::BlockUnquote(wanted);
  if (!budget.spend(1 + element.params.size() / 2)) return false;
  return std::ranges::any_of(element.params, [&](const TagParam& param) {
    if (!syntax::equal(param.name, name)) return false;
    const std::string_view value = param.value.view(), part = wanted.view();
    if (!budget.spend(value.size() / 16)) return false;
    switch (relation) {
      case 0:
        return true;
      case '=':
        return value == part;
      case '~':
        return hasName(param.value, wanted, true);
      case '|':
        // "lang|=en" fits "en" and "en-us" but not "english": behind the part the value must end
        // or go on with a hyphen.
        return value.starts_with(part) && (value.size() == part.size() || value[part.size()] == '-');
    }
    return !part.empty() && (relation == '^'   ? value.starts_with(part)
                             : relation == '$' ? value.ends_with(part)
                                               : findExact(param.value, wanted) >= 0);
  });
}

// Whether browsers read more of an attribute than hasAttribute: a namespace, or letter case.
bool isOddAttribute(TBLOCK condition) {
  const bool hasNamespace = condition.find('|') >= 0 && condition.view().find("|=") == std::string_view::npos;
  const TBLOCK value = condition.from(textBefore(condition, '=').len + 1).trimmed();
  const bool isQuoted = !value.empty() && isAny(value.front(), bitQuote);
  return hasNamespace || (isQuoted ? value.back() != value.front() : value.any(bitWhiteSpace));
}

}  // namespace

// False means that no element fits at first, which empties the whole selector. What is merely not
// understood returns true and sets isDoubtful, so that the rule stays as a possible one.
bool TSTYLEITEM::readPseudo(Part& part, TBLOCK& rest) {
  const TBLOCK name = cutBefore(rest, [](uint8_t c) { return !isNameByte(c); });
  isInvalid |= name.empty();
  TBLOCK argument;
  if (!rest.empty() && rest.front() == '(') {
    rest.advance(1);
    argument = CutStyleText(rest, ")").trimmed();
    rest.advance(1);
  }
  if (syntax::isSame(name, "root") && part.names.tag.empty()) {
    part.names.tag = toBlock("html");
    return true;
  }
  if (syntax::isAnyOf(name, {"link", "any-link"})) {
    part.attributes.push_back(toBlock("href"));
    return part.names.tag.empty() || syntax::isAnyOf(part.names.tag, {"a", "area"});
  }
  // Only a bare attribute name is taken from ":not". "[hidden]" shrinks from 8 bytes to 6 without
  // its brackets, while the ".a" of ":not(.a)" stays as long as it was and ends as doubtful.
  if (const TBLOCK condition = Unenclosed(argument, '[', ']');
      syntax::isSame(name, "not") && condition.len < argument.len && condition.all(bitAlpha)) {
    part.missing.push_back(condition);
    return true;
  }
  if (name.view().starts_with('-') && !syntax::contains(name, "-any")) return false;
  // What is around a text may well lie under the mouse.
  const bool isUnderMouse = !rest.empty() && syntax::isSame(name, "hover");
  if (syntax::isAnyOf(name, kNeverAtFirst) && !isUnderMouse) return false;
  isDoubtful = true;
  return true;
}

bool TSTYLEITEM::readPart(TBLOCK& rest) {
  Part& part = parts.emplace_back();
  TagNames& names = part.names;
  for (bool isFirst = true; !rest.empty() && !oneOf<" >+~">(rest.front()); isFirst = false) {
    const uint8_t mark = isNameByte(rest.front()) ? 0 : rest.front();
    if (mark) rest.advance(mark == ':' && rest.view().starts_with("::") ? 2 : 1);
    if (mark == '[') {
      const TBLOCK condition = CutStyleText(rest, "]").trimmed();
      isInvalid |= rest.empty() || condition.empty();
      rest.advance(1);
      if (isOddAttribute(condition) || part.attributes.size() == kMaxClasses)
        isDoubtful = true;
      else
        part.attributes.push_back(condition);
      continue;
    }
    if (mark == ':') {
      if (!readPseudo(part, rest)) return false;
      continue;
    }
    if (mark == '&' || mark == '|') {  // the element around a rule, or the end of a namespace
      isDoubtful = true;
      names.tag = {};
      continue;
    }
    const TBLOCK name = cutBefore(rest, [](uint8_t c) { return !isNameByte(c); });
    isInvalid |= mark != '*' && (name.empty() || isAny(name.front(), bitDigit));
    if (!mark || mark == '*') {
      // A tag may only come first, so "[title]p" is invalid, and so is "*p". In "svg|a" a second
      // name is right, which is why an earlier doubt lets it pass.
      isInvalid |= (!isFirst && !isDoubtful) || (mark && !name.empty());
      names.tag = name;
    } else if (mark == '#') {
      names.id = name;
    } else if (mark == '.' && names.classes.empty()) {
      names.classes = name;
    } else if (mark == '.') {
      // Classes are kept as one stretch of the selector's text: "a" grows to "a.b" when the next
      // name begins one byte behind it. In ".a#x.b" it doesn't, so "b" is left out.
      const bool isNext = names.classes.end() + 1 == name.ptr;  // and no attribute stands between them
      if (isNext && std::ranges::count(names.classes, '.') + 1 < kMaxClasses)
        names.classes = TBLOCK::between(names.classes.ptr, name.end());
      else
        isDoubtful = true;
    } else {
      isInvalid = true;
    }
  }
  return true;
}

TSTYLEITEM::TSTYLEITEM(TBLOCK selector) {
  const auto isGap = oneOf<" >+~">;
  TBLOCK rest = selector.trimmed();
  isInvalid = rest.empty() || isGap(rest.front()) || isGap(rest.back());
  while (!isInvalid && !rest.empty()) {
    // Dropping 50 parts at once when there are 100 keeps erasing cheap for very long selectors.
    // The innermost stay, since rules are filed by the last part.
    if (parts.size() == 2 * kMaxParts) {
      parts.erase(parts.begin(), parts.begin() + kMaxParts);
      isDoubtful = true;
    }
    const bool canFit = readPart(rest);
    const TBLOCK gap = cutBefore(rest, [&](uint8_t c) { return !isGap(c); });
    isInvalid |= std::ranges::count_if(gap, oneOf<">+~">) > 1;
    parts.back().isParent = gap.find('>') >= 0;
    if (isInvalid || !canFit) {
      parts.clear();
      return;
    }
    // The parent mark of the part before stays right: "div > h1 + p" becomes "div > p", as h1 and
    // p have the same parent.
    if (std::ranges::any_of(gap, oneOf<"+~">)) {  // what stands beside an element isn't looked at
      parts.pop_back();
      isDoubtful = true;
    }
  }
  // All elements stand in this one, of whose attributes nothing is known.
  if (parts.size() < 2 || !syntax::isSame(parts.front().names.tag, "html")) return;
  const Part& page = parts.front();
  if (page.attributes.empty() && page.missing.empty() && page.names.id.empty() && page.names.classes.empty())
    parts.erase(parts.begin());
}

uint32_t TSTYLEITEM::specificity() const {
  uint32_t idCount = 0, classCount = 0, tagCount = 0;
  for (const Part& part : parts) {
    idCount += !part.names.id.empty();
    tagCount += !part.names.tag.empty();
    classCount += static_cast<uint32_t>(part.attributes.size() + part.missing.size());
    if (!part.names.classes.empty())
      classCount += 1 + static_cast<uint32_t>(std::ranges::count(part.names.classes, '.'));
  }
  // Each count is capped so that it can't spill into the bits of the next: 3 for ids, 4 for
  // classes and attributes, 3 for tags. "#top td.note" gives 128 + 8 + 1 = 137; the greatest value
  // is 1023.
  return std::min(idCount, 7u) << 7 | std::min(classCount, 15u) << 3 | std::min(tagCount, 7u);
}

bool TSTYLEITEM::Part::fits(const TagNames& element, bool isExact, LookBudget& budget) const {
  if (!budget.spend((names.tag.len + names.id.len) / 16)) return false;
  if (names.tag.len && !syntax::equal(names.tag, element.tag)) return false;
  if (names.id.len && !isSameName(names.id, element.id, isExact)) return false;
  for (TBLOCK classes = names.classes; !classes.empty();) {
    const TBLOCK name = cutBefore(classes, oneOf<".">);
    classes.advance(1);
    if (name.len > element.classes.len || !budget.spend(element.classes.len / 16) ||
        !hasName(element.classes, name, isExact))
      return false;
  }
  const auto has = [&](TBLOCK condition) { return hasAttribute(element, condition, budget); };
  return std::ranges::all_of(attributes, has) && std::ranges::none_of(missing, has);
}

// A name whose bit in marks is unset can't be there, so the index isn't asked. The result points
// into a vector and may not survive another entry, so add looks again after pushing one.
TSTYLEITEMVECT::Entry* TSTYLEITEMVECT::Names::find(TBLOCK name, bool isExact) {
  if (!(marks & NameMarks::of(name))) return nullptr;
  const int64_t at =
      index.find(name, isExact ? TBLOCK::NoConvTable : syntax::fold, static_cast<uint32_t>(entries.size()),
                 [this](uint32_t i) { return entries[i].name; });
  return at < 0 ? nullptr : &entries[static_cast<size_t>(at)];
}

void TSTYLEITEMVECT::add(TSTYLEITEM selector, const Style& declared, bool isDoubtful) {
  if (declared.empty() || selector.parts.empty()) return;
  if (isFull()) {
    wasCut_ = true;
    return;
  }
  partCount_ += selector.parts.size();
  // The order of arrival fills the lower 20 bits, so of two equally specific rules the later ranks
  // higher. The limit of 20'000 rules keeps it below 1'048'576, where it would change the
  // specificity.
  const uint32_t rank = selector.specificity() << 20 | ++count_;
  const TagNames& last = selector.parts.back().names;
  TBLOCK classes = last.classes;
  const TBLOCK className = TBLOCK::BlockBeforeChar(classes, '.');
  // A rule is filed once, by id, else first class, else tag: "td.note" lies under "note", and fits
  // checks the tag later.
  const TBLOCK name = !last.id.empty()     ? last.id
                      : !className.empty() ? className
                      : last.tag.empty()   ? toBlock("*")
                                           : last.tag;
  Names& names = !last.id.empty() ? ids_ : !className.empty() ? classes_ : tags_;
  const bool isExact = isExact_ && &names != &tags_;
  if (!names.find(name, isExact)) {
    names.entries.push_back({name, {}, {}});
    names.marks |= NameMarks::of(name);
  }
  Entry& entry = *names.find(name, isExact);
  // Short rules name one thing, as "p" or ".note" do: finding the entry already proves that they
  // fit, so their styles are merged. "td.note" names two and must be checked.
  const bool isShort = selector.parts.size() == 1 && classes.empty() &&
                       selector.parts.back().attributes.empty() && selector.parts.back().missing.empty() &&
                       !last.id.empty() + !className.empty() + !last.tag.empty() <= 1;
  Style doubtful = declared;
  doubtful.makeDoubtful();
  asksForOuter_ |= selector.parts.size() > 1 && doubtful.doubts & ldHides;
  if (!isShort) {
    NameMarks around;
    for (const TSTYLEITEM::Part& part : selector.parts)
      if (&part != &selector.parts.back()) around.add(part.names, bitDot);
    entry.longer.push_back({std::move(selector), around, {}});
    entry.doubts |= doubtful.doubts;
  }
  (isShort ? entry.style : entry.longer.back().style).add(isDoubtful ? doubtful : declared, rank);
}

bool TSTYLEITEMVECT::isFull() const {
  return count_ == kMaxRules || partCount_ > kMostParts;
}

// Checks the last part against the element, then walks outward for the others. For "table td > b"
// the td must be the innermost of outer, while table may be anywhere beyond it. place only goes
// down, so a walk looks at an outer element at most once. A spent budget also ends as false, which
// find asks about afterwards.
bool TSTYLEITEMVECT::fits(const TSTYLEITEM& selector, const TagNames& element,
                          const std::vector<Element>& outer) {
  const auto fitsPart = [&](const TSTYLEITEM::Part& part, const TagNames& names) {
    return budget_.spend(1) && part.mayFit(names) && part.fits(names, isExact_, budget_);
  };
  if (!fitsPart(selector.parts.back(), element)) return false;
  size_t place = outer.size();
  for (size_t i = selector.parts.size() - 1; i-- > 0;) {
    const TSTYLEITEM::Part& part = selector.parts[i];
    for (bool fits = false; !fits;) {
      if (!place || budget_.isSpent()) return false;
      fits = fitsPart(part, outer[--place].names);
      if (!fits && part.isParent) return false;
    }
  }
  return true;
}

// outer must not be empty when longer rules are met, as the marks of its last element are read to
// pass over rules without a walk.
void TSTYLEITEMVECT::find(const TagNames& element, const std::vector<Element>& outer, Style& style) {
  const auto addRules = [&](Names& names, TBLOCK name) {
    const Entry* const entry = names.find(name, isExact_ && &names != &tags_);
    if (!entry) return;
    style.add(entry->style);
    for (const Rule& rule : entry->longer) {
      if (budget_.isSpent()) break;
      if (!outer.back().marks.mayHave(rule.around))
        budget_.spend(1);
      else if (fits(rule.selector, element, outer))
        style.add(rule.style);
    }
    // Some longer rules of this name may not have been decided, so what they could do is added as
    // doubt.
    if (!budget_.isSpent()) return;
    wasCut_ = true;
    style.doubts |= entry->doubts;
  };
  addRules(tags_, toBlock("*"));
  addRules(tags_, element.tag);
  if (!element.id.empty()) addRules(ids_, element.id);
  TBLOCK classes = element.classes;
  for (TBLOCK name; !(name = nextWord(classes, bitWhiteSpace)).empty();) addRules(classes_, name);
  // clear keeps wasCut_, so it may stem from an earlier document, or from the budget; isFull ties
  // this doubt to a body whose own rules reached the limit.
  if (isFull() && wasCut_) style.doubts |= ldHides | ldShows;
}
