/*
 * Stores what the analysis finds in a document and keeps the summary flags and counters in step
 * with it. Each object added is entered in an index by its id, which the lookups use to choose
 * among several objects of the same id. A table may later name one of them, and the lookups for
 * the current or a fitting object then prefer it. The other functions append a finding to its
 * list, and most of them set a flag for it every time.
 */
#include "pdf/document.h"

#include <algorithm>

namespace {

// Tells whether an object has what a lookup wants. An object with both a dictionary and a stream
// fits all but `neither`; the number 5 alone fits only `neither` and `anything`.
bool fits(const pdf_object_s& object, PdfWanted wanted) {
  switch (wanted) {
    case PdfWanted::dictionary:
      return !object.dictionary.empty();
    case PdfWanted::stream:
      return object.stream.has_value();
    case PdfWanted::neither:
      return object.plain();
    case PdfWanted::anything:
      break;
  }
  return true;
}

}  // namespace

// The suspicious keys go in first, an order that the list of counted keys promises. Without
// `countDictionary` it stays empty, so there is nothing to count.
pdf_document_s::pdf_document_s(std::string_view data, std::shared_ptr<const pdf_config_s> settings)
    : config(std::move(settings)), source(data) {
  if (!config->countDictionary) return;
  for (const std::string& name : config->countSuspiciousKeys) countedKeys.push_back({name, true});
  for (const std::string& name : config->countInterestingKeys) countedKeys.push_back({name, false});
}

pdf_object_s& document_object_add(pdf_document_s& document, pdf_object_s object) {
  // Paid before the object is stored. A dictionary of 100 bytes in a body of 500 costs 3072 + 400
  // + 500 = 3972.
  Purse::pay(3072 + 4 * uint64_t{object.dictionary.size()} + object.body.size());
  // The index and the chain of equal ids keep pointers to this element. They stay valid because a
  // deque doesn't move its elements when it grows at the end.
  pdf_object_s& added = document.objects.emplace_back(std::move(object));

  auto& same = document.index_[added.id];
  // The place in `first` is the value of PdfWanted, so both must keep the same order and size. If
  // "5" comes first and "<</A 1>>" second under one id, `anything` and `neither` lead to the
  // first, `dictionary` to the second.
  for (size_t wanted = 0; wanted < std::size(same.first); ++wanted) {
    if (!same.first[wanted] && fits(added, static_cast<PdfWanted>(wanted))) same.first[wanted] = &added;
  }
  // The former last object must be linked before `last` is overwritten, or the chain would break.
  if (same.last) same.last->nextOfSameId = &added;
  same.last = &added;

  document.hexDictEscapes += added.hexDictEscapes;
  document.totalDictionaryLength += static_cast<uint32_t>(added.dictionary.size());
  if (added.flags.has(PdfObjectFlag::malformedObj)) ++document.malformedObjects;
  if (added.flags.has(PdfObjectFlag::filterAbbreviationFound)) ++document.abbreviatedFilters;
  if (added.type == PdfType::objStm) {
    ++document.objectStreams;
    document.flags.set(PdfFlag::objectStream);
  }
  // The flags are copied as they are at this moment. One that the object gets later doesn't reach
  // the document from here.
  constexpr struct {
    PdfObjectFlag object;
    PdfFlag document;
  } told[] = {
      {PdfObjectFlag::malformedObj, PdfFlag::malformedObject},
      {PdfObjectFlag::incompleteObject, PdfFlag::incompleteFile},
      {PdfObjectFlag::linearizedDocument, PdfFlag::linearizedFile},
      {PdfObjectFlag::filterAbbreviationFound, PdfFlag::filterAbbreviationFound},
      {PdfObjectFlag::objectStreamWithSuspiciousFilter, PdfFlag::objectStreamWithSuspiciousFilter},
  };
  for (const auto& flag : told) {
    if (added.flags.has(flag.object)) document.flags.set(flag.document);
  }
  // Of all objects only these may tell it.
  if (added.type == PdfType::xref && added.stream && !added.depth &&
      added.flags.has(PdfObjectFlag::encryptedDocument))
    document.flags.set(PdfFlag::encryptedFile);
  if (added.stream) {
    document.longestFilterSequence =
        std::max(document.longestFilterSequence, static_cast<uint32_t>(added.stream->filters.size()));
    if (added.stream->flags.has(PdfStreamFlag::malformedStream)) document.flags.set(PdfFlag::malformedStream);
  }
  return added;
}

// The named object is tested as it is now, while the entries in `first` were settled when the
// objects were added.
pdf_object_s* document_get_object(const pdf_document_s& document, pdf_object_id_s id, PdfWanted wanted) {
  const auto same = document.index_.find(id);
  if (same == document.index_.end()) return nullptr;
  pdf_object_s* const named = same->second.named;
  return named && fits(*named, wanted) ? named : same->second.first[static_cast<size_t>(wanted)];
}

pdf_object_s* document_get_first_object(const pdf_document_s& document, pdf_object_id_s id) {
  const auto same = document.index_.find(id);
  // Place 0 is `anything`, which every object fits, so this is the first one added.
  return same == document.index_.end() ? nullptr : same->second.first[0];
}

pdf_object_s* document_get_current_object(const pdf_document_s& document, pdf_object_id_s id) {
  const auto same = document.index_.find(id);
  if (same == document.index_.end()) return nullptr;
  return same->second.named ? same->second.named : same->second.last;
}

void document_set_current_object(pdf_document_s& document, pdf_object_s& object) {
  // Only the pointer is kept, so the object must be one that the document holds. A later call for
  // the same id replaces the earlier choice.
  document.index_[object.id].named = &object;
}

void document_trailer_add(pdf_document_s& document, pdf_trailer_s trailer) {
  if (trailer.flags.has(PdfTrailerFlag::containEncryptKeyword)) document.flags.set(PdfFlag::encryptedFile);
  document.trailers.push_back(trailer);
}

void document_vuln_add(pdf_document_s& document, pdf_vuln_s vulnerability) {
  // The object is marked as well as the document, so the pointer must not be null.
  vulnerability.object->flags.set(PdfObjectFlag::vulnerabilitiesFound);
  document.flags.set(PdfFlag::vulnerabilitiesFound);
  document.vulnerabilities.push_back(vulnerability);
}

void document_javascript_code_add(pdf_document_s& document, pdf_javascript_code_s code) {
  document.flags.set(PdfFlag::containsJavascript);
  document.javascript.push_back(std::move(code));
}

void document_local_command_add(pdf_document_s& document, pdf_local_command_s command) {
  document.flags.set(PdfFlag::localCommand);
  document.localCommands.push_back(std::move(command));
}

void document_text_add(pdf_document_s& document, pdf_text_s text) {
  document.flags.set(PdfFlag::textFound);
  document.texts.push_back(std::move(text));
}

void document_embedded_file_add(pdf_document_s& document, pdf_embedded_file_s file) {
  document.flags.set(PdfFlag::embeddedFile);
  // The name is owned, but the data is a view whose bytes must outlive this entry.
  document.embeddedFiles.push_back(std::move(file));
}
