// TMAILBOX: one mailbox of an address header. Its views point into the header, but for an address with
// remarks inside: they live as long as the mailbox or a copy of it.
#pragma once

#include <cstdint>
#include <memory>

#include "core/reusedvector.h"
#include "core/str.h"
#include "core/tblock.h"
#include "core/tblockvect.h"
#include "dictionary/hstuff.h"

struct TMAILBOX {
  static constexpr uint32_t angled = 1, quotedName = 2;  // flags

  TBLOCK text;     // as parsed
  TBLOCK address;  // empty when none was found
  TBLOCK name;
  TBLOCK host;
  TBLOCK domain;  // registered domain of the host
  uint32_t flags = 0;
  int32_t scheme = 0;  // how the name became the address, 0 to 8
  char adn[32] = {};   // shape
  std::shared_ptr<const STR> joined;

  // Whether a pattern with stars at its ends fits: the address when it has an "@", else the name.
  bool fits(TBLOCK pattern) const;
};

class TMAILBOXVECT {
 public:
  uint32_t count() const { return static_cast<uint32_t>(boxes_.size()); }
  auto begin() const { return boxes_.begin(); }
  auto end() const { return boxes_.end(); }
  // Record i, or an empty one.
  const TMAILBOX& get(uint32_t i) const;

  void add(const TMAILBOX& box) { boxes_.push_back(box); }
  void ins(const TMAILBOX& box, uint32_t i);
  void set(const TMAILBOX& box, uint32_t i);
  void del(uint32_t i);
  int32_t pos(const TMAILBOX& box) const;  // the first with the same address, or -1
  void empty() { boxes_.clear(); }         // clears it

 private:
  ReusedVector<TMAILBOX> boxes_;
};

TMAILBOX ParseMailBox(TBLOCK text, const HSTUFF* dico);
int ParseRecipientScheme(const TMAILBOX& box);
void SetMailboxAdn(TMAILBOX& box);

// Append the mailboxes of a list; the number appended.
uint32_t ParseEmailAddresses(TBLOCK list, TMAILBOXVECT& out, const HSTUFF* dico);
uint32_t ParseEmailAddresses(const TBLOCKVECT& texts, TMAILBOXVECT& out, const HSTUFF* dico);  // one a text
// Also write their shapes, joined by commas; the number of records in `out`.
uint32_t ParseEmailAddressesWithAdn(TBLOCK list, TMAILBOXVECT& out, STR& shapes, const HSTUFF* dico);
// Whether recipients look like a sorted list of strangers.
bool CheckSortedRecips(const TMAILBOXVECT& recipients, const TMAILBOX& sender);
