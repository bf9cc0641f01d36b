// The header of a message, turned into facts stage by stage. No stage judges anything.
#include <algorithm>
#include <limits>

#include "core/enclosed.h"
#include "core/md5.h"
#include "core/scanlimits.h"
#include "core/spamcause.h"
#include "dictionary/regexfields.h"
#include "message/tqxmsg.h"

namespace {

STR md5Text(TBLOCK text) {
  MD5 digest;
  digest.add(text);
  digest.finalize();
  return digest.toString();
}

// The code of an earlier scan's cause that begins at `start` in a line. When the line's name ends in "-1" it
// goes on in the next lines, whose names end in "-2", "-3" and so on.
STR causeCode(const TBLOCKVECT& lines, uint32_t line, uint32_t start) {
  STR text(lines[line].from(start));
  TBLOCK rest = lines[line];
  const TBLOCK name = TBLOCK::BlockBeforeChar(rest, ':', true);
  if (name.view().ends_with("-1")) {
    const TBLOCK prefix = name.first(name.len - 1);
    for (int32_t number = 2;; ++number) {
      TBLOCK value = lines[++line];
      if (value.empty() || !TBLOCK::EqualFolded(value.first(prefix.len), prefix) ||
          TBLOCK::BlockToInt(value.from(prefix.len)) != number)
        break;
      TBLOCK::BlockBeforeChar(value, ':');
      text.add(value);
    }
  }
  std::erase_if(text, [](char c) { return BitChars[static_cast<uint8_t>(c)] & bitWhiteSpace; });
  text.resize(std::min(text.size(), text.find_first_not_of("abcdefghijklmnopqrstuvwxyz")));
  return text;
}

// The profile that an earlier scan ran with, as its cause tells it. Control bytes would end up in ours.
STR profileOf(TBLOCK causeText) {
  constexpr std::string_view label = "Profile: ";
  const int64_t at = TBLOCK::FindFolded(causeText, toBlock(label));
  if (at < 0) return {};
  TBLOCK rest = causeText.from(static_cast<uint32_t>(at + label.size()));
  STR profile(TBLOCK::BlockBeforeChar(rest, ';'));
  std::erase_if(profile, [](char c) { return static_cast<uint8_t>(c) < ' ' || c == 0x7F; });
  return profile;
}

}  // namespace

void TQXMSG::parseHeader() {
  if (header.parsed) return;
  header.parsed = true;
  msg.parseHeader(input.analysed);
  header.hdrFieldCount = 0;
  readHeaderValues();
  defineFieldsFromHeaders();
  noteHeaderLines();
  parseReceivedFields();
  parseDates();
  parseMailboxes();

  header.hdrMessageId = Unenclosed(header.hdrMessageId, '<', '>');
  header.hdrBoundary = getHeaderFieldParam("Content-type", "Boundary");
  ids.mimeOleBound.parse(header.hdrBoundary, header.hdrDateParsed, header.hdrDateParsed.zoneSeconds);
  ids.messageIdValue.parse(header.hdrMessageId, header.hdrDateParsed);
  relays.idFromMta = checkIdFromMTA();
  ids.threadIndex.parse(header.hdrThreadIndex, header.hdrDateParsed);

  getAdnFromBlock(regexField("AdnFrom"), header.hdrFrom, shapes.adnFrom);
  getAdnFromBlock(regexField("AdnThid"), header.hdrThreadIndex, shapes.adnThid);
  getAdnFromBlock(regexField("AdnBound"), header.hdrBoundary, shapes.adnBound);
  getAdnFromBlock(regexField("AdnId"), header.hdrMessageId, shapes.adnId);
  buildHeaderAdn(shapes.hdr);
  shapes.rawHdr = shapes.hdr;
  getTabAdn(shapes.adnTab);
  buildRecipAdn();
  mailboxes.firstRecipient = mailboxes.recipients.get(0);
  if (TBLOCK id; readHeaderField("In-Reply-To", id)) ids.inReplyToId.parse(id, header.hdrDateParsed);
  getAlphaFromBlock(regexField("AlphaSubject"), header.hdrSubject, shapes.alphaSubject);
  if (dico->asksAbout({regexField("AlphaAlias")}))
    getAlphaFromBlock(regexField("AlphaAlias"), mailboxes.fromMailbox.name, shapes.alphaAlias);

  buildProfils();
  if (rules.hold("HeaderSpamCause")) readEarlierCauses();
  sortHeaderShape();
  identifySender();
  buildProfils();
}

void TQXMSG::readHeaderValues() {
  readMimeFieldWithCharset("from", header.hdrFrom, header.fromDecoded, header.fromCharset);
  readMimeField("to", header.hdrTo, header.toDecoded);
  readMimeField("cc", header.hdrCc, header.ccDecoded);
  readMimeField("bcc", header.hdrBcc, header.bccDecoded);
  readSubjectField(header.hdrSubject, header.subjectDecoded);
  readLastHeaderField("date", header.hdrDate);
  readMimeField("reply-to", header.hdrReplyTo, header.replyToDecoded);
  readMimeField("return-path", header.hdrReturnPath, header.returnPathDecoded);
  readMimeField("x-mailer", header.hdrMailer, header.mailerDecoded);
  readMimeField("sender", header.hdrSender, header.senderDecoded);
  readLastHeaderField("message-id", header.hdrMessageId);
  readHeaderField("content-type", header.hdrContentType);
  readHeaderField("user-agent", header.hdrUserAgent);
  readHeaderField("thread-index", header.hdrThreadIndex);
  readHeaderField("x-mimeole", header.hdrMimeOle);
  readHeaderField("x-msmail-priority", header.hdrMsMailPriority);
  if (header.hdrSender.empty()) readMimeField("x-sender", header.hdrSender, header.senderDecoded);
}

void TQXMSG::readSubjectField(TBLOCK& subject, BLOCK& buffer) {
  readMimeFieldWithCharset("subject", subject, buffer, header.subjectCharset);
  cleanSubjectTag(subject);
  subject = subject.rightTrimmed();
  getAdnFromBlock(regexField("AdnSubject"), subject, shapes.adnSubject);
  shapes.adnSubject.noTrailSpace();
}

// Fields that the dictionary takes from headers: "SmtpFrom:X-Envelope-From,Return-Path".
void TQXMSG::defineFieldsFromHeaders() {
  for (const TQKLINE& line : dico->lines(dico->sectionByName("RegexFieldByHeader"))) {
    TBLOCK names = dico->lineText(line);
    TBLOCK field = TBLOCK::BlockBeforeChar(names, ':', true);
    defineRegexFieldsFromHeader(HSTUFF::getRegexField(field), names);
  }
}

// Collects the Received values, and counts what tells a mailing list.
void TQXMSG::noteHeaderLines() {
  constexpr std::string_view name = "received:";
  const TQKSECTION* const listMarks = dico->sectionByName("HdrMailingList");
  int64_t points = 0;
  for (TBLOCK line : msg.headerLines) {
    if (TBLOCK::IsBlockPrefixedByStr(line, name.data())) {
      line = line.from(name.size()).trimmed().unquoted();
      relays.receivedValues.append(line);
      ++relays.receivedCount;
    }
    if (const TQKLINE* const mark = dico->compareRegex(listMarks, line)) points += mark->score;
  }
  using Limits = std::numeric_limits<int32_t>;
  header.mailingListScore = static_cast<int32_t>(std::clamp<int64_t>(points, Limits::min(), Limits::max()));
}

void TQXMSG::parseMailboxes() {
  const struct {
    TBLOCK text;
    TMAILBOX& box;
  } senders[] = {{header.hdrFrom, mailboxes.fromMailbox},
                 {header.hdrReplyTo, mailboxes.replyToMailbox},
                 {header.hdrReturnPath, mailboxes.returnPathMailbox},
                 {header.hdrSender, mailboxes.senderMailbox}};
  for (const auto& [text, box] : senders) {
    box = ParseMailBox(text, &dico.index());
    mailboxes.emails.addUnique(box.address);
  }
}

// What earlier scans wrote into the header. Anyone can write such a header, so the dictionary must allow it.
void TQXMSG::readEarlierCauses() {
  constexpr struct {
    int field;
    const char* key;
  } handedOn[] = {
      {regexField("Hdr"), "Hdr"}, {regexField("Param"), "Param"}, {regexField("ClusterSize"), "ClusterSize"}};
  for (uint32_t i = 0; i < msg.headerLines.count(); ++i) {
    const int64_t start = TBLOCK::FindFolded(msg.headerLines[i], EncryptedOstrelHeader);
    if (start < 0) continue;
    STR& text = header.headerSpamCause.append(STR());
    QMSpamCause::Uncrypt(causeCode(msg.headerLines, i, static_cast<uint32_t>(start)).block(), text);
    for (const auto& [field, key] : handedOn)
      defineRegexFieldsFromSpamCause(field, text.block(), toBlock(key));
    if (header.headerSpamCause.count() == 1 && hasParam("autoprofile"))
      setProfileInfo(0, profileOf(text.block()).c_str());
    if (header.headerSpamCause.count() == ScanLimits::earlierCauses) break;
  }
  constexpr size_t letters = 6;  // behind "@"; only the body's stage adds another
  if (const size_t at = shapes.hdr.find('@'); at != STR::npos)
    shapes.hdr.resize(std::min(shapes.hdr.size(), at + 1 + letters));
}

// Ids under which senders and recipients are counted, without their addresses.
void TQXMSG::identifySender() {
  uint8_t code[255];
  const uint32_t length =
      TBLOCK::BlockBase64(mailboxes.firstRecipient.address, {sizeof code, code}, false, nullptr, ' ');
  mailboxes.recipientBase64 = STR(TBLOCK{length, code});

  if (!mailboxes.fromMailbox.domain.empty() && host.smtpIp.all(bitDigit | bitDot) &&
      std::ranges::count(host.smtpIp, '.') == 3) {
    mailboxes.senderPattern = STR(mailboxes.fromMailbox.domain) + '@';
    mailboxes.senderPattern.add(host.smtpIp.first(static_cast<uint32_t>(host.smtpIp.view().rfind('.'))));
  }
  if (const TBLOCK user = host.smtpAuthUser.empty() ? host.smtpFrom : host.smtpAuthUser; !user.empty())
    mailboxes.fromUserId = md5Text(user);
  for (const TBLOCK recipient : host.smtpTo) mailboxes.toUserId.append(md5Text(recipient));
}
