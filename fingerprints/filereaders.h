// What reads files that can hold macros, links or further files, whether they are attached or lie in others.
#pragma once

#include <string_view>

#include "core/purse.h"
#include "core/strvect.h"
#include "dictionary/hstuff.h"
#include "mime/blockpart.h"

// Adds the line that `read` writes on half of what the purse has left. When that isn't enough it tells so,
// and keeps what was found.
template <class Read>
void addShape(STRVECT& shapes, Read read) {
  constexpr const char* kCostly = "COSTLY";
  STR shape;
  if (!Purse::payHalfFor([&] { read(shape); })) shape += shape.empty() ? kCostly : ':' + STR(kCostly);
  if (!shape.empty()) shapes.append(std::move(shape));
}

// Reads files of an attachment, each by all its readers, and puts what they tell into the lists.
struct FileReading {
  const HSTUFF& dico;
  const bool readsPdf, readsOffice;
  STRVECT &shapes, &uris, &macros;
  STRVECT &emails, &texts;  // only of the attachment itself

  void readAttached(BLOCKPART& part);
  // One within another, or in a ZIP archive. Those that lie too deep are passed over.
  void readInner(std::string_view file, TBLOCK name = {});
  void readMembers(std::string_view archive);

  int depth = 0;  // of files within files
};
