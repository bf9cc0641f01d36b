#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "dictionary/regexfields.h"
#include "message/testmessage.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Fields : testing::Test, TestMessage {
  using Values = std::vector<std::string>;
};

TEST_F(Fields, TextsGiveOneValueListsAll) {
  EXPECT_THAT(field("Subject"), IsEmpty());
  hdrSubject = toBlock("");
  EXPECT_THAT(field("Subject"), ElementsAre(""));

  EXPECT_THAT(field("AdnSubject"), IsEmpty());
  adnSubject = "a a";
  EXPECT_THAT(field("AdnSubject"), ElementsAre("a a"));
  EXPECT_THAT(field("Hdr"), ElementsAre(""));  // one of those that are always there

  for (const char* word : {"a", "", "a"}) emails.append(toBlock(word));
  EXPECT_THAT(field("Emails"), ElementsAre("a", "", "a"));
  tokens.append(toBlock("t"));
  EXPECT_THAT(field("Tokens"), ElementsAre("t"));
  subjectWords.append(toBlock("s"));
  words.append(toBlock("w"));
  EXPECT_THAT(field("Words"), ElementsAre("s", "w"));

  TBLOCKVECT values;
  setRegexFields(-regexField("Words"), {}, values);
  for (const int id : {0, 23, 31, 34, 166, INT32_MIN, INT32_MAX}) setRegexFields(id, {}, values);
  EXPECT_EQ(values.count(), 2u);
}

TEST_F(Fields, StateOfTheScan) {
  addToSpamScore(120, "a");
  addToSpamScore(-7, "b");
  EXPECT_THAT(field("Score"), ElementsAre("0113;0000;0113"));
  EXPECT_THAT(field("SpamCause"), ElementsAre("a (120);b (-7)"));
  EXPECT_THAT(field("SpamState"), ElementsAre("1"));
  score = subtotalA = subtotalB = spamState = INT32_MIN;
  EXPECT_THAT(field("Score"), ElementsAre("-2147483648;-2147483648;-2147483648"));
  EXPECT_THAT(field("SpamState"), ElementsAre("-2147483648"));
}

TEST_F(Fields, HeadersByName) {
  BLOCKPART text, html, other;
  msg.headerLines.append(toBlock("X: m"));
  text.headerLines.append(toBlock("X: t"));
  html.headerLines.append(toBlock("X: h"));
  other.headerLines.append(toBlock("X: o"));
  msg.parts = {&text, &html, &other};
  EXPECT_THAT(field("@x"), ElementsAre("m"));
  EXPECT_THAT(field("@text-x"), IsEmpty());  // there is no main text
  msg.textPart = &text;
  msg.htmlPart = &html;
  EXPECT_THAT(field("@Text-x"), ElementsAre("t"));
  EXPECT_THAT(field("@html-x"), ElementsAre("h"));
  EXPECT_THAT(field("@other-x"), ElementsAre("o"));
  EXPECT_THAT(field("@all-x"), ElementsAre("m", "t", "h", "o"));
  EXPECT_THAT(field("@all"), ElementsAre("X: m"));
  msg.parts.clear();
  msg.textPart = msg.htmlPart = nullptr;
}

TEST_F(Fields, TheSendersAddress) {
  const struct {
    const char* address;
    const char* user;
    Values words;
  } cases[] = {
      {"JohnSmithX@a.example", "JohnSmithX", {"John", "Smith"}},
      {"jSmith@a.example", "jSmith", {"Smith"}},
      {"AbCd", "AbCd", {}},
      {"Bo2Abc@Example", "Bo2Abc", {"Abc"}},
  };
  for (const auto& c : cases) {
    fromMailbox.address = toBlock(c.address);
    EXPECT_THAT(field("User"), ElementsAre(c.user));
    EXPECT_EQ(field("AddrWords"), c.words) << c.address;
  }
  fromMailbox.address = {};
  EXPECT_THAT(field("User"), IsEmpty());

  smtpAuthUser = toBlock(" a \r\n\r\nb");
  EXPECT_THAT(field("SmtpAuthUser"), ElementsAre("a", "", "b"));
}

TEST_F(Fields, Links) {
  EXPECT_THAT(field("Url"), IsEmpty());
  linksInUse = &links;
  std::string texts[] = {"HTTP://a.example/p?q", "www.b.example", "https://c.example/", "mailto:d@e.example"};
  const char* labels[] = {"Here", "here", "there", "x"};
  for (int i = 0; i < 4; ++i) {
    TBLOCK url = toBlock(texts[i]);
    links.add(url, toBlock(labels[i]), nullptr);
  }
  EXPECT_THAT(field("Url"), ElementsAre("HTTP://a.example/p?q", "www.b.example", "https://c.example/",
                                        "mailto:d@e.example"));
  EXPECT_THAT(field("Http"), ElementsAre("a.example/p?q", "www.b.example"));
  EXPECT_THAT(field("Host"), ElementsAre("a.example", "www.b.example", "c.example", "e.example"));
  EXPECT_THAT(field("HttpHost"), ElementsAre("a.example", "c.example"));
  EXPECT_THAT(field("UrlParam"), ElementsAre("q"));
  EXPECT_THAT(field("Linktext"), ElementsAre("Here", "there", "x"));
}

TEST_F(Fields, Relays) {
  received.resize(2);
  received[0].shape = "first relay";
  received[1].shape = "last relay";
  EXPECT_THAT(field("AdnRec"), ElementsAre("last relay", "first relay"));  // as in the header
  EXPECT_THAT(field("AdnRcvd"), IsEmpty());
  rcvd = &received[0];
  EXPECT_THAT(field("AdnRcvd"), ElementsAre("first relay"));
  EXPECT_THAT(field("RcvdFrom"), IsEmpty());
  received[0].fromPart = toBlock("a");
  EXPECT_THAT(field("RcvdFrom"), ElementsAre("a"));
}

}  // namespace
