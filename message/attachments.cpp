// The parts of a message: their shapes, sizes, digests and content ids.
#include <algorithm>
#include <memory>

#include "core/endswith.h"
#include "core/md5.h"
#include "dictionary/regexfields.h"
#include "fingerprints/attachmentshape.h"
#include "fingerprints/office.h"
#include "fingerprints/pdfsignature.h"
#include "fingerprints/sizeletter.h"
#include "fingerprints/zip.h"
#include "message/tqxmsg.h"
#include "shapes/patternletter.h"

namespace {

constexpr uint32_t kZipLimit = 1048576;
constexpr const char* kOfficeArchives[] = {".docx", ".docm", ".xlsx", ".xlsm", ".pptx", ".pptm"};

char typeLetter(const HSTUFF& dico, TBLOCK mimeType) {
  return PatternLetter(dico, "HdrAdnContentType", mimeType, '?');
}

// At least three digits.
void AppendPaddedIntToStr(int32_t value, STR& out) {
  out += value <= 9 ? "00" : value <= 99 ? "0" : "";
  out += std::to_string(value);
}

bool isOfficeArchive(const BLOCKPART& part) {
  return part.fileKind == fkZip && std::ranges::any_of(kOfficeArchives, [&](std::string_view end) {
           return EndsWith(part.fileName, end);
         });
}

// A content id without its angle brackets.
TBLOCK contentKey(TBLOCK id) {
  const TBLOCK trimmed = id.trimmed();
  const bool enclosed = trimmed.len > 1 && trimmed.front() == '<' && trimmed.back() == '>';
  return enclosed ? trimmed.from(1).first(trimmed.len - 2).trimmed() : id;
}

void addFilled(const STR& text, STRVECT& list) {
  if (!text.empty()) list.append(text);
}

}  // namespace

void TQXMSG::parseAttachments() {
  for (const TBLOCK type : msg.mediaTypes)
    attachments.adnParts += type.empty() ? '0' : typeLetter(dico.index(), type);

  attachments.adnSize = sizeLetter(msg.bodyLength);
  UniqueIndex backgrounds;
  const TBLOCKVECT& backgroundIds = htmlContext.backgroundImages;
  const auto isBackground = [&](TBLOCK id) {
    return backgrounds.find(id, false, backgroundIds.count(), [&](uint32_t i) { return backgroundIds[i]; }) >=
           0;
  };
  std::unique_ptr<THTMLCONTEXT> attachedHtml;
  STR shape;
  for (BLOCKPART* const part : msg.parts) {
    if (!part->contentId.empty() || !part->fileName.empty()) examineAttachment(*part);

    const TBLOCK id = contentKey(part->contentId);
    if (!part->contentId.empty()) attachments.cid.insert(id, 0);
    if (part->imageKind && !isBackground(id)) {
      attachments.imgSize += part->imageKind;
      AppendPaddedIntToStr(static_cast<int32_t>(part->imageWidth), attachments.imgSize);
      attachments.imgSize += 'x';
      AppendPaddedIntToStr(static_cast<int32_t>(part->imageHeight), attachments.imgSize);
      attachments.imgWeight += sizeLetter((part->bodyLength + 3) / 4 * 3);
    }
    if (part->contentKind != pcMultipart) {
      attachments.adnSize += typeLetter(dico.index(), part->mimeType);
      attachments.adnSize += sizeLetter(part->bodyLength);
    }
    if (part->fileKind == fkHtml && !part->fileName.empty() && part != msg.htmlPart) {
      if (attachedHtml)
        attachedHtml->clear();
      else
        attachedHtml = std::make_unique<THTMLCONTEXT>();
      QxHtmlParse(part->decodeContent(), *attachedHtml, &dico, &part->charset);
      for (const TLINKITEM& link : attachedHtml->links) attachments.attachUrl.append(link.url.url);
      getAdnFromBlock(regexField("AdnHtml"), attachedHtml->tagPattern.block(), shape);
      attachments.adnAttach.append(shape);
    }
  }

  for (int32_t i = attachments.cid.first(); i >= 0; attachments.cid.next(i)) {
    const TBLOCK id = attachments.cid.getBlock(i);
    getAdnFromBlock(regexField("AdnCid"), id, shape);
    attachments.adnCid.append(shape);
    TMIMEOLEID oleId(pool);
    oleId.parse(id, header.hdrDateParsed);
    if (oleId.isMimeOle) ids.dateList.push_back(std::move(oleId));
  }
  body.emptyBody = !scan.headerOnly && msg.getTextBlock().empty() && msg.getHtmlBlock().empty() &&
                   std::ranges::all_of(msg.parts, [this](const BLOCKPART* part) {
                     return part == msg.htmlPart || part == msg.textPart;
                   });
}

// A part with a name or a content id.
void TQXMSG::examineAttachment(BLOCKPART& part) {
  STR shape;
  getAdnFromBlock(regexField("AdnFilename"), part.fileName, shape);
  attachments.adnFilename.append(shape);
  getAlphaFromBlock(regexField("AlphaFilename"), part.fileName, shape);
  attachments.alphaFilename.append(shape);
  const bool analysesPdf = part.fileKind == fkPdf && scan.pdfEnabled && !rules.hold("No-PdfParser");
  getAdnFromAttach(part, {dico.index(), pool, input.messageCut, !analysesPdf}, shape, attachments.attachUrl,
                   attachments.msofMacro);
  addFilled(shape, attachments.adnAttach);

  if (analysesPdf) {
    newAdnFromBlockPDF(part.decodeContent(), dico.index(), attachments.attachUrl,
                       attachments.attachEmailTexts, attachments.adnAttach, attachments.attachText);
  } else if (part.fileKind == fkOle || isOfficeArchive(part)) {
    // Without the analyser the shape is listed once more.
    if (scan.officeEnabled && !rules.hold("No-OfficeParser")) {
      shape.clear();
      if (const TBLOCK document = part.decodeContent(); !document.empty())
        newAdnFromBlockMSOF(document, dico.index(), "Virus-MSOF", shape, attachments.attachUrl,
                            attachments.msofMacro);
    }
    addFilled(shape, attachments.adnAttach);
  }
  if (part.flags & pfAttachment && part.contentKind != pcImage && !part.imageKind) ++attachments.bodyCounter;

  part.parseZipPart();
  part.parseTarPart();
  part.parse7ZipPart();
  if (part.fileKind == fkZip) {
    AdnFromBlockZIP(part.decodeContent(), dico.index(), kZipLimit, shape, attachments.msofMacro);
    attachments.adnAttach.append(shape);
  }
  getMD5FromAttach(part, shape);
  attachments.attachHash.append(shape);
}

void TQXMSG::getMD5FromAttach(BLOCKPART& part, STR& out) {
  MD5 digest;
  digest.add(part.decodeContent());
  digest.finalize();
  out = digest.toString();
}
