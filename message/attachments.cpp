// The parts of a message: their shapes, sizes, digests and content ids.
#include <algorithm>
#include <memory>

#include "core/compare.h"
#include "core/enclosed.h"
#include "core/md5.h"
#include "dictionary/regexfields.h"
#include "fingerprints/attachmentshape.h"
#include "fingerprints/filereaders.h"
#include "fingerprints/sizeletter.h"
#include "fingerprints/zip.h"
#include "message/stages.h"
#include "shapes/patternletter.h"

namespace {

constexpr uint32_t kZipLimit = 1048576;

char typeLetter(const HSTUFF& dico, TBLOCK mimeType) {
  return PatternLetter(dico, "HdrAdnContentType", mimeType, '?');
}

// At least three digits.
void addPadded(uint32_t value, STR& out) {
  // 7 becomes "007", 42 "042" and 640 "640"; 1280 keeps its four digits.
  out += value <= 9 ? "00" : value <= 99 ? "0" : "";
  out += std::to_string(value);
}

void addFilled(const STR& text, STRVECT& list) {
  if (!text.empty()) list.append(text);
}

// Whether a part is a file. Those without a name are saved under one that their readers' programs make up.
bool isFile(const BLOCKPART& part) {
  return !part.contentId.empty() || !part.fileName.empty() || isDocumentKind(part.fileKind);
}

// Unpacks the part first, then takes its shape, then has its file read, and takes the shape of a
// ZIP file last. It runs on the purse that parseAttachments gives to each file.
void examineAttachment(const TQXMSG& message, BLOCKPART& part, AttachmentFacts& attachments) {
  const HSTUFF& dico = message.dico.index();
  const bool readsPdf = message.scan.pdfEnabled && !message.rules.hold("No-PdfParser");
  const bool readsOffice = message.scan.officeEnabled && !message.rules.hold("No-OfficeParser");
  // The message being cut isn't enough: the part must be the one that lost its end, or the message
  // itself.
  const bool isCut = message.input.messageCut && (part.truncated || &part == &message.msg);
  // Names first, which cost little; but those in packed TAR archives stand between their files. Nothing else
  // is read of these, so they may take all.
  part.parseTarPart();
  addShape(attachments.adnAttach, [&](STR&) {
    part.parseZipPart();
    part.parse7ZipPart();
  });

  // Keeps the shape beyond the lambda, for the case below in which the Office reader is off.
  STR older;
  addShape(attachments.adnAttach, [&](STR& shape) {
    getAdnFromAttach(part, {dico, message.pool, isCut, !readsPdf}, shape, attachments.attachUrl,
                     attachments.msofMacro);
    older = shape;
  });
  FileReading{dico,
              readsPdf,
              readsOffice,
              attachments.adnAttach,
              attachments.attachUrl,
              attachments.msofMacro,
              attachments.attachEmailTexts,
              attachments.attachText}
      .readAttached(part);
  if (!readsOffice && isOfficeFile(part)) addFilled(older, attachments.adnAttach);  // once more
  if (part.fileKind == fkZip) {
    addShape(attachments.adnAttach, [&](STR& shape) {
      AdnFromBlockZIP(part.decodeContent(), dico, kZipLimit, shape, attachments.msofMacro);
    });
  }
}

void addImageSize(const BLOCKPART& image, AttachmentFacts& attachments) {
  // An image 640 wide and 48 high adds its kind and "640x048".
  attachments.imgSize += image.imageKind;
  addPadded(image.imageWidth, attachments.imgSize);
  attachments.imgSize += 'x';
  addPadded(image.imageHeight, attachments.imgSize);
  // Four characters of base64 hold three bytes, and a group that isn't full counts as a whole one:
  // 10 characters give 13 / 4 * 3 = 9.
  attachments.imgWeight += sizeLetter((image.bodyLength + 3) / 4 * 3);
}

// The links and the shape of a page that is attached; `page` is empty.
void readAttachedHtml(const TQXMSG& message, BLOCKPART& part, THTMLCONTEXT& page,
                      AttachmentFacts& attachments) {
  const WBLOCK html = part.writableContent();
  ParseHtml(html, {{HtmlDocument{html, &part.charset}}}, page, &message.dico);
  for (const TLINKITEM& link : page.links) attachments.attachUrl.append(link.url.url);
  HtmlPatterns patterns;
  page.writePatterns(patterns);
  STR shape;
  message.getAdnFromBlock(regexField("AdnHtml"), patterns.tags.block(), shape);
  attachments.adnAttach.append(shape);
}

}  // namespace

// Goes once through the parts and fills the lists that rules are held against. Files are examined
// within a limited purse, so one that costs too much is marked and the loop goes on to the next
// part. The content ids collected here are what readContentIds works on.
void parseAttachments(const TQXMSG& message, AttachmentFacts& attachments) {
  for (const TBLOCK type : message.msg.mediaTypes)
    attachments.adnParts += type.empty() ? '0' : typeLetter(message.dico.index(), type);

  // Begins the text with the size of the whole message; the loop adds a letter for the type and
  // one for the size of each part that isn't multipart.
  attachments.adnSize = sizeLetter(message.msg.bodyLength);
  UniqueIndex backgrounds;
  const TBLOCKVECT& backgroundIds = message.htmlContext.backgroundImages;
  const auto isBackground = [&](TBLOCK id) {
    return backgrounds.find(id, syntax::fold, backgroundIds.count(),
                            [&](uint32_t i) { return backgroundIds[i]; }) >= 0;
  };
  // A purse that comes with the scan belongs to the message around this one and is neither filled
  // nor shared out here: `share` and `forBytes` stay 0, so the files draw on it alone.
  Purse& purse = message.scan.purse ? *message.scan.purse : attachments.purse;
  // Half of the purse is shared out, so that bombs in front leave something for each file behind them.
  const auto files =
      static_cast<uint64_t>(std::ranges::count_if(message.msg.parts, [](auto* p) { return isFile(*p); }));
  // The test of `files` also prevents a division by zero. If kCommon were 800, four files would
  // get 100 each and 400 would stay in common.
  const uint64_t share = message.scan.purse || !files ? 0 : Purse::kCommon / 2 / files;
  if (share) purse = Purse(Purse::kCommon / 2);
  // What is left of that for each byte. Messages inside share it: they may overlap, so theirs would never
  // end.
  uint64_t forBytes = message.scan.purse ? 0 : Purse::kForByte * message.msg.bodyLength;
  std::unique_ptr<THTMLCONTEXT> attachedHtml;
  for (BLOCKPART* const part : message.msg.parts) {
    const bool isExamined = isFile(*part);
    if (isExamined) {
      // The new entry is filled in place, even when the file has no name, so both lists of names
      // grow in step.
      message.getAdnFromBlock(regexField("AdnFilename"), part->fileName,
                              attachments.adnFilename.append(STR()));
      message.getAlphaFromBlock(regexField("AlphaFilename"), part->fileName,
                                attachments.alphaFilename.append(STR()));
      // Parts that are declared as images or were recognised as such are not counted.
      if (part->flags & pfAttachment && part->contentKind != pcImage && !part->imageKind)
        ++attachments.bodyCounter;
      // A part gets the amount for its own bytes, but no more than is left for the message, so
      // parts that overlap can't raise the total.
      const uint64_t own = std::min(forBytes, Purse::kForByte * part->bodyLength);
      forBytes -= own;
      Purse purseOfFile(purse, share + own);
      const bool isEnough = purseOfFile.spendOn([&] { examineAttachment(message, *part, attachments); });
      if (!isEnough) attachments.adnAttach.append("COSTLY");
      // The left() of the file's purse includes the common one, so the difference is what the file
      // has left of its own: 480 - 400 gives 80 back for later files.
      forBytes += purseOfFile.left() - purse.left();
    }

    const TBLOCK id = Unenclosed(part->contentId, '<', '>');
    if (!part->contentId.empty()) attachments.cid.insert(id, 0);
    if (part->imageKind && !isBackground(id)) addImageSize(*part, attachments);
    if (part->contentKind != pcMultipart) {
      attachments.adnSize += typeLetter(message.dico.index(), part->mimeType);
      attachments.adnSize += sizeLetter(part->bodyLength);
    }
    // The page that is the message's own text is left out. A page has a file name and so is always
    // examined, which means that its digest gets into `files`.
    const bool isPage = part->fileKind == fkHtml && !part->fileName.empty() && part != message.msg.htmlPart;
    // The digest has to be taken before readAttachedHtml, which hands the content to the parser as
    // writable.
    if (isExamined) attachments.files.push_back({part, isPage ? MD5::hex(part->decodeContent()) : STR()});
    if (isPage) {
      // One context is made for the first page and cleared for each further one, since
      // readAttachedHtml needs it empty.
      if (attachedHtml)
        attachedHtml->clear();
      else
        attachedHtml = std::make_unique<THTMLCONTEXT>();
      readAttachedHtml(message, *part, *attachedHtml, attachments);
    }
  }
  // What the files left of the amount for their bytes joins the common rest.
  if (!message.scan.purse) purse = Purse(purse.left() + forBytes);
}

bool hasEmptyBody(const TQXMSG& message) {
  const BLOCKMSG& msg = message.msg;
  // A scan of the header alone has seen no body and so can't call it empty. Without parts all_of()
  // is true, and a single part that isn't main makes the answer false.
  return !message.scan.headerOnly && msg.getTextBlock().empty() && msg.getHtmlBlock().empty() &&
         std::ranges::all_of(msg.parts, [&](const BLOCKPART* part) { return msg.isMain(part); });
}

// Has to run after parseAttachments, which fills `cid`; before that the loop finds nothing.
void readContentIds(const TQXMSG& message, AttachmentFacts& attachments) {
  STR shape;
  for (int32_t i = attachments.cid.first(); i >= 0; attachments.cid.next(i)) {
    const TBLOCK id = attachments.cid.getBlock(i);
    message.getAdnFromBlock(regexField("AdnCid"), id, shape);
    attachments.adnCid.append(shape);
    TMIMEOLEID oleId(message.pool);
    oleId.parse(id, message.header.hdrDateParsed);
    // Only ids that parse() recognised are kept. The object is moved, so it must not be used after
    // this.
    if (oleId.isMimeOle) attachments.clockIds.push_back(std::move(oleId));
  }
}
