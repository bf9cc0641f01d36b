// Which parts of a message readers see as its text. Mail programs show one alternative, of related parts the
// one that refers to the others, and else all texts one below the other.
#include <algorithm>
#include <functional>

#include "core/compare.h"
#include "mime/blockmsg.h"

namespace {

// How well a part serves as the text. Of alternatives the best is shown, up to trForWant also of other parts.
enum TextRank { trNone, trAttached, trAmp, trForWant = trAmp, trOther, trPlain, trPage };

// Texts that mail programs make something else of.
constexpr const char* kDataTypes[] = {"text/calendar", "text/vcard", "text/x-vcard",       "text/directory",
                                      "text/css",      "text/csv",   "text/rfc822-headers"};

bool isBody(const BLOCKPART* part) {
  return !(part->flags & (pfAttachment | pfEpilogue));
}

// An attachment may be the message's text, but not beside the parts of a mixed message.
bool mayBeMain(const BLOCKPART* part) {
  if (part->flags & pfEpilogue) return false;
  return !(part->flags & pfAttachment) || !part->parent || part->parent->multipartType != mtMixed;
}

bool isPage(const BLOCKPART* part) {
  return syntax::isAnyOf(part->mimeType, {"text/html", "text/x-amp-html"});
}

bool isText(const BLOCKPART* part) {
  return part->contentKind == pcText || (part->contentKind == pcNone && part->contentType.empty());
}

TextRank rankByType(const BLOCKPART* part) {
  if (part->contentKind == pcMultipart || part->flags & pfKnownFile || !mayBeMain(part)) return trNone;
  const bool isPlain = syntax::isSame(part->mimeType, "text/plain");
  if (part->flags & pfAttachment) return isPlain || isPage(part) ? trAttached : trNone;
  if (isPlain) return trPlain;
  if (isPage(part)) return syntax::isSame(part->mimeType, "text/html") ? trPage : trAmp;
  return isText(part) && !syntax::isAnyOf(part->mimeType, kDataTypes) ? trOther : trNone;
}

TBLOCK trimmedText(TBLOCK text) {
  TBLOCK::BlockTrimChars(text, "\t\n\r ");  // and NUL
  return text;
}

// Lists the texts that a part shows, in their order, and returns the rank of the best. Without pages: what
// programs show that know plain text alone.
int addShown(BLOCKPART& part, bool withPages, std::vector<BLOCKPART*>& texts) {
  if (part.children.empty()) {
    const TextRank rank = rankByType(&part);
    if (!rank || (!withPages && isPage(&part)) || trimmedText(part.decodeContent()).empty()) return trNone;
    texts.push_back(&part);
    return rank;
  }
  const bool isRelated = part.multipartType == mtRelated;
  const size_t first = texts.size();
  int best = trNone;
  for (BLOCKPART* const child : part.children) {
    const size_t next = texts.size();
    const int rank = addShown(*child, withPages, texts);
    if (!rank) continue;
    // A page refers to the parts related to it.
    const bool isStart = isRelated && !part.start.empty() && part.start.equals(child->contentId);
    if (isRelated && (isStart || (!best && rank == trPage))) part.root = child;
    const bool isChoice = part.multipartType == mtAlternative || std::min(rank, best) <= trForWant;
    if (isChoice ? rank < best : part.root && part.root != child) {
      texts.resize(next);
      continue;
    }
    if (isChoice || isStart)
      texts.erase(texts.begin() + static_cast<ptrdiff_t>(first),
                  texts.begin() + static_cast<ptrdiff_t>(next));
    best = std::max(best, rank);
  }
  return best;
}

}  // namespace

void BLOCKMSG::partLocate() {
  std::vector<BLOCKPART*> shown, plain;
  addShown(*this, true, shown);
  addShown(*this, false, plain);
  const auto page = std::ranges::find_if(shown, isPage);
  if (page != shown.end()) htmlPart = *page;
  if (htmlPart && shown.size() > 1) join(shown, *htmlPart, joinedPages_, &documents_);
  // Plain texts above and below a page belong to it: they are no other form of it.
  const bool isInPage =
      htmlPart && !plain.empty() && std::ranges::count_if(shown, std::not_fn(isPage)) == std::ssize(plain);
  if (!plain.empty() && !isInPage) textPart = plain.front();
  if (textPart && plain.size() > 1) join(plain, *textPart, joinedTexts_, nullptr);

  // For want of these, what else may be meant as the text.
  const auto first = [this](auto&& test) {
    const auto found = std::ranges::find_if(parts, test);
    return found == parts.end() ? nullptr : *found;
  };
  if (!htmlPart)
    htmlPart =
        first([](BLOCKPART* part) { return isPage(part) && trimmedText(part->decodeContent()).empty(); });
  if (!textPart && !isInPage) textPart = first([](BLOCKPART* part) { return rankByType(part) == trPlain; });
  if (!textPart && !isInPage) {
    textPart = first([&](const BLOCKPART* part) { return isBody(part) && !isPage(part) && isText(part); });
  }
  if (!textPart && !htmlPart)
    textPart = first([&](const BLOCKPART* part) { return part->contentKind == pcNone && isBody(part); });
  if (!textPart && parts.size() == 1 && contentKind == pcOther) textPart = this;
  if (!textPart && !htmlPart) {
    const auto isPlain = [](const BLOCKPART* part) { return syntax::endsWith(part->mimeType, "/plain"); };
    const auto isHtml = [](const BLOCKPART* part) {
      return syntax::endsWith(part->mimeType, "/html") || syntax::endsWith(part->mimeType, "/x-amp-html") ||
             part->fileKind == fkHtml;
    };
    // Never a multipart: its body isn't decoded into a copy, and main texts are rewritten in place.
    BLOCKPART* const part = first([&](const BLOCKPART* p) {
      return p->flags & pfAttachment && p->contentKind != pcMultipart && (isPlain(p) || isHtml(p));
    });
    if (part) (isPlain(part) ? textPart : htmlPart) = part;
  }

  for (BLOCKPART* part : {textPart, htmlPart})
    if (part) part->body = trimmedText(part->decodeContent());
}

// Lets a part show several texts, plain ones at most as long together as one may be.
void BLOCKMSG::join(const std::vector<BLOCKPART*>& texts, BLOCKPART& main, BLOCK& joined,
                    std::vector<HtmlDocument>* documents) {
  uint32_t length = 0, room = kMaxText;
  for (const BLOCKPART* part : texts) length += part->body.len + 2 * crlfBlock.len;
  joined.empty();
  if (joined.capacity() < length && !joined.addSpace(length - joined.capacity())) return;
  for (const BLOCKPART* part : texts) {
    TBLOCK text = trimmedText(part->body);
    const bool isPlain = !isPage(part);
    if (isPlain) room -= (text = text.first(room)).len;
    const uint32_t start = joined.length();
    joined.add(text);
    if (documents) documents->push_back({joined.block().from(start), &part->charset, isPlain});
    joined.add(crlfBlock);
    joined.add(crlfBlock);
    if (part != &main) main.charset.addZoneCounts(part->charset);
  }
  main.setContent(joined);
}

std::vector<HtmlDocument> BLOCKMSG::htmlDocuments(TBLOCK body) const {
  if (documents_.empty()) return {{body, htmlPart ? &htmlPart->charset : nullptr}};
  std::vector<HtmlDocument> within;
  for (HtmlDocument document : documents_) {
    if (document.text.begin() >= body.end()) break;
    document.text = TBLOCK::between(document.text.begin(), std::min(document.text.end(), body.end()));
    within.push_back(document);
  }
  return within;
}
