#include "mime/blockmsg.h"

#include <algorithm>
#include <utility>

#include "core/compare.h"

namespace {

bool isAttached(const BLOCKPART* part) {
  return part->flags & pfAttachment;
}

// An attachment may be the message's text, but not beside the parts of a mixed message.
bool mayBeMain(const BLOCKPART* part) {
  if (part->flags & pfEpilogue) return false;
  return !isAttached(part) || !part->parent || part->parent->multipartType != mtMixed;
}

}  // namespace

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
}

void BLOCKMSG::parseHeader(TBLOCK text) {
  if (flags & pfParsed) return;
  while (!text.empty() && !text.back()) --text.len;
  BLOCKPART::parseHeader(text);
}

void BLOCKMSG::parse(TBLOCK text) {
  parseHeader(text);
  parsePart();
}

bool BLOCKMSG::parseFromFile(const char* path) {
  rawMessage.empty();
  const bool loaded = rawMessage.loadFrom(path);
  parse(rawMessage.block());
  return loaded;
}

void BLOCKMSG::addPart(std::unique_ptr<BLOCKPART> part) {
  parts.push_back(part.get());
  owned_.push_back(std::move(part));
}

void BLOCKMSG::parsePart() {
  BLOCKPART::parsePart();
  if (contentKind != pcMultipart) parts.push_back(this);
  partLocate();

  if (textPart && !htmlPart) {
    const TBLOCK text = textPart->body.withoutLineEnds();
    if (TBLOCK::IsBlockPrefixedByStr(text, "<html>") || TBLOCK::IsBlockPrefixedByStr(text, "<!doctype"))
      htmlPart = std::exchange(textPart, nullptr);
  }
  attachments.clear();
  std::copy_if(parts.rbegin(), parts.rend(), std::back_inserter(attachments),
               [](const BLOCKPART* part) { return part->flags & (pfAttachment | pfInline); });
  parseReport();
}

// The first part of one of the types; within one alternative, the last that has a body.
BLOCKPART* BLOCKMSG::mainPart(std::initializer_list<const char*> types) const {
  BLOCKPART* main = nullptr;
  for (BLOCKPART* part : parts) {
    if (!mayBeMain(part) || !isAnyOf(part->mimeType, types)) continue;
    const bool isBetter = main && !part->body.empty() && part->parent == main->parent && part->parent &&
                          part->parent->multipartType == mtAlternative;
    if (!main || isBetter) main = part;
  }
  return main;
}

void BLOCKMSG::partLocate() {
  textPart = mainPart({"text/plain"});
  htmlPart = mainPart({"text/html", "text/x-amp-html"});

  const auto first = [this](auto&& test) {
    const auto found = std::ranges::find_if(parts, test);
    return found == parts.end() ? nullptr : *found;
  };
  const auto isBody = [](const BLOCKPART* part) { return !(part->flags & (pfAttachment | pfEpilogue)); };
  if (!textPart) {
    textPart = first([&](const BLOCKPART* part) {
      return part != htmlPart && isBody(part) && (part->contentKind == pcText || part->contentType.empty());
    });
  }
  if (!textPart && !htmlPart)
    textPart = first([&](const BLOCKPART* part) { return part->contentKind == pcNone && isBody(part); });
  if (!textPart && parts.size() == 1 && contentKind == pcOther) textPart = this;
  if (!textPart && !htmlPart) {
    const auto isPlain = [](const BLOCKPART* part) { return EndsWith(part->mimeType, "/plain"); };
    const auto isHtml = [](const BLOCKPART* part) {
      return EndsWith(part->mimeType, "/html") || EndsWith(part->mimeType, "/x-amp-html") ||
             part->fileKind == fkHtml;
    };
    // Never a multipart: its body isn't decoded into a copy, and main texts are rewritten in place.
    BLOCKPART* const part = first([&](const BLOCKPART* p) {
      return isAttached(p) && p->contentKind != pcMultipart && (isPlain(p) || isHtml(p));
    });
    if (part) (isPlain(part) ? textPart : htmlPart) = part;
  }

  for (BLOCKPART* part : {textPart, htmlPart}) {
    if (!part) continue;
    part->decodeContent();
    TBLOCK::BlockTrimChars(part->body, "\t\n\r ");  // and NUL
  }
}

void BLOCKMSG::parseReport() {
  const auto report = std::ranges::find_if(parts, [](const BLOCKPART* part) {
    return TBLOCK::IsBlockPrefixedByStr(part->contentType, "message/delivery-status");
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
