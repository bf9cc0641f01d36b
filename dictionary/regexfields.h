// The fields of a message that rules ask about. A field's number is its place in the list, counted from 1,
// and never changes: append only. Its values are those that its line in message/fields.cpp reads.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

#include "ostrel_export.h"

OSTREL_CONSTANT char _REGEXFIELDNAMES[] =
    "Hdr,From,FromDom,Domain,Ip,Phone,Emails,Id,Bound,Cid,Subject,Html,Table,Class,Name,Generator,"
    "AdnFrom,Charset,Content,FirstLine,LastLine,@Hdr,Lang,Mailer,ContentType,MimeType,Multipart,Tags,"
    "Host,HttpHost,List,SpamState,SpamCause,Locu,Filename,Received,AdnRec,Rcvd,AdnRcvd,Labo,AdnLabo,"
    "AdnId,AdnCid,AdnBound,AdnHtml,AdnTable,AdnText,Unsub,Thid,AdnThid,ById,AdnById,Addr,Alias,User,"
    "UrlParam,Comments,Date,Agent,To,AdnRecip,Counts,AddrWords,HtmlTags,Replyto,Encoding,ImgSize,BadTag,"
    "AdnFilename,TagParam,AdnTagParam,AdnSubject,Ole,UrlPath,ImgPath,RcvdFrom,AdnRcvdFrom,RcvdBy,"
    "AdnRcvdBy,RcvdWith,AdnRcvdWith,Words,AdnDates,AdnLines,LineWords,AdnTab,CharCounts,AdnCharCounts,"
    "Lines,ImgWeight,Tokens,AttExt,Linktext,Score,Cc,Invisible,AdnParts,For,Style,AdnAttach,PartMimeType,"
    "LinkTags,ImgFile,ImgLink,Zip,Profil,Param,ImgDomain,UnsubText,Sender,AdnSize,FromHost,SenderEmail,"
    "Title,SmtpHelo,SmtpFrom,SmtpTo,AdnUrl,AdnUrl2,AttachUrl,Url,UrlEx,Http,Img,ImgEx,QXPattern,Tld,"
    "AnswerSep,HeaderSpamCause,EmailMarkup,ClusterSize,ImgAlt,Source,SourceText,SourceHtml,RawHdr,"
    "AttachHash,UnsubDomain,ProtoDomain,AttachEmail,AlphaSubject,AlphaAlias,QxgniUrl,QxgniImg,"
    "AttachDomain,FromUserId,ToUserId,EmailDomain,AttachEmailDomain,WordGroup,SortHdr,Version,"
    "UnsubHeaderUrl,UnsubTextUrl,UnsubHtmlUrl,AttachText,SenderPattern,SmtpIp,ImgHost,LoSeHa,"
    "DomainPattern,AlphaFilename,UnsubEmail,SmtpAuthUser,MSOFMacro";

inline constexpr int kRegexFieldCount =
    1 + static_cast<int>(std::ranges::count(_REGEXFIELDNAMES, ','));

inline constexpr auto regexFieldNames = [] {
  std::array<std::string_view, kRegexFieldCount> names;
  uint32_t start = 0;
  for (auto& name : names) {
    uint32_t end = start;
    while (_REGEXFIELDNAMES[end] && _REGEXFIELDNAMES[end] != ',') ++end;
    name = {_REGEXFIELDNAMES + start, end - start};
    start = end + 1;
  }
  return names;
}();

// The number of a field that the program names itself, such as regexField("Subject").
consteval int regexField(std::string_view name) {
  for (int i = 0; i < kRegexFieldCount; ++i)
    if (regexFieldNames[i] == name) return i + 1;
  throw "no such field";
}
static_assert(regexField("Hdr") == 1 && regexField("MSOFMacro") == 165);

// Fields that change while rules are evaluated. All others are read once, when the facts are settled.
inline constexpr int changingFields[] = {regexField("SpamState"), regexField("SpamCause"), regexField("Score"),
                                         regexField("Profil"), regexField("WordGroup")};
