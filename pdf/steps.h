// The steps of an analysis, in their order: first those that find what a document is made of, then those that
// look into it.
#pragma once

#include "pdf/document.h"

// All of them. Throws std::bad_alloc and DecoderFailure.
void parse_document(pdf_document_s& document);

// The version that the document begins with.
void parse_header(pdf_document_s& document);
void find_eof(pdf_document_s& document);
void parse_trailers(pdf_document_s& document);
void parse_xref_tables(pdf_document_s& document);
// Cuts the document into its objects.
void scan_objects(pdf_document_s& document);
// Tells how the document is encrypted, if it is. Nothing is decrypted.
void decipher_document(pdf_document_s& document);
// Finds out which of several objects of one id readers take.
void find_current_objects(pdf_document_s& document);
// Adds the objects that are packed into streams.
void parse_object_streams(pdf_document_s& document);
// Those of dictionaries, and objects that are nothing but a link.
void extract_links(pdf_document_s& document);
void parse_xref_streams(pdf_document_s& document);
void read_images(pdf_document_s& document);

// Whether the document is of a version that there is.
void process_pdf_document(pdf_document_s& document);
// Whether the tables without defects list all objects, and no others.
void check_xrefs(pdf_document_s& document);
// Everything that single objects tell, and what follows from all of them.
void process_all_objects(pdf_document_s& document);
// How much of its texts was hidden by escapes.
void tell_percentages(pdf_document_s& document);
// The text of the first pages.
void detect_text(pdf_document_s& document);
// Features of the document and the types of its objects, a letter each: alike for documents of one maker.
void document_generate_fingerprint(pdf_document_s& document);
