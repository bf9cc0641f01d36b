// Mailbox files (mbox), as tools read them.
#pragma once

#include <string_view>
#include <vector>

// The messages of a file: each begins with a line "From ", behind an empty one. Any other file is one
// message.
inline std::vector<std::string_view> messagesIn(std::string_view text) {
  std::vector<std::string_view> messages;
  if (text.starts_with("From "))
    for (size_t at = 0; (at = text.find("\nFrom ", at)) != text.npos; ++at)
      if (text[at - 1] == '\n' || text.substr(at - 2, 2) == "\n\r") {
        messages.push_back(text.substr(0, at + 1));
        text.remove_prefix(at + 1);
        at = 0;
      }
  messages.push_back(text);
  return messages;
}
