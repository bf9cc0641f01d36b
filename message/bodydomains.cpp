// The domains that a message has to do with: of its attachments' links, of its addresses and of its envelope.
#include "core/md5.h"
#include "message/domainname.h"
#include "message/domaintable.h"
#include "message/tqxmsg.h"

namespace {

void appendJoined(const TBLOCKVECT& list, STR& out) {
  for (uint32_t i = 0; i < list.count(); ++i) {
    if (i) out += ',';
    out.add(list[i]);
  }
}

}  // namespace

void TQXMSG::parseAttachedLinks(DomainTable& domains, bool anonymised) {
  links.dico = &dico.index();
  for (const STR& text : attachUrl) {
    TBLOCK url = urlScratch.append(text).block();  // a copy, since adding decodes it in place
    links.add(url, toBlock("HttpAttach"), nullptr);
  }
  for (const TLINKITEM& link : links)
    if (link.url.protocol & (upNone | upHttp | upHttps) && !link.url.domain.empty())
      attachDomain.addUnique(LowerDomain(link.url.domain).block());
  attachEmail.loadFromStrings(attachEmailTexts, false);
  links.getMailtoEmails(attachEmail);
  links.getdHttpTldList(tld);
  parseUrl(links, domains, false, anonymised);
}

void TQXMSG::writeDomainPatterns() {
  TBLOCKVECT names;
  names.loadFromStrings(domain, false);
  STR text = hdr + ';';
  text.add(hdrFrom);
  text += ';';
  appendJoined(names, text);
  text += ';';
  MD5 digest;
  digest.add(text.block());
  digest.finalize();
  qxPattern = digest.toString();

  domainPattern.clear();
  for (const STRVECT* const domains : {&domain, &imgDomain, &attachDomain}) {
    if (domains != &domain) domainPattern += '#';
    names.empty();
    names.loadFromStrings(*domains, false);
    names.headsort();
    appendJoined(names, domainPattern);
  }
}

void TQXMSG::listDomains() {
  const auto list = [this](TBLOCK name, STRVECT& names) {
    tld.addUnique(extractUrlTld(names.append(LowerDomain(name)).block()));
  };
  ParseEmailAddresses(emails, emailMailboxes, &dico.index());
  ParseEmailAddresses(attachEmail, attachMailboxes, &dico.index());
  for (const TMAILBOX& box : emailMailboxes) list(box.domain, emailDomain);
  for (const TMAILBOX& box : attachMailboxes) list(box.domain, attachEmailDomain);

  const auto listHost = [&](TBLOCK host) {
    TBLOCK registered, topLevel;
    TBLOCKURL::HostToDomain(host, registered, topLevel, &dico.index());
    list(registered, protoDomain);
  };
  if (!smtpHelo.empty()) listHost(smtpHelo);
  if (!smtpFrom.empty()) {
    TBLOCK rest = smtpFrom;
    const TBLOCK address = TBLOCK::BlockBeforeChar(rest, ',');
    const int64_t at = address.findUnquoted('@');
    listHost(at < 0 ? TBLOCK{} : address.from(static_cast<uint32_t>(at) + 1));
  }
}
