// Loading keyword images: a single one, or a list of images and patches merged into one.
#pragma once

#include <memory>

#include "compiler/kwimage.h"
#include "compiler/tkwobj.h"
#include "core/block.h"
#include "core/str.h"
#include "ostrel_export.h"

struct KwContext {
  // What the last load had to leave out, each with its file: images that can't be read, sections that another
  // image has, lines of patches that don't fit. Nothing for a list that isn't there.
  std::vector<std::string> problems;

  // Buffers that one load leaves for the next.
  BLOCK list;
  STR path;
  TKwObj merger;
};

// Loads into `out`: the image `base`, or, with a list file, the base and the images that it names merged and
// patched, as far as they fit together. Null when nothing loads; `out` is then of no use. Makes a context
// when `context` is null.
OSTREL_EXPORT const TQKFILE* KwLoadKeywordsContext(BLOCK* out, const char* base, const char* list,
                                                   KwContext*& context);
OSTREL_EXPORT const TQKFILE* KwLoadKeywords(BLOCK* out, const char* base, const char* list);
OSTREL_EXPORT uint32_t KwContextSpace(const KwContext* context);
OSTREL_EXPORT void KwReleaseContext(KwContext*& context);
