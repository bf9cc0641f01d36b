/*
 * Reads a whole message and keeps its parts. parseHeader and parsePart run in that order, once
 * until clear(); parsePart lists the parts, has the main ones chosen, then derives the attachments
 * and the delivery report from that list. The other parts belong to owned_; the lists and the main
 * parts are plain pointers to them or to the message itself.
 */
#include "mime/blockmsg.h"

#include <algorithm>
#include <utility>

#include "core/compare.h"

BLOCKMSG::BLOCKMSG() {
  message = this;
}

void BLOCKMSG::clear() {
  BLOCKPART::clear();
  rawMessage.empty();
  htmlPart = textPart = nullptr;
  parts.clear();
  attachments.clear();
  owned_.clear();
  reportType = {};
  dsn.clear();
  mediaTypes.empty();
  documents_.clear();
  otherReadings.clear();
  innerLetters_.clear();
}

void BLOCKMSG::parseHeader(TBLOCK text) {
  if (flags & pfParsed) return;
  while (!text.empty() && !text.back()) --text.len;
  BLOCKPART::parseHeader(text);
  // Taken before parsePart, which adds flags of the body, such as pfDsn.
  headerFlags_ = flags;
}

void BLOCKMSG::parse(TBLOCK text) {
  parseHeader(text);
  parsePart();
}

bool BLOCKMSG::parseFromFile(const char* path) {
  rawMessage.empty();
  const bool loaded = rawMessage.loadFrom(path);
  // Also after a failed load: the empty message then still has itself as its one part.
  parse(rawMessage.block());
  return loaded;
}

void BLOCKMSG::addPart(std::unique_ptr<BLOCKPART> part) {
  // The pointer is taken before the move, which leaves part null.
  parts.push_back(part.get());
  owned_.push_back(std::move(part));
}

void BLOCKMSG::parseInner(TBLOCK text, BLOCK&& buffer) {
  rawMessage = std::move(buffer);
  parseHeader(text);
  BLOCKPART::parsePart();
}

void BLOCKMSG::parsePart() {
  if (!parts.empty()) return;  // it took texts
  BLOCKPART::parsePart();
  if (contentKind != pcMultipart) parts.push_back(this);
  partLocate();

  if (textPart && !htmlPart) {
    const TBLOCK text = textPart->body.withoutLineEnds();
    if (syntax::beginsWith(text, "<html>") || syntax::beginsWith(text, "<!doctype")) {
      // Noted first, while textPart is still set: programs that go by the type show this page as
      // text.
      addReading({textPart});
      htmlPart = std::exchange(textPart, nullptr);
    }
  }
  attachments.clear();
  std::copy_if(parts.rbegin(), parts.rend(), std::back_inserter(attachments),
               [](const BLOCKPART* part) { return part->flags & (pfAttachment | pfInline); });
  parseReport();
}

void BLOCKMSG::parseReport() {
  const auto report = std::ranges::find_if(parts, [](const BLOCKPART* part) {
    return syntax::beginsWith(part->contentType, "message/delivery-status");
  });
  if (report == parts.end()) return;
  flags |= pfDsn;
  dsn.setContent((*report)->body);
}

TBLOCK BLOCKMSG::getTextBlock() const {
  return textPart ? textPart->decodeContent() : TBLOCK{};
}

TBLOCK BLOCKMSG::getHtmlBlock() const {
  return htmlPart ? htmlPart->decodeContent() : TBLOCK{};
}
