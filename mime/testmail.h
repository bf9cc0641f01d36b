// A message for tests, parsed from a text that it keeps.
#pragma once

#include <string>
#include <utility>

#include "mime/blockmsg.h"

class TestMail {
 public:
  explicit TestMail(std::string text) : text_(std::move(text)) { mail_.parse(toBlock(text_)); }
  BLOCKMSG* operator->() { return &mail_; }
  BLOCKPART& part(size_t i) { return *mail_.parts.at(i); }
  bool has(uint32_t flag) const { return mail_.flags & flag; }

 private:
  std::string text_;
  BLOCKMSG mail_;
};

// The text of a multipart message with the boundary "b".
inline std::string multipart(const std::string& type, const std::string& body) {
  return "Content-Type: multipart/" + type + "; boundary=\"b\"\r\n\r\n" + body;
}
