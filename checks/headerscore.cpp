// Scores header fields and the shape of the header by the dictionary.
#include <algorithm>

#include "checks/checks.h"
#include "checks/scoring.h"
#include "core/saturated.h"

namespace {

// A line "field=pattern" of a section of strings or of regular expressions.
class FieldLine {
 public:
  // Cuts the field name off the front of the text and leaves the pattern behind. A line without
  // "=" ends up with an empty pattern, so "X-None" means the same as "X-None=".
  FieldLine(TQXDICO& dico, const TQKSECTION& section, const TQKLINE& line) : pattern_(dico->lineText(line)) {
    field_ = TBLOCK::BlockBeforeChar(pattern_, '=');
    if (section.kind == kwRegexes) regex_ = &dico.compiled(section, line);
  }

  // "*" tries the value of each header line until one fits; a name takes just the first field so
  // called. A field that is there but empty is treated like a missing one.
  bool fits(const BLOCKPART& part) const {
    if (field_.equals(toBlock("*")))
      return std::ranges::any_of(part.headerLines, [&](TBLOCK line) { return fitsValue(valueOf(line)); });
    TBLOCK value;
    part.headerFieldIndex(field_, value);
    return value.empty() ? fitsMissing() : fitsValue(value);
  }

 private:
  static TBLOCK valueOf(TBLOCK line) {
    // A line without colon and space has an empty value. The 2 skips both characters, so "To: a"
    // gives "a".
    const size_t colon = line.view().find(": ");
    return colon == std::string_view::npos ? TBLOCK{} : line.from(static_cast<uint32_t>(colon) + 2);
  }
  bool fitsValue(TBLOCK value) const {
    return regex_ ? regex_->matches(value) : matchStarPattern(value, pattern_);
  }
  // The expression isn't run on a missing field; just the literal text "^$" stands for absence.
  // Among strings an empty pattern does, while "*" doesn't fit.
  bool fitsMissing() const { return regex_ ? pattern_.equals(toBlock("^$")) : pattern_.empty(); }

  TBLOCK field_, pattern_;
  // Stays null for a section of strings, which is how fitsValue and fitsMissing choose the way to
  // compare.
  const CompiledLine* regex_ = nullptr;
};

// Looks the header's shape up, with n of the codes behind its last "@".
void checkShape(const TQXMSG& message, Evidence& evidence, uint32_t n) {
  const TBLOCK shape = message.hdr().block();
  const size_t at = shape.view().rfind('@');
  // Cuts the shape to a key of fixed length: "ft@12345678" with n = 7 becomes "ft@1234567".
  // Without an "@" the first n characters are the key.
  const TBLOCK key = shape.first(at == std::string_view::npos ? n : static_cast<uint32_t>(at) + 1 + n);
  const TQKLINE* line = message.dico->hashedFind("SpamHdr", key);
  // The index counts from zero, the label from one.
  if (line) evidence.add(line->score, "Hdr " + std::to_string(message.dico->lineIndex("SpamHdr", line) + 1));
}

// What a certain mailer makes of the recipient's address for its field "x-ppt": its length and itself,
// uuencoded.
STR expectedPpt(TBLOCK address) {
  // The value 0 is written as a backquote, not as a space. For "abc" the length gives "#" and the
  // three bytes give 24, 22, 9 and 35, so the result is "#86)C".
  static constexpr char alphabet[] = "`!\"#$%&'()*+,-./0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]^_";
  uint8_t code[256];
  const uint32_t n = TBLOCK::BlockBase64(address, {sizeof code, code}, false, alphabet, '`');
  STR text(1, alphabet[address.len % 64]);
  text.add({n, code});
  return text;
}

}  // namespace

// Adds up the lines that fit, each once, in 64 bits and then limits the sum to 32. A null `part`
// means the header of the message itself; a missing section gives 0.
int32_t getHeaderScore(const TQXMSG& message, const SectionName& name, const BLOCKPART* part) {
  const TQKSECTION* section = message.dico->sectionByName(name);
  if (!section || (section->kind != kwStrings && section->kind != kwRegexes)) return 0;
  int64_t total = 0;
  for (const TQKLINE& line : message.dico->lines(section))
    if (FieldLine(message.dico, *section, line).fits(part ? *part : message.msg)) total += line.score;
  return saturated(total);
}

bool checkHeaderFields(const TQXMSG& message, Evidence& evidence, const char* section,
                       const BLOCKPART* part) {
  const int32_t points = getHeaderScore(message, SectionName(toBlock(section)), part);
  // A score of 0 leaves no cause, so it needs no test. Lines that cancel each other out also
  // return false.
  evidence.add(points, std::string(section) + " Header Scoring");
  return points != 0;
}

void checkSpamHdr(const TQXMSG& message, Evidence& evidence) {
  // Six codes here and seven in checkHeader, so the keys of the two lookups differ in length and
  // one section can serve both.
  checkShape(message, evidence, 6);
}

void checkHeader(const TQXMSG& message, Evidence& evidence) {
  checkShape(message, evidence, 7);
  const BLOCKMSG& msg = message.msg;
  // However many parts have an anomaly, it costs 50 points once.
  const bool anomaly =
      msg.flags & pfHeaderAnomaly ||
      std::ranges::any_of(msg.parts, [](const BLOCKPART* part) { return part->flags & pfHeaderAnomaly; });
  if (anomaly) evidence.add(50, "Header error");
  checkHeaderFields(message, evidence, "SpamHeaderField", nullptr);
  if (TBLOCK value; message.readHeaderField("x-ppt", value)) {
    const STR expected = expectedPpt(message.mailboxes.firstRecipient.address);
    // Having the field costs points either way; a value that fits the first recipient, ignoring
    // case, costs more.
    if (TBLOCK::EqualFolded(value, expected.block()))
      evidence.add(200, "Hixppt");
    else
      evidence.add(90, "Loxppt");
  }
}
