#include "fingerprints/officetext.h"

#include <algorithm>
#include <string>

#include "core/ascii.h"
#include "core/byteset.h"
#include "core/wblock.h"
#include "fingerprints/rtftext.h"
#include "fingerprints/textsearch.h"
#include "toolkit/inflate.h"
#include "toolkit/purse.h"
#include "toolkit/xml.h"

namespace {

using OnFile = std::function<void(std::string_view)>;

constexpr std::string_view kCompound = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", kActiveMime = "ActiveMime";

std::string fromBase64(std::string_view text) {
  std::string file(text.size(), '\0');
  WBLOCK decoded = writable(file);
  TBLOCK::BlockUnbase64(toBlock(text), decoded, true);
  file.resize(decoded.len);
  return file;
}

std::string fromHex(std::string_view text) {
  std::string file;
  for (; text.size() > 1; text.remove_prefix(2))
    file += static_cast<char>(hexValue(text[0]) * 16 + hexValue(text[1]));
  return file;
}

// How a text has files in it.
struct FileEncoding {
  size_t group;  // of characters that stand for whole bytes
  bool (*ends)(char c);
  std::string (*decode)(std::string_view text);
};
// Ended by these in XML, in MIME and in scripts.
constexpr FileEncoding kBase64 = {
    4, [](char c) { return oneOf<"<>\"'&;:-%{}()[]#">(static_cast<uint8_t>(c)); }, fromBase64};
constexpr FileEncoding kHex = {2, [](char c) { return hexValue(c) < 0; }, fromHex};

// The packed data begins at no fixed place.
void unpackActiveMime(std::string_view file, const OnFile& onFile) {
  constexpr size_t kLongestFields = 256;
  std::string unpacked;
  for (size_t at = 0; (at = file.find('x', at)) < kLongestFields; ++at) {
    if (inflateZlib(file.substr(at), {.ratio = -1}, unpacked) != InflateResult::ok) continue;
    if (unpacked.starts_with(kCompound)) onFile(unpacked);
    return;
  }
}

void findFiles(std::string_view data, const OnFile& onFile) {
  Purse::pay(data.size() / 4);
  for (size_t at = 0; (at = data.find(kCompound, at)) != data.npos; ++at) onFile(data.substr(at));
  for (size_t at = 0; (at = data.find(kActiveMime, at)) != data.npos; ++at)
    unpackActiveMime(data.substr(at), onFile);
}

// Each file may claim all that follows, so what stands in one piece is decoded once for each place in a
// group.
void findFiles(std::string_view text, const FileEncoding& encoding, std::string_view start,
               const OnFile& onFile) {
  constexpr uint64_t kCost = 8;  // of a character that is decoded
  Purse::pay(text.size() / 4);
  size_t begin = 0, end = 0;
  uint32_t known = 0;
  for (size_t at = 0; (at = text.find(start, at)) != text.npos; ++at) {
    if (at >= end) {
      begin = at;
      end = static_cast<size_t>(std::find_if(text.begin() + at, text.end(), encoding.ends) - text.begin());
      known = 0;
    }
    const uint32_t place = 1u << (at - begin) % encoding.group;
    if (known & place) continue;
    known |= place;
    Purse::pay(kCost * (end - at));
    findFiles(encoding.decode(text.substr(at, end - at)), onFile);
  }
}

void addXmlUris(std::string_view text, std::vector<ooxml_uri_s>& uris) {
  const auto add = [&](const std::string& target, const std::string& type) {
    constexpr uint64_t kCost = 512;  // about what a short one takes
    if (isBlank(target)) return;
    Purse::pay(kCost + target.size());
    uris.push_back({target, type});
  };
  for (XmlTags tags(text); tags.next();) {
    if (tags.name() == "Relationship" && tags.attribute("TargetMode") == "External")
      add(tags.attribute("Target"), tags.attribute("Type"));
    if (tags.name() == "attachedTemplate") add(tags.attribute("w:val"), "attachedTemplate");
  }
}

// What a parser makes of the text between tags: comments and marks are gone, and characters stand in place of
// references.
std::string textOfXml(std::string_view text) {
  constexpr struct {
    std::string_view start, end;
  } passed[] = {{"<!--", "-->"}, {"<![CDATA[", ""}, {"]]>", ""}, {"<?", "?>"}};
  std::string plain;
  for (size_t at = 0; (at = text.find_first_of("<]", at)) != text.npos;) {
    const auto rest = text.substr(at);
    const auto* const mark =
        std::ranges::find_if(passed, [=](const auto& m) { return rest.starts_with(m.start); });
    const size_t end = mark == std::end(passed) ? 0 : rest.find(mark->end, mark->start.size());
    if (end == rest.npos) break;
    if (mark == std::end(passed)) {
      ++at;
      continue;
    }
    plain += text.substr(0, at);
    text.remove_prefix(at + end + mark->end.size());
    at = 0;
  }
  return undoXmlReferences(plain += text);
}

// Of the parts of a web page one may be in quoted-printable, and files may stand there as they are.
std::string textOfMime(std::string_view text) {
  std::string plain(text);
  WBLOCK decoded = writable(plain);
  TBLOCK::DecodeQuotedPrintable(decoded);
  plain.resize(decoded.len);
  return plain;
}

void readRtf(std::string_view rtf, const OnFile& onFile, std::vector<ooxml_uri_s>& uris) {
  const RtfText text(rtf);
  for (const std::string& target : text.templates)
    if (target.find("://") != target.npos) uris.push_back({target, "attachedTemplate"});
  constexpr std::string_view start = "d0cf11e0a1b11ae1";
  findFiles(text.data, kHex, start, onFile);
  if (text.hasInnerGroups) findFiles(RtfText(rtf, false).data, kHex, start, onFile);
}

}  // namespace

void readOfficeText(std::string_view text, const OnFile& onFile, std::vector<ooxml_uri_s>& uris) {
  std::string plain;
  if (xmlFromUtf16(text, plain)) text = plain;
  constexpr std::string_view byteOrder = "\xEF\xBB\xBF";
  if (text.starts_with(byteOrder)) text.remove_prefix(byteOrder.size());
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  if (text.starts_with("{\\rt")) return readRtf(text, onFile, uris);

  Purse::pay(text.size());
  const bool isXml = text.starts_with('<');
  const bool isMime = !isXml && containsNoCase(text, "Content-Transfer-Encoding");
  std::string data = isXml ? textOfXml(text) : isMime ? textOfMime(text) : std::string(text);
  addXmlUris(isXml ? text : data, uris);
  if (isMime) findFiles(data, onFile);
  std::erase_if(data, isSpace);
  for (const char* start : {"0M8R4KGxGuE", "QWN0aXZlTWltZ"}) findFiles(data, kBase64, start, onFile);
}
