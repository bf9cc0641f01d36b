/*
 * Opens the log anew for each warning; when that fails, the warning is dropped silently.
 */
#include "dictionary/compilelog.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

void logWarning(const char* path, const std::string& text) {
  const int file = open(path, O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0640);
  if (file < 0) return;
  dprintf(file, "Warning : %s\r\n", text.c_str());
  close(file);
}
