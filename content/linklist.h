// TLINKVECT and TIMGVECT: the links and images of a body, each once, in the order they were met.
#pragma once

#include <deque>
#include <unordered_map>
#include <vector>

#include "content/phones.h"
#include "content/url.h"
#include "core/pointeeiterator.h"
#include "core/strvect.h"
#include "core/tblockvect.h"

// Finds records by their URL as it was when they were added, whatever happened to its bytes since.
template <class Item>
using ItemsByUrl = std::unordered_multimap<uint32_t, Item*>;

struct TLINKITEM {
  TBLOCKURL url;
  TBLOCKVECT texts;  // the non-empty texts given with it
  TBLOCK before;     // the text that stood before it; set by the HTML interpreter
  uint32_t count = 0;
  bool nested = false;  // found inside another URL
  uint32_t urlHash = 0;
};

class TLINKVECT {
  using Iterator = PointeeIterator<TLINKITEM, TLINKITEM*>;

 public:
  const HSTUFF* dico = nullptr;  // for parsing; not owned
  size_t most = SIZE_MAX;        // different ones that are kept: each takes hundreds of bytes

  uint32_t count() const { return static_cast<uint32_t>(links_.size()); }
  auto begin() const { return Iterator(links_.begin()); }
  auto end() const { return Iterator(links_.end()); }
  TLINKITEM* get(uint32_t i) { return i < links_.size() ? links_[i] : nullptr; }
  const TLINKITEM* get(uint32_t i) const { return i < links_.size() ? links_[i] : nullptr; }

  // Adds a link and returns its record, which stays where it is until del() or clear(). Trims and decodes
  // `url` in place. `subs` receives the URLs nested in it; null: they aren't looked for.
  TLINKITEM* add(WBLOCK& url, TBLOCK text, STRVECT* subs, uint32_t depth = 0);
  bool isFull() const { return items_.size() >= most; }  // then the last record stands for all others
  void del(uint32_t i);
  // To delete many: mark each, which add() then passes over, and delete those marked at once.
  void markDeleted(uint32_t i);
  void delMarked();
  void clear();

  void unfoldUrlsAsRepeatedBlocks(TBLOCKVECT& out) const;  // for other programs
  void getdHttpTldList(TBLOCKVECT& out) const;
  void getMailtoEmails(TBLOCKVECT& out) const;
  void getPhoneFromTelUrl(PHONELIST& phones) const;

 private:
  TLINKITEM* findEqual(TBLOCK url, uint32_t hash, bool nested) const;

  std::deque<TLINKITEM> items_;  // also deleted ones
  STRVECT hosts_;                // that were written in another way
  std::vector<TLINKITEM*> links_;
  ItemsByUrl<TLINKITEM> byUrl_;
  STR scratch_;
};

struct TIMGITEM {
  TBLOCKURL image;
  TBLOCKURL link;  // of the anchor around it
  TBLOCK alt;
  uint32_t count = 0;
};

class TIMGVECT {
 public:
  const HSTUFF* dico = nullptr;
  size_t most = SIZE_MAX;  // different ones that are kept

  uint32_t count() const { return static_cast<uint32_t>(images_.size()); }
  auto begin() const { return images_.begin(); }
  auto end() const { return images_.end(); }
  const TIMGITEM* get(uint32_t i) const { return i < images_.size() ? &images_[i] : nullptr; }

  void add(TBLOCK src, TBLOCK link, TBLOCK alt);
  bool isFull() const { return images_.size() >= most; }
  void clear();
  void getdHttpTldList(TBLOCKVECT& out) const;

 private:
  std::deque<TIMGITEM> images_;
  STRVECT hosts_;
  ItemsByUrl<TIMGITEM> byUrl_;
  TBLOCKURL link_;  // the last one parsed: the images of an anchor share it
};
