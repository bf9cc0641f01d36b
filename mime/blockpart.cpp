#include "mime/blockpart.h"

#include "core/rawtext.h"

namespace {

// The value of a header line; false when it isn't the line of that name.
bool readField(TBLOCK line, TBLOCK name, TBLOCK& value) {
  if (line.len <= name.len || line[name.len] != ':') return false;
  if (!TBLOCK::EqualFolded(line.first(name.len), name)) return false;
  value = rightTrimmedRaw(line.from(name.len + 1).leftTrimmed()).unquoted();
  return true;
}

}  // namespace

BLOCKPART::BLOCKPART(BLOCKPART* parentPart)
    : message(parentPart ? parentPart->message : nullptr),
      parent(parentPart),
      depth(parentPart ? parentPart->depth + 1 : 0) {}

void BLOCKPART::clear() {
  static_cast<PartFields&>(*this) = {};
  headerLines.empty();
  archiveListing.clear();
  memberExtensions.empty();
  moreExtensions.clear();
  for (BLOCK* buffer :
       {&headerCopy, &decodedCopy, &nameBuffer2231, &filenameBuffer2231, &fileNameBuffer, &extensionBuffer})
    buffer->empty();
}

int32_t BLOCKPART::headerFieldIndex(TBLOCK name, TBLOCK& value) const {
  for (uint32_t i = headerLines.count(); i--;)
    if (readField(headerLines[i], name, value)) return static_cast<int32_t>(i);
  return -1;
}

TBLOCK BLOCKPART::findHeaderValue(const char* name) const {
  TBLOCK value;
  headerFieldIndex(toBlock(name), value);
  return value;
}

void BLOCKPART::findHeaderValues(TBLOCK name, TBLOCKVECT& out) const {
  const bool all = TBLOCK::BlockCompareStr(name, "All");
  for (const TBLOCK line : headerLines) {
    TBLOCK value = line;
    if (all || readField(line, name, value)) out.append(value);
  }
}

// Blanks before a header are dropped only when it surely is one.
TBLOCK BLOCKPART::trimPart(TBLOCK& text) {
  const TBLOCK whole = text;
  text = text.leftTrimmed();
  const bool isHeader =
      TBLOCK::IsBlockPrefixedByStr(text, "content-") || TBLOCK::IsBlockPrefixedByStr(text, "received");
  return isHeader ? text : whole;
}
