// What kind of file one is, by its first bytes or its name.
#pragma once

#include <cstdint>
#include <string_view>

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

// Whether readers of PDF documents open it: they pass what stands in front of the first 1024 bytes' mark.
bool isPdf(std::string_view data);
// Whether data, or what they begin with, are a document, by whatever name.
bool isDocument(std::string_view data);

// What reads a kind.
bool isDocumentKind(int32_t kind);  // a reader of documents, even when the file has no name
bool mayHoldTar(int32_t kind);      // the reader of tar archives, packed or not
