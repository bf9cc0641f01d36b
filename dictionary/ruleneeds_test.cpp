/*
 * Checks which literals RuleNeeds derives, by building small dictionaries from text and counting
 * what their sources hold. A count of 0 means that the rule has to be evaluated for each message.
 */
#include "dictionary/ruleneeds.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "dictionary/testdictionary.h"

namespace {

// Adds up literals, not marks: two alternatives under one mark count as two.
uint32_t literalsOf(const HSTUFF& dictionary) {
  uint32_t count = 0;
  for (const RuleNeeds::Source& source : dictionary.ruleNeeds()->sources()) count += source.literals.count();
  return count;
}

TEST(RuleNeeds, LiteralsWithoutWhichARuleCannotHold) {
  const struct {
    const char* rule;
    uint32_t literals;
  } cases[] = {
      {"(Subject=cheap)", 1},
      {"(Subject=(cheap|best) pills)", 1},
      {"(Subject=cheap|best)", 2},
      {"(Subject=[0-9]+)&(From=spammer)", 1},
      {"((Subject=cheap)|(subject=best))+(From=x)", 2},
      {"(@X-A=cheap)|(@x-a=best)", 2},
      {"(domain(Url)=example)", 1},
      {"(uniq(Url)$=Hosts)", 3},
      {"(Url$=Short)", 0},
      {"(From=x)+(TagParam=font)+(Subject=cheap)", 1},
      {"(TagParam=font)", 1},
      {"(From=x)+(TagParam=font)", 0},
      // Other fields, values that must not match, that change or are changed, and texts too short.
      {"(@X-A=cheap)|(@X-B=best)", 0},
      {"(Subject=cheap)|(From=best)", 0},
      {"(Subject!=cheap)", 0},
      {"(2>Subject=cheap)", 1},
      {"(0=Subject=cheap)", 0},
      {"(Subject,From=cheap)", 0},
      {"(SpamCause=cheap)", 0},
      {"(rev(Subject)=cheap)", 0},
      {"(lower(Subject)=money)", 0},  // makes a "y" of a bar
      {"(Subject=buy)", 0},
  };
  // Hosts gives cheap, best and pills, hence 3. Short gives nothing, because the literal of its
  // second pattern is too short and voids the first.
  constexpr char sections[] = "\n[!Hosts]\ncheap|best\npills$\n[!Short]\ncheap\n^a\n";
  for (const auto& c : cases) {
    const auto dictionary = testDictionary((std::string("[^Rules]\nr: ") + c.rule + sections).c_str());
    // The rule is the first line of the dictionary, so its id is 0.
    EXPECT_EQ(dictionary->ruleNeeds()->of(0).count > 0, c.literals > 0) << c.rule;
    EXPECT_EQ(literalsOf(*dictionary), c.literals) << c.rule;
  }
}

TEST(RuleNeeds, RulesShareTheLiteralsOfASection) {
  const auto dictionary = testDictionary(
      "[^Rules]\na: (Url$=Hosts)\nb: (uniq(Url)$=Hosts)|(Url=cheap)\nc: (Img$=Hosts)\n"
      "[!Hosts]\nshop\\.example\nbank\\.example\n");
  // Rules a and b share the two literals of Hosts in Url, b adds cheap, and c needs the two again
  // for Img, which is another source.
  EXPECT_EQ(literalsOf(*dictionary), 2 + 1 + 2);
}

}  // namespace
