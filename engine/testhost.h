// For tests: a mail host that scans by the exported functions.
#pragma once

#include <cstdio>
#include <string>

#include "dictionary/testdictionary.h"
#include "ostrel.h"

// A keyword file of source text, for as long as it lives.
struct KeywordFile {
  explicit KeywordFile(const char* source,
                       std::string file = testing::TempDir() + "keywords" + std::to_string(getpid()))
      : path(std::move(file)) {
    EXPECT_TRUE(testImage((source + quiet()).c_str()).saveTo(path.c_str()));
  }
  ~KeywordFile() { std::remove(path.c_str()); }
  const std::string path;
};

struct TestHost {
  TestHost() {
    record.size = sizeof record;
    record.flags = QX_WANT_CAUSE;
    record.cause = cause;
    record.causeSize = sizeof cause;
    record.version = version;
    record.versionSize = sizeof version;
    record.fields = fields;
    record.fieldsSize = sizeof fields;
  }
  int scan(const std::string& text) {
    record.message = text.data();
    record.messageLength = static_cast<uint32_t>(text.size());
    return QxScanMessageWithContexts(&record, context, message);
  }

  QXSCANPARAMS record = {};
  RO_CONTEXT* context = nullptr;
  TQXMSG* message = nullptr;
  char cause[4096] = {}, version[512] = {}, fields[256] = {};
};

// A file in a message with the boundary "b", its body as it is or in base64.
inline std::string testPart(const std::string& name, const std::string& encoding, const std::string& body) {
  return "--b\r\nContent-Type: application/octet-stream; name=" + name +
         "\r\nContent-Transfer-Encoding: " + encoding + "\r\n\r\n" + body + "\r\n";
}

inline std::string testAttachment(const std::string& name, const std::string& file,
                                  const std::string& before = {}) {
  BLOCK content;
  content.add(toBlock(file));
  const BLOCK encoded = content.encode64();
  return testPart(name, "base64", before + std::string(encoded.block().view()));
}
