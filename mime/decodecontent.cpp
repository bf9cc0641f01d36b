#include <algorithm>

#include "core/compare.h"
#include "core/transfer.h"
#include "mime/blockpart.h"

namespace {

constexpr std::string_view kEncodings[] = {"base64", "quoted-printable"};
constexpr std::string_view kUuencodings[] = {"uuencode", "x-uuencode", "uue", "x-uue"};

// Joins the lines of a text that end within a word: behind one blank. Between words there are two of them,
// and one stands behind the dashes above a signature.
WBLOCK withWholeWords(WBLOCK text) {
  uint8_t *out = text.ptr, *line = out;
  for (const uint8_t* in = text.begin(); in != text.end();) {
    const uint8_t c = *in++;
    *out++ = c;
    if (c != '\n') continue;
    uint8_t* end = out - 1;
    if (end != line && end[-1] == '\r') --end;
    const bool isParted = end - line > 1 && end[-1] == ' ' && end[-2] != ' ';
    if (isParted && TBLOCK::between(line, end).view() != "-- ")
      out = end - 1;
    else
      line = out;
  }
  return WBLOCK::between(text.ptr, out);
}

}  // namespace

TBLOCK BLOCKPART::decodeContent() {
  if (flags & pfDecoded) return body;
  flags |= pfParsed;
  if (contentKind == pcMultipart) return body;
  flags |= pfDecoded;

  // Of texts only what the encoding holds counts: it may pass over much.
  const bool isFile = contentKind > pcText;
  if (isFile) cutBody();
  const bool isEncoded = syntax::isAnyOf(encoding, kEncodings);
  WBLOCK decoded;
  if (!body.empty()) {
    if (decodedCopy.capacity() < body.len) decodedCopy.addSpace(body.len - decodedCopy.capacity());
    decoded = {body.len, decodedCopy.data()};
    if (isEncoded) DecodeEncoding(asWritable(body), decoded, encoding, true);  // which reads it only
    decodedCopy.add(isEncoded ? decodedCopy.data() : body.ptr, body.len);
    body = decodedCopy.block();
  }
  const bool isBare = contentTransferEncoding.empty() &&
                      (contentType.empty() || syntax::beginsWith(mimeType, "application/"));
  if (isBare) body = body.withoutLineEnds();
  if (WBLOCK text = writableBody(); text.ptr) {
    if (isEncoded)
      text = decoded;
    else
      undoEncoding(text);
    body = flags & pfPartedWords && syntax::isSame(mimeType, "text/plain") ? withWholeWords(text) : text;
  }

  const bool isNamedLikeFile = contentKind == pcText && !(flags & pfKnownFile);
  const bool isText = fileKind == fkNone || fileKind == fkHtml || fileKind == fkMail || isNamedLikeFile;
  charset.isHtml = fileKind == fkHtml || syntax::beginsWith(mimeType, "text/html");
  charset.directionMarks = charset.isHtml ? dmKept : dmObeyed;
  if (!isText) charset.clear();
  // Without a charset only what is surely a text may be converted.
  const bool isConverted = isBare ? contentType.empty() && !(flags & pfUuencoded)
                                  : charset.family != csUnknown || contentKind <= pcText;
  if (WBLOCK text = writableBody(); text.ptr && isText && isConverted) {
    charset.decode(text, text);
    body = text;
  }
  if (!isFile) {
    if (body.len > kMaxText) body = body.leftTrimmed();
    cutBody();
  }
  return body;
}

TBLOCK BLOCKPART::rawContent(BLOCK& decoded) const {
  const TBLOCK given = partText.from(partText.len - std::min(partText.len, bodyLength));
  if (!syntax::isAnyOf(encoding, kEncodings) && !syntax::isAnyOf(encoding, kUuencodings)) return given;
  decoded.add(given);
  WBLOCK text = decoded.writable();
  undoEncoding(text);
  return text;
}

WBLOCK BLOCKPART::writableContent() {
  decodeContent();
  return writableBody();
}

// An empty body still views the message's text.
WBLOCK BLOCKPART::writableBody() {
  return content->length() ? content->writable().at(body) : WBLOCK{};
}

void BLOCKPART::setContent(BLOCK& texts) {
  content = &texts;
  body = texts.block();
}

// Unknown files and texts are read up to a length.
void BLOCKPART::cutBody() {
  if (body.len <= kMaxText || (fileKind != fkNone && fileKind != fkMp3)) return;
  body = body.first(kMaxText + body.count('\r'));
  truncated = true;
}

void BLOCKPART::undoEncoding(WBLOCK& text) const {
  if (syntax::isAnyOf(encoding, kUuencodings) || (flags & pfUuencoded && contentTransferEncoding.empty()))
    TBLOCK::DecodeUU(text);
  else if (syntax::isAnyOf(encoding, kEncodings))
    DecodeEncoding(text, text, encoding, true);
}
