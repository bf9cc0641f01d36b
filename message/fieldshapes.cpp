// The shapes of header values, file names and texts: what the program that wrote them gives away, whatever
// the names, numbers and dates in them.
#include <algorithm>

#include "core/compare.h"
#include "core/domainname.h"
#include "core/scanlimits.h"
#include "dictionary/regexfields.h"
#include "message/stages.h"
#include "shapes/alphatemplate.h"
#include "shapes/blockshape.h"
#include "shapes/emailpattern.h"
#include "shapes/emailscheme.h"

namespace {

// How AdnFromBlock is to treat one field. Fields that getAdnFromBlock finishes by itself, such as
// AdnFrom, AdnHtml and AdnTable, have no entry in the table below.
struct FieldShape {
  int field;
  const char* keep;  // words that stay
  uint32_t flags;
  bool timed;  // knows the time of the message
};
constexpr FieldShape fieldShapes[] = {
    {regexField("AdnId"), "javamail,qmail,root,squirrel", sfEachCharacter, true},
    {regexField("AdnCid"), "", sfEachCharacter | sfRandomWords, true},
    {regexField("AdnBound"), "nextpart,boundary", sfEachCharacter | sfRandomWords, false},
    {regexField("AdnText"), "", sfLinks | sfNoBlanks | sfEmails, false},
    {regexField("AdnThid"), "localhost", sfIpAddresses, false},
    {regexField("AdnById"), "", sfEachCharacter | sfRandomWords, true},
    {regexField("AdnFilename"), "gif,jpg,jpeg,png,pdf", sfEachCharacter | sfRandomWords, false},
    {regexField("AdnSubject"), "AW,ENC,FS,FW,FWD,ODP,PD,RE,RIF,RV,SV,TR,VB,VS,VL,WG,YNT",
     sfEachCharacter | sfRandomWords, false},
    {regexField("AdnRcvdFrom"), "localhost", sfIpAddresses, false},
    {regexField("AdnRcvdBy"), "", sfIpAddresses, false},
    {regexField("AdnRcvdWith"),
     "SMTP,ESMTP,ESMTPS,LMTP,ASMTP,XSMTP,HTTP,HTTPS,SMTPSVC,QMQP,NNFMP,LMTPA,LOCAL,Microsoft", 0, false},
};

// The text with its last "@", or up to it; all of it without one.
TBLOCK throughLastAt(TBLOCK text) {
  const size_t at = text.view().rfind('@');
  return at == std::string_view::npos ? text : text.first(static_cast<uint32_t>(at) + 1);
}
TBLOCK beforeLastAt(TBLOCK text) {
  return text.first(static_cast<uint32_t>(std::min<size_t>(text.len, text.view().rfind('@'))));
}

}  // namespace

// Writes the shape of a text as the given field would have it. Some fields are finished in the
// switch; the others only have their text cut there and go on to the table. "out" is cleared
// first, so a field that is in neither place gives an empty shape.
void TQXMSG::getAdnFromBlock(int field, TBLOCK text, STR& out) const {
  constexpr uint32_t longestText = 2048, longestTable = 50;
  TBLOCKVECT known;
  out.clear();
  switch (field) {
    case regexField("AdnFrom"):
      return GetEmailRegex(text, dico.index(), out);
    case regexField("AdnHtml"): {
      // Skips what comes before the first "/BO". A start of 0 needs no cut, and a negative one
      // means that there is none, so the text stays whole.
      const int64_t start = syntax::find(text, "/BO");
      if (start > 0) text.advance(static_cast<uint32_t>(start));
      return dico->replaceRegexMacro("AdnHtmlMacros", text, out, "/", "");
    }
    case regexField("AdnTable"):
      return TBLOCK::AppendBlockToStr(text.first(longestTable), out);
    case regexField("AdnText"):
      text = text.first(longestText);
      break;
    case regexField("AdnId"):
      text = throughLastAt(text);
      break;
    case regexField("AdnFilename"):
      // The user name of the first recipient is handed on as a known word, for file names only. It
      // needs at least one letter or digit to count.
      if (const TBLOCK user = beforeLastAt(mailboxes.firstRecipient.address.first(ScanLimits::addressLength));
          user.any(bitLetter | bitDigit))
        known.append(user);
      break;
  }
  // Only entries marked as timed get the time of receipt; the others get 0.
  const auto shape = std::ranges::find(fieldShapes, field, &FieldShape::field);
  if (shape != std::end(fieldShapes))
    AdnFromBlock(text, out, shape->keep, shape->flags, shape->timed ? relays.receivedTime : 0, &known,
                 &dico.index());
}

// The flag given to WriteAlphaTemplate is off for AlphaAlias alone and on for any other field.
void TQXMSG::getAlphaFromBlock(int field, TBLOCK text, STR& out) const {
  const bool isSenderName = field == regexField("AlphaAlias");
  WriteAlphaTemplate(text, mailboxes.fromMailbox, !isSenderName, mailboxes.recipients, dico.index(), out);
}

// Who writes to whom: "sender=To#Cc/", and letters for what is odd between them.
void buildRecipAdn(const TQXMSG& message, MailboxFacts& mailboxes, STR& adn) {
  const TMAILBOX &from = mailboxes.fromMailbox, &replyTo = mailboxes.replyToMailbox;
  TMAILBOXVECT& recipients = mailboxes.recipients;
  // The scheme of the address is looked at only if the address isn't a common one. A result above
  // 0 sets the letter E below.
  mailboxes.recipFlags = CheckCommonEmail(from) ? 1 : CheckEmailScheme(from);
  STR shapes;
  ParseEmailAddressesWithAdn(message.header.hdrTo, recipients, shapes, &message.dico.index());
  adn = from.adn;
  adn += '=' + shapes;
  // "shapes" holds only the Cc list after this call, while "recipients" then holds both lists. One
  // address in each gives "e#e" behind the "=".
  if (!message.header.hdrCc.empty()) {
    ParseEmailAddressesWithAdn(message.header.hdrCc, recipients, shapes, &message.dico.index());
    adn += '#' + shapes;
  }
  adn += '/';

  const TMAILBOX& first = recipients.get(0);
  // An empty list is ruled out first, because all_of is true for it and would set letters for a
  // message without recipients.
  const auto all = [&](auto fits) { return recipients.count() && std::ranges::all_of(recipients, fits); };
  // Letters are added in the order of the calls below, so the same findings make the same text.
  const auto mark = [&](char letter, bool holds) {
    if (holds) adn += letter;
  };
  const TBLOCK firstDomain = DomainOf(first.address);
  const bool isSameAddress = syntax::isSame(replyTo.address, from.address);
  const bool isSameName = isSame(replyTo.name, from.name);
  mark('F', syntax::isSame(from.address, first.address));
  mark('D', recipients.count() > 1 && !syntax::isSame(DomainOf(from.address), firstDomain) &&
                all([&](const TMAILBOX& box) { return syntax::isSame(DomainOf(box.address), firstDomain); }));
  // R stands for the same name with another address, U for the same address with another name. U
  // needs both names to be there.
  mark('R', isSameName && !isSameAddress);
  mark('U', !replyTo.name.empty() && !from.name.empty() && !isSameName && isSameAddress);
  mark('E', mailboxes.recipFlags > 0);
  // Leaves out the first recipient. The test of the count keeps the start from moving past the end
  // of an empty list.
  mark('S', std::any_of(recipients.begin() + (recipients.count() ? 1 : 0), recipients.end(),
                        [](const TMAILBOX& box) { return box.scheme > 0; }));
  mark('I', all([&](const TMAILBOX& box) { return syntax::isSame(box.domain, from.domain); }));
}
