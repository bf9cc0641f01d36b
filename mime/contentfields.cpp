// The header side of a part: its lines and what the Content fields say.
#include <algorithm>
#include <vector>

#include "content/tagparams.h"
#include "core/compare.h"
#include "mime/blockmsg.h"

namespace {

// In the order of PartContent.
constexpr const char* kMediaTypes[] = {"text", "multipart", "image", "application", "message", "audio"};

// Appends one section of a parameter written in the form of RFC 2231. The first one may name the charset.
void appendSection(TBLOCK value, bool encoded, bool first, TCharset& charset, BLOCK& out) {
  value = TBLOCK::BlockBeforeUnquotedChar(value, ' ').unquoted();
  if (!encoded) {
    out.add(value);
    return;
  }
  if (first && std::count(value.begin(), value.end(), '\'') >= 2) {
    charset.setName(TBLOCK::BlockBeforeChar(value, '\''));
    TBLOCK::BlockBeforeChar(value, '\'');  // the language
  }
  const uint32_t start = out.length();
  out.add(value);
  int32_t obfuscations = 0;
  TBLOCK text = DecodeUrl(out.block().from(start), obfuscations, true);
  charset.decode(text, text);
  if (!text.empty()) std::memmove(out.data() + start, text.ptr, text.len);
  out.removeEnd(out.length() - start - text.len);
}

// Joins the pieces of a parameter ("*=value", "0*=value", "1=value" without their first star) in the order of
// their numbers, up to the first number that is missing. False when that gives nothing.
bool ParseRFC2231Field(const TBLOCKVECT& pieces, BLOCK& out) {
  if (!pieces.count()) return false;
  struct Section {
    int32_t number;
    uint32_t place;
    TBLOCK value;
    bool encoded;
  };
  std::vector<Section> sections;
  Section whole{-1, 0, {}, true};  // the last value given in one piece: it replaces what stands before it
  uint32_t place = 0, length = 0;
  for (TBLOCK value : pieces) {
    ++place;
    const TBLOCK key = TBLOCK::BlockBeforeChar(value, '=', true);
    length += value.len;
    if (key.empty())
      whole = {0, place, value, true};
    else if (const int32_t number = TBLOCK::BlockToInt(key, -1); number >= 0)
      sections.push_back({number, place, value, key.back() == '*'});
  }
  std::ranges::stable_sort(sections, {}, &Section::number);

  out.empty();
  out.addSpace(length);
  TCharset charset;
  if (whole.place) appendSection(whole.value, true, true, charset, out);
  int32_t expected = 0;
  uint32_t latest = 0;  // place of the last piece needed so far
  for (const Section& section : sections) {
    if (section.number < expected) continue;  // given twice
    if (section.number > expected++) break;
    latest = std::max(latest, section.place);
    if (latest > whole.place) appendSection(section.value, section.encoded, !section.number, charset, out);
  }
  return out.length() > 0;
}

}  // namespace

void BLOCKPART::parse(TBLOCK text) {
  parseHeader(text);
  parsePart();
}

void BLOCKPART::parseHeader(TBLOCK text) {
  partText = trimPart(text);
  int bodyLines = 0;
  const TBLOCK head = TBLOCK::GetBlockHeader(partText, bodyLines);
  if (bodyLines) flags |= pfHeaderAnomaly;
  headerCopy.add(head);
  header = headerCopy.block();
  TBLOCK::BlockParseHeader(header, headerLines, true);
  body = partText.from(head.len);
  bodyLength = body.len;
  parseHeaderFields();

  // The alternatives inside an alternative, and what comes first in a related part, are choices of the outer
  // alternative.
  const BLOCKPART* const outer = parent ? parent->parent : nullptr;
  if (outer && outer->multipartType == mtAlternative &&
      (parent->multipartType == mtAlternative ||
       (parent->multipartType == mtRelated && parent->childCount == 1)))
    parent = parent->parent;
}

int32_t BLOCKPART::parseContentType(TBLOCK type) {
  const auto* const found =
      std::ranges::find_if(kMediaTypes, [=](auto name) { return TBLOCK::IsBlockPrefixedByStr(type, name); });
  return static_cast<int32_t>(found - kMediaTypes);  // pcOther follows them
}

// Takes a file name that a parameter gives whole, or the piece that it gives of one.
void BLOCKPART::readNameParam(TBLOCK param, const char* name, TBLOCK& value, TBLOCKVECT& pieces) {
  bool quoted = false;
  if (TBLOCK::BlockToken(param, name, '=', &quoted)) {
    value = param;
    if (!quoted && message) message->flags |= pfUnquotedName;
  } else if (TBLOCK::IsBlockPrefixedByStr(param, name)) {
    param.advance(static_cast<uint32_t>(std::strlen(name)));
    if (!param.empty() && param.front() == '*') pieces.append(param.from(1));
  }
}

void BLOCKPART::parseHeaderFields() {
  contentType = findHeaderValue("Content-Type");
  contentDisposition = findHeaderValue("Content-Disposition");
  contentTransferEncoding = findHeaderValue("Content-Transfer-Encoding");
  contentLocation = findHeaderValue("Content-Location");
  contentId = findHeaderValue("Content-Id");
  if (const int64_t open = contentId.find('<'); open >= 0) {
    TBLOCK id = contentId.from(static_cast<uint32_t>(open) + 1);
    if (id.find('>') >= 0) contentId = TBLOCK::BlockBeforeChar(id, '>');
  }
  parseTypeParams();
  parseDispositionParams();
}

void BLOCKPART::parseTypeParams() {
  if (contentType.empty()) return;
  TBLOCK rest = contentType;
  mimeType = TBLOCK::BlockBeforeUnquotedChar(rest, ';');
  contentKind = parseContentType(mimeType);
  TBLOCKVECT namePieces;
  while (!rest.empty()) {
    TBLOCK param = TBLOCK::BlockBeforeUnquotedChar(rest, ';');
    if (contentKind == pcOther && TBLOCK::BlockToken(param, "type", '=')) {
      mimeType = param;
      contentKind = parseContentType(mimeType);
    } else if (TBLOCK::BlockToken(param, "boundary", '=')) {
      boundary = param;
    } else if (TBLOCK::BlockToken(param, "report-type", '=')) {
      if (message) message->reportType = param;
    } else if (TBLOCK::BlockToken(param, "charset", '=')) {
      TBLOCK name = TBLOCK::BlockBeforeUnquotedChar(param, ';');
      charset.setName(TBLOCK::BlockBeforeUnquotedChar(name, ' '));
    } else {
      readNameParam(param, "name", nameParam, namePieces);
    }
  }
  if (ParseRFC2231Field(namePieces, nameBuffer2231)) nameParam = nameBuffer2231.block();

  if (contentKind == pcOther && EndsWith(mimeType, "/html")) contentKind = pcText;
  if (contentKind == pcMultipart && boundary.empty()) {
    flags |= pfHeaderAnomaly;
    contentKind = pcText;
  }
  if (contentKind != pcMultipart && !boundary.empty()) flags |= pfHeaderAnomaly;
}

void BLOCKPART::parseDispositionParams() {
  TBLOCK rest = contentDisposition;
  dispositionType = TBLOCK::BlockBeforeUnquotedChar(rest, ';');
  if (TBLOCK::BlockCompareStr(dispositionType, "attachment")) flags |= pfAttachment;
  if (TBLOCK::BlockCompareStr(dispositionType, "inline")) flags |= pfInline;
  TBLOCKVECT namePieces;
  while (!rest.empty())
    readNameParam(TBLOCK::BlockBeforeUnquotedChar(rest, ';'), "filename", filenameParam, namePieces);
  if (ParseRFC2231Field(namePieces, filenameBuffer2231)) filenameParam = filenameBuffer2231.block();
}
