// OLIST: a singly linked list of element pointers that it never owns; OITER walks it. The element just
// returned by a walk may be removed. For programs that link this folder.
#pragma once

#include <cstdint>

class OLIST;

// Chooses what OLIST::purge removes.
class OLISTGURU {
 public:
  virtual ~OLISTGURU() = default;
  // `index` is the element's position in the list as it shrinks.
  virtual bool yes2Remove(const OLIST* list, const void* element, int index);
};

// Tells ORDLIST where a new element belongs.
class ORDLISTGURU {
 public:
  virtual ~ORDLISTGURU() = default;
  virtual bool yes2InsertBefore(const OLIST* list, const void* added, const void* existing) = 0;
};

class OLIST {
 public:
  OLIST() = default;
  OLIST(const OLIST&) = delete;
  OLIST& operator=(const OLIST&) = delete;
  virtual ~OLIST();

  int32_t len() const { return count_; }
  int32_t insert(const void* p, bool atEnd);  // its index
  int32_t remove(const void* p);              // its former index, or -1
  int32_t purge(OLISTGURU* guru);             // the number removed

 protected:
  friend class OITER;
  struct OLISTCELL {
    const void* data;
    OLISTCELL* next;
  };
  // Both work behind the cell `before` (null: at the head) and leave count_ to the caller.
  void link(const void* p, OLISTCELL* before);
  void unlink(OLISTCELL* before);

  OLISTCELL* head_ = nullptr;
  OLISTCELL* tail_ = nullptr;
  int32_t count_ = 0;
};

class ORDLIST : public OLIST {
 public:
  int32_t insert(const void* p, ORDLISTGURU* guru);
};

class OITER {
 public:
  explicit OITER(const OLIST* list) : cursor_(list->head_) {}
  void* next();  // null at the end

 private:
  OLIST::OLISTCELL* cursor_;
};
