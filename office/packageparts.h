// The parts of a package that are read. Most aren't: what tells nothing would cost the most time.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "office/analysis.h"
#include "office/package.h"
#include "toolkit/zip.h"

struct PackagePart {
  std::string_view name;  // in the archive's list
  std::string data;       // empty when it wasn't read
  size_t turn = 0;        // in which it was read; 0 when it wasn't
  bool chosen = false;    // by the settings; others are read for what may hide in them
  std::unique_ptr<compound_document_s> compound = nullptr;  // the analysis, if it is a compound file

  bool isEmbedding() const;      // of the folders for embedded files
  bool isMedia() const;          // of the folders for images
  bool isRelationships() const;  // what another part leads to
  // Whether it is a document of its own, by what it begins with or its name.
  bool isDocument(std::string_view start) const;
};

// Adds all parts in the archive's order. Whatever their names, those that may hold links or macros are read,
// and before the others. The flags receive what went wrong and which limits were reached.
void readParts(const ZipArchive& archive, Analysis& analysis, FlagSet<PackageFlag>& flags,
               std::vector<PackagePart>& parts);
