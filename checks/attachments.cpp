// What is attached: the content, the extensions and the header fields of parts.
#include "checks/checks.h"
#include "checks/scoring.h"
#include "core/compare.h"
#include "core/saturated.h"

namespace {

// Looks for a line "type=text" of which a part has both.
const TQKLINE* findContent(const TQXMSG& message, const SectionName& section) {
  for (const TQKLINE& line : message.dico->lines(message.dico->sectionByName(section))) {
    TBLOCK text = message.dico->lineText(line);
    const TBLOCK type = TBLOCK::BlockBeforeChar(text, '=');
    if (type.empty() || text.empty()) continue;
    for (BLOCKPART* part : message.msg.parts)
      if (syntax::equal(part->mimeType, type) && TBLOCK::FindFolded(part->decodeContent(), text) >= 0)
        return &line;
  }
  return nullptr;
}

}  // namespace

void checkAttach(const TQXMSG& message, Evidence& evidence) {
  if (const TQKLINE* line = findContent(message, "AttachContent")) {
    evidence.add(line->score, "Suspect Attach");
    return;
  }
  const TQKSECTION* extensions = message.dico->sectionByName("AttachExt");
  if (extensions) message.dico.clearMatchCount(extensions);
  int64_t headerPoints = 0;
  for (const BLOCKPART* part : message.msg.parts) {
    if (message.msg.isMain(part)) continue;
    message.dico.scanBlock("AttachExt", part->extension, false);
    headerPoints += getHeaderScore(message, "AttachHeader", part);
  }
  addSectionScore(message, evidence, extensions, 0, " attached");
  evidence.add(saturated(headerPoints), "Attach header");
}
