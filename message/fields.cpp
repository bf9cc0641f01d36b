// The facts of a message by the numbers of their fields, as rules ask for them.
#include <algorithm>

#include "core/compare.h"
#include "core/domainname.h"
#include "core/runs.h"
#include "dictionary/regexfields.h"
#include "message/stages.h"

namespace {

using Reader = void (*)(const TQXMSG& message, TBLOCK header, TBLOCKVECT& out);

// A text that is missing gives no value; a view that is there gives one even when it is empty.
void give(TBLOCK value, TBLOCKVECT& out) {
  if (value.ptr) out.append(value);
}
// An STR that is empty counts as absent here, since the test is on its content and not on a
// pointer. A text that must give a value even when it is empty goes through ALWAYS instead.
void give(const STR& value, TBLOCKVECT& out) {
  if (!value.empty()) out.append(value.block());
}
// A list is passed on as it is: the values "a", "" and "a" come out as three values, with the
// empty one and the repeated one kept.
void give(const TBLOCKVECT& values, TBLOCKVECT& out) {
  for (const TBLOCK value : values) out.append(value);
}
void give(const STRVECT& values, TBLOCKVECT& out) {
  for (const STR& value : values) out.append(value.block());
}

// The lambda captures nothing, so it converts to the plain function pointer that Reader is. Its
// parameters "message" and "out" are the names that the statements passed in can use; the header
// name stays unnamed, so a reader that needs it has to be written out as a function.
#define READER(...) [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) { __VA_ARGS__; }
// The path is pasted behind "message.", so it may be a member, a chain of members or a call. The
// type found there picks the overload of give, and with it what counts as no value.
#define FACT(path) READER(give(message.path, out))
// Of a name its beginning: patterns that look for one piece of it in another take long for more.
#define NAME(path) READER(give(message.path.first(4096), out))
// The cut counts characters and not addresses, so the last address of a very long list may be cut
// in two.
#define START_OF_LIST(path) READER(give(message.path.first(65536), out))  // more than a thousand recipients
#define ALWAYS(path) READER(out.append(message.path.block()))             // a string, even when it is empty
// The relay is a pointer that may be null, and then the field has no value. RELAY(rcvd, idPart)
// reads message.relays.rcvd->idPart, and give still drops a part that is missing.
#define RELAY(which, part) READER(if (message.relays.which) give(message.relays.which->part, out))
// The shape is appended without give, so no test for a missing or empty shape is made here; only
// the pointer to the relay decides.
#define RELAY_SHAPE(which) \
  READER(if (message.relays.which) out.append(message.relayShape(*message.relays.which)))

// With "filled", an address whose asked part is empty is left out; with "every", it adds an empty
// value. The default differs below: "every" for links, "filled" for images.
enum Which { every, filled };

template <auto part, Which which = every, uint32_t protocols = ~0u>
constexpr Reader ofLinks = [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  // The list in use is a pointer that stays null until a list has been chosen; until then fields
  // of links have no values.
  if (!message.links.linksInUse) return;
  for (const TLINKITEM& link : *message.links.linksInUse)
    if (link.url.protocol & protocols && (which == every || !(link.url.*part).empty()))
      out.append(link.url.*part);
};

// Works as ofLinks does, on the images of the HTML. For <img src="cid:one"> the path is empty, so
// ImgPath skips it, while ImgFile gives "one". Img asks for "every" but masks out upCid, so that
// image is missing there as well.
template <auto part, Which which = filled, uint32_t protocols = ~0u>
constexpr Reader ofImages = [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  for (const TIMGITEM& item : message.htmlContext.images)
    if (item.image.protocol & protocols && (which == every || !(item.image.*part).empty()))
      out.append(item.image.*part);
};

// Texts that differ only in case count as one, and the first spelling stays: "Here", "here",
// "there" gives "Here" and "there".
void linkTexts(const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  if (!message.links.linksInUse) return;
  for (const TLINKITEM& link : *message.links.linksInUse)
    for (const TBLOCK text : link.texts) out.addUnique(text, true);
}

// Web addresses without their scheme, but for those of https.
void plainLinks(const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  if (!message.links.linksInUse) return;
  // beginsWith gets a plain pointer, which works because a view of a whole literal still ends with
  // a zero. A view of a piece of text could not be handed over in this way.
  constexpr std::string_view scheme = "http://";
  for (const TLINKITEM& link : *message.links.linksInUse) {
    // The protocol is compared as a whole and not by mask, so https and mail addresses are
    // skipped, while addresses written without a scheme stay.
    if (link.url.protocol != upNone && link.url.protocol != upHttp) continue;
    const bool named = syntax::beginsWith(link.url.url, scheme.data());
    out.append(named ? link.url.url.from(scheme.size()) : link.url.url);
  }
}

// Header fields by name: of the message, or with a prefix of its parts.
void headerFields(const TQXMSG& message, TBLOCK name, TBLOCKVECT& out) {
  // The prefix is compared without regard to case, so "Text-x" works like "text-x". The hyphen
  // belongs to it: "all" alone is looked up as the name of a header.
  const auto begins = [name](const char* prefix) { return syntax::beginsWith(name, prefix); };
  const BLOCKMSG& msg = message.msg;
  // The part is tested before the prefix. When the message has no main text, "text-x" falls
  // through to the last branch and is looked up whole, as a header field of the message itself.
  if (msg.textPart && begins("text-")) return msg.textPart->findHeaderValues(name.from(5), out);
  if (msg.htmlPart && begins("html-")) return msg.htmlPart->findHeaderValues(name.from(5), out);
  if (begins("other-")) {
    // The main text and the main HTML have prefixes of their own, so they are passed over here.
    for (const BLOCKPART* part : msg.parts)
      if (!msg.isMain(part)) part->findHeaderValues(name.from(6), out);
  } else if (begins("all-")) {
    // The message's own header comes before those of its parts, and the parts follow in their
    // order in the message.
    msg.findHeaderValues(name.from(4), out);
    for (const BLOCKPART* part : msg.parts) part->findHeaderValues(name.from(4), out);
  } else {
    msg.findHeaderValues(name, out);
  }
}

// table.next moves the index itself, and a negative index ends the walk, so a table without
// entries adds nothing. The order is that of the table, not that of the message.
void tableKeys(const HASHTAB& table, TBLOCKVECT& out) {
  for (int32_t i = table.first(); i >= 0; table.next(i)) out.append(table.getBlock(i));
}

// Collects the names from the subject, the message, the two main parts and the HTML, in this
// order. Repeats stay: a plain message in utf-8 can give "utf-8" twice. The main parts may be
// null, hence the test in the loop.
void charsets(const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  give(message.header.subjectCharset.name, out);
  give(message.msg.charset.name, out);
  for (const BLOCKPART* part : {message.msg.textPart, message.msg.htmlPart})
    if (part) give(part->charset.name, out);
  give(message.htmlContext.charset.name, out);
}

// Capitalised words of three letters and more in the user name of the sender.
void addressWords(const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  const auto isCapital = [](uint8_t c) { return c >= 'A' && c <= 'Z'; };
  const auto isSmall = [](uint8_t c) { return c >= 'a' && c <= 'z'; };
  TBLOCK rest = UserOf(message.mailboxes.fromMailbox.address);
  // The comma operator cuts off all that stands before the next capital ahead of each test, so the
  // loop ends once no capital is left.
  while (cutBefore(rest, isCapital), !rest.empty()) {
    const TBLOCK word = rest;
    // Steps over the capital. Without this, a capital with no small letter behind it would be
    // found again in each round and the loop would not end.
    rest.advance(1);
    // Counts the small letters behind the capital. In "JohnSmithX", "J" has three and gives
    // "John", "S" has four and gives "Smith", and "X" has none and gives nothing. Any other
    // character ends a word, so "Bo2Abc" gives only "Abc".
    const uint32_t small = cutBefore(rest, [=](uint8_t c) { return !isSmall(c); }).len;
    if (small >= 2) out.append(word.first(small + 1));
  }
}

void attachmentExtensions(const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
  for (const BLOCKPART* part : message.msg.parts) {
    // A part without an extension of its own is skipped before its members are looked at, even if
    // it has some.
    if (message.msg.isMain(part) || part->extension.empty()) continue;
    // An archive is represented by what is in it: "b.zip" holding "a.js" gives "js" and not "zip".
    // Its own extension is used only when no member extensions are known.
    if (part->memberExtensions.count())
      give(part->memberExtensions, out);
    else
      out.append(part->extension);
  }
}

// By number; the names are there to be read and checked. Without a reader: fields of the past.
constexpr struct {
  std::string_view name;
  Reader read;
} fields[] = {
    {"Hdr", ALWAYS(hdr())},
    {"From", NAME(header.hdrFrom)},
    {"FromDom", NAME(mailboxes.fromMailbox.domain)},
    {"Domain", FACT(links.domain)},
    {"Ip", FACT(host.ip)},
    {"Phone",
     [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       // Numbers are given in the form the body's facts keep them: "+12025550123" in a text is
       // found as "2025550123".
       for (const BLOCKPHONE& phone : message.body.phones.numbers) out.append(phone.digits.block());
     }},
    {"Emails", FACT(emails())},
    {"Id", FACT(header.hdrMessageId)},
    {"Bound", FACT(header.hdrBoundary)},
    {"Cid", READER(tableKeys(message.attachments.cid, out))},
    {"Subject", FACT(header.hdrSubject)},
    {"Html", FACT(html().tags)},
    {"Table", FACT(html().tables)},
    {"Class", FACT(htmlContext.classes)},
    {"Name", FACT(htmlContext.names)},
    {"Generator", [](const TQXMSG& message, TBLOCK,
                     TBLOCKVECT& out) { give(message.htmlContext.metaValues[hmGenerator], out); }},
    {"AdnFrom", FACT(shapes.adnFrom)},
    {"Charset", charsets},
    {"Content", FACT(body.content)},
    {"FirstLine", FACT(body.firstLine)},
    {"LastLine", FACT(body.lastLine)},
    {"@Hdr", headerFields},
    {"Lang", nullptr},
    {"Mailer", FACT(header.hdrMailer)},
    {"ContentType", FACT(header.hdrContentType)},
    {"MimeType", FACT(msg.mimeType)},
    {"Multipart", FACT(msg.multipartSubtype)},
    {"Tags", FACT(marks.tags)},
    {"Host", ofLinks<&TBLOCKURL::host>},
    {"HttpHost", ofLinks<&TBLOCKURL::host, every, upWeb>},
    {"List", nullptr},
    {"SpamState", FACT(evidence.spamStateText())},
    {"SpamCause", FACT(evidence.cause)},
    {"Locu", nullptr},
    {"Filename",
     [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       // The main parts are asked too, and give leaves out the parts that have no file name.
       for (const BLOCKPART* part : message.msg.parts) give(part->fileName, out);
     }},
    {"Received", FACT(relays.receivedValues)},
    {"AdnRec",
     [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       // The records are kept with the first relay in front, while a header has the last relay on
       // top. Walking backwards gives the shapes in the order of the header.
       for (auto record = message.relays.received.rbegin(); record != message.relays.received.rend();
            ++record)
         out.append(message.relayShape(*record));
     }},
    {"Rcvd", RELAY(rcvd, source)},
    {"AdnRcvd", RELAY_SHAPE(rcvd)},
    {"Labo", RELAY(labo, source)},
    {"AdnLabo", RELAY_SHAPE(labo)},
    {"AdnId", FACT(shapes.adnId)},
    {"AdnCid", FACT(attachments.adnCid)},
    {"AdnBound", FACT(shapes.adnBound)},
    {"AdnHtml", FACT(adnHtml())},
    {"AdnTable",
     [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       // The same length as longestTable in getAdnFromBlock. Change both together, or the two will
       // cut the same table differently.
       const TBLOCK start = message.html().tables.block().first(50);
       if (!start.empty()) out.append(start);
     }},
    {"AdnText", FACT(adnText())},
    {"Unsub", FACT(unsubscribes().unsub)},
    {"Thid", FACT(header.hdrThreadIndex)},
    {"AdnThid", FACT(rareShapes().adnThid)},
    {"ById", RELAY(rcvd, idPart)},
    {"AdnById", FACT(shapes.adnById)},
    {"Addr", NAME(mailboxes.fromMailbox.address)},
    {"Alias", NAME(mailboxes.fromMailbox.name)},
    {"User", READER(give(UserOf(message.mailboxes.fromMailbox.address), out))},
    {"UrlParam", ofLinks<&TBLOCKURL::query, filled>},
    {"Comments", FACT(htmlContext.comments)},
    {"Date", FACT(header.hdrDate)},
    {"Agent", FACT(header.hdrUserAgent)},
    {"To", START_OF_LIST(header.hdrTo)},
    {"AdnRecip", FACT(shapes.adnRecip)},
    {"Counts", FACT(marks.counts)},
    {"AddrWords", addressWords},
    {"HtmlTags", FACT(htmlContext.tags)},
    {"Replyto", NAME(header.hdrReplyTo)},
    {"Encoding", FACT(msg.contentTransferEncoding)},
    {"ImgSize", FACT(attachments.imgSize)},
    {"BadTag", READER(tableKeys(message.htmlContext.badTags, out))},
    {"AdnFilename", FACT(attachments.adnFilename)},
    {"TagParam", FACT(tagParams())},
    {"AdnTagParam", FACT(adnTagParam())},
    {"AdnSubject", FACT(shapes.adnSubject)},
    {"Ole", FACT(header.hdrMimeOle)},
    {"UrlPath", ofLinks<&TBLOCKURL::path, filled>},
    {"ImgPath", ofImages<&TBLOCKURL::path>},
    {"RcvdFrom", RELAY(rcvd, fromPart)},
    {"AdnRcvdFrom", FACT(rareShapes().adnRcvdFrom)},
    {"RcvdBy", RELAY(rcvd, byPart)},
    {"AdnRcvdBy", FACT(rareShapes().adnRcvdBy)},
    {"RcvdWith", RELAY(rcvd, withPart)},
    {"AdnRcvdWith", FACT(rareShapes().adnRcvdWith)},
    {"Words",
     [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       // Words of the subject come before those of the body, so the values read in the order of
       // the message.
       give(message.body.subjectWords, out);
       give(outerWords(message.body.words), out);
     }},
    {"AdnDates", FACT(marks.adnDates)},
    {"AdnLines", FACT(adnLines())},
    {"LineWords", FACT(body.lineWords)},
    {"AdnTab", FACT(rareShapes().adnTab)},
    {"CharCounts", FACT(body.charCounts)},
    {"AdnCharCounts", FACT(body.adnCharCounts)},
    {"Lines", FACT(body.lines)},
    {"ImgWeight", FACT(attachments.imgWeight)},
    {"Tokens", FACT(body.tokens)},
    {"AttExt", attachmentExtensions},
    {"Linktext", linkTexts},
    {"Score", FACT(evidence.scoreText())},
    {"Cc", FACT(header.hdrCc)},
    {"Invisible", FACT(htmlContext.invisibleTexts)},
    {"AdnParts", FACT(attachments.adnParts)},
    {"For", FACT(relays.hdrFor)},
    {"Style", FACT(htmlContext.styleText)},
    {"AdnAttach", FACT(attachments.adnAttach)},
    {"PartMimeType", FACT(msg.mediaTypes)},
    {"LinkTags", FACT(marks.linkTags)},
    {"ImgFile", ofImages<&TBLOCKURL::file>},
    {"ImgLink", FACT(links.imgLink)},
    {"Zip",
     [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       for (const BLOCKPART* part : message.msg.parts) give(part->archiveListing, out);
     }},
    {"Profil", FACT(host.profil)},
    {"Param", FACT(host.param)},
    {"ImgDomain", FACT(links.imgDomain)},
    {"UnsubText", FACT(unsubscribes().unsubText)},
    {"Sender", FACT(senderEchoes())},
    {"AdnSize", FACT(attachments.adnSize)},
    {"FromHost", FACT(mailboxes.fromMailbox.host)},
    {"SenderEmail", NAME(header.hdrSender)},
    {"Title", FACT(htmlContext.title)},
    {"SmtpHelo", FACT(host.smtpHelo)},
    {"SmtpFrom", FACT(host.smtpFrom)},
    {"SmtpTo", FACT(host.smtpTo)},
    {"AdnUrl", FACT(urls().adnUrl)},
    {"AdnUrl2", FACT(urls().adnUrl2)},
    {"AttachUrl", FACT(attachments.attachUrl)},
    {"Url", ofLinks<&TBLOCKURL::url>},
    {"UrlEx", FACT(urls().urlEx)},
    {"Http", plainLinks},
    {"Img", ofImages<&TBLOCKURL::url, every, ~uint32_t{upCid}>},
    {"ImgEx", FACT(urls().imgEx)},
    {"QXPattern", FACT(links.qxPattern)},
    {"Tld", FACT(links.tld)},
    {"AnswerSep", FACT(body.answerSep)},
    {"HeaderSpamCause", FACT(header.headerSpamCause)},
    {"EmailMarkup", FACT(htmlContext.emailMarkup)},
    {"ClusterSize", FACT(host.clusterSize)},
    {"ImgAlt", FACT(htmlContext.titles)},
    {"Source", FACT(input.source)},
    {"SourceText", FACT(msg.getTextBlock())},
    {"SourceHtml", FACT(msg.getHtmlBlock())},
    {"RawHdr", FACT(shapes.rawHdr)},
    {"AttachHash", FACT(attachHashes())},
    {"UnsubDomain", FACT(unsubscribes().unsubDomain)},
    {"ProtoDomain", FACT(links.protoDomain)},
    {"AttachEmail", FACT(attachments.attachEmail)},
    {"AlphaSubject", ALWAYS(shapes.alphaSubject)},
    {"AlphaAlias", ALWAYS(alphaAlias())},
    {"QxgniUrl", FACT(samples().qxgniUrl)},
    {"QxgniImg", FACT(samples().qxgniImg)},
    {"AttachDomain", FACT(attachments.attachDomain)},
    {"FromUserId", FACT(mailboxes.fromUserId)},
    {"ToUserId", FACT(mailboxes.toUserId)},
    {"EmailDomain", FACT(links.emailDomain)},
    {"AttachEmailDomain", FACT(attachments.attachEmailDomain)},
    {"WordGroup", FACT(evidence.wordGroup)},
    {"SortHdr", ALWAYS(sortHdr())},
    {"Version", ALWAYS(dicoVersion)},
    {"UnsubHeaderUrl", FACT(unsubscribes().unsubHeaderUrl)},
    {"UnsubTextUrl", FACT(unsubscribes().unsubTextUrl)},
    {"UnsubHtmlUrl", FACT(unsubscribes().unsubHtmlUrl)},
    {"AttachText", FACT(attachments.attachText)},
    {"SenderPattern", ALWAYS(mailboxes.senderPattern)},
    {"SmtpIp", FACT(host.smtpIp)},
    {"ImgHost", ofImages<&TBLOCKURL::host>},
    {"LoSeHa", FACT(fingerprint())},
    {"DomainPattern", FACT(links.domainPattern)},
    {"AlphaFilename", FACT(attachments.alphaFilename)},
    {"UnsubEmail", FACT(unsubscribes().unsubEmail)},
    {"SmtpAuthUser",
     [](const TQXMSG& message, TBLOCK, TBLOCKVECT& out) {
       // The text is split into its lines, with blanks at their ends removed and empty lines kept:
       // " a \r\n\r\nb" gives "a", "" and "b".
       if (!message.host.smtpAuthUser.empty()) give(TBLOCKVECT(message.host.smtpAuthUser, true, true), out);
     }},
    {"MSOFMacro", FACT(attachments.msofMacro)},
};
// A field's number is only its place in this table, counted from 1, so a line put in the middle
// shifts the numbers of all that follow. Comparing the names in order stops the build as soon as
// the two lists differ in order, spelling or length.
static_assert(std::ranges::equal(fields, regexFieldNames, {}, [](const auto& field) { return field.name; }),
              "each name in dictionary/regexfields.h needs its line in this table, in the same order");

}  // namespace

// Adds the values of one field to "out" without clearing it, so calls can collect several fields.
// The sign of the number has no effect, and a number without a reader adds nothing.
void TQXMSG::setRegexFields(int id, TBLOCK name, TBLOCKVECT& out) const {
  // The negation is done on unsigned numbers, because INT32_MIN has no positive counterpart as an
  // int. It becomes 2147483648 here, which the next test finds to be beyond the table.
  const uint32_t number = id < 0 ? 0u - static_cast<uint32_t>(id) : static_cast<uint32_t>(id);
  // Zero has to be ruled out first, since number - 1 would wrap around. The bound is inclusive
  // because numbers start at 1, and the last test passes over fields of the past.
  if (number && number <= std::size(fields) && fields[number - 1].read)
    fields[number - 1].read(*this, name, out);
}

// Adds what body.unsure holds to the three fields that are made from the body; other fields get
// nothing. The number is compared as it stands, so unlike in setRegexFields a negative one matches
// none of them. Without an unsure text nothing is added, not even from unsureWords.
void TQXMSG::addUnsureValues(int id, TBLOCKVECT& out) const {
  if (body.unsure.empty()) return;
  if (id == regexField("Content")) give(body.unsure, out);
  if (id == regexField("Words")) give(body.unsureWords, out);
  // NextHeaderLine takes a line off the front of "rest" and returns it, so the loop ends when the
  // text is used up.
  if (id == regexField("Lines"))
    for (TBLOCK rest = body.unsure.block(); !rest.empty();) out.append(TBLOCK::NextHeaderLine(rest));
}
