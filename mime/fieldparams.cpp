/*
 * Cuts a field such as Content-Type into its leading value and its parameters, as leniently as
 * mail programs do. The constructor walks the field once with a FieldCursor and notes each
 * parameter as a view into it, sorted by section. get() then joins the pieces of one name. What
 * needs decoding is appended to the caller's buffer, so both the field and that buffer must
 * outlive the values returned.
 */
#include "mime/fieldparams.h"

#include <algorithm>
#include <functional>
#include <string_view>
#include <utility>

#include "content/url.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

constexpr ByteSet kNameEnd("=;"sv);

// The unread rest of a field.
class FieldCursor {
 public:
  explicit FieldCursor(TBLOCK field) : rest_(field) {}

  bool atEnd() const { return rest_.empty(); }
  bool isAt(uint8_t c) const { return !atEnd() && rest_.front() == c; }
  bool take(uint8_t c) {
    const bool found = isAt(c);
    rest_.advance(found);
    return found;
  }

  void skipBlanks() { cutBefore(rest_, std::not_fn(isBlank)); }
  // Passes over blanks, remarks and separators.
  void skip(const ByteSet& separators = {}) {
    while (!atEnd()) {
      if (isAt('(') && !noRemarkEnd_)
        noRemarkEnd_ = !takeEnclosed(')').ptr;
      else if (isBlank(rest_.front()) || separators.has(rest_.front()))
        rest_.advance(1);
      else
        break;
    }
  }

  TBLOCK word(const ByteSet& stops) {
    return cutBefore(rest_, [&](uint8_t c) { return isBlank(c) || stops.has(c); });
  }

  TBLOCK quotedValue() {
    const TBLOCK text = takeEnclosed('"');
    // Without a closing quote the value is all that is left: `"b; charset=c` gives `b; charset=c`.
    return text.ptr ? text : std::exchange(rest_, {}).from(1);
  }

  // May have blanks in it: it ends before a semicolon or the next parameter.
  TBLOCK plainValue() {
    constexpr ByteSet semicolon(";"sv);
    TBLOCK text = word(semicolon);
    // Goes on word by word: "b c; d" gives "b c". A remark behind the value is skipped and, when
    // nothing follows, stays out of it.
    while (skip(), !atEnd() && !isAt(';') && !isAtParam())
      text = TBLOCK::between(text.begin(), word(semicolon).end());
    return text;
  }

 private:
  static bool isBlank(uint8_t c) { return c <= ' '; }

  bool isAtParam() const {
    // Looks ahead on a copy, so the cursor itself stays where it is.
    FieldCursor ahead = *this;
    const TBLOCK name = ahead.word(kNameEnd);
    ahead.skipBlanks();
    return !name.empty() && ahead.isAt('=');
  }

  // The text between the next byte and `close`; null, nothing taken, when it isn't closed.
  TBLOCK takeEnclosed(uint8_t close) {
    for (uint32_t i = 1; i < rest_.len; ++i) {
      if (rest_[i] == '\\') {
        // The byte behind a backslash can't close the text.
        ++i;
      } else if (rest_[i] == close) {
        const TBLOCK inside{i - 1, rest_.ptr + 1};
        rest_.advance(i + 1);
        return inside;
      }
    }
    return {};
  }

  TBLOCK rest_;
  bool noRemarkEnd_ = false;  // parentheses ahead aren't closed
};

}  // namespace

FieldParams::FieldParams(TBLOCK field, BLOCK& decoded) : decoded_(decoded), room_(field.len) {
  constexpr ByteSet separators(";,"sv), valueEnd("=;,("sv);
  FieldCursor cursor(field);
  cursor.skip();
  value_ = cursor.word(valueEnd);
  cursor.skip();
  if (cursor.isAt('=')) {  // there is none
    value_ = {};
    // The first word was the name of a parameter, as in "Boundary=b", so reading starts over.
    cursor = FieldCursor(field);
  }

  bool isSorted = true;
  // Each round takes at least one byte, a name or an equals sign, so the loop comes to an end.
  while (cursor.skip(separators), !cursor.atEnd()) {
    Param param;
    param.name = cursor.word(kNameEnd);
    cursor.skip();
    if (!cursor.take('=')) continue;
    cursor.skipBlanks();
    param.isQuoted = cursor.isAt('"');
    param.text = param.isQuoted ? cursor.quotedValue() : cursor.plainValue();
    if (const int64_t star = param.name.find('*'); star >= 0) {
      const TBLOCK marks = param.name.from(static_cast<uint32_t>(star) + 1);
      param.name.len = static_cast<uint32_t>(star);
      param.isEncoded = marks.empty() || marks.back() == '*';
      // At most eight bytes are read as a number, which keeps it within 32 bits.
      const int32_t number = marks.len < 9 ? TBLOCK::BlockToInt(marks, -1) : -1;
      // "filename*" is extended and encoded, "filename*1" is section 1 as it stands, and
      // "filename*0*" is section 0 and encoded.
      param.section = marks.empty() ? extended : number < 0 ? unknown : number;
      isSorted = false;
    }
    params_.push_back(param);
  }
  // Must be stable: of two equal sections the first in the field wins.
  if (!isSorted) std::ranges::stable_sort(params_, {}, &Param::section);
}

TBLOCK FieldParams::get(const char* name) {
  // The buffer may hold earlier values; this one begins here.
  const uint32_t start = decoded_.length();
  const auto isFound = [&] { return decoded_.length() > start; };
  int32_t next = 0;  // section
  TCharset charset;
  for (const Param& param : params_) {
    if (!syntax::isSame(param.name, name)) continue;
    const bool isWhole = param.section == extended || param.section == plain;
    // Once there is a value, another whole one or a gap in the numbers ends it.
    if (isFound() && (isWhole || param.section > next)) break;
    // With no backslash to undo, a view into the field will do.
    if (param.section == plain && param.text.find('\\') < 0) return param.text.rightTrimmed();
    // Passes over repeated sections, and over pieces that have no section 0 before them.
    if (!isWhole && param.section != next) continue;
    decode(param, charset);
    if (isWhole && isFound()) break;
    next += !isWhole;
  }
  return isFound() ? decoded_.block().from(start).rightTrimmed() : TBLOCK{};
}

bool FieldParams::isUnquoted(const char* name) const {
  return std::ranges::any_of(params_, [=](const Param& param) {
    return param.section == plain && !param.isQuoted && syntax::isSame(param.name, name);
  });
}

// Appends a value. The first section may name the charset of all.
void FieldParams::decode(const Param& param, TCharset& charset) {
  // Views returned earlier point into this buffer, so it gets room for the whole field at once.
  if (decoded_.capacity() < room_) decoded_.addSpace(room_ - decoded_.capacity());
  TBLOCK text = param.text;
  if (!param.isEncoded) {
    // Drops each backslash and keeps the byte behind it, even another backslash.
    while (!text.empty()) {
      decoded_.add(TBLOCK::BlockBeforeChar(text, '\\'));
      decoded_.add(text.first(1));
      text.advance(1);
    }
    return;
  }
  // Later sections keep their apostrophes: "''a" and "'b'c" give "a'b'c".
  if (param.section <= 0 && std::ranges::count(text, '\'') >= 2) {
    charset.setName(TBLOCK::BlockBeforeChar(text, '\''));
    TBLOCK::BlockBeforeChar(text, '\'');  // the language
  }
  const uint32_t start = decoded_.length();
  decoded_.add(text);
  int32_t obfuscations = 0;
  WBLOCK value = DecodeUrl(decoded_.writable().from(start), obfuscations, true);
  charset.decode(value, value);
  // The decoded text may begin elsewhere or be shorter; it is moved to the start and the rest cut
  // off. "%62" leaves one byte of three.
  if (!value.empty()) std::memmove(decoded_.data() + start, value.ptr, value.len);
  decoded_.removeEnd(decoded_.length() - start - value.len);
}
