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

constexpr int kDeepestFile = 3;  // files within files

TBLOCK extensionOf(TBLOCK name) {
  while (!name.empty() && BitChars[name.back()] & (bitWhiteSpace | bitDot)) --name.len;
  return name.from(static_cast<uint32_t>(name.view().rfind('.') + 1));
}

bool holdsOthers(const ZipEntry& member) {
  return syntax::isAnyOf(extensionOf(toBlock(member.name)), {"pdf", "zip"});
}

// Which of two members is looked at first. What may hold macros itself comes before what costs more, and
// among those the one with more packed bytes for each of its own: such ones add more to the purse than they
// take, while bombs may use it up.
bool isBefore(const ZipEntry* a, const ZipEntry* b) {
  const bool isLater = holdsOthers(*a);
  if (isLater != holdsOthers(*b)) return !isLater;
  const auto limited = [](uint64_t size) { return std::min<uint64_t>(size, UINT32_MAX); };
  return limited(a->compressedSize) * limited(b->size) > limited(b->compressedSize) * limited(a->size);
}

}  // namespace

void InnerDocuments::describeArchive(std::string_view data, int depth) {
  ZipArchive archive(data);
  archive.recover();
  std::vector<const ZipEntry*> members;
  for (const ZipEntry& entry : archive.entries()) members.push_back(&entry);
  std::ranges::stable_sort(members, isBefore);
  std::string file;
  for (const ZipEntry* member : members) {
    const TBLOCK extension = extensionOf(toBlock(member->name));
    file.clear();
    addShape(shapes, [&](STR&) {
      if (isOfficeExtension(extension) || holdsOthers(*member) || isDocument(archive.startOf(*member)))
        archive.extract(*member, file);
    });
    describe(file, depth, syntax::isAnyOf(extension, {"pdf"}));
  }
}

void InnerDocuments::describe(std::string_view file, int depth, bool isNamedPdf) {
  if (file.empty()) return;
  const TBLOCK document = toBlock(file);
  if (file.starts_with("{\\rt")) addShape(shapes, [&](STR& shape) { AdnFromBlockRTF(document, shape); });
  if (readsPdf && (isNamedPdf || isPdf(file))) {
    STRVECT others;
    std::vector<std::string> documents;
    addShape(shapes,
             [&](STR&) { documents = newAdnFromBlockPDF(document, dico, uris, others, others, others); });
    for (const std::string& inner : documents)
      if (depth < kDeepestFile) describe(inner, depth + 1);
  }
  // The mark of PDF may stand in other documents, too.
  const FileType type = fileType(file);
  if (type == FileType::pdf || (isNamedPdf && type == FileType::unknown)) return;
  addShape(shapes, [&](STR& shape) {
    if (type == FileType::executable) {
      AdnFromBlockMSOF(document, dico, "Virus-MSOF", true, shape, macros);
    } else {
      newAdnFromBlockMSOF(document, false, dico, "Virus-MSOF", shape, uris, macros);
      if (shape.empty() && type == FileType::zip && depth < kDeepestFile) describeArchive(file, depth + 1);
    }
  });
}
