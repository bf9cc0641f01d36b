// For tests: a message object with a dictionary from source text.
#pragma once

#include <string>
#include <vector>

#include "core/testing.h"
#include "dictionary/testimage.h"
#include "message/tqxmsg.h"

struct TestMessage : TQXMSG {
  explicit TestMessage(const char* dictionary = "") { Init(nullptr, testDictionary(dictionary), nullptr); }
  void load(std::string text) {
    text_ = std::move(text);
    loadFromBlock(toBlock(text_), nullptr, false);
  }
  std::string causes() const { return std::string(cause.block().view()); }
  // The values of a field as rules see them; "@Name" asks for a header.
  std::vector<std::string> field(const char* name) {
    TBLOCK header = toBlock(name);
    const int id = HSTUFF::getRegexField(header);
    TBLOCKVECT values;
    setRegexFields(id, header, values);
    return texts(values);
  }

 private:
  std::string text_;
};
