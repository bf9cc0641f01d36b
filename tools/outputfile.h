// Files that tools write.
#pragma once

#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include "core/block.h"

// Somebody may be reading the old file, or the disk may be full: it stays whole until the new one takes its
// place.
inline bool replaceFile(const char* path, const BLOCK& bytes) {
  const std::unique_ptr<char, decltype(&std::free)> target(realpath(path, nullptr), &std::free);
  struct stat old;
  const bool exists = stat(path, &old) == 0;
  if (exists && (!target || !S_ISREG(old.st_mode))) return bytes.saveTo(path);  // such as /dev/stdout
  const mode_t mask = umask(0);
  umask(mask);

  const std::string end = target ? target.get() : path;
  std::string fresh = end + ".XXXXXX";
  const int file = mkstemp(fresh.data());
  if (file < 0) return false;
  const bool readable = fchmod(file, exists ? old.st_mode & 07777 : 0666 & ~mask) == 0;
  close(file);
  if (readable && bytes.saveTo(fresh.c_str()) && std::rename(fresh.c_str(), end.c_str()) == 0) return true;
  unlink(fresh.c_str());
  return false;
}
