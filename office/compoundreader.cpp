/*
 * Reads a compound file table by table, each found through the one before: the header leads to the
 * DIFAT, this to the FAT, whose chains give the directory, and the directory's root entry leads to
 * the mini stream that holds the small streams. parse_compound_document keeps that order and lets
 * CompoundReader fill the document. A defect sets flags, and reading goes on while there is
 * something to work with. chain_ is one buffer for all chains, so each must be used up before the
 * next is followed.
 */
#include "office/compoundreader.h"

#include <algorithm>
#include <set>

#include "office/contents.h"
#include "office/sectors.h"
#include "toolkit/reader.h"

namespace {

constexpr uint32_t kMaxStreamSize = 4'000'000;  // longer ones are odd, but read

// Rounds up, in 64 bits so that the sum can't wrap: 1025 bytes in sectors of 512 make 3.
uint32_t ceilDiv(uint64_t a, uint32_t b) {
  return static_cast<uint32_t>((a + b - 1) / b);
}

// Needs a document that measure has been through, since sectors_ is built with its sector size.
class CompoundReader {
 public:
  CompoundReader(std::string_view data, compound_document_s& document)
      : data_(data),
        document_(document),
        header_(document.header),
        sectors_(data, document.sectorSize, document.sectorSize, document.fat, document) {}

  // Each answers false at a defect that makes the file invalid, of which the flags tell. What can be read in
  // spite of it is there: offices are content with less.
  bool readTables();
  bool readDirectory();
  bool readMiniStream();

  void readStreams();

 private:
  bool readDifat();
  bool readFat();
  bool loadDirectory();
  bool loadMiniStream();
  void readStream(compound_dir_entry_s& entry, Sectors& miniSectors);

  std::string_view data_;
  compound_document_s& document_;
  compound_header_s& header_;
  Sectors sectors_;
  std::vector<uint32_t> chain_;
};

bool CompoundReader::readDifat() {
  auto& difat = document_.difat;
  // A FAT can't have more sectors than the file, so `most` caps the list. It also ends a DIFAT
  // chain that goes round, since each pass adds at least one id. One place less per sector is for
  // the link to the next.
  const uint32_t most = document_.sectorCount, idsInSector = document_.idsPerSector - 1;
  const auto append = [&](std::string_view ids, uint32_t count) {
    difat.append(ids, std::min(count, most - difat.size()));
  };
  append(data_.substr(compound_header_s::kDifatOffset), compound_header_s::kDifatIds);

  // The last id of a DIFAT sector names the next one.
  bool sound = true;
  uint32_t read = 0;
  for (uint32_t id = header_.firstDifatSector; difat.size() < most && isSector(id); ++read) {
    sound = sectors_.take(id, document_.sectorSize);
    if (!sound) break;
    append(sectors_.at(id), idsInSector);
    id = numberAt<uint32_t>(sectors_.at(id).data() + idsInSector * sizeof(uint32_t));
  }
  while (!difat.ids.empty() && !isSector(difat.ids.back())) difat.ids.pop_back();
  difat.count();

  if (header_.difatSectors != read) header_.flags.set(HeaderFlag::possibleMismatchNumDifatSectors);
  header_.difatSectors = read;
  // The header's 109 places fill up before a DIFAT sector is needed, so one such sector with only
  // 40 regular ids in all is a contradiction.
  if (read ? difat.regular < compound_header_s::kDifatIds : difat.regular > compound_header_s::kDifatIds)
    header_.flags.set(HeaderFlag::mismatchDifatInfo);
  return sound;
}

bool CompoundReader::readFat() {
  bool sound = true, isThere = false;
  for (const uint32_t id : document_.difat.ids) {
    sound &= sectors_.take(id, document_.sectorSize);
    // Those that a file of this size has no use for may be anything.
    if (document_.fat.size() >= document_.sectorCount) sectors_.giveBack(id);
    isThere |= !sectors_.at(id).empty();
    // A sector that isn't there still adds its ids, all 0, so that later ones keep their index:
    // with 128 ids per sector, the second FAT sector begins at 128 whatever the first was.
    document_.fat.append(sectors_.at(id), document_.idsPerSector);
  }
  // Nothing but such zeros would pass for a table; an empty one makes parse_compound_document give
  // up.
  if (!isThere) document_.fat.ids.clear();
  document_.fat.count();
  return sound;
}

bool CompoundReader::readTables() {
  const bool listed = readDifat() && document_.difat.regular;
  if (!listed) document_.flags.set(CompoundFlag::invalidDifat);
  // readFat stands first so that it runs even after a bad DIFAT, with the ids that were found.
  if (readFat() && listed) return true;
  document_.flags.set(CompoundFlag::invalidFat);
  return false;
}

bool CompoundReader::loadDirectory() {
  bool sound = sectors_.follow(header_.firstDirectorySector, 0, chain_);
  auto& directory = document_.directory;
  directory.entryCount =
      static_cast<uint32_t>(chain_.size() * (document_.sectorSize / compound_dir_entry_s::kSize));
  if (header_.majorVersion == 4 && chain_.size() != header_.directorySectors)
    directory.flags.set(DirectoryFlag::incorrectSectorChainLength);
  // Sectors are appended up to the first repeated one, while entryCount above comes from the whole
  // chain and can be higher than the number of entries read.
  std::set<uint32_t> read;  // a chain may go round
  for (const uint32_t id : chain_) {
    if (sectors_.at(id).empty()) break;
    sound &= sectors_.take(id, 0);
    if (!read.insert(id).second) break;
    directory.append(sectors_.at(id));
  }
  return sound;
}

bool CompoundReader::readDirectory() {
  const bool sound = loadDirectory();
  if (!sound) document_.flags.set(CompoundFlag::invalidDirectory);
  if (!sound && document_.directory.entries.empty()) return false;
  if (document_.directory.check()) document_.flags.set(CompoundFlag::suspiciousClsid);
  // The tree is built for an unsound directory too, since readStreams needs the parents to tell
  // macros apart.
  return document_.directory.buildTree() && sound;
}

bool CompoundReader::loadMiniStream() {
  const auto* root = document_.directory.root;
  if (!root || !root->streamSize) return true;
  document_.miniSectorCount = ceilDiv(root->streamSize, document_.miniSectorSize);
  // One id for each mini sector: a root of 1000 bytes has 16 of 64 bytes, which take 64 bytes of
  // mini FAT. Whole sectors are copied below, so the table may have more ids than that.
  const uint32_t size = document_.miniSectorCount * uint32_t{sizeof(uint32_t)};
  std::string table;
  bool sound = sectors_.follow(header_.firstMiniFatSector, size, chain_);
  sound &= sectors_.copy(chain_, chain_.size() * uint64_t{document_.sectorSize}, table);
  document_.miniFat.append(table, static_cast<uint32_t>(chain_.size()) * document_.idsPerSector);
  document_.miniFat.count();

  sound &= sectors_.follow(root->startingSector, root->streamSize, chain_);
  return sectors_.copy(chain_, root->streamSize, document_.miniStream) && sound;
}

bool CompoundReader::readMiniStream() {
  if (loadMiniStream()) return true;
  document_.flags.set(CompoundFlag::invalidMiniFat);
  return false;
}

void CompoundReader::readStream(compound_dir_entry_s& entry, Sectors& miniSectors) {
  const auto flag = [this](CompoundFlag f) { document_.flags.set(f); };
  if (entry.streamSize > kMaxStreamSize) flag(CompoundFlag::streamSizeTooBig);
  bool small = entry.streamSize < header_.miniStreamCutoff;
  // Without a mini stream a small stream is tried in the ordinary sectors instead.
  if (small && document_.miniStream.empty()) {
    flag(CompoundFlag::invalidMiniFat);
    small = false;
  }
  Sectors& sectors = small ? miniSectors : sectors_;
  std::string bytes;
  const bool isWhole = sectors.follow(entry.startingSector, entry.streamSize, chain_);
  // The copy comes before isWhole so that a broken chain still yields its beginning, which is kept
  // below although flagged.
  const bool isSound = sectors.copy(chain_, entry.streamSize, bytes) && isWhole;
  if (!isSound) flag(CompoundFlag::errorOnStreamExtraction);
  if (isSound || !bytes.empty()) entry.stream = std::move(bytes);
}

// Those of macros first: hostile ones may all lead into one long chain, which costs each time.
void CompoundReader::readStreams() {
  // The 0 is there because mini sector 0 starts at the first byte of the mini stream, whereas the
  // file's sector 0 follows the header's. The mini stream and its FAT must be loaded by now.
  Sectors miniSectors(document_.miniStream, 0, document_.miniSectorSize, document_.miniFat, document_);
  for (const bool ofMacros : {true, false})
    for (compound_dir_entry_s& entry : document_.directory.entries)
      if (entry.isStream() && entry.streamSize && (entry.parent && entry.parent->isNamed("VBA")) == ofMacros)
        readStream(entry, miniSectors);
}

// Works out the sizes, and whether the header tells the tables' sizes right.
void measure(compound_document_s& document) {
  compound_header_s& header = document.header;
  document.sectorSize = 1u << header.sectorShift;
  document.miniSectorSize = 1u << header.miniSectorShift;
  document.idsPerSector = document.sectorSize / sizeof(uint32_t);
  document.sectorCount = ceilDiv(document.documentSize, document.sectorSize);

  // 1,000,000 bytes in sectors of 512 make 1954 sectors, and at 128 ids each 16 FAT sectors.
  const uint32_t fatSectors = ceilDiv(document.sectorCount, document.idsPerSector);
  document.computedFatSectors = fatSectors;
  if (fatSectors != header.fatSectors) header.flags.set(HeaderFlag::possibleMismatchNumFatSectors);
  // What the header has no room for goes to DIFAT sectors: 300 FAT sectors leave 191, at 127 ids
  // each 2 sectors.
  if (fatSectors > compound_header_s::kDifatIds)
    document.computedDifatSectors =
        ceilDiv(fatSectors - compound_header_s::kDifatIds, document.idsPerSector - 1);
  if (document.computedDifatSectors != header.difatSectors)
    header.flags.set(HeaderFlag::possibleMismatchNumDifatSectors);

  // When the header counts no DIFAT sectors but names one, the count is believed and the chain cut
  // off. The opposite case needs no change, as readDifat stops at the end mark and sets the count
  // to 0.
  if (!header.difatSectors && isSector(header.firstDifatSector)) {
    header.flags.set(HeaderFlag::mismatchDifatInfo);
    header.firstDifatSector = kEndOfChain;
  } else if (header.difatSectors && header.firstDifatSector == kEndOfChain) {
    header.flags.set(HeaderFlag::mismatchDifatInfo);
  }
}

}  // namespace

// Empty data leaves `out` as it was; otherwise it receives a document even when the result is
// kOfficeInvalid, with whatever was read until then.
OfficeResult parse_compound_document(std::string_view data, Analysis& analysis,
                                     std::unique_ptr<compound_document_s>& out) {
  if (data.empty()) return kOfficeEmpty;
  out = std::make_unique<compound_document_s>();
  out->documentSize = static_cast<uint32_t>(data.size());
  if (data.size() < compound_header_s::kSize) return kOfficeInvalid;
  out->header = compound_header_s(data);
  measure(*out);
  if (out->header.flags.has(HeaderFlag::invalidMagic)) return kOfficeInvalid;

  CompoundReader reader(data, *out);
  bool sound = reader.readTables();
  if (out->fat.ids.empty()) return kOfficeInvalid;
  sound &= reader.readDirectory();
  if (!sound && out->directory.entries.empty()) return kOfficeInvalid;
  sound &= reader.readMiniStream();
  // If the budget runs out here, the remaining streams stay unread and isCostly is set, but the
  // document is still processed with those it has.
  analysis.spendOn([&] { reader.readStreams(); });
  process_compound_document(*out, analysis);
  return sound ? kOfficeAnalysed : kOfficeInvalid;
}
