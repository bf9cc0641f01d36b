/*
 * Walks through the parts of a message and through the messages found inside them, and stops at
 * the first signature. Parts, inner messages and their parts are handled by the same functions
 * calling each other, held back by a depth and by a count of bytes that all levels share.
 */
#include "checks/virusscan.h"

#include "core/compare.h"

namespace {

constexpr uint32_t kDeepest = 8;  // messages within messages

class SignatureScan {
 public:
  SignatureScan(const HSTUFF& dico, const TQKSECTION* section, uint32_t size)
      : dico_(dico), lines_(dico.lines(section)), innerTexts_(uint64_t{size} * kDeepest) {}

  uint32_t scan(const BLOCKMSG& msg, uint32_t depth) {
    for (const BLOCKPART* part : msg.parts)
      if (const uint32_t found = scan(msg, *part, depth)) return found;
    return 0;
  }

 private:
  uint32_t scan(const BLOCKMSG& msg, const BLOCKPART& part, uint32_t depth) {
    // The main text may talk of signatures, so it isn't compared, but it is still searched for a
    // message inside.
    if (!msg.isMain(&part))
      if (const uint32_t found = match(part.body)) return found;

    if (syntax::isSame(part.mimeType, "message/rfc822"))
      if (const uint32_t found = scanInner(part.body, depth)) return found;
    // Attachments of other kinds are not searched for a forwarded header.
    if (part.contentKind != pcNone && !syntax::isSame(part.mimeType, "text/plain")) return 0;
    // A message that was returned or forwarded as text.
    const int64_t header = syntax::find(part.body, "Received: ");
    return header < 0 ? 0 : scanInner(part.body.from(static_cast<uint32_t>(header)), depth);
  }

  // Lines without a signature are counted, too, so that the number fits GetVirusName. Case
  // matters.
  uint32_t match(TBLOCK body) const {
    uint32_t number = 0;
    for (const TQKLINE& line : lines_) {
      ++number;
      TBLOCK signature = dico_.lineText(line);
      TBLOCK::BlockBeforeChar(signature, '=');
      if (!signature.empty() && body.view().find(signature.view()) != std::string_view::npos) return number;
    }
    return 0;
  }

  uint32_t scanInner(TBLOCK text, uint32_t depth) {
    // The outermost call has depth 0, so eight levels can be opened.
    if (depth == kDeepest || text.len > innerTexts_) return 0;
    innerTexts_ -= text.len;
    BLOCKMSG inner;
    inner.parse(text);
    return scan(inner, depth + 1);
  }

  const HSTUFF& dico_;
  const HSTUFF::Lines lines_;
  uint64_t innerTexts_;  // bytes that may still be read: a sound message has each byte once at each depth
};

}  // namespace

uint32_t VirusScanMsg(TQXDICO* dico, const TQKSECTION* section, const BLOCKMSG* msg) {
  return dico && msg ? SignatureScan(dico->index(), section, msg->partText.len).scan(*msg, 0) : 0;
}

TBLOCK GetVirusName(TQXDICO* dico, const TQKSECTION* section, uint32_t index) {
  if (!dico || !index) return {};
  const HSTUFF::Lines lines = dico->index().lines(section);
  // Compared in 64 bits, since a large index would turn negative in 32.
  if (int64_t{index} > lines.end() - lines.begin()) return {};
  TBLOCK text = dico->index().lineText(lines.begin()[index - 1]);
  return text.find('=') < 0 ? TBLOCK{} : TBLOCK::BlockBeforeChar(text, '=');
}
