/*
 * Looks for Office documents in a ZIP archive and describes each as an attachment of its own. The
 * walk picks members by extension, extracts them within the shared budget, and then either
 * describes them or walks on into inner archives. Shapes, links and macros gather in the caller's
 * lists, which all levels share.
 */
#include "fingerprints/archiveddocuments.h"

#include <algorithm>
#include <vector>

#include "core/compare.h"
#include "fingerprints/attachmentshape.h"
#include "fingerprints/msof.h"
#include "fingerprints/office.h"
#include "fingerprints/rtf.h"
#include "toolkit/filetype.h"
#include "toolkit/vbadecompress.h"
#include "toolkit/zip.h"

namespace {

// The outer archive has depth 0, so archives are opened at depths 0 to 3, four levels in all.
constexpr int kDeepestArchive = 3;

class DocumentWalk {
 public:
  DocumentWalk(const HSTUFF& dico, AttachmentBudget& budget, STRVECT& shapes, STRVECT& uris, STRVECT& macros)
      : dico_(dico), budget_(budget), shapes_(shapes), uris_(uris), macros_(macros) {}

  void walk(std::string_view data, int depth) {
    const ZipArchive archive(data);
    std::vector<const ZipEntry*> members;
    for (const ZipEntry& entry : archive.entries()) members.push_back(&entry);
    // The smallest first, as bombs may be beside them.
    std::ranges::stable_sort(members, {}, &ZipEntry::size);
    for (const ZipEntry* member : members) {
      constexpr uint64_t kCost = 64 << 10;  // of looking into one, however small
      const TBLOCK extension = extensionOf(toBlock(member->name));
      const bool isArchive = isAnyOf(extension, {"zip"});
      if (!isArchive && !isOfficeExtension(extension)) continue;
      std::string file;
      // A spent budget ends the walk of this archive, while a member that can't be extracted is
      // merely skipped.
      if (!budget_.decoded.take(kCost)) return;
      if (archive.extract(*member, budget_.decoded, file) != ZipResult::ok) continue;
      if (!isArchive)
        describe(file);
      else if (depth < kDeepestArchive)
        walk(file, depth + 1);
    }
  }

 private:
  // Drops spaces and dots at the end first: "a.doc. " gives "doc". A name without a dot is
  // returned whole, as rfind then gives npos and npos + 1 is 0.
  static TBLOCK extensionOf(TBLOCK name) {
    while (!name.empty() && BitChars[name.back()] & (bitWhiteSpace | bitDot)) --name.len;
    return name.from(static_cast<uint32_t>(name.view().rfind('.') + 1));
  }

  // The extension only got the file here; its contents choose the reader.
  void describe(std::string_view file) {
    STR shape;
    if (fileType(file) == FileType::executable) {
      Budget decoding(kMacroSources, &budget_.macros);
      AdnFromBlockMSOF(toBlock(file), dico_, "Virus-MSOF", true, decoding, shape, macros_);
    } else if (file.starts_with("{\\rt")) {
      AdnFromBlockRTF(toBlock(file), shape);
    } else {
      newAdnFromBlockMSOF(toBlock(file), false, dico_, "Virus-MSOF", budget_, shape, uris_, macros_);
    }
    if (!shape.empty()) shapes_.append(std::move(shape));
  }

  const HSTUFF& dico_;
  AttachmentBudget& budget_;
  STRVECT &shapes_, &uris_, &macros_;
};

}  // namespace

void describeArchivedDocuments(TBLOCK archive, const HSTUFF& dico, AttachmentBudget& budget, STRVECT& shapes,
                               STRVECT& uris, STRVECT& macros) {
  DocumentWalk(dico, budget, shapes, uris, macros).walk(archive.view(), 0);
}
