// "Hdr", the shape of a header: a letter for each field that the sender's program wrote, in their order, then
// "@" and letters for what its values look like.
#include <algorithm>

#include "message/tqxmsg.h"
#include "shapes/patternletter.h"

namespace {

// Fields with the letters A and u don't count; those of relays (R) are never shown.
constexpr char ignored[] = "Au", relayField = 'R';
constexpr char senderFields[] = "DFST";  // that only the sender's program writes

bool isOneOf(char c, const char* letters) {
  return std::string_view(letters).find(c) != std::string_view::npos;
}

// Takes out the letters of the Message-ID, and of the Date next to it, that a relay added.
void cutRelayLetters(STR& shape) {
  constexpr struct {
    std::string_view letters;
    bool atStart;
    uint32_t cut;  // so many of them
  } places[] = {{"IDS", false, 2}, {"DIS", false, 2}, {"ID", true, 2}, {"DI", true, 2}, {"ID", false, 2},
                {"DI", false, 2},  {"I", true, 1},    {"I", false, 1}, {"IS", false, 1}};
  for (const auto& [letters, atStart, cut] : places) {
    if (shape.size() < letters.size()) continue;
    const size_t at = atStart ? 0 : shape.size() - letters.size();
    if (!TBLOCK::EqualFolded(toBlock(std::string_view(shape).substr(at, letters.size())), toBlock(letters)))
      continue;
    shape.erase(at, cut);
    return;
  }
}

}  // namespace

char TQXMSG::fieldLetter(TBLOCK name) {
  constexpr size_t most = 1024, longest = 64;
  auto& [dictionary, letters] = fieldLetters_;
  if (dictionary != dico.shared() || letters.size() == most) {
    dictionary = dico.shared();
    letters.clear();
  }
  if (const auto known = letters.find(name.view()); known != letters.end()) return known->second;
  const TBLOCK kind = dico->matchFirstNamedLine("HdrFieldNames", name);
  const char letter = kind.empty() ? '\0' : static_cast<char>(kind.front());
  if (name.len <= longest) letters.emplace(name.view(), letter);
  return letter;
}

void TQXMSG::buildHeaderAdn(STR& out) {
  out.clear();
  const bool isToNobody = TBLOCK::BlockContainsStr(header.hdrTo, "undisclosed-recipients");
  bool sent = false;  // whether a field of the sender's program was there
  for (TBLOCK line : msg.headerLines) {
    const TBLOCK name = TBLOCK::BlockBeforeChar(line, ':', true);
    if (!line.ptr || name.empty() || TBLOCK::IsBlockPrefixedByStr(name, "x-spam")) continue;
    const char letter = fieldLetter(name);
    if (!letter || isOneOf(letter, ignored)) continue;
    if (letter == relayField) {
      if (!sent) out.clear();
      continue;
    }
    sent = sent || isOneOf(letter, senderFields);
    if (letter != 'T' || !isToNobody) out += letter;
  }
  if (relays.idFromMta) cutRelayLetters(out);

  const auto add = [&](const SectionName& section, TBLOCK value, TBLOCK shape, char other) {
    out += value.empty() ? '0' : PatternLetter(dico.index(), section, shape, other);
  };
  const auto ofProgram = [](bool isKnown, bool isOdd) { return !isKnown ? '?' : isOdd ? '!' : '='; };
  out += '@';
  add("HdrAdnContentType", msg.mimeType, msg.mimeType, '?');
  add("HdrAdnEncoding", msg.contentTransferEncoding, msg.contentTransferEncoding, '?');
  add("HdrAdnId", relays.idFromMta ? TBLOCK{} : header.hdrMessageId, shapes.adnId.block(),
      ofProgram(ids.messageIdValue.isMimeOle, ids.messageIdValue.flags));
  add("HdrAdnBound", header.hdrBoundary, shapes.adnBound.block(),
      ofProgram(ids.mimeOleBound.found, ids.mimeOleBound.forged));
  add("HdrAdnMailer", header.hdrMailer, header.hdrMailer, '?');
  add("HdrAdnUserAgent", header.hdrUserAgent, header.hdrUserAgent, '?');
}

void TQXMSG::addCharsetToHdr() {
  constexpr size_t letters = 6;  // behind "@" until then
  const size_t at = shapes.hdr.find('@');
  if (at == STR::npos || shapes.hdr.size() - at - 1 != letters) return;
  const TBLOCK names[] = {msg.charset.name, body.textCharset.name, header.subjectCharset.name,
                          header.fromCharset.name};
  const auto name = std::ranges::find_if(names, [](TBLOCK b) { return !b.empty(); });
  shapes.hdr += name == std::end(names) ? '0' : PatternLetter(dico.index(), "HdrCharset", *name, '?');
}

// Letters of the fields with a tab behind their colon.
void TQXMSG::getTabAdn(STR& out) {
  out.clear();
  for (TBLOCK line : msg.headerLines) {
    const TBLOCK name = TBLOCK::BlockBeforeChar(line, ':');
    if (line.empty() || line.front() != '\t') continue;
    if (const char letter = fieldLetter(name)) out += letter;
  }
}

// "Hdr" whatever the order of the header fields: the letters before "@" sorted, of each at most two.
void TQXMSG::sortHeaderShape() {
  const size_t at = std::min(shapes.hdr.find('@'), shapes.hdr.size());
  STR letters = shapes.hdr.substr(0, at);
  TBLOCK::BlockSort(letters.block());
  shapes.sortHdr.clear();
  for (const char c : letters) {
    const size_t n = shapes.sortHdr.size();
    const bool thirdOfRun = n > 1 && shapes.sortHdr[n - 1] == c && shapes.sortHdr[n - 2] == c;
    if (!thirdOfRun || !(BitChars[static_cast<uint8_t>(c)] & (bitAlpha | bitDigit))) shapes.sortHdr += c;
  }
  shapes.sortHdr.append(shapes.hdr, at);
}
