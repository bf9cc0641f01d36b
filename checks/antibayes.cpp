// Random words that pad a message to deceive statistics.
#include "shapes/antibayes.h"

#include <algorithm>

#include "checks/checks.h"

void checkAntiBayes(const TQXMSG& message, Evidence& evidence) {
  if (checkBodyAntiBayes2006(message.body.lines))
    evidence.add(300, "ANTIBAYES-2");
  else
    evidence.add(10 * std::min(bodyAntiBayesState(message.body.content), 30), "ANTIBAYES");
  evidence.add(10 * std::min(subjectAntiBayesState(message.header.hdrSubject), 20), "SUBJECT ANTIBAYES");

  int32_t hidden = 0;
  for (const TBLOCK text : message.htmlContext.invisibleTexts) hidden += checkAntiBayesBlock(text, 5, 20, 6);
  evidence.add(10 * std::min(hidden, 20), "$INVISIBLE ANTIBAYES");
}
