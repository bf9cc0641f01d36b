// Puts the exported constants of all headers into the library, where hosts find them by name.
#define OSTREL_EMIT_CONSTANTS

#include "compiler/kwimage.h"
#include "content/htmlcontext.h"
#include "core/chartab.h"
#include "core/tblock.h"
#include "dictionary/regexfields.h"
#include "regex/regexpool.h"
#include "shapes/randomwords.h"
