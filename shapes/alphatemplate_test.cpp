/*
 * Runs texts through WriteAlphaTemplate with a small dictionary and fixed correspondents, and
 * compares the templates. Many expected strings rest on that setting: "march" turns into a macro
 * because a section lists it, "sons" because the sender's name contains it.
 */
#include "shapes/alphatemplate.h"

#include <gtest/gtest.h>

#include <string>

#include "dictionary/testdictionary.h"
#include "shapes/testmailbox.h"

namespace {

std::string alpha(std::string_view text, bool senderName = true) {
  static const auto dictionary = testDictionary(
      "[$Tld]\ncom\n[$Months]\nmarch\n[$Days]\nmonday\n[$EmailNames]\nannabel\neve\n[$FileExt]\nmp3\npdf\n");
  TMAILBOXVECT recipients;
  // The empty address is skipped but uses up one of the three places, so "fourth" stays a plain
  // word; "zo" stays one as too short.
  for (const char* address : {"eva.li.gardener@garden.com", "", "zo@zo.com", "fourth@garden.com"})
    recipients.add(mailbox(*address ? "Li Gardener" : "Nobody", address));
  // Has to vanish, as the template replaces what out held.
  STR out("old");
  WriteAlphaTemplate(toBlock(text), mailbox("Willow & Co Sons", "jean.martin@garden.com"), senderName,
                     recipients, *dictionary, out);
  return out;
}

TEST(WriteAlphaTemplate, ReplacesWhatDiffersBetweenCopies) {
  const struct {
    const char *text, *result;
  } cases[] = {
      {"Jean, your order", "{from_part1}yourorder"},
      {"for JEAN.MARTIN@garden.com only", "for{from}only"},
      {"jean.martin: hi", "{from_user}hi"},
      {"Willow & Co Sons, your sons", "{from_alias}your{from_alias_part3}"},
      {"co sons", "co{from_alias_part3}"},
      {"Eva, Li, gardener", "{to_part1}li{to_part3}"},
      {"zo@zo.com zo nobody fourth", "{to}zonobodyfourth"},
      {"ask xy@garden.com now", "ask{email}now"},
      {"from 192.168.10.7:25/x and 1.2.3.45", "from{ip}and####"},
      {"1:2:3:4:5:6:7:8 2001:db8::1", "{ip}###{hex}#"},
      {"12/05/2024 at 10:30", "{date}at{time}"},
      {"2024-05-12 9:30 10:30:59 5/Mar/2024", "{date}{time}{time}{date}"},
      {"Monday in March with Annabel and Eve", "{day}in{month}with{name}andeve"},
      {"5 items, 12345 points, 007", "#items###points#"},
      {"a1b2c3d4 x7k9q2 qzxwvk report2024", "{hex}{random}{random}report###"},
      {"qzxwv qzxw", "{random}qzxw"},  // three unknown trigrams, and two
      {"song.mp3 x1y2z3.pdf", "songmp3{random}pdf"},
      {"Ooops he\x8Fllo", "oopshello"},
      {"Heeelllo \xC9t\xE9 5$", "heelloete#$"},
      {"@5 100%", "@####%"},
      {"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(alpha(c.text), c.result) << c.text;
  EXPECT_EQ(alpha("Willow, Li Gardener", false), "willow{to_alias}");
}

TEST(WriteAlphaTemplate, TakesLinearTime) {
  std::string text;
  while (text.size() < 1000000) text += "a.";
  alpha(text);

  const auto dictionary = testDictionary("");
  STR out;
  // The sender's name and address have a million bytes each, of which the template may read only
  // the beginning; reading both whole would make 40 billion bytes.
  for (int i = 0; i < 20000; ++i)  // as many as a message has parts
    WriteAlphaTemplate(toBlock("a"), mailbox(text, text), true, {}, *dictionary, out);
}

}  // namespace
