// Helpers of the tests.
#pragma once

#include <functional>
#include <memory>
#include <random>
#include <string>

#include "pdf/steps.h"
#include "toolkit/testing.h"

// A document of this text, of which nothing has been read yet. `change` may change its settings.
inline pdf_document_s documentOf(std::string_view text,
                                 const std::function<void(pdf_config_s&)>& change = {}) {
  const auto config = std::make_shared<pdf_config_s>();
  if (change) change(*config);
  return pdf_document_s(text, config);
}

// The same, analysed.
inline std::unique_ptr<pdf_document_s> analysed(std::string_view text,
                                                const std::function<void(pdf_config_s&)>& change = {}) {
  std::unique_ptr<pdf_document_s> document(new pdf_document_s(documentOf(text, change)));
  parse_document(*document);
  return document;
}

// An object with a stream.
inline std::string streamObject(int number, const std::string& dictionary, const std::string& data) {
  return std::to_string(number) + " 0 obj <<" + dictionary + ">>\nstream\n" + data + "\nendstream\nendobj\n";
}

// An object that is just this text.
inline std::string object(int number, const std::string& text) {
  return std::to_string(number) + " 0 obj " + text + " endobj\n";
}

// Texts of `length` pieces, taken at random.
template <class Pieces>
std::string shuffled(const Pieces& pieces, size_t length, std::mt19937& random) {
  std::string text;
  while (length--) text += std::data(pieces)[random() % std::size(pieces)];
  return text;
}
