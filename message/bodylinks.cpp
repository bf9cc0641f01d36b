// The links of a body and whom they lead to.
#include <arpa/inet.h>

#include <algorithm>

#include "message/domainname.h"
#include "message/tqxmsg.h"

namespace {

// Home pages that the footers of virus scanners link to.
constexpr const char* kVendorPages[] = {"http://www.avast.com", "http://www.avg.com", "http://www.eset.com"};

constexpr uint32_t kLongestIp = 46;

}  // namespace

void TQXMSG::collectLinks() {
  linksInUse = htmlContext.links.count() ? &htmlContext.links : &textContext.links;
  linksInUse->dico = &dico.index();

  // Finding and adding links decodes them in place, so not those of the Subject itself.
  bodyScratch = STR(hdrSubject);
  TBLOCK rest = bodyScratch.block();
  for (TBLOCK url; url = TBLOCKURL::FindUrl(rest, &dico.index()), !url.empty();)
    linksInUse->add(url, toBlock("HttpInSubject"), nullptr);

  for (uint32_t i = 0; i < linksInUse->count(); ++i) {
    const TBLOCK url = linksInUse->get(i)->url.url;
    if (std::ranges::any_of(kVendorPages, [&](const char* s) { return TBLOCK::BlockCompareStr(url, s); }))
      linksInUse->markDeleted(i);
  }
  linksInUse->delMarked();

  for (const TLINKITEM& link : *linksInUse) {
    if (!(link.url.protocol & (upNone | upHttp | upHttps))) continue;
    if (!link.nested) ++linkCounter;
    if (!link.url.domain.empty()) domain.addUnique(CleanDomain(link.url.domain).block());
  }
}

void TQXMSG::listContacts() {
  linksInUse->getMailtoEmails(emails);
  linksInUse->getPhoneFromTelUrl(phones);
  linksInUse->getdHttpTldList(tld);
  htmlContext.images.getdHttpTldList(tld);
  tld.addUnique(extractUrlTld(hdrMessageId));

  // IPv6 addresses in their one canonical form.
  for (uint32_t i = 0; i < ip.count(); ++i) {
    if (ip[i].len > kLongestIp || ip[i].find(':') < 0) continue;
    in6_addr address;
    char text[INET6_ADDRSTRLEN];
    if (inet_pton(AF_INET6, STR(ip[i]).c_str(), &address) != 1 ||
        !inet_ntop(AF_INET6, &address, text, sizeof text) || TBLOCK::BlockCompareStr(ip[i], text))
      continue;
    ip.set(ipv6Texts.append(STR(text)).block(), i);
  }
}
