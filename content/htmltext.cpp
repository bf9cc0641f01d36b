// The visible text of a body, and text that is there but can't be seen.
#include <algorithm>

#include "content/htmlcontext.h"
#include "core/byteset.h"
#include "core/direction.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

constexpr int16_t kTinyFont = 4;           // text up to this size is tiny
constexpr int16_t kUselessFont = 6;        // up to this size it is useless right after a word,
constexpr int16_t kUselessLetterFont = 9;  // a single character already up to this one,
constexpr int16_t kWordFont = 13;          // when the word is set larger than this
constexpr int16_t kSmallFont = 10;

// Stand for letters that the internal form can't hold.
constexpr ByteSet kMarkers("?\x81\x8D\x8F\x90\x9D"sv);

uint32_t countLetters(TBLOCK text) {
  return static_cast<uint32_t>(
      std::ranges::count_if(text, [](uint8_t c) { return (BitChars[c] & bitAlpha) != 0; }));
}

uint32_t countTurns(const OpenMarks& marks) {
  return static_cast<uint32_t>(std::ranges::count(marks, true, &OpenMark::turns));
}

}  // namespace

bool THTMLCONTEXT::appendText(TBLOCK more) {
  if (uint64_t{text.len} + more.len > textLimit) return false;
  if (more.empty()) return true;
  std::ranges::copy(more, writableText().end());
  text.len += more.len;
  if (textRun.ptr)
    textRun.len += more.len;
  else
    textRun = text;
  return true;
}

void THTMLCONTEXT::turnText(uint32_t turns) {
  for (; turnStarts.size() > turns; turnStarts.pop_back())
    std::reverse(textBuffer.data() + turnStarts.back(), writableText().end());
  turnStarts.resize(turns, text.len);
}

bool THTMLCONTEXT::isGap(uint32_t letters, const Look& look) {
  constexpr uint64_t narrowest = 6;  // a letter is half as wide as its size
  if (!(look.strains & lsLetters)) unseenWidth += uint64_t{letters} * static_cast<uint32_t>(look.fontSize);
  return unseenWidth > narrowest;
}

uint32_t THTMLCONTEXT::endTurns(const Look& look) {
  const uint32_t turns = look.turns + countTurns(directionMarks);
  turnText(std::min(turns, static_cast<uint32_t>(turnStarts.size())));
  return turns;
}

void THTMLCONTEXT::breakLine() {
  turnText(0);
  appendText(toBlock(asides));
  asides.clear();
  appendText(crlfBlock);
  lineStart = text.len;
}

bool THTMLCONTEXT::putAside(const Element& element) {
  constexpr uint32_t longest = 40;
  const TBLOCK shown = text.from(element.textStart);
  const bool isInWord = element.isAside && element.owed == hcfWord;
  // Nothing may view it, as links do.
  if (!isInWord || shown.len > longest || shown.find('.') >= 0 || !turnStarts.empty() ||
      std::max(textRun.ptr, anchorText.ptr) > shown.ptr ||
      (!unsurePieces.empty() && unsurePieces.back().end() > shown.ptr))
    return false;
  asides.append(shown.view());
  while (!seams.empty() && seams.back().ptr >= shown.ptr) seams.pop_back();
  text.len -= shown.len;
  textRun.len -= std::min(textRun.len, shown.len);
  return true;
}

void THTMLCONTEXT::doSpaceAndLine() {
  if (flags & hcfPendingLine)
    breakLine();
  else if (flags & hcfPendingSpace && appendText(toBlock(" ")) && owesUnsure && turnStarts.empty())
    unsurePieces.push_back(text.from(text.len - 1));
  owesUnsure = false;
  setFlag(hcfPendingLine | hcfPendingSpace, false);
}

void THTMLCONTEXT::partText(uint32_t layout) {
  if (layout) joinsUnsure = joinsSurer = owesUnsure = false;
  if (layout & (tiNewLine | tiLineBreak)) directionMarks.clear();
  if (layout & tiNewLine) {
    breakLine();
    setFlag(hcfPendingSpace | hcfPendingLine, false);
  }
  if (layout & tiLineBreak) setFlag(hcfPendingLine, true);
  if (layout & tiSpace) setFlag(hcfPendingSpace, true);
  if (layout) setFlag(hcfWord, false);
}

void THTMLCONTEXT::endWord() {
  joinsUnsure = joinsSurer = false;
  if (flags & hcfWord || owesUnsure) partText(tiSpace);
}

void THTMLCONTEXT::oweBlank(bool isUnsure) {
  if (!isUnsure) return endWord();
  if (!(flags & hcfWord)) return;
  owesUnsure = !(flags & hcfPendingSpace);
  setFlag(hcfPendingSpace, true);
  setFlag(hcfWord, false);
}

void THTMLCONTEXT::addSurerText(TBLOCK run) {
  const Look& look = elements.look();
  const int doubtful = look.doubtful + !look.isSeen();
  if (surerText.empty()) surerDoubts = doubtful;
  hasSurerText |= doubtful != surerDoubts;
  if (doubtful > surerDoubts) return;
  if (doubtful < surerDoubts) surerText.clear();
  surerDoubts = doubtful;
  surerText += run.view();
}

void THTMLCONTEXT::endUnsureText() {
  if (hasSurerText && unsureText.size() + surerText.size() < textLimit)
    unsureText.append("\n").append(surerText);
  surerText.clear();
  hasSurerText = false;
}

void THTMLCONTEXT::addUnsureText(TBLOCK run) {
  constexpr uint32_t longestWord = 60;
  if (run.empty() || unsureText.size() + run.len > textLimit) return;
  if (!joinsUnsure) {
    if (!joinsSurer) endUnsureText();
    hasSurerText |= joinsSurer;
    unsureText += '\n';
    if (flags & hcfWord && run.front() != ' ') {  // it may go on with a word of the text
      const TBLOCK last = text.from(text.len - std::min(text.len, longestWord));
      uint32_t start = last.len;
      while (start && !isAny(last[start - 1], bitWhite)) --start;
      unsureText += last.from(start).view();
    }
    joinsUnsure = joinsSurer = true;
  }
  unsureText += run.view();
  addSurerText(run);
}

void THTMLCONTEXT::addUnsureLine(TBLOCK run) {
  joinsUnsure = joinsSurer = false;
  addUnsureText(run);
  joinsUnsure = joinsSurer = false;
}

void THTMLCONTEXT::addCutWords(const std::vector<TBLOCK>& pieces, std::string_view instead) {
  constexpr uint32_t nearby = 20;
  const auto isBlank = [](uint8_t c) { return isAny(c, bitWhite); };
  const uint8_t* last = text.begin();  // the end of what `phrase` has
  std::string phrase;
  bool isCut = false;
  const auto endPhrase = [&] {
    if (isCut && toBlock(phrase).any(bitLetter) && unsureText.size() + phrase.size() < textLimit)
      unsureText.append("\n").append(phrase);
    phrase.clear();
    isCut = false;
  };
  for (size_t i = 0; i < pieces.size(); ++i) {
    const TBLOCK piece = pieces[i];
    // With the words beside it, since it may be part of a phrase.
    const uint8_t* start = piece.begin();
    while (start > last && !isBlank(start[-1])) --start;
    if (start > last && start[-1] == ' ') --start;
    while (start > last && !isBlank(start[-1])) --start;
    if (start > last) endPhrase();
    phrase += TBLOCK::between(start, piece.begin()).view();
    const bool isInWord = !phrase.empty() && !isBlank(static_cast<uint8_t>(phrase.back()));
    isCut |= isInWord && start < piece.begin() && !isBlank(*piece.begin());
    phrase += instead;
    TBLOCK rest = TBLOCK::between(piece.end(), i + 1 < pieces.size() ? pieces[i + 1].begin() : text.end());
    const TBLOCK more = cutBefore(rest, isBlank);
    isCut |= !more.empty() && (isInWord || !isBlank(piece.end()[-1]));
    phrase += more.view();
    TBLOCK next = rest.first(nearby);
    if (next.len < rest.len) {
      while (!next.empty() && !isBlank(next.back())) --next.len;
      next = next.rightTrimmed();
    }
    phrase += next.view();
    last = next.end();
  }
  endPhrase();
}

void THTMLCONTEXT::doText(const THITEM& item) {
  const TBLOCK run = item.text;
  if (run.empty()) return;
  const Look& look = elements.look();
  const bool isSeen = look.isSeen();
  setFlag(hcfInvisibleChars, !isSeen);
  // What a click shows, and some programs show without one, isn't hidden.
  if (!isSeen && !(look.doubts & ldDisplay) && run.len > 1) addInvisible(run);

  const bool isTooLong = (look.strains & lsNoWrap && text.len - lineStart + run.len > kLongestLine) ||
                         (look.strains & lsOwnLines && item.flags & hifLongLine);
  const bool isSure = !isTooLong && look.isSure(text.len + run.len);
  if (isSure && (!isSeen || item.flags & hifWhiteSpace)) return leaveGap(run.len);

  const bool isUseless = isSeen && flags & hcfWord && look.fontSize <= uselessSize(run.len);
  setFlag(hcfUselessChars, isUseless);
  if (isUseless && run.front() != ' ') uselessAlphaCount += countLetters(run);
  if (look.fontSize > 0 && look.fontSize <= kTinyFont) tinyAlphaCount += countLetters(run);

  if (isUseless || !isSure) addUnsureText(run);
  const bool isTurned = look.turns || !directionMarks.empty();
  if (isSeen && !isUseless && (isSure || !isTurned)) return showText(run, !isSure);
  if (run.all(bitWhite)) return;
  setFlag(hcfEmptyLink, false);
  addItemLinks(source.at(run));
}

int16_t THTMLCONTEXT::uselessSize(uint32_t letters) const {
  if (textFontSize <= 2 * kTinyFont) return 0;
  if (textFontSize <= kWordFont) return kTinyFont;
  return letters == 1 ? kUselessLetterFont : kUselessFont;
}

void THTMLCONTEXT::leaveGap(uint32_t letters) {
  const Look& look = elements.look();
  if (!look.isGone && !look.isCutOff && look.fontSize > 1 && isGap(letters, look)) {
    endTurns(look);
    endWord();
  }
  if (look.isSeen()) setFlag(hcfEmptyLink, false);
}

void THTMLCONTEXT::showText(TBLOCK run, bool isUnsure) {
  const Look& look = elements.look();
  const uint32_t turns = endTurns(look);
  // Blanks at its ends are owed, since nobody sees them at those of a line.
  const bool endsWord = run.back() == ' ';
  if (run.front() == ' ') {
    run.advance(1);
    oweBlank(isUnsure);
  }
  run = run.rightTrimmed();
  if (run.empty()) return;
  if (joinsUnsure && !isUnsure) {
    TBLOCK rest = run;
    const TBLOCK word = nextWord(rest, bitWhite);
    const bool goesOn = !unsureText.ends_with(' ');
    if (goesOn) unsureText += word.view();
    surerText += word.view();
    joinsSurer = rest.empty();
    joinsUnsure = joinsSurer && goesOn;
  }
  const bool goesOn = (flags & hcfSeparators) == hcfWord && !turns;
  doSpaceAndLine();
  turnText(turns);
  const bool isShown = appendText(run);
  const WBLOCK shown = writableText().from(text.len - run.len);
  if (isShown && isUnsure) unsurePieces.push_back(shown);
  if (isShown && goesOn && shown.ptr > text.ptr && isAny(shown.ptr[-1], bitLetter | bitDigit) &&
      isAny(run.front(), bitLetter | bitDigit))
    seams.push_back(shown.first(0));
  setFlag(hcfEmptyLink, false);
  setFlag(flags & hcfAnchor ? hcfNotEmpty : hcfNotEmpty | hcfNoLinkText, true);
  setFlag(hcfWord, true);
  unseenWidth = 0;
  if (look.fontSize == kSmallFont && textFontSize == kSmallFont)
    for (TBLOCK rest = run; !nextWord(rest, bitWordSep).empty();) ++smallWordCount;
  textFontSize = look.fontSize;
  if (isShown && !turns) addItemLinks(shown);
  if (endsWord) oweBlank(isUnsure);
}

void THTMLCONTEXT::doTurnedText(const THITEM& item) {
  constexpr size_t mostMarks = 60;
  for (TBLOCK rest = item.text; !rest.empty();) {
    THITEM piece = item;
    piece.text = cutBefore(rest, isDirectionMark);
    if (piece.text.all(bitWhite)) piece.flags |= hifWhite | hifWhiteSpace;
    doText(piece);
    if (rest.empty()) break;
    const uint8_t mark = rest.front();
    rest.advance(1);
    if (elements.look().isGone) continue;
    if (mark == kEndOfTurn || mark == kEndOfIsolate) {
      directionMarks.resize(directionMarks.size() - CountEnded(directionMarks, mark));
    } else if (directionMarks.size() < mostMarks) {
      const uint32_t turns = elements.look().turns + countTurns(directionMarks);
      directionMarks.push_back({(mark == kRightToLeft) != (turns % 2 != 0), mark == kIsolate});
    }
  }
}

uint32_t CountHiddenWords(TBLOCK text) {
  uint32_t count = 0;
  for (TBLOCK word; !(word = nextWord(text, bitWhiteSpace | bitComma | bitDot)).empty();)
    count += word.len > 1 &&
             std::ranges::all_of(word, [](uint8_t c) { return BitChars[c] & bitLetter || kMarkers.has(c); });
  return count;
}

void THTMLCONTEXT::addInvisible(TBLOCK hidden) {
  invisibleCharCount += hidden.len;
  invisibleTexts.append(hidden);
}

void THTMLCONTEXT::clearInvisible() {
  invisibleCharCount = 0;
  invisibleTexts.empty();
}
