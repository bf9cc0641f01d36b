// The parts of a package that are read. Most aren't: what tells nothing would cost the most time.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "office/analysis.h"
#include "office/package.h"
#include "toolkit/zip.h"

struct PackagePart {
  std::string_view name;  // in the archive's list
  std::string data;       // empty when it wasn't read

  bool isEmbedding() const;  // of the folders for embedded files
  bool isMedia() const;      // of the folders for images
};

// All parts in the archive's order. The flags receive what went wrong and which limits were reached.
std::vector<PackagePart> readParts(const ZipArchive& archive, Analysis& analysis,
                                   FlagSet<PackageFlag>& flags);
