// The limits and switches of the analyser.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "ostrel_export.h"

struct office_config_s {
  // 0: no limit.
  uint32_t uriCountLimit = 100;
  uint32_t embeddedFilesCountLimit = 5;
  uint32_t nestedFilesCountLimit = 5;
  uint32_t ooxmlFilesCountLimit = 100;
  uint32_t ooxmlFileSizeLimit = 0x500000;

  // 0: none are kept.
  uint32_t boundsheetsCountLimit = 20;
  uint32_t formulasCountLimit = 30;
  uint32_t labelsCountLimit = 30;
  uint32_t sstStringsCountLimit = 30;
  uint32_t ooxmlEmbeddedOlesLimit = 5;
  uint32_t ooxmlEmbeddedFilesLimit = 5;
  uint32_t ooxmlEmbeddedImagesCountLimit = 5;

  bool ooxmlExtractImages = false;

  // Which parts of a package are read: those whose names hold an entry of the white list, and of the others
  // those that neither hold an entry of the prefix list nor end with one of the suffix list.
  bool ooxmlZipSelectionEnabled = true;
  std::vector<std::string> zipWhitelist = {"docProps/core.xml", "docProps/app.xml", "document.xml",
                                           ".xml.rels",         "macrosheets",      "externalLinks"};
  std::vector<std::string> zipBlacklistPrefixes = {"printerSettings", "binaryIndex", "activeX", "drawing"};
  std::vector<std::string> zipBlacklistSuffixes = {"xml", "jpg", "jpeg", "png", "tiff",
                                                   "tif", "svg", "wmf",  "emf", "vml"};

  // Accepted in files, without any effect.
  uint32_t flateChunkSize = 4096;
  uint32_t flateMaliciousPeriod = 10;
  bool extractImages = false;
  uint32_t embeddedImagesCountLimit = 5;
};

// Changes the settings for the documents that are analysed from now on. Answers 0 when the file can't be
// read, and at the first line that isn't accepted; what was read until then holds.
extern "C" OSTREL_EXPORT uint8_t office_config_read(const char* path);

// Shows those of the settings that concern packages on standard output.
extern "C" OSTREL_EXPORT void office_config_print();

// The settings in force.
std::shared_ptr<const office_config_s> office_config();
// Forgets the settings that were read.
void office_config_destroy();
