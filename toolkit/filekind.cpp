/*
 * Tells the kind of a file from the start of its base64 text, from its first decoded bytes, or
 * from its extension and MIME type. One table holds the plain prefixes and extensions, and
 * findKind searches whichever column it is given. Kinds that a fixed prefix can't settle are
 * tested in the functions themselves. The same table says which reader opens a kind.
 */
#include "toolkit/filekind.h"

#include <algorithm>
#include <string_view>

#include "core/compare.h"

namespace {

enum KindReader : uint8_t { rdNone, rdDocument, rdTar };

// Places left over are empty.
struct KindRow {
  FileKind kind;
  std::string_view extensions[5];
  KindReader reader = rdNone;
  std::string_view starts[4] = {}, base64[3] = {};  // first bytes, and how they are encoded
};

// Rows are tried from the top, and the first that fits counts. A row without texts in a column
// can't be found by that column: fkTar has no starts, as its mark stands further in.
constexpr KindRow kKinds[] = {
    {fkZip,
     {"zip", "rar"},
     rdDocument,
     {"PK\3\4", "PK\7\x8", "PK00PK", "Rar!\x1A\7"},
     {"UEsDB", "UEswMFBL", "UmFyIRoH"}},
    {fkPdf, {"pdf"}, rdDocument, {"%PDF-"}, {"JVBERi0x"}},
    {fkOle, {"doc", "xls"}, rdDocument, {"\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"}, {"0M8R4KGxGuEA"}},
    {fkRtf, {}, rdDocument, {"{\\rt"}},
    {fkTar, {"tar"}, rdTar},
    {fkGzip, {"gz", "tgz"}, rdTar},
    {fkBzip2, {"bz2", "tbz", "tbz2"}, rdTar},
    {fkXz, {"xz", "txz", "lzma"}, rdTar},
    {fk7z, {"7z"}, rdNone, {"7z\xBC\xAF\x27"}, {"N3q8ryccAA"}},
    {fkMail, {"eml"}},
    {fkExe, {"exe", "com"}},
    {fkIso, {"iso"}},
    {fkScript, {"js", "vb", "vbs", "jse", "vbe"}},
    {fkLnk, {"lnk"}},
    {fkScr, {"scr"}},
    {fkHta, {"hta"}},
    {fkAce, {"ace"}},
    {fkJar, {"jar"}},
    {fkWsf, {"wsf"}},
    {fkPif, {"pif"}},
    {fkChm, {"chm"}},
};

template <size_t n, class Fits>
FileKind findKind(const std::string_view (KindRow::*texts)[n], const Fits& fits) {
  for (const KindRow& row : kKinds)
    for (const std::string_view text : row.*texts) {
      // Each text starts with an empty one: without this stop, fkPdf, the first row with room left
      // in starts, would fit whatever reaches it.
      if (text.empty()) break;
      if (fits(text)) return row.kind;
    }
  return fkNone;
}

bool isReadBy(KindReader reader, int32_t kind) {
  // Kinds without a row, such as fkHtml, have no reader.
  return std::ranges::any_of(kKinds, [=](const KindRow& r) { return r.kind == kind && r.reader == reader; });
}

}  // namespace

FileKind fileKindByBase64(TBLOCK text, TBLOCK extension) {
  constexpr const char* mp3Encoders[] = {"TEFNRTMuOT", "xBTUUzLjk3", "MQU1FMy45"};
  const auto begins = [=](std::string_view start) { return syntax::beginsWith(text, start); };
  if (syntax::isSame(extension, "mp3") && std::ranges::any_of(mp3Encoders, begins)) return fkMp3;
  // "e1xyd" encodes "{\r" and the upper six bits of "t". The lower two bits, both 0, lead the next
  // character, which is therefore one of the first sixteen of the alphabet, A to P; "{\ru" would
  // give Q to f.
  if (begins("e1xyd")) return text.len > 6 && text[5] >= 'A' && text[5] <= 'P' ? fkRtf : fkNone;
  // "MZ" fills two characters and four bits of the third, 1010, which leaves 40 to 43: o to r.
  if (text.view().starts_with("TV") && text.len > 2 && text[2] >= 'o' && text[2] <= 'r')
    return fkExe;  // "MZ"
  return findKind(&KindRow::base64, begins);
}

FileKind fileKindByStart(TBLOCK start, TBLOCK extension) {
  const std::string_view text = start.view();
  const FileKind kind = findKind(&KindRow::starts, [=](std::string_view s) { return text.starts_with(s); });
  if (kind) return kind;
  constexpr size_t tarMark = 257;
  // The size is tested first because substr throws when it begins behind the end.
  if (text.size() > tarMark && text.substr(tarMark).starts_with("ustar")) return fkTar;
  if (text.starts_with("MZ") && text.substr(0, 64).find('\0') != text.npos) return fkExe;  // no text
  // Readers of PDF pass over what stands before it.
  if (syntax::isSame(extension, "pdf") && text.find("%PDF-") != text.npos) return fkPdf;
  // An MPEG frame begins with eleven set bits. FF FE, which opens UTF-16 texts, has them too, so
  // the extension must agree.
  const bool isSound = text.starts_with("ID3") || (text.size() > 1 && start[0] == 0xFF && start[1] >= 0xE0);
  return isSound && syntax::isSame(extension, "mp3") ? fkMp3 : fkNone;
}

FileKind fileKindByName(TBLOCK extension, TBLOCK mimeType) {
  if (syntax::beginsWithAny(extension, {"htm", "shtm"}) ||
      syntax::isAnyOf(mimeType, {"text/html", "text/x-amp-html"}))
    return fkHtml;
  if (syntax::isSame(mimeType, "message/rfc822")) return fkMail;
  // The MIME type of PDF counts only for files without an extension.
  if (extension.empty()) return syntax::isSame(mimeType, "application/pdf") ? fkPdf : fkNone;
  return findKind(&KindRow::extensions, [=](std::string_view e) { return syntax::isSame(extension, e); });
}

bool isPdf(std::string_view data) {
  // The whole mark must lie within the 1024 bytes, so it begins at 1019 at the latest.
  return data.substr(0, 1024).find("%PDF-") != data.npos;
}

bool isDocument(std::string_view data) {
  constexpr std::string_view zip = "PK";  // whatever follows: its directory stands at the end
  // No extension is passed on, so a PDF behind other bytes is left to isPdf.
  return data.starts_with(zip) || isDocumentKind(fileKindByStart(toBlock(data), {})) || isPdf(data);
}

bool isDocumentKind(int32_t kind) {
  return isReadBy(rdDocument, kind);
}

bool mayHoldTar(int32_t kind) {
  return isReadBy(rdTar, kind);
}
