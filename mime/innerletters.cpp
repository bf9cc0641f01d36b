/*
 * Turns parts that hold a letter, a calendar, a page or the like into messages of their own,
 * parsed by BLOCKMSG, and keeps them by the address of their part. in() sorts a part with
 * innerKind, read() builds the text to parse, and make() charges it against room_. So begin() has
 * to set the room before the first in(). What exceeds the room or the number of letters is left
 * out and sets isFull_.
 */
#include "mime/innerletters.h"

#include <algorithm>
#include <utility>

#include "core/compare.h"
#include "core/scanlimits.h"
#include "core/transfer.h"
#include "mime/blockmsg.h"
#include "mime/calendartext.h"
#include "mime/signeddata.h"

namespace {

enum InnerKind { ikNone, ikMessage, ikSigned, ikCalendar, ikMoreParts, ikPage, ikPlain };

// The first rule that applies wins. An epilogue is taken for more parts before its type is looked
// at. Letters and signed data count even as attachments, calendars don't. Of the remaining texts,
// those without pfKnownFile give ikNone.
InnerKind innerKind(const BLOCKPART& part) {
  const TBLOCK type = part.mimeType;
  const auto is = [=](std::initializer_list<std::string_view> types) { return syntax::isAnyOf(type, types); };
  if (part.contentKind == pcMultipart) return ikNone;
  if (part.flags & pfEpilogue) return ikMoreParts;
  if (part.fileKind == fkMail || syntax::endsWith(type, "/rfc822") ||
      is({"message/global", "message/news", "message/partial"}))
    return ikMessage;
  if (is({"application/pkcs7-mime", "application/x-pkcs7-mime"}) || syntax::isSame(part.extension, "p7m"))
    return ikSigned;
  if (part.flags & pfAttachment)
    return part.contentKind != pcText && part.fileKind == fkHtml ? ikPage : ikNone;
  if (is({"text/calendar", "text/x-vcalendar", "text/vcard", "text/x-vcard", "text/directory"}))
    return ikCalendar;
  if (is({"text/enriched", "text/richtext"}) || syntax::endsWith(type, "/xhtml+xml")) return ikPage;
  if (part.contentKind == pcText) {
    const bool isHtml = is({"text/html", "text/x-amp-html"});
    return !(part.flags & pfKnownFile) ? ikNone : isHtml ? ikPage : ikPlain;
  }
  if (part.contentKind == pcMessage) return ikPlain;
  if (part.contentKind != pcApplication || part.flags & pfKnownFile) return ikNone;
  return part.fileKind == fkHtml ? ikPage : syntax::isSame(part.extension, "txt") ? ikPlain : ikNone;
}

// Makes a text fit for a page: "<1\n" becomes "&lt;1<br>". A ">" may stay, as it opens no tag.
STR escaped(const STR& text) {
  STR out;
  for (const char c : text) {
    if (c == '<')
      out += "&lt;";
    else if (c == '&')
      out += "&amp;";
    else if (c == '\n')
      out += "<br>";
    else
      out += c;
  }
  return out;
}

constexpr uint32_t kReadPerCopied = 2;  // bytes that are read for the price of one that is copied and kept
constexpr uint64_t kForPart = 1000;     // about what one takes, however short it is

// Fields of a text in the internal form.
constexpr const char* kPlainText = "Content-Type: text/plain; charset=windows-1252";
constexpr const char* kPage = "Content-Type: text/html; charset=windows-1252";

}  // namespace

// These are defined here, where BLOCKMSG is complete, because the unique_ptr members of Letter
// need that to destroy it.
InnerLetters::InnerLetters() = default;
InnerLetters::InnerLetters(InnerLetters&&) noexcept = default;
InnerLetters::~InnerLetters() = default;

void InnerLetters::clear() {
  letters_.clear();
  isFull_ = false;
}

void InnerLetters::begin(uint32_t length) {
  room_ = uint64_t{ScanLimits::innerText} * std::max(length, ScanLimits::innerLength);
}

const InnerLetters::Letter* InnerLetters::in(const BLOCKPART& part) {
  if (innerKind(part) == ikNone) return nullptr;
  // A part that gave no message keeps its entry, so it isn't read again, but it counts towards the
  // limit.
  if (const auto known = letters_.find(&part); known != letters_.end())
    return known->second.message ? &known->second : nullptr;
  if (letters_.size() == ScanLimits::innerLetters) {
    isFull_ = true;
    return nullptr;
  }
  Letter& letter = letters_[&part];
  read(part, letter);
  return letter.message ? &letter : nullptr;
}

std::unique_ptr<BLOCKMSG> InnerLetters::make(TBLOCK text, BLOCK&& buffer) {
  // A text of 1000 bytes with a buffer of the same length costs 1000 + 500.
  const uint64_t cost = buffer.length() + text.len / kReadPerCopied;
  if (cost > room_) {
    isFull_ = true;
    return nullptr;
  }
  room_ -= cost;
  auto message = std::make_unique<BLOCKMSG>();
  message->parseInner(text, std::move(buffer));
  // The number of parts is known only after parsing. The charge stops at what is left, since room_
  // is unsigned and would wrap: with 2500 left, 3 parts take it to 0.
  room_ -= std::min(room_, kForPart * message->parts.size());
  return message;
}

std::unique_ptr<BLOCKMSG> InnerLetters::make(const STR& fields, TBLOCK body) {
  BLOCK text(static_cast<uint32_t>(std::min<uint64_t>(fields.size() + uint64_t{body.len}, UINT32_MAX)));
  text.add(fields.block());
  text.add(toBlock("\r\n\r\n"));
  text.add(body);
  const TBLOCK whole = text.block();
  return make(whole, std::move(text));
}

void InnerLetters::read(const BLOCKPART& part, Letter& letter) {
  BLOCK buffer{0, 0};
  const TBLOCK content = part.rawContent(buffer);
  // The fields are made anew with the type wanted here, so the part's own type no longer matters;
  // its charset is passed on if it has a family.
  const auto typed = [&](const char* type) {
    const STR charset = part.charset.family ? "; charset=\"" + STR(part.charset.name) + "\"" : STR();
    return make(STR("Content-Type: ") + type + charset, content);
  };
  switch (innerKind(part)) {
    case ikNone:
      break;
    case ikMessage:
    case ikSigned: {
      const bool isSigned = innerKind(part) == ikSigned;
      const TBLOCK text = isSigned ? SignedText(content, buffer) : content;
      if (text.empty()) break;
      letter.message = make(text, std::move(buffer));
      letter.isLetter = !isSigned;
      letter.isSigned = isSigned;
      if (!letter.message || isSigned) break;
      STR head;
      for (const char* const name : {"Subject", "From"}) {
        TCharset charset;
        BLOCK value;
        head.add(DecodeHeaderText(letter.message->findHeaderValue(name), charset, value));
        head += '\n';
      }
      // Two newlines alone mean that both fields are empty; a Subject "x" without a From gives
      // "x\n\n", 3 bytes.
      if (head.size() > 2) letter.head = make(kPlainText, head.block());
      break;
    }
    case ikCalendar: {
      const CalendarText text = ReadCalendar(content, part.charset);
      letter.isAttached = part.isFile();
      letter.isBeside = true;
      // If there is a page, the plain text goes above it, escaped, and both are read as HTML.
      letter.message = text.page.empty() ? make(kPlainText, text.plain.block())
                                         : make(kPage, toBlock(escaped(text.plain).append(text.page)));
      break;
    }
    case ikMoreParts:
      // Some programs go on behind the closing delimiter.
      if (!part.parent || !TBLOCK::BlockFindBoundary(part.partText, part.parent->boundary)) break;
      // The new message gets the parent's boundary, so the parts behind the end are cut like those
      // before it.
      letter.message = make("Content-Type: multipart/mixed; boundary=\"" + STR(part.parent->boundary) + "\"",
                            part.partText);
      break;
    case ikPage:
      letter.isAttached = part.isFile();
      letter.message = typed("text/html");
      break;
    case ikPlain:
      letter.isAttached = part.isFile();
      letter.message = typed("text/plain");
      break;
  }
}
