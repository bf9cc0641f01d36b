/*
 * Finds programs that an object would start through a launch action and records them as local
 * commands of the document. extract_local_command tries two independent forms on the same object:
 * a launch action inside its open action, and one in its own dictionary that asks for a new
 * window. Both first ask the object's suspicious options, so these must have been collected
 * before. Results end up in the object's flag, the document's running command length and its
 * command list; the second form also adds a vulnerability.
 */
#include <algorithm>

#include "core/ascii.h"
#include "pdf/find.h"
#include "pdf/findings.h"
#include "pdf/values.h"

namespace {

bool hasOption(const pdf_object_s& object, std::string_view name) {
  return std::find(object.suspiciousOptions.begin(), object.suspiciousOptions.end(), name) !=
         object.suspiciousOptions.end();
}

// Null when there is no string that could be a command or its parameters.
std::string_view usableString(pdf_document_s& document, const pdf_object_s& object, std::string_view text,
                              PdfPattern key) {
  // Shorter than three bytes counts as no string, so "(ab)" gives the same empty view as a missing
  // value.
  const auto value = document_extract_string_value(&document, &object, text, key);
  return value && value->size() >= 3 ? *value : std::string_view();
}

void addCommand(pdf_document_s& document, pdf_object_s& object, std::string_view application,
                std::string_view parameters) {
  object.flags.set(PdfObjectFlag::localCommand);
  document.totalCommandLength += static_cast<uint32_t>(application.size() + parameters.size());
  document_local_command_add(document, {&object, std::string(application), std::string(parameters)});
}

// A program that is started when the document opens.
void extractOpenAction(pdf_document_s& document, pdf_object_s& object) {
  if (!hasOption(object, "OpenAction")) return;
  const auto action =
      document_extract_dict_value(&document, &object, object.dictionary, PdfPattern::openactionToken);
  if (!action || !holds(*action, "Launch")) return;
  const auto launch = document_extract_dict_value(&document, &object, *action, PdfPattern::launchToken);
  if (!launch || !holds(*launch, "F")) return;
  const std::string_view application = usableString(document, object, *launch, PdfPattern::fToken);
  // This form needs both strings: a program without parameters is dropped here, while
  // extractNewWindow records one.
  if (application.empty() || !holds(*launch, "P")) return;
  const std::string_view parameters = usableString(document, object, *launch, PdfPattern::pToken);
  if (!parameters.empty()) addCommand(document, object, application, parameters);
}

void extractNewWindow(pdf_document_s& document, pdf_object_s& object) {
  if (!hasOption(object, "Launch") || !hasOption(object, "NewWindow")) return;
  if (!holds(object.dictionary, "F")) return;
  if (!pdf_regexp_get(PdfPattern::newWindowTrueToken).find(object.dictionary)) return;
  const std::string_view application = usableString(document, object, object.dictionary, PdfPattern::fToken);
  if (application.empty()) return;
  // No parameters are read in this form, so only the program's length adds to totalCommandLength.
  addCommand(document, object, application, {});
  document_vuln_add(document, {"CVE-2018-19418",
                               "Foxit Reader SDK ActiveX Command Injection Remote Code Execution", &object});
}

}  // namespace

void extract_local_command(pdf_document_s& document, pdf_object_s& object) {
  extractOpenAction(document, object);
  extractNewWindow(document, object);
}
