#include "fingerprints/officetext.h"

#include <algorithm>

#include "core/ascii.h"
#include "core/wblock.h"
#include "toolkit/filetype.h"
#include "toolkit/inflate.h"
#include "toolkit/purse.h"
#include "toolkit/xml.h"

namespace {

// Each decodes what a text begins with.

std::string fromBase64(std::string_view text) {
  constexpr std::string_view others = "<>\"'&;:-%{}()[]#";  // end it in XML, in MIME and in scripts
  const TBLOCK base64 = toBlock(text.substr(0, text.find_first_of(others)));
  Purse::pay(uint64_t{4} * base64.len);
  std::string file(base64.len, '\0');
  WBLOCK decoded = writable(file);
  TBLOCK::BlockUnbase64(base64, decoded, true);
  file.resize(decoded.len);
  return file;
}

std::string fromHex(std::string_view text) {
  std::string file;
  int high = -1;
  for (const char c : text) {
    const int digit = hexValue(c);
    if (digit < 0 && !isSpace(c)) break;
    if (digit < 0) continue;
    if (high >= 0) file += static_cast<char>(high * 16 + digit);
    high = high < 0 ? digit : -1;
  }
  Purse::pay(8 * file.size());
  return file;
}

// The packed data begins at no fixed place.
std::string fromActiveMime(std::string_view text) {
  constexpr size_t kLongestFields = 256;
  const std::string file = fromBase64(text);
  std::string unpacked;
  for (size_t at = 0; (at = file.find('x', at)) < kLongestFields; ++at) {
    const auto packed = std::string_view(file).substr(at);
    if (inflateZlib(packed, {.ratio = -1}, unpacked) == InflateResult::ok) break;
  }
  return unpacked;
}

// Whether a text begins with another one, but for blanks in between: readers pass over them.
bool startsSpaced(std::string_view text, std::string_view start, bool ignoresCase) {
  size_t found = 0;
  for (size_t at = 0; at < text.size() && found < start.size(); ++at) {
    const char c = ignoresCase ? toLower(text[at]) : text[at];
    if (c == start[found])
      ++found;
    else if (!isSpace(c))
      return false;
  }
  return found == start.size();
}

// Adds the files that begin where the text has `start`. None hides the next one, since each search goes on
// right behind that start.
void addFiles(std::string_view text, std::string_view start, bool ignoresCase,
              std::string (*decode)(std::string_view), std::vector<std::string>& files) {
  Purse::pay(text.size() / 4);
  const char first = start.front(), other = ignoresCase ? toUpper(first) : first;
  const auto isFirst = [=](char c) { return c == first || c == other; };
  for (std::string_view::iterator at; (at = std::find_if(text.begin(), text.end(), isFirst)) != text.end();
       text.remove_prefix(1)) {
    text.remove_prefix(static_cast<size_t>(at - text.begin()));
    if (!startsSpaced(text, start, ignoresCase)) continue;
    std::string file = decode(text);
    if (fileType(file) == FileType::compound) files.push_back(std::move(file));
  }
}

void addRtfTemplates(std::string_view text, std::vector<ooxml_uri_s>& uris) {
  constexpr std::string_view mark = "\\*\\template";
  constexpr size_t longest = 2048;
  for (size_t at; (at = text.find(mark)) != text.npos;) {
    text.remove_prefix(at + mark.size());
    std::string_view target = text.substr(0, longest);
    target = target.substr(0, target.find('}'));
    if (target.find("://") != target.npos) uris.push_back({std::string(target), "attachedTemplate"});
    text.remove_prefix(target.size());
  }
}

void addXmlUris(std::string_view text, std::vector<ooxml_uri_s>& uris) {
  for (XmlTags tags(text); tags.next();) {
    if (tags.name() == "Relationship" && tags.attribute("TargetMode") == "External")
      uris.push_back({tags.attribute("Target"), tags.attribute("Type")});
    if (tags.name() == "attachedTemplate") uris.push_back({tags.attribute("w:val"), "attachedTemplate"});
  }
}

}  // namespace

void readOfficeText(std::string_view text, OfficeText& found) {
  std::string plain;
  if (xmlFromUtf16(text, plain)) text = plain;
  const bool isRtf = text.starts_with("{\\rt");
  if (isRtf)
    addRtfTemplates(text, found.uris);
  else
    addXmlUris(text, found.uris);
  addFiles(text, "0M8R4KGxGuE", false, fromBase64, found.files);
  addFiles(text, "QWN0aXZlTWltZ", false, fromActiveMime, found.files);
  if (isRtf) addFiles(text, "d0cf11e0a1b11ae1", true, fromHex, found.files);
}
