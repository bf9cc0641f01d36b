// The header of a message, turned into facts stage by stage. No stage judges anything.
#include <algorithm>

#include "core/compare.h"
#include "core/enclosed.h"
#include "core/md5.h"
#include "core/rawtext.h"
#include "core/saturated.h"
#include "core/scanlimits.h"
#include "core/spamcause.h"
#include "core/transfer.h"
#include "dictionary/regexfields.h"
#include "message/stages.h"

namespace {

// A text that has none of these is no mail, whatever else looks like a header.
constexpr const char* mailFields[] = {
    "from",         "subject",         "date",         "to",        "message-id", "content-type",
    "return-path",  "reply-to",        "sender",       "cc",        "bcc",        "x-mailer",
    "user-agent",   "in-reply-to",     "thread-index", "x-mimeole", "x-sender",   "x-msmail-priority",
    "delivered-to", "list-unsubscribe"};

// The code of an earlier scan's cause that begins at `start` in a line. When the line's name ends in "-1" it
// goes on in the next lines, whose names end in "-2", "-3" and so on.
STR causeCode(const TBLOCKVECT& lines, uint32_t line, uint32_t start) {
  // The first piece begins at `start`, so the name before it is gone already; the later pieces
  // lose theirs in the loop.
  STR text(lines[line].from(start));
  TBLOCK rest = lines[line];
  const TBLOCK name = TBLOCK::BlockBeforeChar(rest, ':', true);
  if (name.view().ends_with("-1")) {
    // The prefix keeps its dash: "X-C-1" gives "X-C-", and the next line must begin with that in
    // either case, followed by 2, the one after by 3. A gap ends the cause: of lines numbered 1, 2
    // and 4 only the first two are joined.
    const TBLOCK prefix = name.first(name.len - 1);
    for (int32_t number = 2;; ++number) {
      TBLOCK value = lines[++line];
      if (value.empty() || !syntax::equal(value.first(prefix.len), prefix) ||
          TBLOCK::BlockToInt(value.from(prefix.len)) != number)
        break;
      TBLOCK::BlockBeforeChar(value, ':');
      text.add(value);
    }
  }
  // White space goes first, since a folded line leaves some inside the code and the cut below
  // would stop there. The code then ends before the first character that is no small letter; if
  // there is none, the search gives npos and min keeps the whole length.
  std::erase_if(text, [](char c) { return BitChars[static_cast<uint8_t>(c)] & bitWhiteSpace; });
  text.resize(std::min(text.size(), text.find_first_not_of("abcdefghijklmnopqrstuvwxyz")));
  return text;
}

// The profile that an earlier scan ran with, as its cause tells it. Control bytes would end up in ours.
STR profileOf(TBLOCK causeText) {
  constexpr std::string_view label = "Profile: ";
  const int64_t at = syntax::find(causeText, label);
  if (at < 0) return {};
  TBLOCK rest = causeText.from(static_cast<uint32_t>(at + label.size()));
  STR profile(TBLOCK::BlockBeforeChar(rest, ';'));
  // "Profile: Small\r\n ones;Hdr=x" gives "Small ones": the line break goes with the control
  // bytes, the space behind it stays.
  std::erase_if(profile, [](char c) { return static_cast<uint8_t>(c) < ' ' || c == 0x7F; });
  return profile;
}

}  // namespace

// The order matters. The Received values must be collected before they are parsed, the relays and
// the Date before the ids that are compared with a time, and the mailboxes before checkIdFromMTA,
// which asks for the domains of From and Reply-To. Fields that the dictionary takes from headers
// come early, because identifySender uses smtpFrom at the end.
void TQXMSG::parseHeader() {
  if (header.parsed) return;
  // Set before the work starts, so that a call made while this one runs returns at once, as does
  // any later one.
  header.parsed = true;
  msg.parseHeader(input.analysed);
  readHeaderValues(*this, header, headerTexts);
  getAdnFromBlock(regexField("AdnSubject"), header.hdrSubject, shapes.adnSubject);
  shapes.adnSubject.noTrailSpace();
  defineFieldsFromHeaders(*this, host, shapes.hdr);
  noteHeaderLines(*this, header, relays);

  parseReceivedFields(*this, relays);
  host.ip.addName(relays.originIp);
  if (relays.rcvd) getAdnFromBlock(regexField("AdnById"), relays.rcvd->idPart, shapes.adnById);
  // Only a fallback: parseReceivedFields has already set hdrFor if a relay names a recipient.
  if (relays.hdrFor.empty()) readHeaderField("delivered-to", relays.hdrFor);
  parseDates(header, relays);
  parseMailboxes(*this, mailboxes);

  header.hdrMessageId = Unenclosed(header.hdrMessageId, '<', '>');
  header.hdrBoundary = msg.boundary;
  ids.mimeOleBound.parse(header.hdrBoundary, header.hdrDateParsed, header.hdrDateParsed.zoneSeconds);
  ids.messageIdValue.parse(header.hdrMessageId, header.hdrDateParsed);
  // Needs messageIdValue, parsed just above, for its isMimeOle. It may also shorten hdrMessageId
  // by cutting off an "(added by " remark, so adnId has to be built after it.
  relays.idFromMta = checkIdFromMTA(*this, header.hdrMessageId);
  ids.threadIndex.parse(header.hdrThreadIndex, header.hdrDateParsed);

  getAdnFromBlock(regexField("AdnFrom"), header.hdrFrom, shapes.adnFrom);
  getAdnFromBlock(regexField("AdnBound"), header.hdrBoundary, shapes.adnBound);
  getAdnFromBlock(regexField("AdnId"), header.hdrMessageId, shapes.adnId);
  buildHeaderAdn(*this, shapes.hdr);
  // A copy from before readEarlierCauses, which may put the Hdr of an earlier scan into
  // shapes.hdr.
  shapes.rawHdr = shapes.hdr;
  buildRecipAdn(*this, mailboxes, shapes.adnRecip);
  mailboxes.firstRecipient = mailboxes.recipients.get(0);
  if (TBLOCK id; readHeaderField("In-Reply-To", id)) ids.inReplyToId.parse(id, header.hdrDateParsed);
  getAlphaFromBlock(regexField("AlphaSubject"), header.hdrSubject, shapes.alphaSubject);

  settleFacts();
  if (rules.hold("HeaderSpamCause")) readEarlierCauses(*this, header, host, shapes.hdr);
  identifySender(host, mailboxes);
  unifyAddresses(host);
  // An own copy, taken before zoneUpdate gets write access to the bytes that hdrSubject refers to.
  // Those must lie in headerTexts.subject, which readHeaderValues sees to.
  header.markedSubject = STR(header.hdrSubject);
  header.subjectCharset.zoneUpdate(headerTexts.subject.writable().at(header.hdrSubject));
  settleFacts();
}

void readHeaderValues(const TQXMSG& message, HeaderFacts& header, HeaderTexts& texts) {
  // Being there is enough: a field without a value, such as "List-Unsubscribe:", counts too.
  header.isMail = std::ranges::any_of(mailFields, [&](const char* name) {
    TBLOCK value;
    return message.readHeaderField(name, value);
  });
  // The decoded value may lie in the buffer, so each buffer belongs to the message's texts and not
  // to this function. The fields that share fieldCharset all report to the same one; From and
  // Subject have their own.
  const auto readAddresses = [&](const char* name, TBLOCK& value, BLOCK& buffer, TCharset& charset) {
    message.readHeaderField(name, value);
    value = DecodeAddressText(value, charset, buffer);
  };
  readAddresses("from", header.hdrFrom, texts.from, header.fromCharset);
  readAddresses("to", header.hdrTo, texts.to, header.fieldCharset);
  readAddresses("cc", header.hdrCc, texts.cc, header.fieldCharset);
  readAddresses("bcc", header.hdrBcc, texts.bcc, header.fieldCharset);
  message.readMimeField("subject", header.hdrSubject, texts.subject, header.subjectCharset);
  if (!header.hdrSubject.empty() && !texts.subject.length()) {  // a copy, since it will be repaired
    texts.subject.add(header.hdrSubject);
    header.hdrSubject = texts.subject.block();
  }
  cleanSubjectTag(header.hdrSubject);
  header.hdrSubject = rightTrimmedRaw(header.hdrSubject);
  // Of repeated Date and Message-ID fields the last one counts, while a repeated Subject gives its
  // first: "Date: 1" and "Date: 2" give 2.
  message.readLastHeaderField("date", header.hdrDate);
  header.hdrDate = PlainDate(header.hdrDate, texts.date);
  readAddresses("reply-to", header.hdrReplyTo, texts.replyTo, header.fieldCharset);
  readAddresses("return-path", header.hdrReturnPath, texts.returnPath, header.fieldCharset);
  message.readMimeField("x-mailer", header.hdrMailer, texts.mailer, header.fieldCharset);
  readAddresses("sender", header.hdrSender, texts.sender, header.fieldCharset);
  message.readLastHeaderField("message-id", header.hdrMessageId);
  message.readHeaderField("content-type", header.hdrContentType);
  message.readHeaderField("user-agent", header.hdrUserAgent);
  message.readHeaderField("thread-index", header.hdrThreadIndex);
  message.readHeaderField("x-mimeole", header.hdrMimeOle);
  message.readHeaderField("x-msmail-priority", header.hdrMsMailPriority);
  // Sender takes precedence. Both use the buffer texts.sender, which is free for X-Sender only
  // while Sender is empty.
  if (header.hdrSender.empty())
    readAddresses("x-sender", header.hdrSender, texts.sender, header.fieldCharset);
}

// Fields that the dictionary takes from headers: "SmtpFrom:X-Envelope-From,Return-Path".
void defineFieldsFromHeaders(const TQXMSG& message, HostFacts& host, STR& hdr) {
  for (const TQKLINE& line : message.dico->lines(message.dico->sectionByName("RegexFieldByHeader"))) {
    TBLOCK names = message.dico->lineText(line);
    // Moves `names` behind the colon: "SmtpFrom:X-Envelope-From,Return-Path" gives the field
    // SmtpFrom and leaves "X-Envelope-From,Return-Path".
    TBLOCK field = TBLOCK::BlockBeforeChar(names, ':', true);
    defineRegexFieldsFromHeader(message, host, hdr, HSTUFF::getRegexField(field), names);
  }
}

// Collects the Received values, and counts what tells a mailing list.
void noteHeaderLines(const TQXMSG& message, HeaderFacts& header, RelayFacts& relays) {
  constexpr std::string_view name = "received:";
  const TQKSECTION* const listMarks = message.dico->sectionByName("HdrMailingList");
  int64_t points = 0;
  for (TBLOCK line : message.msg.headerLines) {
    if (syntax::beginsWith(line, name.data())) {
      // From here on `line` is the bare value, so the list marks below see it without its name:
      // "^from list" fits "Received: from list". An empty value is still appended and counted. A
      // name with a space before its colon isn't recognised.
      line = rightTrimmedRaw(line.from(name.size()).leftTrimmed()).unquoted();
      relays.receivedValues.append(line);
      ++relays.receivedCount;
    }
    if (const TQKLINE* const mark = message.dico->compareRegex(listMarks, line)) points += mark->score;
  }
  // Scores may be negative and lines many, so the sum is kept in 64 bits and limited only at the
  // end.
  header.mailingListScore = saturated(points);
}

void parseMailboxes(const TQXMSG& message, MailboxFacts& mailboxes) {
  const struct {
    TBLOCK text;
    TMAILBOX& box;
  } senders[] = {{message.header.hdrFrom, mailboxes.fromMailbox},
                 {message.header.hdrReplyTo, mailboxes.replyToMailbox},
                 {message.header.hdrReturnPath, mailboxes.returnPathMailbox},
                 {message.header.hdrSender, mailboxes.senderMailbox}};
  for (const auto& [text, box] : senders) {
    box = ParseMailBox(text, &message.dico.index());
    // An address that differs from an earlier one only in case isn't listed again, so emails
    // starts with From and keeps the order of the table.
    mailboxes.emails.addName(box.address);
  }

  const TBLOCK from = message.header.hdrFrom;
  TBLOCKVECT fields;
  message.msg.findHeaderValues(toBlock("From"), fields);
  // Further senders need a second From field or a second "@" in the first one; other mail is
  // spared the parsing below.
  if (fields.count() < 2 && std::ranges::count(from, '@') < 2) return;
  TMAILBOXVECT all;
  ParseEmailAddresses(from, all, &message.dico.index());
  for (uint32_t i = 1; i < fields.count(); ++i) ParseEmailAddresses(fields[i], all, &message.dico.index());
  for (const TMAILBOX& box : all) {
    if (box.address.empty() || syntax::isSame(box.address, mailboxes.fromMailbox.address)) continue;
    if (mailboxes.otherSenders.count() == ScanLimits::otherSenders) break;
    mailboxes.otherSenders.add(box);
    // The address is taken from the stored mailbox, because `all` ends with this function.
    mailboxes.emails.addName(mailboxes.otherSenders.get(mailboxes.otherSenders.count() - 1).address);
  }
}

// What earlier scans wrote into the header. Anyone can write such a header, so the dictionary must allow it.
void readEarlierCauses(const TQXMSG& message, HeaderFacts& header, HostFacts& host, STR& hdr) {
  constexpr struct {
    int field;
    const char* key;
  } handedOn[] = {
      {regexField("Hdr"), "Hdr"}, {regexField("Param"), "Param"}, {regexField("ClusterSize"), "ClusterSize"}};
  for (uint32_t i = 0; i < message.msg.headerLines.count(); ++i) {
    const int64_t start = syntax::find(message.msg.headerLines[i], EncryptedOstrelHeader);
    if (start < 0) continue;
    // Appended before decoding, so a cause that decodes to nothing counts towards the limit as
    // well.
    STR& text = header.headerSpamCause.append(STR());
    QMSpamCause::Uncrypt(causeCode(message.msg.headerLines.all(), i, static_cast<uint32_t>(start)).block(),
                         text);
    for (const auto& [field, key] : handedOn)
      defineRegexFieldsFromSpamCause(host, hdr, field, text.block(), toBlock(key));
    // Only the first cause may give a profile, and only if the message has the parameter
    // autoprofile.
    if (header.headerSpamCause.count() == 1 && message.hasParam("autoprofile"))
      addProfile(host.profiles, profileOf(text.block()).c_str());
    if (header.headerSpamCause.count() == ScanLimits::earlierCauses) break;
  }
  constexpr size_t letters = 6;  // behind "@"; only the body's stage adds another
  // "DFS@1234567890" has its "@" at 3 and is cut to 3 + 1 + 6 = 10 characters, "DFS@123456". The
  // min keeps resize from lengthening a shorter one.
  if (const size_t at = hdr.find('@'); at != STR::npos) hdr.resize(std::min(hdr.size(), at + 1 + letters));
}

// Ids under which senders and recipients are counted, without their addresses.
void identifySender(const HostFacts& host, MailboxFacts& mailboxes) {
  uint8_t code[255];
  const uint32_t length =
      TBLOCK::BlockBase64(mailboxes.firstRecipient.address, {sizeof code, code}, false, nullptr, ' ');
  // Stays empty for an address whose code doesn't fit into the 255 bytes, as with 196 characters,
  // which need 262.
  mailboxes.recipientBase64 = STR(TBLOCK{length, code});

  if (!mailboxes.fromMailbox.domain.empty() && host.smtpIp.all(bitDigit | bitDot) &&
      std::ranges::count(host.smtpIp, '.') == 3) {
    mailboxes.senderPattern = STR(mailboxes.fromMailbox.domain) + '@';
    mailboxes.senderPattern.add(host.smtpIp.first(static_cast<uint32_t>(host.smtpIp.view().rfind('.'))));
  }
  // The name that the sender logged in with wins over the envelope's address. If both are empty
  // there is no id, rather than the digest of an empty text.
  if (const TBLOCK user = host.smtpAuthUser.empty() ? host.smtpFrom : host.smtpAuthUser; !user.empty())
    mailboxes.fromUserId = MD5::hex(user);
  for (const TBLOCK recipient : host.smtpTo) mailboxes.toUserId.append(STR(MD5::hex(recipient)));
}
