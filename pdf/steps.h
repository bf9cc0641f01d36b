// The steps that find what a document is made of, in their order.
#pragma once

#include "pdf/document.h"

// All steps of the analysis. Throws std::bad_alloc and DecoderFailure.
void parse_document(pdf_document_s& document);

void parse_trailers(pdf_document_s& document);
void parse_xref_tables(pdf_document_s& document);
// Cuts the document into its objects.
void scan_objects(pdf_document_s& document);
// Adds the objects that are packed into streams.
void parse_object_streams(pdf_document_s& document);
void parse_xref_streams(pdf_document_s& document);
