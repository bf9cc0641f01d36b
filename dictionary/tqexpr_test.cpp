/*
 * Checks how rules are parsed and how criteria are evaluated, against a small dictionary built
 * from text. Most tests are tables or lists of short texts that go through one of three helpers:
 * one only parses and returns the error, one parses and evaluates against a list of values, one
 * applies a single function to a value. Each helper turns its outcome into a string, so an
 * expectation shows verdict and values together. Tests that look into the parsed tree or need
 * large input build the rule themselves.
 */
#include "dictionary/tqexpr.h"

#include <gtest/gtest.h>

#include "dictionary/regexfields.h"
#include "dictionary/testdictionary.h"

namespace {

// The sections play different parts: Tld has a suffix of two labels beside one of a single label
// for the host functions, Suspects holds a mask to test values against, and OtherRules holds a
// named rule, so that a criterion can count rules.
constexpr char kSource[] =
    "[$Tld]\nq.p\np\n"
    "[#Suspects]\n*@bad.test\n"
    "[^OtherRules]\nOne:Subject=x\n";

// Rules keep a plain pointer to the dictionary. The fixture owns it through index_, so it outlives
// the rules that the helpers and tests create on the stack.
class Rules : public testing::Test {
 protected:
  // What is wrong with a rule; "ok" when it parses.
  std::string fault(const std::string& rule) {
    TQEXPR parsed(index_.get(), nullptr);
    const bool ok = parsed.ParseRule(toBlock(rule));
    EXPECT_EQ(parsed.failed, !ok);
    return ok ? "ok" : parsed.error;
  }
  // Whether a criterion holds for the values; in brackets those that satisfied it.
  std::string check(const char* criterion, std::initializer_list<const char*> values) {
    TQEXPR parsed(index_.get(), nullptr);
    EXPECT_TRUE(parsed.ParseRule(toBlock(criterion))) << parsed.error;
    TBLOCKVECT list, matched;
    for (const char* value : values) list.append(toBlock(value));
    STR scratch;
    // The form is verdict, then matched values with blanks between, as in "1[a b]". The last blank
    // is dropped, so a single matched value that is empty reads "1[]", the same as no match.
    std::string result = std::to_string(parsed.checkBlockList(list, matched, scratch)) + '[';
    for (TBLOCK b : matched) result.append(b.view()) += ' ';
    if (result.back() == ' ') result.pop_back();
    return result + ']';
  }
  std::string apply(const char* function, std::string_view value) {
    STR out;
    const TBLOCK result =
        TQEXPR::ApplyFunc(toBlock(value), TQEXPR::_FuncNo(toBlock(function)), out, index_.get());
    // The result may be a view of out, which ends with this function, so it is copied into a
    // string.
    return std::string(result.view());
  }

  std::shared_ptr<HSTUFF> index_ = testDictionary(kSource);
};

// The text behind "->" is the piece the parser objected to. An empty expectation, as for "2",
// means that the rule fails without a message. A mistake deep in a group fails the whole rule, as
// "((From=x)|(=y))&(To=z)" shows, and a backslash keeps a parenthesis in a pattern from closing
// the group.
TEST_F(Rules, Faults) {
  // This name has 45 characters, so the message must show the first 40 and then dots.
  const std::string x44 = "x" + std::string(44, '.');
  const std::pair<std::string, std::string> cases[] = {
      {"", "Empty criteria"},
      {" ( )", "Empty criteria"},
      {"2?To=x", "Unknown operator : -> ?To=x"},
      {"2", ""},
      {"abc ", "Missing variable : -> abc"},
      {"From$ ", "Unknown operator"},
      {"From#x", "Unknown operator : -> #x"},
      {"=abc", "Missing variable"},
      {"Subject=", "Missing regular expression"},
      {"len (Subject)=x", "Unknown function : -> len "},
      {"Received[0,0]=x", "Bad index"},
      {"Received[-1,3]=x", "Bad index"},
      {"Received[x]=x", "Bad index"},
      {"Received[4092]=x", "Bad index"},
      {"Received]=x", "Bad index"},
      {"Subject[x:]=x", "Bad range"},
      {"Nothing=x", "Unknown variable : -> Nothing"},
      {"From,Nothing=x", "Unknown variable : -> Nothing"},
      {x44 + "=x", "Unknown variable : -> " + x44.substr(0, 40) + "..."},
      {"Nothing$=x", "Unknown variable, unknown or empty section: -> Nothing"},
      {"From$=Nothing", "Unknown or empty section : -> Nothing"},
      {"(From=x", "Missing parenthesis : -> From=x"},
      {"(From=x) (To=y)", "Missing operator : -> (To=y)"},
      {"(From=x) |", "Missing criteria : -> "},
      {"(From=x)|(Nothing=y)", "Unknown variable : -> Nothing"},
      {"((From=x)|(=y))&(To=z)", "Missing variable"},
      {"LEN(Subject)=^[0-9]$", "ok"},
      {"(From=\\) x)", "ok"},
      {"From , Replyto=x", "ok"},
      {"From$=Suspects", "ok"},
      {"OtherRules$=x", "ok"},
      {"2=OtherRules$!=x", "Count before a section with <> or != : -> OtherRules"},
      {"Subject=ab(x", "Parenthesis missing ) : abx"},
  };
  for (const auto& [rule, expected] : cases) EXPECT_EQ(fault(rule), expected) << rule;
}

TEST_F(Rules, Trees) {
  TQEXPR rule(index_.get(), nullptr);
  ASSERT_TRUE(rule.ParseRule(toBlock("((From=x)&(To,Cc=y)) + (@X-Mailer[1][2:]<>z)")));
  // The outer parentheses make a group of their own: rule.left is the pair joined by "&", and its
  // right is the criterion on To and Cc. The pointers are asserted first because the lines below
  // follow them.
  ASSERT_TRUE(rule.left && rule.left->right && rule.right);
  EXPECT_EQ(rule.join, '+');
  EXPECT_EQ(rule.left->join, '&');
  // Field numbers start at 1, as 0 means no field, while the names are numbered from 0.
  EXPECT_EQ(HSTUFF::getRegexFieldName(rule.left->right->field2 - 1).view(), "Cc");
  const TQEXPR& last = *rule.right;
  EXPECT_EQ(last.variable.view(), "X-Mailer");
  EXPECT_EQ(last.op, TQEXPR::countOthers);
  EXPECT_EQ(last.indexFrom, 1);
  EXPECT_EQ(last.rangeFrom, 2);
  EXPECT_EQ(last.rangeTo, -1);

  TQEXPR bare(index_.get(), nullptr);
  // Without parentheses around the criterion, everything behind the operator is the pattern,
  // including the leading blank and what looks like a second criterion.
  ASSERT_TRUE(bare.ParseRule(toBlock("From= x|(To=y)")));
  EXPECT_EQ(bare.value.view(), " x|(To=y)");
  TQEXPR reference(index_.get(), nullptr);
  ASSERT_TRUE(reference.ParseRule(toBlock("2<OtherRules$=*")));
  EXPECT_EQ(reference.field, 0);
  EXPECT_EQ(reference.section, index_->sectionByName("OtherRules"));
  // "2<" means more than two, so the least count is 3.
  EXPECT_EQ(reference.countMin, 3u);
}

// A negated operator on a section of rules is turned into the opposite range of counts: "2<" is 3
// and more, which becomes 0 to 2. The opposite of exactly 2 would be two ranges, which one minimum
// and one maximum can't express, so Faults expects an error for it. With "@" the name is a header
// field even when a section has the same name.
TEST_F(Rules, CriteriaOnSections) {
  const struct {
    const char* criterion;
    int field;  // 0: rules of the section are counted
    uint32_t countMin, countMax;
  } cases[] = {
      {"OtherRules$=One", 0, 1, -1u},
      {"0=OtherRules$=One", 0, 0, 0},
      {"OtherRules$!=One", 0, 0, 0},
      {"OtherRules$<>One", 0, 0, 0},
      {"0=OtherRules$!=One", 0, 1, -1u},
      {"2<OtherRules$!=One", 0, 0, 2},
      {"Tld$=Suspects", regexField("Tld"), 1,
       -1u},  // a section that has no rules doesn't stand for the field
      {"@Tld$=Suspects", regexField("@Hdr"), 1, -1u},
      {"@OtherRules$!=Suspects", regexField("@Hdr"), 1, -1u},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.criterion);
    TQEXPR parsed(index_.get(), nullptr);
    ASSERT_TRUE(parsed.ParseRule(toBlock(c.criterion))) << parsed.error;
    EXPECT_EQ(parsed.field, c.field);
    // Where the variable is a field, the section comes from the value, Suspects. Otherwise it is
    // the one named before "$".
    EXPECT_EQ(parsed.section, index_->sectionByName(toBlock(c.field ? "Suspects" : "OtherRules")));
    EXPECT_EQ(parsed.countMin, c.countMin);
    EXPECT_EQ(parsed.countMax, c.countMax);
  }
}

TEST_F(Rules, DepthAndLengthAreNoDanger) {
  const auto nested = [](int levels) {
    return std::string(levels, '(') + "From=x" + std::string(levels, ')');
  };
  EXPECT_EQ(fault(nested(100)), "ok");
  // Nesting this deep has to be refused with an error, before recursion uses up the stack. Only
  // the 19 characters of the message itself are compared, not the piece of the rule behind it.
  EXPECT_EQ(fault(nested(100000)).substr(0, 19), "Missing parenthesis");
  std::string chain = "(From=x)";
  // The criteria hang one behind the other on right, so this makes a chain of 100,001. Both
  // parsing it and destroying it, when fault returns, have to cope with that length.
  for (int i = 0; i < 100000; ++i) chain += "|(From=x)";
  EXPECT_EQ(fault(chain), "ok");
}

// The expected text is the name, a bar and the rest of the line. Blanks around the name and after
// the colon go away. With an underscore in front of the colon there is no name, and the line stays
// whole.
TEST_F(Rules, Names) {
  const std::pair<const char*, const char*> cases[] = {
      {" rule-1 : (From=x)", "rule-1| (From=x)"},
      {"@Sub.2:x", "@Sub.2|x"},
      {"(From=x)", "|(From=x)"},
      {"my_rule: (From=x)", "|my_rule: (From=x)"},
      {":x", "|:x"},
  };
  for (const auto& [line, expected] : cases) {
    TBLOCK rest = toBlock(line);
    // The call shortens rest, so it has to come before rest is read for the comparison.
    const TBLOCK name = TQEXPR::ParseRuleName(rest);
    EXPECT_EQ(std::string(name.view()) + '|' + std::string(rest.view()), expected);
  }
}

// The number stands on the left of the comparison: "2<" needs three matches or more. "3>" allows
// one or two but not none. The matches are listed even when their number is wrong. The last count
// doesn't fit in 32 bits, and a single match must not satisfy it.
TEST_F(Rules, Counts) {
  EXPECT_EQ(check("2<Received=a", {"a", "a"}), "0[a a]");
  EXPECT_EQ(check("2<Received=a", {"a", "a", "a"}), "1[a a a]");
  EXPECT_EQ(check("3>To=a", {"a", "b", "a"}), "1[a a]");
  EXPECT_EQ(check("3>To=a", {"b"}), "0[]");
  EXPECT_EQ(check("0>To=a", {"a", "a"}), "1[a a]");
  EXPECT_EQ(check("0=Cc=a", {}), "1[]");
  EXPECT_EQ(check("0=Cc=a", {"b"}), "1[]");
  EXPECT_EQ(check("99999999999<Cc=a", {"a"}), "0[a]");
}

// "==" wants every value to match, "!=" wants none to, and "<>" is content with one that doesn't.
// "0[a]" for "To!=b" shows what had been collected before b settled it.
TEST_F(Rules, Operators) {
  EXPECT_EQ(check("To==a", {"a", "b"}), "0[a]");
  EXPECT_EQ(check("To==a", {"a", "a"}), "1[a a]");
  EXPECT_EQ(check("To!=c", {"a", "b"}), "1[a b]");
  EXPECT_EQ(check("To!=b", {"a", "b"}), "0[a]");
  EXPECT_EQ(check("To<>a", {"a", "b"}), "1[b]");
  EXPECT_EQ(check("To=a", {}), "0[]");
  EXPECT_EQ(check("To<>a", {}), "1[]");
  EXPECT_EQ(check("To!=a", {}), "1[]");
  EXPECT_EQ(check("1<To!=a", {}), "0[]");
  EXPECT_EQ(check("From$=Suspects", {"a@good.test", "a@BAD.test"}), "1[a@BAD.test]");
  // A search that is given up decides nothing.
  const std::string hard(200, 'a');
  EXPECT_EQ(check("To=^.*.*.*x", {"b", "x", hard.c_str()}), "-1[" + hard + "]");
}

// An index that selects nothing leaves an empty list: "Received[1]=." fails and "Received[1]<>x"
// holds. A character range that selects nothing leaves an empty value, which still counts and
// matches "^$".
TEST_F(Rules, Selectors) {
  EXPECT_EQ(check("Received[1]=.", {"a"}), "0[]");
  EXPECT_EQ(check("Received[1]<>x", {"a"}), "1[]");
  EXPECT_EQ(check("Received[0]=.", {"a", "b"}), "1[a]");
  EXPECT_EQ(check("Received[-2]=.", {"a", "b", "c"}), "1[b]");
  EXPECT_EQ(check("Received[-5,-1]=.", {"a", "b", "c"}), "1[a b c]");
  EXPECT_EQ(check("Received[2,1]=.", {"a", "b", "c"}), "0[]");
  EXPECT_EQ(check("Received[,1]=.", {"a", "b", "c"}), "1[a b]");
  EXPECT_EQ(check("Subject[0:2]=^abc$", {"abcdef"}), "1[abc]");
  EXPECT_EQ(check("Subject[0:1]=^ab$", {"abcdef"}), "1[ab]");
  EXPECT_EQ(check("Subject[-3:]=^def$", {"abcdef"}), "1[def]");
  EXPECT_EQ(check("Subject[4:2]=^$", {"abcdef"}), "1[]");
  EXPECT_EQ(check("Subject[9:]=^$", {"abc"}), "1[]");
}

// For uniq, case is ignored and the first spelling stays; a, b, a counts as two, too few for "2<".
// For seq the pattern sees "a#b" once and the count in front has no effect, but the separate
// values are reported.
TEST_F(Rules, Lists) {
  EXPECT_EQ(check("uniq(To)=.", {"Ab@Cd", "aB@cD"}), "1[Ab@Cd]");
  EXPECT_EQ(check("2<uniq(To)=.", {"a", "b", "a"}), "0[a b]");
  EXPECT_EQ(check("seq(Received)=^a#b$", {"a", "b"}), "1[a b]");
  EXPECT_EQ(check("5<seq(Received)=^a#b$", {"a", "b"}), "1[a b]");
  EXPECT_EQ(check("seq(Received)!=a#b", {"a", "b"}), "0[]");
}

TEST_F(Rules, Functions) {
  // Sorting would bring the final "a" to the front. A value of this length is expected back
  // unsorted.
  const std::string long9000(9000, 'b');
  const struct {
    const char* function;
    std::string value, result;
  } cases[] = {
      {"cvd", "Ab1-\xE9", "Vcd-\xE9"},
      {"sort", "cab", "abc"},
      {"sort", long9000 + "a", long9000 + "a"},
      {"befat", "ab@cd@ef", "ab"},
      {"befat", "ab", "ab"},
      {"aftat", "ab@cd@ef", "ef"},
      {"aftat", "ab", "ab"},
      {"class", "10.1.2.3", "10.1.2.*"},
      {"class", "abc", "abc*"},
      {"alpha", "a b-c", "abc"},
      {"atsort", "dcba@x", "abcd"},
      {"len", "", "0"},
      {"Rev", "abcd", "dcba"},
      {"lower", "A\xC9", "a\xE9"},
      {"uniq", "A", "A"},
      {"none", "A", "A"},
      {"host", "K=m.n.p;", "m.n.p"},
      {"domain", "K=m.n.p;", "n.p"},
      {"domain", "/m.n.q.p/", "n.q.p"},
      {"domain", "/m.n.z/a.b.p./", "b.p"},
      {"host", "\"x=y.p\"@m.p", "m.p"},
      {"host", "m.p", "m.p"},
      {"host", "mnp", ""},
      {"host", "K=m.n.z;", ""},
      {"host", "", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(apply(c.function, c.value), c.result) << c.function << ' ' << c.value;
}

TEST_F(Rules, ManyLabelsAndValuesTakeLinearTime) {
  std::string dots;
  // The name has 500,000 labels in a million bytes. Looking up each suffix at full length would
  // take quadratic time, which would show here only as a test that hardly ends. With "z" the walk
  // goes through every label and finds nothing.
  for (int i = 0; i < 500000; ++i) dots += "a.";
  EXPECT_EQ(apply("domain", dots + "z"), "");
  EXPECT_EQ(apply("domain", dots + "p"), "a.p");

  TQEXPR rule(index_.get(), nullptr);
  ASSERT_TRUE(rule.ParseRule(toBlock("uniq(Lines)=x")));
  std::vector<std::string> texts;
  for (int i = 0; i < 200000; ++i) texts.push_back(std::to_string(i));
  TBLOCKVECT values, matched;
  // The blocks point into the strings, so texts must be complete first: a growing vector moves its
  // strings.
  for (const std::string& s : texts) values.append(toBlock(s));
  STR scratch;
  EXPECT_EQ(rule.checkBlockList(values, matched, scratch), 0);
  // The texts are distinct, so uniq must keep each one. Comparing them pair by pair would take
  // about 20 billion steps.
  EXPECT_EQ(values.count(), 200000u);
}

}  // namespace
