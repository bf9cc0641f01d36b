// Lists of mailboxes, as in To and Cc.
#include <algorithm>

#include "core/compare.h"
#include "mime/mailbox.h"

namespace {

struct Address {
  explicit Address(TBLOCK whole) : domain(whole), local(TBLOCK::BlockBeforeChar(domain, '@')) {}
  TBLOCK host() const {  // the first label
    TBLOCK rest = domain;
    return TBLOCK::BlockBeforeChar(rest, '.');
  }

  TBLOCK domain;  // empty without "@"
  TBLOCK local;
};

}  // namespace

uint32_t ParseEmailAddresses(TBLOCK list, TMAILBOXVECT& out, const HSTUFF* dico) {
  TBLOCKVECT texts;
  while (!list.empty()) texts.append(TBLOCK::BlockBeforeUnquotedChar(list, ','));
  return ParseEmailAddresses(texts, out, dico);
}

uint32_t ParseEmailAddresses(const TBLOCKVECT& texts, TMAILBOXVECT& out, const HSTUFF* dico) {
  constexpr uint32_t kMost = 10'000;  // each takes hundreds of bytes, and lists ask for all of them
  const uint32_t before = out.count();
  for (const TBLOCK text : texts)
    if (!text.empty() && out.count() < kMost) out.add(ParseMailBox(text, dico));
  return out.count() - before;
}

uint32_t ParseEmailAddressesWithAdn(TBLOCK list, TMAILBOXVECT& out, STR& shapes, const HSTUFF* dico) {
  shapes.clear();
  const uint32_t before = out.count();
  ParseEmailAddresses(list, out, dico);
  for (uint32_t i = before; i < out.count(); ++i) {
    if (!shapes.empty()) shapes += ',';
    shapes += out.get(i).adn;
  }
  return out.count();
}

bool CheckSortedRecips(const TMAILBOXVECT& recipients, const TMAILBOX& sender) {
  constexpr uint32_t kLeast = 5;
  if (recipients.count() < kLeast) return false;
  TBLOCKVECT addresses;
  for (const TMAILBOX& box : recipients) addresses.addName(box.address, true);
  if (addresses.count() < kLeast) return false;

  const Address first(addresses[0]);
  const TBLOCK host = first.host();
  if (host.empty()) return false;

  bool sorted = true, sameStart = true;
  TBLOCK previous = first.local;
  for (TBLOCK entry : addresses) {
    const Address address(entry);
    if (!syntax::equal(address.host(), host) ||
        address.local.view() < previous.first(address.local.len).view()) {
      sorted = sameStart = false;
      break;
    }
    if (address.local.first(1).view() != previous.first(1).view()) sameStart = false;
    previous = address.local;
  }
  if (sameStart) return true;
  const bool senderIsOther = syntax::equal(Address(sender.address).domain, first.domain) &&
                             std::none_of(addresses.begin(), addresses.end(),
                                          [&](TBLOCK entry) { return syntax::equal(entry, sender.address); });
  if (sorted && !senderIsOther) return true;

  return std::all_of(addresses.begin(), addresses.end(), [&](TBLOCK entry) {
    const Address address(entry);
    return syntax::equal(address.local, previous) && !syntax::equal(address.domain, host);
  });
}
