// QxConfig: the configuration of a context, read from the host's layered files and the caller's text: profile
// words, common keys, and a black and a white list for each kind of item. Read-only after Init.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/block.h"
#include "core/hashfile.h"
#include "core/str.h"
#include "dictionary/patternlist.h"

enum class ListKind : uint8_t { domain, qxpattern, url, from, subject, header, ip };

class QxConfig {
 public:
  // Tells why an entry can never fit, and what would; nothing when it can.
  using EntryCheck = std::function<std::string(ListKind kind, TBLOCK entry)>;

  explicit QxConfig(const char* text = nullptr, const EntryCheck& check = {}, const char* folder = nullptr) {
    Init(text, check, folder);
  }
  QxConfig(const QxConfig&) = delete;
  QxConfig& operator=(const QxConfig&) = delete;

  // Replaces everything; ends the validity of all views into the former configuration. A folder takes the
  // place of /etc/ostrel, to try its files; the working directory is left out then.
  void Init(const char* text, const EntryCheck& check = {}, const char* folder = nullptr);

  HASHFILE blackDomains, whiteDomains;    // case-blind
  HASHFILE blackPatterns, whitePatterns;  // exact
  PatternList blackUrls, whiteUrls, blackFroms, whiteFroms, blackIps, whiteIps;
  // Texts for people are compared without accents. Elsewhere accents make another name, which is nobody's
  // friend.
  PatternList blackSubjects{TBLOCK::BlockMatchBuf}, whiteSubjects{TBLOCK::BlockMatchBuf};
  PatternList blackHeaders{TBLOCK::BlockMatchBuf}, whiteHeaders{matchesWhiteLine};
  uint32_t lineCount = 0;
  STR profiles;  // joined by commas
  bool realtime = true;
  STR livelistProxy, livelistDir, opensslCerts, internalCompileLog;
  STR qxgniMixing;                    // hexadecimal
  std::vector<std::string> problems;  // files and lines that can't be used, and why

 private:
  static bool matchesWhiteLine(TBLOCK line, TBLOCK pattern);
  void Clear();
  BLOCK text_;
};
