// Lists of mailboxes, as in To and Cc.
#include <algorithm>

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

template <class Use>
uint32_t forEachMailbox(TBLOCK list, TMAILBOXVECT& out, const HSTUFF* dico, Use use) {
  const uint32_t before = out.count();
  while (!list.empty()) {
    const TBLOCK piece = TBLOCK::BlockBeforeUnquotedChar(list, ',');
    if (piece.empty()) continue;
    const TMAILBOX box = ParseMailBox(piece, dico);
    use(box);
    out.add(box);
  }
  return out.count() - before;
}

}  // namespace

uint32_t ParseEmailAddresses(TBLOCK list, TMAILBOXVECT& out, const HSTUFF* dico) {
  return forEachMailbox(list, out, dico, [](const TMAILBOX&) {});
}

uint32_t ParseEmailAddresses(const TBLOCKVECT& texts, TMAILBOXVECT& out, const HSTUFF* dico) {
  const uint32_t before = out.count();
  for (TBLOCK text : texts)
    if (!text.empty()) out.add(ParseMailBox(text, dico));
  return out.count() - before;
}

uint32_t ParseEmailAddressesWithAdn(TBLOCK list, TMAILBOXVECT& out, STR& shapes, const HSTUFF* dico) {
  shapes.clear();
  forEachMailbox(list, out, dico, [&](const TMAILBOX& box) {
    if (!shapes.empty()) shapes += ',';
    shapes += box.adn;
  });
  return out.count();
}

bool CheckSortedRecips(const TMAILBOXVECT& recipients, const TMAILBOX& sender) {
  constexpr uint32_t kLeast = 5;
  if (recipients.count() < kLeast) return false;
  TBLOCKVECT addresses;
  for (const TMAILBOX& box : recipients) addresses.addUnique(box.address, true);
  if (addresses.count() < kLeast) return false;

  const Address first(addresses[0]);
  const TBLOCK host = first.host();
  if (host.empty()) return false;

  bool sorted = true, sameStart = true;
  TBLOCK previous = first.local;
  for (TBLOCK entry : addresses) {
    const Address address(entry);
    if (!TBLOCK::EqualFolded(address.host(), host) ||
        address.local.view() < previous.first(address.local.len).view()) {
      sorted = sameStart = false;
      break;
    }
    if (address.local.first(1).view() != previous.first(1).view()) sameStart = false;
    previous = address.local;
  }
  if (sameStart) return true;
  const bool senderIsOther = TBLOCK::EqualFolded(Address(sender.address).domain, first.domain) &&
                             std::none_of(addresses.begin(), addresses.end(), [&](TBLOCK entry) {
                               return TBLOCK::EqualFolded(entry, sender.address);
                             });
  if (sorted && !senderIsOther) return true;

  return std::all_of(addresses.begin(), addresses.end(), [&](TBLOCK entry) {
    const Address address(entry);
    return TBLOCK::EqualFolded(address.local, previous) && !TBLOCK::EqualFolded(address.domain, host);
  });
}
