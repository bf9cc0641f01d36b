// The shape of an attachment: one line that tells how the file is made inside, whatever its name.
#pragma once

#include "core/str.h"
#include "core/strvect.h"
#include "dictionary/hstuff.h"
#include "mime/blockpart.h"
#include "regex/regexpool.h"

// What readers need besides the attachment.
struct ShapeContext {
  const HSTUFF& dico;
  const REGEXPOOL* pool;
  bool isCut;      // the message, in this attachment: then an Office document is left out
  bool readsUris;  // of PDF documents; else their analyser does
};

// Whether offices open files with this extension.
bool isOfficeExtension(TBLOCK extension);
// Whether a part is an Office document of the older kind, or a program that is named like a document.
bool isOfficeFile(const BLOCKPART& part);
// Whether it is an archive that is named like a document.
bool isOfficeArchive(const BLOCKPART& part);

// `shape` receives the line, nothing for unknown formats. The links and macros found join the lists.
void getAdnFromAttach(BLOCKPART& part, const ShapeContext& context, STR& shape, STRVECT& uris,
                      STRVECT& macros);
