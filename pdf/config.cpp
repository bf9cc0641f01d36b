/*
 * Reads the analyser's settings from a file, keeps those in force and prints them. The table of
 * settingsOf ties each name in the file to a field or to a function that takes the value.
 * readConfig fills a configuration through it and then checks settings that depend on each other,
 * while print walks the same table to show flags and numbers. The order of the table therefore
 * matters for printing, which splits it into three groups at fixed names.
 */
#include "pdf/config.h"

#include <algorithm>

#include "core/ascii.h"
#include "pdf/filters.h"
#include "toolkit/dump.h"
#include "toolkit/settings.h"

namespace {

SettingsInForce<pdf_config_s> inForce;

// A filter that can be named in the settings.
const pdf_filter_s* streamFilter(std::string_view name) {
  // The crypt filter is known to pdf_filter but is refused here, just as an unknown name is.
  const pdf_filter_s* filter = pdf_filter(name);
  return filter && filter->id != PdfFilterId::crypt ? filter : nullptr;
}

bool enableFilters(pdf_config_s& config, std::string_view value) {
  // The value is the complete list, not an addition: naming one filter switches the others off. As
  // crypt can't be named, it stays off after this setting.
  std::fill(std::begin(config.filterEnabled), std::end(config.filterEnabled), false);
  for (const std::string& name : splitAtCommas(value)) {
    const pdf_filter_s* filter = streamFilter(name);
    // Filters named before the unknown one remain enabled, and the rest remain off.
    if (!filter) return false;
    config.filterEnabled[static_cast<size_t>(filter->id)] = true;
  }
  return true;
}

// The names are stored before they are checked, so a refused list stays in the configuration. An
// empty list passes the check.
bool setSuspiciousFilters(pdf_config_s& config, std::string_view value) {
  config.objStmSuspiciousFilters = splitAtCommas(value);
  const auto& names = config.objStmSuspiciousFilters;
  return std::all_of(names.begin(), names.end(), streamFilter);
}

// The position of a word is the value of its ExtractFiles constant, both when reading and when
// printing, so the order must follow the enum.
constexpr const char* extractFilesWords[] = {"All", "Whitelist", "None"};

bool setExtractFiles(pdf_config_s& config, std::string_view value) {
  for (uint32_t i = 0; i < std::size(extractFilesWords); ++i) {
    // Case doesn't matter: "none" matches the third word, which makes i 2 and so
    // ExtractFiles::none.
    if (!equalsNoCase(value, extractFilesWords[i])) continue;
    config.extractFiles = static_cast<ExtractFiles>(i);
    return true;
  }
  return false;
}

// The entries point into c, which must outlive the list and stay where it is. A new entry has to
// stand in the stretch of its printed group: document settings before DetectDictURI, object
// settings from there up to FilterEnabled, filter settings from there on.
std::vector<Setting> settingsOf(pdf_config_s& c) {
  const auto by = [&c](bool (*set)(pdf_config_s&, std::string_view)) {
    // The function pointer is captured by copy because the parameter is gone once `by` returns;
    // the configuration is captured by reference so that the value reaches it.
    return [&c, set](std::string_view value) { return set(c, value); };
  };
  return {
      {"ParseHeader", &c.parseHeader},
      {"FindEOF", &c.findEof},
      {"ParseTrailer", &c.parseTrailer},
      {"ParseXref", &c.parseXref},
      {"XrefHashmapSize", &c.xrefHashmapSize, 1},
      {"DetectVulnerabilities", &c.detectVulnerabilities},
      {"ExtractNumberPages", &c.extractNumberPages},
      {"ParseObjStm", &c.parseObjStm},
      {"ParseObjStmXref", &c.parseObjStmXref},
      {"SearchCatalogVersion", &c.searchCatalogVersion},
      {"FindVersionMismatch", &c.findVersionMismatch},
      {"ExtractJavaScript", &c.extractJavaScript},
      {"ExtractLocalCommand", &c.extractLocalCommand},
      {"ObjectCountLimit", &c.objectCountLimit},
      {"URICountLimit", &c.uriCountLimit},
      {"EmailStreamCountLimit", &c.emailStreamCountLimit},
      {"ExtractMetadata", &c.extractMetadata},
      {"DecodeImages", &c.decodeImages},
      {"ExtractImages", &c.extractImages},
      {"ExtractImagesCountLimit", &c.extractImagesCountLimit},
      {"DetectText", &c.detectText},
      {"ExtractText", &c.extractText},
      {"TextPagesCountLimit", &c.textPagesCountLimit},
      {"CharacterTextCountLimit", &c.characterTextCountLimit},
      {"GenerateFingerprint", &c.generateFingerprint},
      {"FingerprintObjectCountLimit", &c.fingerprintObjectCountLimit},
      {"DictMaxSize", &c.dictMaxSize},
      {"ExtractFiles", by(setExtractFiles)},
      {"ExtractFilesWhitelist", &c.extractFilesWhitelist},
      {"DisabledVulnerabilities", &c.disabledVulnerabilities},
      {"DetectDictURI", &c.detectDictUri},
      {"DetectStreamURI", &c.detectStreamUri},
      {"DetectRawObjectURI", &c.detectRawObjectUri},
      {"DetectDictEmail", &c.detectDictEmail},
      {"DetectStreamEmail", &c.detectStreamEmail},
      {"ConvertHexDict", &c.convertHexDict},
      {"ConvertHexString", &c.convertHexString},
      {"ConvertHexStream", &c.convertHexStream},
      {"ConvertOctalString", &c.convertOctalString},
      {"FreeRawIfEncoded", &c.freeRawIfEncoded},
      {"DetectStreamSizeMismatch", &c.detectStreamSizeMismatch},
      {"ConvertSplitURI", &c.convertSplitUri},
      {"CountDictionary", &c.countDictionary},
      {"RemoveDictComment", &c.removeDictComment},
      {"ExtractImageInfo", &c.extractImageInfo},
      {"CountInterestingKeys", &c.countInterestingKeys},
      {"CountSuspiciousKeys", &c.countSuspiciousKeys},
      {"FilterEnabled", by(enableFilters)},
      {"FilterDetectMalicious", &c.filterDetectMalicious},
      {"FlateChunkSize", &c.flateChunkSize, 1},
      {"AsciiChunkSize", &c.asciiChunkSize, 1},
      {"FlateMaliciousThreshold", &c.flateMaliciousThreshold},
      {"FlateMaliciousPeriod", &c.flateMaliciousPeriod, 1},
      {"ObjStmSuspiciousFilters", by(setSuspiciousFilters)},
  };
}

bool readConfig(pdf_config_s& c, const char* path) {
  if (!readSettings(settingsOf(c), path)) return false;
  // Checked after the whole file has been read, as the mode and its list may come in either order.
  // A whitelist without extensions is refused.
  if (c.extractFiles == ExtractFiles::whitelist && c.extractFilesWhitelist.empty()) return false;
  // Counting needs both lists: if either is empty, the settings are refused unless CountDictionary
  // is off.
  return !c.countDictionary || (!c.countSuspiciousKeys.empty() && !c.countInterestingKeys.empty());
}

// "FlateChunkSize" as "flate chunk size", "FindEOF" as "find EOF".
std::string wordsOf(std::string_view key) {
  // True also for digits and other characters that have no small form, and false beyond the end,
  // which keeps the last capital of "FindEOF".
  const auto isSmall = [&](size_t i) { return i < key.size() && toLower(key[i]) == key[i]; };
  std::string words;
  for (size_t i = 0; i < key.size(); ++i) {
    if (i && !isSmall(i) && (isSmall(i - 1) || isSmall(i + 1))) words += ' ';
    words += isSmall(i + 1) ? toLower(key[i]) : key[i];
  }
  return words;
}

}  // namespace

// The caller shares ownership, so the settings it got stay alive while it holds the pointer, even
// after pdf_config_destroy.
std::shared_ptr<const pdf_config_s> pdf_config() {
  return inForce.get();
}

void pdf_config_destroy() {
  inForce.reset();
}

uint8_t pdf_config_read(const char* path) {
  return inForce.change(readConfig, path);
}

void print(Dump& out, const pdf_config_s& config) {
  // settingsOf needs a configuration that can be written to, so it gets a copy. The copy must live
  // as long as the list, whose entries point into it.
  pdf_config_s copy = config;
  const std::vector<Setting> settings = settingsOf(copy);
  // Shared by the calls of group: each goes on where the one before stopped, so their order must
  // follow the table.
  auto setting = settings.begin();
  using Lists = std::vector<std::pair<const char*, pdf_config_s::Names>>;
  // The settings up to the one named `end`, then lists.
  const auto group = [&](const std::string& name, std::string_view end, const Lists& lists) {
    out.line(false, "displaying %s configuration", name.c_str());
    out.indent(2);
    // The entry named `end` isn't printed here but opens the next group. A name that isn't in the
    // table lets the group run to the end.
    for (; setting != settings.end() && setting->name != end; ++setting) {
      const std::string label = wordsOf(setting->name);
      // Flags and numbers are printed here. Settings of other kinds are passed over and have to be
      // given to group as lists.
      if (const auto* flag = std::get_if<bool*>(&setting->target)) {
        out.line(true, "%s: %s", label.c_str(), **flag ? "true" : "false");
      } else if (const auto* number = std::get_if<uint32_t*>(&setting->target)) {
        out.line(true, "%s: %u", label.c_str(), **number);
      }
    }
    for (const auto& [label, names] : lists) out.list(label, names);
    out.indent(-2);
    out.line(false, "end of %s configuration", name.c_str());
  };
  pdf_config_s::Names filters;
  for (size_t i = 0; i < std::size(config.filterEnabled); ++i) {
    // The index is the filter's id, so the flags turn back into names.
    if (config.filterEnabled[i]) filters.emplace_back(filter_name(static_cast<PdfFilterId>(i)));
  }

  out.line(false, "displaying configuration");
  out.indent(2);
  group("document", "DetectDictURI",
        {{"extract files: ", {extractFilesWords[static_cast<size_t>(config.extractFiles)]}},
         {"extract files whitelist: ", config.extractFilesWhitelist},
         {"disabled vulnerabilities: ", config.disabledVulnerabilities}});
  group("object", "FilterEnabled",
        {{"interesting keys: ", config.countInterestingKeys},
         {"suspicious keys: ", config.countSuspiciousKeys}});
  // No setting has an empty name, so this group takes all that is left of the table.
  group("filter", "",
        {{"enabled filters: ", filters},
         {"suspicious filters of object streams: ", config.objStmSuspiciousFilters}});
  out.indent(-2);
  out.line(false, "end of configuration");
}
