/*
 * Splits a raw header into lines without their ends, lets callers change them by field name, and
 * writes them back with CRLF and a closing empty line. Continuations stay lines of their own, so
 * an edit has to decide what becomes of them. Names are compared without regard to case and
 * together with their colon, so "X-Score" doesn't match "X-Scores:".
 */
#include "mime/header.h"

#include <algorithm>

#include "core/ascii.h"

namespace {

// The name with its colon, which callers may leave out.
STR fieldName(const char* name) {
  STR field(name);
  if (!field.ends_with(':')) field += ':';
  return field;
}

bool isContinuation(const STR& line) {
  return line.starts_with(' ') || line.starts_with('\t');
}

// Empty when the name or the value is missing.
STR newLine(const char* name, const char* value) {
  if (!name || !*name || !value) return {};
  return fieldName(name).append(" ").append(value);
}

}  // namespace

TBLOCK HeaderParam(TBLOCK field, const char* name) {
  while (!field.empty()) {
    TBLOCK item = TBLOCK::BlockBeforeUnquotedChar(field, ';');
    if (TBLOCK::BlockToken(item, name, '=')) return item;
  }
  return {};
}

HEADER::HEADER(TBLOCK header) {
  while (!header.empty()) {
    const TBLOCK line = TBLOCK::NextHeaderLine(header);
    // An empty line, or one of CRs alone, ends the header; the body behind it isn't kept.
    if (line.view().find_first_not_of('\r') == std::string_view::npos) break;
    std::ranges::replace(lines_.emplace_back(line), '\0', '\xA7');
  }
}

void HEADER::removeEntry(const char* name) {
  if (!name || !*name) return;
  const STR field = fieldName(name);
  // Continuations keep the verdict on the line before them, so a field goes or stays as a whole.
  bool removing = false;
  std::erase_if(lines_, [&](const STR& line) {
    if (!isContinuation(line)) removing = startsWithNoCase(line, field);
    return removing;
  });
}

size_t HEADER::findEntry(const char* name) const {
  if (!name || !*name) return lines_.size();
  const STR field = fieldName(name);
  const auto found =
      std::ranges::find_if(lines_, [&](const STR& line) { return startsWithNoCase(line, field); });
  return static_cast<size_t>(found - lines_.begin());
}

const char* HEADER::getEntryValue(const char* name, STR& value) const {
  value.clear();
  if (const size_t i = findEntry(name); i < lines_.size()) {
    value = lines_[i].substr(lines_[i].find(':') + 1);
    value.noFrontSpace();
  }
  return value.c_str();
}

void HEADER::setEntryValue(const char* name, const char* value) {
  if (const size_t i = findEntry(name); i < lines_.size() && value) lines_[i] = newLine(name, value);
}

void HEADER::prependEntry(const char* name, const char* value) {
  if (STR line = newLine(name, value); !line.empty()) lines_.insert(lines_.begin(), std::move(line));
}

void HEADER::appendEntry(const char* name, const char* value) {
  if (STR line = newLine(name, value); !line.empty()) lines_.push_back(std::move(line));
}

uint32_t HEADER::length() const {
  // The 2 is for the closing empty line: a single line "A: 1" makes 2 + 4 + 2 = 8.
  size_t n = 2;
  for (const STR& line : lines_) n += line.size() + 2;
  return static_cast<uint32_t>(n);
}

bool HEADER::copyTo(char* buffer, uint32_t size) const {
  // The NUL needs one byte more than length(): 8 bytes want a buffer of 9, and a smaller one stays
  // untouched.
  if (length() >= size) return false;
  for (const STR& line : lines_) {
    buffer = std::copy(line.begin(), line.end(), buffer);
    buffer = std::copy_n("\r\n", 2, buffer);
  }
  std::copy_n("\r\n", 3, buffer);  // with the NUL
  return true;
}
