/*
 * Sets up and empties a part and finds fields in its header lines. Lookups by name go through
 * readField, so they agree on what a field is; they differ in whether they give the first line or
 * all, and in how they treat quotes. The values are views into the header lines, not copies.
 */
#include "mime/blockpart.h"

#include "core/compare.h"
#include "core/rawtext.h"
#include "mime/headerend.h"

namespace {

bool readNamedField(TBLOCK line, TBLOCK name, TBLOCK& value) {
  if (!syntax::equal(line.first(name.len), name)) return false;
  line = line.from(name.len).leftTrimmed();
  // Only blanks may stand between name and colon, so a longer name that begins alike doesn't
  // match.
  if (line.empty() || line.front() != ':') return false;
  value = rightTrimmedRaw(line.from(1).leftTrimmed());
  return true;
}

// The value of a header line, as it stands there; false when it isn't the line of that name.
inline bool readField(TBLOCK line, TBLOCK name, TBLOCK& value) {
  return MayBeField(line, name) && readNamedField(line, name, value);
}

}  // namespace

BLOCKPART::BLOCKPART(BLOCKPART* parentPart)
    : message(parentPart ? parentPart->message : nullptr),
      parent(parentPart),
      depth(parentPart ? parentPart->depth + 1 : 0) {}

void BLOCKPART::clear() {
  // Resets what PartFields holds to its defaults, flags included; a member added to BLOCKPART
  // itself needs a line of its own below.
  static_cast<PartFields&>(*this) = {};
  children.clear();
  root = nullptr;
  headerLines.clear();
  archiveListing.clear();
  memberExtensions.empty();
  moreExtensions.clear();
  for (BLOCK* buffer : {&headerCopy, &decodedCopy, &typeParams, &dispositionParams, &fileNameBuffer})
    buffer->empty();
  content = &decodedCopy;
}

int32_t BLOCKPART::headerFieldIndex(TBLOCK name, TBLOCK& value) const {
  // A quick no; a yes still has to be borne out by the lines.
  if (!headerLines.mayHave(name)) return -1;
  for (uint32_t i = 0; i < headerLines.count(); ++i) {
    if (!readField(headerLines[i], name, value)) continue;
    value = value.unquoted();
    return static_cast<int32_t>(i);
  }
  return -1;
}

TBLOCK BLOCKPART::findHeaderValue(const char* name) const {
  TBLOCK value;
  headerFieldIndex(toBlock(name), value);
  return value;
}

TBLOCK BLOCKPART::contentField(const char* name) const {
  if (!headerLines.mayHave(toBlock(name))) return {};
  for (const TBLOCK line : headerLines) {
    TBLOCK value;
    if (!readField(line, toBlock(name), value)) continue;
    // The quotes of two parameters are no pair.
    const TBLOCK inside = value.unquoted();
    // So "text/plain"; name="a" stays whole, while "text/plain" alone loses its quotes. The
    // lengths are compared first, so an empty value never reaches front().
    return inside.len != value.len && inside.find(value.front()) >= 0 ? value : inside;
  }
  return {};
}

// Adds to what out already holds.
void BLOCKPART::findHeaderValues(TBLOCK name, TBLOCKVECT& out) const {
  const bool all = syntax::isSame(name, "All");
  if (!all && !headerLines.mayHave(name)) return;
  for (const TBLOCK line : headerLines) {
    TBLOCK value;
    if (all)
      out.append(line);
    else if (readField(line, name, value))
      out.append(value.unquoted());
  }
}

// Blanks before a header are dropped only when it surely is one.
TBLOCK BLOCKPART::trimPart(TBLOCK& text) {
  const TBLOCK whole = text;
  // The caller's text loses its leading blanks in either case; only the returned view may keep
  // them.
  text = text.leftTrimmed();
  const bool isHeader = syntax::beginsWith(text, "content-") || syntax::beginsWith(text, "received");
  return isHeader ? text : whole;
}
