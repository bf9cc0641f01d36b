// Known ways to attack that are told by a text in the document.
#pragma once

struct compound_document_s;

// Looks for fields that run programs (DDE), and for settings files of Windows that do, among the embedded
// files.
void findVulnerabilities(compound_document_s& document);
