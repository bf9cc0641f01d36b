// The fields of a message that rules ask about. A field's number is its place in the list, counted from 1,
// and never changes: append only.
#pragma once

#include <array>
#include <string_view>

#include "ostrel_export.h"

[[gnu::used]] OSTREL_EXPORT inline constexpr char _REGEXFIELDNAMES[] =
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

inline constexpr int kRegexFieldCount = 165;

inline constexpr auto regexFieldNames = [] {
  std::array<std::string_view, kRegexFieldCount> names;
  std::string_view rest = _REGEXFIELDNAMES;
  for (auto& name : names) {
    name = rest.substr(0, rest.find(','));
    rest.remove_prefix(name.size() < rest.size() ? name.size() + 1 : rest.size());
  }
  return names;
}();

// The number of a field that the program names itself, such as regexField("Subject").
consteval int regexField(std::string_view name) {
  for (int i = 0; i < kRegexFieldCount; ++i)
    if (regexFieldNames[i] == name) return i + 1;
  throw "no such field";
}
static_assert(regexField("Hdr") == 1 && regexField("MSOFMacro") == kRegexFieldCount);
