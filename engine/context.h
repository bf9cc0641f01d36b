// RO_CONTEXT: what the scans of a host share. They only read it, so any number may run at once; an update
// replaces its parts and needs it for itself.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/lasting.h"
#include "core/str.h"
#include "dictionary/hstuff.h"
#include "dictionary/kwloader.h"
#include "dictionary/qxconfig.h"
#include "engine/qxgniclient.h"
#include "engine/qxrt.h"
#include "ostrel.h"
#include "regex/regexpool.h"

struct RO_CONTEXT {
  RO_CONTEXT() = default;
  ~RO_CONTEXT();
  RO_CONTEXT(const RO_CONTEXT&) = delete;
  RO_CONTEXT& operator=(const RO_CONTEXT&) = delete;

  // Reads the configuration and the dictionary again. The directory and the text may be null. With `alone`
  // the directory takes the place of /etc/ostrel and the working directory.
  void update(const char* directory, const char* configText, bool alone = false);
  // Has all scans ask the live lists from now on; how many there are, or -1 when they can't be kept.
  int startLiveLists();
  STR status() const;

  std::unique_ptr<const QxConfig> config;
  STR profiles;                                // of the configuration
  std::shared_ptr<const HSTUFF> dictionary;    // patched, or the embedded one
  std::vector<std::string> problems;           // files, sections and lines that the last update couldn't use
  KwContext* kwContext = nullptr;              // buffers that one update leaves for the next
  bool pdfReady = false, officeReady = false;  // the analysers that run
  QxgniClient report;
  bool asksLiveLists = false;
  std::unique_ptr<QXRT> liveLists;  // null when there are none
  const LastingReader reader;
};

// The built-in patterns, which the whole process shares.
const REGEXPOOL& builtInPatterns();
