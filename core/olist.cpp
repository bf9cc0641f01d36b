/*
 * Changes the list through two primitives, link() and unlink(), that work behind a given cell and
 * look after head_ and tail_; their callers find the place and keep count_ right.
 */
#include "core/olist.h"

bool OLISTGURU::yes2Remove(const OLIST*, const void*, int) {
  return false;
}

OLIST::~OLIST() {
  while (head_) {
    OLISTCELL* cell = head_;
    head_ = cell->next;
    delete cell;
  }
}

int32_t OLIST::insert(const void* p, bool atEnd) {
  // In an empty list tail_ is null, which link() takes as the head, so appending needs no case of
  // its own.
  link(p, atEnd ? tail_ : nullptr);
  ++count_;
  return atEnd ? count_ - 1 : 0;
}

void OLIST::link(const void* p, OLISTCELL* before) {
  OLISTCELL*& slot = before ? before->next : head_;
  slot = new OLISTCELL{p, slot};
  if (tail_ == before) tail_ = slot;
}

void OLIST::unlink(OLISTCELL* before) {
  OLISTCELL*& slot = before ? before->next : head_;
  OLISTCELL* cell = slot;
  slot = cell->next;
  if (tail_ == cell) tail_ = before;
  delete cell;
}

int32_t OLIST::remove(const void* p) {
  OLISTCELL* before = nullptr;
  int32_t index = 0;
  for (OLISTCELL* cell = head_; cell; before = cell, cell = cell->next, ++index) {
    if (cell->data != p) continue;
    unlink(before);
    --count_;
    return index;
  }
  return -1;
}

int32_t OLIST::purge(OLISTGURU* guru) {
  if (!guru) return 0;
  int32_t removed = 0, index = 0;
  OLISTCELL* before = nullptr;
  while (OLISTCELL* cell = before ? before->next : head_) {
    if (guru->yes2Remove(this, cell->data, index)) {
      // `before` stays: its next is now the following cell, which is offered at the same index.
      unlink(before);
      ++removed;
    } else {
      before = cell;
      ++index;
    }
  }
  count_ -= removed;  // the guru sees the old count
  return removed;
}

int32_t ORDLIST::insert(const void* p, ORDLISTGURU* guru) {
  ++count_;  // the guru sees the new count
  OLISTCELL* before = nullptr;
  int32_t index = 0;
  // Without a guru the element goes to the head; with one, before the first element that the guru
  // names, or to the end.
  for (OLISTCELL* cell = head_; guru && cell && !guru->yes2InsertBefore(this, p, cell->data);
       cell = cell->next) {
    before = cell;
    ++index;
  }
  link(p, before);
  return index;
}

void* OITER::next() {
  if (!cursor_) return nullptr;
  const void* data = cursor_->data;
  // The cursor already holds the following cell, which must therefore stay in the list until the
  // next call.
  cursor_ = cursor_->next;
  return const_cast<void*>(data);
}
