// The settings of the PDF analyser. The engine runs on the defaults; a host may read others from a file.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "ostrel_export.h"

class Dump;

enum class ExtractFiles : uint32_t { all = 0, whitelist = 1, none = 2 };

// Where a limit is 0 there is none.
struct pdf_config_s {
  using Names = std::vector<std::string>;

  // Steps of the analysis.
  bool parseHeader = true;
  bool findEof = true;
  bool parseTrailer = true;  // metadata needs it too
  bool parseXref = true;
  bool parseObjStm = true;
  bool parseObjStmXref = true;
  bool searchCatalogVersion = true;
  bool findVersionMismatch = true;
  bool detectStreamSizeMismatch = true;
  bool generateFingerprint = true;
  uint32_t fingerprintObjectCountLimit = 100;
  uint32_t objectCountLimit = 10000;
  uint32_t dictMaxSize = 15000;     // bytes looked at for one dictionary
  uint32_t xrefHashmapSize = 1024;  // no effect

  // What is looked for.
  bool detectVulnerabilities = true;
  Names disabledVulnerabilities = {"CVE-2007-5659", "CVE-2008-2992", "CVE-2009-0927",  "CVE-2009-1492",
                                   "CVE-2009-1493", "CVE-2009-4324", "CVE-2010-0188",  "CVE-2010-4091",
                                   "CVE-2013-0640", "CVE-2013-3346", "CVE-2017-10951", "CVE-2017-10952"};
  bool extractNumberPages = true;
  bool extractJavaScript = true;
  bool extractLocalCommand = true;
  bool extractMetadata = true;
  ExtractFiles extractFiles = ExtractFiles::all;
  Names extractFilesWhitelist;  // extensions
  bool detectText = true;
  bool extractText = true;
  uint32_t textPagesCountLimit = 2;
  uint32_t characterTextCountLimit = 8000;
  bool extractImageInfo = true;
  bool extractImages = false;            // no effect
  uint32_t extractImagesCountLimit = 5;  // no effect
  bool detectDictUri = true;
  bool detectStreamUri = true;  // no effect
  bool detectRawObjectUri = true;
  uint32_t uriCountLimit = 100;
  bool detectDictEmail = true;
  bool detectStreamEmail = true;
  uint32_t emailStreamCountLimit = 30;
  bool countDictionary = true;  // launch commands need it too
  Names countSuspiciousKeys = {"JS",     "JavaScript", "AcroForm",  "XFA",           "Launch",       "Flash",
                               "Action", "OpenAction", "Names",     "EmbeddedFiles", "EmbeddedFile", "AA",
                               "U3D",    "PRC",        "RichMedia", "NewWindow"};
  Names countInterestingKeys = {"Font", "GoTo", "GoToE", "GoToR", "URL", "SubmitForm"};

  // Which encodings are undone.
  bool convertHexDict = true;    // "#41" in dictionaries
  bool convertHexString = true;  // "<41>" in dictionaries
  bool convertHexStream = true;  // escapes of scripts
  bool convertOctalString = true;
  bool convertSplitUri = true;
  bool removeDictComment = true;

  // Filters of streams.
  bool filterEnabled[9] = {true, true, true, true, true, true, true, true, true};  // by PdfFilterId
  bool decodeImages = false;
  bool freeRawIfEncoded = true;
  bool filterDetectMalicious = true;
  uint32_t flateChunkSize = 4096;
  uint32_t flateMaliciousThreshold = 150;
  uint32_t flateMaliciousPeriod = 10;
  uint32_t asciiChunkSize = 32;  // no effect
  Names objStmSuspiciousFilters = {"DCTDecode", "DCT", "JBIG2Decode", "JPXDecode", "CCITTFaxDecode", "CCF"};
};

// Changes the settings for the documents that are analysed from now on. False when the file can't be read, at
// the first line that isn't accepted, and when settings lack what they need; what was read until then holds.
extern "C" OSTREL_EXPORT uint8_t pdf_config_read(const char* path);

// The settings in force.
std::shared_ptr<const pdf_config_s> pdf_config();
// Forgets the settings that were read.
void pdf_config_destroy();

void print(Dump& out, const pdf_config_s& config);
