#include "fingerprints/filereaders.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/compare.h"
#include "fingerprints/attachmentshape.h"
#include "fingerprints/msof.h"
#include "fingerprints/office.h"
#include "fingerprints/pdfsignature.h"
#include "fingerprints/rtf.h"
#include "toolkit/filekind.h"
#include "toolkit/filetype.h"
#include "toolkit/zip.h"

namespace {

constexpr int kDeepestFile = 4;  // files within files

struct FoundFile {
  int32_t kind;  // FileKind
  TBLOCK extension;
  TBLOCK content;                   // or its start
  const BLOCKPART* part = nullptr;  // which is this file itself

  bool isNamed(const char* other) const { return syntax::isSame(extension, other); }
};

// --- Readers, and which files they open ---

bool isPdfFile(const FoundFile& file) {
  // An archive may begin with one that isn't packed.
  return file.kind == fkPdf || ((file.kind != fkZip || file.isNamed("pdf")) && isPdf(file.content.view()));
}

void readPdf(const FoundFile& file, FileReading& reading) {
  if (!reading.readsPdf) return;
  STRVECT others;
  const auto unlessInner = [&](STRVECT& list) -> STRVECT& { return file.part ? list : others; };
  std::vector<std::string> documents;
  addShape(reading.shapes, [&](STR&) {
    documents = newAdnFromBlockPDF(file.content, reading.dico, reading.uris, unlessInner(reading.emails),
                                   unlessInner(reading.shapes), unlessInner(reading.texts));
  });
  for (const std::string& document : documents) reading.readInner(document);
}

bool isRtf(const FoundFile& file) {
  return file.kind == fkRtf && !file.part;  // attached ones have this shape already
}

void readRtf(const FoundFile& file, FileReading& reading) {
  addShape(reading.shapes, [&](STR& shape) { AdnFromBlockRTF(file.content, shape); });
}

// Offices go by what is in a file, and tell packages and texts by themselves.
bool isOffice(const FoundFile& file) {
  return file.kind == fkOle || file.kind == fkZip || file.kind == fkRtf ||
         isOfficeExtension(file.extension) || (file.kind == fkExe && file.isNamed("pdf"));
}

void readOffice(const FoundFile& file, FileReading& reading) {
  if (!reading.readsOffice) return;
  const auto describe = [&](STR& shape) {
    if (!file.part && fileType(file.content.view()) == FileType::executable)
      return AdnFromBlockMSOF(file.content, reading.dico, "Virus-MSOF", true, shape, reading.macros);
    const bool isNamedSo = file.part && (isOfficeFile(*file.part) || isOfficeArchive(*file.part));
    newAdnFromBlockMSOF(file.content, isNamedSo, reading.dico, "Virus-MSOF", shape, reading.uris,
                        reading.macros,
                        [&](std::string_view inner, TBLOCK name) { reading.readInner(inner, name); });
    if (shape.empty() && file.kind == fkZip) reading.readMembers(file.content.view());
  };
  if (!file.part) return addShape(reading.shapes, describe);
  STR shape;  // nothing stands beside an attachment for which it had to leave something
  describe(shape);
  if (!shape.empty()) reading.shapes.append(std::move(shape));
}

constexpr struct {
  bool (*opens)(const FoundFile&);
  void (*read)(const FoundFile&, FileReading&);
} kReaders[] = {
    {isPdfFile, readPdf},
    {isRtf, readRtf},
    {isOffice, readOffice},
};

bool isRead(const FoundFile& file) {
  return std::ranges::any_of(kReaders, [&](const auto& reader) { return reader.opens(file); });
}

void read(const FoundFile& file, FileReading& reading) {
  for (const auto& reader : kReaders)
    if (reader.opens(file)) reader.read(file, reading);
}

// --- Files within others ---

TBLOCK extensionOf(TBLOCK name) {
  while (!name.empty() && BitChars[name.back()] & (bitWhiteSpace | bitDot)) --name.len;
  return name.from(static_cast<uint32_t>(name.view().rfind('.') + 1));
}

FoundFile innerFile(std::string_view content, TBLOCK name) {
  const TBLOCK extension = extensionOf(name), bytes = toBlock(content);
  const int32_t kind = fileKindByStart(bytes, extension);
  return {kind ? kind : fileKindByName(extension, {}), extension, bytes};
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

void FileReading::readAttached(BLOCKPART& part) {
  FoundFile file{part.fileKind, part.extension, {}, &part};
  if (!isDocumentKind(part.fileKind) && !isRead(file)) return;
  file.content = part.decodeContent();
  if (!file.content.empty()) read(file, *this);
}

void FileReading::readInner(std::string_view file, TBLOCK name) {
  if (file.empty() || depth == kDeepestFile) return;
  FileReading inner(*this);
  ++inner.depth;
  read(innerFile(file, name), inner);
}

void FileReading::readMembers(std::string_view data) {
  if (depth == kDeepestFile) return;
  ZipArchive archive(data);
  archive.recover();
  std::vector<const ZipEntry*> members;
  for (const ZipEntry& entry : archive.entries()) members.push_back(&entry);
  std::ranges::stable_sort(members, isBefore);
  std::string file;
  for (const ZipEntry* member : members) {
    const TBLOCK name = toBlock(member->name);
    file.clear();
    addShape(shapes, [&](STR&) {
      if (isRead(innerFile(archive.startOf(*member), name))) archive.extract(*member, file);
    });
    readInner(file, name);
  }
}
