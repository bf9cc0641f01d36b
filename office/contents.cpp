#include "office/contents.h"

void process_compound_document(compound_document_s& document, Analysis& analysis) {
  readSummaryInformation(document, analysis.budget);
  readDocumentSummaryInformation(document, analysis.budget);
  readEncryption(document);
}
