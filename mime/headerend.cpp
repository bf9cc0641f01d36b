#include "mime/headerend.h"

#include <cstring>

#include "core/runs.h"

namespace {

bool hasEmptyLine(TBLOCK header) {
  const auto dropCrs = [&] {
    while (!header.empty() && header.back() == '\r') --header.len;
  };
  dropCrs();
  if (header.empty() || header.back() != '\n') return false;
  --header.len;
  dropCrs();
  return header.empty() || header.back() == '\n';
}

// Without the text that follows the fields.
TBLOCK fieldsOf(TBLOCK head) {
  TBLOCK fields = head, rest = head;
  uint32_t end = head.len;  // of the last line and its continuations
  while (!rest.empty()) {
    const void* const lf = memrchr(rest.ptr, '\n', rest.len - 1);
    rest.len = lf ? static_cast<uint32_t>(static_cast<const uint8_t*>(lf) + 1 - rest.ptr) : 0;
    const TBLOCK line = head.first(end).from(rest.len);
    if (IsHeaderField(line)) break;
    if (line.front() > ' ') fields.len = end = rest.len;
  }
  return fields;
}

}  // namespace

bool IsHeaderField(TBLOCK line) {
  // What mailbox files and filters add often has no colon.
  if (line.view().starts_with("From ") || line.view().starts_with("X-")) return true;
  const TBLOCK name = cutBefore(line, [](uint8_t c) { return (c && c <= ' ') || c == ':' || c > '~'; });
  if (name.empty() || !(BitChars[name.front()] & bitAlpha)) return false;
  line = line.leftTrimmed();  // which may be long: many lines of blanks can follow
  return line.view().starts_with(':') && !line.view().starts_with("://");
}

TBLOCK HeaderOf(TBLOCK part, int& bodyLines) {
  const TBLOCK header = TBLOCK::GetBlockHeader(part, bodyLines);
  return hasEmptyLine(header) ? header : fieldsOf(header);
}
