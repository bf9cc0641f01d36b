/*
 * Checks how a list reads its attributes, turns downloaded text into keys, asks for changes and
 * keeps a cache. No server is needed: a test puts a text into download and calls update, or sets
 * url, since and asked and reads request. Many texts end in "." because the last line is held back
 * until more comes. With since at 0 a text replaces the list, else it is usually added.
 */
#include "engine/livelist.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "core/testing.h"
#include "dictionary/regexfields.h"

namespace {

namespace fs = std::filesystem;

// A list from attributes, that a text was downloaded for.
struct TestList : QXRT_list {
  explicit TestList(const char* attributes, std::string_view text = "", const STR& directory = "")
      : QXRT_list(toBlock(attributes), directory, 0) {
    take(text);
  }
  void take(std::string_view text) {
    // Time moves on by 10 with each text. since is 0 at first, so the first text replaces the
    // list; after it since is 10 and asked becomes 20, so the next one is added.
    asked += 10;
    download.empty();
    download.add(toBlock(text));
    update();
  }
  // Those of these keys that it holds.
  std::string held(std::string_view keys) const {
    std::string found;
    for (const char key : keys)
      if (holds(toBlock({&key, 1}))) found += key;
    return found;
  }
};

// A range without ':' is ignored. A start of -1 or an end of 0 is also what an unreadable number
// gives, so either drops the whole variable: no field, no function, and last left at 0.
TEST(LiveList, VariablesTellWhichPartOfAFieldCounts) {
  const int subject = regexField("Subject");
  const struct {
    const char* item;
    int field, function, first, last;
  } cases[] = {
      {"Subject", subject, TQEXPR::fnNone, 0, -1},
      {"domain(Subject[0:-1])", subject, TQEXPR::fnDomain, 0, -1},
      {"Subject[2:4]", subject, TQEXPR::fnNone, 2, 4},
      {"Subject[:4]", subject, TQEXPR::fnNone, 0, 4},
      {"Subject[ 3 : ]", subject, TQEXPR::fnNone, 3, -1},
      {"Subject[3]", subject, TQEXPR::fnNone, 0, -1},
      {"Subject[]", subject, TQEXPR::fnNone, 0, -1},
      {"Subject[-1:5]", 0, TQEXPR::fnNone, 0, 0},
      {"Subject[2:0]", 0, TQEXPR::fnNone, 0, 0},
      {"host(NoSuchField)", 0, TQEXPR::fnHost, 0, -1},
      {"host)", 0, TQEXPR::fnHost, 0, -1},
      {"", 0, TQEXPR::fnNone, 0, -1},
  };
  for (const auto& c : cases) {
    const QXRT_variable variable(toBlock(c.item));
    EXPECT_EQ(variable.field, c.field) << c.item;
    EXPECT_EQ(variable.function, c.function) << c.item;
    EXPECT_EQ(variable.first, c.first) << c.item;
    EXPECT_EQ(variable.last, c.last) << c.item;
  }
}

// For the 6 letters, -3 to -1 becomes 3 to 5, "DEF". A last of -10 gives -4, which is out of range
// and means the end, while a first of -99 is raised to 0. 6 to 7 becomes 6 to 5 and so empty.
TEST(LiveList, PartsAreCountedFromEitherEnd) {
  const struct {
    int first, last;
    const char* part;
  } cases[] = {{1, 3, "BCD"},      {-3, -1, "DEF"}, {4, 2, ""}, {0, 99, "ABCDEF"},
               {0, -10, "ABCDEF"}, {-99, 0, "A"},   {6, 7, ""}, {0, INT32_MIN, "ABCDEF"}};
  for (const auto& c : cases) {
    QXRT_variable variable;
    variable.first = c.first;
    variable.last = c.last;
    EXPECT_EQ(variable.part(toBlock("ABCDEF")).view(), c.part) << c.first << ':' << c.last;
    EXPECT_TRUE(variable.part({}).empty());
  }
}

// Blank lines, "(null)" in any case, bare comments and repeats bring no key, so count is 1 in each
// row. With comments=1 one field is cut from the end of "k;x;y"; with 9, cutting stops at "k".
TEST(LiveList, LinesBecomeKeys) {
  const struct {
    const char* attributes;
    const char* text;
    const char* key;  // the only one
  } cases[] = {
      {"", "key;comment\n.", "key"},     {"", "key \t\r\n.", "key"},
      {"", " key\n\r.", " key"},         {"", "(NULL)\n\n;\nkey\nkey\n.", "key"},
      {"", "key\nlast\n", "key"},        {"comments=1", "k;x;y\n.", "k;x"},
      {"comments=9", "k;x;y\n.", "k"},   {"comments=0", "k;x;y\n.", "k;x;y"},
      {"icase=1", "KEY\n.", "key"},      {"match=1", "k*\n.", "key"},
      {"", "\xEF\xBB\xBFkey\n.", "key"},
  };
  for (const auto& c : cases) {
    const TestList list(c.attributes, c.text);
    EXPECT_TRUE(list.holds(toBlock(c.key))) << c.text;
    EXPECT_EQ(list.count(), 1u) << c.text;
    EXPECT_FALSE(list.holds({}));
  }
  EXPECT_FALSE(TestList("", "KEY\n.").holds(toBlock("key")));
}

TEST(LiveList, VerdictsAndProfilesAreRead) {
  const TestList list(
      R"(url="http://h/l" spamstate=1 spamscore=-5 spamcause="Live" profil="a, b*" updatefrequency=9)");
  EXPECT_EQ(list.url, "http://h/l");
  EXPECT_EQ(list.spamState, 1);
  EXPECT_EQ(list.spamScore, -5);
  EXPECT_EQ(list.cause, "Live (-5)");
  EXPECT_EQ(list.profiles.count(), 2u);
  EXPECT_EQ(list.updateFrequency, 9);
  EXPECT_EQ(TestList("spamscore=300").cause, " (300)");
  EXPECT_EQ(TestList("").updateFrequency, 30);
}

TEST(LiveList, ChangesAreAddedAndCostMemoryOnce) {
  TestList list("", "a;1\nb\nc");
  // c is held back, as more of it might follow; the next text shows that it was whole and makes it
  // a key.
  EXPECT_EQ(list.held("abcd"), "ab");
  list.take("d\nb\na\n");  // c ended its text without a line end
  EXPECT_EQ(list.held("abcd"), "abcd");
  const uint32_t size = list.size();
  for (int i = 0; i < 9; ++i) list.take("d\nb\na\n");
  EXPECT_EQ(list.held("abcd"), "abcd");
  EXPECT_LE(list.size(), size + 2);
  list.take("");
  EXPECT_EQ(list.held("abcd"), "abcd");

  list.since = 0;  // all was asked for
  list.take("d\ne\n.");
  EXPECT_EQ(list.held("abcde"), "de");
}

// With isHtml the first '<' anywhere is looked at, so "Back soon<br>" is a page; without it a page
// must begin with '<'. An '@' in the tag's name marks a Message-ID, so "<id@host>" is a key.
TEST(LiveList, PagesAreNoLists) {
  const struct {
    const char* text;
    bool isHtml, isList;
  } cases[] = {
      {"\r\n<!DOCTYPE html><p>a\n</p>\n", false, false},
      {"<html>\na\n.", false, false},
      {"Back soon<br>\na\n.", true, false},
      {"<id@host>\na\n.", true, true},
      {"a\nb <c>\n.", false, true},
      {"a\n.", true, true},
  };
  for (const auto& c : cases) {
    TestList list("", "z\n.");
    // This is 10 after the first text. For a page, update returns before since moves, so the same
    // minutes are asked for again.
    const int64_t since = list.since;
    list.isHtml = c.isHtml;
    list.take(c.text);
    EXPECT_EQ(list.held("a"), c.isList ? "a" : "") << c.text;
    EXPECT_EQ(list.since == since, !c.isList) << c.text;
  }
}

// The window is the shortest that covers the age: 60 gives 1m, 61 gives 2m, 301 gives 1h. Past
// 3600 all is asked for unless incremental is set. An old since= is cut off with all behind it,
// such as x=1.
TEST(LiveList, OnlyChangesAreAskedFor) {
  const struct {
    const char* url;
    int64_t age;
    const char* request;
    const char* attributes = "";
  } cases[] = {
      {"http://h/l?", 60, "http://h/l?since=1m"},
      {"http://h/l", 61, "http://h/l&since=2m"},
      {"http://h/l?x=1&", 121, "http://h/l?x=1&since=5m"},
      {"http://h/l?SINCE=2m&x=1", 300, "http://h/l?since=5m"},
      {"http://h/l?", 301, "http://h/l?since=1h"},
      {"http://h/l?", 3601, "http://h/l?"},
      {"http://h/l?", 3601, "http://h/l?since=1h", "incremental=1"},
      {"http://h/l?since=2m", 0, "http://h/l?since=2m"},
  };
  for (const auto& c : cases) {
    TestList list(c.attributes);
    list.url = c.url;
    list.since = 1'700'000'000;
    list.asked = list.since + c.age;
    EXPECT_EQ(list.request(), c.request);
    list.since = 0;
    EXPECT_EQ(list.request(), c.url);
  }
}

// A list grows by an entry a second. Its server takes its time.
TEST(LiveList, NoChangeIsMissed) {
  TestList list("");
  list.url = "http://h/l?";
  int64_t now = 1'700'000'000;
  const int64_t start = now;
  for (const int64_t pause : {31, 45, 59, 60, 61, 89, 119, 120, 240, 299, 300, 3540, 3599, 3600, 9999, 31}) {
    list.asked = now;
    const std::string window = list.request().substr(list.url.size());
    const int64_t minutes = window.empty() ? now : window == "since=1h" ? 60 : window[6] - '0';
    // In the second turn since is start and asked is start + 33, so 1m is asked for. The answer
    // comes at start + 103 and holds entries from start + 44 on. update sees 103 >= 60 and leaves
    // since at start; the next request, at age 148, asks for 5m and fills the gap.
    list.answered = now += pause == 45 ? 70 : 2;  // longer than what it is asked for reaches back
    list.download.empty();
    for (int64_t entry = std::max(start, now - minutes * 60 + 1); entry <= now; ++entry)
      list.download.add(toBlock(std::to_string(entry) + '\n'));
    list.download.add('.');
    EXPECT_EQ(list.update(), nullptr);
    now += pause;
    // What a slow answer lacks comes with the next one.
    for (int64_t entry = start; entry <= list.since; ++entry)
      EXPECT_TRUE(list.holds(toBlock(std::to_string(entry)))) << entry - start;
  }
}

TEST(LiveList, CachesKeepAllKeys) {
  const TestFolder folder("livelist");
  const STR directory = folder.string();
  const char* attributes = "url=http://h/l incremental=1";
  {
    TestList list(attributes, "a\nb\n.", directory);
    list.take("c\n.");
    EXPECT_EQ(fs::path(list.cachePath.c_str()).filename(), "B07852395479259FAC5B863CD402BADE");
    EXPECT_EQ(fs::status(list.cachePath.c_str()).permissions(),
              fs::perms::owner_read | fs::perms::owner_write);
  }
  // The empty text changes nothing, so these keys come from the file, which holds the whole list
  // and not only the last download.
  EXPECT_EQ(TestList(attributes, "", directory).held("abc"), "abc");
  EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
}

}  // namespace
