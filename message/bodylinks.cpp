// The links of a body and whom they lead to.
#include "core/compare.h"
#include "core/domainname.h"
#include "message/stages.h"

namespace {

// Home pages that the footers of virus scanners link to.
constexpr const char* kVendorPages[] = {"http://www.avast.com", "http://www.avg.com", "http://www.eset.com"};

}  // namespace

void collectLinks(TQXMSG& message) {
  message.links.linksInUse =
      message.htmlContext.links.count() ? &message.htmlContext.links : &message.textContext.links;
  message.links.linksInUse->dico = &message.dico.index();

  // Finding and adding links decodes them in place, so not those of the Subject itself.
  message.links.subject = message.header.markedSubject;
  WBLOCK rest = writable(message.links.subject);
  for (WBLOCK url; url = TBLOCKURL::FindUrl(rest, &message.dico.index()), !url.empty();)
    message.links.linksInUse->add(url, toBlock("HttpInSubject"), nullptr);

  for (uint32_t i = 0; i < message.links.linksInUse->count(); ++i) {
    if (syntax::isAnyOf(message.links.linksInUse->get(i)->url.url, kVendorPages))
      message.links.linksInUse->markDeleted(i);
  }
  message.links.linksInUse->delMarked();

  for (const TLINKITEM& link : *message.links.linksInUse) {
    if (!(link.url.protocol & upMaybeWeb)) continue;
    if (!link.nested) ++message.links.linkCounter;
    if (!link.url.domain.empty()) message.links.domain.addUnique(CleanDomain(link.url.domain).block());
  }
}

void listContacts(const TQXMSG& message, BodyFacts& body, LinkFacts& links) {
  links.linksInUse->getMailtoEmails(links.emails);
  links.linksInUse->getPhoneFromTelUrl(body.phones);
  links.linksInUse->getdHttpTldList(links.tld);
  message.htmlContext.images.getdHttpTldList(links.tld);
  links.tld.addName(extractUrlTld(message.dico.index(), message.header.hdrMessageId));
}
