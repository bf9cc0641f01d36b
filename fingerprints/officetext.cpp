#include "fingerprints/officetext.h"

#include "core/ascii.h"
#include "core/wblock.h"
#include "toolkit/filetype.h"
#include "toolkit/inflate.h"
#include "toolkit/xml.h"

namespace {

// Each takes what it decodes from the text.

std::string takeBase64(std::string_view& text) {
  constexpr std::string_view others = "<>\"'&;:-%{}()[]#";  // end it in XML, in MIME and in scripts
  const TBLOCK base64 = toBlock(text.substr(0, text.find_first_of(others)));
  text.remove_prefix(base64.len);
  std::string file(base64.len, '\0');
  WBLOCK decoded = writable(file);
  TBLOCK::BlockUnbase64(base64, decoded, true);
  file.resize(decoded.len);
  return file;
}

std::string takeHex(std::string_view& text) {
  std::string file;
  int high = -1;
  for (; !text.empty(); text.remove_prefix(1)) {
    const int digit = hexValue(text.front());
    if (digit < 0 && !isSpace(text.front())) break;
    if (digit < 0) continue;
    if (high >= 0) file += static_cast<char>(high * 16 + digit);
    high = high < 0 ? digit : -1;
  }
  return file;
}

// The packed data begins at no fixed place.
std::string takePacked(std::string_view& text, Budget& budget) {
  constexpr size_t kLongestFields = 256;
  const std::string file = takeBase64(text);
  std::string unpacked;
  for (size_t at = 0; (at = file.find('x', at)) < kLongestFields; ++at) {
    const auto packed = std::string_view(file).substr(at);
    if (inflateZlib(packed, {.ratio = -1}, budget, unpacked) == InflateResult::ok) break;
  }
  return unpacked;
}

// Adds the files that begin where the text has `start`, whatever its case. None hides the next one, since
// each search goes on right behind that start.
template <class Take>
void addFiles(std::string_view text, std::string_view start, Take take, Budget& budget,
              std::vector<std::string>& files) {
  for (int64_t at; (at = TBLOCK::FindFolded(toBlock(text), toBlock(start))) >= 0;) {
    text.remove_prefix(static_cast<size_t>(at));
    std::string_view rest = text;
    std::string file = take(rest);
    if (!budget.take(text.size() - rest.size())) break;
    if (fileType(file) == FileType::compound) files.push_back(std::move(file));
    text.remove_prefix(start.size());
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

OfficeText readOfficeText(std::string_view text, Budget& budget) {
  OfficeText found;
  std::string plain;
  if (xmlFromUtf16(text, plain)) text = plain;
  const auto add = [&](std::string_view start, auto take) {
    addFiles(text, start, take, budget, found.files);
  };
  add("0M8R4KGxGuE", takeBase64);
  add("QWN0aXZlTWltZ", [&](std::string_view& rest) { return takePacked(rest, budget); });
  if (text.starts_with("{\\rt")) {
    add("d0cf11e0a1b11ae1", takeHex);
    addRtfTemplates(text, found.uris);
  } else if (budget.take(text.size())) {
    addXmlUris(text, found.uris);
  }
  return found;
}
