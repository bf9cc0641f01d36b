// Scans messages: a small mail host, to try the engine and to see how a host uses it.
#include <ostrel.h>
#include <unistd.h>

#include <iostream>
#include <iterator>
#include <string>

#include "core/spamcause.h"

namespace {

std::string nameOf(int status) {
  switch (status) {
    case QX_CLEAN:
      return "clean";
    case QX_SPAM:
      return "spam";
    case QX_VIRUS:
      return "virus";
    case QX_NOTIFICATION:
      return "notification";
    case QX_SUSPECT:
      return "suspect";
    case QX_COMMERCIAL:
    case QX_COMMERCIAL_MCE:
    case QX_COMMERCIAL_DCE:
      return "commercial";
    case QX_COMMUNITY:
      return "community";
    case QX_TRANSACTIONAL:
      return "transactional";
  }
  return "status " + std::to_string(status);
}

const char* errorOf(int status) {
  switch (status) {
    case QX_ERROR_KEYWORDS:
      return "the keyword file can't be loaded";
    case QX_ERROR_FILE:
      return "can't be read";
  }
  return "can't be scanned";
}

// The evidence alone. The engine sends it coded unless the dictionary says otherwise, and its version first.
std::string causesOf(const char* cause, const std::string& version) {
  STR text = cause;
  if (!text.starts_with("Ostrel ")) QMSpamCause::Uncrypt(cause, text);
  return text.starts_with(version + "; ") ? text.substr(version.size() + 2) : text;
}

}  // namespace

int main(int argc, char** argv) {
  const char* keywords = nullptr;
  for (int option; (option = getopt(argc, argv, "k:")) != -1;) {
    if (option != 'k') {
      std::cerr << "usage: ostrel-scan [-k IMAGE] [FILE...]\n"
                   "  -k  use this compiled dictionary (see ostrel-keywords)\n"
                   "Without FILE, or for \"-\", scans standard input.\n";
      return 2;
    }
    keywords = optarg;
  }

  constexpr int32_t checks = QX_CHECK_VIRUS | QX_CHECK_NOTIFICATION | QX_CHECK_COMMERCIAL | QX_CHECK_SUSPECT |
                             QX_CHECK_SPAM_TYPE | QX_CHECK_TRANSACTIONAL | QX_CHECK_COMMUNITY;
  const QXGLOBALSETUP global = {8, checks};
  const QXUSERSETUP user = {{20, -100, 200, 0}, checks};
  static char cause[1 << 17 | 1], version[1024];

  RO_CONTEXT* context = QxCreateSpeedupContext();
  TQXMSG* buffers = QxCreateMessageContext();
  bool failed = false;
  const auto scan = [&](const std::string& name) {
    cause[0] = version[0] = 0;
    QXSCANPARAMS record = {};
    record.size = sizeof record;
    record.flags = QX_WANT_CAUSE;
    std::string input;
    if (name == "-") {
      input.assign(std::istreambuf_iterator<char>(std::cin), {});
      record.message = input.data();
      record.messageLength = static_cast<uint32_t>(input.size());
    } else {
      record.flags |= QX_FROM_FILE;
      record.messageFile = name.c_str();
    }
    record.keywordFile = keywords;
    record.globalSetup = &global;
    record.userSetup = &user;
    record.cause = cause;
    record.causeSize = sizeof cause;
    record.version = version;
    record.versionSize = sizeof version;

    const int status = QxScanMessageWithContexts(&record, context, buffers);
    if (status < 0) {
      std::cerr << name << ": " << errorOf(status) << '\n';
      failed = true;
      return;
    }
    std::cout << name << ": " << nameOf(status) << ' ' << record.score << ' ' << causesOf(cause, version)
              << '\n';
  };
  for (int i = optind; i < argc; ++i) scan(argv[i]);
  if (optind == argc) scan("-");

  QxReleaseMessageContext(buffers);
  QxReleaseSpeedupContext(context);
  return failed;
}
