// HTML that no honest program writes, and what it hides from the reader.
#include <algorithm>

#include "checks/checks.h"
#include "checks/scoring.h"
#include "content/wordstats.h"
#include "core/compare.h"
#include "shapes/antibayes.h"

namespace {

void checkHtmlTags(const TQXMSG& message, Evidence& evidence) {
  constexpr int32_t manyBadTags = 20;
  if (message.htmlContext.badTags.count() >= manyBadTags) evidence.add(100, "Many bad html tags");

  const BLOCKPART* part = message.msg.htmlPart;
  // In a message or part that was cut off, the closing tags may be lost, so unevenness would prove
  // nothing.
  const bool whole = !message.input.messageCut && !(part && part->truncated);
  const auto isUneven = [&](uint32_t opened, uint32_t closed) {
    const uint32_t flags = message.htmlContext.flags;
    // The two flags are different bits, so each is made a truth value before they are compared.
    // Neither tag or both is even; just one of them is odd.
    return !(flags & opened) != !(flags & closed);
  };
  if (whole && isUneven(hcfHtmlOpened, hcfHtmlClosed)) evidence.add(20, "incorrect <html> tag");
  if (whole && isUneven(hcfBodyOpened, hcfBodyClosed)) evidence.add(20, "incorrect <body> tag");
}

void checkHtmlComments(const TQXMSG& message, Evidence& evidence) {
  const TBLOCKVECT& comments = message.htmlContext.comments;
  if (!comments.count()) return;
  const TQKSECTION* section = message.dico->sectionByName("HtmlComments");
  // The dictionary keeps the match counts, so they are reset before the first comment and then
  // gather over all of them. That is why the score is added after the loop.
  if (section) message.dico.clearMatchCount(section);
  int32_t padding = 0;
  for (const TBLOCK comment : comments) {
    if (section) message.dico.scanString("HtmlComments", comment, false);
    padding += checkAntiBayesBlock(comment, 5, 20, 10);
  }
  addSectionScore(message, evidence, section, 0, "");
  // Ten points for each unit of padding from all comments together, at most 200.
  evidence.add(10 * std::min(padding, 20), "Antibayes Comment");
}

}  // namespace

void checkHtml(const TQXMSG& message, Evidence& evidence) {
  checkHtmlTags(message, evidence);
  checkHtmlComments(message, evidence);
}

void checkHtmlContext(const TQXMSG& message, Evidence& evidence) {
  const THTMLCONTEXT& html = message.htmlContext;
  if (message.msg.getHtmlBlock().empty()) return;
  uint32_t words = 0;
  // Words add up over all hidden texts: three give 30 points, five or more give 50. The exempting
  // rule is asked just when there are some.
  for (const TBLOCK text : message.hiddenTexts()) words += CountHiddenWords(text);
  if (words && !message.rules.hold("NoInvisibleWords"))
    evidence.add(static_cast<int32_t>(10 * std::min(words, 5u)), "$Invisible words");

  if (const TBLOCK image = html.anchorImage; !image.empty()) {
    constexpr const char* label = "Unsubscribe image";
    // This name must end the address, while those below may stand anywhere in it. Each hit adds
    // points, so "/remove.me/nothanks.gif" costs 100.
    if (syntax::endsWith(image, "/re.gif")) evidence.add(50, label);
    for (const char* name : {"/remove.", "/nothanks.", "/nomore.", "/dontmailme."})
      if (syntax::contains(image, name)) evidence.add(50, label);
  }
  constexpr int32_t usualStyle = 10;
  // The value itself becomes the points once it is above 10: 11 costs 11, and 500 costs 200.
  if (html.styleValue > usualStyle) evidence.add(std::min(html.styleValue, 200), "Style anomaly");
}

void checkJavascript(const TQXMSG& message, Evidence& evidence) {
  // The flag alone isn't enough: the message must also have HTML text.
  if (message.htmlContext.flags & hcfEncodedScript && !message.msg.getHtmlBlock().empty())
    evidence.add(50, "Encoded javascript");
}
