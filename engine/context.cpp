#include "engine/context.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

#include "core/lsh.h"
#include "office/document.h"
#include "pdf/pdf.h"

namespace {

// The dictionary that a patch list makes; null when it makes none.
std::shared_ptr<const HSTUFF> loadPatched(const std::string& list, KwContext*& buffers,
                                          std::vector<std::string>& problems) {
  BLOCK image;
  const bool made = KwLoadKeywordsContext(&image, nullptr, list.c_str(), buffers);
  problems.insert(problems.end(), buffers->problems.begin(), buffers->problems.end());
  auto dictionary = made ? HSTUFF::load(std::move(image)) : nullptr;
  if (dictionary) dictionary->precompile(&problems);
  return dictionary;
}

// Adds to the log that the configuration names. Creates it when there is none, but follows no symbolic link.
bool logWarnings(const char* path, const std::vector<std::string>& texts) {
  const int file = open(path, O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0640);
  if (file < 0) return false;
  bool written = true;
  for (const std::string& text : texts) written &= dprintf(file, "Warning : %s\r\n", text.c_str()) > 0;
  return !close(file) && written;
}

constexpr uint32_t silent = 4;  // log level of the analysers

}  // namespace

const REGEXPOOL& builtInPatterns() {
  return lasting([] {
    auto pool = std::make_unique<REGEXPOOL>();
    pool->addAllHardCodedRegexes();
    return std::unique_ptr<const REGEXPOOL>(std::move(pool));
  });
}

RO_CONTEXT::~RO_CONTEXT() {
  if (pdfReady) pdf_parser_destroy();
  if (officeReady) office_parser_destroy();
  KwReleaseContext(kwContext);
}

void RO_CONTEXT::update(const char* directory, const char* configText) {
  auto newConfig = std::make_unique<const QxConfig>(configText);
  std::vector<std::string> unused = newConfig->problems;

  std::vector<std::string> folders = {"/etc/ostrel/", ""};
  if (directory) folders.insert(folders.begin(), std::string(directory) + '/');
  std::shared_ptr<const HSTUFF> patched;
  for (const std::string& folder : folders) {
    for (const char* list : {"qxpatch.list", "qxpatchonly.list"})
      if (!patched) patched = loadPatched(folder + list, kwContext, unused);
  }
  if (!patched) patched = HSTUFF::embedded();
  STR newProfiles(newConfig->profiles.block().trimmed());
  LshInitFastPermuts();
  if (!pdfReady) pdfReady = pdf_parser_init(nullptr, silent);
  if (!officeReady) officeReady = office_parser_init(nullptr, silent);
  if (!pdfReady || !officeReady) unused.push_back("documents aren't analysed: there was no memory for it");
  report.init(patched ? *patched : *HSTUFF::none(), *newConfig, unused);
  const STR& log = newConfig->internalCompileLog;
  if (!log.empty() && !unused.empty() && !logWarnings(log.c_str(), unused))
    unused.push_back(log + ": can't be written");

  // Memory can't run out any more: the new parts take their places together.
  dictionary = std::move(patched);
  config = std::move(newConfig);
  profiles = std::move(newProfiles);
  problems = std::move(unused);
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
