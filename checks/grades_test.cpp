/*
 * Runs one fixed message through checkMessage with small dictionaries and compares the status and
 * causes that are left. Each case starts with 40 points from a spam rule, so it shows whether a
 * grade replaced that evidence or gave it back. expectGrades builds, loads and checks the message
 * for the tables of the first four tests. The last two tests call checkSpamType and checkResit
 * directly, since they need other messages and no competing grades.
 */
#include "checks/testcheck.h"
#include "checks/verdict.h"

namespace {

constexpr int32_t all = QX_CHECK_COMMERCIAL | QX_CHECK_SUSPECT | QX_CHECK_TRANSACTIONAL | QX_CHECK_COMMUNITY;

// A case names switches just to differ from `all`; with 0 there, the profile words alone decide.
struct GradeCase {
  const char* dictionary;
  int32_t status;
  const char* causes;
  int32_t switches = all;
  const char* profile = "";
};

// Through all checks, with 40 points to begin with.
void expectGrades(std::initializer_list<GradeCase> cases) {
  for (const GradeCase& c : cases) {
    // This rule fits the subject below, so "^before (40)" among the expected causes means that no
    // grade took over.
    TestMessage message(std::string("[^=SpamRegex]\n<40>before: Subject=order\n") + c.dictionary);
    // Both sets get the same switches, so a case doesn't depend on how the two are combined.
    message.scan.global.switches = message.scan.user.switches = c.switches;
    message.setProfileInfo(0, c.profile);
    // Alias, subject and body each hold a word that the dictionaries look for: "shop", "order" and
    // "thank" or "buying".
    message.load(
        "From: Shop News <shop@a.com>\r\nTo: joe@b.com\r\nSubject: Your order\r\n\r\nThank you for buying");
    checkMessage(message);
    EXPECT_EQ(message.evidence.spamState, c.status) << c.dictionary << c.profile;
    EXPECT_EQ(message.causes(), c.causes) << c.dictionary << c.profile;
  }
}

// A group that the word group sections refer to by name. Its 120 points don't show in the causes;
// the referring line's own points do.
#define ORDERS "[Orders-Group]\n<120>order\n"
// `points` is pasted between string literals, so it must be a quoted string itself.
#define COMMUNITY(points) "[^Community]\n<" points ">forum: Subject=order\n"
#define MCE "[^MCE-Regex]\nmass: Subject=order\n"

TEST(Grades, Transactional) {
  // The community rule would hold as well, so these cases also prove that a transactional message
  // isn't graded as community mail. The profile case shows that a word counts inside a list and in
  // lower case.
  constexpr char orders[] = "[&TransactionalWordGroups]\n<20>Orders\n" ORDERS COMMUNITY("15");
  expectGrades({
      {orders, QX_TRANSACTIONAL, "*Orders (20)"},
      {orders, QX_CLEAN, "^before (40)",
       QX_CHECK_COMMUNITY},  // what it is isn't told, but it is no community's
      {orders, QX_TRANSACTIONAL, "*Orders (20)", 0, "a,checktr"},
      {orders, QX_CLEAN, "^before (40)", 0},
  });
}

// 15 and 10 points stand on both sides of the notice rule: the notices switch or CheckSN lets just
// the 10 through, while CheckCO lets 15 through.
TEST(Grades, Community) {
  expectGrades({
      {COMMUNITY("15"), QX_COMMUNITY, "forum (15)"},
      {COMMUNITY("15"), QX_COMMUNITY, "forum (15)", 0, "CheckCO"},
      {COMMUNITY("15"), QX_CLEAN, "^before (40)", QX_CHECK_NOTICES, "CheckSN"},
      {COMMUNITY("10"), QX_COMMUNITY, "forum (10)", QX_CHECK_NOTICES},
      {COMMUNITY("10"), QX_COMMUNITY, "forum (10)", 0, "CheckSN"},
      {COMMUNITY("10"), QX_CLEAN, "^before (40)", 0},
  });
}

// The MCE rule has no points of its own, so the 17, 7 and 107 come from the code. The PCE rule
// alone leaves the 40 points in place.
TEST(Grades, Commercial) {
  expectGrades({
      {"[&CommercialWordGroups]\n<30>Orders\n" ORDERS, QX_COMMERCIAL_MCE, "*Orders (30)"},
      {MCE, QX_COMMERCIAL_MCE, "mass (17)"},
      {MCE "[^PCE-Regex]\nown: From=Shop\n", QX_COMMERCIAL, "own (7)"},
      {MCE "[^DCE-Regex]\nbad: From=Shop\n[^PCE-Regex]\nown: From=Shop\n", QX_COMMERCIAL_DCE, "bad (107)"},
      {"[^DCE-Regex]\nbad: From=Shop\n", QX_COMMERCIAL_DCE, "bad (107)", 0, "CheckCE"},
      {"[^PCE-Regex]\nown: From=Shop\n", QX_CLEAN, "^before (40)"},
      {MCE "[^No-CE]\nx: From=Shop\n", QX_CLEAN, "^before (40)"},
      {MCE, QX_CLEAN, "^before (40)", all & ~QX_CHECK_COMMERCIAL},
  });
}

// The words give 20 + 10 + 5 = 35. Without a group that holds, this ends clean although the rule
// would fit; "buying" with -40 brings it to -5, and then the rule's 8 points count.
TEST(Grades, Suspect) {
#define WORDS "[SuspectEmail-Group]\n<20>shop\n<10>order\n<5>thank\n"
#define GROUPS "[&SuspectEmailGroups]\n<30>Orders\n" ORDERS
#define RULES "[^SuspectEmail-Regex]\n<8>rule: From=Shop\n"
  expectGrades({
      {WORDS GROUPS, QX_SUSPECT, "*Orders (30)"},  // it explains the message better than the words
      {WORDS RULES, QX_CLEAN, "^before (40)"},
      {WORDS RULES "[LegitEmail-Words]\n<-40>buying\n", QX_SUSPECT, "^rule (8)"},
      {RULES, QX_SUSPECT, "^rule (8)"},
      {RULES, QX_SUSPECT, "^rule (8)", 0, "CheckSuspect"},
      {RULES COMMUNITY("15"), QX_COMMUNITY, "forum (15)"},
      {RULES "[^No-SuspectEmail]\nx: From=Shop\n", QX_CLEAN, "^before (40)"},
      {RULES, QX_CLEAN, "^before (40)", 0},
  });
}

TEST(Grades, SpamHasAType) {
  const struct {
    const char* section;
    int32_t switches, status;
  } cases[] = {
      {"[^SpamType]\n<21>a: Subject=no\n<22>b: Subject=x\n<23>c: Subject=x\n", QX_CHECK_SPAM_TYPE, 22},
      {"[^SpamType]\n<22>b: Subject=x\n", 0, QX_SPAM},
      {"", QX_CHECK_SPAM_TYPE, QX_SPAM},
  };
  for (const auto& c : cases) {
    TestMessage message(c.section);
    message.scan.global.switches = message.scan.user.switches = c.switches;
    message.read("Subject: x\r\n\r\n");
    // These points make the message spam before the type is looked up, which is the status the
    // other two cases expect to keep.
    message.evidence.add(150, "spam");
    checkSpamType(message, message.evidence);
    EXPECT_EQ(message.evidence.spamState, c.status) << c.section;
    EXPECT_EQ(message.causes(), "spam (150)");
  }
}

// The word scores once for the subject and once for the body.
TEST(Grades, ResitWordsScore) {
  EXPECT_EQ(causesOf(checkResit, "Subject: exam\r\n\r\nsecond exam", "[ResitWords]\n<-10>exam\n"),
            "exam in subject (-10);exam (-10)");
}

}  // namespace
