// Viruses: rules tell them, a program that the HTML shows gives itself away, and the text that all scanners
// know is found for tests.
#include <algorithm>
#include <optional>

#include "checks/checks.h"
#include "core/ascii.h"
#include "core/compare.h"
#include "core/purse.h"
#include "core/runs.h"
#include "core/uniqueindex.h"
#include "fingerprints/eicar.h"
#include "toolkit/zip.h"

namespace {

// Whether files with an extension are programs or may hold one.
bool isRisky(const HSTUFF& dico, TBLOCK extension) {
  return dico.matchSection(dico.sectionByName("HiVirusExt"), extension) ||
         dico.matchSection(dico.sectionByName("LoVirusExt"), extension);
}

// Whether a file is worth a look.
bool checkAttPart(const HSTUFF& dico, const BLOCKPART& part) {
  if (!syntax::isAnyOf(part.dispositionType, {"attachment", "inline"}) || part.fileName.empty()) return false;
  if (part.fileKind == fkZip && !part.archiveListing.empty()) return true;
  const bool isPlainFile =
      part.contentType.empty() ||
      syntax::isAnyOf(part.contentType,
                      {"application/octet-stream", "application/x-zip-compressed", "application/download",
                       "application/mixed", "application/x-msdownload"});
  return !isPlainFile || isRisky(dico, part.extension);
}

bool isTestFile(TBLOCK content) {
  return syntax::equal(content, toBlock(eicarText()));
}

bool holdsTestFile(TBLOCK archive) {
  constexpr uint64_t kForSearch = 8 << 20;  // enough for thousands of members
  bool found = false;
  Purse(kForSearch).spendOn([&] {
    const ZipArchive zip(archive.view());
    std::string content;
    found = std::ranges::any_of(zip.entries(), [&](const ZipEntry& entry) {
      return entry.size == eicarText().size() && zip.extract(entry, content) == ZipResult::ok &&
             isTestFile(toBlock(content));
    });
  });
  return found;
}

// Whether the text shows a file that is a program or may hold one.
bool showsProgram(const TQXMSG& message) {
  TBLOCKVECT shown;
  if (const TLINKVECT* links = message.links.linksInUse)
    for (const TLINKITEM& link : *links)
      if (link.url.protocol == upCid) shown.append(link.url.file);
  if (!shown.count()) return false;
  UniqueIndex index;
  const auto lookForUsedCid = [&](TBLOCK cid) {
    return !cid.empty() &&
           index.find(cid, syntax::fold, shown.count(), [&](uint32_t i) { return shown[i]; }) >= 0;
  };
  return std::ranges::any_of(message.msg.parts, [&](const BLOCKPART* part) {
    return isRisky(message.dico.index(), part->extension) && lookForUsedCid(part->contentId);
  });
}

// The letters of a user or name without the numbers around them.
TBLOCK withoutNumbers(TBLOCK text) {
  text = cutBefore(text, [](uint8_t c) { return c == '@'; });
  cutBefore(text, [](uint8_t c) { return !isDigit(c); });
  return cutBefore(text, isDigit);
}

// Viruses write to one person, or to several by one name, and know no more of them than their addresses.
bool mayBeSentByVirus(const TQXMSG& message) {
  const std::string_view parts = message.attachments.adnParts;
  if (!syntax::beginsWithAny(message.header.hdrContentType,
                             {"multipart/mixed", "multipart/related; type=\"multipart/alternative"}) &&
      !parts.starts_with("rZ") && !parts.starts_with("aZ") && !parts.starts_with("u"))
    return false;

  const TMAILBOXVECT& recipients = message.mailboxes.recipients;
  const TMAILBOX& first = message.mailboxes.firstRecipient;
  const auto hasSameName = [&](const TMAILBOX& recipient) { return isSame(recipient.name, first.name); };
  if (recipients.count() > 1 && !std::all_of(recipients.begin(), recipients.end(), hasSameName)) return false;
  if (first.name.empty()) return true;
  const TBLOCK user = withoutNumbers(first.address);
  return user.empty() || TBLOCK::EqualFolded(user, withoutNumbers(first.name)) ||
         isAnyOf(first.name, {"contact"}) || TBLOCK::EqualFolded(first.name, first.address);
}

// The name of the virus.
std::optional<TBLOCK> checkVirusByHeader(const TQXMSG& message) {
  Rules::Match match = message.rules.first("=AlwaysRegexVirus");
  if (!match && mayBeSentByVirus(message)) match = message.rules.first("=RegexVirus");
  return match ? std::optional(match.name) : std::nullopt;
}

std::optional<TBLOCK> checkAttachVirus(const TQXMSG& message) {
  if (message.rules.hold("=RegexNoVirus")) return {};
  if (const auto name = checkVirusByHeader(message)) return name;

  if (showsProgram(message)) return toBlock("unknown");

  const HSTUFF& dico = message.dico.index();
  if (syntax::isSame(message.msg.mimeType, "multipart/mixed"))
    for (BLOCKPART* part : message.msg.attachments)
      if ((part->fileKind == fkZip && holdsTestFile(part->decodeContent())) ||
          (checkAttPart(dico, *part) && isTestFile(part->decodeContent())))
        return toBlock("EICAR");
  return {};
}

}  // namespace

void checkVirus(const TQXMSG& message, Evidence& evidence) {
  if (!message.scan.isOn(QX_CHECK_VIRUS) || message.rules.hold("No-Virus")) return;
  const std::optional<TBLOCK> name = checkAttachVirus(message);
  if (!name) return;
  evidence.clear();
  evidence.cause = "VIRUS " + std::string(name->view());
  evidence.spamState = QX_VIRUS;
  evidence.score = 9999;
}
