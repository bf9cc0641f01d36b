#include "office/config.h"

#include <mutex>
#include <new>
#include <string_view>

#include "toolkit/settings.h"

namespace {

std::mutex mutex;
std::shared_ptr<const office_config_s> inForce;

// Takes texts between commas, as they are; empty ones don't count.
auto intoList(std::vector<std::string>& list) {
  return [&list](std::string_view text) {
    list.clear();
    while (!text.empty()) {
      const std::string_view piece = text.substr(0, text.find(','));
      if (!piece.empty()) list.emplace_back(piece);
      text.remove_prefix(std::min(piece.size() + 1, text.size()));
    }
    return true;
  };
}

bool readConfig(office_config_s& c, const char* path) {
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
      {"OOXMLZipWhitelist", intoList(c.zipWhitelist)},
      {"OOXMLZipBlacklistPrefix", intoList(c.zipBlacklistPrefixes)},
      {"OOXMLZipBlacklistSuffix", intoList(c.zipBlacklistSuffixes)},
      {"FlateChunkSize", &c.flateChunkSize, 1},
      {"FlateMaliciousPeriod", &c.flateMaliciousPeriod, 1},
  };
  return readSettings(settings, path);
}

}  // namespace

std::shared_ptr<const office_config_s> office_config() {
  const std::lock_guard lock(mutex);
  if (!inForce) inForce = std::make_shared<office_config_s>();
  return inForce;
}

void office_config_destroy() {
  const std::lock_guard lock(mutex);
  inForce.reset();
}

uint8_t office_config_read(const char* path) try {
  auto config = std::make_shared<office_config_s>(*office_config());
  const bool accepted = readConfig(*config, path);
  const std::lock_guard lock(mutex);
  inForce = std::move(config);
  return accepted;
} catch (const std::bad_alloc&) {
  return 0;
}
