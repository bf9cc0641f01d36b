/*
 * Puts small workbook streams together from records, parses each in a compound document and checks
 * how many records of each kind are kept and which flags are set. The helpers build one record
 * each, whose fields stand in the order that the reader takes them. Nearly all behaviour is told
 * by one table, so a new case is mostly a new row.
 */
#include "office/workbook.h"

#include <gtest/gtest.h>

#include <array>

#include "office/testcompound.h"
#include "toolkit/testing.h"

namespace {

std::string record(uint16_t type, const std::string& data) {
  return le(type, 2) + le(data.size(), 2) + data;
}
// Zeros name no kind of sheet, so this record sets no flag by itself.
const std::string kBof = record(0x809, std::string(16, '\0'));

std::string formula(const std::string& expression) {
  // Row 7, then 18 zero bytes for column (2), format index (2), result (8), options (2) and chn
  // (4), then the expression with its length.
  return record(6, le(7, 2) + std::string(18, '\0') + le(expression.size(), 2) + expression);
}
std::string sheet(uint8_t state, uint8_t type) {
  return record(0x85, le(1234, 4) + le(state, 1) + le(type, 1) + "name");
}
std::string label(const std::string& text, size_t size) {
  // The size is given apart from the text so that it can be wrong: 4 for "abc" makes the label
  // malformed.
  return record(0x204, le(1, 2) + le(2, 2) + le(3, 2) + le(size, 2) + text);
}
std::string sharedStrings(uint32_t count, const std::string& strings) {
  return record(0xFC, le(count, 4) + le(count, 4) + strings);
}

TEST(Workbook, KeepsABoundedNumberOfRecords) {
  using Flag = CompoundFlag;
  // The length of 8 is spelled out because the literal has a zero byte within, at which it would
  // otherwise end.
  const std::string text = formula(std::string("\x17\5\0hello", 8));
  const std::string string = le(3, 2) + le(0, 1) + "abc";
  const struct {
    const char* what;
    std::string stream;
    // Bounded by the limits that parseCompound uses here: 25 sheets leave 20, and 31 formulas
    // leave 30.
    std::array<size_t, 4> kept;  // formulas, sheets, labels and shared strings
    FlagSet<Flag> flags = {};
  } cases[] = {
      {"no workbook", record(0x80A, "x"), {0, 0, 0, 0}, Flag::invalidWorkbook},
      {"nothing", kBof + record(0x0A, ""), {0, 0, 0, 0}},
      {"hidden macros",
       kBof + sheet(2, 1),
       {0, 1, 0, 0},
       {Flag::boundsheetsFound, Flag::veryHiddenSheet, Flag::excel40MacroSheetFound}},
      {"sheets",
       kBof + copies(sheet(0, 0), 25),
       {0, 20, 0, 0},
       {Flag::boundsheetsFound, Flag::boundsheetsCountLimitReached}},
      {"formulas",
       kBof + formula("\x1E\1") + copies(text, 31),
       {30, 0, 0, 0},
       {Flag::formulasFound, Flag::formulasCountLimitReached}},
      {"empty text",
       kBof + formula(std::string("\x17\0\0", 3)) + text,
       {1, 0, 0, 0},
       {Flag::formulasFound, Flag::invalidWorkbook}},
      {"label",
       kBof + label("abc", 3) + label("abc", 4) + text,
       {1, 0, 1, 0},
       {Flag::labelsFound, Flag::formulasFound, Flag::invalidWorkbook}},
      {"short label",
       kBof + record(0x204, "1234567") + text,
       {1, 0, 0, 0},
       {Flag::formulasFound, Flag::invalidWorkbook}},
      {"macros that only their own sheet tells, behind encryption",
       kBof + record(0x2F, "key") + record(0x809, le(0x600, 2) + le(0x40, 2)),
       {0, 0, 0, 0},
       {Flag::encryptedFile, Flag::excel40MacroSheetFound}},
      {"strings",
       kBof + sharedStrings(100, copies(string, 100)),
       {0, 0, 0, 30},
       {Flag::sstStringsFound, Flag::sstStringsCountLimitReached}},
      {"a string that doesn't fit hides nothing",
       kBof + sharedStrings(2, string + le(9, 2) + "UTF") + text,
       {1, 0, 0, 1},
       {Flag::sstStringsFound, Flag::formulasFound}},
      {"encrypted", kBof + record(0x2F, "key") + sheet(0, 0) + "cut", {0, 0, 0, 0}, Flag::encryptedFile},
      {"cut", kBof + text + "\6", {1, 0, 0, 0}, {Flag::formulasFound, Flag::invalidWorkbook}},
  };
  for (const auto& c : cases) {
    const auto document = parseCompound(withStream(u"Workbook", c.stream)).document;
    // These documents have no summary stream, so that flag comes with every case.
    EXPECT_EQ(document->flags, c.flags | Flag::missingStreamSummaryInformation) << c.what;
    // Where no workbook was read, an empty one gives the zeros to compare.
    const workbook_s workbook = document->workbook.value_or(workbook_s());
    const std::array kept = {workbook.formulas.size(), workbook.boundsheets.size(), workbook.labels.size(),
                             workbook.sst ? workbook.sst->strings.size() : 0};
    EXPECT_EQ(kept, c.kept) << c.what;
    if (c.kept[0]) {
      EXPECT_EQ(workbook.formulas[0].row, 7) << c.what;
      EXPECT_EQ(workbook.formulas[0].text, "hello") << c.what;
    }
  }
}

}  // namespace
