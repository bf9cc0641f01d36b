// ScanLimits: how much of a message its facts and checks look at. What reads one format, such as HTML or PDF,
// and what searches for patterns have bounds of their own beside their code.
#pragma once

#include <cstdint>

struct ScanLimits {
  static constexpr uint32_t analysedBody =
      1048576;  // bytes behind the header, unless the host says otherwise
  static constexpr uint32_t headerSearch = 1048576;  // bytes in which the end of the header is looked for
  static constexpr uint32_t sectionDepth = 16;       // sections that name each other
  static constexpr uint32_t embedDepth = 3;          // messages within messages
  static constexpr uint32_t otherTexts = 1835008;    // price of all that is judged besides the main text
  static constexpr uint32_t otherSenders = 100;      // that From names and lists are asked for
  static constexpr uint32_t innerLetters = 1000;     // within a message whose texts are read
  static constexpr uint32_t innerText = 16;          // times its length that may be copied to read them,
  static constexpr uint32_t innerLength = 65536;     // as if it had at least this many bytes
  static constexpr uint32_t addressLength = 320;     // of addresses and names that are looked for in texts
  static constexpr uint32_t messageId = 1024;        // bytes of a Message-ID or boundary that may hold an id
  static constexpr uint32_t linkedFile = 1024;       // of a link's file name that each image in it tells
  static constexpr uint32_t nameWords = 100;         // of a display name, compared with the address
  static constexpr uint32_t senderEchoes = 65536;    // bytes of a display name's pieces that are listed
  static constexpr uint32_t patternWords = 256;      // words of an address text that later ones may repeat
  static constexpr uint32_t subjectTag = 1024;       // bytes of a filter's verdict before a subject
  static constexpr uint32_t templateText = 65536;    // bytes of a subject, name or file name
  static constexpr uint32_t markupPasses = 100;      // of cutting what virus scanners add to tags
  static constexpr uint32_t earlierCauses = 16;      // cause headers of earlier scans that are read back
};
