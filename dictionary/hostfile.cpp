/*
 * Appends a file that a host names to a block and tells how that went. With own set, load reads
 * through a descriptor whose owner and mode it checks first, else through BLOCK::loadFrom.
 * loadHostFile then turns away UTF-16 and strips a byte-order mark, and faultOf puts a failure
 * into words.
 */
#include "dictionary/hostfile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "core/charset.h"

namespace {

struct Descriptor {
  // Without O_NONBLOCK, opening a named pipe that nobody writes to would wait; load turns away
  // what isn't a regular file.
  explicit Descriptor(const char* path) : number(open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {}
  ~Descriptor() {
    if (number >= 0) close(number);
  }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  const int number;
};

// After a call that found no file, or mustn't look. Whoever mustn't look into the working directory keeps no
// file there.
HostFile notFound(const char* path, bool own) {
  // Kept first, since lstat and access may set errno anew.
  const int error = errno;
  struct stat link;
  if (error == ENOENT && !lstat(path, &link) && S_ISLNK(link.st_mode)) return HostFile::astray;
  if (error == ENOENT || error == ENOTDIR || (own && access(".", X_OK))) return HostFile::missing;
  return HostFile::unreadable;
}

HostFile load(const char* path, bool own, BLOCK& out) {
  if (!own) {
    if (out.loadFrom(path, 0, true)) return HostFile::loaded;
    return access(path, F_OK) ? notFound(path, own) : HostFile::unreadable;
  }
  const Descriptor file(path);
  struct stat status;
  if (file.number < 0) return notFound(path, own);
  // Asks the open file, not the path, which may lead elsewhere by now.
  if (fstat(file.number, &status)) return HostFile::unreadable;
  if ((status.st_uid && status.st_uid != geteuid()) || status.st_mode & S_IWOTH) return HostFile::foreign;
  if (!S_ISREG(status.st_mode)) return HostFile::unreadable;

  uint8_t bytes[1 << 15];
  for (;;) {
    const ssize_t count = read(file.number, bytes, sizeof bytes);
    if (!count) return HostFile::loaded;
    if (count < 0 || !out.add(bytes, static_cast<uint32_t>(count))) return HostFile::unreadable;
  }
}

}  // namespace

HostFile loadHostFile(const char* path, bool own, BLOCK& out) {
  // The block may hold text already. Only what lies behind this length is examined, and on failure
  // all of that is removed, also the part of a file read halfway.
  const uint32_t before = out.length();
  HostFile result = load(path, own, out);
  const TBLOCK text = out.block().from(before);
  if (result == HostFile::loaded && isUtf16(text)) result = HostFile::wide;
  if (result == HostFile::loaded)
    out.remove(before, text.len - withoutByteOrderMark(text).len);
  else
    out.removeEnd(out.length() - before);
  return result;
}

std::string faultOf(const char* path, HostFile result) {
  // Results without words of their own, such as a missing file, get the last text.
  const char* const fault = result == HostFile::foreign  ? ": isn't used, since others may have written it"
                            : result == HostFile::astray ? ": is a link that leads nowhere"
                            : result == HostFile::wide   ? ": isn't used, since it is in UTF-16, not in UTF-8"
                                                         : ": can't be read";
  return path + std::string(fault);
}
