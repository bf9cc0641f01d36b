/*
 * Turns a calendar or card into the text that a reader would see. ReadCalendar joins folded lines,
 * undoes the charset, then cuts each line into name, parameters and value, and keeps the values of
 * the names in kShown. A value goes to the page when its parameters speak of text/html, else to
 * the plain text.
 */
#include "mime/calendartext.h"

#include "core/compare.h"
#include "core/runs.h"

namespace {

constexpr std::string_view kShown[] = {"SUMMARY", "DESCRIPTION", "LOCATION", "COMMENT",    "CONTACT",
                                       "FN",      "ORG",         "TITLE",    "X-ALT-DESC", "NOTE"};

// Long lines go on behind a line end and a blank, even within a letter.
STR unfolded(TBLOCK text) {
  STR out;
  out.reserve(text.len);
  while (!text.empty()) {
    TBLOCK line = TBLOCK::BlockNextLine(text);
    if (!line.empty() && (line.front() == ' ' || line.front() == '\t'))
      line.advance(1);
    else if (!out.empty())
      out += '\n';
    out.add(line);
  }
  return out;
}

// Takes the lines of a value in quoted-printable, as old calendars have it, from the text behind its first
// one.
STR withoutEncoding(TBLOCK value, TBLOCK& rest, TCharset charset) {
  STR lines(value);
  // An equals sign at the end carries the value on: "a=" and "b" give "ab". Taking the lines from
  // `rest` keeps the caller from reading them as fields.
  while (lines.ends_with('=') && !rest.empty()) {
    lines += '\n';
    lines.add(TBLOCK::BlockNextLine(rest));
  }
  WBLOCK text = writable(lines);
  TBLOCK::DecodeQuotedPrintable(text);
  charset.decode(text, text);
  return STR(text);
}

void addValue(TBLOCK value, STR& out) {
  while (!value.empty()) {
    out.add(cutBefore(value, [](uint8_t c) { return c == '\\'; }));
    // A backslash with nothing behind it is dropped.
    if (value.len < 2) break;
    out += value[1] == 'n' || value[1] == 'N' ? '\n' : static_cast<char>(value[1]);
    value.advance(2);
  }
  out += '\n';
}

}  // namespace

CalendarText ReadCalendar(TBLOCK calendar, TCharset charset) {
  // Unfolding comes before the charset, since a fold may part the bytes of one letter.
  STR lines = unfolded(calendar);
  WBLOCK text = writable(lines);
  charset.decode(text, text);
  CalendarText shown;
  for (TBLOCK rest = text; !rest.empty();) {
    TBLOCK value = TBLOCK::BlockNextLine(rest);
    const TBLOCK field = TBLOCK::BlockBeforeUnquotedChar(value, ':');
    TBLOCK params = field;
    TBLOCK name = cutBefore(params, [](uint8_t c) { return c == ';'; });
    if (const int64_t dot = name.find('.'); dot >= 0)
      name.advance(static_cast<uint32_t>(dot) + 1);  // its group
    if (!syntax::isAnyOf(name, kShown)) continue;
    // Owns the bytes that `value` views, so it must live until addValue is done.
    STR decoded;
    if (syntax::contains(params, "quoted-printable"))
      value = (decoded = withoutEncoding(value, rest, charset)).block();
    addValue(value, syntax::contains(params, "text/html") ? shown.page : shown.plain);
  }
  return shown;
}
