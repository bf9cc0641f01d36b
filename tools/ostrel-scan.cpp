// Scans messages: a small mail host, to try the engine and to see how a host uses it.
#include <fcntl.h>
#include <getopt.h>
#include <ostrel.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <iostream>
#include <new>
#include <span>
#include <sstream>
#include <string>
#include <vector>

#include "core/charset.h"
#include "core/spamcause.h"
#include "dictionary/kwloader.h"
#include "engine/trial.h"
#include "tools/mailboxfile.h"

namespace {

// Judges messages from files or standard input and prints a line for each verdict. After the
// options are read, one engine context and one message context are made and shared by all scans.
// Each name goes to scan, which loads its whole text, splits it into messages and hands them to
// judge, which calls the engine. Helpers return 0 or 1, and these are or-ed together into the exit
// code, so one bad file doesn't stop the rest. Static buffers in several functions limit this to
// one thread.
constexpr char usage[] =
    "usage: ostrel-scan [-v] [-d DIRECTORY | -k IMAGE] [FILE...]\n"
    "       ostrel-scan --cause TEXT\n"
    "Judges messages: files, or standard input without FILE or for \"-\", and each one in a mailbox file.\n"
    "  -v            show the fields that the dictionary chooses, such as the words that made groups fire, "
    "and\n"
    "                the groups that nearly fired\n"
    "  -d DIRECTORY  scan as a host does that has this directory for /etc/ostrel, and tell what of it can't "
    "be\n"
    "                used\n"
    "  -k IMAGE      use this dictionary in place of the built-in one (see ostrel-keywords)\n"
    "  --cause TEXT  show a coded cause, as hosts write it into headers, in clear\n"
    "  --version     show the versions of the engine and its dictionary\n"
    "  -h, --help    show this\n"
    "The exit code is 1 when something can't be read or used.\n";

// The three commercial statuses share one name. A number without a case stays visible, so 42 would
// show as "status 42".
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

// Senders choose some of what is shown: it mustn't steer a terminal.
std::string printable(std::string text) {
  // The parameter is unsigned because a signed char from 0x80 up would be negative, hence less
  // than ' ', and accented letters would be blanked too.
  std::ranges::replace_if(
      text, [](unsigned char c) { return c < ' ' || c == 127; }, ' ');
  return text;
}

// What the engine tells of a message, which is in Windows-1252, as terminals show it.
std::string readable(std::string text) {
  TCharset charset;
  charset.setName(toBlock("windows-1252"));
  TBLOCK converted;
  BLOCK buffer;
  text = printable(std::move(text));
  // The result is copied into a string before the local buffer goes. If the conversion fails, the
  // text is shown unconverted, but its control characters are already blanks.
  return charset.blockToUtf8(toBlock(text), converted, buffer) ? std::string(converted.view()) : text;
}

// Returns 1 so that a caller can report and fail in one statement.
int complain(const std::string& subject, const std::string& fault) {
  std::cerr << printable(subject) << ": " << fault << '\n';
  return 1;
}

// Reads a file, or standard input for "-". 0, or the number of the error.
int load(const std::string& name, std::string& text) {
  const int file = name == "-" ? STDIN_FILENO : open(name.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return errno;
  struct stat status;
  // Only a regular file has a size to trust beforehand; pipes are stopped by the check in the
  // loop. The limit is 32 bits because judge passes the length as uint32_t.
  const bool isHuge =
      !fstat(file, &status) && S_ISREG(status.st_mode) && status.st_size > int64_t{UINT32_MAX};
  int error = isHuge ? EFBIG : 0;
  static char bytes[1 << 16];
  while (!error) {
    const ssize_t count = read(file, bytes, sizeof bytes);
    if (!count) break;
    // The size check counts a full buffer, not the bytes just read: with 4294901760 bytes loaded,
    // 65536 more make 4294967296, one above UINT32_MAX, so even a short read then gives EFBIG.
    if (count < 0)
      error = errno;
    else if (text.size() + sizeof bytes > UINT32_MAX)
      error = EFBIG;
    else
      text.append(bytes, static_cast<size_t>(count));
  }
  // The error was saved above, as close may change errno.
  if (file != STDIN_FILENO) close(file);
  return error;
}

int showCause(std::string code) {
  std::erase_if(code, [](unsigned char c) { return c <= ' '; });  // long header fields are folded
  STR text;
  QMSpamCause::Uncrypt(code.c_str(), text);
  if (text.empty()) return complain("--cause", "this is no coded cause");
  std::cout << printable(text) << '\n';
  return 0;
}

// Whether a dictionary can stand alone.
int checkImage(const char* path) {
  // Asked first because a failed load gives only a null pointer, while errno tells the reason.
  if (access(path, R_OK)) return complain(path, std::strerror(errno));
  BLOCK bytes;
  // Loaded only to test it: the engine gets the path, through Host, and not this image.
  const TQKFILE* image = KwLoadKeywords(&bytes, path, nullptr);
  if (!image) return complain(path, "no dictionary; ostrel-keywords makes one from keyword files");
  if (image->hasPatches())
    return complain(path, "has patches, which need a dictionary: name both in a qxpatch.list and use -d");
  return 0;
}

// Whether a directory has anything for a host.
int checkDirectory(const std::string& path) {
  const char* const files[] = {"qxpatch.list", "qxpatchonly.list", "current.conf", "blacklist/current.conf",
                               "profile"};
  const auto has = [&](const char* file) {
    // Links aren't followed, so a dangling one counts as present and the directory isn't called
    // empty.
    return !faccessat(AT_FDCWD, (path + '/' + file).c_str(), F_OK, AT_SYMLINK_NOFOLLOW);
  };
  if (access(path.c_str(), X_OK) || std::ranges::any_of(files, has)) return 0;  // else the context tells it
  return complain(path, "has no qxpatch.list, current.conf or profile");
}

// Tells which of the host's files, sections and lines the context has to do without.
int checkContext(RO_CONTEXT* context) {
  static char status[1 << 16];
  QxContextStatus(context, status, sizeof status);
  int failed = 0;
  std::istringstream lines(status);
  for (std::string line; std::getline(lines, line);) {
    constexpr std::string_view warning = "warning = ";
    if (!line.starts_with(warning)) continue;
    // Lines end in "\r\n" and getline takes only the '\n'. In "warning = abc\r" the '\r' is at 13,
    // and 13 - 10 leaves the 3 characters of "abc". Without a '\r' the count is huge and substr
    // takes the whole rest.
    std::cerr << printable(line.substr(warning.size(), line.find('\r') - warning.size())) << '\n';
    failed = 1;
  }
  return failed;
}

// The evidence alone. The engine sends it coded unless the dictionary says otherwise, and its version first.
std::string causesOf(const char* cause, const std::string& version) {
  STR text = cause;
  if (!text.starts_with("Ostrel ")) QMSpamCause::Uncrypt(cause, text);
  // With version "Ostrel 1.2", the text "Ostrel 1.2; words" loses 10 + 2 characters and "words"
  // remains. A text that starts otherwise is kept whole.
  return text.starts_with(version + "; ") ? text.substr(version.size() + 2) : text;
}

// What all messages of a run share. main creates and releases both contexts; keywords points into
// argv, and is null without -k.
struct Host {
  RO_CONTEXT* context;
  TQXMSG* buffers;
  const char* keywords;
  bool showWords;
};

int judge(const Host& host, const std::string& name, std::string_view message) {
  constexpr int32_t checks = QX_CHECK_VIRUS | QX_CHECK_NOTIFICATION | QX_CHECK_COMMERCIAL | QX_CHECK_SUSPECT |
                             QX_CHECK_SPAM_TYPE | QX_CHECK_TRANSACTIONAL | QX_CHECK_COMMUNITY;
  const QXGLOBALSETUP global = {8, checks};
  const QXUSERSETUP user = {{20, -100, 200, 0}, checks};
  static char cause[1 << 14], version[1024], fields[1 << 16];
  // The buffers outlive the call, so they are emptied lest a message show the evidence of the one
  // before.
  cause[0] = version[0] = fields[0] = 0;

  QXSCANPARAMS record = {};  // anew for each message: a scan leaves what it doesn't write
  record.size = sizeof record;
  record.flags = QX_WANT_CAUSE;
  // A view into the text that scan holds, not ended by a zero, so the length must go with it.
  record.message = message.data();
  record.messageLength = static_cast<uint32_t>(message.size());
  record.keywordFile = host.keywords;
  record.globalSetup = &global;
  record.userSetup = &user;
  record.cause = cause;
  record.causeSize = sizeof cause;
  record.version = version;
  record.versionSize = sizeof version;
  if (host.showWords) {
    record.fields = fields;
    record.fieldsSize = sizeof fields;
  }

  const int status = QxScanMessageWithContexts(&record, host.context, host.buffers);
  if (status < 0) return complain(name, "can't be scanned");
  std::cout << name << ": " << nameOf(status) << ' ' << record.score;
  if (const std::string causes = causesOf(cause, version); !causes.empty())
    std::cout << ' ' << readable(causes);
  std::cout << '\n';
  if (!host.showWords) return 0;
  // The notes come from the message context, so they are fetched before the next scan uses it
  // again.
  std::istringstream lines(fields + groupNotes(host.buffers));
  for (std::string line; std::getline(lines, line);)
    std::cout << "  " << readable(line.substr(0, line.find('\r'))) << '\n';
  return 0;
}

int scan(const Host& host, const std::string& name) {
  std::string text;
  if (const int error = load(name, text)) return complain(name, std::strerror(error));
  const std::vector<std::string_view> messages = messagesIn(text);
  int failed = 0;
  // Numbers start at 1 and appear only when there are several: "box:1", "box:2", but plain "box"
  // for a single message.
  for (size_t i = 0; i < messages.size(); ++i)
    failed |= judge(host, messages.size() > 1 ? name + ':' + std::to_string(i + 1) : name, messages[i]);
  return failed;
}

int showVersion() {
  RO_CONTEXT* const context = QxCreateSpeedupContext();
  char status[256] = "";
  QxContextStatus(context, status, sizeof status);
  QxReleaseSpeedupContext(context);
  std::string_view dictionary = status;  // "dictionary_version = 01.423.11"
  dictionary = dictionary.substr(0, dictionary.find('\r'));
  // Takes what follows the last blank of the first line, here "01.423.11". Without a blank, npos +
  // 1 wraps to 0 and the whole line is shown.
  std::cout << "Ostrel " << ostrel_engine_version << ", dictionary "
            << dictionary.substr(dictionary.rfind(' ') + 1) << '\n';
  return 0;
}

// What couldn't be written was not told.
int finish(int code) {
  // Output may still be buffered, so a full disk can show only at this flush; it turns even a 0
  // into 1.
  return std::cout.flush() ? code : complain("standard output", std::strerror(errno));
}

}  // namespace

int main(int argc, char** argv) try {
  // Values that no option letter has, so the long options can't be mistaken for one.
  constexpr int causeOption = 1, versionOption = 2;
  const option names[] = {{"cause", required_argument, nullptr, causeOption},
                          {"version", no_argument, nullptr, versionOption},
                          {"help", no_argument, nullptr, 'h'},
                          {}};
  const char* directory = nullptr;
  Host host = {};
  // --cause, --version and --help act as soon as they are met, and later options are not looked
  // at. An unknown option arrives as '?' and ends in the last branch with exit code 2.
  for (int letter; (letter = getopt_long(argc, argv, "d:hk:v", names, nullptr)) != -1;) {
    if (letter == 'd') {
      directory = optarg;
    } else if (letter == 'k') {
      host.keywords = optarg;
    } else if (letter == 'v') {
      host.showWords = true;
    } else if (letter == causeOption) {
      return finish(showCause(optarg));
    } else if (letter == versionOption) {
      return finish(showVersion());
    } else {
      (letter == 'h' ? std::cout : std::cerr) << usage;
      return letter == 'h' ? finish(0) : 2;
    }
  }
  if (directory && host.keywords) {
    std::cerr << usage;
    return 2;
  }

  // A bad image ends the run, whereas faults of a directory only set the exit code and the scan
  // goes on with what is usable.
  if (host.keywords && checkImage(host.keywords)) return 1;
  int failed = directory ? checkDirectory(directory) : 0;
  host.context = directory ? createTrialContext(directory) : QxCreateSpeedupContext();
  host.buffers = QxCreateMessageContext();
  // Joins the handler below main, which reports any failed allocation with exit code 1.
  if (!host.context || !host.buffers) throw std::bad_alloc();
  // Comes before the scans, so that warnings precede the verdicts they may affect.
  failed |= checkContext(host.context);
  for (int i = optind; i < argc; ++i) failed |= scan(host, argv[i]);
  if (optind == argc) failed |= scan(host, "-");
  QxReleaseMessageContext(host.buffers);
  QxReleaseSpeedupContext(host.context);
  return finish(failed);
} catch (const std::bad_alloc&) {
  return complain("ostrel-scan", "there is not enough memory");
}
