#include <algorithm>

#include "core/compare.h"
#include "core/transfer.h"
#include "mime/blockpart.h"

TBLOCK BLOCKPART::decodeContent() {
  if (flags & pfDecoded) return body;
  flags |= pfParsed;
  if (contentKind == pcMultipart) return body;
  flags |= pfDecoded;

  // Of texts only what the encoding holds counts: it may pass over much.
  const bool isFile = contentKind > pcText;
  if (isFile) cutBody();
  if (!body.empty()) {
    decodedCopy.add(body);
    body = decodedCopy.block();
  }
  const bool isBare = contentTransferEncoding.empty() &&
                      (contentType.empty() || TBLOCK::IsBlockPrefixedByStr(mimeType, "application/"));
  if (isBare) body = body.withoutLineEnds();
  undoEncoding(body);
  if (!isFile) cutBody();

  const bool isText = fileKind == fkNone || fileKind == fkHtml || fileKind == fkMail;
  charset.isHtml = fileKind == fkHtml || TBLOCK::IsBlockPrefixedByStr(mimeType, "text/html");
  charset.directionMarks = charset.isHtml ? dmKept : dmObeyed;
  if (!isText) charset.clear();
  // Without a charset only what is surely a text may be converted.
  const bool isConverted = isBare ? contentType.empty() && !(flags & pfUuencoded)
                                  : charset.family != csUnknown || contentKind <= pcText;
  if (isText && isConverted) charset.decode(body, body);
  return body;
}

// Unknown files and texts are read up to a length.
void BLOCKPART::cutBody() {
  if (body.len <= kMaxText || (fileKind != fkNone && fileKind != fkMp3)) return;
  const auto crs = static_cast<uint32_t>(std::count(body.begin(), body.end(), '\r'));
  body = body.first(kMaxText + crs);
  truncated = true;
}

void BLOCKPART::undoEncoding(TBLOCK& text) const {
  if (isAnyOf(encoding, {"uuencode", "x-uuencode", "uue", "x-uue"}) ||
      (flags & pfUuencoded && contentTransferEncoding.empty()))
    TBLOCK::DecodeUU(text);
  else if (isAnyOf(encoding, {"base64", "quoted-printable"}))
    DecodeEncoding(text, text, encoding, true);
}
