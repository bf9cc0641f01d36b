/*
 * Puts a message into a file named after the scanning thread and removes it when the object goes.
 * The directory is opened first, then checked and used through its descriptor, so the check holds
 * for the directory written to. directory_ is set once the file exists and tells the destructor
 * whether there is one to remove.
 */
#include "engine/debugcopy.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "engine/writeall.h"

namespace {

bool isPrivate(int directory) {
  struct stat info;
  return !fstat(directory, &info) && (info.st_uid == geteuid() || info.st_uid == 0) &&
         !(info.st_mode & (S_IWGRP | S_IWOTH));
}

}  // namespace

DebugCopy::DebugCopy(TBLOCK message, const char* directory)
    : name_(std::to_string(syscall(SYS_gettid)) + ".eml") {
  const int folder = open(directory, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  if (folder < 0) return;
  int file = -1;
  if (isPrivate(folder)) {
    unlinkat(folder, name_.c_str(), 0);  // left by a process that died
    // O_EXCL refuses a name that has been taken again since.
    file = openat(folder, name_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
  }
  if (file < 0) {
    close(folder);
    return;
  }
  directory_ = folder;
  writeAll(file, message);
  close(file);
}

DebugCopy::~DebugCopy() {
  if (directory_ < 0) return;
  unlinkat(directory_, name_.c_str(), 0);
  close(directory_);
}
