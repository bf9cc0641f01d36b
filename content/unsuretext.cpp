/*
 * Writes text of doubtful visibility as separate lines. add() joins runs to one line until
 * endWith(), endWord() or endAtBox() ends the word, and beside it `surer_` gathers the least
 * doubtful runs, which endSurer() writes as another line if the doubts differed. At the end,
 * finish() goes over the visible text and adds the phrases that read differently without an unsure
 * piece or with a blank at a seam.
 */
#include "content/unsuretext.h"

#include "core/runs.h"

void UnsureText::beginDocument() {
  endSurer();
  endWord();
  surerDoubts_ = 0;
}

void UnsureText::addSurer(TBLOCK run, const Look& look) {
  const int doubtful = look.doubtful + !look.isSeen();
  // Keeps the runs with the fewest doubts. For runs with 2, 1 and 2 doubts, the second replaces
  // the first, the third is left out, and `hasSurer_` notes that the result differs from the full
  // line.
  if (surer_.empty()) surerDoubts_ = doubtful;
  hasSurer_ |= doubtful != surerDoubts_;
  if (doubtful > surerDoubts_) return;
  if (doubtful < surerDoubts_) surer_.clear();
  surerDoubts_ = doubtful;
  surer_ += run.view();
}

void UnsureText::endSurer() {
  // "Less than" leaves a byte for the line break.
  if (hasSurer_ && lines_.size() + surer_.size() < limit_) lines_.append("\n").append(surer_);
  surer_.clear();
  hasSurer_ = false;
}

void UnsureText::add(TBLOCK run, const Look& look, TBLOCK wordBefore) {
  if (run.empty() || lines_.size() + run.len > limit_) return;
  if (!joins_) {
    if (!joinsSurer_) endSurer();
    // The line has ended but the surer text goes on across it, so it will differ from either line
    // and has to be written.
    hasSurer_ |= joinsSurer_;
    lines_ += '\n';
    if (run.front() != ' ') lines_ += wordBefore.view();
    joins_ = joinsSurer_ = true;
  }
  lines_ += run.view();
  addSurer(run, look);
}

void UnsureText::addLine(TBLOCK run, const Look& look, TBLOCK wordBefore) {
  endWord();
  add(run, look, wordBefore);
  endWord();
}

void UnsureText::endWith(TBLOCK shown) {
  if (!joins_) return;
  const TBLOCK word = nextWord(shown, bitWhite);
  // A blank at the end means that the last word is already complete.
  const bool goesOn = !lines_.ends_with(' ');
  if (goesOn) lines_ += word.view();
  surer_ += word.view();
  // While no visible text has come, the word is still open and a later run may continue it.
  joinsSurer_ = shown.empty();
  joins_ = joinsSurer_ && goesOn;
}

void UnsureText::endAtBox(bool isAside) {
  joins_ = false;
  joinsSurer_ &= isAside;
}

bool UnsureText::forgetSeams(TBLOCK end) {
  // An unsure piece reaches into the part to be forgotten; the seams are left as they are.
  if (!pieces_.empty() && pieces_.back().end() > end.ptr) return false;
  while (!seams_.empty() && seams_.back().ptr >= end.ptr) seams_.pop_back();
  return true;
}

void UnsureText::finish(TBLOCK text) {
  // "unsub", an unsure "xx" and "scribe" give the line "unsubscribe"; a seam in "clickhere" gives
  // "click here".
  endSurer();
  addCutWords(pieces_, "", text);
  addCutWords(seams_, " ", text);
}

void UnsureText::addCutWords(const std::vector<TBLOCK>& pieces, std::string_view instead, TBLOCK text) {
  constexpr uint32_t nearby = 20;
  const auto isBlank = [](uint8_t c) { return isAny(c, bitWhite); };
  const uint8_t* last = text.begin();  // the end of what `phrase` has
  std::string phrase;
  // Whether a piece touches a word. One that stands between blanks changes no word, so its phrase
  // isn't written.
  bool isCut = false;
  const auto endPhrase = [&] {
    if (isCut && toBlock(phrase).any(bitLetter) && lines_.size() + phrase.size() < limit_)
      lines_.append("\n").append(phrase);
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
    // Words lie between this piece and the last phrase, so a new phrase begins. Otherwise `start`
    // has stopped at `last`, and both pieces share one phrase with no text repeated.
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
    // The limit may have cut the last word, so that word is dropped.
    if (next.len < rest.len) {
      while (!next.empty() && !isBlank(next.back())) --next.len;
      next = next.rightTrimmed();
    }
    phrase += next.view();
    last = next.end();
  }
  endPhrase();
}
