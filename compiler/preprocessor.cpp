/*
 * Reduces source text to the lines that sections are made of and remembers the place of each.
 * ProcessText reads line by line, cuts comments and passes "$" lines to ProcessDirective, whose
 * includes come back to ProcessText with the same output. Files, places, names and open conditions
 * are members and so last from one source to the next. A result of false climbs through all
 * includers and ends the source; faults that return true let it go on.
 */
#include "compiler/preprocessor.h"

#include <algorithm>

#include "core/charset.h"

namespace {

// Also what ends a file that includes itself.
constexpr uint32_t kMaxIncludes = 32;  // files open at a time

// Where the comment of a line begins: at the first ";" that no backslash precedes. -1 without one.
int64_t commentIn(TBLOCK line) {
  int64_t at = line.find(';');
  // In "a\;b;c" the ";" at 2 is passed over and the one at 4 is found. The loop also ends at -1,
  // and at 0, where nothing can precede.
  while (at > 0 && line[static_cast<uint32_t>(at) - 1] == '\\')
    at = line.find(';', static_cast<uint32_t>(at) + 1);
  return at;
}

// Whether a comment has text on both sides, as in "&nbsp;x", and will have been meant as such.
bool isDoubtful(TBLOCK line, uint32_t comment) {
  const auto isText = [&](uint32_t i) { return i < line.len && !(BitChars[line[i]] & bitWhiteSpace); };
  // "key;note" is doubtful, "key; note" is not, nor is a note right behind a section's "]".
  // Testing `comment` first keeps comment - 1 from wrapping at 0.
  return comment && line[comment - 1] != ']' && isText(comment - 1) && isText(comment + 1);
}

// The next word between spaces; `rest` moves behind it.
TBLOCK nextWord(TBLOCK& rest) {
  while (!rest.empty() && rest.front() == ' ') rest.advance(1);
  // Only spaces part words. At the end of the line the word is empty.
  const int64_t end = rest.find(' ');
  const TBLOCK word = end < 0 ? rest : rest.first(static_cast<uint32_t>(end));
  rest.advance(word.len);
  return word;
}

}  // namespace

bool TPreProcessor::Process(const char* path, BLOCK& out, TKwObj::Values& values) {
  BLOCK text;
  if (!text.loadFrom(path)) {
    files_.emplace_back(path);
    // The path was added first so that the fault has a file to name.
    Fail({static_cast<uint32_t>(files_.size()) - 1, 0}, "can't be read");
    return true;
  }
  return ProcessText(text.block(), path, out, values);
}

bool TPreProcessor::ProcessText(TBLOCK text, const std::string& path, BLOCK& out, TKwObj::Values& values) {
  files_.push_back(path);
  // An index and not a reference, since includes make files_ grow while this file is being read.
  Place place{static_cast<uint32_t>(files_.size()) - 1, 0};
  if (isUtf16(text)) return Fail(place, "is in UTF-16, not in UTF-8");
  text = withoutByteOrderMark(text);
  for (TBLOCK line : TBLOCKVECT(text, false, true)) {
    // Counted before anything is dropped, so places give the line numbers of the file itself.
    ++place.line;
    if (const int64_t comment = commentIn(line); comment >= 0) {
      const auto end = static_cast<uint32_t>(comment);
      if (isDoubtful(line, end))
        faults_.push_back({place, "a comment begins at the \";\": write \\; for the character", false});
      line = line.first(end);
    }
    // After the cut, so that blanks in front of a comment go as well.
    line = line.rightTrimmed();
    // Only a "#" at the very start makes a comment; with a blank before it the line is text.
    if (line.empty() || line.front() == '#') continue;
    if (line.front() == '$') {
      if (!ProcessDirective(line.from(1), place, out, values)) return false;
    } else if (condition_) {
      // Each line put out gets one place. KwSource finds places by line index and relies on this.
      out.add(line);
      out.add(crlfBlock);
      places_.push_back(place);
    }
  }
  return true;
}

bool TPreProcessor::ProcessDirective(TBLOCK directive, Place place, BLOCK& out, TKwObj::Values& values) {
  const TBLOCK name = nextWord(directive);
  // Kept whole for $set, whose assignment may have spaces around the "=".
  const TBLOCK rest = directive;
  const TBLOCK argument = nextWord(directive);
  const auto is = [&](const char* s) { return TBLOCK::EqualFolded(name, toBlock(s)); };

  if (is("ifdef") || is("ifndef")) {
    // For $ifndef the right side is false, so the block is kept when the name is not defined.
    // Conditions are followed in dropped blocks too, or an inner $endif would close the outer
    // block.
    PushCond(CheckDefine(argument) == is("ifdef"), place);
    return true;
  }
  if (is("endif")) return PopCond() || Fail(place, "$endif without a condition");
  // From here on directives in dropped blocks do nothing, not even unknown ones.
  if (!condition_) return true;
  if (is("define")) {
    Define(argument);
    return true;
  }
  if (is("undef")) {
    UnDefine(argument);
    return true;
  }
  if (is("include")) return Include(argument, place, out, values);
  if (is("set")) return SetVar(rest, values) || Fail(place, "not a score, or a name that has one already");
  return Fail(place, "unknown directive $" + std::string(name.view()) + "; \\$ is the character itself");
}

bool TPreProcessor::Include(TBLOCK name, Place place, BLOCK& out, TKwObj::Values& values) {
  if (depth_ == kMaxIncludes) return Fail(place, "includes too deep");
  const std::string& includer = files_[place.file];
  // A name is looked for beside the file that includes it: "b.txt" in "lists/a.txt" becomes
  // "lists/b.txt".
  const std::string path =
      includer.substr(0, includer.find_last_of("/\\") + 1).append(name.view());  // npos + 1 is 0
  BLOCK text;
  if (!text.loadFrom(path.c_str())) {
    // Recorded as an error, but the including file is read on, so its other faults are found in
    // the same run.
    Fail(place, "can't read " + path);
    return true;
  }
  ++depth_;
  const bool done = ProcessText(text.block(), path, out, values);
  --depth_;
  return done;
}

// Returns false so that callers can report and give up in one expression.
bool TPreProcessor::Fail(Place place, std::string text) {
  faults_.push_back({place, std::move(text)});
  return false;
}

int32_t TPreProcessor::IndexofDefine(TBLOCK name) const {
  const auto found = std::find_if(defines_.begin(), defines_.end(), [&](const std::string& defined) {
    return TBLOCK::EqualFolded(toBlock(defined), name);
  });
  return found == defines_.end() ? -1 : static_cast<int32_t>(found - defines_.begin());
}

void TPreProcessor::Define(TBLOCK name) {
  // A name is kept once, whatever its case, so one $undef is enough to remove it.
  if (!name.empty() && !CheckDefine(name)) defines_.emplace_back(name.view());
}

void TPreProcessor::UnDefine(TBLOCK name) {
  if (const int32_t i = IndexofDefine(name); i >= 0) defines_.erase(defines_.begin() + i);
}

void TPreProcessor::PushCond(bool kept, Place place) {
  blocks_.push_back({condition_, place});
  // Inside a dropped block nothing is kept, whatever the inner condition says. PopCond brings back
  // the outer state saved here.
  condition_ = condition_ && kept;
}

bool TPreProcessor::PopCond() {
  if (blocks_.empty()) return false;
  condition_ = blocks_.back().outside;
  blocks_.pop_back();
  return true;
}

std::vector<TPreProcessor::Place> TPreProcessor::openConditions() const {
  std::vector<Place> places;
  for (const Block& block : blocks_) places.push_back(block.begin);
  return places;
}

bool SetVar(TBLOCK assignment, TKwObj::Values& values) {
  const int64_t equals = assignment.find('=');
  if (equals < 0) return false;
  const TBLOCK name = assignment.first(static_cast<uint32_t>(equals)).trimmed();
  const TBLOCK value = assignment.from(static_cast<uint32_t>(equals) + 1).trimmed();
  int32_t score = 0;
  // The number is read before the name is added, so a bad score leaves no entry. emplace doesn't
  // overwrite: the first score of a name stays.
  return !name.empty() && TKwObj::ReadNumber(value, 0, score) && values.emplace(name.view(), score).second;
}
