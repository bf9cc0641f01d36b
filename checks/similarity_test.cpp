/*
 * Compares the fingerprint of a generated text with lines of the LoSeHa section, at and around the
 * rate where they stop being similar. The fingerprint is computed here as well, so that the lines
 * can hold an exact or a partly changed copy.
 */
#include "checks/testcheck.h"
#include "core/lsh.h"

namespace {

constexpr size_t kGroup = 8;
constexpr const char* kEmpty = "00000000";

// A text whose fingerprint has 32 groups of 64 that aren't empty.
std::string uniformText() {
  std::string text;
  // Repeats the 30 characters from 'a' to '~'.
  for (int i = 0; i < 200; ++i) text += static_cast<char>('a' + i % 30);
  return text;
}

std::string similarityOf(const std::string& lines, bool enabled = true) {
  TestMessage message("[#LoSeHa]\n" + lines + "\n");
  // Set before the message is read, so that it holds for the whole run.
  message.scan.lshEnabled = enabled;
  message.read("Subject: x\r\n\r\n" + uniformText());
  checkLoSeHa(message, message.evidence);
  return message.causes();
}

TEST(Similarity, IsTheShareOfEqualGroupsThatArentEmpty) {
  LshInitFastPermuts();
  STR own;
  getLshFromBlock(toBlock(uniformText()), own);
  std::string half = own;
  // Changes 16 of the 32 groups that aren't empty, which leaves exactly half equal. Empty ones are
  // passed over, as changing them would add groups to compare.
  for (size_t i = 0, changed = 0; i < half.size() && changed < 16; i += kGroup)
    if (half.compare(i, kGroup, kEmpty) != 0) half.replace(i, kGroup, "12345678"), ++changed;

  // 16 of 32 reaches 0.5 but not 0.51. The first line that fits wins, even before an exact copy.
  const struct {
    std::string lines, causes;
  } cases[] = {
      {"<200>copy:1:" + own, "$LoSeHa copy (200)"},
      {"<200>half : 0.5 :" + half, "$LoSeHa half (200)"},
      {"<200>half:.49:" + half, "$LoSeHa half (200)"},
      {"<200>half:0.51:" + half, ""},
      {"<100>first:0.4:" + half + "\n<200>second:0.5:" + own, "$LoSeHa first (100)"},
      {"<200>zero:0:" + own, ""},
      {"<200>more:1.1:" + own, ""},
      {"<200>word:x:" + own, ""},
      {"<200>:1:" + own, ""},
      {"<200>long:1:" + own + "0", ""},
      {"<200>copy:1:" + own + "\n[^No-LoSeHa]\nalways: Version=.", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(similarityOf(c.lines), c.causes) << c.lines;
  EXPECT_EQ(similarityOf("<200>copy:1:" + own, false), "");
}

}  // namespace
