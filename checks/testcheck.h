// For tests: what a check finds in a message.
#pragma once

#include "checks/checks.h"
#include "message/testmessage.h"

template <class Check>
std::string causesOf(Check check, std::string text, const std::string& dictionary = "") {
  TestMessage message(dictionary);
  message.read(std::move(text));
  check(message, message.evidence);
  return message.causes();
}
