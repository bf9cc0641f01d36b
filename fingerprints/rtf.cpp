/*
 * Searches an RTF document for the marks of known exploits and appends one verdict. The start is
 * checked first, then the patterns in a fixed order, and the first that fits decides, so moving a
 * check can change the answer. The patterns are mostly hexadecimal digits as they stand in the
 * document, so no object has to be decoded.
 */
#include "fingerprints/rtf.h"

#include <algorithm>

#include "fingerprints/textsearch.h"

namespace {

// RTF stores its objects in hexadecimal, texts in them mostly as UTF-16.
constexpr std::string_view kOle = "d0cf11e0a1b11ae1";  // the start of a compound file
constexpr std::string_view kLinkHeader = "0105000002000000";
// The same digits behind their control word, for the plain search; the bare header serves the
// search for digits with others between them.
constexpr std::string_view kLinkObject = "objdata 0105000002000000";
constexpr std::string_view kUrlMoniker = "E0C9EA79F9BACE118C8200AA004BA90B";  // a class id
constexpr std::string_view kEquation =
    "4500710075006100740069006F006E0020004E0061007400690076006500";                         // Equation Native
constexpr std::string_view kListView = "4D53436F6D63746C4C69622E4C697374566965774374726C";  // MSComctlLib...
constexpr std::string_view kProgram = "726F6772616D2063616E6E6F74";                         // rogram cannot
constexpr std::string_view kActiveX = "61637469766558";                                     // activeX
constexpr std::string_view kNegativeCharacter = "3f5c752d353534";                           // ?\u-554
constexpr std::string_view kWsdl = "7700730064006c003d00";                                  // wsdl=
constexpr std::string_view kWsdlHttp = "7700730064006C003D0068007400740070003A002F002F00";  // wsdl=http://
constexpr std::string_view kAddresses[] = {"68007400740070003a002f002f00",                  // http://
                                           "680074007400700073003a002f002f00",              // https://
                                           "6600740070003a002f002f00"};                     // ftp://
constexpr std::string_view kShells[] = {"6D736874612068747470",                             // mshta http
                                        "636D64",                                           // cmd
                                        "6D73487461",                                       // msHta
                                        "5A5A706F7765727368656C"};                          // ZZpowershel

const char* verdictOnStart(TBLOCK rtf) {
  if (rtf.empty()) return "RTF::BAD-EMPTY";
  // Leaves at least seven bytes, so rtf[5] and the cut at 6 below are within the document.
  if (rtf.len <= 6) return "RTF::LOW";
  if (rtf[4] != 'f') return "RTF::ExploitMagic";
  if (!(BitChars[rtf[5]] & bitDigit) && rtf[5] != '\\' && rtf[5] != '{') return "RTF::ExploitMagic2";
  const TBLOCK start = rtf.first(512).from(6);
  // All 506 bytes from 6 to 511 must be 0xFF, and the document must go on behind them: one of
  // exactly 512 bytes is not noise.
  if (rtf.len > 512 && std::ranges::all_of(start, [](uint8_t c) { return c == 0xFF; })) {
    return "RTF::Exploit:CVE2012-0158:Noise";
  }
  return nullptr;
}

const char* verdict(TBLOCK rtf) {
  if (const char* bad = verdictOnStart(rtf)) return bad;

  const auto has = [&](std::string_view text) { return containsFolded(rtf, text); };
  const auto hasDisguised = [&](std::string_view digits) {
    // containsBroken does not answer for digits in one piece, so the plain search is needed as
    // well.
    return containsBroken(rtf, digits) || has(digits);
  };
  const auto hasAddress = [&] { return std::ranges::any_of(kAddresses, has); };
  if (has(kProgram)) return "RTF::Exploit:ExeEmbededGen";
  if (has(kActiveX)) return "RTF::Exploit:ActiveXGen";
  const bool link = has(kLinkObject);
  // All three must be there; a link with the moniker but no address goes on to the checks below.
  if (link && has(kUrlMoniker) && hasAddress()) return "RTF::Exploit:Ole2Link";

  const bool ole = has(kOle);
  const bool equation = ole && (has(kEquation) || has("objclass Equation"));
  if (ole) {
    // Without `link`, the header does not follow its control word in one piece, so this finds the
    // one whose digits are pulled apart.
    if (!link && has("objdata 0") && containsSpread(rtf, kLinkHeader)) return "RTF::Exploit:Ole2Link:Noise";
    if (has(kWsdlHttp)) return "RTF::Exploit:CVE2017-8759";
    if (has("objupdate") && has(kWsdl) && hasAddress()) return "RTF::Exploit:CVE2017-8759B";
    if (equation && std::ranges::any_of(kShells, has)) return "RTF::Exploit:CVE2017-11882";
  }
  if (has("\\objclass") && has(kNegativeCharacter)) return "RTF::Exploit:CVE2014-1761";
  if (has(kListView)) return "RTF::Exploit:CVE2012-0158";
  if (hasDisguised("21433412") && hasDisguised("1FDEECBD") && hasDisguised("436F626A")) {
    return "RTF::Exploit:CVE2012-0158";
  }
  // A header in one piece does not count here; `ole` stands for that one.
  if (containsSpread(rtf, kOle) || containsBroken(rtf, kOle)) return "RTF::Exploit:OLEobfusc";
  // Reached when the equation came without any of the shell commands and nothing above fitted.
  if (equation) return "RTF::Ole:Equation";
  return ole ? "RTF::MagicOK:OLE" : "RTF::MagicOK";
}

}  // namespace

void AdnFromBlockRTF(TBLOCK document, STR& fingerprint) {
  // A fingerprint "A" becomes "A:RTF::MagicOK".
  if (!fingerprint.empty()) fingerprint += ':';
  fingerprint += verdict(document);
}
