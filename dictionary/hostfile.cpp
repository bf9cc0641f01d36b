#include "dictionary/hostfile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace {

struct Descriptor {
  explicit Descriptor(const char* path) : number(open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {}
  ~Descriptor() {
    if (number >= 0) close(number);
  }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  const int number;
};

// After a call that found no file, or mustn't look.
HostFile notFound() {
  return errno == ENOENT || errno == ENOTDIR ? HostFile::missing : HostFile::unreadable;
}

}  // namespace

HostFile loadHostFile(const char* path, bool own, BLOCK& out) {
  if (!own) {
    if (out.loadFrom(path, 0, true)) return HostFile::loaded;
    return access(path, F_OK) ? notFound() : HostFile::unreadable;
  }
  const Descriptor file(path);
  struct stat status;
  if (file.number < 0) return notFound();
  if (fstat(file.number, &status)) return HostFile::unreadable;
  if ((status.st_uid && status.st_uid != geteuid()) || status.st_mode & S_IWOTH) return HostFile::foreign;
  if (!S_ISREG(status.st_mode)) return HostFile::unreadable;

  const uint32_t before = out.length();
  uint8_t bytes[1 << 15];
  for (;;) {
    const ssize_t count = read(file.number, bytes, sizeof bytes);
    if (!count) return HostFile::loaded;
    if (count < 0 || !out.add(bytes, static_cast<uint32_t>(count))) break;
  }
  out.removeEnd(out.length() - before);
  return HostFile::unreadable;
}

std::string faultOf(const char* path, HostFile result) {
  return std::string(path) +
         (result == HostFile::foreign ? ": isn't used, since others may have written it" : ": can't be read");
}
