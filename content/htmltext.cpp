/*
 * Writes the text of a page as a reader would see it into one buffer, run by run, while elements
 * open and close around the runs. Blanks and line breaks are mostly not written when they are met
 * but owed as flags of the page, and doSpaceAndLine writes them before the next text. Text that
 * may or may not be seen is also reported to unsure_. Text that runs against the direction around
 * it is written as it comes and reversed in place when its turn ends. beginDocument has to come
 * before the runs of a document, and endParsing after the last one.
 */
#include "content/htmltext.h"

#include <algorithm>

#include "core/runs.h"

namespace {

constexpr int16_t kTinyFont = 4;           // text up to this size is tiny
constexpr int16_t kUselessFont = 6;        // up to this size it is useless right after a word,
constexpr int16_t kUselessLetterFont = 9;  // a single character already up to this one,
constexpr int16_t kWordFont = 13;          // when the word is set larger than this
// Words count as small only when they and the text before them have exactly this size.
constexpr int16_t kSmallFont = 10;

uint32_t countLetters(TBLOCK text) {
  return static_cast<uint32_t>(
      std::ranges::count_if(text, [](uint8_t c) { return (BitChars[c] & bitAlpha) != 0; }));
}

uint32_t countTurns(const OpenMarks& marks) {
  return static_cast<uint32_t>(std::ranges::count(marks, true, &OpenMark::turns));
}

// The length for which there is room.
uint32_t reserve(BLOCK& buffer, uint32_t length) {
  // All room is made at once, and nothing here enlarges the buffer later, so pointers into the
  // text stay valid. Without memory the limit is 0, and appendText then refuses whatever isn't
  // empty.
  buffer.empty();
  return buffer.capacity() >= length || buffer.addSpace(length - buffer.capacity()) ? length : 0;
}

}  // namespace

// unsure_ takes limit_, so limit_ has to be declared before it. The address of the buffer is read
// only in the body, after reserve may have changed it.
PageText::PageText(THTMLCONTEXT& page, WBLOCK source)
    : page_(page),
      source_(source),
      limit_(reserve(page.textBuffer, page.textLimit)),
      unsure_(page.unsureText, page.unsurePieces, limit_) {
  page.text = {0, page.textBuffer.data()};
}

// Text of an earlier document stays, and a line is owed to part it from the new one. Its open
// turns are reversed first, or they would go on into the new document.
void PageText::beginDocument() {
  unsure_.beginDocument();
  turnText(0);
  directionMarks_.clear();
  state_ = {};
  page_.setFlag(hcfWord | hcfInvisibleChars, false);
  page_.setFlag(hcfPendingLine, !page_.text.empty());
}

// The turns end before the asides are added, which would otherwise be reversed with them. unsure_
// gets the text only when nothing is added any more. Lines of blanks alone don't count.
void PageText::endParsing() {
  turnText(0);
  appendText(toBlock(asides_));
  unsure_.finish(page_.text);
  for (TBLOCK rest = page_.text; !rest.empty();)
    page_.lineCount += !TBLOCK::NextHeaderLine(rest).all(bitWhiteSpace);
}

// Appends all or nothing. The sum has 64 bits, so it can't wrap around and pass the limit.
bool PageText::appendText(TBLOCK more) {
  TBLOCK& text = page_.text;
  if (uint64_t{text.len} + more.len > limit_) return false;
  if (more.empty()) return true;
  // Copied before the length grows, since the end of the text is where the new bytes belong.
  std::ranges::copy(more, writableText().end());
  text.len += more.len;
  if (run_.ptr)
    run_.len += more.len;
  else
    run_ = text;
  return true;
}

// Brings the number of open turns to `turns`. Ending one reverses the text from its start, the
// innermost first, so that a turn within a turn reads forward again: "ab" with "12" in it is
// "ab12", then "ab21", and at last "12ba".
void PageText::turnText(uint32_t turns) {
  for (; turnStarts_.size() > turns; turnStarts_.pop_back())
    std::reverse(page_.textBuffer.data() + turnStarts_.back(), writableText().end());
  // Turns that are new start at the present end of the text.
  turnStarts_.resize(turns, page_.text.len);
}

// Adds up unseen letters until showText shows something again. The sum is letters times size,
// twice their width: three letters of 2 points give 6 and are no gap yet, a fourth gives 8 and
// makes one. The size must not be negative, which leaveGap sees to.
bool PageText::isGap(uint32_t letters, const Look& look) {
  constexpr uint64_t narrowest = 6;  // a letter is half as wide as its size
  uint64_t& width = state_.unseenWidth;
  if (!(look.strains & lsLetters)) width += uint64_t{letters} * static_cast<uint32_t>(look.fontSize);
  return width > narrowest;
}

// Only ends turns. New ones are opened by showText after the owed blank is written, so that the
// blank stays outside of them.
uint32_t PageText::endTurns(const Look& look) {
  const uint32_t turns = look.turns + countTurns(directionMarks_);
  turnText(std::min(turns, static_cast<uint32_t>(turnStarts_.size())));
  return turns;
}

void PageText::turnAt(uint8_t mark, const Look& look) {
  constexpr size_t mostMarks = 60;
  if (look.isGone) return;
  if (mark == kEndOfTurn || mark == kEndOfIsolate) {
    directionMarks_.resize(directionMarks_.size() - CountEnded(directionMarks_, mark));
  } else if (directionMarks_.size() < mostMarks) {
    const uint32_t turns = look.turns + countTurns(directionMarks_);
    // An odd number of turns means right to left, so a mark turns the text only when it asks for
    // the other direction. One that doesn't is kept as well, because its end mark will look for
    // it.
    directionMarks_.push_back({(mark == kRightToLeft) != (turns % 2 != 0), mark == kIsolate});
  }
}

// No turn goes on over the end of a line, and what was put aside in the line is added at its end,
// before the break.
void PageText::breakLine() {
  turnText(0);
  appendText(toBlock(asides_));
  asides_.clear();
  appendText(crlfBlock);
  state_.lineStart = page_.text.len;
}

// Takes the short text of a box that stands inside a word out again, so that the word can go on,
// and keeps it for the end of the line. This is refused when run_ or `viewed` starts behind the
// start of that text, or while a turn is open. forgetSeams comes last, so it is reached only when
// all else allows the move.
bool PageText::putAside(const Element& element, const uint8_t* viewed) {
  constexpr uint32_t longest = 40;
  const TBLOCK shown = page_.text.from(element.textStart);
  const bool isInWord = element.isAside && element.owed == hcfWord;
  if (!isInWord || shown.len > longest || shown.find('.') >= 0 || !turnStarts_.empty() ||
      std::max(run_.ptr, viewed) > shown.ptr || !unsure_.forgetSeams(shown))
    return false;
  asides_.append(shown.view());
  page_.text.len -= shown.len;
  run_.len -= std::min(run_.len, shown.len);
  return true;
}

// An owed line replaces an owed blank. An unsure blank is reported only outside of turns, because
// a reversal would move it away from the place reported.
void PageText::doSpaceAndLine() {
  const TBLOCK& text = page_.text;
  if (page_.flags & hcfPendingLine)
    breakLine();
  else if (page_.flags & hcfPendingSpace && appendText(toBlock(" ")) && state_.owesUnsure &&
           turnStarts_.empty())
    unsure_.addPiece(text.from(text.len - 1));
  state_.owesUnsure = false;
  page_.setFlag(hcfPendingLine | hcfPendingSpace, false);
}

void PageText::addImage(bool isEmbedded) {
  doSpaceAndLine();
  appendText(toBlock(isEmbedded ? "!%CID%!" : "!%IMG%!"));
}

void PageText::addRule() {
  // A rule at the start of a line needs no break of its own.
  if (page_.text.len > state_.lineStart) page_.setFlag(hcfPendingLine, true);
  doSpaceAndLine();
  appendText(toBlock("----"));
}

// tiNewLine writes its break at once, so two BR leave an empty line. tiLineBreak only owes one, so
// any number of block ends in a row makes a single break. Without layout flags nothing happens and
// the word goes on.
void PageText::partText(uint32_t layout) {
  if (!layout) return;
  unsure_.endWord();
  state_.owesUnsure = false;
  if (layout & (tiNewLine | tiLineBreak)) directionMarks_.clear();
  if (layout & tiNewLine) {
    breakLine();
    page_.setFlag(hcfPendingSpace | hcfPendingLine, false);
  }
  if (layout & tiLineBreak) page_.setFlag(hcfPendingLine, true);
  if (layout & tiSpace) page_.setFlag(hcfPendingSpace, true);
  page_.setFlag(hcfWord, false);
}

void PageText::openElement(const Element& box) {
  if (box.isApart) {
    page_.setFlag(hcfPendingSpace, true);
    unsure_.endAtBox(box.isAside);
  }
  state_.owesUnsure |= box.isDrawnBack && page_.flags & hcfPendingSpace;
}

// An element in the flow parts the text by its layout, though its end only owes a line where its
// start wrote one. If a box showed nothing and left no gap, or its text was put aside, what was
// owed before it is restored and the word around it goes on. Otherwise a blank is owed.
void PageText::closeElement(const Element& closed, bool isBreak, const uint8_t* viewed) {
  if (!closed.isApart) {
    partText(isBreak || closed.parts() & tiNewLine ? uint32_t{tiLineBreak} : closed.parts());
  } else if ((page_.text.len == closed.textStart && !closed.isGap) || putAside(closed, viewed)) {
    page_.setFlag(hcfSeparators, false);
    page_.setFlag(closed.owed, true);
  } else {
    page_.setFlag(hcfPendingSpace, true);
  }
  state_.owesUnsure |= closed.isDrawnBack && page_.flags & hcfPendingSpace;
}

// An unsure blank that is still owed becomes a sure one here.
void PageText::endWord() {
  unsure_.endWord();
  if (page_.flags & hcfWord || state_.owesUnsure) partText(tiSpace);
}

void PageText::oweBlank(bool isUnsure) {
  if (!isUnsure) return endWord();
  if (!(page_.flags & hcfWord)) return;
  // A sure blank that is owed already stays sure.
  state_.owesUnsure = !(page_.flags & hcfPendingSpace);
  page_.setFlag(hcfPendingSpace, true);
  page_.setFlag(hcfWord, false);
}

// The end of the text since the last blank, while a word is open. Of a word longer than 60 bytes
// it is only the last 60.
TBLOCK PageText::openWord() const {
  constexpr uint32_t longestWord = 60;
  const TBLOCK text = page_.text;
  if (!(page_.flags & hcfWord)) return {};
  const TBLOCK last = text.from(text.len - std::min(text.len, longestWord));
  uint32_t start = last.len;
  while (start && !isAny(last[start - 1], bitWhite)) --start;
  return last.from(start);
}

// Decides what becomes of a run. Sure text that is unseen or blank only leaves a gap; useless or
// doubtful text is reported to unsure_; seen text is written, unless it is useless, or doubtful
// within a turn. The result is the place of the run in the page's text, or in the source when it
// wasn't written there, and empty when there is nothing to point at.
WBLOCK PageText::doText(const THITEM& item, const Look& look) {
  const TBLOCK run = item.text;
  if (run.empty()) return {};
  const bool isSeen = look.isSeen();
  page_.setFlag(hcfInvisibleChars, !isSeen);
  // What a click shows, and some programs show without one, isn't hidden.
  if (!isSeen && !(look.doubts & ldDisplay) && run.len > 1) page_.addInvisible(run);

  const uint32_t length = page_.text.len;
  const bool isTooLong = (look.strains & lsNoWrap && length - state_.lineStart + run.len > kLongestLine) ||
                         (look.strains & lsOwnLines && item.flags & hifLongLine);
  const bool isSure = !isTooLong && look.isSure(length + run.len);
  if (isSure && (!isSeen || item.flags & hifWhiteSpace)) return leaveGap(run.len, look), WBLOCK();

  const bool isUseless = isSeen && page_.flags & hcfWord && look.fontSize <= uselessSize(run.len);
  page_.setFlag(hcfUselessChars, isUseless);
  if (isUseless && run.front() != ' ') page_.uselessAlphaCount += countLetters(run);
  if (look.fontSize > 0 && look.fontSize <= kTinyFont) page_.tinyAlphaCount += countLetters(run);

  if (isUseless || !isSure) addUnsure(run, look);
  const bool isTurned = look.turns || !directionMarks_.empty();
  if (isSeen && !isUseless && (isSure || !isTurned)) return showText(run, look, !isSure);
  if (run.all(bitWhite)) return {};
  page_.setFlag(hcfEmptyLink, false);
  return source_.at(run);
}

// Depends on the size of the text shown last: after 8 points or less nothing is useless, after 12
// it is text up to 4, after 14 a single character up to 9 or a longer run up to 6.
int16_t PageText::uselessSize(uint32_t letters) const {
  if (state_.fontSize <= 2 * kTinyFont) return 0;
  if (state_.fontSize <= kWordFont) return kTinyFont;
  return letters == 1 ? kUselessLetterFont : kUselessFont;
}

void PageText::leaveGap(uint32_t letters, const Look& look) {
  // isGap comes last because it adds to the width, which only text that takes up room may do.
  if (!look.isGone && !look.isCutOff && look.fontSize > 1 && isGap(letters, look)) {
    endTurns(look);
    endWord();
  }
  if (look.isSeen()) page_.setFlag(hcfEmptyLink, false);
}

WBLOCK PageText::showText(TBLOCK run, const Look& look, bool isUnsure) {
  const uint32_t turns = endTurns(look);
  // Blanks at its ends are owed, since nobody sees them at those of a line.
  const bool endsWord = run.back() == ' ';
  if (run.front() == ' ') {
    run.advance(1);
    oweBlank(isUnsure);
  }
  run = run.rightTrimmed();
  if (run.empty()) return {};
  if (!isUnsure) unsure_.endWith(run);
  // Has to be found out before doSpaceAndLine clears the flags: the run continues a word only if
  // no blank or line is owed.
  const bool goesOn = (page_.flags & hcfSeparators) == hcfWord && !turns;
  doSpaceAndLine();
  turnText(turns);
  const bool isShown = appendText(run);
  const WBLOCK text = writableText(), shown = text.from(text.len - run.len);
  if (isShown && isUnsure) unsure_.addPiece(shown);
  if (isShown && goesOn && shown.ptr > text.ptr && isAny(shown.ptr[-1], bitLetter | bitDigit) &&
      isAny(run.front(), bitLetter | bitDigit))
    unsure_.addSeam(shown.ptr);
  page_.setFlag(hcfEmptyLink, false);
  page_.setFlag(page_.flags & hcfAnchor ? hcfNotEmpty : hcfNotEmpty | hcfNoLinkText, true);
  page_.setFlag(hcfWord, true);
  state_.unseenWidth = 0;
  // Compares with the size of the text before, so state_.fontSize may change only after this.
  if (look.fontSize == kSmallFont && state_.fontSize == kSmallFont)
    for (TBLOCK rest = run; !nextWord(rest, bitWordSep).empty();) ++page_.smallWordCount;
  state_.fontSize = look.fontSize;
  if (endsWord) oweBlank(isUnsure);
  // Turned text gets no place, since its bytes will still move when the turn ends.
  return isShown && !turns ? shown : WBLOCK();
}
