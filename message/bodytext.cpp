// The text of a body that is analysed: what its interpreters leave of it.
#include <algorithm>
#include <functional>
#include <utility>

#include "content/outlookview.h"
#include "core/asciirun.h"
#include "core/runs.h"
#include "message/stages.h"

namespace {

constexpr uint32_t kHtmlTags = 5;  // that make a plain text HTML
constexpr int kSeparators = 11;    // examined in each search for answers or trailers
constexpr int kTrailerLines = 8;   // of one that is cut off, at most

// Moves to the next run of dashes; false without one.
bool findDashes(TBLOCK& text, std::string_view dashes) {
  const size_t at = text.view().find(dashes);
  if (at == std::string_view::npos) return false;
  text.advance(static_cast<uint32_t>(at));
  return true;
}

void skipDashes(TBLOCK& text) {
  cutBefore(text, [](uint8_t c) { return c != '-' && !(BitChars[c] & bitWhiteSpace); });
}

// Lists the labels of answered and forwarded mail, which stands below lines of dashes around them. It stays
// in the text: anyone can write such a line, and readers see what follows.
void listAnswers(const HSTUFF& dico, BodyFacts& body) {
  TBLOCK rest = body.content;
  for (int i = 0; i < kSeparators && findDashes(rest, "----"); ++i) {
    skipDashes(rest);
    if (const TQKLINE* const line = dico.matchRegex("BodyAnswers", rest)) {
      TBLOCK label = rest;
      body.answerSep.append(cutBefore(label, [](uint8_t c) { return c == '-'; }).rightTrimmed());
      body.answerPos += line->score;
    }
    TBLOCK::NextHeaderLine(rest);
  }
}

// Whether a text is a footer's few lines, and no link stands in it.
bool isShortTrailer(const TQXMSG& message, TBLOCK text) {
  const auto isInside = [=](TBLOCK b) {
    return std::less_equal()(text.begin(), b.ptr) && b.ptr < text.end();
  };
  const auto isLinkInside = [=](const TLINKITEM& link) {
    return isInside(link.url.url) || std::ranges::any_of(link.texts, isInside);
  };
  return std::ranges::count(text, '\n') < kTrailerLines &&
         std::ranges::none_of(message.textContext.links, isLinkInside) &&
         std::ranges::none_of(message.htmlContext.links, isLinkInside);
}

// Cuts off a trailer that the dictionary knows to say nothing.
void cutTrailer(const TQXMSG& message, TBLOCK& text) {
  TBLOCK rest = text;
  for (int i = 0; i < kSeparators && findDashes(rest, i ? "----" : "---"); ++i) {
    const TBLOCK trailer = rest;
    skipDashes(rest);
    if (!message.dico->matchRegex("BodyUseless", rest) || !isShortTrailer(message, trailer)) continue;
    text = text.first(text.len - trailer.len).rightTrimmed();
    return;
  }
}

void blankControls(WBLOCK text) {
  uint8_t* const end = text.end();
  for (uint8_t* p = text.begin(); (p = text.at(skipPrinted(p, end))) != end; ++p)
    *p = TBLOCK::AlphaConvTable[*p];
}

// Outlook may show another page than all others.
void addOutlookReading(BLOCKMSG& msg, TBLOCK source) {
  std::vector<HtmlDocument> documents = msg.htmlDocuments(source);
  std::vector<STR> views(documents.size());
  bool isOther = false;
  for (size_t i = 0; i < documents.size(); ++i)
    if (!documents[i].isPlain && WriteOutlookView(documents[i].text, views[i])) {
      documents[i].text = views[i].block();
      isOther = true;
    }
  if (isOther) msg.addReading(*msg.htmlPart, documents);
}

}  // namespace

WBLOCK writableText(TQXMSG& message) {
  if (message.body.isHtml) return message.htmlContext.writableText().at(message.body.content);
  BLOCKPART* const part = message.msg.textPart ? message.msg.textPart : message.msg.htmlPart;
  return part ? part->writableContent().at(message.body.content) : WBLOCK{};
}

void readBodyText(TQXMSG& message) {
  BLOCKMSG& msg = message.msg;
  BodyFacts& body = message.body;
  THTMLCONTEXT& html = message.htmlContext;
  TTEXTCONTEXT& plain = message.textContext;
  TQXDICO& dico = message.dico;
  body.content = {};
  body.isHtml = false;
  if (const TBLOCK shown = msg.getTextBlock().trimmed(); !shown.empty()) {
    const WBLOCK text = msg.textPart->writableContent().at(shown);
    const STR original = msg.htmlPart ? STR() : STR(shown);
    ParseText(text, plain, &dico);
    body.content = plain.text.trimmed();
    if (!msg.htmlPart && !message.scan.isReading && plain.beginsWithTag && plain.tagCount >= kHtmlTags) {
      std::ranges::copy(original, text.ptr);  // as it was
      msg.addReading({msg.textPart});
      msg.htmlPart = std::exchange(msg.textPart, nullptr);
      plain.clear();
    }
  }

  if (const TBLOCK source = msg.getHtmlBlock(); !source.empty()) {
    if (!message.scan.isReading) addOutlookReading(msg, source);
    ParseHtml(msg.htmlPart->writableContent(), msg.htmlDocuments(source), html, &dico);
    const TBLOCK shown = html.text.leftTrimmed();
    // A page without anything to see is none.
    body.isHtml = !shown.empty() || html.images.count() || body.content.empty();
    if (body.isHtml) body.content = shown;
  }
  blankControls(writableText(message));
  body.unsure = html.unsureText;
  blankControls(writable(body.unsure));
  listAnswers(dico.index(), body);
  cutTrailer(message, body.content);
}
