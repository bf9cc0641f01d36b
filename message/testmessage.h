// For tests: a message object with a dictionary from source text.
#pragma once

#include <string>
#include <vector>

#include "core/testing.h"
#include "dictionary/testdictionary.h"
#include "message/tqxmsg.h"

struct TestMessage : TQXMSG {
  explicit TestMessage(const std::string& dictionary = "") {
    Init(nullptr, testDictionary((dictionary + quiet()).c_str()), nullptr);
  }
  void load(std::string text) {
    text_ = std::move(text);
    loadFromBlock(toBlock(text_));
  }
  void read(std::string text) {
    load(std::move(text));
    parse();
  }
  std::string causes() const { return evidence.cause; }
  // The values of a field as rules see them; "@Name" asks for a header.
  std::vector<std::string> field(const char* name) {
    TBLOCK text = toBlock(name);
    const int id = HSTUFF::getRegexField(text);
    TBLOCKVECT values;
    setRegexFields(id, text, values);
    return texts(values);
  }

 private:
  std::string text_;
};
