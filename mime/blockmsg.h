// BLOCKMSG: a parsed message: its top part and all others, the main text and HTML parts, and the report of a
// bounce. Reused from message to message; clear() comes first.
#pragma once

#include <memory>
#include <vector>

#include "content/htmldocument.h"
#include "mime/blockdsn.h"
#include "mime/blockpart.h"
#include "mime/innerletters.h"

// Texts that a mail program shows one below the other.
struct ShownTexts {
  std::vector<BLOCKPART*> parts;
  BLOCK joined{0, 0};
  std::vector<HtmlDocument> documents;                     // in `joined`
  enum Kind { ownTexts, files, letters } kind = ownTexts;  // files and messages are somebody else's, perhaps
};

class BLOCKMSG : public BLOCKPART {
 public:
  BLOCKMSG();
  // Only takes the memory, to free it, since parts know their message. clear() the other one then.
  BLOCKMSG(BLOCKMSG&&) = default;

  void clear();
  // parseHeader, then parsePart, each once, over the same text, which must outlive the message.
  void parseHeader(TBLOCK text);
  void parsePart();
  void parse(TBLOCK text);
  bool parseFromFile(const char* path);  // for other programs
  // In place of parse: the message has the header of another one and some of its texts, which must last.
  void takeTexts(const BLOCKMSG& from, const ShownTexts& texts);
  // Notes that other programs show these texts, as they are now.
  void addReading(const std::vector<BLOCKPART*>& texts, ShownTexts::Kind kind = ShownTexts::ownTexts);
  // The same for texts that are written anew, in place of those of a part.
  void addReading(BLOCKPART& part, const std::vector<HtmlDocument>& documents);
  // Reads the parts of a message inside another one, but chooses no main ones. Keeps the buffer, which may
  // hold the text.
  void parseInner(TBLOCK text, BLOCK&& buffer);

  bool isMain(const BLOCKPART* part) const { return part == textPart || part == htmlPart; }
  TBLOCK getTextBlock() const;  // decoded; empty without such a part
  TBLOCK getHtmlBlock() const;
  // What the HTML, or so much of it as is given, consists of.
  std::vector<HtmlDocument> htmlDocuments(TBLOCK html) const;
  TBLOCK getHeaderBlock() const { return header; }  // for other programs

  // The main parts. Where mail programs show several texts one below the other, the first has them all.
  BLOCKPART* htmlPart = nullptr;
  BLOCKPART* textPart = nullptr;
  // Every part, children before their multipart; the message itself when it has no other. Behind them the
  // files in signed ones.
  std::vector<BLOCKPART*> parts;
  std::vector<BLOCKPART*> attachments;  // attached and inline parts, last first
  // What other programs show besides the main text, or in place of it.
  std::vector<ShownTexts> otherReadings;
  TBLOCK reportType;
  BLOCKDSN dsn;
  TBLOCKVECT mediaTypes;

 private:
  friend class BLOCKPART;
  void addPart(std::unique_ptr<BLOCKPART> part);
  void partLocate();
  void findOtherReadings();
  void addSignedParts();
  static void join(const std::vector<BLOCKPART*>& texts, BLOCK& joined, std::vector<HtmlDocument>* documents);
  static void showIn(BLOCKPART& main, const std::vector<BLOCKPART*>& texts, BLOCK& joined,
                     std::vector<HtmlDocument>* documents);
  void parseReport();

  std::vector<std::unique_ptr<BLOCKPART>> owned_;
  BLOCK rawMessage;           // of a file
  uint32_t headerFlags_ = 0;  // those that its header alone set
  BLOCK joinedPages_, joinedTexts_;
  std::vector<HtmlDocument> documents_;  // of the main page, when it has several
  InnerLetters innerLetters_;
};
