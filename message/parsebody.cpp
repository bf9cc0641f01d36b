// The body of a message, turned into facts stage by stage. No stage judges anything.
//
// The order counts: interpreters and charset counts rewrite the texts that later stages read.
#include <algorithm>

#include "content/wordstats.h"
#include "core/compare.h"
#include "dictionary/regexfields.h"
#include "message/stages.h"

void TQXMSG::parseBody() {
  // A second call does nothing, and a caller may leave out parseHeader(), which then runs here
  // first.
  if (body.parsed) return;
  if (!header.parsed) parseHeader();
  body.parsed = true;
  rules.open();  // until settleFacts
  marks.hdr = shapes.hdr;
  // The addresses of the header come first and those of links are added behind them, so the Emails
  // field lists the sender before a mailto link.
  links.emails = mailboxes.emails;
  msg.parsePart();
  readBodyText(*this);

  links.anonymised =
      std::ranges::any_of(host.profil, [](TBLOCK word) { return syntax::isSame(word, "ANOQXGNI"); });
  collectLinks(*this);
  readImages(*this, links, attachments.cid);
  listContacts(*this, body, links);

  parseLines(body);
  removeFooters(*this, body);
  // Counted only once the footers are gone, so that letters, outer lines and tokens come from the
  // text that is left.
  GetBlockCharAdn(body.content, body.charCounts, body.adnCharCounts);
  noteOuterLines(body);
  parseBodyTokens(body);
  countCharZones(*this);
  // Only the last cause found in the header is used; back() needs the check that there is one.
  if (!header.headerSpamCause.isEmpty())
    defineRegexFieldsFromSpamCause(host, marks.hdr, regexField("Hdr"), header.headerSpamCause.back().block(),
                                   toBlock("Hdr"));
  addCharsetToHdr(*this, marks.hdr);

  parseAttachments(*this, attachments);
  body.emptyBody = hasEmptyBody(*this);
  readContentIds(*this, attachments);
  TCharset charset;
  readAllMimeFields("List-Unsubscribe", links.listUnsubscribe, links.unsubscribeDecoded, charset);
  setTags(*this, marks.tags);
  setLinkTags(*this, marks.linkTags);
  for (const TBLOCK text : {body.content, body.unsure.block()}) BlockParsePhones(text, body.phones);
  getAdnCounts(*this, marks.counts);
  getDatesAdn(*this, marks.adnDates);
  parseWords(*this, body, links);

  parseAttachedLinks(*this, attachments, links);
  writeDomainPatterns(*this, links);
  listDomains(*this, attachments, links);

  // Must stay last: it ends what rules.open() began, and the facts that the stages above gather
  // have to be complete by then.
  settleFacts();
}
