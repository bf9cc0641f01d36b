/*
 * Parses an Office document, old or new, and writes a fingerprint of its state and contents, while
 * outside addresses and macro sources go to two lists. The entry function at the end turns the
 * parser's result into a status and hands the document to OfficeDescription, which appends the
 * details to the same string. Its describe methods cover the contents of a sound document; its
 * describeCode methods tell what can run or be fetched and also serve damaged and inner ones.
 * Files within are parsed in turn through describeInner, which shares the depth and the outputs
 * with the outer document.
 */
#include "fingerprints/office.h"

#include <algorithm>
#include <bit>
#include <map>
#include <optional>
#include <string>

#include "core/ascii.h"
#include "core/compare.h"
#include "core/purse.h"
#include "fingerprints/msofmacros.h"
#include "fingerprints/officetext.h"
#include "fingerprints/textsearch.h"
#include "office/config.h"
#include "office/document.h"
#include "office/embedded.h"
#include "toolkit/filekind.h"

namespace {

// By the numbers of the directory's flags.
constexpr const char* kDirectoryDefects[] = {"NAME-SIZE", "OBJ-TYPE",       "COLOR",     "CLSID",
                                             "INV-STATE", "CREA-TIME",      "START-SEC", "STREAM-SIZE",
                                             "CHAIN-LEN", "ROOT-NOT-FIRST", "NO-ROOT",   "NAME-LEN",
                                             "MUL-ROOT",  "ROOT-NAME",      "ROOT-SIBL"};

// One line of a table that firstOf searches from the top, so the order of a table decides which of
// several flags is told.
template <class Flag>
struct Token {
  Flag flag;
  const char* text;
};

constexpr Token<CompoundFlag> kFatalDefects[] = {
    {CompoundFlag::invalidFat, ":INV-FAT"},
    {CompoundFlag::invalidDirectory, ":INV-DIR"},
    {CompoundFlag::invalidMiniFat, ":INV-MINIFAT"},
    {CompoundFlag::invalidDirectoryStreams, ":INV-STREAM"},
};

// With one of these nothing else is told of a package.
constexpr Token<PackageFlag> kArchiveDefects[] = {
    {PackageFlag::internalErrorWhileUnzipping, ":ERR-INT-UNZIP"},
    {PackageFlag::malformedZipFile, ":ERR-INV-ZIP"},
    {PackageFlag::internalZipError, ":INT-ZIP-ERR"},
    {PackageFlag::malformedZip, ":INV-ZIP"},
    {PackageFlag::unsupportedZip, ":UNS-ZIP"},
    {PackageFlag::maliciousZip, ":MAL-ZIP"},
    {PackageFlag::emptyZip, ":EMPTY-ZIP"},
};

// The streams of a file that is attached to a message which Outlook has saved, and of its name.
constexpr std::string_view kAttachedToMessage = "__substg1.0_37010102";
constexpr std::string_view kAttachedNames[] = {"__substg1.0_3707001F", "__substg1.0_3707001E",
                                               "__substg1.0_3704001F", "__substg1.0_3704001E"};

constexpr Token<PackageFlag> kPackageFindings[] = {
    {PackageFlag::invalidMetadataFound, ":INV-METADATA"},
    {PackageFlag::missingMetadata, ":MISS-METADATA"},
    {PackageFlag::oleFilesCountLimitReached, ":OLE-MAX"},
    {PackageFlag::embeddedFilesCountLimitReached, ":EMB-MAX"},
    {PackageFlag::uriCountLimitReached, ":URI-MAX"},
    {PackageFlag::filesCountLimitReached, ":FILE-MAX"},
    {PackageFlag::decompressedFileSizeLimitReached, ":UNZIP-MAX"},
    {PackageFlag::macrosheetsFound, ":MSHEETS"},
};

// The first that applies, or null.
template <class Flag, size_t N>
const char* firstOf(const Token<Flag> (&tokens)[N], FlagSet<Flag> flags) {
  const auto* token =
      std::find_if(std::begin(tokens), std::end(tokens), [&](const auto& t) { return flags.has(t.flag); });
  return token == std::end(tokens) ? nullptr : token->text;
}

// The content decides first: an "a.js" that holds a program is ":MZ". The ending of the path
// matters just for unknown content, and kinds without a token give an empty text, which adds
// nothing.
const char* tokenOf(const compound_embedded_file_s& file) {
  const auto endsWith = [&](std::initializer_list<const char*> ends) {
    return std::any_of(ends.begin(), ends.end(),
                       [&](const char* end) { return file.temporaryPath.ends_with(end); });
  };
  switch (file.fileType) {
    case FileType::shortcut:
      return ":LNK";
    case FileType::executable:
      return ":MZ";
    case FileType::compound:
      return ":C";
    case FileType::pdf:
      return ":PDF";
    case FileType::unknown:
      return endsWith({".js", ".JS"}) ? ":JS" : endsWith({".vbs", ".VBS"}) ? ":VBS" : ":UNK";
    default:
      return "";
  }
}

// Rules see only the first 1,000 characters of a shape: what counts needs the last of them.
constexpr size_t kMostHarmless = 900;

constexpr size_t kLongestName = 255;  // of a file

// Takes the texts that it lists out of the documents.
class OfficeDescription {
 public:
  OfficeDescription(const HSTUFF& dico, const SectionName& section, STR& fingerprint, STRVECT& uris,
                    STRVECT& macros, const OnInnerFile& onInner)
      : dico_(dico), section_(section), out_(fingerprint), uris_(uris), macros_(macros), onInner_(onInner) {}

  // Of an unsound document only what runs or is fetched.
  void describe(office_document_s& document, bool isSound) {
    spendOn([&] {
      if (!isSound) return describeCode(document);
      isCostly_ |= document.isCostly;
      if (document.compound) describe(*document.compound);
      if (document.ooxml) describe(*document.ooxml);
    });
  }
  // Likewise of a document that is saved as text.
  void describeText(std::string_view text) {
    // Files are described while the text is read; packages and addresses are collected first. So
    // what was collected before the purse ran out is still told, and each package gets a try of
    // its own.
    std::vector<ooxml_uri_s> uris;
    std::vector<std::string> packages;
    spendOn([&] {
      readOfficeText(
          text, [this](std::string_view file) { describeInner(file); }, uris, packages);
    });
    for (std::string& package : packages) spendOn([&] { describePackage(std::move(package)); });
    describeUris(uris);
  }
  // Whether there may be more in it than could be afforded. No honest document costs so much.
  bool isCostly() const { return isCostly_; }

 private:
  // When the purse is empty, what was found until then stands.
  template <class Task>
  void spendOn(Task&& task) {
    try {
      task();
    } catch (const Purse::Empty&) {
      isCostly_ = true;
    }
  }

  void describe(compound_document_s& document) {
    const uint64_t defects = document.directory.flags.bits();
    const bool isFull = out_.size() > kMostHarmless;
    if (defects) {
      // The lowest set flag picks the name. With bits 3 and 5 set the value is 40, which ends in
      // three zero bits, so "CLSID" is told and "CREA-TIME" isn't.
      addToken(std::string(":INV-DIR:") + kDirectoryDefects[std::countr_zero(defects)]);
    } else if (!isFull) {
      describeContents(document);
    }
    // When describeContents was left out, the embedded files haven't been told yet, so the
    // programs among them are told here.
    describeCode(document, defects || isFull);
  }

  void describe(ooxml_document_s& package) {
    const char* const defect = firstOf(kArchiveDefects, package.flags);
    if (defect) {
      out_ += defect;
    } else {
      if (const char* finding = firstOf(kPackageFindings, package.flags)) out_ += finding;
      for (ooxml_embedded_ole_s& ole : package.embeddedOles) {
        if (ole.compound && ole.chosen) describe(*ole.compound);
        if (ole.compound && !ole.chosen) describeCode(*ole.compound, true);
      }
      addCount(":E", package.embeddedFiles.size());
      if (!package.vulnerabilities.empty()) out_ += ":VULN";
    }
    // A defect skipped the loop above, so the code of the objects must be told here; without one
    // it would be told twice.
    describeCode(package, defect);
  }

  // What runs or is fetched when a document is opened, and the programs and objects in it when nothing else
  // has told them. That counts in damaged documents, too, and in those inside others: offices open them.
  void describeCode(office_document_s& document) {
    isCostly_ |= document.isCostly;
    if (document.compound) describeCode(*document.compound, true);
    if (document.ooxml) describeCode(*document.ooxml, true);
  }
  // `withFiles` is false when describeContents has listed the embedded files. Their data is looked
  // into either way, as that doesn't happen there.
  void describeCode(compound_document_s& document, bool withFiles) {
    if (withFiles) describeFiles(document.embeddedFiles, true);
    describeFiles(document.furtherFiles, true);
    if (document.flags.has(CompoundFlag::excel40MacroSheetFound)) out_ += ":MSHEETS";
    for (vba_project_s& project : document.vbaProjects)
      for (code_module_s& module : project.modules) describeMacro(module);
    for (const auto* files : {&document.embeddedFiles, &document.furtherFiles})
      for (const compound_embedded_file_s& file : *files) describeInner(file.data, toBlock(file.name));
    describeStreams(document.directory);
  }
  // Wraps the data in a made-up document with a single stream, named like those that hold packages
  // in compound files, so that readEmbeddedFiles can read both.
  void describePackage(std::string data) {
    constexpr std::u16string_view name = u"\1Ole10Native";
    compound_document_s document;
    compound_dir_entry_s& entry = document.directory.entries.emplace_back();
    std::ranges::copy(name, entry.name.begin());
    entry.type = EntryType::stream;
    entry.stream = std::move(data);
    readEmbeddedFiles(document, *office_config());
    // Those are found wherever they stand in a text.
    std::erase_if(document.embeddedFiles, [](const auto& f) { return f.fileType == FileType::compound; });
    describeCode(document, true);
  }
  // Those that are files themselves.
  void describeStreams(const compound_directory_s& directory) {
    // Takes two passes, because a name may stand behind its file in the directory. Where a storage
    // has several names, the last one counts.
    std::map<const compound_dir_entry_s*, std::string> names;  // by the storages of attached files
    for (const compound_dir_entry_s& entry : directory.entries) {
      if (!entry.hasData() || std::ranges::none_of(kAttachedNames, [&](auto n) { return entry.isNamed(n); }))
        continue;
      // 255 characters of two bytes make 510; without its zero bytes an ASCII name is plain text.
      std::string& name = names[entry.parent] = entry.stream->substr(0, 2 * kLongestName);
      std::erase(name, '\0');  // most are in UTF-16
    }
    for (const compound_dir_entry_s& entry : directory.entries) {
      if (!entry.isStream() || !entry.hasData()) continue;
      if (entry.isNamed(kAttachedToMessage))
        describeInner(*entry.stream, toBlock(names[entry.parent]));
      else if (isDocumentKind(fileKindByStart(toBlock(*entry.stream), {})))
        describeInner(*entry.stream);
    }
  }
  void describeCode(ooxml_document_s& package, bool withObjects) {
    if (withObjects) {
      for (ooxml_embedded_ole_s& ole : package.embeddedOles)
        if (ole.compound) describeCode(*ole.compound, true);
    }
    describeUris(package.uris);
    if (startsProgram(package)) out_ += ":DDE";
    for (const auto* files : {&package.embeddedFiles, &package.packages})
      for (const ooxml_embedded_file_s& file : *files) describeInner(file.data, toBlock(file.name));
  }

  void describeUris(std::vector<ooxml_uri_s>& uris) {
    // Must come before the loop, which moves the targets out. One token stands for any number of
    // addresses.
    if (std::ranges::any_of(uris, isRemote)) out_ += ":REMOTE";
    for (ooxml_uri_s& uri : uris) uris_.append(std::move(uri.target));
  }

  // Files inside files are opened three levels deep: at depth 3 a compound or zip file is passed
  // over, while other kinds still reach onInner_. Above that, a zip that proves to be no Office
  // document goes there too; other compound and zip files give their code alone.
  void describeInner(std::string_view file, TBLOCK name = {}) {
    constexpr int kDeepest = 3;
    const FileType type = fileType(file);
    const bool isOffice = type == FileType::compound || type == FileType::zip;
    if (isOffice && depth_ == kDeepest) return;
    ++depth_;
    // spendOn catches the empty purse, so the depth is counted down again even then.
    spendOn([&] {
      isCostly_ |= !Purse::payHalfFor([&] {
        office_document_s document;
        if (isOffice && parseOffice(file, document) != kOfficeOtherZip)
          describeCode(document);
        else if (onInner_)
          onInner_(file, name);
      });
    });
    --depth_;
  }

  // Programs are added past the limit on length, since they must not be lost behind harmless
  // files; other tokens go through addToken and may be dropped.
  void describeFiles(const std::vector<compound_embedded_file_s>& files, bool onlyPrograms) {
    for (const compound_embedded_file_s& file : files) {
      const std::string_view token = tokenOf(file);
      if (token == ":LNK" || token == ":MZ" || token == ":JS" || token == ":VBS")
        out_ += token;
      else if (!onlyPrograms)
        addToken(token);
    }
  }
  static bool isRemote(const ooxml_uri_s& uri) {
    return uri.isLoaded() && (containsNoCase(uri.target, "http") || containsNoCase(uri.target, "ftp:"));
  }

  // By a field or a link (DDE), whatever the order of the parts.
  static bool startsProgram(const ooxml_document_s& package) {
    // Joins the code of all findings, so a DDE mark in one part and a program's name in another
    // count together; both are needed. The word is put before the code of a "DDE LINK" with the
    // spaces that the search below wants.
    std::string fields = package.simpleFields;
    for (const ooxml_vuln_s& found : package.vulnerabilities)
      fields += (found.name == std::string_view("DDE LINK") ? " DDE " : "") + found.code;
    return syntax::containsAny(toBlock(fields), {" DDE ", "DDEAUTO"}) &&
           syntax::containsAny(toBlock(fields), {"cmd.exe", "cmd /", "powershell", "mshta"});
  }

  void describeContents(const compound_document_s& document) {
    if (const auto& summary = document.summary) {
      // Both colons are written even when a value is missing, so the two keep their places:
      // ":1252:77" with both, "::" with none.
      out_ += ':';
      if (summary->codePage != summary_information_s::kNoCodePage) out_ += std::to_string(summary->codePage);
      out_ += ':';
      if (summary->charCount != -1) out_ += std::to_string(summary->charCount);
    }
    if (document.encryption) out_ += ":CRYPT";
    describeFiles(document.embeddedFiles, false);
    if (!document.vulnerabilities.empty()) out_ += ":VULN";
    addCount(":N", document.nestedFiles.size());
    if (document.workbook) addCount(":F", document.workbook->formulas.size());
    // Goes by projects, not by sources: a project with nothing but empty modules gives neither
    // this nor a macro token.
    if (document.vbaProjects.empty()) out_ += ":NOMACROFOUND";
  }

  // For harmless tokens that may be many.
  void addToken(std::string_view token) {
    // The length is tested before the token is added, so the text may pass 900 by one token: at
    // 898 ":UNK" still goes in and makes 902.
    if (out_.size() <= kMostHarmless) out_ += token;
  }
  void addCount(const char* key, size_t count) {
    if (count) out_ += key + std::to_string(count);
  }
  void describeMacro(code_module_s& module) {
    // A cut macro counts even without text, since the cut alone condemns it.
    if (module.source.empty() && !module.isCut) return;
    // The words are drawn from the dictionary once, at the first macro, so a document without any
    // doesn't pay for it.
    if (!words_) words_.emplace(dico_, section_);
    // The source moves to the list and is rated there; `module.source` must not be used
    // afterwards.
    const STR& source = macros_.append(std::move(module.source));
    STR token;
    msof_analyze_vba(*words_, source, MacroToken::newer, token, module.isCut);
    // A closing capital W condemns: such tokens pass the limit and are told from any depth. Others
    // are told of the outermost document only, so ":4w" from an inner file is dropped while its
    // source stays in the list.
    if (token.ends_with('W'))
      out_ += token;
    else if (!depth_)
      addToken(token);
  }

  const HSTUFF& dico_;
  const SectionName& section_;
  STR& out_;
  STRVECT& uris_;
  STRVECT& macros_;
  const OnInnerFile& onInner_;
  std::optional<MacroWords> words_;
  int depth_ = 0;
  bool isCostly_ = false;
};

}  // namespace

void newAdnFromBlockMSOF(TBLOCK data, bool isNamedSo, const HSTUFF& dico, const SectionName& section,
                         STR& fingerprint, STRVECT& uris, STRVECT& macros, const OnInnerFile& onInner) {
  office_document_s document;
  const OfficeResult result = parseOffice(data.view(), document);
  STR found = "MS";
  switch (result) {
    case kOfficeAnalysed:
      found += document.compound ? ":C" : ":O";
      break;
    case kOfficeInvalid: {
      const char* defect = document.compound ? firstOf(kFatalDefects, document.compound->flags) : nullptr;
      found += defect ? defect : document.compound ? ":INV-OTHERS" : ":ERR-UNDEF";
      break;
    }
    case kOfficeEmpty:
      found += ":EMPTY";
      break;
    case kOfficeUnknownType:
      found += ":ERR-MAGIC";
      break;
    case kOfficeOtherZip:
      found += ":ERR-OOXML-CONTENT";
      break;
    default:
      found += ":ERR-UNDEF-GEN";
  }
  // Marks where the status ends and the details begin. "MS:ERR-MAGIC" has 12 characters, so a text
  // in which nothing is found stays at 12 and is told only when named like a document; with ":JS"
  // it grows to 15 and is told regardless.
  const size_t status = found.size();
  OfficeDescription description(dico, section, found, uris, macros, onInner);
  if (result == kOfficeUnknownType)
    description.describeText(data.view());
  else
    description.describe(document, result == kOfficeAnalysed);

  if (description.isCostly())
    found.insert(status, ":COSTLY");  // first, as rules see only the start of long ones

  const bool isDocument =
      document.compound || (document.ooxml && !document.ooxml->archive->entries().empty());
  if (isDocument || isNamedSo || found.size() > status) fingerprint += found;
}
