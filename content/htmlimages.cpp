#include "content/htmlimages.h"

#include <algorithm>

#include "content/tagparams.h"
#include "core/compare.h"

namespace {

constexpr uint32_t kMaxCandidates = 256;  // URLs read from one srcset
constexpr uint32_t kMaxSizes = 32;
constexpr char kCid[] = "cid:";
constexpr uint32_t kCidLength = 4;

// Attributes that may well hold another address than the image.
constexpr std::string_view kImageNames[] = {"src",  "dynsrc", "longdesc", "lowsrc",  "alt",
                                            "name", "title",  "id",       "onclick", "onmouse*"};

// A candidate of a srcset without its descriptor, as in "big.png 480w".
TBLOCK candidateUrl(TBLOCK candidate) {
  uint32_t start = candidate.len;
  while (start && !(BitChars[candidate[start - 1]] & bitWhiteSpace)) --start;
  const TBLOCK descriptor = candidate.from(start);
  if (!start || descriptor.len < 2 || !descriptor.first(descriptor.len - 1).all(bitDigit)) return candidate;
  const uint8_t unit = TBLOCK::AsciiLowerTable[descriptor.back()];
  return unit == 'w' || unit == 'x' ? candidate.first(start - 1) : candidate;
}

// Keeps the strings distinct, whatever their case, and in order.
void insertSorted(STRVECT& strings, STR added) {
  const auto upper = [](char c) { return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : static_cast<uint8_t>(c); };
  const auto isLess = [&](const STR& a, const STR& b) {
    return std::ranges::lexicographical_compare(a, b, {}, upper, upper);
  };
  uint32_t place = 0;
  while (place < strings.count() && isLess(strings[place], added)) ++place;
  if (place < strings.count() && !isLess(added, strings[place])) return;
  strings.append(std::move(added));
  for (uint32_t i = strings.count() - 1; i > place; --i) std::swap(strings[i], strings[i - 1]);
}

void countImage(HtmlFindings& found, bool isMap, TBLOCK width, TBLOCK height) {
  const bool inAnchor = found.flags & hcfAnchor;
  ++found.imageCount;
  found.linkedImageCount += inAnchor + isMap;
  found.mapImageCount += isMap;
  found.lateImageCount += (found.flags & hcfBodyClosed) != 0;
  if (found.flags & hcfNotEmpty) return;
  found.imageBeforeText = true;
  found.linkedImageBeforeText |= inAnchor || isMap;
  const auto toInt = [](TBLOCK size) { return size.empty() ? 0 : TBLOCK::BlockToInt(size, -1); };
  found.leadImageHeight = std::max(found.leadImageHeight, toInt(height));
  found.leadImageWidth = std::max(found.leadImageWidth, toInt(width));
}

}  // namespace

void PageImages::doImage(const THITEM& tag, const ElementStack& elements) {
  TBLOCK width, height, alt, value;
  GetTagParamValue(tag, "height", height);
  GetTagParamValue(tag, "width", width);
  countImage(page_, syntax::contains(tag.text, "usemap"), width, height);
  page_.tableImageCount += elements.isInTable();
  if (page_.flags & hcfAnchor) page_.setFlag(hcfEmptyLink, false);
  if (GetTagParamValue(tag, "alt", alt)) page_.titles.append(alt);

  if (GetTagParamValue(tag, "srcset", value)) {
    std::vector<TBLOCK> urls;
    for (TBLOCK rest = value; urls.size() < kMaxCandidates && !rest.empty();)
      if (const TBLOCK candidate = TBLOCK::BlockBeforeChar(rest, ',', true); !candidate.empty())
        urls.push_back(parseImg(candidateUrl(candidate)));
    if (detectHideUrl(tag, kImageNames, value, urls)) page_.setFlag(hcfHideImgUrl, true);
    for (const TBLOCK url : urls) page_.images.add(url, links_.href(), alt);
  }
  if (GetTagParamValue(tag, "src", value)) {
    const TBLOCK image = parseImg(value);
    if (detectHideUrl(tag, kImageNames, value, {&image, 1})) page_.setFlag(hcfHideImgUrl, true);
    page_.images.add(image, links_.href(), alt);
    const bool isCid = syntax::beginsWith(image, kCid);
    page_.cidImageCount += isCid;
    if (elements.look().hasBox()) text_.addImage(isCid);
    links_.addAnchorImage(image);
  }
  if (!width.empty() && !height.empty() && page_.imageSizes.count() < kMaxSizes) {
    STR size;
    TBLOCK::AppendBlockToStr(width, size);
    size += 'x';
    TBLOCK::AppendBlockToStr(height, size);
    insertSorted(page_.imageSizes, std::move(size));
  }
  GetTagParamValue(tag, "dynsrc", value);
  page_.popupCount += syntax::find(value, "window.open") > 0;
}

TBLOCK PageImages::parseImg(TBLOCK image) {
  if (syntax::beginsWith(image, "image/") || syntax::beginsWith(image, "data:image/"))
    image = TBLOCK::BlockBeforeChar(image, ',');
  return links_.baseUrl(DecodeUrl(source_.at(image), page_.urlDecodeCount, false));
}

void PageImages::parseBackgroundImg(const THITEM& tag) {
  TBLOCK value;
  if (!GetTagParamValue(tag, "background", value)) return;
  const bool isBody = tag.tag == htBody;
  if (isBody) page_.setFlag(hcfBodyBackground, true);
  if (!syntax::beginsWith(value, kCid)) return;
  value.advance(kCidLength);
  if (isBody) {
    page_.setFlag(hcfBodyEmbedBackground, true);
    page_.bodyBackgroundCid = value;
  }
  page_.backgroundImages.append(links_.baseUrl(source_.at(value)));
}
