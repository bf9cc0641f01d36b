// The domains that a message has to do with: of its attachments' links, of its addresses and of its envelope.
#include "core/md5.h"
#include "message/domaintable.h"
#include "message/tqxmsg.h"
#include "shapes/domainname.h"

namespace {

void appendJoined(const TBLOCKVECT& list, STR& out) {
  for (uint32_t i = 0; i < list.count(); ++i) {
    if (i) out += ',';
    out.add(list[i]);
  }
}

}  // namespace

void TQXMSG::parseAttachedLinks(DomainTable& domains, bool anonymised) {
  attachments.links.dico = &dico.index();
  for (const STR& text : attachments.attachUrl) {
    TBLOCK url = links.urlScratch.append(text).block();  // a copy, since adding decodes it in place
    attachments.links.add(url, toBlock("HttpAttach"), nullptr);
  }
  for (const TLINKITEM& link : attachments.links)
    if (link.url.protocol & (upNone | upHttp | upHttps) && !link.url.domain.empty())
      attachments.attachDomain.addUnique(LowerDomain(link.url.domain).block());
  attachments.attachEmail.loadFromStrings(attachments.attachEmailTexts, false);
  attachments.links.getMailtoEmails(attachments.attachEmail);
  attachments.links.getdHttpTldList(links.tld);
  parseUrl(attachments.links, domains, false, anonymised);
}

void TQXMSG::writeDomainPatterns() {
  TBLOCKVECT names;
  names.loadFromStrings(links.domain, false);
  STR text = shapes.hdr + ';';
  text.add(header.hdrFrom);
  text += ';';
  appendJoined(names, text);
  text += ';';
  MD5 digest;
  digest.add(text.block());
  digest.finalize();
  links.qxPattern = digest.toString();

  links.domainPattern.clear();
  for (const STRVECT* const domains : {&links.domain, &links.imgDomain, &attachments.attachDomain}) {
    if (domains != &links.domain) links.domainPattern += '#';
    names.empty();
    names.loadFromStrings(*domains, false);
    names.headsort();
    appendJoined(names, links.domainPattern);
  }
}

void TQXMSG::listDomains() {
  const auto list = [this](TBLOCK name, STRVECT& names) {
    links.tld.addUnique(extractUrlTld(names.append(LowerDomain(name)).block()));
  };
  ParseEmailAddresses(mailboxes.emails, mailboxes.emailMailboxes, &dico.index());
  ParseEmailAddresses(attachments.attachEmail, attachments.attachMailboxes, &dico.index());
  for (const TMAILBOX& box : mailboxes.emailMailboxes) list(box.domain, links.emailDomain);
  for (const TMAILBOX& box : attachments.attachMailboxes) list(box.domain, attachments.attachEmailDomain);

  const auto listHost = [&](TBLOCK name) {
    TBLOCK registered, topLevel;
    TBLOCKURL::HostToDomain(name, registered, topLevel, &dico.index());
    list(registered, links.protoDomain);
  };
  if (!host.smtpHelo.empty()) listHost(host.smtpHelo);
  if (!host.smtpFrom.empty()) {
    TBLOCK rest = host.smtpFrom;
    const TBLOCK address = TBLOCK::BlockBeforeChar(rest, ',');
    const int64_t at = address.findUnquoted('@');
    listHost(at < 0 ? TBLOCK{} : address.from(static_cast<uint32_t>(at) + 1));
  }
}
