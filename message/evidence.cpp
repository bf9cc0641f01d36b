/*
 * Books points into score, subtotal, cause and spam state in one step, so that they agree, and
 * writes state and score as text.
 */
#include "message/evidence.h"

#include <algorithm>
#include <cstdio>

#include "core/saturated.h"

namespace {

constexpr int32_t kHeavy = 50;       // evidence of so many points
constexpr uint16_t kHeavyCount = 4;  // counts so many times at most

}  // namespace

int32_t Evidence::add(int32_t points, std::string_view label, uint16_t count) {
  if (!points) return 0;
  if (points >= kHeavy || points <= -kHeavy) count = std::min(count, kHeavyCount);
  // Multiplied in 64 bits, since INT32_MAX times 4 would overflow before it could be capped.
  const int32_t total = saturated(int64_t{points} * count);

  if (!cause.empty()) cause += ';';
  cause.append(label.substr(0, label.find('\0')));
  if (count > 1) cause.append(std::to_string(count)) += 'x';
  cause.append(" (").append(std::to_string(total)) += ')';

  score = saturated(int64_t{score} + total);
  int32_t& subtotal = subtotalSelect ? subtotalA : subtotalB;
  subtotal = saturated(int64_t{subtotal} + total);
  // Goes from clean to spam alone: a falling score doesn't undo it, and other states stay.
  if (spamState == QX_CLEAN && score >= kSpamScore) spamState = QX_SPAM;
  return total;
}

void Evidence::takeOver(const Evidence& inner) {
  // Replaces the Scoring part; word groups and notes are added to those here.
  restore(inner);
  for (const STR& line : inner.wordGroup) wordGroup.append(line);
  groupNotes += inner.groupNotes;
}

TBLOCK Evidence::spamStateText() const {
  std::snprintf(spamStateText_, sizeof spamStateText_, "%d", spamState);
  return toBlock(spamStateText_);
}

TBLOCK Evidence::scoreText() const {
  // Fits exactly: three numbers of up to 11 characters, two semicolons and the NUL make 36.
  std::snprintf(scoreText_, sizeof scoreText_, "%.4d;%.4d;%.4d", score, subtotalA, subtotalB);
  return toBlock(scoreText_);
}
