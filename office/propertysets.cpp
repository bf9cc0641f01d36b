/*
 * Reads the two summary streams of a compound document into records. For each, findStream locates
 * the entry, findSets checks the headers, and readSet walks the pairs of id and offset, using a
 * table to send each value to a member of the record. The member's type selects the readValue
 * overload and with it the value type that is accepted. Malformed input ends in a flag on the
 * document, though values read up to then may remain in the record.
 */
#include "office/propertysets.h"

#include <array>
#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "core/purse.h"
#include "office/compound.h"
#include "toolkit/reader.h"

namespace {

// The length is explicit because the bytes contain a zero, at which a string_view made from the
// bare literal would end.
constexpr std::string_view kSummaryFormat{"\xE0\x85\x9F\xF2\xF9\x4F\x68\x10\xAB\x91\x08\x00\x2B\x27\xB3\xD9",
                                          16};
constexpr std::string_view kDocumentSummaryFormat{
    "\x02\xD5\xCD\xD5\x9C\x2E\x1B\x10\x93\x97\x08\x00\x2B\x2C\xF9\xAE", 16};

// Where a property goes.
template <class Record>
using PropertyField = std::variant<std::monostate, uint16_t Record::*, int32_t Record::*, uint64_t Record::*,
                                   bool Record::*, std::string Record::*>;

using Summary = summary_information_s;
// The position is the id, so the empty slots must stay: id 2 is the title and id 18 the
// application name. An empty slot makes readSet accept the property without storing it.
constexpr PropertyField<Summary> kSummaryFields[] = {
    // by the property's id
    {},
    &Summary::codePage,
    &Summary::title,
    &Summary::subject,
    &Summary::author,
    &Summary::keywords,
    &Summary::comments,
    &Summary::applicationTemplate,
    &Summary::lastAuthor,
    &Summary::revisionNumber,
    &Summary::editTime,
    &Summary::lastPrinted,
    &Summary::createTime,
    &Summary::lastSaveTime,
    &Summary::pageCount,
    &Summary::wordCount,
    &Summary::charCount,
    {},  // a picture
    &Summary::applicationName,
    &Summary::docSecurity,
};

using DocumentSummary = document_summary_information_s;
constexpr PropertyField<DocumentSummary> kDocumentSummaryFields[] = {
    {},
    &DocumentSummary::codePage,
    &DocumentSummary::category,
    &DocumentSummary::presentationTarget,
    &DocumentSummary::byteCount,
    &DocumentSummary::lineCount,
    &DocumentSummary::paragraphCount,
    &DocumentSummary::slideCount,
    &DocumentSummary::noteCount,
    &DocumentSummary::hiddenSlideCount,
    &DocumentSummary::multimediaClipCount,
    &DocumentSummary::scaleCrop,
    {},  // headings and
    {},  // names of the parts
    &DocumentSummary::manager,
    &DocumentSummary::company,
    &DocumentSummary::linksUpToDate,
};

enum ValueType : uint16_t {
  kInt16 = 0x02,
  kInt32 = 0x03,
  kBoolean = 0x0B,
  kText = 0x1E,
  kWideText = 0x1F,
  kFileTime = 0x40,
};

// A value is its type in two bytes, two of padding, then what these read.
bool readValue(Reader in, uint16_t type, uint16_t& out) {
  // The type is tested first, so a mismatch leaves the output untouched. The Reader is taken by
  // value, which keeps the caller's position where it was.
  return type == kInt16 && in.read(out);
}

bool readValue(Reader in, uint16_t type, int32_t& out) {
  uint32_t value;
  if (type != kInt32 || !in.read(value)) return false;
  out = static_cast<int32_t>(value);
  return true;
}

bool readValue(Reader in, uint16_t type, uint64_t& out) {
  return type == kFileTime && in.read(out);
}

bool readValue(Reader in, uint16_t type, bool& out) {
  uint16_t value;
  if (type != kBoolean || !in.read(value)) return false;
  // Only 0xFFFF counts as true; a value of 1 gives false and is still a successful read.
  out = value == 0xFFFF;
  return true;
}

// Yields a view of the raw bytes, so wide text stays at two bytes per character. A count of 0
// fails, which lets readSet take an empty view to mean that no text was read.
bool readValue(Reader in, uint16_t type, std::string_view& out) {
  uint32_t count;
  if ((type != kText && type != kWideText) || !in.read(count) || !count) return false;
  // Widened before multiplying: a wide count of 0x80000000 gives 0x100000000 bytes, where 32 bits
  // would wrap to 0.
  return in.read(out, uint64_t{count} * (type == kWideText ? 2 : 1));
}

struct PropertySet {
  std::string_view format;
  uint32_t offset = 0;
  uint32_t count = 0;  // of pairs of an id and the value's offset, which stand 8 bytes behind the set's start
};

// Empty when any of it is malformed.
std::vector<PropertySet> findSets(std::string_view stream) {
  // The 28 bytes are the mark and version at 2 each, the 20 skipped and the count of sets at 4.
  // Each set then has 16 bytes of format and 4 of offset.
  constexpr uint32_t kHeader = 28, kSetHeader = 20;
  Reader in(stream);
  uint16_t version;
  uint32_t count;
  if (stream.size() < kHeader + kSetHeader || !in.expect<uint16_t>(0xFFFE) || !in.read(version) ||
      version > 1 || !in.skip(20) || !in.read(count) || !count || count > 2)
    return {};
  std::vector<PropertySet> sets(count);
  for (PropertySet& set : sets) {
    if (!in.read(set.format, 16) || !in.read(set.offset)) return {};
    Reader body(stream, set.offset);
    // Dividing what is left avoids an overflow in count * 8. With 20 bytes left, 2 pairs fit and a
    // count of 3 is refused.
    if (!body.skip(4) || !body.read(set.count) || body.left() / 8 < set.count) return {};
  }
  return sets;
}

// False when a value is malformed; the others are there.
template <class Record, size_t N>
bool readSet(std::string_view stream, const PropertySet& set, const PropertyField<Record> (&fields)[N],
             Record& out) {
  // Paid before the walk, for 8 bytes a pair, with the product computed in 64 bits.
  Purse::pay(uint64_t{8} * set.count);
  bool sound = true;
  std::array<std::string_view, N> texts;  // copied at last: a hostile set may repeat a long one very often
  Reader pairs(stream, size_t{set.offset} + 8);
  for (uint32_t i = 0; i < set.count; ++i) {
    uint32_t id, offset;
    if (!pairs.read(id) || !pairs.read(offset)) return false;
    Reader value(stream);
    uint16_t type;
    // Value offsets count from the start of the set: with the set at 48, an offset of 32 leads to
    // byte 80. The sum is made in 64 bits so that it cannot wrap.
    if (!value.skip(uint64_t{set.offset} + offset) || !value.read(type) || !value.skip(2)) {
      sound = false;
      continue;
    }
    // Ids beyond the table are ignored, but only after the checks above, so a bad offset makes the
    // set unsound even for an unknown id.
    if (id >= N) continue;
    const auto read = [&](auto field) {
      if constexpr (std::is_same_v<decltype(field), std::monostate>) {
        return true;
      } else if constexpr (std::is_same_v<decltype(field), std::string Record::*>) {
        std::string_view text;
        if (!readValue(value, type, text)) return false;
        // The last text for an id wins and the repetition is flagged. Repeated numbers simply
        // overwrite each other.
        if (!texts[id].empty()) out.flags.set(PropertyFlag::duplicatedProperty);
        texts[id] = text;
        return true;
      } else {
        return readValue(value, type, out.*field);
      }
    };
    // One failure keeps sound false for good, while the visit still runs for each later value.
    sound &= std::visit(read, fields[id]);
  }
  for (size_t id = 0; id < N; ++id) {
    if (texts[id].empty()) continue;
    Purse::pay(texts[id].size());
    // Only the surviving text of each id is paid for and copied. Slots are filled for string
    // members alone, so the std::get below finds the alternative it asks for.
    out.*std::get<std::string Record::*>(fields[id]) = texts[id];
  }
  return sound;
}

// False when anything is malformed, or there are more sets than `mostSets`.
template <class Record, size_t N>
bool readStream(const compound_dir_entry_s& entry, std::string_view format, size_t mostSets,
                const PropertyField<Record> (&fields)[N], std::optional<Record>& out) {
  if (!entry.stream) return false;
  const auto sets = findSets(*entry.stream);
  // Only the first set is decoded and must have the expected format; a permitted second one has
  // merely passed the checks in findSets.
  if (sets.empty() || sets.size() > mostSets || sets.front().format != format) return false;
  // The record is created before reading, so it exists, perhaps partly filled, even when this
  // returns false.
  return readSet(*entry.stream, sets.front(), fields, out.emplace());
}

const compound_dir_entry_s* findStream(compound_directory_s& directory, std::string_view name) {
  // A stream directly under the root is preferred; the search through the directory is the
  // fallback, also when there is no root.
  const auto* entry = directory.root ? directory.root->findChild(name, EntryType::stream) : nullptr;
  return entry ? entry : directory.find(name);
}

}  // namespace

void readSummaryInformation(compound_document_s& document) {
  const auto* entry = findStream(document.directory, "\x05SummaryInformation");
  if (!entry)
    document.flags.set(CompoundFlag::missingStreamSummaryInformation);
  else if (!readStream(*entry, kSummaryFormat, 1, kSummaryFields, document.summary))
    document.flags.set(CompoundFlag::invalidSummaryInformation);
}

void readDocumentSummaryInformation(compound_document_s& document) {
  // The literal is split because D is a hex digit and would otherwise be taken into the \x05
  // escape. The S of the other name is not, so that one needs no split.
  const auto* entry = findStream(document.directory,
                                 "\x05"
                                 "DocumentSummaryInformation");
  // A missing stream is passed over without a flag here, unlike in readSummaryInformation.
  if (entry &&
      !readStream(*entry, kDocumentSummaryFormat, 2, kDocumentSummaryFields, document.documentSummary))
    document.flags.set(CompoundFlag::invalidDocumentSummaryInformation);
}
