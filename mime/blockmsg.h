// BLOCKMSG: a parsed message: its top part and all others, the main text and HTML parts, and the report of a
// bounce. Reused from message to message; clear() comes first.
#pragma once

#include <memory>
#include <vector>

#include "content/htmldocument.h"
#include "mime/blockdsn.h"
#include "mime/blockpart.h"

class BLOCKMSG : public BLOCKPART {
 public:
  BLOCKMSG();

  void clear();
  // parseHeader, then parsePart, each once, over the same text, which must outlive the message.
  void parseHeader(TBLOCK text);
  void parsePart();
  void parse(TBLOCK text);
  bool parseFromFile(const char* path);

  bool isMain(const BLOCKPART* part) const { return part == textPart || part == htmlPart; }
  TBLOCK getTextBlock() const;  // decoded; empty without such a part
  TBLOCK getHtmlBlock() const;
  // What the HTML, or so much of it as is given, consists of.
  std::vector<HtmlDocument> htmlDocuments(TBLOCK html) const;
  TBLOCK getHeaderBlock() const { return header; }

  // The main parts. Where mail programs show several texts one below the other, the first has them all.
  BLOCKPART* htmlPart = nullptr;
  BLOCKPART* textPart = nullptr;
  // Every part, children before their multipart; the message itself when it has no other.
  std::vector<BLOCKPART*> parts;
  std::vector<BLOCKPART*> attachments;  // attached and inline parts, last first
  std::vector<HtmlDocument> otherReadings;  // texts that only some mail programs show
  TBLOCK reportType;
  BLOCKDSN dsn;
  TBLOCKVECT mediaTypes;

 private:
  friend class BLOCKPART;
  void addPart(std::unique_ptr<BLOCKPART> part);
  void partLocate();
  static void join(const std::vector<BLOCKPART*>& texts, BLOCKPART& main, BLOCK& joined,
                   std::vector<HtmlDocument>* documents);
  void parseReport();

  std::vector<std::unique_ptr<BLOCKPART>> owned_;
  BLOCK rawMessage;  // of a file
  BLOCK joinedPages_, joinedTexts_;
  std::vector<HtmlDocument> documents_;  // in joinedPages_
};
