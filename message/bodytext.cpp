// The text of a body that is analysed: what its interpreters leave of it, without the mail it answers.
#include <algorithm>
#include <utility>

#include "core/runs.h"
#include "message/stages.h"

namespace {

constexpr uint32_t kHtmlTags = 5;    // that make a plain text HTML
constexpr int kSeparators = 11;      // examined in each search for answers or trailers
constexpr uint32_t kNewText = 2048;  // bytes that an answer to be cut has before it

// Undoes what an interpreter did to a text.
void restore(TBLOCK text, const STR& original) {
  std::ranges::copy(original, writable(text.ptr));
}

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

// Answered and forwarded mail stands below a line of dashes around a label that the dictionary knows, and so
// do trailers that say nothing. Cuts them off; true when there was something to cut.
bool removeAnswers(const HSTUFF& dico, TBLOCK& text, BodyFacts& body) {
  if (text.empty()) return false;
  body.answerPos = 0;
  uint32_t answer = 0;  // where it begins
  TBLOCK rest = text;
  for (int i = 0; i < kSeparators && !answer && findDashes(rest, "----"); ++i) {
    const auto start = static_cast<uint32_t>(rest.ptr - text.ptr);
    skipDashes(rest);
    if (const TQKLINE* const line = dico.matchRegex("BodyAnswers", rest)) {
      TBLOCK label = rest;
      body.answerSep.append(cutBefore(label, [](uint8_t c) { return c == '-'; }).rightTrimmed());
      body.answerPos += line->score;
      if (start > kNewText) answer = start;
    }
    TBLOCK::NextHeaderLine(rest);
  }
  const bool cut = answer && body.answerPos > 0;
  if (cut) text.len = answer;

  rest = text;
  for (int i = 0; i < kSeparators && findDashes(rest, i ? "----" : "---"); ++i) {
    const auto start = static_cast<uint32_t>(rest.ptr - text.ptr);
    skipDashes(rest);
    if (!dico.matchRegex("BodyUseless", rest)) continue;
    text.len = start;
    return true;
  }
  return cut;
}

}  // namespace

void readBodyText(TQXMSG& message) {
  BLOCKMSG& msg = message.msg;
  BodyFacts& body = message.body;
  THTMLCONTEXT& html = message.htmlContext;
  TTEXTCONTEXT& plain = message.textContext;
  TQXDICO& dico = message.dico;
  body.content = {};
  body.isHtml = false;
  if (TBLOCK text = msg.getTextBlock().trimmed(); !text.empty()) {
    removeAnswers(dico.index(), text, body);
    const STR original = msg.htmlPart ? STR() : STR(text);
    QxTextParse(text, plain, &dico);
    body.content = plain.text.trimmed();
    if (!msg.htmlPart && plain.beginsWithTag && plain.tagCount >= kHtmlTags) {
      restore(text, original);
      msg.htmlPart = std::exchange(msg.textPart, nullptr);
      plain.clear();
    }
  }

  if (TBLOCK source = msg.getHtmlBlock(); !source.empty()) {
    body.isHtml = true;
    const TBLOCK whole = source = source.trimmed();
    body.answerSep.empty();
    body.answersRemoved = removeAnswers(dico.index(), source, body);
    const STR original = body.answersRemoved ? STR(source) : STR();
    QxHtmlParse(msg.htmlDocuments(source), html, &dico);
    body.content = html.text.leftTrimmed();
    if (body.content.empty() && body.answersRemoved) {
      restore(source, original);
      html.clear();
      QxHtmlParse(msg.htmlDocuments(whole), html, &dico);
      body.content = html.text;
    }
  }
  std::transform(body.content.begin(), body.content.end(), writable(body.content.ptr),
                 [](uint8_t c) { return TBLOCK::AlphaConvTable[c]; });
}
