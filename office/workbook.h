// What an Excel workbook's stream tells: sheets, text formulas, labels and shared strings, a bounded number
// each.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct workbook_boundsheet_s {
  uint32_t streamPosition = 0;
  uint8_t hiddenState = 0;  // 0 visible, 1 hidden, 2 very hidden
  uint8_t sheetType = 0;    // 0 worksheet or dialog, 1 Excel 4.0 macros, 2 chart, 6 Visual Basic module
};

struct workbook_formula_s {
  uint16_t row = 0, column = 0, xfIndex = 0;
  uint64_t result = 0;
  uint16_t options = 0;
  uint32_t chn = 0;
  uint16_t expressionLength = 0;
  std::string text;  // of the string constant that the formula begins with
};

struct workbook_label_s {
  uint16_t row = 0, column = 0, xfIndex = 0;
  std::string text;
};

struct workbook_sst_string_s {
  uint16_t charCount = 0;
  uint8_t options = 0;
  std::string bytes;
};

struct workbook_sst_s {
  uint32_t totalStrings = 0, uniqueStrings = 0;
  std::vector<workbook_sst_string_s> strings;
};

struct workbook_s {
  uint16_t bofType = 0;
  std::vector<workbook_formula_s> formulas;
  std::vector<workbook_boundsheet_s> boundsheets;
  std::vector<workbook_label_s> labels;
  std::optional<workbook_sst_s> sst;
};

struct office_config_s;
struct compound_document_s;

// Reads the workbook of a spreadsheet, if the document is one.
void readWorkbook(compound_document_s& document, const office_config_s& config);
