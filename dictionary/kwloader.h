// Loading keyword images: a single one, or a list of images and patches merged into one.
#pragma once

#include <memory>

#include "core/block.h"
#include "core/str.h"
#include "dictionary/kwimage.h"
#include "dictionary/tkwobj.h"
#include "ostrel_export.h"

// Buffers that one load leaves for the next.
struct KwContext {
  BLOCK list;
  STR path;
  TKwObj merger;
};

// Loads into `out`: the image `base`, or, with a list file, the base and the images that it names merged and
// patched. Null when nothing loads or a patch doesn't apply; `out` is then of no use. Makes a context when
// `context` is null.
OSTREL_EXPORT const TQKFILE* KwLoadKeywordsContext(BLOCK* out, const char* base, const char* list,
                                                   KwContext*& context);
OSTREL_EXPORT const TQKFILE* KwLoadKeywords(BLOCK* out, const char* base, const char* list);
OSTREL_EXPORT uint32_t KwContextSpace(const KwContext* context);
OSTREL_EXPORT void KwReleaseContext(KwContext*& context);
