// Reads the fields of the message's own header by their names.
#include "core/compare.h"
#include "core/rawtext.h"
#include "core/transfer.h"
#include "message/tqxmsg.h"
#include "mime/headerend.h"

namespace {

// Sets the value only once the name has matched, so lines that fail leave the caller's value
// alone.
bool isNamedField(TBLOCK line, TBLOCK name, TBLOCK& value) {
  if (line.empty() || !syntax::equal(line.first(name.len), name)) return false;
  // The equal start isn't enough: "Date" also begins "Date-X: 1", but there the text before the
  // colon is 6 long, not 4. Trimming lets "Date  :" pass. This call also moves the line on to what
  // follows the colon.
  if (TBLOCK::BlockBeforeChar(line, ':').trimmed().len != name.len) return false;
  value = rightTrimmedRaw(line.leftTrimmed());
  if (value.unquoted().len != value.len) TBLOCK::BlockUnquote(value);
  return true;
}

// Whether a header line is the field of this name. The value of a line without a colon is none, not an empty
// one.
inline bool isField(TBLOCK line, TBLOCK name, TBLOCK& value) {
  return MayBeField(line, name) && isNamedField(line, name, value);
}

}  // namespace

bool TQXMSG::readHeaderField(TBLOCK name, TBLOCK& value) const {
  // Cleared first, so that a missing field never leaves an old value behind.
  value = {};
  if (!msg.headerLines.mayHave(name)) return false;
  for (const TBLOCK line : msg.headerLines)
    if (isField(line, name, value)) return true;
  return false;
}

bool TQXMSG::readLastHeaderField(const char* name, TBLOCK& value) const {
  value = {};
  if (!msg.headerLines.mayHave(toBlock(name))) return false;
  // Counts down from the end; the test comes before the decrement, so an empty header ends the
  // loop at once.
  for (uint32_t i = msg.headerLines.count(); i--;)
    if (isField(msg.headerLines[i], toBlock(name), value)) return true;
  return false;
}

bool TQXMSG::readAllHeaderField(TBLOCK name, TBLOCKVECT& values) const {
  if (!msg.headerLines.mayHave(name)) return false;
  const uint32_t before = values.count();
  for (const TBLOCK line : msg.headerLines)
    if (TBLOCK value; isField(line, name, value)) values.append(value);
  // Tells whether this call added something, as the caller's list may have held values before.
  return values.count() != before;
}

// The value may point into the buffer afterwards, so the buffer must outlive it.
void TQXMSG::readMimeField(const char* name, TBLOCK& value, BLOCK& buffer, TCharset& charset) const {
  readHeaderField(name, value);
  value = DecodeHeaderText(value, charset, buffer);
}

void TQXMSG::readAllMimeFields(const char* name, TBLOCKVECT& values, STRVECT& storage,
                               TCharset& charset) const {
  // Values that were in the list before this call are not decoded again.
  uint32_t i = values.count();
  readAllHeaderField(toBlock(name), values);
  BLOCK buffer;
  for (; i < values.count(); ++i) {
    const TBLOCK decoded = DecodeHeaderText(values[i], charset, buffer);
    // A changed pointer means that the text lies in the shared buffer, which the next round
    // reuses, so it is copied to the storage. Undecoded values keep pointing into the header.
    if (decoded.ptr != values[i].ptr) values.set(storage.append(decoded).block(), i);
  }
}
