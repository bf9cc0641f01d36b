// What kind of file a part is, by its first bytes or its name. toolkit/filetype.h tells more of files by
// their bytes alone, such as those within documents.
#pragma once

#include <cstdint>

#include "core/tblock.h"

enum FileKind : int32_t {
  fkNone = 0,
  fkZip = 1,  // RAR, too
  fkPdf = 2,
  fkMp3 = 3,
  fkHtml = 4,
  fkMail = 5,
  fkOle = 6,
  fkRtf = 7,
  fkTar = 8,
  fk7z = 9,
  fkExe = 10,
  fkIso = 11,
  fkScript = 12,
  fkLnk = 13,
  fkScr = 14,
  fkHta = 15,
  fkAce = 16,
  fkJar = 17,
  fkWsf = 18,
  fkGzip = 19,
  fkPif = 20,
  fkChm = 21,
  fkBzip2 = 22,
  fkXz = 23
};

FileKind fileKindByBase64(TBLOCK text, TBLOCK extension);
FileKind fileKindByStart(TBLOCK start, TBLOCK extension);  // of the decoded file
FileKind fileKindByName(TBLOCK extension, TBLOCK mimeType);

// What reads a kind.
bool isDocumentKind(int32_t kind);  // a reader of documents, even when the file has no name
bool mayHoldTar(int32_t kind);      // the reader of tar archives, packed or not
