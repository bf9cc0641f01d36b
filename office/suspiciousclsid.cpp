/*
 * Looks up a class id among those known from attacks and gives a description of it. The table is
 * written with ids in their usual text form, which Row turns into the stored byte order while
 * compiling, so that a lookup just compares 16 bytes with each row in turn.
 */
#include "office/suspiciousclsid.h"

#include <algorithm>
#include <string_view>

#include "core/ascii.h"

namespace {

struct Row {
  std::array<uint8_t, 16> clsid;
  // Points to a string literal or to kPackage, both of which last as long as the program, so
  // callers may keep the pointer.
  const char* description;

  // The id as usually written; its first three numbers are stored little-endian.
  consteval Row(std::string_view text, const char* about) : clsid{}, description(about) {
    // Where each pair of digits goes. "00020C01" starts with the pairs 00, 02, 0C, 01, which go to
    // bytes 3, 2, 1, 0 and so are stored as 01 0C 02 00. From the ninth pair on, the order stays
    // as written.
    constexpr uint8_t places[] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
    size_t digit = 0;
    for (char c : text) {
      if (c == '-') continue;
      // Two digits in a row share a byte, the first moving up into the high half. A 33rd digit
      // would index behind `places`, which stops the compilation, but an id with too few digits
      // compiles and leaves zero bytes.
      uint8_t& byte = clsid[places[digit++ / 2]];
      byte = static_cast<uint8_t>(byte << 4 | hexValue(c));
    }
  }
};

// A named array, so that the rows for packages share one text.
constexpr char kPackage[] = "OLE Package Object (may contain and run any file)";

// Order matters only if an id appears twice: the first row wins.
constexpr Row kRows[] = {
    {"00000300-0000-0000-C000-000000000046",
     "StdOleLink (embedded OLE object - Known Related to CVE-2017-0199, CVE-2017-8570, CVE-2017-8759 or "
     "CVE-2018-8174)"},
    {"00000303-0000-0000-C000-000000000046", "File Moniker (may trigger CVE-2017-0199 or CVE-2017-8570)"},
    {"00000309-0000-0000-C000-000000000046", "Composite Moniker (may trigger CVE-2017-8570)"},
    {"00000535-0000-0010-8000-00AA006D2EA4", "ADODB.RecordSet (may trigger CVE-2015-0097)"},
    {"00020832-0000-0000-C000-000000000046",
     "Microsoft Excel sheet with macro enabled (Excel.SheetMacroEnabled.12)"},
    {"00020833-0000-0000-C000-000000000046",
     "Microsoft Excel binary sheet with macro enabled (Excel.SheetBinaryMacroEnabled.12)"},
    {"00020C01-0000-0000-C000-000000000046", kPackage},
    {"00021401-0000-0000-C000-000000000046", "Windows LNK Shortcut file"},
    {"00021700-0000-0000-C000-000000000046",
     "Microsoft Equation 2.0 (Known Related to CVE-2017-11882 or CVE-2018-0802)"},
    {"00022601-0000-0000-C000-000000000046", kPackage},
    {"00022602-0000-0000-C000-000000000046", kPackage},
    {"00022603-0000-0000-C000-000000000046", kPackage},
    {"0002CE02-0000-0000-C000-000000000046",
     "Microsoft Equation 3.0 (Known Related to CVE-2017-11882 or CVE-2018-0802)"},
    {"0003000B-0000-0000-C000-000000000046",
     "Microsoft Equation (Known Related to CVE-2017-11882 or CVE-2018-0802)"},
    {"0003000C-0000-0000-C000-000000000046", kPackage},
    {"0003000D-0000-0000-C000-000000000046", kPackage},
    {"0003000E-0000-0000-C000-000000000046", kPackage},
    {"0004A6B0-0000-0000-C000-000000000046",
     "Microsoft Equation 2.0 (Known Related to CVE-2017-11882 or CVE-2018-0802)"},
    {"3050F4D8-98B5-11CF-BB82-00AA00BDCE0B", "HTML Application (may trigger CVE-2017-0199)"},
    {"B54F3741-5B07-11CF-A4B0-00AA004A55E8", "vbscript.dll - VB Script Language (ProgID: VBS, VBScript)"},
    {"D27CDB6E-AE6D-11CF-96B8-444553540000", "Shockwave Flash Object (may trigger many CVEs)"},
    {"D27CDB70-AE6D-11CF-96B8-444553540000", "Shockwave Flash Object (may trigger many CVEs)"},
    {"F20DA720-C02F-11CE-927B-0800095AE340", kPackage},
    {"1EFB6596-857C-11D1-B16A-00C0F0283628",
     "MSCOMCTL.TabStrip (Known Related to CVE-2012-1856 & CVE-2013-3906)"},
    {"BDD1F04B-858B-11D1-B16A-00C0F0283628", "MSCOMCTL.ListViewCtrl (Known Related to CVE-2012-0158)"},
    {"C74190B6-8589-11D1-B16A-00C0F0283628", "MSCOMCTL.TreeCtrl (Known Related to CVE-2012-0158)"},
    {"88D96A0C-F192-11D4-A65F-0040963251E5",
     "SAX XML Reader 6.0, msxml6.dll (Known Related to CVE-2017-0199)"},
};

}  // namespace

const char* suspiciousClass(const std::array<uint8_t, 16>& clsid) {
  // No row has an id of zeros, so this only spares the search.
  if (clsid == std::array<uint8_t, 16>{}) return nullptr;
  const auto* row =
      std::find_if(std::begin(kRows), std::end(kRows), [&](const Row& r) { return r.clsid == clsid; });
  return row == std::end(kRows) ? nullptr : row->description;
}
