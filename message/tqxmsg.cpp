// The life cycle of the message object and what the host sets for a scan.
#include "message/tqxmsg.h"

#include <type_traits>

#include "core/spamcause.h"

namespace {

constexpr char productHeader[] = "Ostrel ";
constexpr auto codedHeader = CRP2::coded(productHeader);

// Makes each value as new; buffers keep their memory.
template <class... Values>
void renew(Values&... values) {
  const auto renewOne = [](auto& value) {
    if constexpr (requires { value.clear(); })
      value.clear();
    else if constexpr (requires { requires std::is_void_v<decltype(value.empty())>; })
      value.empty();
    else
      value = {};
  };
  (renewOne(values), ...);
}

}  // namespace

const TBLOCK OstrelHeader = toBlock(productHeader);
const TBLOCK EncryptedOstrelHeader = toBlock({codedHeader.data(), codedHeader.size()});

TQXMSG::TQXMSG() = default;
TQXMSG::~TQXMSG() = default;

void TQXMSG::Init(const REGEXPOOL* patterns, std::shared_ptr<const HSTUFF> index,
                  const QxConfig* configuration, bool onlyHeader, int32_t level) {
  if (!receivedWare || pool != patterns) receivedWare = std::make_unique<RECEIVEDWARE>(patterns);
  pool = mimeOleBound.pool = inReplyToId.pool = messageIdValue.pool = patterns;
  contextIndex = patterns ? index.get() : nullptr;
  setDictionary(std::move(index));
  config = configuration;
  headerOnly = onlyHeader;
  embedLevel = level;
  clear();
}

void TQXMSG::setDictionary(std::shared_ptr<const HSTUFF> index) {
  ruleFilter.open();
  ruleState = nullptr;  // it is of the old one
  dico.Init(std::move(index), pool);
  dicoVersion.clear();
  dico->getVersion(dicoVersion);
}

void TQXMSG::clear() {
  ruleFilter.open();
  headerParsed = bodyParsed = true;  // some facts of both are set without a parse
  clearBody();
  clearHeader();
  renew(msgBuffer, msg);
  renew(bodyAntiBayes, subjectAntiBayes, messageCut, fullCheck, headerFilterDone, pdfEnabled, officeEnabled,
        lshEnabled, bodyAntiBayesState, subjectAntiBayesState, notificationHint, embeddedScans);
  bailout = 300;
  renew(ruleText, params, paramsExtra, profiles, fileName, clusterSize, paramBuffer);
  renew(source, paramText, analysed, param, profil, regexFieldValues, ruleState, ruleValues, openSections);
  dico.clearcounts();
  renew(virusName, score, spamState, cause, causeSaved, subtotalSelect, subtotalA, subtotalB);
}

void TQXMSG::clearHeader() {
  if (!headerParsed) return;
  renew(rcvdTopDate, rcvdFirstValidDate, hdrDateParsed, rcvdDate, rcvdTop, labo, rcvd, received);
  renew(headerParsed, idFromMta, hdrFieldCount, recipFlags, mailingListScore, dateList);
  renew(hdr, rawHdr, sortHdr, adnTab, adnThid, adnById, adnBound, adnId, adnRecip, adnRcvdFrom, adnRcvdBy,
        adnRcvdWith, adnSubject, alphaAlias, alphaSubject, fromUserId, senderPattern, recipientBase64);
  renew(fromDecoded, toDecoded, ccDecoded, bccDecoded, subjectDecoded, replyToDecoded, returnPathDecoded,
        senderDecoded, mailerDecoded);
  renew(headerSpamCause, ipv6Texts, toUserId, wordGroup);
  renew(hdrFor, hdrFrom, hdrTo, hdrCc, hdrBcc, hdrSubject, hdrReplyTo, hdrReturnPath, hdrMailer, hdrMessageId,
        hdrSender, hdrDate, hdrContentType, hdrBoundary, hdrThreadIndex, hdrUserAgent, hdrMimeOle,
        hdrMsMailPriority);
  renew(originIp, smtpIp, smtpHelo, smtpFrom, smtpAuthUser, emails, ip, smtpTo, receivedValues);
  renew(subjectCharset, fromCharset, receivedTime);
  renew(fromMailbox, replyToMailbox, returnPathMailbox, senderMailbox, firstRecipient, recipients);
  renew(mimeOleBound, inReplyToId, messageIdValue, threadIndex);
}

void TQXMSG::clearBody() {
  if (!bodyParsed) return;
  renew(bodyParsed, answersRemoved, isHtml, emptyBody, receivedCount);
  renew(domain, imgDomain, attachDomain, cid, phones);
  renew(bodyCounter, footersRemoved, linkCounter, htmlCounter, lineCount, answerPos, highCharCount);
  renew(adnParts, adnText, tags, adnCharCounts, counts, adnDates, adnFrom, adnHtml, adnLines, bodyScratch,
        adnSize, adnTagParam, charCounts, domainPattern, firstLineText, lastLineText, imgSize, imgWeight,
        prevLineText, lineWords, linkTags, loSeHa, qxPattern);
  renew(bodyBuffer, tokens, adnCid, adnAttach, adnFilename, adnUrl2, adnUrl, alphaFilename, answerSep,
        attachEmailTexts, attachEmailDomain, attachHash, attachUrl, emailDomain, imgLink, imgScratch,
        msofMacro, protoDomain, urlScratch, attachText, wordGroup);
  renew(content, firstLine, lastLine, prevLine);
  renew(attachEmail, lines, words, subjectWords, aliasWords, imgEx, urlEx, sender, tld, unsubDomain,
        unsubText, unsub, unsubHeaderUrl, unsubEmail, qxgniUrl, qxgniImg);
  renew(textCharset, fieldCharset, htmlContext, textContext, links, linksInUse, attachMailboxes,
        emailMailboxes);
}

void TQXMSG::setProfileInfo(int32_t threshold, const char* profile) {
  if (threshold > 99) bailout = threshold;
  if (!profile || !*profile) return;
  if (!profiles.empty()) profiles += ',';
  profiles += profile;
}

void TQXMSG::setParams(const char* text) {
  params = text;
  paramsExtra.clear();
}

void TQXMSG::getQXVersion(STR& text) const {
  text = STR(OstrelHeader);
  dico->getVersion(text);
  text += " AS+AV+AP";
  if (dico.empty())
    text += " (No Dictionnary)";
  else if (dico.shared().get() != contextIndex)
    text += " (No SpeedupContext)";
  text += " Profile: ";
  text += profiles.empty() ? "<none>" : profiles.c_str();
  text += "; Bailout: " + (fullCheck ? std::string("N/A") : std::to_string(bailout));
}
