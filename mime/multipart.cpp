// The body side of a part: the parts inside it, or its file name and what kind of file it is.
#include <algorithm>
#include <memory>

#include "core/compare.h"
#include "core/rawtext.h"
#include "core/transfer.h"
#include "mime/blockmsg.h"

namespace {

constexpr uint32_t kMaxDepth = 64;    // multiparts inside it are taken as text
constexpr uint32_t kLongText = 1024;  // text of this length where none belongs is noteworthy
constexpr uint32_t kSniffed = 1024;   // bytes of a body
constexpr uint32_t kMostFiles = 100;  // uuencoded in one text
enum Delimiter { unterminated = -1, epilogue = -2, afterEmptyLine = 1, afterText = 2, closing = 3 };

// In the order of MultipartType.
constexpr const char* kMultipartTypes[] = {"mixed", "related", "alternative", "report", "appledouble"};

// Whether a line may be uuencoded: its first byte tells its length. Blanks at its end may have got lost.
bool isUuencoded(TBLOCK line) {
  constexpr uint8_t first = ' ', last = '`';
  if (line.empty() || !std::ranges::all_of(line, [](uint8_t c) { return c >= first && c <= last; }))
    return false;
  const uint32_t bytes = (line.front() - first) % 64, checksum = 2;
  return bytes && line.len <= 1 + (bytes + 2) / 3 * 4 + checksum;
}

// Whether a text that may be a name or a remark ends with an extension.
bool isFileName(TBLOCK text) {
  constexpr uint32_t longest = 5;
  const size_t dot = text.view().rfind('.');
  if (dot == std::string_view::npos || !dot) return false;
  const TBLOCK extension = text.from(static_cast<uint32_t>(dot) + 1);
  return !extension.empty() && extension.len <= longest && extension.all(bitAlpha | bitDigit);
}

// Copies the first bytes of a body that fit.
template <class Test>
WBLOCK copyStart(TBLOCK body, uint8_t (&bytes)[kSniffed], Test fits) {
  uint32_t n = 0;
  for (auto p = body.begin(); p != body.end() && n < kSniffed; ++p)
    if (fits(*p)) bytes[n++] = *p;
  return {n, bytes};
}

// Decoding passes over all others.
bool isOfBase64(uint8_t c) {
  return c == '=' || (TBLOCK::Base64DecodeTable[c] <= 63 && c != '-' && c != '_');
}

}  // namespace

void BLOCKPART::parsePart() {
  if (!message) return;
  if (!mimeType.empty()) message->mediaTypes.append(mimeType);
  if (contentKind == pcMultipart)
    parseMultiPart();
  else if (charset.name.empty())
    charset.setName(message->charset.name);
  flags |= pfParsed;

  findFileName();
  if (contentKind != pcMultipart) {
    sniffBase64();
    if (!fileKind && !imageKind) sniffDecoded();
    if (fileKind || imageKind) flags |= pfKnownFile;
    if (!fileKind) fileKind = fileKindByName(extension, mimeType);
  }
}

void BLOCKPART::findFileName() {
  TCharset wordCharset;
  if (const TBLOCK given = filenameParam.empty() ? nameParam : filenameParam; !given.empty()) {
    fileName = DecodeFileName(given, wordCharset, fileNameBuffer);
    if (message->flags & pfUnquotedName && TBLOCK::BlockUnquote(fileName)) message->flags &= ~pfUnquotedName;
  } else if (contentKind > pcMultipart && contentKind != pcMessage) {
    // For want of another name some programs take this one.
    const TBLOCK description = findHeaderValue("Content-Description");
    if (isFileName(description)) fileName = DecodeFileName(description, wordCharset, fileNameBuffer);
  }
  if (!syntax::isAnyOf(encoding, {"base64", "quoted-printable"})) {
    TBLOCK name;
    if (!(flags & pfAttachment) && !syntax::beginsWith(mimeType, "application/")) {
      if (contentKind != pcMultipart) addUuencodedFiles();
    } else if (_checkUUencoded(body, name)) {
      flags |= pfUuencoded;
      if (fileName.empty()) fileName = name;
      if (!fileName.empty()) flags |= pfAttachment;
    }
  }
  findExtension();
}

// A text stays a text: uuencoded lines are easily put into it. The files become parts beside it.
void BLOCKPART::addUuencodedFiles() {
  constexpr std::string_view start = "\nbegin ";
  uint32_t files = 0;
  for (TBLOCK rest = body.withoutLineEnds(); !rest.empty();) {
    const size_t next = rest.view().find(start);
    const TBLOCK piece = rest.first(static_cast<uint32_t>(std::min<size_t>(next, rest.len)));
    rest.advance(piece.len + 1);
    TBLOCK name;
    if (!_checkUUencoded(piece, name)) continue;
    if (++files > kMostFiles) {
      message->flags |= pfOddStructure;
      return;
    }
    auto file = std::make_unique<BLOCKPART>(parent ? parent : this);
    file->flags = pfAttachment;
    file->body = piece;
    file->bodyLength = piece.len;
    file->parsePart();
    message->addPart(std::move(file));
  }
}

// The name and extension that the file has once it is saved: Windows drops what else may stand at their end.
void BLOCKPART::findExtension() {
  constexpr std::string_view data = "::$DATA";
  if (syntax::endsWith(fileName, data)) fileName.len -= data.size();
  while (!fileName.empty() && BitChars[fileName.back()] & (bitWhiteSpace | bitDot)) --fileName.len;
  const size_t dot = fileName.view().rfind('.');
  if (dot != std::string_view::npos) extension = fileName.from(static_cast<uint32_t>(dot) + 1).trimmed();
}

bool BLOCKPART::_checkUUencoded(TBLOCK text, TBLOCK& name) {
  text = text.withoutLineEnds();
  if (!syntax::beginsWith(text, "begin ")) return false;
  TBLOCK line = TBLOCK::BlockNextLine(text).from(6);
  const uint8_t* const end = std::ranges::find_if(line, [](uint8_t c) { return BitChars[c] & bitWordSep; });
  const TBLOCK mode = line.first(static_cast<uint32_t>(end - line.begin()));
  if (mode.empty() || !std::ranges::all_of(mode, [](uint8_t c) { return c >= '0' && c <= '7'; }))
    return false;
  if (!isUuencoded(TBLOCK::BlockNextLine(text))) return false;
  name = line.from(mode.len + 1);
  return true;
}

bool BLOCKPART::isBase64() const {
  return syntax::isSame(encoding, "base64");
}

void BLOCKPART::sniffBase64() {
  if (!isBase64() || !TBLOCK::CheckBlockBase64(body, false)) return;
  flags |= pfBase64;
  uint8_t chars[kSniffed];
  const TBLOCK text = copyStart(body, chars, isOfBase64);
  const auto begins = [=](const char* s) { return syntax::beginsWith(text, s); };

  if (begins("R0lGOD")) {
    imageKind = 'G';
    uint8_t head[10];
    if (!TBLOCK::BlockUnbase64Bytes(text.first(16), head, sizeof head)) return;
    imageWidth = static_cast<uint32_t>(head[6] | head[7] << 8);
    imageHeight = static_cast<uint32_t>(head[8] | head[9] << 8);
  } else if (begins("/9j/")) {
    imageKind = 'J';
    TBLOCK::Base64JpegSize(text, imageWidth, imageHeight);
  } else if (begins("iVBORw0KGgoAAAANSUhEUg")) {
    imageKind = 'P';
    TBLOCK::Base64PngSize(text, imageWidth, imageHeight);
  } else {
    fileKind = fileKindByBase64(text, extension);
  }
}

// Files in any encoding, be it a little damaged, by the bytes that readers save.
void BLOCKPART::sniffDecoded() {
  if (fileName.empty() && (contentKind == pcText || contentType.empty())) return;
  uint8_t bytes[kSniffed];
  WBLOCK start = isBase64() ? copyStart(body, bytes, isOfBase64)
                            : copyStart(body.withoutLineEnds(), bytes, [](uint8_t) { return true; });
  undoEncoding(start);
  fileKind = fileKindByStart(start, extension);
  if (fileKind && isBase64()) flags |= pfBase64;
}

void BLOCKPART::parseMultiPartType() {
  if (!syntax::beginsWith(mimeType, "multipart/")) return;
  multipartSubtype = mimeType.from(10);
  const auto* const found = std::ranges::find_if(
      kMultipartTypes, [this](const char* type) { return syntax::isSame(multipartSubtype, type); });
  multipartType =
      found == std::end(kMultipartTypes) ? mtOther : static_cast<int32_t>(found - kMultipartTypes);
}

void BLOCKPART::parseMultiPart() {
  parseMultiPartType();
  if (body.empty() || boundary.empty()) return;
  if (syntax::beginsWith(body, "This is a multi-part message in MIME format"))
    message->flags |= pfMultipartText;
  // A boundary without quotes may end at a blank, and single quotes may be meant as such.
  bool isFound = TBLOCK::BlockFindBoundary(body, boundary);
  if (!isFound) {
    TBLOCK word = boundary.firstWord();
    TBLOCK::BlockUnquote(word);
    isFound = word.len != boundary.len && TBLOCK::BlockFindBoundary(body, word);
    if (isFound) boundary = word;
  }
  if (isFound && depth < kMaxDepth) {
    TBLOCK rest = body, piece;
    int delimiter = TBLOCK::BlockFindNextPart(rest, piece, boundary);
    while (!rest.empty()) {
      if (delimiter == closing) {
        piece = rightTrimmedRaw(std::exchange(rest, {}));
        delimiter = epilogue;
      } else if (message->parts.size() >= kMaxParts) {
        message->flags |= pfManyParts;
        piece = std::exchange(rest, {});
        delimiter = unterminated;
      } else {
        delimiter = TBLOCK::BlockFindNextPart(rest, piece, boundary);
      }
      if (!piece.empty()) addChild(piece, delimiter);
    }
  }
  if (children.empty()) contentKind = pcNone;
}

// `delimiter` tells what ended the text.
void BLOCKPART::addChild(TBLOCK text, int delimiter) {
  auto owned = std::make_unique<BLOCKPART>(this);
  BLOCKPART& child = *owned;
  children.push_back(&child);
  child.parse(text);
  message->addPart(std::move(owned));

  const bool isLong = text.len > kLongText;
  switch (delimiter) {
    case unterminated:
      if (child.contentKind == pcNone) {
        if (isLong) message->flags |= pfLongLastPart;
        if (!(child.flags & pfAttachment)) return;
      }
      if (text.end() == message->body.end()) child.truncated = true;
      break;
    case epilogue:
      child.flags |= pfEpilogue;
      if (isLong) message->flags |= pfOddStructure;
      break;
    case afterText:
      message->flags |= pfNoEmptyLine;
      break;
  }
  if (child.contentKind != pcMultipart) {
    if (syntax::beginsWith(contentType, "multipart/related")) flags |= pfRelatedChild;
  } else if (syntax::beginsWith(child.contentType, "multipart/alternative") &&
             syntax::beginsWith(message->contentType, "multipart/alternative")) {
    message->flags |= pfOddStructure;
  }
}
