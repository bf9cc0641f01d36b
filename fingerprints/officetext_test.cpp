/*
 * Wraps one compound file in many kinds of office text and expects readOfficeText to hand it back
 * whole, with no link or package listed beside it. The helpers encode the file as base64 or
 * quoted-printable text, and small edits then break up the encoded data. Further tests check which
 * link targets are listed, how long a run of repeated markers takes and that many links use up a
 * purse. The cases start from empty lists, so none sees the results of another.
 */
#include "fingerprints/officetext.h"

#include <gmock/gmock.h>

#include "core/purse.h"
#include "core/testing.h"
#include "core/wblock.h"
#include "fingerprints/testoffice.h"
#include "toolkit/testing.h"

using testing::ElementsAre;

namespace {

std::string base64(const std::string& file) {
  // Base64 makes four characters of three bytes, rounded up, so this is room enough even for one
  // byte, which takes 4 of 6. What the call did not fill is cut off.
  std::string text(file.size() * 2 + 4, '\0');
  text.resize(TBLOCK::BlockBase64(toBlock(file), writable(text), false, nullptr, '='));
  return text;
}
std::string quoted(const std::string& file) {
  std::string text = testHex(file), out;
  // A soft line break follows byte 0 and then each 25 bytes: 25 times "=XX" and the "=" of the
  // break make 76 characters, the most that quoted-printable allows in a line.
  for (size_t i = 0; i < text.size(); i += 2) out += '=' + text.substr(i, 2) + (i % 50 ? "" : "=\r\n");
  return out;
}
std::string replaced(std::string text, const std::string& from, const std::string& to) {
  // Changes the first match alone. Without a match, find answers npos and replace throws
  // std::out_of_range, so a case cannot pass on unchanged text.
  return text.replace(text.find(from), from.size(), to);
}

// Offices open all of these.
TEST(OfficeText, HoldsFilesInManyForms) {
  const std::string file = withStream(u"A", "x"), plain = base64(file), digits = testHex(file);
  const std::string pages = "MIME-Version: 1.0\r\nContent-Type: multipart/related; boundary=b\r\n\r\n--b\r\n";
  const auto xml = [](const std::string& data) { return "<?xml version='1.0'?><a:b>" + data + "</a:b>"; };
  const auto page = [&](const std::string& encoding, const std::string& data) {
    return pages + "Content-Transfer-Encoding: " + encoding + "\r\n\r\n" + data + "\r\n--b--";
  };
  const auto rtf = [](const std::string& data) {
    return "{\\rtf1 abc{\\object{\\*\\objdata 0105" + data + "}{\\result 12}}}";
  };
  const auto within = [&](const std::string& inside) {  // the data's middle
    // 701 is odd, so `inside` falls between the two digits of byte 350, and the reader has to keep
    // the half byte across it.
    return rtf(digits.substr(0, 701) + inside + digits.substr(701));
  };
  // Under "bytes", digits 700 to 707 give way to the raw bytes 350 to 353, and the digits go on at
  // 708. The group under "digits in a group" holds 700 to 708, so it closes in the middle of byte
  // 354.
  const struct {
    const char* what;
    std::string text;
  } cases[] = {
      {"XML", xml(plain)},
      {"UTF-16", "\xFF\xFE" + testWide(xml(plain))},
      {"lines", xml(replaced(plain, "R4K", "R4\r\n K"))},
      {"a reference", xml(replaced(plain, "0", "&#48;"))},
      {"a hexadecimal one", xml(replaced(plain, "R", "&#x0052;"))},
      {"a comment", xml(replaced(plain, "R4", "R<!-- x -->4"))},
      {"sections", xml("<![CDATA[" + replaced(plain, "R4", "R]]><![CDATA[4") + "]]>")},
      {"another file of the same piece in front", xml("0M8R4KGxGuEA" + plain)},
      {"web page", page("base64", plain)},
      {"its text quoted", page("quoted-printable", replaced(plain, "R4K", "=524=\r\nK"))},
      {"its file quoted", page("quoted-printable", quoted(file))},
      {"its file as it is", page("binary", file)},
      {"packed", page("base64", base64("ActiveMime" + std::string(40, '\0') + deflated(file)))},
      {"RTF", rtf(digits)},
      {"control words", within("\\x1 \\par\r\n\\-")},
      {"a character that counts for nothing", within("\\'41")},
      {"a group", within("{\\x1}")},
      {"digits in a group",
       rtf(digits.substr(0, 700) + "{\\x1 " + digits.substr(700, 9) + "}" + digits.substr(709))},
      {"a group that readers pass over", within("{\\*\\x1 4141}")},
      {"a group of another kind", within("{\\author abc}")},
      {"bytes", rtf(digits.substr(0, 700) + "\\bin4 " + file.substr(350, 4) + digits.substr(708))},
      {"an object in another", "{\\rtf1{\\*\\objdata 01{\\*\\objdata " + digits + "}}}"},
  };
  for (const auto& c : cases) {
    bool isFound = false;
    std::vector<ooxml_uri_s> uris;
    // A find may be longer than the file, and others may come before or after it; one that begins
    // with the file is enough.
    const auto test = [&](std::string_view found) { isFound |= found.substr(0, file.size()) == file; };
    std::vector<std::string> packages;
    readOfficeText(c.text, test, uris, packages);
    EXPECT_TRUE(isFound) << c.what;
    EXPECT_TRUE(uris.empty() && packages.empty()) << c.what;
  }
}

TEST(OfficeText, ListsTemplatesAndLinks) {
  const std::string link = "<a:Relationship TargetMode='External' Type='x/frame' Target='http://a/'/>";
  const struct {
    const char* text;
    std::vector<std::string> targets;
  } cases[] = {
      {"{\\rtf1{\\*\\template http://a/}b}", {"http://a/"}},
      {"{\\rtf1{\\* \\template\r\n\\'68\\u116?t{\\b p}\\uc0\\u58 //a/}}", {"http://a/"}},
      {"{\\rtf1{\\*\\template C:\\\\a.dot}}", {}},
      {"{\\rtf1 http://a/}", {}},
  };
  for (const auto& c : cases) {
    std::vector<ooxml_uri_s> uris;
    std::vector<std::string> packages;
    readOfficeText(
        c.text, [](std::string_view) {}, uris, packages);
    std::vector<std::string> targets;
    for (const ooxml_uri_s& uri : uris) targets.push_back(uri.target);
    EXPECT_EQ(targets, c.targets) << c.text;
  }
  std::vector<ooxml_uri_s> uris;
  std::vector<std::string> packages;
  // With its quotation mark written as =27, the attribute can be read only after decoding.
  readOfficeText(
      "Content-Transfer-Encoding: quoted-printable\n\n" + replaced(link, "'Ext", "=27Ext"),
      [](std::string_view) {}, uris, packages);
  ASSERT_EQ(uris.size(), 1u);
  EXPECT_EQ(uris[0].target, "http://a/");
}

// Each was searched to the end of the text.
TEST(OfficeText, LooksAtTheStartOfPackedFilesOnly) {
  std::vector<ooxml_uri_s> uris;
  std::vector<std::string> packages;
  const std::string text = "Content-Transfer-Encoding: 8bit\n\n" + copies("ActiveMime", 150'000);
  EXPECT_LT(secondsFor([&] {
              readOfficeText(
                  text, [](std::string_view) {}, uris, packages);
            }),
            2);  // a million took a minute
}

TEST(OfficeText, PaysForEachLink) {
  for (const auto& [start, link] :
       {std::pair("{\\rtf1", "\\template ://"), {"<a>", "<attachedTemplate w:val='a'/>"}}) {
    std::vector<ooxml_uri_s> uris;
    std::vector<std::string> packages;
    // The longer text has 290,003 characters, far fewer than 4 << 20, so its length alone does not
    // explain an empty purse.
    EXPECT_FALSE(Purse(4 << 20).spendOn([&] {
      readOfficeText(
          start + copies(link, 10'000), [](std::string_view) {}, uris, packages);
    })) << link;
  }
}

}  // namespace
