/*
 * Chooses a reader by the kind of the attachment and lets it write the shape line.
 * getAdnFromAttach is the entry; it decodes the part only in the branch that needs its content,
 * after the checks of length. The helpers above it add signs that the format readers don't look
 * for, such as scripts in HTML or a path in a PDF document.
 */
#include "fingerprints/attachmentshape.h"

#include <algorithm>

#include "core/compare.h"
#include "fingerprints/media.h"
#include "fingerprints/msof.h"
#include "fingerprints/pdf.h"
#include "fingerprints/rtf.h"
#include "fingerprints/textsearch.h"

namespace {

// Longer files, before their decoding, aren't looked at so closely.
constexpr uint32_t kLongestMp3 = 184000, kLongestHtml = 8191, kLongestPath = 20479;

void describeOffice(TBLOCK document, const ShapeContext& context, STR& shape, STRVECT& macros) {
  if (document.empty()) {
    shape = "MSOF::Macro:BAD-EMPTY";
    return;
  }
  AdnFromBlockMSOF(document, context.dico, "Virus-MSOF", true, shape, macros);
  // Mail programs read such a message within a message, scanners may not.
  const bool isOther = shape == "MSOF::Macro:BAD-VIRUSMAGIC" || shape == "MSOF::Macro:BAD-MAGIC";
  // Only the exact spelling with one space and 1.0 passes, in any case of letters:
  // "MIME-Version:1.0" gets the mark too.
  if (isOther && containsFolded(document, "MIME-Version:") &&
      !containsFolded(document, "MIME-Version: 1.0")) {
    shape += ":B64-Exploit";
  }
}

// One sign is enough, and without any the shape stays empty.
void describeHtml(TBLOCK html, STR& shape) {
  for (const char* sign : {"<script", "http-equiv=\"refresh\"", "http-equiv=''refresh''"}) {
    if (containsFolded(html, sign)) shape = "Html::Javascript";
  }
}

void describePdf(const BLOCKPART& part, TBLOCK document, const ShapeContext& context, STR& shape,
                 STRVECT& uris) {
  // This shape replaces the usual one, and the document's links aren't listed then.
  if (part.bodyLength <= kLongestPath && containsFolded(document, "%/../../../../../../Windows/system32")) {
    shape = "PDF:Exploit";
    return;
  }
  if (context.readsUris) listPdfUris(document, uris);
  AdnFromBlockPDF(document, context.pool, shape);
}

}  // namespace

// The first list holds beginnings, so "doc" covers "docx" and "docm" as well. The second needs the
// whole extension.
bool isOfficeExtension(TBLOCK extension) {
  return syntax::beginsWithAny(extension,
                               {"doc", "dot", "pot", "ppa", "pps", "ppt", "rtf", "xla", "xls", "xlt"}) ||
         syntax::isAnyOf(extension, {"xml", "mht", "mhtml"});
}

bool isOfficeFile(const BLOCKPART& part) {
  return part.fileKind == fkOle || (part.fileKind == fkExe && (isOfficeExtension(part.extension) ||
                                                               syntax::isAnyOf(part.extension, {"pdf"})));
}

bool isOfficeArchive(const BLOCKPART& part) {
  constexpr const char* names[] = {".docx", ".docm", ".xlsx", ".xlsm", ".pptx", ".pptm"};
  return part.fileKind == fkZip &&
         std::ranges::any_of(names, [&](const char* end) { return syntax::endsWith(part.fileName, end); });
}

// The first branch that fits wins, so their order matters: an Office file is never tried as an
// image. Unknown, cut or overlong files keep the empty shape.
void getAdnFromAttach(BLOCKPART& part, const ShapeContext& context, STR& shape, STRVECT& uris,
                      STRVECT& macros) {
  shape.clear();
  // The length as sent, before decoding. In base64 the HTML limit of 8191 is reached at about 6100
  // bytes of file.
  const uint32_t length = part.bodyLength;
  if (part.fileKind == fkMp3) {
    if (length <= kLongestMp3) describeMp3(part.decodeContent(), shape);
  } else if (isOfficeFile(part)) {
    if (!context.isCut) describeOffice(part.decodeContent(), context, shape, macros);
  } else if (part.imageKind == 'J' && length > 12) {
    const TBLOCK image = part.decodeContent();  // first, since it tells whether the part is truncated
    describeJpeg(image, part.truncated, shape);
  } else if (part.imageKind == 'P') {
    const TBLOCK image = part.decodeContent();
    describePng(image, part.truncated, shape);
  } else if (part.imageKind == 'G') {
    describeGif(part.decodeContent(), shape);
  } else if (part.fileKind == fkRtf) {
    AdnFromBlockRTF(part.decodeContent(), shape);
  } else if (part.fileKind == fkHtml) {
    if (length <= kLongestHtml) describeHtml(part.decodeContent(), shape);
  } else if (part.fileKind == fkPdf) {
    describePdf(part, part.decodeContent(), context, shape, uris);
  }
}
