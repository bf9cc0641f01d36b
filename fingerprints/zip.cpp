/*
 * Describes a ZIP archive as a row of tokens, each behind a colon. AdnFromBlockZIP checks the
 * signature and starts ZipWalk, whose walk writes the number of members and then takes one of two
 * ways. A lone member is unpacked and judged by name and content, and an archive in it leads back
 * to walk one level deeper. Among several members names alone decide which are unpacked. The
 * levels share one fingerprint_ and macros_, so the tokens stand in the order of the visit.
 */
#include "fingerprints/zip.h"

#include <algorithm>

#include "core/compare.h"
#include "fingerprints/eicar.h"
#include "fingerprints/msof.h"
#include "fingerprints/rtf.h"
#include "fingerprints/textsearch.h"
#include "toolkit/filetype.h"
#include "toolkit/zip.h"

namespace {

// The outermost archive has depth 0, so five more can be opened inside it; the sixth only leaves
// ":ZZ".
constexpr uint32_t kDeepestArchive = 5;  // archives within archives that are opened
constexpr size_t kMostMembers = 21;      // that are looked at, where there are several

bool isZip(TBLOCK data) {
  return syntax::beginsWithAny(data, {"PK\3\4", "PK\5\6", "PK\7\x8"});
}

// A part may stand anywhere in the name, and case counts: "word/vbaProject.bin" has
// "vbaProject.bin".
bool hasAny(std::string_view name, std::initializer_list<std::string_view> parts) {
  return std::ranges::any_of(parts, [=](std::string_view part) { return name.find(part) != name.npos; });
}

uint32_t countFolded(TBLOCK text, std::string_view word) {
  uint32_t count = 0;
  for (int64_t at; (at = TBLOCK::FindFolded(text, toBlock(word))) >= 0; ++count) {
    // Goes on behind the match, so matches don't overlap. `text` is a copy; the caller's block
    // stays where it was.
    text.advance(static_cast<uint32_t>(at + word.size()));
  }
  return count;
}

class ZipWalk {
 public:
  ZipWalk(const HSTUFF& dico, uint64_t limit, STR& fingerprint, STRVECT& macros)
      : dico_(dico), limit_(limit), fingerprint_(fingerprint), macros_(macros) {}

  void walk(TBLOCK data, uint32_t depth) {
    const ZipArchive archive(data.view());
    const std::vector<ZipEntry>& members = archive.entries();
    fingerprint_ += ':' + std::to_string(members.size());
    if (members.size() == 1) {
      describeOnly(archive, members.front(), depth);
    } else {
      for (size_t i = 0; i < members.size() && i < kMostMembers; ++i) describeOneOf(archive, members[i]);
    }
  }

 private:
  bool isTooLarge(const ZipEntry& member) {
    // Judged by the size that the archive states, before anything is unpacked; a member of just
    // limit_ bytes still passes. The token is written here, so callers only have to return.
    if (member.size <= limit_) return false;
    fingerprint_ += member.encrypted ? ":PASSWD" : ":BIG";
    return true;
  }
  void describeOffice(TBLOCK document, bool strict) {
    AdnFromBlockMSOF(document, dico_, "Virus-MSOF", strict, fingerprint_, macros_);
  }

  // Of several members only those count that belong to Office documents.
  void describeOneOf(const ZipArchive& archive, const ZipEntry& member) {
    if (isTooLarge(member)) return;
    std::string data;
    if (hasAny(member.name, {"vbaProject.bin", "oleObject1.bin", "oleObject2.bin"}) &&
        !hasAny(member.name, {".rel"})) {
      if (archive.extract(member, data) == ZipResult::ok) describeOffice(toBlock(data), false);
    } else if (hasAny(member.name, {"document.xml"})) {
      // Both are needed, a shell's name and "DDE": a text that merely mentions PowerShell leaves
      // no token.
      if (archive.extract(member, data) == ZipResult::ok &&
          syntax::containsAny(toBlock(data), {"cmd.exe", "powershell"}) &&
          containsFolded(toBlock(data), "DDE")) {
        fingerprint_ += ":DDE";
      }
    } else if (member.encrypted) {
      fingerprint_ += ":PASSWD";
    }
  }

  void describeOnly(const ZipArchive& archive, const ZipEntry& member, uint32_t depth) {
    if (isTooLarge(member)) return;
    const bool isScript = hasAny(member.name, {".js", ".wsf", ".vbs", ".vbe", ".hta"});
    // Written before unpacking, so it stays when that fails: an encrypted script gives
    // ":JS:PASSWD".
    if (isScript) fingerprint_ += hasAny(member.name, {".hta"}) ? ":HTA" : ":JS";
    std::string data;
    if (archive.extract(member, data) != ZipResult::ok) {
      if (member.encrypted) fingerprint_ += ":PASSWD";
    } else if (isScript) {
      describeScript(toBlock(data));
    } else {
      // `data` lives until the archives inside have been walked, so each open level holds its
      // unpacked member in memory.
      describeFile(toBlock(data), member.name, depth);
    }
  }

  void describeScript(TBLOCK script) {
    uint32_t longest = 0;
    // NextHeaderLine moves `rest` on, which ends the loop; `script` stays whole for the counts
    // below.
    for (TBLOCK rest = script; !rest.empty();) longest = std::max(longest, TBLOCK::NextHeaderLine(rest).len);
    const auto add = [this](const char* key, uint32_t number) {
      fingerprint_ += key + std::to_string(number);
    };
    add(":L=", longest);
    add(":V=", countFolded(script, "var ") + countFolded(script, "dim "));
    add(":R=", countFolded(script, "return"));
    add(":F=", countFolded(script, "function"));
  }

  void describeFile(TBLOCK file, const std::string& name, uint32_t depth) {
    const auto starts = [&](const char* start) { return syntax::beginsWith(file, start); };
    // The order decides. Content comes before the name ".doc", so an "invoice.doc" that is really
    // RTF or a compound file is described as such, and ":DOC" is left for the others.
    if (isZip(file)) {
      fingerprint_ += depth < kDeepestArchive ? ":Z" : ":ZZ";
      if (depth < kDeepestArchive) walk(file, depth + 1);
    } else if (starts("MZ")) {
      fingerprint_ += ":MZ";
    } else if (fileType(file.view()) == FileType::compound) {
      describeOffice(file, true);
    } else if (starts("{\\rt")) {
      AdnFromBlockRTF(file, fingerprint_);
    } else if (hasAny(name, {".lnk"})) {
      // The shells' names stand there plainly or in hexadecimal.
      fingerprint_ += ":LNK";
      // Asked first, so a link that names both shells gets ":PS" alone.
      if (syntax::containsAny(file, {"706F7765727368656C6C2E657865", "powershell.exe"})) {
        fingerprint_ += ":PS";
      } else if (syntax::containsAny(file, {"636D642E657865", "cmd.exe"})) {
        fingerprint_ += ":CMD";
      }
    } else if (starts("Rar!")) {
      fingerprint_ += ":RAR";
    } else if (hasAny(name, {".doc"})) {
      fingerprint_ += ":DOC";
    } else if (containsFolded(file, eicarText())) {
      fingerprint_ += ":EICAR";
    }
  }

  const HSTUFF& dico_;
  const uint64_t limit_;
  STR& fingerprint_;
  STRVECT& macros_;
};

}  // namespace

void AdnFromBlockZIP(TBLOCK archive, const HSTUFF& dico, uint64_t limit, STR& fingerprint, STRVECT& macros) {
  // Replaces what the caller had there, while everything later appends. `macros` isn't emptied
  // here.
  fingerprint = "ZIP";
  if (isZip(archive)) {
    ZipWalk(dico, limit, fingerprint, macros).walk(archive, 0);
  } else {
    fingerprint += ":NZIP";
  }
}
