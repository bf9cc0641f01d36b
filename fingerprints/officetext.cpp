#include "fingerprints/officetext.h"

#include <algorithm>
#include <string>

#include "core/ascii.h"
#include "core/byteset.h"
#include "core/purse.h"
#include "core/wblock.h"
#include "fingerprints/rtftext.h"
#include "fingerprints/textsearch.h"
#include "toolkit/inflate.h"
#include "toolkit/reader.h"
#include "toolkit/search.h"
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
  const std::string_view fields = file.substr(0, kLongestFields);
  std::string unpacked;
  for (size_t at = 0; (at = fields.find('x', at)) != fields.npos; ++at) {
    if (inflateZlib(file.substr(at), {.ratio = -1}, unpacked) != InflateResult::ok) continue;
    if (unpacked.starts_with(kCompound)) onFile(unpacked);
    return;
  }
}

void findFiles(std::string_view data, const OnFile& onFile) {
  for (size_t at = 0; (at = findBytes(data, kCompound, at, 1)) != data.npos; ++at) onFile(data.substr(at));
  for (size_t at = 0; (at = findBytes(data, kActiveMime, at, 1)) != data.npos; ++at)
    unpackActiveMime(data.substr(at), onFile);
}

// Each file may claim all that follows, so what stands in one piece is decoded once for each place in a
// group.
void findFiles(std::string_view text, const FileEncoding& encoding, std::string_view start,
               const OnFile& onFile) {
  constexpr uint64_t kCost = 8;  // of a character that is decoded
  size_t begin = 0, end = 0;
  uint32_t known = 0;
  for (size_t at = 0; (at = findBytes(text, start, at, 1)) != text.npos; ++at) {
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

void addUri(const std::string& target, const std::string& type, std::vector<ooxml_uri_s>& uris) {
  constexpr uint64_t kCost = 2048;  // much is done with each later
  Purse::pay(kCost + target.size());
  uris.push_back({target, type});
}

void addXmlUris(std::string_view text, std::vector<ooxml_uri_s>& uris) {
  const auto add = [&](const std::string& target, const std::string& type) {
    if (!isBlank(target)) addUri(target, type, uris);
  };
  for (XmlTags tags(text); tags.next();) {
    if (tags.name() == "Relationship" && tags.attribute("TargetMode") == "External")
      add(tags.attribute("Target"), tags.attribute("Type"));
    if (tags.name() == "attachedTemplate") add(tags.attribute("w:val"), "attachedTemplate");
  }
}

void findBase64(std::string text, const OnFile& onFile) {
  constexpr uint64_t kCost = 4;  // of a character that is copied
  Purse::pay(kCost * text.size());
  std::erase_if(text, isSpace);
  for (const char* start : {"0M8R4KGxGuE", "QWN0aXZlTWltZ"}) findFiles(text, kBase64, start, onFile);
}

// Parsers take a text up to the next tag for one, whatever comments and sections are in it, and characters
// may stand there as references.
void findInXml(std::string_view text, const OnFile& onFile) {
  constexpr size_t kShortest = 256;  // of a file
  constexpr struct {
    std::string_view start, end;
    bool isText;
  } marks[] = {{"<!--", "-->", false}, {"<![CDATA[", "]]>", true}, {"<?", "?>", false}};
  std::string piece;
  const auto endPiece = [&] {
    if (piece.size() >= kShortest) findBase64(undoXmlReferences(piece), onFile);
    piece.clear();
  };
  while (!text.empty()) {
    const size_t open = std::min(text.find('<'), text.size());
    piece += text.substr(0, open);
    text.remove_prefix(open);
    const auto* const mark =
        std::ranges::find_if(marks, [=](const auto& m) { return text.starts_with(m.start); });
    if (mark == std::end(marks)) {
      endPiece();
      text.remove_prefix(std::min<size_t>(text.size(), 1));
      continue;
    }
    text.remove_prefix(mark->start.size());
    const std::string_view inner = text.substr(0, text.find(mark->end));
    if (mark->isText || inner.size() == text.size()) piece += inner;
    text.remove_prefix(std::min(text.size(), inner.size() + mark->end.size()));
  }
  endPiece();
}

// Of the parts of a web page one may be in quoted-printable, and files may stand there as they are.
std::string textOfMime(std::string_view text) {
  std::string plain(text);
  WBLOCK decoded = writable(plain);
  TBLOCK::DecodeQuotedPrintable(decoded);
  plain.resize(decoded.len);
  return plain;
}

// Behind the version each object tells that it is embedded, its class, two further texts and its data.
void findPackages(std::string_view digits, std::vector<std::string>& packages) {
  constexpr uint64_t kCost = 8;  // of a digit that is decoded
  constexpr std::string_view start = "0200000008000000", name{"Package", 8};
  for (size_t at = 0; (at = findBytes(digits, start, at, 1)) != digits.npos; at += start.size()) {
    std::string_view object = digits.substr(at + start.size());
    if (!equalsNoCase(fromHex(object.substr(0, 2 * name.size())), name)) continue;
    object = object.substr(2 * name.size());
    object = object.substr(0, static_cast<size_t>(std::ranges::find_if(object, kHex.ends) - object.begin()));
    Purse::pay(kCost * object.size());
    const std::string bytes = fromHex(object);
    Reader fields(bytes);
    std::string_view text;
    if (fields.readCounted(text) && fields.readCounted(text)) packages.emplace_back(fields.rest());
  }
}

void readRtf(std::string_view rtf, const OnFile& onFile, std::vector<ooxml_uri_s>& uris,
             std::vector<std::string>& packages) {
  const RtfText text(rtf);
  for (const std::string& target : text.templates)
    if (target.find("://") != target.npos) addUri(target, "attachedTemplate", uris);
  const auto find = [&](std::string_view data) {
    findFiles(data, kHex, "d0cf11e0a1b11ae1", onFile);
    findPackages(data, packages);
  };
  find(text.data);
  if (text.hasInnerGroups) find(RtfText(rtf, false).data);
}

}  // namespace

void readOfficeText(std::string_view text, const OnFile& onFile, std::vector<ooxml_uri_s>& uris,
                    std::vector<std::string>& packages) {
  std::string plain;
  if (xmlFromUtf16(text, plain)) text = plain;
  constexpr std::string_view byteOrder = "\xEF\xBB\xBF";
  if (text.starts_with(byteOrder)) text.remove_prefix(byteOrder.size());
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  if (text.starts_with("{\\rt")) return readRtf(text, onFile, uris, packages);

  if (text.starts_with('<')) {
    addXmlUris(text, uris);
    return findInXml(text, onFile);
  }
  Purse::pay(text.size());
  if (!containsNoCase(text, "Content-Transfer-Encoding")) return findBase64(std::string(text), onFile);
  std::string page = textOfMime(text);
  addXmlUris(page, uris);
  findFiles(page, onFile);
  findBase64(std::move(page), onFile);
}
