// InnerLetters: what some mail programs show of parts that are no texts themselves, or texts of another kind
// than they say: messages within a message, signed ones too, invitations, pages sent as files.
#pragma once

#include <memory>
#include <unordered_map>

#include "core/block.h"
#include "core/str.h"
#include "core/tblock.h"

class BLOCKMSG;
class BLOCKPART;

class InnerLetters {
 public:
  struct Letter {
    std::unique_ptr<BLOCKMSG> message;
    std::unique_ptr<BLOCKMSG> head;  // what is shown of its header; null without any
    bool isLetter = false;           // somebody else's, perhaps
    bool isBeside = false;           // is shown whatever else is
    bool isAttached = false;         // a file that is shown below the message, if at all
    bool isSigned = false;           // the part itself, with a signature around it
  };

  InnerLetters();
  InnerLetters(InnerLetters&&) noexcept;
  ~InnerLetters();
  void clear();
  // Begins with a message of that length.
  void begin(uint32_t length);
  // What a part holds, as a message. Null for texts and files.
  const Letter* in(const BLOCKPART& part);
  bool isFull() const { return isFull_; }  // some weren't read

 private:
  // `buffer` may hold the text.
  std::unique_ptr<BLOCKMSG> make(TBLOCK text, BLOCK&& buffer);
  std::unique_ptr<BLOCKMSG> make(const STR& fields, TBLOCK body);
  void read(const BLOCKPART& part, Letter& letter);

  std::unordered_map<const BLOCKPART*, Letter> letters_;
  uint64_t room_ = 0;  // for their texts
  bool isFull_ = false;
};
