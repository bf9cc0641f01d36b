// Reads streams as readers do, which mind less than the decoders whose failures are told of a document.
#pragma once

#include <string>
#include <string_view>

#include "pdf/document.h"

// What a reader finds in the object's stream, though keywords stand within it, its filters have parameters,
// stand in other objects or are LZW, and though it is damaged or grows a lot. Empty when it can't be read.
std::string_view read_stream(pdf_document_s& document, pdf_object_s& object);
// Reads those of all objects, but of images only those that are documents, and no glyph maps of fonts.
void read_streams(pdf_document_s& document);

// The data of an LZW stream up to its end or to damage. `early`: codes grow one entry before they have to.
std::string decode_lzw(std::string_view data, bool early);

// How rows of samples were made to look alike before they were packed.
struct PdfPredictor {
  uint32_t kind = 1;  // 2: of TIFF, from 10 on: of PNG; else none
  uint32_t colors = 1, bits = 8, columns = 1;
};
std::string undo_predictor(std::string data, const PdfPredictor& predictor);
