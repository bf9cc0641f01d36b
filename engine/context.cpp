/*
 * Builds and replaces what scans share: the dictionary, the configuration, the profiles, the
 * document analysers and the client for live lists. An update makes the new parts aside, collects
 * what is wrong with the settings as problems, and moves the parts in at the end. Live lists are
 * asked only after startLiveLists was called; from then on each update renews their client. The
 * status shows the problems of the last update.
 */
#include "engine/context.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <new>

#include "checks/listentries.h"
#include "core/lsh.h"
#include "office/document.h"
#include "pdf/pdf.h"

namespace {

// The dictionary that a patch list makes; null when it makes none.
std::shared_ptr<const HSTUFF> loadPatched(const std::string& list, KwContext*& buffers,
                                          std::vector<std::string>& problems) {
  BLOCK image;
  const bool made = KwLoadKeywordsContext(&image, nullptr, list.c_str(), buffers);
  // Problems are taken over even if no dictionary was made, so a faulty list is told of although
  // another one is used in its place.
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
  // The file is closed even if a line failed, and an error on closing counts too, since some
  // systems report a failed write only then.
  return !close(file) && written;
}

// The client for the lists that a dictionary names; null without any.
std::unique_ptr<QXRT> newLiveLists(const std::shared_ptr<const HSTUFF>& dictionary, const QxConfig& config) {
  if (!dictionary) return nullptr;
  const HSTUFF::Lines lines = dictionary->lines(dictionary->sectionByName("LiveList"));
  return lines.begin() == lines.end() ? nullptr : std::make_unique<QXRT>(dictionary, &config);
}

// Whether a setting leads to a proxy: a URL, or its host and port. A name alone would mean port 80, where
// hardly any listens.
bool isProxy(std::string_view text) {
  constexpr std::string_view scheme = "http://";
  if (text.starts_with(scheme)) return text.size() > scheme.size();
  const size_t colon = text.find(':');
  return colon != text.npos && colon + 1 < text.size() && text[colon + 1] >= '0' && text[colon + 1] <= '9';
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

QXRT::QXRT(const RO_CONTEXT& context) : QXRT(context.dictionary, context.config.get()) {}

RO_CONTEXT::~RO_CONTEXT() {
  // Only analysers that an update has started are shut down.
  if (pdfReady) pdf_parser_destroy();
  if (officeReady) office_parser_destroy();
  KwReleaseContext(kwContext);
}

// With `alone`, patch lists are sought in `directory` only, the log isn't written, and missing
// rights to a path of the settings are no problem. Faulty settings don't stop an update, but an
// analyser that can't start throws, and the old dictionary and configuration stay in use.
void RO_CONTEXT::update(const char* directory, const char* configText, bool alone) {
  std::vector<std::string> unused, folders;
  if (directory) folders.push_back(std::string(directory) + '/');
  if (directory && access((folders.front() + '.').c_str(), X_OK))
    unused.push_back(std::string(directory) + ": " + std::strerror(errno));
  if (!alone) folders.insert(folders.end(), {"/etc/ostrel/", ""});
  std::shared_ptr<const HSTUFF> patched;
  // The first list that makes a dictionary wins: the given directory comes before the system's,
  // the working directory is last, and in each qxpatch.list goes first. Later lists aren't read.
  for (const std::string& folder : folders) {
    for (const char* list : {"qxpatch.list", "qxpatchonly.list"})
      if (!patched) patched = loadPatched(folder + list, kwContext, unused);
  }
  if (!patched) patched = HSTUFF::embedded();
  // Even the embedded dictionary may be null. Checks and report then use an empty one, while
  // `patched` stays null and so gets no live lists.
  const HSTUFF& words = patched ? *patched : *HSTUFF::none();
  const auto check = [&](ListKind kind, TBLOCK entry) { return faultOfEntry(kind, entry, words); };
  auto newConfig = std::make_unique<const QxConfig>(configText, check, alone ? directory : nullptr);
  unused.insert(unused.end(), newConfig->problems.begin(), newConfig->problems.end());
  STR newProfiles(newConfig->profiles.block().trimmed());
  LshInitFastPermuts();
  // The flags outlast the call, so a later update starts only an analyser that isn't running yet.
  if (!pdfReady) pdfReady = pdf_parser_init(nullptr, silent);
  if (!officeReady) officeReady = office_parser_init(nullptr, silent);
  if (!pdfReady || !officeReady) throw std::bad_alloc();  // else all documents would pass for harmless
  report.init(words, *newConfig, unused);
  const auto need = [&](const char* setting, const std::string& path, int rights) {
    if (path.empty() || !access(path.c_str(), rights)) return;
    const int error = errno;  // who tries a configuration may have fewer rights than the host
    if (!alone || error != EACCES)
      unused.push_back(std::string(setting) + '=' + path + ": " + std::strerror(error));
  };
  const STR& log = newConfig->internalCompileLog;
  need("livelist_dir", newConfig->livelistDir, W_OK | X_OK);
  need("openssl_certs", newConfig->opensslCerts, R_OK);
  if (const STR& proxy = newConfig->livelistProxy; !proxy.empty() && !isProxy(proxy))
    unused.push_back("livelist_proxy=" + proxy + ": no URL, such as http://proxy.example:3128");
  // The log itself may not exist yet, so its folder is tested: "/a/b.log" gives "/a/". A name
  // without a slash gives an empty path, which need skips.
  if (alone) need("internal_compile_log", log.substr(0, log.rfind('/') + 1), X_OK);
  if (!alone && !log.empty() && !unused.empty() && !logWarnings(log.c_str(), unused))
    unused.push_back(log + ": can't be written");

  // The client gets the address of the new configuration, which stays the same when the pointer to
  // it is moved below.
  std::unique_ptr<QXRT> newLists = asksLiveLists ? newLiveLists(patched, *newConfig) : nullptr;

  // Memory can't run out any more: the new parts take their places together.
  dictionary = std::move(patched);
  config = std::move(newConfig);
  profiles = std::move(newProfiles);
  problems = std::move(unused);
  liveLists = std::move(newLists);
}

int RO_CONTEXT::startLiveLists() {
  // A client that has lists is kept. A new one is made on the first call, or when the present one
  // ended up without any.
  if (!asksLiveLists || (liveLists && !liveLists->listCount())) liveLists = newLiveLists(dictionary, *config);
  asksLiveLists = true;
  if (!liveLists) return 0;
  // 0 means that the dictionary names no lists, -1 that it does but the client has none to ask.
  return liveLists->listCount() ? static_cast<int>(liveLists->listCount()) : -1;
}

STR RO_CONTEXT::status() const {
  uint32_t memory = kwContext ? KwContextSpace(kwContext) : 0;
  // The embedded dictionary isn't counted, only one that was loaded from a patch list.
  if (dictionary && dictionary != HSTUFF::embedded()) memory += dictionary->space();
  STR text = "dictionary_version = ";
  if (dictionary) dictionary->getVersion(text);
  text.append("\r\ncontext_memory = ").append(std::to_string(memory)).append("\r\n");
  for (const std::string& problem : problems) text.append("warning = ").append(problem).append("\r\n");
  return text;
}
