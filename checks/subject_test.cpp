/*
 * Runs checkSubject on whole messages, with a dictionary that holds one hard word.
 */
#include "checks/testcheck.h"

namespace {

TEST(Subject, IsMissingOrHidesAWord) {
  // "sVoIfAtGlRy" has five capitals, VIAGR, the fewest that count. "sVoIfAtG" has four, and
  // "VIAGR" has no small letter, so neither hides a word.
  const struct {
    const char *text, *causes;
  } cases[] = {
      {"From: a@b.com\r\n\r\nHello", "Empty subject (10)"},
      {"X: y\r\n\r\nHello", ""},
      {"Subject: RE:\r\n\r\n", "Empty subject (10)"},
      {"Subject: RE:\r\n\r\nHello", ""},
      {"Subject: sVoIfAtGlRy AaBbCc DdEeFf GgHhIi JjKkLl MmNnOo\r\n\r\nHello", "Hot subject (200)"},
      {"Subject: sVoIfAtG AaBbCc DdEeFf GgHhIi JjKkLl MmNnOo\r\n\r\nHello", ""},
      {"Subject: VIAGRa AaBbCc DdEeFf GgHhIi JjKkLl MmNnOo\r\n\r\nHello", "Hot subject (200)"},
      {"Subject: VIAGR AaBbCc DdEeFf GgHhIi JjKkLl MmNnOo\r\n\r\nHello", ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkSubject, c.text, "[HardWords]\nviagr\n"), c.causes) << c.text;
}

}  // namespace
