// The facts of a message by the numbers of their fields, as rules ask for them.
#include <algorithm>
#include <cstdio>
#include <functional>

#include "core/runs.h"
#include "dictionary/regexfields.h"
#include "message/tqxmsg.h"

namespace {

using Reader = void (*)(TQXMSG& message, TBLOCK header, TBLOCKVECT& out);

// A text that is missing gives no value; a view that is there gives one even when it is empty.
void give(TBLOCK value, TBLOCKVECT& out) {
  if (value.ptr) out.append(value);
}
void give(const STR& value, TBLOCKVECT& out) {
  if (!value.empty()) out.append(value.block());
}
void give(const TBLOCKVECT& values, TBLOCKVECT& out) {
  for (const TBLOCK value : values) out.append(value);
}
void give(const STRVECT& values, TBLOCKVECT& out) {
  for (const STR& value : values) out.append(value.block());
}

// A member of the message, a member of that, and so on; functions without arguments too.
template <auto member, auto... inner>
decltype(auto) reach(auto& from) {
  if constexpr (sizeof...(inner))
    return reach<inner...>(std::invoke(member, from));
  else
    return std::invoke(member, from);
}
template <auto... path>
constexpr Reader fact = [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) { give(reach<path...>(message), out); };

// The same, but an empty text gives no value.
template <auto... path>
constexpr Reader filledFact = [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  if (const TBLOCK value = reach<path...>(message); !value.empty()) out.append(value);
};

// A string that is a value even when it is empty.
template <auto member>
constexpr Reader always =
    [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) { out.append((message.*member).block()); };

template <auto record, auto part>
constexpr Reader relay = [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  if (message.*record) give(message.*record->*part, out);
};
template <auto record>
constexpr Reader relayShape = [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  if (message.*record) out.append(message.relayShape(*(message.*record)));
};

enum Which { every, filled };

template <auto part, Which which = every, uint32_t protocols = ~0u>
constexpr Reader ofLinks = [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  if (!message.linksInUse) return;
  for (const TLINKITEM& link : *message.linksInUse)
    if (link.url.protocol & protocols && (which == every || !(link.url.*part).empty()))
      out.append(link.url.*part);
};

template <auto part, Which which = filled, uint32_t protocols = ~0u>
constexpr Reader ofImages = [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  for (const TIMGITEM& item : message.htmlContext.images)
    if (item.image.protocol & protocols && (which == every || !(item.image.*part).empty()))
      out.append(item.image.*part);
};

void linkTexts(TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  if (!message.linksInUse) return;
  for (const TLINKITEM& link : *message.linksInUse)
    for (const TBLOCK text : link.texts) out.addUnique(text, true);
}

// Web addresses without their scheme, but for those of https.
void plainLinks(TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  if (!message.linksInUse) return;
  constexpr std::string_view scheme = "http://";
  for (const TLINKITEM& link : *message.linksInUse) {
    if (link.url.protocol != upNone && link.url.protocol != upHttp) continue;
    const bool named = TBLOCK::IsBlockPrefixedByStr(link.url.url, scheme.data());
    out.append(named ? link.url.url.from(scheme.size()) : link.url.url);
  }
}

bool isMainPart(const TQXMSG& message, const BLOCKPART* part) {
  return part == message.msg.textPart || part == message.msg.htmlPart;
}

// Header fields by name: of the message, or with a prefix of its parts.
void headerFields(TQXMSG& message, TBLOCK name, TBLOCKVECT& out) {
  const auto begins = [name](const char* prefix) { return TBLOCK::IsBlockPrefixedByStr(name, prefix); };
  const BLOCKMSG& msg = message.msg;
  if (msg.textPart && begins("text-")) return msg.textPart->findHeaderValues(name.from(5), out);
  if (msg.htmlPart && begins("html-")) return msg.htmlPart->findHeaderValues(name.from(5), out);
  if (begins("other-")) {
    for (const BLOCKPART* part : msg.parts)
      if (!isMainPart(message, part)) part->findHeaderValues(name.from(6), out);
  } else if (begins("all-")) {
    msg.findHeaderValues(name.from(4), out);
    for (const BLOCKPART* part : msg.parts) part->findHeaderValues(name.from(4), out);
  } else {
    msg.findHeaderValues(name, out);
  }
}

void tableKeys(const HASHTAB& table, TBLOCKVECT& out) {
  for (int32_t i = table.first(); i >= 0; table.next(i)) out.append(table.getBlock(i));
}

void charsets(TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  give(message.subjectCharset.name, out);
  give(message.msg.charset.name, out);
  for (const BLOCKPART* part : {message.msg.textPart, message.msg.htmlPart})
    if (part) give(part->charset.name, out);
  give(message.htmlContext.charset.name, out);
}

TBLOCK userOf(TBLOCK address) {
  return cutBefore(address, [](uint8_t c) { return c == '@'; });
}

// Capitalised words of three letters and more in the user name of the sender.
void addressWords(TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  const auto isCapital = [](uint8_t c) { return c >= 'A' && c <= 'Z'; };
  const auto isSmall = [](uint8_t c) { return c >= 'a' && c <= 'z'; };
  TBLOCK rest = userOf(message.fromMailbox.address);
  while (cutBefore(rest, isCapital), !rest.empty()) {
    const TBLOCK word = rest;
    rest.advance(1);
    const uint32_t small = cutBefore(rest, [=](uint8_t c) { return !isSmall(c); }).len;
    if (small >= 2) out.append(word.first(small + 1));
  }
}

void attachmentExtensions(TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  for (const BLOCKPART* part : message.msg.parts) {
    if (isMainPart(message, part) || part->extension.empty()) continue;
    if (part->memberExtensions.count())
      give(part->memberExtensions, out);
    else
      out.append(part->extension);
  }
}

void spamState(TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  std::snprintf(message.spamStateText, sizeof message.spamStateText, "%d", message.spamState);
  out.append(toBlock(message.spamStateText));
}

void score(TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  std::snprintf(message.scoreText, sizeof message.scoreText, "%.4d;%.4d;%.4d", message.score,
                message.subtotalA, message.subtotalB);
  out.append(toBlock(message.scoreText));
}

// By number; the names are there to be read and checked. Without a reader: fields of the past.
constexpr struct {
  std::string_view name;
  Reader read;
} fields[] = {
    {"Hdr", always<&TQXMSG::hdr>},
    {"From", fact<&TQXMSG::hdrFrom>},
    {"FromDom", fact<&TQXMSG::fromMailbox, &TMAILBOX::domain>},
    {"Domain", fact<&TQXMSG::domain>},
    {"Ip", fact<&TQXMSG::ip>},
    {"Phone",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       for (const BLOCKPHONE& phone : message.phones.numbers) out.append(phone.digits.block());
     }},
    {"Emails", fact<&TQXMSG::emails>},
    {"Id", fact<&TQXMSG::hdrMessageId>},
    {"Bound", fact<&TQXMSG::hdrBoundary>},
    {"Cid", [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) { tableKeys(message.cid, out); }},
    {"Subject", fact<&TQXMSG::hdrSubject>},
    {"Html", filledFact<&TQXMSG::htmlContext, &THTMLCONTEXT::tagPattern, &TAGPATTERN::block>},
    {"Table", filledFact<&TQXMSG::htmlContext, &THTMLCONTEXT::shortPattern, &TAGPATTERN::block>},
    {"Class", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::classes>},
    {"Name", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::names>},
    {"Generator",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       give(message.htmlContext.metaValues[hmGenerator], out);
     }},
    {"AdnFrom", fact<&TQXMSG::adnFrom>},
    {"Charset", charsets},
    {"Content", fact<&TQXMSG::content>},
    {"FirstLine", fact<&TQXMSG::firstLine>},
    {"LastLine", fact<&TQXMSG::lastLine>},
    {"@Hdr", headerFields},
    {"Lang", nullptr},
    {"Mailer", fact<&TQXMSG::hdrMailer>},
    {"ContentType", fact<&TQXMSG::hdrContentType>},
    {"MimeType", fact<&TQXMSG::msg, &BLOCKMSG::mimeType>},
    {"Multipart", fact<&TQXMSG::msg, &BLOCKMSG::multipartSubtype>},
    {"Tags", fact<&TQXMSG::tags>},
    {"Host", ofLinks<&TBLOCKURL::host>},
    {"HttpHost", ofLinks<&TBLOCKURL::host, every, upHttp | upHttps>},
    {"List", nullptr},
    {"SpamState", spamState},
    {"SpamCause", filledFact<&TQXMSG::cause, &BLOCK::block>},
    {"Locu", nullptr},
    {"Filename",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       for (const BLOCKPART* part : message.msg.parts) give(part->fileName, out);
     }},
    {"Received", fact<&TQXMSG::receivedValues>},
    {"AdnRec",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       for (auto record = message.received.rbegin(); record != message.received.rend(); ++record)
         out.append(message.relayShape(*record));
     }},
    {"Rcvd", relay<&TQXMSG::rcvd, &BLOCKRECEIVED::source>},
    {"AdnRcvd", relayShape<&TQXMSG::rcvd>},
    {"Labo", relay<&TQXMSG::labo, &BLOCKRECEIVED::source>},
    {"AdnLabo", relayShape<&TQXMSG::labo>},
    {"AdnId", fact<&TQXMSG::adnId>},
    {"AdnCid", fact<&TQXMSG::adnCid>},
    {"AdnBound", fact<&TQXMSG::adnBound>},
    {"AdnHtml", fact<&TQXMSG::adnHtml>},
    {"AdnTable",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       const TBLOCK start = message.htmlContext.shortPattern.block().first(50);
       if (!start.empty()) out.append(start);
     }},
    {"AdnText", fact<&TQXMSG::adnText>},
    {"Unsub", fact<&TQXMSG::unsub>},
    {"Thid", fact<&TQXMSG::hdrThreadIndex>},
    {"AdnThid", fact<&TQXMSG::adnThid>},
    {"ById", relay<&TQXMSG::rcvd, &BLOCKRECEIVED::idPart>},
    {"AdnById", fact<&TQXMSG::adnById>},
    {"Addr", fact<&TQXMSG::fromMailbox, &TMAILBOX::address>},
    {"Alias", fact<&TQXMSG::fromMailbox, &TMAILBOX::name>},
    {"User",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) { give(userOf(message.fromMailbox.address), out); }},
    {"UrlParam", ofLinks<&TBLOCKURL::query, filled>},
    {"Comments", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::comments>},
    {"Date", fact<&TQXMSG::hdrDate>},
    {"Agent", fact<&TQXMSG::hdrUserAgent>},
    {"To", fact<&TQXMSG::hdrTo>},
    {"AdnRecip", fact<&TQXMSG::adnRecip>},
    {"Counts", fact<&TQXMSG::counts>},
    {"AddrWords", addressWords},
    {"HtmlTags", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::tags>},
    {"Replyto", fact<&TQXMSG::hdrReplyTo>},
    {"Encoding", fact<&TQXMSG::msg, &BLOCKMSG::contentTransferEncoding>},
    {"ImgSize", fact<&TQXMSG::imgSize>},
    {"BadTag",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) { tableKeys(message.htmlContext.badTags, out); }},
    {"AdnFilename", fact<&TQXMSG::adnFilename>},
    {"TagParam", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::tagParamValues>},
    {"AdnTagParam", fact<&TQXMSG::adnTagParam>},
    {"AdnSubject", fact<&TQXMSG::adnSubject>},
    {"Ole", fact<&TQXMSG::hdrMimeOle>},
    {"UrlPath", ofLinks<&TBLOCKURL::path, filled>},
    {"ImgPath", ofImages<&TBLOCKURL::path>},
    {"RcvdFrom", relay<&TQXMSG::rcvd, &BLOCKRECEIVED::fromPart>},
    {"AdnRcvdFrom", fact<&TQXMSG::adnRcvdFrom>},
    {"RcvdBy", relay<&TQXMSG::rcvd, &BLOCKRECEIVED::byPart>},
    {"AdnRcvdBy", fact<&TQXMSG::adnRcvdBy>},
    {"RcvdWith", relay<&TQXMSG::rcvd, &BLOCKRECEIVED::withPart>},
    {"AdnRcvdWith", fact<&TQXMSG::adnRcvdWith>},
    {"Words",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       give(message.subjectWords, out);
       give(message.words, out);
     }},
    {"AdnDates", fact<&TQXMSG::adnDates>},
    {"AdnLines", fact<&TQXMSG::adnLines>},
    {"LineWords", fact<&TQXMSG::lineWords>},
    {"AdnTab", fact<&TQXMSG::adnTab>},
    {"CharCounts", fact<&TQXMSG::charCounts>},
    {"AdnCharCounts", fact<&TQXMSG::adnCharCounts>},
    {"Lines", fact<&TQXMSG::lines>},
    {"ImgWeight", fact<&TQXMSG::imgWeight>},
    {"Tokens", fact<&TQXMSG::tokens>},
    {"AttExt", attachmentExtensions},
    {"Linktext", linkTexts},
    {"Score", score},
    {"Cc", fact<&TQXMSG::hdrCc>},
    {"Invisible", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::invisibleTexts>},
    {"AdnParts", fact<&TQXMSG::adnParts>},
    {"For", fact<&TQXMSG::hdrFor>},
    {"Style", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::styleText>},
    {"AdnAttach", fact<&TQXMSG::adnAttach>},
    {"PartMimeType", fact<&TQXMSG::msg, &BLOCKMSG::mediaTypes>},
    {"LinkTags", fact<&TQXMSG::linkTags>},
    {"ImgFile", ofImages<&TBLOCKURL::file>},
    {"ImgLink", fact<&TQXMSG::imgLink>},
    {"Zip",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       for (const BLOCKPART* part : message.msg.parts) give(part->archiveListing, out);
     }},
    {"Profil", fact<&TQXMSG::profil>},
    {"Param", fact<&TQXMSG::param>},
    {"ImgDomain", fact<&TQXMSG::imgDomain>},
    {"UnsubText", fact<&TQXMSG::unsubText>},
    {"Sender", fact<&TQXMSG::sender>},
    {"AdnSize", fact<&TQXMSG::adnSize>},
    {"FromHost", fact<&TQXMSG::fromMailbox, &TMAILBOX::host>},
    {"SenderEmail", fact<&TQXMSG::hdrSender>},
    {"Title", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::title>},
    {"SmtpHelo", fact<&TQXMSG::smtpHelo>},
    {"SmtpFrom", fact<&TQXMSG::smtpFrom>},
    {"SmtpTo", fact<&TQXMSG::smtpTo>},
    {"AdnUrl", fact<&TQXMSG::adnUrl>},
    {"AdnUrl2", fact<&TQXMSG::adnUrl2>},
    {"AttachUrl", fact<&TQXMSG::attachUrl>},
    {"Url", ofLinks<&TBLOCKURL::url>},
    {"UrlEx", fact<&TQXMSG::urlEx>},
    {"Http", plainLinks},
    {"Img", ofImages<&TBLOCKURL::url, every, ~uint32_t{upCid}>},
    {"ImgEx", fact<&TQXMSG::imgEx>},
    {"QXPattern", fact<&TQXMSG::qxPattern>},
    {"Tld", fact<&TQXMSG::tld>},
    {"AnswerSep", fact<&TQXMSG::answerSep>},
    {"HeaderSpamCause", fact<&TQXMSG::headerSpamCause>},
    {"EmailMarkup", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::emailMarkup>},
    {"ClusterSize", fact<&TQXMSG::clusterSize>},
    {"ImgAlt", fact<&TQXMSG::htmlContext, &THTMLCONTEXT::titles>},
    {"Source", fact<&TQXMSG::source>},
    {"SourceText", fact<&TQXMSG::msg, &BLOCKMSG::getTextBlock>},
    {"SourceHtml", fact<&TQXMSG::msg, &BLOCKMSG::getHtmlBlock>},
    {"RawHdr", fact<&TQXMSG::rawHdr>},
    {"AttachHash", fact<&TQXMSG::attachHash>},
    {"UnsubDomain", fact<&TQXMSG::unsubDomain>},
    {"ProtoDomain", fact<&TQXMSG::protoDomain>},
    {"AttachEmail", fact<&TQXMSG::attachEmail>},
    {"AlphaSubject", always<&TQXMSG::alphaSubject>},
    {"AlphaAlias", always<&TQXMSG::alphaAlias>},
    {"QxgniUrl", fact<&TQXMSG::qxgniUrl>},
    {"QxgniImg", fact<&TQXMSG::qxgniImg>},
    {"AttachDomain", fact<&TQXMSG::attachDomain>},
    {"FromUserId", fact<&TQXMSG::fromUserId>},
    {"ToUserId", fact<&TQXMSG::toUserId>},
    {"EmailDomain", fact<&TQXMSG::emailDomain>},
    {"AttachEmailDomain", fact<&TQXMSG::attachEmailDomain>},
    {"WordGroup", fact<&TQXMSG::wordGroup>},
    {"SortHdr", always<&TQXMSG::sortHdr>},
    {"Version", always<&TQXMSG::dicoVersion>},
    {"UnsubHeaderUrl", fact<&TQXMSG::unsubHeaderUrl>},
    {"UnsubTextUrl",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       if (message.msg.textPart) give(message.textContext.unsubUrls, out);
     }},
    {"UnsubHtmlUrl",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       if (message.msg.htmlPart) give(message.htmlContext.unsubUrls, out);
     }},
    {"AttachText", fact<&TQXMSG::attachText>},
    {"SenderPattern", always<&TQXMSG::senderPattern>},
    {"SmtpIp", fact<&TQXMSG::smtpIp>},
    {"ImgHost", ofImages<&TBLOCKURL::host>},
    {"LoSeHa", fact<&TQXMSG::fingerprint>},
    {"DomainPattern", fact<&TQXMSG::domainPattern>},
    {"AlphaFilename", fact<&TQXMSG::alphaFilename>},
    {"UnsubEmail", fact<&TQXMSG::unsubEmail>},
    {"SmtpAuthUser",
     [](TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       if (!message.smtpAuthUser.empty()) give(TBLOCKVECT(message.smtpAuthUser, true, true), out);
     }},
    {"MSOFMacro", fact<&TQXMSG::msofMacro>},
};
static_assert(std::ranges::equal(fields, regexFieldNames, {}, [](const auto& field) { return field.name; }));

}  // namespace

void TQXMSG::setRegexFields(int id, TBLOCK header, TBLOCKVECT& out) {
  const uint32_t number = id < 0 ? 0u - static_cast<uint32_t>(id) : static_cast<uint32_t>(id);
  if (number && number <= std::size(fields) && fields[number - 1].read)
    fields[number - 1].read(*this, header, out);
}
