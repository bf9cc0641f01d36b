// "Hdr", the shape of a header: a letter for each field that the sender's program wrote, in their order, then
// "@" and letters for what its values look like.
#include <algorithm>

#include "core/compare.h"
#include "message/stages.h"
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
    if (!syntax::equal(toBlock(std::string_view(shape).substr(at, letters.size())), toBlock(letters)))
      continue;
    shape.erase(at, cut);
    return;
  }
}

}  // namespace

char TQXMSG::fieldLetter(TBLOCK name) const {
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

void buildHeaderAdn(const TQXMSG& message, STR& out) {
  out.clear();
  const bool isToNobody = syntax::contains(message.header.hdrTo, "undisclosed-recipients");
  bool sent = false;  // whether a field of the sender's program was there
  for (TBLOCK line : message.msg.headerLines) {
    const TBLOCK name = TBLOCK::BlockBeforeChar(line, ':', true);
    if (!line.ptr || name.empty() || syntax::beginsWith(name, "x-spam")) continue;
    const char letter = message.fieldLetter(name);
    if (!letter || isOneOf(letter, ignored)) continue;
    if (letter == relayField) {
      if (!sent) out.clear();
      continue;
    }
    sent = sent || isOneOf(letter, senderFields);
    if (letter != 'T' || !isToNobody) out += letter;
  }
  if (message.relays.idFromMta) cutRelayLetters(out);

  const auto add = [&](const SectionName& section, TBLOCK value, TBLOCK shape, char other) {
    out += value.empty() ? '0' : PatternLetter(message.dico.index(), section, shape, other);
  };
  const auto ofProgram = [](bool isKnown, bool isOdd) { return !isKnown ? '?' : isOdd ? '!' : '='; };
  out += '@';
  add("HdrAdnContentType", message.msg.mimeType, message.msg.mimeType, '?');
  add("HdrAdnEncoding", message.msg.contentTransferEncoding, message.msg.contentTransferEncoding, '?');
  add("HdrAdnId", message.relays.idFromMta ? TBLOCK{} : message.header.hdrMessageId,
      message.shapes.adnId.block(),
      ofProgram(message.ids.messageIdValue.isMimeOle, message.ids.messageIdValue.flags));
  add("HdrAdnBound", message.header.hdrBoundary, message.shapes.adnBound.block(),
      ofProgram(message.ids.mimeOleBound.found, message.ids.mimeOleBound.forged));
  add("HdrAdnMailer", message.header.hdrMailer, message.header.hdrMailer, '?');
  add("HdrAdnUserAgent", message.header.hdrUserAgent, message.header.hdrUserAgent, '?');
}

void addCharsetToHdr(const TQXMSG& message, STR& hdr) {
  constexpr size_t letters = 6;  // behind "@" until then
  const size_t at = hdr.find('@');
  if (at == STR::npos || hdr.size() - at - 1 != letters) return;
  const TBLOCK names[] = {message.msg.charset.name, message.body.textCharset.name,
                          message.header.subjectCharset.name, message.header.fromCharset.name};
  const auto name = std::ranges::find_if(names, [](TBLOCK b) { return !b.empty(); });
  hdr += name == std::end(names) ? '0' : PatternLetter(message.dico.index(), "HdrCharset", *name, '?');
}

// Letters of the fields with a tab behind their colon.
void getTabAdn(const TQXMSG& message, STR& out) {
  out.clear();
  for (TBLOCK line : message.msg.headerLines) {
    const TBLOCK name = TBLOCK::BlockBeforeChar(line, ':');
    if (line.empty() || line.front() != '\t') continue;
    if (const char letter = message.fieldLetter(name)) out += letter;
  }
}

// "Hdr" whatever the order of the header fields: the letters before "@" sorted, of each at most two.
void sortHeaderShape(const STR& hdr, STR& sortHdr) {
  const size_t at = std::min(hdr.find('@'), hdr.size());
  STR letters = hdr.substr(0, at);
  TBLOCK::BlockSort(writable(letters));
  sortHdr.clear();
  for (const char c : letters) {
    const size_t n = sortHdr.size();
    const bool thirdOfRun = n > 1 && sortHdr[n - 1] == c && sortHdr[n - 2] == c;
    if (!thirdOfRun || !(BitChars[static_cast<uint8_t>(c)] & (bitAlpha | bitDigit))) sortHdr += c;
  }
  sortHdr.append(hdr, at);
}
