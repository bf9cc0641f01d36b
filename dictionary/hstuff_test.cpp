/*
 * Tests the lookups of HSTUFF on small dictionaries that are written as source text and turned
 * into images by `testImage`. Most tests load one such source, ask by section name and compare the
 * lines found with the source. The last one damages valid images at random and reads whatever
 * still loads. Nothing here calls `precompile`, so compiled rules and patterns are not covered.
 */
#include "dictionary/hstuff.h"

#include <gtest/gtest.h>

#include <random>

#include "dictionary/regexfields.h"
#include "dictionary/testdictionary.h"
#include "dictionary/wordgroup.h"
#include "ostrel.h"

namespace {

std::shared_ptr<HSTUFF> load(const char* source) {
  return HSTUFF::load(testImage(source));
}

// A missing line shows as "(none)", which keeps it apart from a line whose text is empty.
std::string text(const HSTUFF& dictionary, const TQKLINE* line) {
  return line ? std::string(dictionary.lineText(*line).view()) : "(none)";
}

TEST(HSTUFF, FindsSectionsByName) {
  const auto d = load("[Words]\nfree\n[#Param]\na=1\n[#Empty]\n");
  ASSERT_TRUE(d);
  // Param is the second section of the source, hence + 1. Section names are found without regard
  // to case and, in the next check, to accents: \xE0 is an accented a in Latin-1.
  EXPECT_EQ(d->sectionByName("PARAM"), d->image().sections() + 1);
  EXPECT_EQ(d->sectionByName(toBlock("p\xE0ram")), d->image().sections() + 1);
  // A section without lines gets no slot in the index, so it is as unknown as one that was never
  // written.
  EXPECT_FALSE(d->sectionByName("Empty"));
  EXPECT_FALSE(d->sectionByName("Other"));
  EXPECT_FALSE(d->sectionByName(TBLOCK{}));
  // A name may have up to 2048 bytes; one more makes it invalid, and an invalid name finds no
  // section.
  EXPECT_TRUE(SectionName(toBlock(std::string(2048, 'a'))).valid());
  EXPECT_FALSE(SectionName(toBlock(std::string(2049, 'a'))).valid());

  EXPECT_FALSE(HSTUFF::load(BLOCK()));
  EXPECT_FALSE(HSTUFF::loadFile("/nonexistent"));
  EXPECT_FALSE(HSTUFF::none()->sectionByName("Param"));
}

// Lines must come back exactly as they were written, scores and separators included, so the output
// can be compared with the source itself.
TEST(HSTUFF, ShowsLinesAsTheirSource) {
  const char* const lines[] = {"<&20>cheap pills|tablets>now", "<-5>free+money,now", "<100>@@"};
  std::string source = "[Words]\n";
  for (const char* line : lines) source += std::string(line) + '\n';
  const auto d = load((source + "[#Param]\n<&7>a=1\nb\n").c_str());
  std::string shown;
  for (const TQKLINE& line : d->lines(d->sectionByName("Words"))) {
    // A new string for each line, because `getLineText` appends.
    STR out;
    d->getLineText(line, true, out);
    shown += out + '\n';
  }
  EXPECT_EQ("[Words]\n" + shown, source);

  TBLOCKVECT list;
  d->sectionToBlockList("Param", list);
  ASSERT_EQ(list.count(), 2u);
  EXPECT_EQ(list[0].view(), "a=1");
  const TQKLINE* last = d->lines(d->sectionByName("Param")).last - 1;
  EXPECT_EQ(d->lineIndex("Param", last), 1);
  EXPECT_EQ(d->lineIndex("Other", last), -1);
  EXPECT_EQ(d->lineIndex("Param", nullptr), -1);
}

// The line "other" has no "=" and is passed over. "Version" fits in spite of its capital, the
// spaces around the value are dropped, and the later "version=2" doesn't count. Words is no string
// section, so its "a=b" has no value to give.
TEST(HSTUFF, ReadsNamedValuesAndTheVersion) {
  const auto d = load("[#Param]\nother\nVersion = 01.423.15 \nversion=2\n[Words]\na=b\n");
  EXPECT_EQ(d->stringValue("param", "version").view(), "01.423.15");
  EXPECT_TRUE(d->stringValue("param", "missing").empty());
  EXPECT_TRUE(d->stringValue("words", "a").empty());

  // The expected texts hold for the engine version 01.423.00. It stands alone when the dictionary
  // has no version, stays away when only the last part differs, and follows in parentheses
  // otherwise.
  const struct {
    const char *source, *version;
  } cases[] = {{"[#Other]\na\n", "01.423.00"},
               {"[#Param]\nversion=01.423.15\n", "01.423.15"},
               {"[#Param]\nversion=01.424.02\n", "01.424.02 (01.423.00)"},
               {"[#Param]\nversion=7\n", "7 (01.423.00)"}};
  for (const auto& c : cases) {
    STR version;
    load(c.source)->getVersion(version);
    EXPECT_EQ(version, c.version);
  }
}

// Hosts holds texts and is compared with case and accents folded; Phones holds digests and is
// compared exactly; Plain isn't hashed, so `hashedFind` finds nothing in it.
TEST(HSTUFF, LooksUpHashedSections) {
  const auto d = load("[$Hosts]\nprix\nb.example\n[*Phones]\n1555\nb.example\n[#Plain]\nprix\n");
  const auto find = [&](const SectionName& section, std::string_view item) {
    return text(*d, d->hashedFind(section, toBlock(item)));
  };
  EXPECT_EQ(find("Hosts", "PR\xCFX"), "prix");
  EXPECT_EQ(find("Hosts", "pri"), "(none)");
  EXPECT_EQ(find("Hosts", ""), "(none)");
  EXPECT_EQ(find("Plain", "prix"), "(none)");
  // Only compared with "(none)", because such a line holds the digest and not the text "1555".
  EXPECT_NE(find("Phones", "1555"), "(none)");
  EXPECT_EQ(find("Phones", "B.EXAMPLE"), "(none)");

  // A ready digest must have 16 bytes and is only looked up in a section of digests, so both the
  // short one and the one for Hosts fail.
  const MD5::Digest digest = MD5::digest(toBlock("1555"));
  EXPECT_TRUE(d->hashedFindMD5Key("Phones", {16, digest.data()}));
  EXPECT_FALSE(d->hashedFindMD5Key("Phones", {15, digest.data()}));
  EXPECT_FALSE(d->hashedFindMD5Key("Hosts", {16, digest.data()}));

  TBLOCKVECT items;
  for (const char* item : {"", "nobody", "a@b@B.Example", "prix"}) items.append(toBlock(item));
  EXPECT_EQ(text(*d, d->hashedFindFromBlockList("Hosts", items, 100, false)), "prix");
  EXPECT_EQ(text(*d, d->hashedFindFromBlockList("Hosts", items, 100, true)), "b.example");
  EXPECT_FALSE(d->hashedFindFromBlockList("Hosts", items, 0, true));
  EXPECT_FALSE(d->hashedFindFromBlockList("Hosts", items, 2, true));
  EXPECT_FALSE(d->hashedFindFromBlockList("Phones", items, 100, true));
  // "B.Example" had another digest than the listed "b.example"; in small letters the domain is
  // found.
  items.set(toBlock("a@b.example"), 2);
  EXPECT_TRUE(d->hashedFindFromBlockList("Phones", items, 100, true));
  EXPECT_EQ(text(*d, d->findFirstHashed("Hosts", items)), "prix");
  // `findFirstHashed` doesn't hash its items, so plain texts find nothing among digests.
  EXPECT_FALSE(d->findFirstHashed("Phones", items));
}

TEST(HSTUFF, OrdersKeywordLinesByKey) {
  const auto d = load("[Words]\nfree\n*\nmoney\nFree\n1a\n");
  const KeyIndex* const keys = d->keyIndex(d->sectionByName("Words"));
  const auto lines = [&](char key) {
    std::vector<uint32_t> numbers;
    for (const KeyedLine& line : keys->lines(keys->groups(static_cast<uint8_t>(key))))
      numbers.push_back(line.line);
    return numbers;
  };
  // The key is the first letter as a capital, so "free" and "Free" share one. "1a" stands under
  // '#', and "*", which has no first letter, under 0.
  EXPECT_EQ(lines('F'), (std::vector<uint32_t>{0, 3}));
  EXPECT_EQ(lines('M'), std::vector<uint32_t>{2});
  EXPECT_EQ(lines('#'), std::vector<uint32_t>{4});
  EXPECT_EQ(lines(0), std::vector<uint32_t>{1});
  EXPECT_TRUE(lines('\xFF').empty());
  EXPECT_FALSE(d->keyIndex(nullptr));
}

// Outer gives A, then opens Inner, which gives B; Outer and Inner are skipped there because both
// are still open. Back in Outer, "none" doesn't exist, Outer itself is skipped and the second A is
// kept: repeated sections stay, only circles are cut.
TEST(HSTUFF, FollowsListsOfSectionsOnce) {
  const auto d = load("[A]\na\n[#B]\nb\n[&Inner]\nB\nOuter\nInner\n[&Outer]\nA\nInner\nnone\nOuter\nA\n");
  std::string names;
  for (const auto& member : d->members(d->sectionByName("Outer")))
    names += std::string(member.name.view()) + ' ';
  EXPECT_EQ(names, "A B A ");
  EXPECT_TRUE(d->members(d->sectionByName("A")).empty());
  EXPECT_TRUE(d->members(nullptr).empty());
}

// Counts the groups on all levels, not just the outermost.
size_t countGroups(std::span<const WordGroup> groups) {
  size_t count = groups.size();
  for (const WordGroup& group : groups) count += countGroups(group.subgroups);
  return count;
}

// Three lists that name each other 100 times over stand for a million groups.
TEST(HSTUFF, FindsRulesByNameInTheirOrder) {
  // The digit at the end of each rule tells its place, so the strings below show both which rules
  // were found and in what order. The fourth rule has no name and fits only "*".
  const auto d = load("[^Rules]\nBb: From=1\nabc: From=2\nAB: From=3\nFrom=4\nab: From=5\nab-c: From=6\n");
  const auto named = [&](const char* pattern) {
    std::string found;
    for (const TQKLINE* line : d->rulesNamed(d->sectionByName("Rules"), toBlock(pattern)))
      found += text(*d, line).back();
    return found;
  };
  EXPECT_EQ(named("ab"), "35");
  EXPECT_EQ(named("aB*"), "2356");
  EXPECT_EQ(named("*b"), "135");
  EXPECT_EQ(named("*B*"), "12356");
  EXPECT_EQ(named("*"), "123456");
  // A star in the middle isn't supported, or "a*c" would find "abc" and "ab-c". Names that are
  // only part of a rule's name find nothing either.
  EXPECT_EQ(named("a*c") + named("c") + named("a"), "");
}

TEST(HSTUFF, ListsOfListsStaySmall) {
  std::string source, lines;
  for (int i = 0; i < 100; ++i) lines += "A\n";
  for (const char* name : {"A", "A\\A", "A\\A\\A"}) source.append("[&").append(name).append("]\n") += lines;
  const auto d = load(source.c_str());
  // In full this would be 100 + 100 * 100 + 100 * 100 * 100 groups. The budget of 65,536 lines has
  // to stop it on the third level, hence the bounds.
  const size_t groups = countGroups(d->wordGroups(d->sectionByName("A")));
  EXPECT_GT(groups, 10000u);
  EXPECT_LT(groups, 100000u);
}

// The third column is what is left of the name: only the "@" of a header field is taken off, even
// if nothing follows it.
TEST(HSTUFF, NumbersMessageFields) {
  const struct {
    const char* name;
    int number;
    const char* rest;
  } cases[] = {{"subject", 11, "subject"},
               {"MsofMacro", 165, "MsofMacro"},
               {"@Subject", 22, "Subject"},
               {"@", 0, ""},
               {"", 0, ""},
               {"Subjects", 0, "Subjects"}};
  for (const auto& c : cases) {
    TBLOCK name = toBlock(c.name);
    EXPECT_EQ(HSTUFF::getRegexField(name), c.number) << c.name;
    EXPECT_EQ(name.view(), c.rest);
  }
  EXPECT_EQ(HSTUFF::getRegexFieldName(0).view(), "Hdr");
  EXPECT_TRUE(HSTUFF::getRegexFieldName(-1).empty());
  EXPECT_TRUE(HSTUFF::getRegexFieldName(kRegexFieldCount).empty());
}

// Whatever an image holds, reading it stays inside it.
TEST(HStuff, SurvivesHostileImages) {
  // The fixed seed makes each run damage the same bits, so a failure can be repeated.
  std::mt19937 random(1);
  const BLOCK plain = testImage(
                  "[Words]\n<&20>cheap pills|tablets > "
                  "now\nfree+money\n[$Hosts]\na.example\n<5>b.example\n[*Phones]\n1555\n"
                  "[@Files]\nabc\nabd\n[&Lists]\nWords\nHosts\n[#Param]\nversion=1\n"),
              foreign = swapped(plain);
  uint32_t loaded = 0;
  for (int i = 0; i < 10000; ++i) {
    // Every fourth round, 2500 in all, starts from the swapped image.
    BLOCK image = copyOf(i % 4 ? plain : foreign);
    const uint32_t tables = image.length() - 100;  // most of the rest is text
    // Flips one to three single bits.
    for (uint32_t n = random() % 3 + 1; n; --n) image.data()[random() % tables] ^= 1 << random() % 8;
    // One round in eight also loses its end, but at least one byte is left.
    if (random() % 8 == 0) image.removeEnd(random() % image.length());
    const auto dictionary = HSTUFF::load(std::move(image));
    // Refusing a damaged image is a correct answer.
    if (!dictionary) continue;
    ++loaded;
    const TQKFILE& file = dictionary->image();
    STR text;
    for (uint32_t s = 0; s < file.sectionCount; ++s) {
      const TQKSECTION* section = file.sections() + s;
      // The text isn't compared with anything; what counts is that each line can be read.
      for (const TQKLINE& line : dictionary->lines(section)) dictionary->getLineText(line, true, text);
      const KeyIndex* const keys = dictionary->keyIndex(section);
      for (int key = 0; keys && key < 256; ++key)
        for (const KeyedLine& line : keys->lines(keys->groups(static_cast<uint8_t>(key))))
          ASSERT_LT(line.line, file.lineCount);
      dictionary->hashedFind(section, toBlock("b.example"));
    }
  }
  // Without this the test would also pass if nearly all images were refused and nothing was read.
  EXPECT_GT(loaded, 1000u);
}

}  // namespace
