// BLOCKPART: one part of a MIME message: its header fields, what its content claims and seems to be, and its
// body, decoded once on demand.
#pragma once

#include <cstdint>
#include <vector>

#include "core/block.h"
#include "core/charset.h"
#include "core/str.h"
#include "core/tblock.h"
#include "core/tblockvect.h"
#include "mime/fieldlines.h"
#include "toolkit/filekind.h"

class BLOCKMSG;
class FieldParams;

// BLOCKPART::flags. Those marked (message) are set on the message's own top part.
enum PartFlag : uint32_t {
  pfAttachment = 0x1,
  pfRelatedChild = 0x2,  // a multipart/related with a child that isn't multipart
  pfInline = 0x4,
  pfEpilogue = 0x10,
  pfDsn = 0x20,  // (message) holds a parsed delivery-status report
  pfHeaderAnomaly = 0x40,
  pfLongLastPart = 0x80,  // (message)
  pfDecoded = 0x100,
  pfParsed = 0x200,
  pfOddStructure = 0x400,  // (message) a long epilogue, or alternative within alternative
  pfBase64 = 0x800,
  pfNoEmptyLine = 0x1000,    // (message)
  pfMultipartText = 0x2000,  // (message)
  pfUnquotedName = 0x4000,   // (message)
  pfUuencoded = 0x8000,      // the body is a uuencoded file
  pfKnownFile = 0x10000,     // its first bytes tell what file it is
  pfPartedWords = 0x20000,   // lines may end within words, behind a blank
  pfRead = 0x40000,          // belongs to the main text or to another reading of the message
  pfManyParts = 0x80000,     // (message) more than are read one by one
  pfForeignFile = 0x100000,  // a text in another script that is sent as a file
};

enum PartContent : int32_t {
  pcNone = -1,
  pcText = 0,
  pcMultipart = 1,
  pcImage = 2,
  pcApplication = 3,
  pcMessage = 4,
  pcAudio = 5,
  pcOther = 6,
};

enum MultipartType : int32_t {
  mtNone = -2,
  mtOther = -1,
  mtMixed = 0,
  mtRelated = 1,
  mtAlternative = 2,
  mtReport = 3,
  mtAppledouble = 4
};

// What a part's header says and its content seems to be. The views point into the message's text or into the
// part's own buffers.
struct PartFields {
  int32_t fileKind = fkNone;
  uint32_t flags = 0;
  TBLOCK partText, header;
  TBLOCK body;
  uint32_t bodyLength = 0;  // before any decoding or cut
  bool truncated = false;
  TBLOCK contentType, contentDisposition, contentTransferEncoding, contentLocation, contentId;
  TBLOCK encoding;  // the name in contentTransferEncoding
  int32_t contentKind = pcNone;
  TBLOCK nameParam, filenameParam, boundary, start, mimeType, multipartSubtype, dispositionType;
  TCharset charset;
  char imageKind = 0;  // 'G', 'J', 'P' or 0
  int32_t multipartType = mtNone;
  TBLOCK fileName, extension;
  uint32_t imageWidth = 0, imageHeight = 0;
};

// Bytes but CRs that are read of a text or an unknown file.
inline constexpr uint32_t kMaxText = 102400;
inline constexpr uint32_t kMaxParts = 5000;  // of a message; what follows is one more

class BLOCKPART : public PartFields {
 public:
  explicit BLOCKPART(BLOCKPART* parentPart = nullptr);
  BLOCKPART(const BLOCKPART&) = delete;
  BLOCKPART& operator=(const BLOCKPART&) = delete;
  virtual ~BLOCKPART() = default;

  void clear();  // as new, but for message and parent

  // Header access, over the unfolded lines. Of several lines of one name the first counts.
  int32_t headerFieldIndex(TBLOCK name, TBLOCK& value) const;  // -1, value untouched, when absent
  TBLOCK findHeaderValue(const char* name) const;
  void findHeaderValues(TBLOCK name, TBLOCKVECT& out) const;  // "All": every line whole

  // Whether it is a file beside other parts, whatever programs show of it.
  bool isFile() const {
    return flags & pfAttachment || (!fileName.empty() && parent && parent->multipartType == mtMixed);
  }

  void parse(TBLOCK text);
  void parseHeader(TBLOCK text);
  void parsePart();
  // The body with its transfer encoding and charset undone, in a copy that lasts until clear(). A second call
  // costs nothing. A multipart's body stays as it is, in the message's text.
  TBLOCK decodeContent();
  // The same to be rewritten; none where it is no copy, as in a multipart.
  WBLOCK writableContent();
  // The body with its transfer encoding alone undone, in `decoded` if it has one.
  TBLOCK rawContent(BLOCK& decoded) const;
  // Takes several texts for the decoded body; they must last.
  void setContent(BLOCK& texts);

  // Each lists the members of one kind of archive in archiveListing and memberExtensions; a part that holds
  // anything else stays as it is.
  void parseZipPart();
  bool parseRarPart();
  void parseTarPart();
  void parse7ZipPart();

  BLOCKMSG* message = nullptr;  // the message that owns the part; a message points to itself
  BLOCKPART* parent = nullptr;
  std::vector<BLOCKPART*> children;  // of a multipart
  BLOCKPART* root = nullptr;         // of parts related to each other, the one that is shown
  FieldLines headerLines;
  STR archiveListing;
  TBLOCKVECT memberExtensions;

 protected:
  BLOCKPART(BLOCKPART&&) = default;  // see BLOCKMSG
  static TBLOCK trimPart(TBLOCK& text);
  static int32_t parseContentType(TBLOCK type);
  // Whether text begins with a uuencoded file; `name` receives its name.
  static bool _checkUUencoded(TBLOCK text, TBLOCK& name);

 private:
  TBLOCK contentField(const char* name) const;
  void parseHeaderFields();
  void parseTypeParams();
  void parseDispositionParams();
  TBLOCK readName(FieldParams& params, const char* name);
  void parseMultiPart();
  void parseMultiPartType();
  void addChild(TBLOCK text, int delimiter);
  void findFileName();
  void addUuencodedFiles();
  void findExtension();
  bool isBase64() const;
  void sniffBase64();
  void sniffDecoded();
  void undoEncoding(WBLOCK& text) const;  // in place
  WBLOCK writableBody();
  void cutBody();
  // `flagged`: the members' names begin with a flag.
  void listMembers(char mark, const std::vector<STR>& members, size_t listed, bool flagged);

  BLOCK headerCopy{0, 0};   // unfolded in place
  BLOCK decodedCopy{0, 0};  // decoded in place
  BLOCK* content = &decodedCopy;
  BLOCK typeParams{0, 0}, dispositionParams{0, 0}, fileNameBuffer{0, 0};
  STR moreExtensions;  // of members that archiveListing has no room for
  uint32_t depth = 0;  // of nested multiparts
};
