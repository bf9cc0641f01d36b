/*
 * Runs checkKeywords on small dictionaries written as strings and compares its reports with the
 * expected ones. A helper compiles the text, checks whether the source itself was found sound, and
 * joins the reports into one string in the order they came. The tests then go from single lines to
 * words, patterns, live lists, patches on a base and doubled lines. The last one feeds the
 * examples of the known sections back through the check, so that advice and check can't drift
 * apart.
 */
#include "lint/kwcheck.h"

#include <gtest/gtest.h>

#include "compiler/knownsections.h"
#include "dictionary/testdictionary.h"

namespace {

// The reports of the check, one a line; warnings begin with "?".
std::string check(const char* text, bool sound = true, const HSTUFF* base = nullptr) {
  // The text is named "t", so "t:2" in a report is its second line, with blank lines and section
  // headers counted.
  KwSource source;
  source.addText(toBlock(text), "t");
  BLOCK image;
  source.compile(image);
  // Tells faults of the source from those of the check. With `sound` false the source must have
  // reports of its own, and the check is still run on what was compiled.
  EXPECT_EQ(source.reports().empty(), sound);
  std::vector<KwReport> reports;
  checkKeywords(source, image, base, reports);
  std::string all;
  for (const KwReport& r : reports) all += (r.error ? "" : "?") + r.place + ": " + r.text + "\n";
  return all;
}

// Stands without "?" because a missing name is an error. Sections of rules and of named regexes
// share this message.
constexpr char kNameless[] =
    "t:2: line without a name, which has letters, digits, \"-\", \".\" and \"@\" alone and a colon behind "
    "it\n";

// Each text is a whole dictionary, so every section in it has to be asked for or its report
// expected. The first case is sound because its rule names S and the engine knows the others. In
// the case of groups, Bank gets two reports: [Bank-Words] can't begin a group, and the line has no
// score. [^No-Loans-Regex] passes as a switch while [^No-Loans-Group] doesn't, and [Loans-Word]
// has none of the ends that belong to a group.
TEST(KwCheck, ReportsWhatWouldNeverMatch) {
  const struct {
    const char *text, *reports;
  } cases[] = {
      {"[^=SpamRegex]\n<5>A: (Subject=a)&(From$=S)\n[!S]\n(a|b)\n[:HdrCharset]\nx:a+\n", ""},
      {"[^=SpamRegex]\n\n<5>A: Subject\n", "t:3: Missing variable : -> Subject\n"},
      {"[^=SpamRegex]\n<5>Subject=a\n", kNameless},
      {"[^=SpamRegex]\n<5>A: From$=S\n", "?t:2: Unknown or empty section : -> S\n"},
      {"[^=SpamRegex]\n<5>A: 0=Honest$=Answer\n",
       "?t:2: Unknown variable, unknown or empty section: -> Honest\n"},
      {"[:HdrCharset]\nx_y:a\n", kNameless},
      // Header lines are patterns behind their field's name.
      {"[!SpamHeaderField]\n<50>*=^hi$\n<5>Subject=(hi\n", "t:3: Parenthesis missing ) : hi\n"},
      {"[:AdnIdRegex]\n<5>A: ^d\n[^=SpamRegex]\n<5>B: (Subject= ^a)|(Subject= a)\n",
       "?t:2: the blank in front belongs to the pattern\n"
       "?t:4: the blank in front belongs to the pattern\n"},
      {"[^=SpamRegex]\n<5>A: Subject$=Own\n[Own]\na\n",
       "?t:2: never holds: a section of words or rules is compared with no text\n"},
      {"[$BlackHost]\n<5>*.b.example\n[#LinkText]\n<5>*a*b*\n<5>*a "
       "b*\n<5>a*b\n[#SpamHeaderField]\n<5>To=*a*\n",
       "?t:2: whole lines are compared here: what a star would fit needs a rule\n"
       "?t:4: a star stands for any text at the start, at the end or once inside\n"},
      {"[:AdnLines]\nq: wrote\n[^=SpamRegex]\n<5>A: (Subject = a) + (Subject =a) + (Subject= a)\n",
       "?t:2: the blank in front belongs to the pattern\n?t:4: the blank in front belongs to the pattern\n"},
      // Names of rules.
      {"[^=SpamRegex]\n<10>@Lottery: Subject=a\n<10>@Lotery: Subject=a\n[^Lottery]\n<5>A: Subject=b\n",
       "?t:3: opens no section of rules\n"},
      {"[^=SpamRegex]\n<5>A: 0=Own$=Answer\n<5>B: 0=Own$=Anwser\n<5>C: Own$=More\n<5>D: Own$=*\n"
       "[^Own]\nAnswer: Subject=b\n[patch ^Own]\n+More: Subject=c\n",
       "?t:3: no rule Anwser in the section\n"},
      // Sections that nothing asks for.
      {"[^=SpamRegx]\n<5>A: Subject=a\n", "?t:1: neither the engine nor a line asks for this section\n"},
      {"[SpamHdr]\na\n[^No-Dates]\n<5>A: Subject=a\n[^No-Dtaes]\n<5>A: Subject=a\n[patch ^Honest]\n+A: "
       "Subject=a\n",
       "?t:1: the engine asks for [$SpamHdr]\n?t:5: neither the engine nor a line asks for this section\n"},
      {"[&ScamGroups]\n<50>+Loans\n<50>None\nBank\n[Loans-Group]\na\n[^No-Loans-Group]\n<5>A: Subject=a\n"
       "[^No-Loans-Regex]\n<5>A: Subject=a\n[Bank-Words]\na\n[Loans-Word]\na\n",
       "?t:3: no section None\n?t:4: never fires: a group begins with [Bank-Group] or [^Bank-GroupRegex]\n"
       "?t:4: without a score it takes a message's score away\n"
       "?t:7: neither the engine nor a line asks for this section\n"
       "?t:13: neither the engine nor a line asks for this section\n"},
      {"[&Blackwords]\n<9>Meds\n[Meds]\na\n[^No-Meds]\n<5>A: Subject=a\n", ""},
      // What other filters would understand.
      {"[^=SpamRegex]\n<5>A: AttExt=.exe\n<5>B: (FromDom=@b.example$)|(Subject=/a/)|(Url=/a/)\n"
       "<5>C: (AttExt=.)|(FromDom=^[^@]+$)|(Phone=^(\\+?1)?8)\n<5>D: (Phone=800-555)|(SmtpIp=^192.0.2.0/24)\n"
       "[$BlackPhones]\n<5>800-555-0100\n[$BlackHost]\n<5>http://"
       "b.example\n[#BlackEmailAddr]\n<5>a@b.example\n",
       "?t:2: extensions stand without their dot: write ^exe$\n"
       "?t:3: domains stand alone, without \"@\" and \"/\"\n?t:3: the slashes belong to the pattern\n"
       "?t:5: phone numbers are digits alone: 8005550100\n"
       "?t:5: networks are written by their first numbers: ^192\\.0\\.2\\.\n"
       "?t:7: phone numbers are digits alone: 8005550100\n?t:9: hosts stand alone: www.b.example\n"
       "?t:10: the engine asks for [$BlackEmailAddr]\n"},
      {"[$BlackEmailAddr]\na@b.example\n<9>@b.example\n<9>a@b.example "
       "REJECT\n[$BlackEmailDomain]\n<9>.b.example\n",
       "?t:2: without a score it changes nothing: write <100>\n?t:3: addresses stand alone: jo@b.example\n"
       "?t:4: addresses stand alone: jo@b.example\n?t:6: hosts stand alone: www.b.example\n"},
      {"[&ScamGroups]\n<9>Loans-Group\n[Loans-Group]\na\n[^=SpamRegex]\nA: Subject=a\n<0>@B: "
       "Subject=a\n[^B]\n<5>A: Subject=a\n",
       "?t:2: groups are named without the ends of their sections: Loans\n?t:6: without a score it changes "
       "nothing: write <50>\n"},
      {"[WhiteWords]\nminutes\n<-9>bug\n[^=WhiteRegex]\n<100>A: Subject=a\n",
       "?t:2: speaks against the message: write <-100>\n?t:5: speaks against the message: write <-100>\n"},
      {"[^=HeaderRegex]\n<5>A: (Subject=a)+(HttpHost=b)\n",
       "?t:2: HttpHost isn't known yet when the header is read: put the rule into [^=SpamRegex]\n"},
      {"[^=SpamRegex]\n<5>A: @From:=a\n<5>B: lower(Subject)=\\Da\n<5>C: lower(Subject)=Ab\n",
       "?t:2: a header field stands without its colon: @From\n?t:4: lower() leaves no capitals\n"},
  };
  // Whole strings are compared, so the order counts too. Reports on lines come before those on
  // sections, which is why the wrong mark in "t:10" stands last in its case although other
  // sections precede it, and why the Bank line is reported before the sections that nobody needs.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    EXPECT_EQ(check(c.text), c.reports);
  }
  // The source has its own report here for the include that isn't found, and the check goes on
  // with the rest. A section that may lie in another dictionary gives a warning; a field without
  // an operator is wrong wherever the line ends up, and gives an error.
  EXPECT_EQ(check("$include none.kw\n[^=SpamRegex]\n<5>A: From$=S\n<5>B: From\n", false),
            "?t:3: Unknown or empty section : -> S\nt:4: Missing variable : -> From\n");
}

// The expected words show how texts are split: a sign next to a number or a word stands alone
// there, so "100% free" would have to be written as three words. A line that needs no change has
// null and must give no report at all.
TEST(KwCheck, ReportsKeywordsThatNoTextHolds) {
  const struct {
    const char *line, *words;  // what texts have there; null when the line is sound
  } cases[] = {
      {"(~)<5>cheap pills|tablets > now", nullptr},
      {"free? money", nullptr},
      {"e-mail,don't|it's", nullptr},
      {"@@+*ix|p*x|#+*? ?", nullptr},
      {"viagra&+\\%x|vi~gra", nullptr},
      {"FREE", nullptr},
      {"100% free", "100 % free"},
      {"now+$100", "now $ 100"},
      {"good|a.b", "a b"},
      {"<5>(a)", "a"},
  };
  // The message is put together from its fixed beginning and the words of the case. Every line
  // stands second, behind the header, hence "t:2".
  for (const auto& c : cases) {
    const std::string fault =
        c.words ? std::string("?t:2: never fits: texts have these words there: ") + c.words + '\n' : "";
    EXPECT_EQ(check((std::string("[Blackwords]\n") + c.line + '\n').c_str()), fault) << c.line;
  }
  // "100%" gives no report because words of links aren't split like running text. "loan?" is an
  // error, as its only word may be missing and nothing is left to find; "need loan?" still asks
  // for one word and only gets a warning. "FREE" passes in the table above, but "Free" is reported
  // here, since one capital among small letters is the doubtful case.
  EXPECT_EQ(check("[HrefWords]\n100%\n[Blackwords]\nloan?\nneed loan?\nFree\n*\n"),
            "t:4: fits every text: \"*\" is any word, and \"?\" makes one optional\n"
            "?t:5: the line fits without loan? too: a last \"?\" makes a word optional\n"
            "?t:6: a capital fits only capitals, a small letter both: Free\n"
            "t:7: fits every text: \"*\" is any word, and \"?\" makes one optional\n");
  // Only the first line is reported. In the second the sign stands between plus signs, where a
  // number is meant.
  EXPECT_EQ(check("[Blackwords]\nfree money # remark\nwin+#+euros\n"),
            "?t:2: \"#\" is a number here: remarks begin with \";\", and numbers stand between plus signs\n");
  // Compares the beginning alone, so the rest of the message may change freely.
  EXPECT_TRUE(check("[Blackwords]\n\\bfree\n").starts_with("?t:2: \\b is only the letter"));
}

// Sound patterns stand beside those that look alike but mean something else: "[\b]" passes where
// "\bfree" doesn't, and "# ?[0-9]" where "# a remark" doesn't. "a and Addr=b" reads like two
// joined criteria, while "rock and roll=b" has to stay a plain pattern. These pairs guard against
// a check that reports too much.
TEST(KwCheck, ReportsPatternsThatMeanSomethingElse) {
  const struct {
    const char *pattern, *fault;  // its beginning; null when there is none
  } cases[] = {
      {"\\d\\s\\W\\.\\x41[\\b]\\[x]", nullptr},
      {"x?a=1&id=7&b|c+d", nullptr},
      {"order #\\d+ # ?[0-9]", nullptr},
      {"a|b*c", nullptr},
      {"\\bfree", "\\b is a backspace"},
      {"\\x{41}", "two hexadecimal digits"},
      {"free\\z", "\\z is the letter z: write $"},
      {"[[:digit:]]", "[:digit:] is a list"},
      {"/free/i", "the slashes"},
      {"~ free", "the \"~\" belongs to the pattern"},
      {"free # a remark", "what stands behind #"},
      {"\"free\"", "the quotes"},
      {"a & Addr=b", "criteria that are joined"},
      {"a|Addr$=b", "criteria that are joined"},
      {"a + @X-Mailer=b", "criteria that are joined"},
      {"a and Addr=b", "criteria that are joined"},
      {"rock and roll=b", nullptr},
  };
  // The pattern goes behind "Subject=" without a blank, so a report comes from the pattern itself
  // and not from the way the criterion is written.
  for (const auto& c : cases) {
    const std::string reports =
        check((std::string("[^=SpamRegex]\n<5>A: Subject=") + c.pattern + '\n').c_str());
    // A null fault asks for an empty result. Otherwise the report must be a warning that begins
    // with the given words.
    if (c.fault)
      EXPECT_TRUE(reports.starts_with(std::string("?t:2: ") + c.fault)) << reports;
    else
      EXPECT_EQ(reports, "") << c.pattern;
  }
}

// Each case breaks one thing in an otherwise usable line: a misspelt attribute, a missing address,
// a word where a number is needed, an unknown field or function, or an open parenthesis. The case
// with "<300>" is answered before the attributes are looked at, because a score in front is
// refused at once and repeated as "spamscore=300".
TEST(KwCheck, ReportsLiveListsThatCannotWork) {
  const struct {
    const char *line, *fault;  // a part of it; null when there is none
  } cases[] = {
      {"url=\"https://a.example/l?\" variable=\"aftat(Addr), Subject[0:9]\" spamstate=1 spamcause=X",
       nullptr},
      {"url=https://a.example/l?k=1 Variable=Url spamstate=0 match=1 icase=1 comments=2", nullptr},
      {"url=\"https://a.example/l?\" variables=\"Addr\" spamstate=1", "no attribute variables"},
      {"https://a.example/l? variable=Addr spamstate=1", "no attribute https"},
      {"variable=Addr spamstate=1", "needs url"},
      {"url=\"https://a.example/l?\" variable=Addr spamstate=spam", "spamstate is a number"},
      {"url=\"https://a.example/l?\" variable=Addr spamstate=1 icase=yes", "icase is a number"},
      {"url=\"https://a.example/l?\" variable=\"Addr,Adr\" spamstate=1", "no field Adr"},
      {"url=\"https://a.example/l?\" variable=\"after(Addr)\" spamstate=1", "no function after"},
      {"url=\"https://a.example/l?\" variable=\"Subject[9]\" spamstate=1", "Subject[0:9]"},
      {"url=\"https://a.example/l?\" variable=\"host(Url\" spamstate=1", "parentheses"},
      {"url=\"https://a.example/l?\" variable=\"@X-Mailer\" spamstate=1", "no field @X-Mailer"},
      {"url=\"/lists/l?\" variable=Addr spamstate=1", "begins with https"},
      {"<300>url=\"https://a.example/l?\" variable=Addr spamstate=1", "spamscore=300"},
      {"url=\"https://a.example/l\" variable=Addr spamstate=1", "since=1m"},
      {"url=\"https://a.example/l?\" variable=Addr spamscore=300", "are clean"},
  };
  for (const auto& c : cases) {
    const std::string reports = check((std::string("[#LiveList]\n") + c.line + '\n').c_str());
    // Searches the whole report, since the part that matters, such as the name of the wrong field,
    // may stand in the middle of the message.
    if (c.fault)
      EXPECT_NE(reports.find(c.fault), reports.npos) << c.line << ": " << reports;
    else
      EXPECT_EQ(reports, "");
  }
}

TEST(KwCheck, RefusesPatternsThatFitEveryText) {
  // There is no "?" in front: such a pattern would hold for each message, so it counts as an
  // error.
  const char fault[] = "t:2: fits every text: an alternative needs nothing\n";
  // The second alternative is a group that may be missing, so it fits an empty stretch of any
  // text. In the next case "b*" does the same with no "b" at all.
  EXPECT_EQ(check("[^=SpamRegex]\n<5>A: Subject=viagra|(cialis)?\n"), fault);
  EXPECT_EQ(check("[!SubstRegex]\n<5>(a|b*)\n"), fault);
  // Sound, though it has an optional group and fits an empty text: the first alternative still
  // needs ": a", and "^$" fits nothing but the empty text.
  EXPECT_EQ(check("[^=SpamRegex]\n<5>A: Subject=^(re|fwd)?: a|^$\n"), "");
}

// Of patches and additions to a dictionary.
TEST(KwCheck, KnowsTheSectionsOfTheBase) {
  // Gives the tests below a section of rules, a listed group with its words and a hashed section
  // of texts, so that names can be found in the base alone.
  const auto base = testDictionary(
      "[^Honest]\nAnswer: Subject=a\n[&BlackWordGroups]\n<9>Loans\n[Loans-Words]\na\n[$Own]\nx\n");
  // Nothing here would hold without the base: the patched section and its rule Answer, and the
  // texts of Own, are defined there. Loans is listed anew under another list, and its
  // [Loans-AliasGroup] is one of the sections that can begin a group.
  const char sound[] =
      "[patch ^Honest]\n++More: 0=Honest$=Answer\n++Own: Subject$=Own\n"
      "[Loans-AliasGroup]\na\n[&ScamGroups]\n<9>Loans\n";
  EXPECT_EQ(check(sound, true, base.get()), "");
  // The reports come in three steps and so aren't sorted by line: first the patches that don't
  // fit, at 2 and 5, then the lines, at 3, then the sections, at 6. The removal at 2 fails because
  // the base's Answer asks for "a" and not for "b".
  EXPECT_EQ(
      check("[patch ^Honest]\n-Answer: Subject=b\n++More: Honest$=Anwser\n[patch $None]\n++x\n[$Own]\ny\n",
            true, base.get()),
      "?t:2: patch of the section of \"Answer: Subject=a\": no line <0>Answer: Subject=b\n"
      "?t:5: patch of the section of \"x\": no such section; new ones begin without \"patch\"\n"
      "?t:3: no rule Anwser in the section\n"
      "?t:6: the built-in dictionary has this section: write [patch NAME], or -a when this one stands "
      "alone\n");
}

// Scores don't tell lines apart but flags do: "act-now" with <5> doubles "act now", while the line
// with "(~)" between them is another one.
TEST(KwCheck, ReportsLinesThatStandTwice) {
  // "cheap meds" has no score here, yet the report below gives <100>, which is what a word without
  // one is compiled to.
  const auto base = testDictionary("[Own]\ncheap meds\n(~)<30>pills\n[^=SpamRegex]\n<5>A: Subject=a\n");
  EXPECT_EQ(check("[Blackwords]\nact now\n(~)act now\n<5>act-now\nact later\n"
                  "[patch Own]\n++cheap meds\n-(~)<30>pills\n++(~)<5>pills\n++new\n++new\n"
                  "[patch ^=SpamRegex]\n++<5>A: Subject=a\n++<5>A: Subject$=Bytes\n[%Bytes]\n1\n1\n",
                  true, base.get()),
            "?t:4: counts twice: is in t:2 already\n"
            "?t:7: counts twice: the built-in dictionary has it with <100>, which a line with \"-\" removes\n"
            "?t:11: counts twice: is in t:10 already\n"
            "?t:13: the built-in dictionary has it with <5>, which a line with \"-\" removes\n");
}

// Each example is a line that the engine could use.
TEST(KwCheck, ExamplesOfKnownSectionsAreSound) {
  // All examples go into one dictionary, each under its own header, so a section that is added to
  // the table is tested without a change here.
  std::string text;
  for (const KnownSection& section : knownSections())
    text += '[' + std::string(section.header) + "]\n" + section.line + '\n';
  KwSource source;
  source.addText(toBlock(text), "t");
  BLOCK image;
  source.compile(image);
  // Starts with what the source itself reports, so that an example which doesn't even compile
  // fails the test as well.
  std::vector<KwReport> reports = source.reports();
  checkKeywords(source, image, nullptr, reports);
  // Lists name sections and groups that this dictionary doesn't define, so only these reports are
  // passed over. Anything else, be it a warning or an error, fails the test with its place and
  // text.
  for (const KwReport& report : reports)
    if (!report.text.starts_with("no section "))  // the groups and sections that lists name here
      ADD_FAILURE() << report.place << ": " << report.text;
}

}  // namespace
