// Files that a host's operator writes: configuration, lists of dictionaries, images.
#pragma once

#include <string>

#include "core/block.h"

enum class HostFile { loaded, missing, astray, unreadable, foreign, wide };

// Appends the bytes of the file, without a byte-order mark. In the working directory others may be able to
// write: an `own` file counts only when it belongs to root or the process's user and not everybody may write
// it.
HostFile loadHostFile(const char* path, bool own, BLOCK& out);

// What is told of a file that isn't used.
std::string faultOf(const char* path, HostFile result);
