#include "fingerprints/office.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <string>

#include "fingerprints/msofmacros.h"
#include "office/document.h"

namespace {

// By the numbers of the directory's flags.
constexpr const char* kDirectoryDefects[] = {"NAME-SIZE", "OBJ-TYPE",       "COLOR",     "CLSID",
                                             "INV-STATE", "CREA-TIME",      "START-SEC", "STREAM-SIZE",
                                             "CHAIN-LEN", "ROOT-NOT-FIRST", "NO-ROOT",   "NAME-LEN",
                                             "MUL-ROOT",  "ROOT-NAME",      "ROOT-SIBL"};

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

// Takes the texts that it lists out of the documents.
class OfficeDescription {
 public:
  OfficeDescription(const HSTUFF& dico, const SectionName& section, STR& fingerprint, STRVECT& uris,
                    STRVECT& macros)
      : dico_(dico), section_(section), out_(fingerprint), uris_(uris), macros_(macros) {}

  void describe(compound_document_s& document) {
    if (const uint64_t defects = document.directory.flags.bits()) {
      out_ += ":INV-DIR:";
      out_ += kDirectoryDefects[std::countr_zero(defects)];
      return;
    }
    if (const auto& summary = document.summary) {
      out_ += ':';
      if (summary->codePage != summary_information_s::kNoCodePage) out_ += std::to_string(summary->codePage);
      out_ += ':';
      if (summary->charCount != -1) out_ += std::to_string(summary->charCount);
    }
    if (document.encryption) out_ += ":CRYPT";
    for (const compound_embedded_file_s& file : document.embeddedFiles) out_ += tokenOf(file);
    if (!document.vulnerabilities.empty()) out_ += ":VULN";
    addCount(":N", document.nestedFiles.size());
    if (document.workbook) addCount(":F", document.workbook->formulas.size());
    if (document.vbaProjects.empty()) out_ += ":NOMACROFOUND";
    for (vba_project_s& project : document.vbaProjects)
      for (code_module_s& module : project.modules) describeMacro(std::move(module.source));
  }

  void describe(ooxml_document_s& package) {
    if (const char* defect = firstOf(kArchiveDefects, package.flags)) {
      out_ += defect;
      return;
    }
    if (const char* finding = firstOf(kPackageFindings, package.flags)) out_ += finding;
    for (ooxml_embedded_ole_s& ole : package.embeddedOles)
      if (ole.compound) describe(*ole.compound);
    addCount(":E", package.embeddedFiles.size());
    if (!package.vulnerabilities.empty()) out_ += ":VULN";
    for (ooxml_uri_s& uri : package.uris) uris_.append(std::move(uri.target));
  }

 private:
  void addCount(const char* key, size_t count) {
    if (count) out_ += key + std::to_string(count);
  }
  void describeMacro(std::string source) {
    if (source.empty()) return;
    if (!words_) words_.emplace(dico_, section_);
    msof_analyze_vba(*words_, macros_.append(std::move(source)), MacroToken::newer, out_);
  }

  const HSTUFF& dico_;
  const SectionName& section_;
  STR& out_;
  STRVECT& uris_;
  STRVECT& macros_;
  std::optional<MacroWords> words_;
};

}  // namespace

void newAdnFromBlockMSOF(TBLOCK data, const HSTUFF& dico, const SectionName& section,
                         AttachmentBudget& budget, STR& fingerprint, STRVECT& uris, STRVECT& macros) {
  office_document_s* parsed = nullptr;
  const uint32_t result =
      parseOfficeWithin(&budget, &parsed, nullptr, reinterpret_cast<const uint8_t*>(data.ptr), data.len);
  const std::unique_ptr<office_document_s, decltype(&office_document_free)> document(parsed,
                                                                                     office_document_free);
  fingerprint += "MS";
  OfficeDescription description(dico, section, fingerprint, uris, macros);
  switch (result) {
    case kOfficeAnalysed:
      fingerprint += document->compound ? ":C" : ":O";
      if (document->compound) description.describe(*document->compound);
      if (document->ooxml) description.describe(*document->ooxml);
      break;
    case kOfficeInvalid: {
      const char* defect = document->compound ? firstOf(kFatalDefects, document->compound->flags) : nullptr;
      fingerprint += defect ? defect : document->compound ? ":INV-OTHERS" : ":ERR-UNDEF";
      break;
    }
    case kOfficeEmpty:
      fingerprint += ":EMPTY";
      break;
    case kOfficeUnknownType:
      fingerprint += ":ERR-MAGIC";
      break;
    case kOfficeOtherZip:
      fingerprint += ":ERR-OOXML-CONTENT";
      break;
    default:
      fingerprint += ":ERR-UNDEF-GEN";
  }
}
