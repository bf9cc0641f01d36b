// For tests: a message object with a dictionary from source text.
#pragma once

#include <string>

#include "dictionary/testimage.h"
#include "message/tqxmsg.h"

struct TestMessage : TQXMSG {
  explicit TestMessage(const char* dictionary = "") { Init(nullptr, testDictionary(dictionary), nullptr); }
  void load(std::string text) {
    text_ = std::move(text);
    loadFromBlock(toBlock(text_), nullptr, false);
  }
  std::string causes() const { return std::string(cause.block().view()); }

 private:
  std::string text_;
};
