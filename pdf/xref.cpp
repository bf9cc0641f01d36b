/*
 * Reads cross-reference tables and streams, judges them against the objects found in the file, and
 * decides which of several objects with one number counts. For that decision the chain of tables
 * is followed from the last "startxref" back to older ones, while the parse functions gather every
 * table and stream they come upon into the document's list. Both ways share the same readers.
 * check_xrefs works on that list, so it has to run after the parse functions. Work and memory that
 * a file can inflate are charged to Purse.
 */
#include <algorithm>
#include <functional>
#include <set>

#include "core/numbers.h"
#include "pdf/cursor.h"
#include "pdf/object.h"
#include "pdf/steps.h"
#include "pdf/unpack.h"
#include "pdf/values.h"

namespace {

using Entry = pdf_xref_object_s;

constexpr uint64_t kEntry = 32, kTable = 128;  // bytes that one costs

// A type that is neither free nor in use counts as compressed, so callers must turn unknown types
// away first, as readSection does.
uint32_t& countOf(pdf_xref_s& xref, Entry::Type type) {
  if (type == Entry::free) return xref.freeEntries;
  return type == Entry::inUse ? xref.inUseEntries : xref.compressedEntries;
}

// Puts the entries in order; of several for one object the last one read holds.
void finish(pdf_xref_s& xref) {
  // The counters are asked rather than the list, since a stream's entries for unknown objects are
  // counted but not stored.
  if (!xref.sections || !(xref.freeEntries || xref.inUseEntries || xref.compressedEntries)) {
    xref.flags.set(PdfXrefFlag::emptyXref);
  }
  auto& entries = xref.entries;
  const auto rising = [](const Entry& a, const Entry& b) { return a.id < b.id; };
  // Looks for a neighbour that does not rise, which finds duplicates as well as disorder. A table
  // already in strict order is left as it is.
  if (std::adjacent_find(entries.begin(), entries.end(), std::not_fn(rising)) == entries.end()) return;
  // Reversing first puts the last one read in front, the stable sort keeps it there among equals,
  // and unique keeps the front one. Objects 5, 4, 5 at 1, 2, 3 become 4 at 2 and 5 at 3.
  std::reverse(entries.begin(), entries.end());
  std::stable_sort(entries.begin(), entries.end(), rising);
  entries.erase(std::unique(entries.begin(), entries.end(), std::not_fn(rising)), entries.end());
}

// A line of a table: ten digits, five digits, "n" or "f".
bool readEntry(PdfCursor& cursor, Entry& entry) {
  // Works on a copy: on failure neither the caller's cursor nor the entry has changed, so the same
  // text can be tried as something else.
  PdfCursor line = cursor;
  const std::string_view offset = line.digits();
  if (offset.size() != 10 || line.spaces().empty()) return false;
  const std::string_view generation = line.digits();
  if (generation.size() != 5 || line.spaces().empty()) return false;
  const bool inUse = line.pass("n");
  if ((!inUse && !line.pass("f")) || line.spaces().empty()) return false;
  entry.type = inUse ? Entry::inUse : Entry::free;
  // Ten digits reach 9999999999, which does not fit in 32 bits.
  entry.offset = static_cast<uint64_t>(toInt64(offset));
  entry.id.generation = numberOf(generation);
  cursor = line;
  return true;
}

// Reads a table from behind its keyword.
pdf_xref_s readTable(PdfCursor& cursor) {
  pdf_xref_s xref;
  while (true) {
    Entry entry;
    // An entry where a section header belongs, for instance one line more than the header
    // announced. This has to be tested before the header, because "0000000015 00000 " would also
    // pass for a section of no entries from 15 on.
    if (PdfCursor line = cursor; readEntry(line, entry)) {
      xref.flags.set(PdfXrefFlag::malformed);
      break;
    }
    // The cursor moves on just when the header is whole. Otherwise it stays in front of what
    // follows, such as "trailer", and readAt goes on from there.
    PdfCursor header = cursor;
    const std::string_view first = header.digits();
    if (first.empty() || header.spaces().empty()) break;
    const std::string_view size = header.digits();
    if (size.empty() || header.spaces().empty()) break;
    cursor = header;

    const auto begin = numberOf(first), count = numberOf(size);
    if (!count) xref.flags.set(PdfXrefFlag::emptySection);
    uint32_t i = 0;
    // The count comes from the file and may be huge, so nothing is reserved for it; the list grows
    // just as far as there are lines to read.
    for (; i < count && readEntry(cursor, entry); ++i) {
      entry.id.number = begin + i;
      ++countOf(xref, entry.type);
      Purse::pay(kEntry);
      xref.entries.push_back(entry);
      // Object 0 heads the list of free entries, so it must be free and have generation 65535.
      if (!entry.id.number && (entry.type == Entry::inUse || entry.id.generation != 65535)) {
        xref.flags.set(PdfXrefFlag::invalidZeroValue);
      }
    }
    // A section cut short keeps its entries but does not count. If it was the sole one, finish
    // also flags the table as empty.
    if (i == count) {
      ++xref.sections;
    } else {
      xref.flags.set(PdfXrefFlag::incompleteXref);
    }
  }
  finish(xref);
  return xref;
}

// Takes raw bytes, the highest first: 0x00 0x10 gives 16, and no bytes give 0. Beyond eight bytes
// the first ones are shifted out. The cast keeps bytes from 0x80 on from being sign-extended.
uint64_t hex2ull(std::string_view bytes) {
  uint64_t value = 0;
  for (const char c : bytes) value = value << 8 | static_cast<uint8_t>(c);
  return value;
}

// The rows of a stream: a type and two numbers, each of its own width.
class Rows {
 public:
  // There must be three widths, and not all zero, because has() divides by their sum. readStream
  // sees to both.
  Rows(std::string_view data, const std::vector<uint32_t>& widths)
      : data_(data), type_(widths[0]), first_(widths[1]), second_(widths[2]) {}

  // Summed in 64 bits: 2147483647 + 2147483647 + 2 is 4294967296, which would wrap to 0 in 32
  // bits.
  uint64_t width() const { return uint64_t{type_} + first_ + second_; }
  // Dividing avoids the overflow that count times width could have. pass() relies on this having
  // been asked, as it cuts off a whole row unchecked.
  bool has(uint64_t count) const { return count <= data_.size() / width(); }
  bool empty() const { return data_.empty(); }
  void pass() { data_.remove_prefix(static_cast<size_t>(width())); }

  // A type of width zero means that every row is in use.
  uint64_t type() const { return type_ ? hex2ull(data_.substr(0, type_)) : uint64_t{Entry::inUse}; }
  uint64_t first() const { return hex2ull(data_.substr(type_, first_)); }
  uint64_t second() const { return hex2ull(data_.substr(size_t{type_} + first_, second_)); }

 private:
  std::string_view data_;
  uint32_t type_, first_, second_;
};

// `numbers` are those of the document's objects, rising: other entries are only counted. False when the table
// ends here.
bool readSection(const std::vector<uint32_t>& numbers, uint32_t begin, uint32_t count, Rows& rows,
                 pdf_xref_s& xref) {
  // A section that claims more rows than are left is refused as a whole, before anything is
  // counted.
  if (!rows.has(count)) return false;
  // Row numbers and `numbers` both rise, so one pass over the two suffices.
  auto known = std::lower_bound(numbers.begin(), numbers.end(), begin);
  for (uint32_t i = 0; i < count; ++i, rows.pass()) {
    const uint64_t type = rows.type();
    // The rows before an unknown type stay counted, but the section does not.
    if (type > Entry::compressed) return false;
    Entry entry;
    entry.type = static_cast<Entry::Type>(type);
    ++countOf(xref, entry.type);
    while (known != numbers.end() && *known < begin + i) ++known;
    // Rows for numbers without an object take no memory, so a long table costs no more than the
    // objects there are.
    if (known == numbers.end() || *known != begin + i) continue;
    Purse::pay(kEntry);
    entry.id.number = begin + i;
    entry.offset = rows.first();
    // For a compressed entry the first number names the stream that holds the object, and the
    // second is its index in there.
    if (type == Entry::compressed) {
      entry.index = static_cast<uint32_t>(rows.second());
    } else {
      entry.id.generation = static_cast<uint32_t>(rows.second());
    }
    xref.entries.push_back(entry);
  }
  ++xref.sections;
  return true;
}

void readStream(pdf_document_s& document, const std::vector<uint32_t>& numbers, pdf_object_s& object,
                pdf_xref_s& xref) {
  const auto values = [&](PdfPattern key) {
    return document_extract_int_values(&document, &object, object.dictionary, key);
  };
  const auto size = document_extract_int_value(&document, &object, object.dictionary, PdfPattern::sizeToken);
  const auto widths = values(PdfPattern::wToken);
  // Without an index there is one section, from 0 up to the size.
  const auto index = values(PdfPattern::indexToken).value_or(std::vector{0u, size.value_or(0)});
  const bool usable = widths && widths->size() == 3 && ((*widths)[0] || (*widths)[1] || (*widths)[2]);
  // A flaw in the size or index is flagged, but reading goes on as long as the widths can be used.
  if (!size || !usable || index.empty() || index.size() % 2) xref.flags.set(PdfXrefFlag::malformed);
  if (!usable) return;

  Rows rows(object.data(), *widths);
  // With an odd number of values the last one has no count and is left out.
  for (size_t i = 0; i + 1 < index.size() && !rows.empty(); i += 2) {
    if (!readSection(numbers, index[i], index[i + 1], rows, xref)) break;
  }
}

// The object whose number stands at a place in the file, or null.
pdf_object_s* objectAt(const pdf_document_s& document, uint64_t place) {
  const std::string_view source = document.source;
  if (place >= source.size()) return nullptr;
  PdfCursor cursor(source.substr(static_cast<size_t>(place)));
  std::string_view number, generation;
  if (!cursor.twoNumbers(number, generation)) return nullptr;
  cursor.spaces();
  if (!cursor.pass("obj")) return nullptr;
  pdf_object_s* object = document_get_first_object(document, {numberOf(number), numberOf(generation)});
  // Several objects may share number and generation. The right one has its body exactly where
  // "obj" ends; comparing addresses works because bodies are views of the same source.
  while (object && object->body.data() != cursor.rest().data()) {
    Purse::pay(kPdfLook);
    object = object->nextOfSameId;
  }
  return object;
}

// Reads the table or the stream that stands at a place. Answers the dictionary that belongs to it.
std::string_view readAt(pdf_document_s& document, uint64_t place, const std::vector<uint32_t>& numbers,
                        pdf_xref_s& xref) {
  // An object at the place means a stream, otherwise a table is tried. If there is neither, the
  // answer is empty and `xref` has no entries.
  if (pdf_object_s* object = objectAt(document, place)) {
    read_stream(document, *object);
    readStream(document, numbers, *object, xref);
    return object->dictionary;
  }
  const std::string_view source = document.source;
  // A place beyond the end becomes the end, as substr would throw.
  PdfCursor cursor(source.substr(static_cast<size_t>(std::min<uint64_t>(place, source.size()))));
  cursor.spaces();
  if (!cursor.pass("xref")) return {};
  cursor.spaces();
  xref = readTable(cursor);
  std::string_view text = contentOf(cursor.rest());
  if (text.starts_with("trailer")) text = contentOf(text.substr(7));
  if (!text.starts_with("<<")) return {};
  return plain_dictionary(document, extract_dictionary(text.substr(2)).text).text;
}

}  // namespace

void find_current_objects(pdf_document_s& document) {
  std::vector<uint32_t> numbers;  // of objects that there are several of
  // Just numbers with a choice to make are gathered. Without any, no table is read at all.
  for (const pdf_object_s& object : document.objects)
    if (object.nextOfSameId) numbers.push_back(object.id.number);
  if (numbers.empty()) return;
  std::ranges::sort(numbers);

  const std::string_view source = document.source;
  constexpr std::string_view keyword = "startxref";
  // The last "startxref" belongs to the latest update of the file.
  const size_t last = source.rfind(keyword), header = source.substr(0, 1024).find("%PDF-");
  if (last == source.npos) return;
  const size_t base = header == source.npos ? 0 : header;  // places are counted from there
  PdfCursor start(source.substr(last + keyword.size()));
  start.spaces();
  // The newest tables come first, and the first one that knows an object holds.
  std::vector<uint64_t> places{numberOf(start.digits())};
  // Tables may refer to each other in a circle, so each place is read once.
  std::set<uint64_t> read;
  std::set<uint32_t> known;
  while (!places.empty()) {
    const uint64_t place = places.back();
    places.pop_back();
    if (!read.insert(place).second) continue;
    Purse::pay(kTable);
    pdf_xref_s xref;
    const std::string_view dictionary = readAt(document, base + place, numbers, xref);
    for (const Entry& entry : xref.entries) {
      // A number counts as known as soon as an entry names it, even if that is free or leads
      // nowhere. Older tables then can't decide it, and the document's present choice stands.
      if (!std::ranges::binary_search(numbers, entry.id.number) || !known.insert(entry.id.number).second)
        continue;
      pdf_object_s* object = entry.type == Entry::inUse ? objectAt(document, base + entry.offset) : nullptr;
      // The generation has to agree too, not just the place.
      if (object && object->id == entry.id) document_set_current_object(document, *object);
    }
    // Places are taken from the back, so the stream beside this table is read before the previous
    // table.
    for (const std::string_view key : {"Prev", "XRefStm"})
      if (const auto next = number_of(document, dictionary, key)) places.push_back(*next);
  }
}

void parse_xref_tables(pdf_document_s& document) {
  const std::string_view source = document.source;
  constexpr std::string_view keyword = "xref";
  // "startxref" contains the keyword and is passed over. `at` moves behind the keyword before that
  // is decided, so the search goes forward in each round.
  for (size_t at = source.find(keyword); at != source.npos; at = source.find(keyword, at)) {
    const bool startxref = source.substr(0, at).ends_with("start");
    PdfCursor cursor(source.substr(at += keyword.size()));
    if (cursor.spaces().empty() || startxref) continue;
    Purse::pay(kTable);
    document.xrefs.push_back(readTable(cursor));
    // Goes on behind the table just read, so its text is not searched again.
    at += cursor.offset();
  }
}

void check_xrefs(pdf_document_s& document) {
  std::vector<pdf_object_id_s> known;
  uint64_t entries = 0;
  bool sound = false;  // there is a table without defects
  for (const pdf_xref_s& xref : document.xrefs) {
    // Flawed tables are left out, since missing entries in them would say nothing about the
    // objects.
    if (!xref.flags.empty()) continue;
    sound = true;
    entries += uint64_t{xref.inUseEntries} + xref.compressedEntries;
    for (const Entry& entry : xref.entries) {
      if (entry.type != Entry::free) known.push_back(entry.id);
    }
  }
  // Without a sound table there is nothing to compare with, and no flag is set.
  if (!sound) return;
  if (entries != document.objects.size()) document.flags.set(PdfFlag::mismatchCountObjectsXref);
  std::sort(known.begin(), known.end());
  const auto isKnown = [&](const pdf_object_s& object) {
    return std::binary_search(known.begin(), known.end(), object.id);
  };
  if (!std::all_of(document.objects.begin(), document.objects.end(), isKnown)) {
    document.flags.set(PdfFlag::objectNotReferencedInXref);
  }
}

void parse_xref_streams(pdf_document_s& document) {
  std::vector<uint32_t> numbers;
  for (pdf_object_s& object : document.objects) {
    if (object.type != PdfType::xref) continue;
    decode_object(document, object);
    pdf_xref_s xref;
    xref.isStream = true;
    xref.id = object.id;
    // A null pointer, unlike mere emptiness, tells that the data could not be decoded. An object
    // without a stream goes on to readStream.
    if (object.stream && !object.stream->data().data()) {
      xref.flags.set(PdfXrefFlag::streamNotDecoded);
    } else {
      // Built when the first readable stream needs it and shared by the others; sorted, as
      // readSection searches it by halves.
      if (numbers.empty()) {
        for (const pdf_object_s& any : document.objects) numbers.push_back(any.id.number);
        std::sort(numbers.begin(), numbers.end());
      }
      readStream(document, numbers, object, xref);
      finish(xref);
    }
    document.xrefs.push_back(std::move(xref));
  }
}
