/*
 * Walks the records of an Excel workbook stream and copies sheets, formulas that begin with a
 * text, labels and shared strings into the document. readWorkbook takes the streams named Workbook
 * or Book below the root, checks that each begins with a BOF record and hands the rest to
 * WorkbookReader. Every record is read through a Reader over its own bytes, so a malformed one
 * can't move the walk off its course. All streams set flags on the same document, but the records
 * of just one are kept.
 */
#include "office/workbook.h"

#include "office/compound.h"
#include "office/config.h"
#include "toolkit/reader.h"

namespace {

enum RecordType : uint16_t {
  kFormula = 0x0006,
  kFilePass = 0x002F,  // all that follows is encrypted, but for the starts of sheets
  kBoundsheet = 0x0085,
  kSharedStrings = 0x00FC,
  kLabel = 0x0204,
  kBof = 0x0809,
};

// Reads numbers one behind the other; those that aren't there stay as they are.
template <class... T>
void readNumbers(Reader& in, T&... values) {
  (static_cast<void>(in.read(values)), ...);
}

// Two bytes of type, two of size, then as many bytes as the size says. False when the stream ends
// before that.
bool readRecord(Reader& in, uint16_t& type, std::string_view& bytes) {
  uint16_t size;
  return in.read(type) && in.read(size) && in.read(bytes, size);
}

// Sheets tell their kind, too, whatever the list of them says.
void readBegin(Reader in, compound_document_s& document) {
  constexpr uint16_t kMacros = 0x40;
  if (in.skip(2) && in.expect<uint16_t>(kMacros)) document.flags.set(CompoundFlag::excel40MacroSheetFound);
}

// Holds references, so workbook, document and config must outlive it. The limits are measured
// against what the given workbook already holds.
class WorkbookReader {
 public:
  WorkbookReader(workbook_s& workbook, compound_document_s& document, const office_config_s& config)
      : workbook_(workbook), document_(document), config_(config) {}

  // False when the workbook is malformed. No record hides those behind it.
  bool read(Reader in) {
    bool sound = true, isEncrypted = false;
    while (in.left()) {
      uint16_t type;
      std::string_view bytes;
      // A record that doesn't fit makes the workbook malformed, but not behind a FilePass, where
      // what came before decides.
      if (!readRecord(in, type, bytes)) return isEncrypted && sound;
      // Goes for all types: a FilePass without bytes doesn't switch encryption on.
      if (bytes.empty()) continue;
      if (type == kFilePass) {
        flag(CompoundFlag::encryptedFile);
        isEncrypted = true;
      } else if (type == kBof) {
        readBegin(Reader(bytes), document_);
      } else if (!isEncrypted) {
        // Not "sound && readOne(...)", which would stop reading records after the first malformed
        // one.
        sound &= readOne(type, Reader(bytes));
      }
    }
    return sound;
  }

 private:
  void flag(CompoundFlag f) { document_.flags.set(f); }
  // With a limit of 30 the 31st record sets the flag; a limit of 0 keeps none.
  bool hasRoom(size_t count, uint32_t limit, CompoundFlag reached) {
    if (count < limit) return true;
    flag(reached);
    return false;
  }

  bool readOne(uint16_t type, Reader in) {
    switch (type) {
      case kFormula:
        return readFormula(in);
      case kBoundsheet:
        readBoundsheet(in);
        return true;
      case kLabel:
        return readLabel(in);
      case kSharedStrings:
        readSharedStrings(in);
        return true;
      default:
        return true;
    }
  }

  // Only formulas that begin with a text are kept.
  bool readFormula(Reader in) {
    constexpr uint8_t kStringConstant = 0x17;
    if (!hasRoom(workbook_.formulas.size(), config_.formulasCountLimit,
                 CompoundFlag::formulasCountLimitReached))
      return true;
    workbook_formula_s formula;
    // Stays 0 where it can't be read, so a formula cut short before it is passed over, not called
    // malformed.
    uint8_t token = 0;
    uint16_t length = 0;
    readNumbers(in, formula.row, formula.column, formula.xfIndex, formula.result, formula.options,
                formula.chn, formula.expressionLength, token);
    if (token != kStringConstant) return true;
    readNumbers(in, length);
    if (!length) return false;
    // A length beyond the record gives the text that is there, whereas a label in that state is
    // refused.
    formula.text = in.rest().substr(0, length);
    workbook_.formulas.push_back(std::move(formula));
    flag(CompoundFlag::formulasFound);
    return true;
  }

  void readBoundsheet(Reader in) {
    constexpr uint8_t kMacroSheet = 1;
    workbook_boundsheet_s sheet;
    readNumbers(in, sheet.streamPosition, sheet.hiddenState, sheet.sheetType);
    if (sheet.sheetType == kMacroSheet)
      flag(CompoundFlag::excel40MacroSheetFound);  // behind any number of others
    // Sheets over the limit leave here, so their hidden state sets no flag.
    if (!hasRoom(workbook_.boundsheets.size(), config_.boundsheetsCountLimit,
                 CompoundFlag::boundsheetsCountLimitReached))
      return;
    workbook_.boundsheets.push_back(sheet);
    flag(CompoundFlag::boundsheetsFound);
    if (sheet.hiddenState == 1)
      flag(CompoundFlag::hiddenSheet);
    else if (sheet.hiddenState == 2)
      flag(CompoundFlag::veryHiddenSheet);
    else if (sheet.hiddenState)
      flag(CompoundFlag::unknownHiddenSheet);
  }

  bool readLabel(Reader in) {
    if (!hasRoom(workbook_.labels.size(), config_.labelsCountLimit, CompoundFlag::labelsCountLimitReached))
      return true;
    workbook_label_s label;
    uint16_t length = 0;
    std::string_view text;
    readNumbers(in, label.row, label.column, label.xfIndex);
    if (!in.read(length) || !in.read(text, length)) return false;
    label.text = text;
    workbook_.labels.push_back(std::move(label));
    flag(CompoundFlag::labelsFound);
    return true;
  }

  // Counts are taken for bytes, so that texts in UTF-16 or with formats lead astray. Where one doesn't fit,
  // the texts end, but not the workbook: its formulas are still to come.
  void readSharedStrings(Reader in) {
    // Replaces the strings of an earlier record of this kind.
    workbook_sst_s& sst = workbook_.sst.emplace();
    readNumbers(in, sst.totalStrings, sst.uniqueStrings);
    // The count is taken as signed: from 0x80000000 on it is negative, and no string is read.
    for (int64_t left = static_cast<int32_t>(sst.uniqueStrings); left > 0; --left) {
      if (!hasRoom(sst.strings.size(), config_.sstStringsCountLimit,
                   CompoundFlag::sstStringsCountLimitReached))
        return;
      workbook_sst_string_s string;
      std::string_view bytes;
      if (!in.read(string.charCount) || !in.read(string.options) || !in.read(bytes, string.charCount)) return;
      string.bytes = bytes;
      sst.strings.push_back(std::move(string));
      flag(CompoundFlag::sstStringsFound);
    }
  }

  workbook_s& workbook_;
  compound_document_s& document_;
  const office_config_s& config_;
};

}  // namespace

void readWorkbook(compound_document_s& document, const office_config_s& config) {
  const auto* root = document.directory.root;
  if (!root) return;
  // "Workbook" goes before "Book" when both are there; the loop below keeps the records of this
  // one.
  const auto* main = root->findChild("Workbook", EntryType::stream);
  if (!main) main = root->findChild("Book", EntryType::stream);
  // Offices don't agree which one they open, so the sheets of all count.
  for (const compound_dir_entry_s* entry : root->children) {
    if (!entry->isStream() || !(entry->isNamed("Workbook") || entry->isNamed("Book"))) continue;
    uint16_t type;
    std::string_view bof;
    // An entry without a stream reads as empty, fails the check for BOF and so counts as invalid.
    Reader in(entry->stream ? std::string_view(*entry->stream) : std::string_view());
    workbook_s workbook;
    if (!readRecord(in, type, bof) || type != kBof) {
      document.flags.set(CompoundFlag::invalidWorkbook);
      continue;
    }
    workbook.bofType = type;
    readBegin(Reader(bof), document);
    // The others are read into the local workbook, which is dropped, so that nothing but their
    // flags remains.
    workbook_s& kept = entry == main ? document.workbook.emplace(std::move(workbook)) : workbook;
    // `in` already stands behind the BOF, which readRecord took above.
    if (!WorkbookReader(kept, document, config).read(in)) document.flags.set(CompoundFlag::invalidWorkbook);
  }
}
