// TQXMSG: one message and everything that is known of it.
//
// One object serves one scan at a time and is reused: Init() binds it to a shared context and forgets the
// last message; load...() takes the next one in; stages turn it into facts, family by family (facts.h).
// Checks then read it as const. Under const only counters and remembered answers move.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "content/htmlcontext.h"
#include "content/textparse.h"
#include "dictionary/qxconfig.h"
#include "dictionary/tqxdico.h"
#include "message/evidence.h"
#include "message/facts.h"
#include "message/rules.h"
#include "mime/blockmsg.h"
#include "mime/receivedware.h"

struct TQXMSG {
  TQXMSG();
  virtual ~TQXMSG();
  TQXMSG(const TQXMSG&) = delete;
  TQXMSG& operator=(const TQXMSG&) = delete;

  // --- Life cycle (tqxmsg.cpp) ---

  // Binds the object for the next scan and clears all that is known of the last message. The patterns must
  // outlive the object, the configuration the scan.
  void Init(const REGEXPOOL* patterns, std::shared_ptr<const HSTUFF> index, const QxConfig* configuration,
            bool onlyHeader = false, int32_t level = 0);
  // Replaces the dictionary for this scan.
  void setDictionary(std::shared_ptr<const HSTUFF> index);
  void clear();
  void setProfileInfo(int32_t threshold, const char* profile);  // a threshold above 99 is taken
  void setParams(const char* text);
  void getQXVersion(STR& text) const;

  // --- Loading and parsing (load.cpp) ---

  // Takes a message. The bytes must outlive the scan; they aren't changed.
  void loadFromBlock(TBLOCK message);
  bool loadFromFile(const char* path);
  bool hasParam(const char* word) const;  // whether the host gave this parameter word
  std::optional<TBLOCK> paramValue(const char* key) const;  // of the first word that begins with "key="
  // Header, then body, each once.
  void parse();
  void parseHeader();  // parseheader.cpp
  void parseBody();    // parsebody.cpp

  // --- What is known of the message ---

  ScanSettings scan;
  InputFacts input;
  HostFacts host;
  BLOCKMSG msg;  // its header fields and parts
  HeaderFacts header;
  MailboxFacts mailboxes;
  RelayFacts relays;
  IdFacts ids;
  ShapeFacts shapes;
  THTMLCONTEXT htmlContext;
  TTEXTCONTEXT textContext;
  BodyFacts body;
  LinkFacts links;
  AttachmentFacts attachments;
  UnsubscribeFacts unsubscribes;
  MarkFacts marks;
  const STR& fingerprint() const;  // of the body
  // Whether a text is padded with random words to deceive statistics.
  bool bodyAntiBayes() const;
  bool subjectAntiBayes() const;

  // The values of a field for rules, by its number, are appended (fields.cpp); `name` is that of the header
  // that field 22 asks for.
  virtual void setRegexFields(int id, TBLOCK name, TBLOCKVECT& out) const;

  // --- The dictionary, and what it makes of the message ---

  const REGEXPOOL* pool = nullptr;
  const QxConfig* config = nullptr;
  mutable TQXDICO dico;
  STR dicoVersion;                       // "Version"
  const HSTUFF* contextIndex = nullptr;  // the dictionary of the shared context, if any
  Rules rules{*this};
  Evidence evidence;

  // --- Header fields by name (headerfields.cpp) ---

  bool readHeaderField(TBLOCK name, TBLOCK& value) const;  // the first; each hit raises hdrFieldCount
  bool readHeaderField(const char* name, TBLOCK& value) const {
    return readHeaderField(toBlock(name), value);
  }
  bool readLastHeaderField(const char* name, TBLOCK& value) const;
  bool readAllHeaderField(TBLOCK name, TBLOCKVECT& values) const;
  TBLOCK getHeaderFieldParam(const char* field, const char* param) const;

  // --- Stages, by their order (parseheader.cpp and parsebody.cpp run them) ---

  void buildParams();  // envelope.cpp: reads the host's parameters once, and the envelope from them
  void readParams();
  // Set one of the nine fields that come from outside the message's text, from values found in a list behind
  // a prefix, in the headers of these names, or behind "key=" in the cause of an earlier scan. What is set
  // already stays, unless `force`.
  void defineRegexFields(int id, const TBLOCKVECT& values, bool force);
  void defineRegexFieldsFromList(int id, const TBLOCKVECT& list, TBLOCK prefix, bool force);
  void defineRegexFieldsFromHeader(int id, TBLOCK names);
  void defineRegexFieldsFromSpamCause(int id, TBLOCK causeText, TBLOCK key);  // forces
  void buildProfils();  // profiles.cpp: the profile words, which end each part of the parse

  void readHeaderValues();
  void readMimeField(const char* name, TBLOCK& value, BLOCK& buffer);
  void readMimeFieldWithCharset(const char* name, TBLOCK& value, BLOCK& buffer, TCharset& charset);
  void readAllMimeHeaderField(const char* name, TBLOCKVECT& values, STRVECT& storage);
  void readSubjectField(TBLOCK& subject, BLOCK& buffer);
  static bool isSubjectTag(TBLOCK tag);  // subjecttag.cpp
  static bool checkEnclosedTag(TBLOCK& subject, char open, char close);
  void cleanSubjectTag(TBLOCK& subject);
  void defineFieldsFromHeaders();
  void noteHeaderLines();
  void parseReceivedFields();                            // relays.cpp
  TBLOCK relayShape(const BLOCKRECEIVED& record) const;  // worked out when first asked for
  void parseDates();
  void parseMailboxes();
  bool checkIdFromMTA();          // relays.cpp; may shorten hdrMessageId
  void buildHeaderAdn(STR& out);  // headershape.cpp
  char fieldLetter(TBLOCK name);  // of a header field; 0 for those that don't count
  void getTabAdn(STR& out);
  void buildRecipAdn();  // fieldshapes.cpp
  void readEarlierCauses();
  void sortHeaderShape();  // headershape.cpp
  void identifySender();
  void addCharsetToHdr();      // headershape.cpp; this and the next when the body is known
  void getDatesAdn(STR& out);  // dategaps.cpp
  // The shape of a text for a field, and its template for an Alpha field (fieldshapes.cpp).
  void getAdnFromBlock(int field, TBLOCK text, STR& out) const;
  void getAlphaFromBlock(int field, TBLOCK text, STR& out) const;

  struct DomainTable;  // URLs by registered domain, for sampling (domaintable.h)

  void readBodyText();  // bodytext.cpp
  bool removeAnswers(TBLOCK& text, int32_t& answerScore);

  void collectLinks();  // bodylinks.cpp
  void listContacts();
  void parseUrl(const TLINKVECT& list, DomainTable& domains, bool withShapes, bool anonymised);  // urls.cpp
  TBLOCK noteUrl(const TLINKITEM& link, bool withShapes);
  void getAdnFromUrl(const TBLOCKURL& url, STR& shape);
  TBLOCK extractUrlTld(TBLOCK text);
  void parseImg(const TIMGVECT& images, DomainTable& domains);

  void parseLines();  // bodylines.cpp
  void removeFooters();
  void noteOuterLines();
  void parseBodyTokens();

  void cutAntiVirusMarkup();  // bodystatistics.cpp
  void countCharZones();
  void joinTagParams();

  void parseAttachments();  // attachments.cpp
  void examineAttachment(BLOCKPART& part);
  void getMD5FromAttach(BLOCKPART& part, STR& out);

  void listUnsubscribes();  // unsubscribes.cpp
  void setTags();           // tags.cpp
  void getAdnCounts();
  void parseWords();  // senderechoes.cpp
  void writeLineLetters();
  void parseSender();

  void parseAttachedLinks(DomainTable& domains, bool anonymised);  // bodydomains.cpp
  void writeDomainPatterns();
  void listDomains();

 private:
  std::unique_ptr<RECEIVEDWARE> receivedWare_;
  // Letters by header names, as this dictionary has them; kept for the next messages.
  struct {
    std::shared_ptr<const HSTUFF> dictionary;
    std::map<std::string, char, std::less<>> letters;
  } fieldLetters_;
  mutable STR fingerprint_;
};

// "Ostrel ", with which the version text begins, and the form that the spam-cause coder gives it, by which
// the cause of an earlier scan is known.
extern const TBLOCK OstrelHeader;
extern const TBLOCK EncryptedOstrelHeader;
