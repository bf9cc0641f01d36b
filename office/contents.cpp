#include "office/contents.h"

#include "office/vulnerabilities.h"

void process_compound_document(compound_document_s& document, Analysis& analysis) {
  readSummaryInformation(document, analysis.budget);
  readDocumentSummaryInformation(document, analysis.budget);
  readEncryption(document);
  readVbaProjects(document, analysis);
  readEmbeddedFiles(document, analysis);
  listNestedFiles(document, analysis.config->nestedFilesCountLimit);
  findVulnerabilities(document, analysis.budget);
  readWorkbook(document, *analysis.config);
}
