// The log that a host's configuration names for what is wrong with its dictionary.
#pragma once

#include <string>

// Appends a line. Creates the file when there is none, but follows no symbolic link.
void logWarning(const char* path, const std::string& text);
