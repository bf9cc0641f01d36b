// The PDF analyser: takes a document apart and tells what is in it. Nothing is run, decrypted or written.
//
// It cuts the file into trailers, tables and objects, unpacks the streams, looks for links, then for all else
// that objects hold, and last for the text of the first pages (pdf/steps.h).
#pragma once

#include <cstdint>
#include <cstdio>

#include "ostrel_export.h"

struct pdf_document_s;  // pdf/document.h

enum : uint32_t {
  PDF_OK = 0,
  PDF_NO_INPUT = 1,
  PDF_OUT_OF_MEMORY = 2,
  PDF_DECODER_FAILURE = 3,
};

// Analyses need no set-up, but this tells whether they can work: 1, or 0. Each success wants one
// pdf_parser_destroy, the last of which forgets the settings that were read. The first one starts the
// toolkit's log when it gets a stream, though the analyser itself has nothing to say.
extern "C" OSTREL_EXPORT uint8_t pdf_parser_init(FILE* log, uint32_t level);
extern "C" OSTREL_EXPORT void pdf_parser_destroy();

// Writes the document, which the caller releases with document_free; null after a failure, nothing without
// input. A damaged document is none: its flags tell. One that takes more work than the open purse pays for, or
// without one than its size lets expect, is read in part. Any number of threads may call it at once.
extern "C" OSTREL_EXPORT uint32_t parse_pdf(pdf_document_s** out, const uint8_t* data, uint32_t length);
extern "C" OSTREL_EXPORT void document_free(pdf_document_s* document);  // null is fine
