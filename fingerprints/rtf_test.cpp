/*
 * Gives small RTF texts to AdnFromBlockRTF and compares the verdicts. One test covers the first
 * bytes and their limits; the other puts object data behind a good start, so that the patterns
 * alone decide. The helpers write text as the digits of an object or pull digits apart.
 */
#include "fingerprints/rtf.h"

#include <gtest/gtest.h>

namespace {

std::string verdict(const std::string& document) {
  STR fingerprint;
  AdnFromBlockRTF(toBlock(document), fingerprint);
  return fingerprint;
}

std::string spread(const std::string& text) {
  std::string result;
  // "ab" becomes "a.b.".
  for (const char c : text) result += {c, '.'};
  return result;
}

std::string hex(const std::string& text) {
  std::string result;
  for (const char c : text) {
    // Meant for ASCII: where char is signed, a byte above 7F would give a negative index.
    result += "0123456789ABCDEF"[c >> 4];
    result += "0123456789ABCDEF"[c & 15];
  }
  return result;
}

std::string wide(const std::string& text) {
  std::string result;
  // The low byte comes first, as in little-endian UTF-16: "A" becomes 4100.
  for (const char c : text) result += hex({c}) + "00";
  return result;
}

TEST(RtfFingerprintTest, Starts) {
  EXPECT_EQ(verdict(""), "RTF::BAD-EMPTY");
  EXPECT_EQ(verdict("{\\rtf1"), "RTF::LOW");
  EXPECT_EQ(verdict("{\\rtxa text"), "RTF::ExploitMagic");
  EXPECT_EQ(verdict("{\\rtfx text"), "RTF::ExploitMagic2");
  EXPECT_EQ(verdict("{\\rtf{ text"), "RTF::MagicOK");
  // These 1000 bytes are noise. The next text has 512, which is not more than 512, and in the
  // last, of 516 bytes, a space at byte 511 breaks the run.
  EXPECT_EQ(verdict("{\\rtf1" + std::string(994, '\xFF')), "RTF::Exploit:CVE2012-0158:Noise");
  EXPECT_EQ(verdict("{\\rtf1" + std::string(506, '\xFF')), "RTF::MagicOK");
  EXPECT_EQ(verdict("{\\rtf1" + std::string(505, '\xFF') + " text"), "RTF::MagicOK");
}

TEST(RtfFingerprintTest, Objects) {
  const std::string ole = "\\objdata D0cf11e0a1b11ae100 ", moniker = "E0C9EA79F9BACE118C8200AA004BA90B";
  const std::string link = "\\objdata 0105000002000000 ", address = wide("https://");
  const struct {
    std::string objects;
    // Some cases lack one part of a pattern and are sound: the moniker without an address, and two
    // of the three groups of digits. In the case with all three groups, spaces and commas part the
    // digits of two.
    const char* verdict;
  } cases[] = {
      {"plain text", "MagicOK"},
      {ole, "MagicOK:OLE"},
      {"d0 cf 11 e0\na1 b1 1a e1 00", "Exploit:OLEobfusc"},
      {spread("d0cf11e0a1b11ae1") + std::string(20, ' '), "Exploit:OLEobfusc"},
      {hex("This program cannot be run"), "Exploit:ExeEmbededGen"},
      {hex("activeX"), "Exploit:ActiveXGen"},
      {link + moniker + address, "Exploit:Ole2Link"},
      {link + moniker, "MagicOK"},
      {ole + "\\objdata 0" + spread("0105000002000000") + std::string(20, ' '), "Exploit:Ole2Link:Noise"},
      {ole + wide("wsdl=http://"), "Exploit:CVE2017-8759"},
      {ole + "\\objupdate" + wide("wsdl=ftp://"), "Exploit:CVE2017-8759B"},
      {ole + wide("Equation Native") + hex("cmd"), "Exploit:CVE2017-11882"},
      {ole + "\\objclass Equation.3", "Ole:Equation"},
      {"\\objclass" + hex("?\\u-554"), "Exploit:CVE2014-1761"},
      {hex("MSComctlLib.ListViewCtrl"), "Exploit:CVE2012-0158"},
      {"21 43 34 12 1FDEECBD 43,6F,62,6A,0", "Exploit:CVE2012-0158"},
      {"21 43 34 12 1FDEECBD", "MagicOK"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(verdict("{\\rtf1 " + c.objects + "}"), std::string("RTF::") + c.verdict) << c.objects;
  }
}

}  // namespace
