// Files that the engine looks for in the working directory, where others may be able to write: one counts
// only when it belongs to root or the process's user and not everybody may write it.
#pragma once

#include "core/block.h"

enum class OwnFile { loaded, unreadable, foreign };

// Appends the bytes of the file.
OwnFile loadOwnFile(const char* path, BLOCK& out);

// What is told of a foreign one, behind its path.
inline constexpr char foreignFile[] = ": isn't used, since others may have written it";
