/*
 * Builds the fingerprint of a compound file by appending tokens in the order in which things are
 * found. AdnFromBlockMSOF writes the prefix and runs describeFile on half of the purse. That opens
 * the file, adds the summary if strict, and lets scanDirectory walk the directory for encryption,
 * packages and macros. Tokens and macros go straight to the caller's objects, so what was found
 * before an early end stays there.
 */
#include "fingerprints/msof.h"

#include <algorithm>
#include <charconv>

#include "core/ascii.h"
#include "core/purse.h"
#include "fingerprints/msoffile.h"
#include "fingerprints/msofmacros.h"
#include "fingerprints/msofsummary.h"
#include "fingerprints/textsearch.h"

namespace {

// Whether the dictionary knows the first eight bytes of a file that is no compound file.
bool isVirusMagic(std::string_view file, const HSTUFF& dico) {
  // Padding with zeros lets shorter files be read as a number too. The first byte is the lowest:
  // 4D 5A 90 00 03 00 00 00 is 0x300905A4D.
  std::string start(file.substr(0, sizeof(uint64_t)));
  start.resize(sizeof(uint64_t));
  const auto magic = numberAt<uint64_t>(start.data());
  const auto isMagic = [&](const TQKLINE& line) {
    std::string_view digits = dico.lineText(line).trimmed().view();
    if (startsWithNoCase(digits, "0x")) digits.remove_prefix(2);
    uint64_t number;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
    // The whole line must be a number; one with text behind the digits doesn't count.
    return error == std::errc() && end == digits.data() + digits.size() && number == magic;
  };
  const HSTUFF::Lines lines = dico.lines(dico.sectionByName("Virus-MSOF-Magic"));
  return std::any_of(lines.begin(), lines.end(), isMagic);
}

// The token of a suspicious file inside a document, or null.
const char* describePackage(std::string_view package) {
  // Reads as 0 behind the end, so short packages need no check of their own.
  const auto number = [&](size_t offset) {
    return offset + 2 <= package.size() ? numberAt<uint16_t>(package.data() + offset) : 0;
  };
  // The first two words are the low and high half of a 32-bit length. Together the tests ask for a
  // length above 2, followed by "BM".
  const bool isBitmap = (number(0) > 2 || number(2)) && number(4) == 0x4D42;
  if (isBitmap) return nullptr;

  const auto has = [&](std::string_view text) { return containsNoCase(package, text); };
  const auto hasSpread = [&](std::string_view text) { return containsSpread(toBlock(package), text); };
  // The order decides, as the first match wins: a program that also contains a script is reported
  // as a program.
  if (has("This program cannot be run in DOS mode")) return ":ExeEmbededGen";
  const bool script = has(".js");
  if ((script || has(".vbs")) && (has("function") || has("var "))) return ":JSEmbededGen";
  if (script && (has("ActiveXObject") || has("WScript.Shell"))) return ":ActiveXEmbededGen";
  if ((has(".lnk") || has("cmd.exe")) &&
      (hasSpread("powershell") || hasSpread("Shell32.dll") || hasSpread("explorer.exe"))) {
    return ":PowerShellEmbededGen";
  }
  return nullptr;
}

// Looks for encryption, packages and macros, up to the first of the first or last.
MacroResult scanDirectory(MsofFile& file, const HSTUFF& dico, const SectionName& section, STR& fingerprint,
                          STRVECT& macros) {
  constexpr std::string_view encryption[] = {"StrongEncryptionDataSpace", "StrongEncryptionTransform",
                                             "EncryptionInfo"};
  MsofFile::Stream stream;
  for (const MsofFile::Entry& entry : file.entries()) {
    if (!entry.isStream()) continue;
    const std::string name = entry.name();
    const bool encrypts =
        std::ranges::any_of(encryption, [&](std::string_view other) { return equalsNoCase(name, other); });
    const bool isPackage = name.find("Ole10Native") != name.npos;
    const bool hasMacros = equalsNoCase(name, "_VBA_PROJECT");
    // A stream that can't be read is passed over as if it weren't there, and the search goes on
    // with the next entry.
    if (!(encrypts || isPackage || hasMacros) || !file.read(entry, stream)) continue;

    if (encrypts) {
      fingerprint += ":CRYPT";
      // The caller still adds its token for "no macros", so an encrypted file ends in
      // ":CRYPT:NOMACROFOUND".
      return MacroResult::none;
    }
    if (isPackage) fingerprint += describePackage(stream.content());
    // The names of the modules come from this stream, but their sources lie in others. readMacros
    // therefore walks the directory again from its start, and entries behind this one are not
    // scanned for packages.
    if (hasMacros) return readMacros(file, stream.data, dico, section, fingerprint, macros);
  }
  return MacroResult::none;
}

void describeFile(TBLOCK data, const HSTUFF& dico, const SectionName& section, bool strict, STR& fingerprint,
                  STRVECT& macros) {
  MsofFile file(data.view(), strict);
  if (const char* token = file.open()) {
    const bool virus = token == std::string_view(":BAD-MAGIC") && isVirusMagic(data.view(), dico);
    fingerprint += virus ? ":BAD-VIRUSMAGIC" : token;
    return;
  }

  if (strict) {
    const auto& entries = file.entries();
    // Searched from the back: of several entries with this name the last one counts.
    const auto summary = std::find_if(entries.rbegin(), entries.rend(), [](const MsofFile::Entry& entry) {
      return entry.isStream() && entry.isNamed(u"\5SummaryInformation");
    });
    MsofFile::Stream stream;
    if (summary == entries.rend() || !file.read(*summary, stream)) {
      // A summary that is absent or unreadable is noted and the scan goes on; one that can't be
      // parsed ends the description below.
      fingerprint += ":BAD-SUMMARY_R";
    } else if (!describeSummary(stream.data, fingerprint)) {
      fingerprint += ":BAD-SUMMARY_P";
      return;
    }
  }

  switch (scanDirectory(file, dico, section, fingerprint, macros)) {
    case MacroResult::none:
      fingerprint += ":NOMACROFOUND";
      break;
    case MacroResult::rated:
      break;
    case MacroResult::unknownWords:
      fingerprint += ":MACRO-SECTDICO-PRB";
      break;
  }
}

}  // namespace

void AdnFromBlockMSOF(TBLOCK file, const HSTUFF& dico, const SectionName& section, bool strict,
                      STR& fingerprint, STRVECT& macros) {
  if (!fingerprint.empty()) fingerprint += ':';
  fingerprint += "MSOF::Macro";
  const auto describe = [&] { describeFile(file, dico, section, strict, fingerprint, macros); };
  // When the purse runs out, describeFile is broken off, and this token marks the fingerprint as
  // incomplete.
  if (!Purse::payHalfFor(describe)) fingerprint += ":COSTLY";
}
