// Finds the scripts of a document, with the data that they read from elsewhere in it.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pdf/document.h"

class ScriptExtractor {
 public:
  explicit ScriptExtractor(pdf_document_s& document) : document_(document) {}

  // Adds the object's script to those of the document, if it has one.
  void extract(pdf_object_s& object);

 private:
  using Code = std::optional<pdf_javascript_code_s>;

  Code fromReference(const pdf_object_s& object);
  Code fromString(pdf_object_s& object);
  Code fromStream(pdf_object_s& object);

  std::string copy(std::string_view text);

  // These write into a script what it reads from elsewhere.
  void addSubject(std::string& code);
  void addRawValue(std::string& code);
  void addAnnotations(std::string& code);
  void assign(std::string& code, std::string_view variable, std::string_view value);

  std::string_view rawValue(const std::string& name);
  const std::vector<std::string_view>& annotations();

  pdf_document_s& document_;
  // What was found already: many scripts may ask for the same.
  std::optional<std::string_view> subject_;
  std::map<std::string, std::string_view> rawValues_;
  std::optional<std::vector<std::string_view>> annotations_;
};
