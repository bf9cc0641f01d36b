// QxConfig: the configuration of a context, read from the host's layered files and the caller's text: profile
// words, common keys, and a black and a white list for each kind of item. Read-only after Init.
#pragma once

#include <string>
#include <vector>

#include "core/block.h"
#include "core/hashfile.h"
#include "core/str.h"
#include "dictionary/patternlist.h"

class QxConfig {
 public:
  explicit QxConfig(const char* text = nullptr) { Init(text); }
  QxConfig(const QxConfig&) = delete;
  QxConfig& operator=(const QxConfig&) = delete;

  // Replaces everything; ends the validity of all views into the former configuration.
  void Init(const char* text);

  HASHFILE blackDomains, whiteDomains;    // case-blind
  HASHFILE blackPatterns, whitePatterns;  // exact
  PatternList blackUrls, whiteUrls, blackFroms, whiteFroms, blackSubjects, whiteSubjects, blackHeaders,
      whiteHeaders, blackIps, whiteIps;
  uint32_t lineCount = 0;
  STR profiles;  // joined by commas
  bool realtime = true;
  STR livelistProxy, livelistDir, opensslCerts, internalCompileLog;
  STR qxgniMixing;                    // hexadecimal
  std::vector<std::string> problems;  // files that weren't used, and why

 private:
  void Clear();
  void LoadConfig(const char* path);
  void ReadConfig(TBLOCK text);
  void ReadCommonKey(TBLOCK line);
  BLOCK text_;
};
