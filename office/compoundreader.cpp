#include "office/compoundreader.h"

#include <algorithm>

#include "office/contents.h"
#include "office/sectors.h"
#include "toolkit/reader.h"

namespace {

constexpr uint32_t kMaxStreamSize = 4'000'000;

uint32_t ceilDiv(uint64_t a, uint32_t b) {
  return static_cast<uint32_t>((a + b - 1) / b);
}

// How many of the ids come before the first that names no sector.
uint32_t leadingSectors(const char* ids, uint32_t count) {
  uint32_t n = 0;
  while (n < count && isSector(numberAt<uint32_t>(ids + n * sizeof(uint32_t)))) ++n;
  return n;
}

class CompoundReader {
 public:
  CompoundReader(std::string_view data, compound_document_s& document, Budget& budget)
      : data_(data),
        document_(document),
        header_(document.header),
        budget_(budget),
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

  std::string_view data_;
  compound_document_s& document_;
  compound_header_s& header_;
  Budget& budget_;
  Sectors sectors_;
  std::vector<uint32_t> chain_;
};

bool CompoundReader::readDifat() {
  auto& difat = document_.difat;
  const char* first = data_.data() + compound_header_s::kDifatOffset;
  uint32_t count = leadingSectors(first, compound_header_s::kDifatIds);
  difat.append(first, count);

  // The last id of a DIFAT sector names the next one.
  const uint32_t idsInSector = document_.idsPerSector - 1;
  bool full = count == compound_header_s::kDifatIds;
  uint32_t read = 0;
  for (uint32_t id = header_.firstDifatSector; full && isSector(id); ++read) {
    const auto sector = sectors_.bytes(id, document_.sectorSize);
    if (!sector || !sectors_.take(id)) return false;
    count = leadingSectors(sector->data(), idsInSector);
    difat.append(sector->data(), count);
    full = count == idsInSector;
    id = numberAt<uint32_t>(sector->data() + idsInSector * sizeof(uint32_t));
  }
  difat.count();

  if (header_.difatSectors != read) header_.flags.set(HeaderFlag::possibleMismatchNumDifatSectors);
  header_.difatSectors = read;
  if (read ? difat.regular < compound_header_s::kDifatIds : difat.regular > compound_header_s::kDifatIds)
    header_.flags.set(HeaderFlag::mismatchDifatInfo);
  return true;
}

bool CompoundReader::readFat() {
  const auto read = [this](uint32_t id) {
    const auto sector = sectors_.bytes(id, document_.sectorSize);
    if (!sector || !sectors_.take(id)) return false;
    // Those that a file of this size has no use for may be anything.
    if (document_.fat.ids.size() >= document_.sectorCount) sectors_.giveBack(id);
    document_.fat.append(sector->data(), document_.idsPerSector);
    return true;
  };
  const bool sound = std::ranges::all_of(document_.difat.ids, read);
  document_.fat.count();
  return sound;
}

bool CompoundReader::readTables() {
  const bool listed = readDifat() && document_.difat.regular;
  if (!listed) document_.flags.set(CompoundFlag::invalidDifat);
  if (readFat() && listed) return true;
  document_.flags.set(CompoundFlag::invalidFat);
  return false;
}

bool CompoundReader::loadDirectory() {
  if (!sectors_.follow(header_.firstDirectorySector, 0, chain_)) return false;
  auto& directory = document_.directory;
  directory.entryCount =
      static_cast<uint32_t>(chain_.size() * (document_.sectorSize / compound_dir_entry_s::kSize));
  if (header_.majorVersion == 4 && chain_.size() != header_.directorySectors)
    directory.flags.set(DirectoryFlag::incorrectSectorChainLength);
  directory.entries.reserve(
      std::min<size_t>(directory.entryCount, data_.size() / compound_dir_entry_s::kSize));
  bool sound = true;
  for (uint32_t id : chain_) {
    const uint64_t offset = sectors_.offset(id);
    const uint64_t left = data_.size() - std::min<uint64_t>(offset, data_.size());
    const auto sector =
        sectors_.bytes(id, static_cast<uint32_t>(std::min<uint64_t>(document_.sectorSize, left)));
    if (!sector) break;
    sound &= sectors_.take(id);
    directory.append(*sector);
  }
  return sound;
}

bool CompoundReader::readDirectory() {
  const bool sound = loadDirectory();
  if (!sound) document_.flags.set(CompoundFlag::invalidDirectory);
  if (!sound && document_.directory.entries.empty()) return false;
  if (document_.directory.check()) document_.flags.set(CompoundFlag::suspiciousClsid);
  return document_.directory.buildTree() && sound;
}

bool CompoundReader::loadMiniStream() {
  bool sound = sectors_.follow(header_.firstMiniFatSector, 0, chain_);
  const uint64_t size = chain_.size() * uint64_t{document_.sectorSize};
  std::string table;
  sound &= sectors_.copy(chain_, size, budget_, table);
  document_.miniFat.size = static_cast<uint32_t>(std::min<uint64_t>(size / sizeof(uint32_t), UINT32_MAX));
  document_.miniFat.append(table.data(), static_cast<uint32_t>(table.size() / sizeof(uint32_t)));
  document_.miniFat.count();

  const auto* root = document_.directory.root;
  if (!root) return sound;
  document_.miniSectorCount = ceilDiv(root->streamSize, document_.miniSectorSize);
  sound &= sectors_.follow(root->startingSector, root->streamSize, chain_);
  if (sectors_.copy(chain_, root->streamSize, budget_, document_.miniStream)) return sound;
  static_cast<void>(sectors_.copy(chain_, root->streamSize, budget_, document_.miniStream, true));
  return false;
}

bool CompoundReader::readMiniStream() {
  if (loadMiniStream()) return true;
  document_.flags.set(CompoundFlag::invalidMiniFat);
  return false;
}

void CompoundReader::readStreams() {
  Sectors miniSectors(document_.miniStream, 0, document_.miniSectorSize, document_.miniFat, document_);
  for (auto& entry : document_.directory.entries) {
    if (!entry.isStream() || !entry.streamSize) continue;
    // Neither padding nor streams that overlap hide macros from offices.
    const bool ofMacros = entry.isNamed("PROJECT") || (entry.parent && entry.parent->isNamed("VBA"));
    if (entry.streamSize > kMaxStreamSize) {
      document_.flags.set(CompoundFlag::streamSizeTooBig);
      if (!ofMacros) continue;
    }
    const bool small = entry.streamSize < header_.miniStreamCutoff;
    const bool missing = small && document_.miniStream.empty();
    if (missing) document_.flags.set(CompoundFlag::invalidMiniFat);
    Sectors& sectors = small ? miniSectors : sectors_;
    std::string bytes;
    if (!missing && sectors.follow(entry.startingSector, entry.streamSize, chain_) &&
        sectors.copy(chain_, entry.streamSize, budget_, bytes, ofMacros))
      entry.stream = std::move(bytes);
    else
      document_.flags.set(CompoundFlag::errorOnStreamExtraction);
  }
}

// Works out the sizes, and whether the header tells the tables' sizes right.
void measure(compound_document_s& document) {
  compound_header_s& header = document.header;
  document.sectorSize = 1u << header.sectorShift;
  document.miniSectorSize = 1u << header.miniSectorShift;
  document.idsPerSector = document.sectorSize / sizeof(uint32_t);
  document.sectorCount = ceilDiv(document.documentSize, document.sectorSize);

  const uint32_t fatSectors = ceilDiv(document.sectorCount, document.idsPerSector);
  document.computedFatSectors = fatSectors;
  if (fatSectors != header.fatSectors) header.flags.set(HeaderFlag::possibleMismatchNumFatSectors);
  if (fatSectors > compound_header_s::kDifatIds)
    document.computedDifatSectors =
        ceilDiv(fatSectors - compound_header_s::kDifatIds, document.idsPerSector - 1);
  if (document.computedDifatSectors != header.difatSectors)
    header.flags.set(HeaderFlag::possibleMismatchNumDifatSectors);

  if (!header.difatSectors && isSector(header.firstDifatSector)) {
    header.flags.set(HeaderFlag::mismatchDifatInfo);
    header.firstDifatSector = kEndOfChain;
  } else if (header.difatSectors && header.firstDifatSector == kEndOfChain) {
    header.flags.set(HeaderFlag::mismatchDifatInfo);
  }
}

}  // namespace

OfficeResult parse_compound_document(std::string_view data, Analysis& analysis,
                                     std::unique_ptr<compound_document_s>& out) {
  if (data.empty()) return kOfficeEmpty;
  out = std::make_unique<compound_document_s>();
  out->documentSize = static_cast<uint32_t>(data.size());
  if (data.size() < compound_header_s::kSize) return kOfficeInvalid;
  out->header = compound_header_s(data);
  measure(*out);
  if (out->header.flags.has(HeaderFlag::invalidMagic)) return kOfficeInvalid;

  CompoundReader reader(data, *out, analysis.budget);
  bool sound = reader.readTables();
  if (out->fat.ids.empty()) return kOfficeInvalid;
  sound &= reader.readDirectory();
  if (!sound && out->directory.entries.empty()) return kOfficeInvalid;
  sound &= reader.readMiniStream();
  reader.readStreams();
  process_compound_document(*out, analysis);
  return sound ? kOfficeAnalysed : kOfficeInvalid;
}
