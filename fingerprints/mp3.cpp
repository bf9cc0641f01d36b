/*
 * Turns the header of an MPEG audio frame into one line of eight readable fields joined by '!'.
 * describeMp3 has findFrame look for the four header bytes, then uses their bit fields as indexes
 * into the constant tables. Each table has an entry for every value its bits can take, so no index
 * needs a check.
 */
#include <array>

#include "fingerprints/media.h"

namespace {

constexpr uint32_t kMpeg1 = 3, kLayer3 = 1;
constexpr const char* kVersions[] = {"MPEG2.5", "Reserved", "MPEG2.0", "MPEG1.0"};
constexpr const char* kLayers[] = {"Reserved", "Layer3", "Layer2", "Layer1"};
// Numbers left out are 0, so a reserved sample rate or version is written as "0".
constexpr uint32_t kRates[][4] = {{11025, 12000, 8000}, {}, {22050, 24000, 16000}, {44100, 48000, 32000}};
constexpr const char* kChannels[] = {"Stereo", "JS Stereo", "DC Stereo", "Mono"};
constexpr const char* kEmphases[] = {"None", "50/15 ms", "Reserved", "CCIT J.17"};

// By layer. The third layer of all versions but the first has the last row.
constexpr std::array<const char*, 16> kBitRates[] = {
    {"", "", "", "", "", "", "", "", "", "", "", "", "", "", "", ""},
    {"free", "32", "40", "48", "56", "64", "80", "96", "112", "128", "160", "192", "224", "256", "320",
     "bad"},
    {"free", "32", "48", "56", "64", "80", "96", "112", "128", "160", "192", "224", "256", "320", "384",
     "bad"},
    {"free", "32", "64", "96", "128", "160", "192", "224", "256", "288", "320", "352", "384", "416", "448",
     "bad"},
    {"free", "8 (8)", "16 (16)", "24 (24)", "32 (32)", "64 (40)", "80 (48)", "56 (56)", "64 (64)", "128 (80)",
     "160 (96)", "112 (112)", "128 (128)", "256 (144)", "320 (160)", "bad"}};

// The header of the first frame; only the very start may be the last 128 bytes. Null without one.
const uint8_t* findFrame(TBLOCK file) {
  constexpr uint32_t header = 4, tail = 128;
  for (int64_t at = file.find(0xFF); at >= 0; at = file.find(0xFF, static_cast<uint32_t>(at) + 1)) {
    const uint32_t left = file.len - static_cast<uint32_t>(at);
    // Any later hit has even fewer bytes behind it, so the search can end here.
    if (left < header || (at && left < tail)) return nullptr;
    // Eleven set bits mark a frame: the whole first byte and the top three of the second.
    if (file[static_cast<uint32_t>(at) + 1] >= 0xE0) return file.ptr + at;
  }
  return nullptr;
}

}  // namespace

void describeMp3(TBLOCK file, STR& shape) {
  shape.clear();
  const uint8_t* const frame = findFrame(file);
  if (!frame) return;
  const uint32_t version = frame[1] >> 3 & 3, layer = frame[1] >> 1 & 3;
  const bool hasOwnRates = version != kMpeg1 && layer == kLayer3;
  // Traced: the bytes FF FB 90 64 give MPEG1.0!Layer3!128!44100!JS
  // Stereo!None!Original!NonCopyright.
  const std::string fields[] = {kVersions[version],
                                kLayers[layer],
                                kBitRates[hasOwnRates ? 4 : layer][frame[2] >> 4],
                                std::to_string(kRates[version][frame[2] >> 2 & 3]),
                                kChannels[frame[3] >> 6],
                                kEmphases[frame[3] & 3],
                                frame[3] & 4 ? "Original" : "NonOriginal",
                                frame[3] & 8 ? "Copyright" : "NonCopyright"};
  for (const std::string& field : fields) {
    // The version is never empty, so this is false just for the first field. The empty bit rate of
    // a reserved layer leaves two '!' in a row.
    if (!shape.empty()) shape += '!';
    shape += field;
  }
}
