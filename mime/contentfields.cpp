// The header side of a part: its lines and what the Content fields say.
#include <algorithm>

#include "core/compare.h"
#include "core/enclosed.h"
#include "core/runs.h"
#include "mime/blockmsg.h"
#include "mime/fieldparams.h"
#include "mime/headerend.h"

namespace {

// In the order of PartContent.
constexpr const char* kMediaTypes[] = {"text", "multipart", "image", "application", "message", "audio"};

}  // namespace

void BLOCKPART::parse(TBLOCK text) {
  parseHeader(text);
  parsePart();
}

void BLOCKPART::parseHeader(TBLOCK text) {
  partText = trimPart(text);
  int bodyLines = 0;
  const TBLOCK head = HeaderOf(partText, bodyLines);
  if (bodyLines) flags |= pfHeaderAnomaly;
  // The lines are unfolded in place, so this works on a copy and leaves partText as it came.
  headerCopy.add(head);
  WBLOCK lines = headerCopy.writable();
  if (headerCopy.block().find(0) >= 0)  // mail hosts and programs drop it
    lines = WBLOCK::between(lines.ptr, std::remove(lines.begin(), lines.end(), 0));
  header = lines;
  headerLines.read(lines);
  // Counts from the length of the header as it came; NULs are taken out of the copy alone and so
  // don't shift the body.
  body = partText.from(head.len);
  bodyLength = body.len;
  parseHeaderFields();
}

// Gives the index of the first media type that the text begins with: "image/png" gives 2, and a
// text that fits none gives 6.
int32_t BLOCKPART::parseContentType(TBLOCK type) {
  const auto* const found =
      std::ranges::find_if(kMediaTypes, [=](auto name) { return syntax::beginsWith(type, name); });
  return static_cast<int32_t>(found - kMediaTypes);  // pcOther follows them
}

void BLOCKPART::parseHeaderFields() {
  contentType = contentField("Content-Type");
  contentDisposition = contentField("Content-Disposition");
  contentTransferEncoding = contentField("Content-Transfer-Encoding");
  // The constructor only refers to this buffer. It is get() that writes to one, and just the
  // leading word is wanted here.
  BLOCK unused{0, 0};
  encoding = FieldParams(contentTransferEncoding, unused).value();
  contentLocation = contentField("Content-Location");
  contentId = contentField("Content-Id");
  if (const int64_t open = contentId.find('<'); open >= 0) {
    TBLOCK id = contentId.from(static_cast<uint32_t>(open) + 1);
    // "x <id@a> y" becomes "id@a"; without a closing bracket the field stays whole.
    if (id.find('>') >= 0) contentId = TBLOCK::BlockBeforeChar(id, '>');
  }
  parseTypeParams();
  parseDispositionParams();
}

// The file name that a parameter gives.
TBLOCK BLOCKPART::readName(FieldParams& params, const char* name) {
  // The flag goes to the message, not to this part, so one unquoted name in any part marks the
  // whole mail.
  if (message && params.isUnquoted(name)) message->flags |= pfUnquotedName;
  TBLOCK value = params.get(name);
  TBLOCK::BlockUnquote(value);
  return value;
}

// Settles the kind in steps: the type itself, then the `type` parameter, then plain text when
// there is no slash. The boundary is checked last, as it can still turn a multipart into a text.
void BLOCKPART::parseTypeParams() {
  if (contentType.empty()) {
    // In a digest, a part without a type is a message; elsewhere the kind stays as it was.
    if (!parent || !syntax::isSame(parent->multipartSubtype, "digest")) return;
    mimeType = toBlock("message/rfc822");
    contentKind = pcMessage;
    return;
  }
  FieldParams params(contentType, typeParams);
  mimeType = params.value();
  TBLOCK::BlockUnquote(mimeType);
  contentKind = parseContentType(mimeType);
  if (contentKind == pcOther) {
    // "font/woff; type=text/plain" is thus read as text/plain. A known kind never gets here, so
    // "image/png; type=text/plain" stays an image.
    if (const TBLOCK type = params.get("type"); !type.empty()) mimeType = type;
    contentKind = parseContentType(mimeType);
    if (mimeType.find('/') < 0) contentKind = pcText;  // no type at all
  }
  boundary = params.get("boundary");
  start = Unenclosed(params.get("start"), '<', '>');
  if (const TBLOCK type = params.get("report-type"); message && !type.empty()) message->reportType = type;
  TBLOCK name = params.get("charset");
  TBLOCK::BlockUnquote(name);
  // Takes "utf-8" from "utf-8 x".
  charset.setName(name.firstWord());
  nameParam = readName(params, "name");
  if (syntax::isSame(params.get("format"), "flowed") && syntax::isSame(params.get("delsp"), "yes"))
    flags |= pfPartedWords;

  if (contentKind == pcOther && syntax::endsWith(mimeType, "/html")) contentKind = pcText;
  // Without a boundary there is nothing to split at, so the content is read as one text.
  if (contentKind == pcMultipart && boundary.empty()) {
    flags |= pfHeaderAnomaly;
    contentKind = pcText;
  }
  if (contentKind != pcMultipart && !boundary.empty()) flags |= pfHeaderAnomaly;
}

void BLOCKPART::parseDispositionParams() {
  if (contentDisposition.empty()) return;
  FieldParams params(contentDisposition, dispositionParams);
  dispositionType = params.value();
  // The whole word must fit: "attachments" sets no flag.
  if (syntax::isSame(dispositionType, "attachment")) flags |= pfAttachment;
  if (syntax::isSame(dispositionType, "inline")) flags |= pfInline;
  filenameParam = readName(params, "filename");
}
