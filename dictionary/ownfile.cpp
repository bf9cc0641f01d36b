/*
 * Appends a whole file to a block once its owner and mode allow it. Both are asked of the open
 * descriptor, not of the path, so the file that was checked is the one that is read, even if the
 * path is replaced meanwhile.
 */
#include "dictionary/ownfile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

struct Descriptor {
  // O_NONBLOCK keeps open from waiting for a writer when the path is a FIFO.
  explicit Descriptor(const char* path) : number(open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {}
  ~Descriptor() {
    if (number >= 0) close(number);
  }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  const int number;
};

}  // namespace

OwnFile loadOwnFile(const char* path, BLOCK& out) {
  const Descriptor file(path);
  struct stat status;
  if (file.number < 0 || fstat(file.number, &status)) return OwnFile::unreadable;
  if ((status.st_uid && status.st_uid != geteuid()) || status.st_mode & S_IWOTH) return OwnFile::foreign;
  if (!S_ISREG(status.st_mode)) return OwnFile::unreadable;

  const uint32_t before = out.length();
  uint8_t bytes[1 << 15];
  for (;;) {
    const ssize_t count = read(file.number, bytes, sizeof bytes);
    if (!count) return OwnFile::loaded;
    if (count < 0 || !out.add(bytes, static_cast<uint32_t>(count))) break;
  }
  // Takes back what was appended before the failure, so the caller's earlier bytes remain alone.
  out.removeEnd(out.length() - before);
  return OwnFile::unreadable;
}
