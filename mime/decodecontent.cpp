#include <algorithm>

#include "core/transfer.h"
#include "mime/blockpart.h"

TBLOCK BLOCKPART::decodeContent() {
  if (flags & pfDecoded) return body;
  flags |= pfParsed;
  if (contentKind == pcMultipart) return body;
  flags |= pfDecoded;

  if (body.len > kMaxText && (fileKind == fkNone || fileKind == fkMp3)) {
    const auto crs = static_cast<uint32_t>(std::count(body.begin(), body.end(), '\r'));
    body = body.first(kMaxText + crs);
    truncated = true;
  }
  if (!body.empty()) {
    decodedCopy.add(body);
    body = decodedCopy.block();
  }

  const TBLOCK encoding = contentTransferEncoding.firstWord();
  const bool isText = fileKind == fkNone || fileKind == fkHtml || fileKind == fkMail;
  const bool isBase64 = flags & pfBase64;
  if (!isBase64 && encoding.empty() &&
      (contentType.empty() || TBLOCK::IsBlockPrefixedByStr(mimeType, "application/"))) {
    _decodeStuffAndUU();
    if (isText && contentType.empty() && !(flags & pfUuencoded)) charset.decode(body, body);
    return body;
  }
  if (!isText) charset.clear();
  // Without a charset only what is surely a text may be converted.
  const bool hasCharset = isText && (charset.family != csUnknown || contentKind <= pcText);
  DecodeCharset(body, body, hasCharset ? &charset : nullptr, encoding, isBase64);
  return body;
}

void BLOCKPART::_decodeStuffAndUU() {
  body = body.withoutLineEnds();
  if (flags & pfUuencoded) TBLOCK::DecodeUU(body);
}
