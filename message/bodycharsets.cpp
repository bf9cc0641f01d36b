// The scripts in which a body and its Subject are written.
#include <algorithm>

#include "message/stages.h"
#include "shapes/randomwords.h"

// Counts the characters of body and Subject by script, with what the charsets of the body's part found when
// it was decoded.
void countCharZones(TQXMSG& message) {
  BodyFacts& body = message.body;
  const auto take = [&](TCharset charset) {
    if (charset.name.empty() && charset.family == csUnknown) return;
    charset.addZoneCounts(body.textCharset);
    body.textCharset = charset;
  };
  if (body.isHtml) {
    body.textCharset = message.msg.charset;
    if (message.msg.htmlPart != &message.msg) take(message.msg.htmlPart->charset);
    take(message.htmlContext.charset);
  } else if (message.msg.textPart) {
    take(message.msg.textPart->charset);
  }
  body.highCharCount =
      std::max({HighCharCount(message.textContext.text), HighCharCount(message.htmlContext.text),
                HighCharCount(body.unsure.block())});
  body.textCharset.zoneUpdate(writableText(message));
  // The page's counts have this text already. It only loses its markers.
  TCharset counted = body.textCharset;
  counted.zoneUpdate(writable(body.unsure));
}
