// The domains that a message has to do with: of its attachments' links, of its addresses and of its envelope.
#include "core/domainname.h"
#include "core/md5.h"
#include "message/stages.h"

namespace {

// Puts a comma between entries but none at the ends, so an empty list adds nothing to out.
void appendJoined(const TBLOCKVECT& list, STR& out) {
  for (uint32_t i = 0; i < list.count(); ++i) {
    if (i) out += ',';
    out.add(list[i]);
  }
}

}  // namespace

void parseAttachedLinks(const TQXMSG& message, AttachmentFacts& attachments, LinkFacts& links) {
  attachments.links.dico = &message.dico.index();
  for (const STR& text : attachments.attachUrl) {
    WBLOCK url = writable(attachments.linkTexts.append(text));  // a copy, since adding decodes it in place
    attachments.links.add(url, toBlock("HttpAttach"), nullptr);
  }
  // Only links that may lead to the web and have a domain count here. addUnique keeps a domain
  // that several links share from being listed twice.
  for (const TLINKITEM& link : attachments.links)
    if (link.url.protocol & upMaybeWeb && !link.url.domain.empty())
      attachments.attachDomain.addUnique(LowerDomain(link.url.domain).block());
  attachments.attachEmail.loadFromStrings(attachments.attachEmailTexts, false);
  attachments.links.getMailtoEmails(attachments.attachEmail);
  attachments.links.getdHttpTldList(links.tld);
}

void writeDomainPatterns(const TQXMSG& message, LinkFacts& links) {
  TBLOCKVECT names;
  names.loadFromStrings(links.domain, false);
  // The hashed text is the header's pattern, the From line and the body's link domains, each
  // closed by a semicolon, as in "h;f;a.com,b.com;". The domains keep the order in which they were
  // collected, so the same ones in another order give another hash.
  STR text = message.hdr() + ';';
  text.add(message.header.hdrFrom);
  text += ';';
  appendJoined(names, text);
  text += ';';
  links.qxPattern = MD5::hex(text.block());

  links.domainPattern.clear();
  // The three lists keep their places in the pattern: a '#' precedes the second and the third even
  // when they are empty. With c.com from an attachment as the only domain the pattern is
  // "##c.com". parseAttachedLinks must have filled attachDomain before.
  const STRVECT* const lists[] = {&links.domain, &links.imgDomain, &message.attachments.attachDomain};
  for (const STRVECT* const domains : lists) {
    if (domains != &links.domain) links.domainPattern += '#';
    names.empty();
    names.loadFromStrings(*domains, false);
    names.headsort();
    appendJoined(names, links.domainPattern);
  }
}

void listDomains(const TQXMSG& message, AttachmentFacts& attachments, LinkFacts& links) {
  const auto list = [&](TBLOCK name, STRVECT& names) {
    // The top-level domain is taken from the entry just stored, not from the temporary that
    // LowerDomain returns. Names are appended without a check for duplicates, so two addresses at
    // one domain give two entries.
    links.tld.addName(extractUrlTld(message.dico.index(), names.append(LowerDomain(name)).block()));
  };
  ParseEmailAddresses(links.emails, links.emailMailboxes, &message.dico.index());
  ParseEmailAddresses(attachments.attachEmail, attachments.attachMailboxes, &message.dico.index());
  for (const TMAILBOX& box : links.emailMailboxes) list(box.domain, links.emailDomain);
  for (const TMAILBOX& box : attachments.attachMailboxes) list(box.domain, attachments.attachEmailDomain);

  const auto listHost = [&](TBLOCK name) {
    TBLOCK registered, topLevel;
    TBLOCKURL::HostToDomain(name, registered, topLevel, &message.dico.index());
    list(registered, links.protoDomain);
  };
  if (!message.host.smtpHelo.empty()) listHost(message.host.smtpHelo);
  if (!message.host.smtpFrom.empty()) {
    TBLOCK rest = message.host.smtpFrom;
    const TBLOCK address = TBLOCK::BlockBeforeChar(rest, ',');
    const int64_t at = address.findUnquoted('@');
    listHost(at < 0 ? TBLOCK{} : address.from(static_cast<uint32_t>(at) + 1));
  }
}
