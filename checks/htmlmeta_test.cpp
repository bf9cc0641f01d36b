/*
 * Runs checkHtmlMeta over one page and a section whose lines partly fit, once with labels and once
 * silent.
 */
#include "checks/testcheck.h"

namespace {

TEST(HtmlMeta, FitsPatterns) {
  constexpr char lines[] =
      "<5>no pattern\n<5>Author=\n<-10>Generator=*editor*\n<-20>generator=Good*7\n<5>Viewport=*\n"
      "<-40>Keywords=a\n";
  constexpr char text[] =
      "Content-Type: text/html\r\n\r\n<html><head><meta name=generator content='Good Editor 7'>"
      "<meta name=viewport content=x></head><body>Hi</body></html>";
  // Binds `silent` and the section name, so that the check has the two parameters causesOf passes.
  const auto check = [](bool silent) {
    return
        [=](const TQXMSG& message, Evidence& evidence) { checkHtmlMeta(message, evidence, "Metas", silent); };
  };
  const std::string dictionary = std::string("[#Metas]\n") + lines;
  EXPECT_EQ(causesOf(check(false), text, dictionary), "Generator:*editor* (-10);generator:Good*7 (-20)");
  // Silent lines keep their points and lose just the label.
  EXPECT_EQ(causesOf(check(true), text, dictionary), " (-10); (-20)");
}

}  // namespace
