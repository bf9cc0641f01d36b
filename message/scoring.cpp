// Every piece of evidence passes here: it moves the score and is told in the cause.
#include <algorithm>
#include <cstdlib>
#include <limits>

#include "message/tqxmsg.h"

namespace {

constexpr int32_t kSpam = 100;       // the lowest score of spam
constexpr int32_t kHeavy = 50;       // evidence of so many points
constexpr uint16_t kHeavyCount = 4;  // counts so many times at most

// Both limits fit in 64 bits, so a sum or product made there is cut to the nearest 32-bit limit
// instead of overflowing.
int32_t saturated(int64_t n) {
  using Limits = std::numeric_limits<int32_t>;
  return static_cast<int32_t>(std::clamp<int64_t>(n, Limits::min(), Limits::max()));
}

void addTo(int32_t& sum, int32_t points) {
  sum = saturated(int64_t{sum} + points);
}

}  // namespace

// Returns what this evidence was worth after both caps, also when the score itself stops at its
// limit. Zero points leave no trace, while a count of 0 still writes "(0)" into the cause.
int32_t TQXMSG::addToSpamScore(int32_t points, const char* label, uint16_t count) {
  if (!points) return 0;
  // The cap goes by the points of a single hit: 49 counted ten times is 490, but 50 counted ten
  // times only 200.
  if (points >= kHeavy || points <= -kHeavy) count = std::min(count, kHeavyCount);
  const int32_t total = saturated(int64_t{points} * count);

  if (cause.length()) cause.add(';');
  cause.add(toBlock(label ? label : ""));
  if (count > 1) cause.add(toBlock(std::to_string(count) + 'x'));
  cause.add(toBlock(" (" + std::to_string(total) + ')'));

  addTo(score, total);
  addTo(subtotalSelect ? subtotalA : subtotalB, total);
  // Only a clean message turns into spam here. Nothing turns it back when later points lower the
  // score, and a state such as QX_VIRUS isn't overwritten.
  if (spamState == QX_CLEAN && score >= kSpam) spamState = QX_SPAM;
  return total;
}

// Hands back the condition's own value, not just true or false as its overloads do.
int32_t TQXMSG::checkCond(int32_t cond, int32_t points, const char* label) {
  if (cond) addToSpamScore(points, label);
  return cond;
}

bool TQXMSG::checkCond(int32_t cond, int32_t points, const char* label, int32_t number) {
  return checkCond(cond, points, label, number, "", {});
}

bool TQXMSG::checkCond(int32_t cond, int32_t points, const char* label, const char* detail) {
  if (cond) addToSpamScore(points, (STR(label) + ' ' + STR(detail)).c_str());
  return cond != 0;
}

bool TQXMSG::checkCond(int32_t cond, int32_t points, const char* label, int32_t number, const char* text,
                       TBLOCK data) {
  if (!cond) return false;
  STR whole = STR(label) + std::to_string(number) + STR(text);
  whole.add(data);
  addToSpamScore(points, whole.c_str());
  return true;
}

// The sign of the bonus doesn't matter: it pushes each score away from zero, and a score of 0
// counts as positive. With a bonus of -20, 100 becomes 120, -100 becomes -120 and 0 becomes 20.
int32_t TQXMSG::addSectionScore(const TQKSECTION* section, int32_t bonus, const char* suffix) {
  // Widened first, because the lowest 32-bit number has no positive counterpart in 32 bits.
  const int64_t more = std::abs(int64_t{bonus});
  int32_t sum = 0;
  STR label;
  for (const TQKLINE& line : dico->lines(section)) {
    const uint16_t matches = dico.counters(line).match;
    if (!matches) continue;
    label.clear();
    dico->getLineText(line, false, label);
    label += suffix;
    const int32_t points = saturated(line.score < 0 ? line.score - more : line.score + more);
    // Adds what was really scored, so the cap on heavy evidence holds for the sum too.
    addTo(sum, addToSpamScore(points, label.c_str(), matches));
  }
  return sum;
}
