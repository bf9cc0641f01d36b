// The patterns by which the analyser reads a document. No grammar stands behind them: every keyword, number,
// name and reference is what one of these matches. The regular-expression engine searches for few of them.
// Keys, such as "/Type\s*", are looked for by find_token (pdf/values.h), and those marked * by code that
// knows what they match: both are many times faster.
#pragma once

#include "toolkit/pattern.h"

// The places of the patterns in their table.
enum class PdfPattern : uint32_t {
  documentHeader,
  documentEof,       // *
  trailerStart,      // *
  trailerXref,       // *
  trailerEof,        // *
  xrefStart,         // *
  xrefSection,       // *
  xrefObject,        // *
  objectBegin,       // *
  objectEnd,         // *
  dictBegin,         // *
  dictEnd,           // *
  streamBegin,       // *
  streamEnd,         // *
  stringStart,       // *
  linearizedOption,  // *
  email,             // *
  CVE_2007_5020,     // *
  CVE_2007_5659,
  CVE_2008_2992,
  CVE_2009_0927,
  CVE_2009_1492,
  CVE_2009_1493,
  CVE_2009_3459,
  CVE_2009_4324,
  CVE_2010_0188,
  CVE_2010_4091,
  CVE_2013_0640,
  CVE_2013_3346,
  CVE_2017_10951_launchURL,
  CVE_2017_10951_gotoURL,
  CVE_2017_10952,
  beginningOfJavascriptScript,  // *
  endOfJavascriptScript,        // *
  objstmInfo,                   // *
  rawObjectTypeMain,            // *
  rawObjectTypeSecondary,       // *
  rawInteger,                   // *
  startsWithRawInteger,         // *
  rawSignedInteger,             // *
  objectReference,
  startsWithObjectReference,      // *
  rawArray,                       // *
  rawStringBegin,                 // *
  rawFilterName,                  // *
  rawVersion,                     // *
  onlyPrintableHexEncodedString,  // *
  hexEncodedString,               // *
  typeToken,
  countToken,
  filterToken,
  uriToken,
  jsToken,
  lengthToken,
  nToken,
  firstToken,
  versionToken,
  tokenRequirements,  // *
  indexToken,
  wToken,
  sizeToken,
  decodeParmsOption,  // *
  subtypeToken,
  rawObjectSubtype,  // *
  widthToken,
  heightToken,
  algorithmUsedForEncryption,  // "/V"
  revisionOfSecurityHandler,   // * "/R"
  usersAccessPermissions,      // * "/P"
  ownerPassword,               // *
  userPassword,                // *
  tokenIdentifierOfFile,       // *
  dataOfString,                // *
  javascriptVariableSubject,   // *
  subjectToken,
  javascriptVariableRawvalue,  // *
  encryptToken,
  efToken,
  fToken,
  javascriptVariableGetannots,  // *
  annotsToken,
  subjToken,
  autoActionDictBegin,
  openOrCloseDictBegin,
  windowsSmbServer,
  tokenSAction,
  tokenFAction,
  tokenGotoeOrGotor,  // *
  rawUriStart,        // *
  pToken,
  openactionToken,
  launchToken,
  newWindowTrueToken,
  bitsPerComponentToken,
  interpolateToken,
  creatorToken,
  creationDateToken,
  modDateToken,
  producerToken,
  keywordsToken,
  infoToken,
  titleToken,
  authorToken,
  tokenKids,
  tokenContents,
  tokenResources,
  tokenFont,
};
inline constexpr size_t kPdfPatterns = 107;

// Compiled at the first call; all of them are ready when pdf_parser_init succeeds.
const PatternTable& pdf_patterns();
inline const Pattern& pdf_regexp_get(PdfPattern pattern) {
  return pdf_patterns()[static_cast<size_t>(pattern)];
}

// The key that a pattern such as "/Type\s*" stands for, and whether white space has to follow it.
struct PdfKey {
  std::string_view name;
  bool spaced;
};
PdfKey pdf_key(PdfPattern pattern);
