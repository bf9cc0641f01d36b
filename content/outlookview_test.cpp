/*
 * Tests the page as Outlook reads it, and the conditions that decide what it shows. One table
 * pairs pages with the view expected, the other feeds bare conditions to the function that cuts
 * them off.
 */
#include "content/outlookview.h"

#include <gtest/gtest.h>

namespace {

TEST(OutlookView, HasWhatOutlookAloneShowsAndLacksWhatItDoesNot) {
  // These are 70 letters, enough for the 60 that Outlook alone must show before a view is written.
  const std::string words =
      "for readers of Outlook alone there are many words in this text, which nobody else sees";
  // An empty view stands for a result of false: entities, styles and xml don't count as letters,
  // nor does text that others see, too.
  const struct {
    std::string page, view;  // none: all see the same
  } cases[] = {
      {"a<!--[if mso]>" + words + "<![endif]-->b", "a" + words + "b"},
      {"a<!--[IF (gte MSO 9)|(IE)]><i>" + words + "</i><![endif]--><!--[if !mso]><!-->c<!--<![endif]-->d",
       "a<i>" + words + "</i>d"},
      {"<!--[if !mso]>a<![endif]--><!--[if IE]>b<![endif]--><!--[if !vml]-->c<!--[endif]--><!--[if mso]>" +
           words,
       "<!--[if !vml]-->c<!--[endif]-->" + words},
      {"<!--[if" + std::string(1000, ' ') + "mso]>" + words + "<![endif]-->", words},
      {"a<!--[if mso]>b<!--[if true]>" + words + "<![endif]-->c", "ab<!--[if true]>" + words + "c"},
      {"a<!--[if mso]><table><tr><td>&nbsp;<![endif]-->b", ""},
      {"a<!--[if mso]><style>" + words + "</style><xml>" + words + "</xml><![endif]-->b", ""},
      {"a<!--[if mso]><!-->" + words + "<!--<![endif]-->b", ""},
      {"a<!--[if !mso]><!-->" + words + "<!--<![endif]-->b", ""},
      {"a<!--[if mso]><style>" + words, ""},
  };
  for (const auto& c : cases) {
    STR view;
    EXPECT_EQ(WriteOutlookView(toBlock(c.page), view), !c.view.empty()) << c.page;
    if (!c.view.empty()) {
      EXPECT_EQ(view, c.view);
    }
  }
}

TEST(OutlookView, ObeysConditions) {
  // Numbers and words like gte are skipped. In "(mso)&(!IE 5)" the first group is true, the second
  // turns the false of IE round, and both together hold.
  const struct {
    const char* condition;
    bool holds;
  } cases[] = {
      {" gte mso 9", true},
      {"(gte mso 9)|(IE)", true},
      {" mso & <", true},
      {"(mso)&(!IE 5)", true},
      {" !(!mso)", true},
      {" gte vml 1", true},
      {" true", true},
      {" (mso", true},
      {" !gte mso 9", false},
      {" !((mso)|(IE))", false},
      {" (!mso)&amp;(!IE)", false},
      {" IE", false},
      {" false", false},
      {")", false},
  };
  for (const auto& c : cases) {
    const std::string text = std::string(c.condition) + "]>a";
    TBLOCK rest = toBlock(text);
    EXPECT_EQ(cutOutlookCondition(rest), c.holds) << c.condition;
    // The condition is cut off with its "]>" whether it holds or not.
    EXPECT_EQ(rest.view(), "a");
  }
}

}  // namespace
