#include "fingerprints/innerdocuments.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/compare.h"
#include "fingerprints/attachmentshape.h"
#include "fingerprints/msof.h"
#include "fingerprints/office.h"
#include "fingerprints/pdfsignature.h"
#include "fingerprints/rtf.h"
#include "toolkit/filetype.h"
#include "toolkit/zip.h"

namespace {

constexpr int kDeepest = 3;  // files within files

TBLOCK extensionOf(TBLOCK name) {
  while (!name.empty() && BitChars[name.back()] & (bitWhiteSpace | bitDot)) --name.len;
  return name.from(static_cast<uint32_t>(name.view().rfind('.') + 1));
}

}  // namespace

void InnerDocuments::describeArchive(std::string_view data, int depth) {
  ZipArchive archive(data);
  archive.recover();
  std::vector<const ZipEntry*> members;
  for (const ZipEntry& entry : archive.entries()) members.push_back(&entry);
  // The smallest first, as bombs may be beside them.
  std::ranges::stable_sort(members, {}, &ZipEntry::size);
  for (const ZipEntry* member : members) {
    constexpr uint64_t kCost = 4 << 10;  // of looking into one, however small
    const TBLOCK extension = extensionOf(toBlock(member->name));
    const bool isArchive = syntax::isAnyOf(extension, {"zip"});
    const bool isDocument = isOfficeExtension(extension) ||
                            (readsPdf && syntax::isAnyOf(extension, {"pdf"})) ||
                            fileType(archive.startOf(*member)) == FileType::compound;
    if (!isArchive && !isDocument) continue;
    if (!budget.decoded.take(kCost)) return;
    std::string file;
    archive.extract(*member, budget.decoded, file, budget.decoded.roomFor(member->size));
    if (!isArchive)
      describe(file, depth);
    else if (depth < kDeepest)
      describeArchive(file, depth + 1);
  }
}

void InnerDocuments::describe(std::string_view file, int depth) {
  const TBLOCK document = toBlock(file);
  const FileType type = fileType(file);
  STR shape;
  if (readsPdf && isPdf(file)) {
    STRVECT others;
    for (const std::string& inner : newAdnFromBlockPDF(document, dico, budget, uris, others, others, others))
      if (depth < kDeepest) describe(inner, depth + 1);
  } else if (type == FileType::executable) {
    AdnFromBlockMSOF(document, dico, "Virus-MSOF", true, shape, macros);
  } else {
    if (file.starts_with("{\\rt")) {
      AdnFromBlockRTF(document, shape);
      if (!shape.empty()) shapes.append(std::exchange(shape, {}));
    }
    newAdnFromBlockMSOF(document, false, dico, "Virus-MSOF", shape, uris, macros);
  }
  if (!shape.empty()) shapes.append(std::move(shape));
}
