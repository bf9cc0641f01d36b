#include "lint/fieldcheck.h"

#include <algorithm>
#include <initializer_list>

#include "dictionary/regexfields.h"

namespace {

using FieldList = std::initializer_list<int>;

bool isIn(FieldList fields, int field) {
  return std::ranges::find(fields, field) != fields.end();
}

constexpr FieldList kDomains = {
    regexField("FromDom"),      regexField("FromHost"),    regexField("Domain"),
    regexField("Host"),         regexField("HttpHost"),    regexField("EmailDomain"),
    regexField("ImgDomain"),    regexField("ImgHost"),     regexField("UnsubDomain"),
    regexField("AttachDomain"), regexField("ProtoDomain"), regexField("AttachEmailDomain")};
// Texts in which a slash at both ends is hardly meant.
constexpr FieldList kTexts = {regexField("Subject"),  regexField("From"),   regexField("Alias"),
                              regexField("Addr"),     regexField("User"),   regexField("FromDom"),
                              regexField("Replyto"),  regexField("To"),     regexField("Cc"),
                              regexField("Content"),  regexField("Lines"),  regexField("FirstLine"),
                              regexField("LastLine"), regexField("Domain"), regexField("Phone")};

constexpr FieldList kOfBody = {regexField("Domain"),        regexField("Phone"),
                               regexField("Cid"),           regexField("Html"),
                               regexField("Table"),         regexField("Class"),
                               regexField("Name"),          regexField("Generator"),
                               regexField("Content"),       regexField("FirstLine"),
                               regexField("LastLine"),      regexField("Tags"),
                               regexField("Host"),          regexField("HttpHost"),
                               regexField("Filename"),      regexField("AdnCid"),
                               regexField("AdnHtml"),       regexField("AdnTable"),
                               regexField("AdnText"),       regexField("Unsub"),
                               regexField("UrlParam"),      regexField("Comments"),
                               regexField("Counts"),        regexField("HtmlTags"),
                               regexField("ImgSize"),       regexField("BadTag"),
                               regexField("AdnFilename"),   regexField("TagParam"),
                               regexField("AdnTagParam"),   regexField("UrlPath"),
                               regexField("ImgPath"),       regexField("Words"),
                               regexField("AdnDates"),      regexField("AdnLines"),
                               regexField("LineWords"),     regexField("CharCounts"),
                               regexField("AdnCharCounts"), regexField("Lines"),
                               regexField("ImgWeight"),     regexField("Tokens"),
                               regexField("AttExt"),        regexField("Linktext"),
                               regexField("Invisible"),     regexField("AdnParts"),
                               regexField("Style"),         regexField("AdnAttach"),
                               regexField("PartMimeType"),  regexField("LinkTags"),
                               regexField("ImgFile"),       regexField("ImgLink"),
                               regexField("Zip"),           regexField("ImgDomain"),
                               regexField("UnsubText"),     regexField("Sender"),
                               regexField("AdnSize"),       regexField("Title"),
                               regexField("AdnUrl"),        regexField("AdnUrl2"),
                               regexField("AttachUrl"),     regexField("Url"),
                               regexField("UrlEx"),         regexField("Http"),
                               regexField("Img"),           regexField("ImgEx"),
                               regexField("QXPattern"),     regexField("Tld"),
                               regexField("AnswerSep"),     regexField("EmailMarkup"),
                               regexField("ImgAlt"),        regexField("SourceText"),
                               regexField("SourceHtml"),    regexField("AttachHash"),
                               regexField("UnsubDomain"),   regexField("ProtoDomain"),
                               regexField("AttachEmail"),   regexField("QxgniUrl"),
                               regexField("QxgniImg"),      regexField("AttachDomain"),
                               regexField("EmailDomain"),   regexField("AttachEmailDomain"),
                               regexField("WordGroup"),     regexField("UnsubTextUrl"),
                               regexField("UnsubHtmlUrl"),  regexField("AttachText"),
                               regexField("ImgHost"),       regexField("LoSeHa"),
                               regexField("DomainPattern"), regexField("AlphaFilename"),
                               regexField("UnsubEmail"),    regexField("MSOFMacro")};

}  // namespace

std::string faultOfValue(int field, TBLOCK pattern) {
  const std::string_view text = pattern.view();
  if (text.size() > 2 && text.front() == '/' && text.back() == '/' && isIn(kTexts, field))
    return "the slashes belong to the pattern";
  if (field == regexField("AttExt") && (text.starts_with('.') || text.find("\\.") != text.npos))
    return "extensions stand without their dot: write ^exe$";
  if (isIn(kDomains, field) && text.find('@') != text.npos) return "domains stand without an \"@\"";
  return {};
}

bool isOfBody(int field) {
  return isIn(kOfBody, field);
}

std::string faultOfKey(std::string_view section, TBLOCK key) {
  const std::string_view text = key.view();
  if (section == "$BlackPhones" && !key.all(bitDigit)) return "phone numbers are digits alone: 8005550100";
  if (section == "$BlackHost" && text.find_first_of("/@:") != text.npos)
    return "hosts stand alone: www.spam.example";
  const bool isDomain = section == "$BlackEmailDomain" || section == "$WhiteEmailDomain";
  if (isDomain && text.find('@') != text.npos) return "domains stand without an \"@\"";
  return {};
}
