#include "content/outlookview.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/byteset.h"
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

}  // namespace

TBLOCK cutOutlookCondition(TBLOCK& text) {
  TBLOCK rest = text;
  const TBLOCK condition = cutBefore(rest, oneOf<"<>]">);
  if (!rest.view().starts_with("]>") || !syntax::contains(condition, "mso")) return {};
  text = rest.from(2);
  return condition;
}

bool WriteOutlookView(TBLOCK page, STR& out) {
  uint32_t letters = 0;
  std::vector<TBLOCK> view;
  while (true) {
    view.push_back(cutAt(page, kConditional));
    if (page.empty()) break;
    const TBLOCK condition = cutOutlookCondition(page);
    if (condition.empty()) {
      view.push_back(toBlock(kConditional));  // for Word, or browsers of old
      continue;
    }
    TBLOCK text = cutAt(page, "<![endif]");
    TBLOCK::BlockBeforeChar(page, '>');
    if (condition.find('!') >= 0) continue;  // for all others
    // Where others see it, too, a comment opens behind it.
    const size_t open = text.view().rfind("<!--");
    const bool isForAll =
        open != std::string_view::npos && text.view().find("-->", open) == std::string_view::npos;
    if (isForAll) text = text.first(static_cast<uint32_t>(open));
    if (!isForAll) letters += lettersIn(text);
    view.push_back(text);
  }
  if (letters < kFewLetters) return false;
  out.clear();
  for (const TBLOCK text : view) out.add(text);
  return true;
}
