// Documents inside attachments of other kinds, which their readers open there.
#pragma once

#include <string_view>

#include "core/strvect.h"
#include "dictionary/hstuff.h"
#include "toolkit/purse.h"

// Adds the line that `read` writes on half of what the purse has left. When that isn't enough it tells so,
// and keeps what was found.
template <class Read>
void addShape(STRVECT& shapes, Read read) {
  constexpr const char* kCostly = "COSTLY";
  STR shape;
  if (!Purse::payHalfFor([&] { read(shape); })) shape += shape.empty() ? kCostly : ':' + STR(kCostly);
  if (!shape.empty()) shapes.append(std::move(shape));
}

// The lists receive the shapes, links and macros of such documents, as if they were attached themselves.
struct InnerDocuments {
  const HSTUFF& dico;
  const bool readsPdf;
  STRVECT &shapes, &uris, &macros;

  // Those in a ZIP archive, or in archives inside it. An archive that is a document itself has none.
  void describeArchive(std::string_view archive, int depth = 0);
  // A single one. Of a PDF document only links and the documents inside it count; whatever is named so opens
  // as one.
  void describe(std::string_view file, int depth = 0, bool isNamedPdf = false);
};
