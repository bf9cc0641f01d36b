#include "engine/context.h"

#include "core/lsh.h"
#include "dictionary/compilelog.h"
#include "office/document.h"
#include "pdf/pdf.h"

namespace {

// The dictionary that a patch list makes; null when it makes none.
std::shared_ptr<const HSTUFF> loadPatched(const std::string& list, KwContext*& buffers, const char* log) {
  BLOCK image;
  if (!KwLoadKeywordsContext(&image, nullptr, list.c_str(), buffers)) return nullptr;
  auto dictionary = HSTUFF::load(std::move(image));
  if (dictionary) dictionary->precompile(log);
  return dictionary;
}

constexpr uint32_t silent = 4;  // log level of the analysers

}  // namespace

const REGEXPOOL& builtInPatterns() {
  static const struct BuiltIn : REGEXPOOL {
    BuiltIn() { addAllHardCodedRegexes(); }
  } shared;
  return shared;
}

RO_CONTEXT::~RO_CONTEXT() {
  if (pdfReady) pdf_parser_destroy();
  if (officeReady) office_parser_destroy();
  KwReleaseContext(kwContext);
}

void RO_CONTEXT::update(const char* directory, const char* configText) {
  auto newConfig = std::make_unique<const QxConfig>(configText);
  const STR& log = newConfig->internalCompileLog;
  std::vector<std::string> unused = newConfig->problems;

  std::vector<std::string> folders = {"/etc/ostrel/", ""};
  if (directory) folders.insert(folders.begin(), std::string(directory) + '/');
  std::shared_ptr<const HSTUFF> patched;
  for (const std::string& folder : folders) {
    for (const char* list : {"qxpatch.list", "qxpatchonly.list"}) {
      if (patched) continue;
      patched = loadPatched(folder + list, kwContext, log.empty() ? nullptr : log.c_str());
      unused.insert(unused.end(), kwContext->problems.begin(), kwContext->problems.end());
    }
  }
  if (!log.empty())
    for (const std::string& problem : unused) logWarning(log.c_str(), problem);

  dictionary = patched ? patched : HSTUFF::embedded();
  config = std::move(newConfig);
  problems = std::move(unused);
  profiles = STR(config->profiles.block().trimmed());
  LshInitFastPermuts();
  if (!pdfReady) pdfReady = pdf_parser_init(nullptr, silent);
  if (!officeReady) officeReady = office_parser_init(nullptr, silent);
  report.init(dictionary ? *dictionary : *HSTUFF::none(), *config);
}

STR RO_CONTEXT::status() const {
  uint32_t memory = kwContext ? KwContextSpace(kwContext) : 0;
  if (dictionary && dictionary != HSTUFF::embedded()) memory += dictionary->space();
  STR text = "dictionary_version = ";
  if (dictionary) dictionary->getVersion(text);
  text.append("\r\ncontext_memory = ").append(std::to_string(memory)).append("\r\n");
  for (const std::string& problem : problems) text.append("warning = ").append(problem).append("\r\n");
  return text;
}
