/*
 * Keeps the settings in force, reads new ones from a file and prints some of them. The shared
 * state is inForce: office_config_read() changes it by way of readConfig(), office_config() hands
 * out what it holds, and office_config_destroy() resets it.
 */
#include "office/config.h"

#include "toolkit/dump.h"
#include "toolkit/settings.h"

namespace {

SettingsInForce<office_config_s> inForce;

bool readConfig(office_config_s& c, const char* path) {
  // Names in the file stand beside the fields of `c` that take their values, so a new setting
  // needs a line here as well as a field in office_config_s.
  const Setting settings[] = {
      {"URICountLimit", &c.uriCountLimit},
      {"EmbeddedFilesCountLimit", &c.embeddedFilesCountLimit},
      {"NestedFilesCountLimit", &c.nestedFilesCountLimit},
      {"ExcelBoundsheetsCountLimit", &c.boundsheetsCountLimit},
      {"ExcelFormulasCountLimit", &c.formulasCountLimit},
      {"ExcelLabelsCountLimit", &c.labelsCountLimit},
      {"ExcelSSTStringsCountLimit", &c.sstStringsCountLimit},
      {"ExtractImages", &c.extractImages},
      {"EmbeddedImagesCountLimit", &c.embeddedImagesCountLimit},
      {"OOXMLFilesCountLimit", &c.ooxmlFilesCountLimit},
      {"OOXMLEmbeddedOlesLimit", &c.ooxmlEmbeddedOlesLimit},
      {"OOXMLEmbeddedFilesLimit", &c.ooxmlEmbeddedFilesLimit},
      {"OOXMLExtractImages", &c.ooxmlExtractImages},
      {"OOXMLEmbeddedImagesCountLimit", &c.ooxmlEmbeddedImagesCountLimit},
      {"OOXMLFileSizeLimit", &c.ooxmlFileSizeLimit},
      {"OOXMLZipSelectionEnabled", &c.ooxmlZipSelectionEnabled},
      {"OOXMLZipWhitelist", &c.zipWhitelist},
      {"OOXMLZipBlacklistPrefix", &c.zipBlacklistPrefixes},
      {"OOXMLZipBlacklistSuffix", &c.zipBlacklistSuffixes},
      {"FlateChunkSize", &c.flateChunkSize, 1},
      {"FlateMaliciousPeriod", &c.flateMaliciousPeriod, 1},
  };
  return readSettings(settings, path);
}

}  // namespace

// The shared pointer keeps the settings alive for as long as the caller holds it, also past
// office_config_destroy().
std::shared_ptr<const office_config_s> office_config() {
  return inForce.get();
}

void office_config_destroy() {
  inForce.reset();
}

uint8_t office_config_read(const char* path) {
  return inForce.change(readConfig, path);
}

void office_config_print() {
  // Held until the end, so that all printed values come from the same settings.
  const auto config = office_config();
  // The outer brackets make std::string do the joining, as a pointer and a literal can't be added.
  // With the default prefixes this gives "zip blacklist prefix (4): ".
  const auto counted = [](const char* label, const std::vector<std::string>& texts) {
    return label + (" (" + std::to_string(texts.size()) + "): ");
  };
  Dump out;
  out.line(false, "displaying configuration");
  out.indent(2);
  out.line(false, "displaying OOXML document configuration");
  out.indent(2);
  out.line(true, "file count limit: %u", config->ooxmlFilesCountLimit);
  out.line(true, "zip file selection optim enabled: %s", config->ooxmlZipSelectionEnabled ? "true" : "false");
  out.list("zip whitelist: ", config->zipWhitelist);
  out.list(counted("zip blacklist prefix", config->zipBlacklistPrefixes), config->zipBlacklistPrefixes);
  out.list(counted("zip blacklist suffix", config->zipBlacklistSuffixes), config->zipBlacklistSuffixes);
  out.indent(-2);
  out.line(false, "end of OOXML document configuration");
  out.indent(-2);
  out.line(false, "end of configuration");
}
