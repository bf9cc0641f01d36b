/*
 * Tells why a pattern or a key can fit no value of the field or section it is written for. The
 * faultOf functions judge by the text alone and return a message, or an empty string when nothing
 * speaks against it. Tables tie groups of fields to the characters that their values lack. Before
 * these are searched, a regular expression is reduced to the characters it can't do without, so
 * that optional signs and those in brackets raise no report.
 */
#include "lint/fieldcheck.h"

#include <algorithm>
#include <array>
#include <span>

#include "dictionary/regexfields.h"

namespace {

consteval auto fields(auto... names) {
  return std::array{regexField(names)...};
}

bool isIn(std::span<const int> some, int field) {
  return std::ranges::find(some, field) != some.end();
}

// Texts in which a slash at both ends is hardly meant.
constexpr auto kTexts = fields("Subject", "From", "Alias", "Addr", "User", "FromDom", "Replyto", "To", "Cc",
                               "Content", "Lines", "FirstLine", "LastLine", "Domain", "Phone");

constexpr auto kDomains =
    fields("FromDom", "FromHost", "Domain", "Host", "HttpHost", "EmailDomain", "ImgDomain", "ImgHost",
           "UnsubDomain", "AttachDomain", "ProtoDomain", "AttachEmailDomain");
constexpr auto kPhones = fields("Phone");
constexpr auto kAddresses = fields("Ip", "SmtpIp");
constexpr auto kExtensions = fields("AttExt");

// Characters that no value has.
constexpr struct {
  std::span<const int> fields;
  std::string_view characters;
  const char* fault;
} kStrangers[] = {
    {kDomains, "@/", "domains stand alone, without \"@\" and \"/\""},
    {kPhones, " +-./", "phone numbers are digits alone: 8005550100"},
    {kAddresses, "/", "networks are written by their first numbers: ^192\\.0\\.2\\."},
    {kExtensions, ".", "extensions stand without their dot: write ^exe$"},
};

constexpr auto kOfBody = fields(
    "Domain", "Phone", "Cid", "Html", "Table", "Class", "Name", "Generator", "Content", "FirstLine",
    "LastLine", "Multipart", "Tags", "Host", "HttpHost", "Filename", "AdnCid", "AdnHtml", "AdnTable",
    "AdnText", "Unsub", "UrlParam", "Comments", "Counts", "HtmlTags", "ImgSize", "BadTag", "AdnFilename",
    "TagParam", "AdnTagParam", "UrlPath", "ImgPath", "Words", "AdnDates", "AdnLines", "LineWords",
    "CharCounts", "AdnCharCounts", "Lines", "ImgWeight", "Tokens", "AttExt", "Linktext", "Invisible",
    "AdnParts", "Style", "AdnAttach", "PartMimeType", "LinkTags", "ImgFile", "ImgLink", "Zip", "ImgDomain",
    "UnsubText", "Sender", "AdnSize", "Title", "AdnUrl", "AdnUrl2", "AttachUrl", "Url", "UrlEx", "Http",
    "Img", "ImgEx", "QXPattern", "Tld", "AnswerSep", "EmailMarkup", "ImgAlt", "SourceText", "SourceHtml",
    "AttachHash", "UnsubDomain", "ProtoDomain", "AttachEmail", "QxgniUrl", "QxgniImg", "AttachDomain",
    "EmailDomain", "AttachEmailDomain", "WordGroup", "UnsubHeaderUrl", "UnsubTextUrl", "UnsubHtmlUrl",
    "AttachText", "ImgHost", "LoSeHa", "DomainPattern", "AlphaFilename", "UnsubEmail", "MSOFMacro");

// The characters that a pattern needs as they are, but for those in brackets.
std::string literalsOf(std::string_view pattern) {
  std::string literals;
  bool inBrackets = false;
  for (size_t i = 0; i < pattern.size(); ++i) {
    // A backslash at the very end escapes nothing and is kept as a character of its own.
    const bool escaped = pattern[i] == '\\' && i + 1 < pattern.size();
    // Steps over the backslash, so that c is the escaped character and the loop goes on behind it.
    const char c = pattern[i += escaped];
    const auto isOneOf = [](std::string_view signs, char sign) { return signs.find(sign) != signs.npos; };
    // A character before "?" or "*" may be absent and is left out. From "^(\+?1)?8" remains "18":
    // the escaped plus is optional, while "1" and "8" are followed by neither sign. That a whole
    // group is optional isn't seen.
    if (!escaped && isOneOf("[]", c))
      inBrackets = c == '[';
    else if (!inBrackets && (escaped || !isOneOf("^$.*+?|(){}", c)) &&
             (i + 1 == pattern.size() || !isOneOf("?*", pattern[i + 1])))
      literals += c;
  }
  return literals;
}

}  // namespace

std::string faultOfValue(int field, TBLOCK pattern) {
  const std::string_view text = pattern.view();
  // The length keeps a pattern of two slashes alone from counting as one between slashes.
  if (text.size() > 2 && text.front() == '/' && text.back() == '/' && isIn(kTexts, field))
    return "the slashes belong to the pattern";
  std::string literals = literalsOf(text);
  // literalsOf drops a bare dot because it stands for any character. Before a letter at the start
  // it is put back: ".exe" gives "exe" and then "exe.", which the table refuses for "AttExt",
  // while "." alone stays unreported.
  if (text.size() > 1 && text[0] == '.' && BitChars[pattern[1]] & bitAlpha) literals += '.';  // as in ".exe"
  for (const auto& strangers : kStrangers)
    if (isIn(strangers.fields, field) && literals.find_first_of(strangers.characters) != literals.npos)
      return strangers.fault;
  return {};
}

std::string faultOfVariable(const TQEXPR& criterion) {
  const std::string_view name = criterion.variable.view(), text = criterion.value.view();
  if (criterion.field == regexField("@Hdr") && name.ends_with(':'))
    return "a header field stands without its colon: @" + std::string(name.substr(0, name.size() - 1));
  const bool isExact = criterion.function == TQEXPR::fnLower && !text.starts_with("(?i)");
  for (size_t i = 0; isExact && i < text.size(); ++i) {
    // Skips the escaped character, so that the class in "\Da" isn't taken for a capital, while
    // "Ab" is reported.
    if (text[i] == '\\')
      ++i;
    else if (text[i] >= 'A' && text[i] <= 'Z')
      return "lower() leaves no capitals";
  }
  return {};
}

bool isOfBody(int field) {
  return isIn(kOfBody, field);
}

std::string faultOfKey(std::string_view section, TBLOCK key) {
  const std::string_view text = key.view();
  const auto isFor = [=](std::initializer_list<std::string_view> names) {
    return std::ranges::find(names, section) != names.end();
  };
  const bool alone =
      text.find_first_of(" <>/:") == text.npos && !text.starts_with('.') && !text.ends_with('.');
  const size_t at = text.find('@');
  if (section == "$BlackPhones" && !key.all(bitDigit)) return "phone numbers are digits alone: 8005550100";
  if (isFor({"$BlackHost", "$BlackEmailDomain", "$WhiteEmailDomain"}) && (!alone || at != text.npos))
    return "hosts stand alone: www.b.example";
  // Zero for `at` means that nothing stands before the "@", as in "@b.example".
  if (isFor({"$BlackEmailAddr", "$WhiteEmailAddr", "$BlackReplyTo", "$WhiteReplyTo"}) &&
      (!alone || !at || at == text.npos))
    return "addresses stand alone: jo@b.example";
  return {};
}
