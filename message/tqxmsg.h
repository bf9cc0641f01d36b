// TQXMSG: one message and everything that is known of it.
//
// One object serves one scan at a time and is reused: Init() binds it to a shared context and forgets the
// last message; load...() takes the next one in; stages (stages.h) turn it into facts, family by family.
// Checks then read it as const. Under const only counters and remembered answers move.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "content/htmlcontext.h"
#include "content/textparse.h"
#include "core/lasting.h"
#include "core/lazy.h"
#include "core/secrethash.h"
#include "dictionary/keywordsearch.h"
#include "dictionary/qxconfig.h"
#include "message/evidence.h"
#include "message/facts.h"
#include "message/rules.h"
#include "mime/blockmsg.h"
#include "mime/receivedware.h"

struct TQXMSG : FactsOfHeader {
  TQXMSG();
  virtual ~TQXMSG();
  TQXMSG(const TQXMSG&) = delete;
  TQXMSG& operator=(const TQXMSG&) = delete;

  // Binds the object for the next scan and clears all that is known of the last message. The patterns must
  // outlive the object, the configuration the scan.
  void Init(const REGEXPOOL* patterns, std::shared_ptr<const HSTUFF> index, const QxConfig* configuration);
  // Replaces the dictionary for this scan.
  void setDictionary(std::shared_ptr<const HSTUFF> index);
  void clear();
  void setProfileInfo(int32_t threshold, const char* profile);  // a threshold above 99 is taken
  void setParams(const char* text);
  void getQXVersion(STR& text) const;

  // Takes a message. The bytes must outlive the scan; they aren't changed.
  void loadFromBlock(TBLOCK message);
  bool loadFromFile(const char* path);
  // Takes other texts of a message, with all that is known of its header. It must last.
  void loadReading(const TQXMSG& message, const ShownTexts& texts);
  // Header, then body, each once.
  void parse();
  void parseHeader();
  void parseBody();
  // Ends each part of the parse: forgets the facts on demand, since others have changed, and finds the
  // profile words. Rules may ask from here on, and what they ask about must stay.
  void settleFacts();

  // --- What is known of the message ---

  ScanSettings scan;
  InputFacts input;
  BLOCKMSG msg;  // its header fields and parts
  HeaderTexts headerTexts;
  THTMLCONTEXT htmlContext;
  TTEXTCONTEXT textContext;
  BodyFacts body;
  LinkFacts links;
  AttachmentFacts attachments;
  MarkFacts marks;

  // The body adds to what the header tells.
  const TBLOCKVECT& emails() const { return body.parsed ? links.emails : mailboxes.emails; }
  const STR& hdr() const { return body.parsed ? marks.hdr : shapes.hdr; }

  // Worked out when first asked for (ondemand.cpp).
  const STR& sortHdr() const;        // "Hdr" whatever the order of the fields
  const HtmlPatterns& html() const;  // "Html", "Table"
  const STR& adnHtml() const;
  const STRVECT& tagParams() const;
  const STR& adnTagParam() const;
  const STR& adnText() const;
  const STR& adnLines() const;
  const STR& alphaAlias() const;
  const STR& fingerprint() const;          // of the body, "LoSeHa"
  const TBLOCKVECT& hiddenTexts() const;   // invisible ones that say what readers don't see elsewhere
  const TBLOCKVECT& senderEchoes() const;  // pieces of the sender's name that stand elsewhere too, "Sender"
  const RareShapes& rareShapes() const;
  const STRVECT& attachHashes() const;  // digests of attached files, "AttachHash"
  const UrlFacts& urls() const;
  const UnsubscribeFacts& unsubscribes() const;
  const SampleFacts& samples() const;
  // Words for searches, which remember what they learn of those of the text, subject and sender's name.
  const SearchedWords& searched(const TBLOCKVECT& words) const;
  bool bodyAntiBayes() const;  // whether it is padded with random words, to deceive statistics
  bool subjectAntiBayes() const;

  // Header fields by name (headerfields.cpp).
  bool readHeaderField(TBLOCK name, TBLOCK& value) const;  // the first
  bool readHeaderField(const char* name, TBLOCK& value) const {
    return readHeaderField(toBlock(name), value);
  }
  bool readLastHeaderField(const char* name, TBLOCK& value) const;
  bool readAllHeaderField(TBLOCK name, TBLOCKVECT& values) const;
  void readMimeField(const char* name, TBLOCK& value, BLOCK& buffer, TCharset& charset) const;  // decoded
  void readAllMimeFields(const char* name, TBLOCKVECT& values, STRVECT& storage, TCharset& charset) const;
  bool hasParam(const char* word) const;                    // whether the host gave this parameter word
  std::optional<TBLOCK> paramValue(const char* key) const;  // of the first word that begins with "key="

  // Appends the values of a field for rules, by its number (fields.cpp); `name` is that of the header that
  // field 22 asks for.
  virtual void setRegexFields(int id, TBLOCK name, TBLOCKVECT& out) const;
  // What a field of the text would have besides, were all seen that perhaps nobody sees.
  void addUnsureValues(int id, TBLOCKVECT& out) const;
  // The shape of a text for a field, and its template for an Alpha field (fieldshapes.cpp).
  void getAdnFromBlock(int field, TBLOCK text, STR& out) const;
  void getAlphaFromBlock(int field, TBLOCK text, STR& out) const;
  TBLOCK relayShape(const BLOCKRECEIVED& record) const;  // relays.cpp
  // The addresses that surely handed the message in: anyone can write older Received lines (relays.cpp).
  TBLOCKVECT deliverers() const;
  TBLOCKVECT allClients() const;  // and whoever else may have sent it: nobody forges himself a black address
  char fieldLetter(TBLOCK name) const;  // of a header field, 0 for those that don't count (headershape.cpp)

  // --- The dictionary, and what it makes of the message ---

  const REGEXPOOL* pool = nullptr;
  const QxConfig* config = nullptr;
  // Its counters are shared, since those of a search alone would cost too much: who searches a section clears
  // them first.
  mutable TQXDICO dico;
  STR dicoVersion;                       // "Version"
  const HSTUFF* contextIndex = nullptr;  // the dictionary of the shared context, if any
  Rules rules{*this};
  Evidence evidence;

  // Takes what other programs show of the message; kept for the next ones, as to make one costs much.
  mutable std::unique_ptr<TQXMSG> reading;

 private:
  struct OnDemand {
    Lazy<HtmlPatterns> html;
    Lazy<STRVECT> tagParams, attachHashes;
    Lazy<STR> sortHdr, adnHtml, adnTagParam, adnText, adnLines, alphaAlias, fingerprint;
    Lazy<TBLOCKVECT> hiddenTexts, senderEchoes;
    Lazy<RareShapes> rareShapes;
    Lazy<UrlFacts> urls;
    Lazy<UnsubscribeFacts> unsubscribes;
    Lazy<SampleFacts> samples;
    std::array<std::unique_ptr<SearchedWords>, 5> searched;  // the last one is that of other words
  };
  // Forgotten as a whole. Often nobody has asked.
  OnDemand& onDemand() const { return onDemand_ ? *onDemand_ : onDemand_.emplace(); }
  mutable std::optional<OnDemand> onDemand_;

  std::unique_ptr<RECEIVEDWARE> receivedWare_;
  // Letters by header names, as this dictionary has them; kept for the next messages.
  struct FieldLetters {
    std::shared_ptr<const HSTUFF> dictionary;
    std::unordered_map<std::string, char, SecretHash, std::equal_to<>> letters;
  };
  mutable FieldLetters fieldLetters_;

  const LastingReader reader_;

  // Buffers keep their memory for the next message, and each hostile one makes others of them large. So after
  // so many bytes of messages all members are moved out and freed, whatever they are; clear() must follow.
  static constexpr uint64_t kMostTaken = 2 << 20;
  uint64_t bytesTaken_ = 0;
  void freeMemory();
  TQXMSG(TQXMSG&&) = default;
};

// "Ostrel ", with which the version text begins, and the form that the spam-cause coder gives it, by which
// the cause of an earlier scan is known.
extern const TBLOCK OstrelHeader;
extern const TBLOCK EncryptedOstrelHeader;
