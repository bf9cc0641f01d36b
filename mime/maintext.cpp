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
  return !(part->flags & (pfAttachment | pfEpilogue | pfForeignFile));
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
  if (part->contentKind == pcMultipart || part->flags & (pfKnownFile | pfForeignFile) || !mayBeMain(part))
    return trNone;
  const bool isPlain = syntax::isSame(part->mimeType, "text/plain");
  if (part->flags & pfAttachment) return isPlain || isPage(part) ? trAttached : trNone;
  if (isPlain) return trPlain;
  if (isPage(part)) return syntax::isSame(part->mimeType, "text/html") ? trPage : trAmp;
  return isText(part) && !syntax::isAnyOf(part->mimeType, kDataTypes) ? trOther : trNone;
}

// Whether it is a file of a kind that is no letter, though some programs show it. Invitations are letters.
bool isDataFile(const BLOCKPART* part) {
  return !part->fileName.empty() && isBody(part) && isText(part) &&
         syntax::isAnyOf(part->mimeType, kDataTypes) && !syntax::isSame(part->mimeType, "text/calendar");
}

// Whether it is an attached text, which some programs show below the message.
bool isShownBelow(const BLOCKPART& part) {
  const bool isOther = part.flags & pfKnownFile && part.fileKind != fkHtml;
  return part.flags & (pfAttachment | pfForeignFile) && !(part.flags & pfEpilogue) && !isOther &&
         (isPage(&part) || syntax::isSame(part.mimeType, "text/plain"));
}

TBLOCK trimmedText(TBLOCK text) {
  TBLOCK::BlockTrimChars(text, "\t\n\r ");  // and NUL
  return text;
}

// Whether a multipart names this child as the one that refers to the others.
bool isStart(const BLOCKPART& multipart, const BLOCKPART& child) {
  return !multipart.start.empty() && multipart.start.equals(child.contentId);
}

// What sets mail programs apart.
struct MailProgram {
  bool knowsPages = true;           // else only plain text
  bool showsLast = false;           // of alternatives, in place of the best
  InnerLetters* letters = nullptr;  // where it looks into parts that are no texts
};

constexpr uint32_t kWrapped = 8;  // texts within texts of other kinds, such as signed ones

// Lists the texts that a program shows, in their order.
class TextList {
 public:
  TextList(BLOCKPART& message, const MailProgram& program) : program_(program) { own = textsOf(message); }
  // Adds those of the letters inside, at any depth.
  void readLetters();

  std::vector<BLOCKPART*> own, heads, letters, files;

 private:
  std::vector<BLOCKPART*> textsOf(BLOCKPART& message);
  enum Choice { chEarlier, chLater, chBoth };
  Choice choose(const BLOCKPART& multipart, const BLOCKPART& child, int rank, int best) const;
  bool isRelated(const BLOCKPART& part) const {
    return part.multipartType == mtRelated && !program_.showsLast;
  }
  int add(BLOCKPART& part);
  int addText(BLOCKPART& part);
  int addInner(const InnerLetters::Letter& letter);

  const MailProgram program_;
  std::vector<BLOCKPART*> texts_, beside_;
  std::vector<const InnerLetters::Letter*> found_;
  uint32_t wrapped_ = 0;
};

std::vector<BLOCKPART*> TextList::textsOf(BLOCKPART& message) {
  add(message);
  texts_.insert(texts_.end(), beside_.begin(), beside_.end());
  beside_.clear();
  return std::exchange(texts_, {});
}

void TextList::readLetters() {
  for (size_t i = 0; i < found_.size(); ++i) {  // which finds more of them
    if (found_[i]->head) heads.push_back(found_[i]->head.get());
    const std::vector<BLOCKPART*> texts = textsOf(*found_[i]->message);
    letters.insert(letters.end(), texts.begin(), texts.end());
  }
}

int TextList::addText(BLOCKPART& part) {
  TextRank rank = rankByType(&part);
  if (!rank && program_.letters && isBody(&part) && isText(&part)) rank = trOther;
  if (!rank && program_.letters && isShownBelow(part) && !trimmedText(part.decodeContent()).empty())
    files.push_back(&part);
  if (!rank || (!program_.knowsPages && isPage(&part)) || trimmedText(part.decodeContent()).empty())
    return trNone;
  texts_.push_back(&part);
  return rank;
}

int TextList::addInner(const InnerLetters::Letter& letter) {
  if (letter.isLetter) {
    found_.push_back(&letter);
  } else if (letter.isAttached) {
    files.push_back(letter.message.get());
  } else if (letter.isBeside) {
    beside_.push_back(letter.message.get());
  } else if (wrapped_ < kWrapped) {
    ++wrapped_;
    const int rank = add(*letter.message);
    --wrapped_;
    return std::min<int>(rank, trOther);
  }
  return trNone;
}

// The next child of a multipart has texts of this rank, those before it have at best the other.
TextList::Choice TextList::choose(const BLOCKPART& multipart, const BLOCKPART& child, int rank,
                                  int best) const {
  const bool isAlternative = multipart.multipartType == mtAlternative;
  if (isAlternative && program_.showsLast) return chLater;
  if (isAlternative || std::min(rank, best) <= trForWant) return rank < best ? chEarlier : chLater;
  // All are shown, but of related parts only the root.
  if (!isRelated(multipart) || !multipart.root) return chBoth;
  if (multipart.root != &child) return chEarlier;
  return isStart(multipart, child) ? chLater : chBoth;
}

// The rank of the best text in it.
int TextList::add(BLOCKPART& part) {
  if (part.children.empty()) {
    const InnerLetters::Letter* const letter = program_.letters ? program_.letters->in(part) : nullptr;
    return letter ? addInner(*letter) : addText(part);
  }
  const auto first = std::ssize(texts_);
  int best = trNone;
  for (BLOCKPART* const child : part.children) {
    const auto next = std::ssize(texts_);
    const int rank = add(*child);
    if (!rank) continue;
    // A page refers to the parts related to it.
    if (isRelated(part) && (isStart(part, *child) || (!best && rank == trPage))) part.root = child;
    const Choice choice = choose(part, *child, rank, best);
    if (choice == chLater) texts_.erase(texts_.begin() + first, texts_.begin() + next);
    if (choice == chEarlier)
      texts_.erase(texts_.begin() + next, texts_.end());
    else
      best = std::max(best, rank);
  }
  return best;
}

// Whether a text is in another script than Latin.
bool isForeign(const BLOCKPART& part, TBLOCK text) {
  if (part.charset.family == csUnknown) {
    const auto beyondAscii =
        static_cast<uint32_t>(std::ranges::count_if(text, [](uint8_t c) { return c >= 0x80; }));
    return beyondAscii > text.len / 3;
  }
  STR copy(text);
  TCharset charset = part.charset;
  charset.zoneUpdate(writable(copy));
  for (uint32_t zone = zCyrillic; zone <= zOther; ++zone)
    if (charset.checkZone(zone)) return true;
  return false;
}

// Programs show a file above or below the letter, but who sends a foreign one doesn't write so.
void markForeignFiles(const std::vector<BLOCKPART*>& parts) {
  const auto isLetter = [](BLOCKPART* part) {
    return rankByType(part) > trForWant && !trimmedText(part->decodeContent()).empty();
  };
  const BLOCKPART* letter = nullptr;
  for (BLOCKPART* const part : parts)
    if ((!letter || (letter->isFile() && !part->isFile())) && isLetter(part)) letter = part;
  for (BLOCKPART* const part : parts) {
    const bool isFile = part->isFile() && part != letter && isLetter(part);
    if ((isFile || isDataFile(part)) && isForeign(*part, trimmedText(part->decodeContent())))
      part->flags |= pfForeignFile;
  }
}

}  // namespace

void BLOCKMSG::partLocate() {
  markForeignFiles(parts);
  const std::vector<BLOCKPART*> shown = TextList(*this, {}).own,
                                plain = TextList(*this, {.knowsPages = false}).own;
  const auto page = std::ranges::find_if(shown, isPage);
  if (page != shown.end()) htmlPart = *page;
  if (htmlPart && shown.size() > 1) showIn(*htmlPart, shown, joinedPages_, &documents_);
  // Plain texts above and below a page belong to it: they are no other form of it.
  const bool isInPage =
      htmlPart && !plain.empty() && std::ranges::count_if(shown, std::not_fn(isPage)) == std::ssize(plain);
  if (!plain.empty() && !isInPage) textPart = plain.front();
  if (textPart && plain.size() > 1) showIn(*textPart, plain, joinedTexts_, nullptr);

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

  for (BLOCKPART* const part : htmlPart ? shown : plain) part->flags |= pfRead;
  for (BLOCKPART* const part : {htmlPart ? htmlPart : textPart})
    if (part) part->flags |= pfRead;
  findOtherReadings();
}

void BLOCKMSG::findOtherReadings() {
  innerLetters_.begin(partText.len);
  const MailProgram programs[] = {{.letters = &innerLetters_},
                                  {.showsLast = true, .letters = &innerLetters_},
                                  {.knowsPages = false, .letters = &innerLetters_}};
  for (const MailProgram& program : programs) {
    TextList texts(*this, program);
    texts.readLetters();
    const auto add = [&](std::vector<BLOCKPART*>& found, ShownTexts::Kind kind) {
      std::erase_if(found, [](const BLOCKPART* part) { return part->flags & pfRead; });  // once is enough
      if (!found.empty()) addReading(found, kind);
    };
    add(texts.own, ShownTexts::ownTexts);
    add(texts.files, ShownTexts::files);
    add(texts.heads, ShownTexts::letters);
    add(texts.letters, ShownTexts::letters);
  }
  addSignedParts();
  if (innerLetters_.isFull()) flags |= pfOddStructure;
}

// A letter that is signed in one piece has its files inside.
void BLOCKMSG::addSignedParts() {
  const auto add = [this](BLOCKPART* part) {
    const bool isShown = part->flags & pfRead && !(part->flags & pfAttachment);
    if (!isShown && part->contentKind != pcMultipart) parts.push_back(part);
  };
  for (size_t i = 0; i < parts.size(); ++i) {
    const InnerLetters::Letter* const letter = innerLetters_.in(*parts[i]);
    if (!letter || !letter->isSigned) continue;
    BLOCKMSG& inside = *letter->message;
    if (parts.size() + inside.parts.size() > kMaxParts) {
      flags |= pfManyParts;
      return;
    }
    if (inside.parts.empty()) add(&inside);
    std::ranges::for_each(inside.parts, add);
  }
}

void BLOCKMSG::addReading(const std::vector<BLOCKPART*>& texts, ShownTexts::Kind kind) {
  ShownTexts& reading = otherReadings.emplace_back();
  reading.parts = texts;
  reading.kind = kind;
  join(texts, reading.joined, &reading.documents);
  for (BLOCKPART* const part : texts) part->flags |= pfRead;
}

void BLOCKMSG::addReading(BLOCKPART& part, const std::vector<HtmlDocument>& documents) {
  uint32_t length = 0;
  for (const HtmlDocument& document : documents) length += document.text.len;
  ShownTexts& reading = otherReadings.emplace_back();
  reading.parts = {&part};
  if (!reading.joined.addSpace(length)) return;  // at once, so that views into it last
  for (HtmlDocument document : documents) {
    const uint32_t start = reading.joined.length();
    reading.joined.add(document.text);
    document.text = reading.joined.block().from(start);
    reading.documents.push_back(document);
  }
}

void BLOCKMSG::takeTexts(const BLOCKMSG& from, const ShownTexts& texts) {
  const auto isPlain = [](const HtmlDocument& text) { return text.isPlain; };
  const bool isAllPlain = std::ranges::all_of(texts.documents, isPlain);
  PartFields fields;
  fields.flags = (from.headerFlags_ & ~(pfAttachment | pfInline)) | pfParsed | pfDecoded;
  fields.partText = from.partText;
  fields.header = from.header;
  fields.contentKind = pcText;
  fields.mimeType = fields.contentType = toBlock(isAllPlain ? "text/plain" : "text/html");
  fields.fileKind = isAllPlain ? fkNone : fkHtml;
  fields.charset = texts.parts.front()->charset;
  for (const BLOCKPART* const part : texts.parts)
    if (part != texts.parts.front()) fields.charset.addZoneCounts(part->charset);
  static_cast<PartFields&>(*this) = fields;
  headerLines = from.headerLines;
  joinedPages_.empty();
  joinedPages_.add(texts.joined.block());
  setContent(joinedPages_);
  bodyLength = body.len;
  mediaTypes.append(mimeType);
  parts.push_back(this);
  (isAllPlain ? textPart : htmlPart) = this;
  documents_ = texts.documents;
  for (HtmlDocument& document : documents_)
    document.text.ptr = joinedPages_.data() + (document.text.ptr - texts.joined.data());
}

// Puts several texts below each other, plain ones at most as long together as one may be.
void BLOCKMSG::join(const std::vector<BLOCKPART*>& texts, BLOCK& joined,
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
  }
}

// Lets a part show several texts.
void BLOCKMSG::showIn(BLOCKPART& main, const std::vector<BLOCKPART*>& texts, BLOCK& joined,
                      std::vector<HtmlDocument>* documents) {
  join(texts, joined, documents);
  for (const BLOCKPART* const part : texts)
    if (part != &main) main.charset.addZoneCounts(part->charset);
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
