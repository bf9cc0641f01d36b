// Random words that pad a message to deceive statistics.
#include "shapes/antibayes.h"

#include <algorithm>

#include "checks/checks.h"

namespace {

// A list of words to learn looks the same, so that only much padding is enough by itself.
int32_t pointsForPadding(int32_t state) {
  constexpr int32_t much = 50;
  return 10 * std::min(state, state < much ? 9 : 30);
}

}  // namespace

void checkAntiBayes(const TQXMSG& message, Evidence& evidence) {
  if (checkBodyAntiBayes2006(message.body.lines))
    evidence.add(300, "ANTIBAYES-2");
  else
    evidence.add(pointsForPadding(bodyAntiBayesState(message.body.content)), "ANTIBAYES");
  evidence.add(10 * std::min(subjectAntiBayesState(message.header.hdrSubject), 20), "SUBJECT ANTIBAYES");

  int32_t hidden = 0;
  for (const TBLOCK text : message.hiddenTexts()) hidden += checkAntiBayesBlock(text, 5, 20, 6);
  evidence.add(10 * std::min(hidden, 20), "$INVISIBLE ANTIBAYES");
}
