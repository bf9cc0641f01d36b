#include "content/outlookview.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/compare.h"
#include "core/runs.h"

namespace {

constexpr uint32_t kFewLetters = 60;  // labels of buttons that others get in another form

// The text up to a mark, which the rest then follows; all of it without one. Brackets are rare on pages, so
// these are looked for.
TBLOCK cutAt(TBLOCK& text, std::string_view mark) {
  const auto bracket = static_cast<uint32_t>(mark.find('['));
  for (int64_t at = -1; (at = text.find('[', static_cast<uint32_t>(at + 1))) >= 0;) {
    const uint32_t start = static_cast<uint32_t>(at) - bracket;
    if (at < bracket || !syntax::beginsWith(text.from(start), mark)) continue;
    const TBLOCK before = text.first(start);
    text.advance(start + static_cast<uint32_t>(mark.size()));
    return before;
  }
  return std::exchange(text, text.from(text.len));
}

// Letters that are shown: not those of tags, entities, styles and settings.
uint32_t lettersIn(TBLOCK html) {
  uint32_t letters = 0;
  while (!html.empty()) {
    const uint8_t c = html.front();
    if (c == '<') {
      for (const std::string_view element : {"style", "xml", "title", "script"})
        if (syntax::beginsWith(html.from(1), element)) {
          const int64_t end = syntax::find(html, "</" + std::string(element));
          html = html.from(end < 0 ? html.len : static_cast<uint32_t>(end));
          break;
        }
      TBLOCK::BlockBeforeChar(html, '>');
    } else if (c == '&') {
      while (!html.empty() && html.front() != ';' && html.front() > ' ') html.advance(1);
    } else {
      letters += (BitChars[c] & bitLetter) != 0;
      html.advance(1);
    }
  }
  return letters;
}

// The value of a condition like "(gte mso 9)|(IE)": Outlook draws with Word, which knows VML.
bool holdsInOutlook(TBLOCK condition) {
  struct Group {
    bool value = false, isAnd = false, isNot = false;
  };
  std::vector<Group> groups(1);
  const auto add = [&](bool value) {
    Group& group = groups.back();
    value ^= group.isNot;
    group = {.value = group.isAnd ? group.value && value : group.value || value};
  };
  while (!condition.empty()) {
    const TBLOCK word = cutBefore(condition, [](uint8_t c) { return !isAny(c, bitAlpha); });
    if (!word.empty() && !syntax::isAnyOf(word, {"lt", "lte", "gt", "gte", "amp"}))
      add(syntax::isAnyOf(word, {"mso", "vml", "true"}));
    if (condition.empty()) break;
    const uint8_t c = condition.front();
    condition.advance(1);
    if (c == '!') {
      groups.back().isNot = !groups.back().isNot;
    } else if (c == '&') {
      groups.back().isAnd = true;
    } else if (c == '(') {
      groups.emplace_back();
    } else if (c == ')' && groups.size() > 1) {
      const bool value = groups.back().value;
      groups.pop_back();
      add(value);
    }
  }
  return std::ranges::any_of(groups, &Group::value);
}

}  // namespace

std::optional<bool> cutOutlookCondition(TBLOCK& text) {
  const std::string_view front = text.view().substr(0, text.view().find("<!"));
  const size_t end = front.find(']');
  if (end == front.npos || !front.substr(end).starts_with("]>")) return {};
  const TBLOCK condition = text.first(static_cast<uint32_t>(end));
  text.advance(condition.len + 2);
  return holdsInOutlook(condition);
}

bool WriteOutlookView(TBLOCK page, STR& out) {
  uint32_t letters = 0;
  std::vector<TBLOCK> view;
  while (true) {
    view.push_back(cutAt(page, kConditional));
    if (page.empty()) break;
    const std::optional<bool> isShown = cutOutlookCondition(page);
    if (!isShown) {
      view.push_back(toBlock(kConditional));
      continue;
    }
    TBLOCK text = cutAt(page, "<![endif]");
    TBLOCK::BlockBeforeChar(page, '>');
    if (!*isShown) continue;
    // Where others see it, too, the comment ends in front of it, and another opens behind it.
    const size_t open = text.view().rfind("<!--");
    const bool isForAll = open != text.view().npos && text.view().rfind("-->") < open;
    if (isForAll) text = text.first(static_cast<uint32_t>(open));
    if (!isForAll) letters += lettersIn(text);
    view.push_back(text);
  }
  if (letters < kFewLetters) return false;
  out.clear();
  for (const TBLOCK text : view) out.add(text);
  return true;
}
