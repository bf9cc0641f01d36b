/*
 * Runs the readers of a compound document's contents in a fixed order, each through
 * analysis.spendOn(); they share the document, and some also take limits from the configuration or
 * the analysis itself.
 */
#include "office/contents.h"

#include "office/vulnerabilities.h"

void process_compound_document(compound_document_s& document, Analysis& analysis) {
  analysis.spendOn([&] { readSummaryInformation(document); });
  analysis.spendOn([&] { readDocumentSummaryInformation(document); });
  analysis.spendOn([&] { readEncryption(document); });
  analysis.spendOn([&] { readVbaProjects(document, analysis); });
  analysis.spendOn([&] { readEmbeddedFiles(document, *analysis.config); });
  analysis.spendOn([&] { listNestedFiles(document, analysis.config->nestedFilesCountLimit); });
  analysis.spendOn([&] { findVulnerabilities(document); });
  analysis.spendOn([&] { readWorkbook(document, *analysis.config); });
}
