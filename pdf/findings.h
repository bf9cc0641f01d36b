// What the pass over all objects looks for, each by itself.
#pragma once

#include "pdf/document.h"

// These read one object. Their links, addresses, files and commands join the document's lists.
void extract_stream_emails(pdf_document_s& document, pdf_object_s& object);
void extract_embedded_file(pdf_document_s& document, pdf_object_s& object);
// Programs that a reader would start. The object's keys have to be counted.
void extract_local_command(pdf_document_s& document, pdf_object_s& object);
// Whether its size and its filters can be those of an image.
void check_image(pdf_object_s& object);

// These look at the whole document.
// Whether something in it is younger than its version.
void find_version_mismatch(pdf_document_s& document);
void pdf_find_vulnerabilities(pdf_document_s& document);
void extract_metadata(pdf_document_s& document);

// The first address in a text, as the pattern "email" finds it; null when there is none.
std::string_view find_email(std::string_view text);
