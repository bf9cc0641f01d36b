// TQXMSG: everything the engine learns about one message while it is loaded, parsed and judged.
//
// One object serves one scan at a time and is reused: Init() binds it to a shared context and forgets the
// last message; then load, parse() and check(). Rules see its members through setRegexFields(); the member
// comments give the field that exposes each. Views point into the message, its parsed parts or strings owned
// here, and last until the next Init(). Some that cost much and that only rules read are left out when
// no rule of the dictionary asks about their field (HSTUFF::asksAbout).
//
// Its functions are spread over files by subject; each group below names its file.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/htmlcontext.h"
#include "content/phones.h"
#include "content/textparse.h"
#include "core/block.h"
#include "core/charset.h"
#include "core/hashtab.h"
#include "core/str.h"
#include "core/strvect.h"
#include "core/tblockvect.h"
#include "dictionary/qxconfig.h"
#include "dictionary/tqexpr.h"
#include "dictionary/tqxdico.h"
#include "message/mimeoleid.h"
#include "message/rulefilter.h"
#include "mime/blockmsg.h"
#include "mime/mailbox.h"
#include "mime/maildate.h"
#include "mime/received.h"
#include "mime/receivedware.h"
#include "ostrel.h"
#include "regex/regexpool.h"

class KVData;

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
  void clearHeader();                                           // nothing unless it was parsed
  void clearBody();                                             // likewise
  void setProfileInfo(int32_t threshold, const char* profile);  // a threshold above 99 is taken
  void setParams(const char* text);
  void getQXVersion(STR& text) const;

  // --- Loading and parsing (load.cpp) ---

  // Takes a message. The bytes must outlive the scan; they aren't changed.
  void loadFromBlock(TBLOCK message, const char* mailbox, bool parseNow);
  bool loadFromFile(const char* path, const char* mailbox, bool parseNow);
  // Header, then body, each once; with filters the body is left out when the header decided already.
  void parse(bool withFilters);
  bool hasParam(const char* word) const;  // whether the host gave this parameter word

  // --- Verdict (verdict.cpp, filters.cpp) ---

  int32_t check(const QXGLOBALSETUP& global, const QXUSERSETUP& user, TBLOCK firstList, TBLOCK secondList,
                bool full, const char* mailbox);
  bool settled();  // whether the score is beyond all doubt; sets the status then
  void classify(const QXGLOBALSETUP& global, const QXUSERSETUP& user);
  bool checkEmbedded(const QXGLOBALSETUP& global, const QXUSERSETUP& user);
  int32_t checkSpam(const QXGLOBALSETUP& global, const QXUSERSETUP& user);
  void checkHeaderFilter();
  void checkBlack(const QXGLOBALSETUP& global, const QXUSERSETUP& user);
  void checkWhite();
  // Runs a filter of the table (filters.h); what its switch sections undo doesn't count. The change of the
  // score.
  int32_t checkFilter(int number, const QXGLOBALSETUP* global, const QXUSERSETUP* user, bool stop);
  // Whether the score ends the checks.
  bool bailedOut() const { return !fullCheck && score >= bailout; }

  // --- Scoring (scoring.cpp) ---

  int32_t addToSpamScore(int32_t points, const char* label, uint16_t count = 1);
  int32_t checkCond(int32_t cond, int32_t points, const char* label);
  bool checkCond(int32_t cond, int32_t points, const char* label, int32_t number);
  bool checkCond(int32_t cond, int32_t points, const char* label, const char* detail);
  bool checkCond(int32_t cond, int32_t points, const char* label, int32_t number, const char* text,
                 TBLOCK data);
  int32_t addSectionScore(const TQKSECTION* section, int32_t bonus, const char* suffix);

  // --- Rules (ruleeval.cpp) ---

  // Whether a rule line holds. It is evaluated once a message; ruleName views the dictionary.
  bool checkRule(const TQKSECTION& section, const TQKLINE& line, TBLOCK& ruleName);
  // Evaluates a rule; op joins it to the criterion evaluated last.
  bool checkRule(const TQEXPR* expr, char op = '|');

  bool checkCriterion(const TQEXPR& criterion, char op);
  bool mayOpen(const TQKSECTION* section) const;  // bounds sections that name each other

  // How a section is evaluated, and what it came to.
  struct RuleRun {
    int32_t points = 0;           // with those that it starts with
    int32_t limit = -1;           // of points, at which a match ends the run; -1 none
    bool scoring = false;         // adds each match to the message's score, under `label`
    STR* label = nullptr;         // the name of the last match replaces what follows its text
    TBLOCKVECT* names = nullptr;  // receives the names of the matches
  };
  // The number of rules that hold, with those of nested sections. Each gets `bonus` points more; with a
  // pattern only rules of such names count.
  int32_t checkRuleSection(const TQKSECTION* section, RuleRun& run, int32_t bonus = 0,
                           const TBLOCK* namePattern = nullptr);
  int32_t checkRuleSection(const SectionName& section, bool stopAtThreshold);  // scores
  // Whether a line of the section holds: how every switch of the engine is read.
  bool testRuleSection(const TQKSECTION* section, TBLOCK* ruleName = nullptr, int32_t* value = nullptr,
                       bool resetUseCounts = false);
  bool testRuleSection(const SectionName& section, TBLOCK* ruleName = nullptr, int32_t* value = nullptr,
                       bool resetUseCounts = false) {
    return testRuleSection(dico->sectionByName(section), ruleName, value, resetUseCounts);
  }
  // The name of the first rule that holds and has no negative points.
  int32_t matchRuleSection(const SectionName& section, STR& ruleName);
  void checkHeaderRegex(bool stopAtThreshold);
  bool checkRegex(bool stopAtThreshold);
  void buildProfils();

  // --- Keyword lists and word groups (wordgroups.cpp) ---

  // Scores the lines of a keyword section, or of the sections that a list names, that match words; the sum.
  int32_t checkKeywordBlockList(const char* section, const TBLOCKVECT& list, int32_t bonus, bool tipsOnly,
                                const char* suffix);
  // Only counts the matches, in the first maxWords words (0: all).
  int32_t findKeywords(const char* section, const TBLOCKVECT& list, uint32_t maxWords, bool tipsOnly);
  // Tries the groups that a section lists, and scores each that fires.
  bool checkWordGroups(const SectionName& listSection);

  // --- Fields (fields.cpp, envelope.cpp, fieldwriters.cpp) ---

  // Appends the values of a field, by its number; `header` is the name that field 22 asks for.
  virtual void setRegexFields(int id, TBLOCK header, TBLOCKVECT& out);
  // Set one of the nine fields that come from outside the message's text, from values found in a list behind
  // a prefix, in the headers of these names, or behind "key=" in the cause of an earlier scan. What is set
  // already stays, unless `force`.
  void defineRegexFields(int id, const TBLOCKVECT& values, bool force);
  void defineRegexFieldsFromList(int id, const TBLOCKVECT& list, TBLOCK prefix, bool force);
  void defineRegexFieldsFromHeader(int id, TBLOCK names);
  void defineRegexFieldsFromSpamCause(int id, TBLOCK causeText, TBLOCK key);  // forces
  void buildParams();  // reads the host's parameters once, and the envelope from them
  void readParams();
  // Write the values that the rules of a section matched, each behind the name of its rule.
  void writeRegexFieldsInline(const SectionName& section, STR& text);
  void writeRegexFields(const SectionName& section, KVData& writer);
  // Behind the text that `out` views, in a buffer of `size` bytes; a NUL follows.
  void writeRegexFields(const SectionName& section, TBLOCK& out, uint32_t size);

  // --- Header fields (headerfields.cpp) and subject tags (subjecttag.cpp) ---

  bool readHeaderField(TBLOCK name, TBLOCK& value);  // the first; each hit raises hdrFieldCount
  bool readHeaderField(const char* name, TBLOCK& value) { return readHeaderField(toBlock(name), value); }
  bool readLastHeaderField(const char* name, TBLOCK& value);
  bool readAllHeaderField(TBLOCK name, TBLOCKVECT& values);
  void readMimeField(const char* name, TBLOCK& value, BLOCK& buffer);
  void readMimeFieldWithCharset(const char* name, TBLOCK& value, BLOCK& buffer, TCharset& charset);
  void readAllMimeHeaderField(const char* name, TBLOCKVECT& values, STRVECT& storage);
  TBLOCK getHeaderFieldParam(const char* field, const char* param);
  static bool isSubjectTag(TBLOCK tag);
  static bool checkEnclosedTag(TBLOCK& subject, char open, char close);
  void cleanSubjectTag(TBLOCK& subject);

  // --- Header (parseheader.cpp, which runs the stages; all by their order in it) ---

  void parseHeader();
  void readHeaderValues();
  void readSubjectField(TBLOCK& subject, BLOCK& buffer);
  void defineFieldsFromHeaders();
  void noteHeaderLines();
  void parseReceivedFields();                      // relays.cpp
  TBLOCK relayShape(BLOCKRECEIVED& record) const;  // worked out when first asked for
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
  // The shape of a text for a field (fieldshapes.cpp); its template for an Alpha field (alphatemplate.cpp).
  void getAdnFromBlock(int field, TBLOCK text, STR& out);
  void getAlphaFromBlock(int field, TBLOCK text, STR& out);

  // --- Body (parsebody.cpp, which runs the stages; the others by their order in it) ---

  void parseBody();
  const STR& fingerprint();  // of the body, worked out when first asked for
  struct DomainTable;        // URLs by registered domain, for sampling (domaintable.h)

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
  void getAdnFromAttach(BLOCKPART& part, STR& out);  // attachmentshapes.cpp

  void listUnsubscribes();  // unsubscribes.cpp
  void setTags();           // tags.cpp
  void getAdnCounts();
  void parseWords();  // senderechoes.cpp
  void writeLineLetters();
  void parseSender();

  void parseAttachedLinks(DomainTable& domains, bool anonymised);  // bodydomains.cpp
  void writeDomainPatterns();
  void listDomains();

  // --- Checks of lists and header fields (clientlists.cpp, callerlists.cpp, headerscore.cpp) ---

  void checkBlackAndWhite();
  int32_t listFilter(TBLOCK list);  // applies a caller's list; the score
  bool _fromFilter(TBLOCK entry, int32_t points);
  bool _mbFilter(TBLOCK entry, const TMAILBOX& mailbox, int32_t points, const char* name);
  bool _ccFilter(TBLOCK entry, int32_t points);
  bool _checkValidSender() const;  // false when each sender's address has the recipient's in it
  // Points of the lines "field=pattern" that fit the header of a part; null: the message's own.
  int32_t getHeaderScore(const SectionName& section, const BLOCKPART* part);
  bool checkHeaderFields(const char* section, const BLOCKPART* part);
  void checkSpamHdr();
  void checkHeader();

  // --- Verdicts beside the score ---

  bool checkMailboxLists(const char* mailbox);  // whether the recipient's own lists have the sender
  bool checkVirus(const QXGLOBALSETUP& global, const QXUSERSETUP& user);
  bool checkNotification(const QXGLOBALSETUP& global, const QXUSERSETUP& user);
  bool checkTransactional(const QXGLOBALSETUP& global, const QXUSERSETUP& user);
  bool checkCommunity(const QXGLOBALSETUP& global, const QXUSERSETUP& user);
  int32_t checkCommercial(const QXGLOBALSETUP& global,
                          const QXUSERSETUP& user);                             // the status; 0: not enabled
  int32_t checkSuspect(const QXGLOBALSETUP& global, const QXUSERSETUP& user);   // likewise
  int32_t checkSpamType(const QXGLOBALSETUP& global, const QXUSERSETUP& user);  // likewise

  // --- White checks ---

  bool checkWhiteRecip();
  void checkEmails(bool white);
  bool checkMailingList();  // whether it comes from one; scores nothing
  void checkHtmlMeta(const SectionName& section, bool silent);
  bool checkAttach();
  int32_t checkResit();

  // ===== Message and parse =====
  BLOCK msgBuffer;  // bytes of a message that was read from a file or rewritten
  BLOCKMSG msg;

  // ===== Scan flags and bindings =====
  bool headerOnly = false;
  int32_t bodyAntiBayes = 0, subjectAntiBayes = 0;
  bool messageCut = false;  // analysed is shorter than source
  bool fullCheck = false;
  bool headerFilterDone = false;
  bool pdfEnabled = false, officeEnabled = false, lshEnabled = false;  // set by the scan driver after Init
  int32_t bailout = 300;                                               // score at which the checks stop
  int32_t embedLevel = 0;
  int32_t bodyAntiBayesState = 0, subjectAntiBayesState = 0;
  int32_t notificationHint = 0;
  uint32_t* embeddedScans = nullptr;  // budget that a message shares with those inside it
  const REGEXPOOL* pool = nullptr;
  const QxConfig* config = nullptr;

  // ===== Texts and values of the scan =====
  STR params;       // the host's parameter text
  STR paramsExtra;  // a line derived from it
  STR profiles;     // profile words, joined by commas
  STR fileName;
  STR clusterSize;                       // "ClusterSize"
  STR dicoVersion;                       // "Version"
  const HSTUFF* contextIndex = nullptr;  // the dictionary of the shared context, if any
  BLOCK paramBuffer;
  TBLOCK source;  // the whole message, "Source"
  TBLOCK paramText;
  TBLOCK analysed;    // its header and so much of its body as is looked at
  TBLOCKVECT param;   // "Param"
  TBLOCKVECT profil;  // "Profil"

  // ===== Rule evaluation =====
  TBLOCKVECT regexFieldValues;        // that the criterion evaluated last matched
  const TQEXPR* ruleState = nullptr;  // that criterion, if it asked about one field
  RuleFilter ruleFilter;
  std::vector<const TQKSECTION*> openSections;  // those being evaluated, each within the one before
  TBLOCKVECT ruleValues;                        // scratch
  STR ruleText;                                 // scratch

  // ===== Verdict =====
  STR virusName;
  TQXDICO dico;
  int32_t score = 0;
  int32_t spamState = QX_CLEAN;  // "SpamState"
  BLOCK cause;                   // "SpamCause": entries joined by ';'
  BLOCK causeSaved;
  char spamStateText[12] = {};
  char scoreText[36] = {};  // "Score"
  bool subtotalSelect = false;
  int32_t subtotalA = 0, subtotalB = 0;  // points scored while subtotalSelect is set, and the others

  // ===== Header =====
  BLOCKDATE rcvdTopDate, rcvdFirstValidDate, hdrDateParsed, rcvdDate;
  std::deque<BLOCKRECEIVED> received;                                  // the last header line first
  BLOCKRECEIVED *rcvdTop = nullptr, *labo = nullptr, *rcvd = nullptr;  // of `received`; "Labo", "Rcvd"
  bool headerParsed = false;
  bool idFromMta = false;
  int32_t hdrFieldCount = 0;  // header fields found; 0 after parsing: this is no mail
  int32_t recipFlags = 0;
  int32_t mailingListScore = 0;
  std::deque<TMIMEOLEID> dateList;  // content ids with time stamps
  std::unique_ptr<RECEIVEDWARE> receivedWare;

  // Letters by header names, as this dictionary has them; kept for the next messages.
  struct {
    std::shared_ptr<const HSTUFF> dictionary;
    std::map<std::string, char, std::less<>> letters;
  } fieldLetters;
  STR hdr, rawHdr, sortHdr;  // header shape: "Hdr", "RawHdr", "SortHdr"
  STR adnTab, adnThid, adnById, adnBound, adnId, adnRecip, adnRcvdFrom, adnRcvdBy, adnRcvdWith, adnSubject;
  STR alphaAlias, alphaSubject, fromUserId, senderPattern;
  STR recipientBase64;
  BLOCK fromDecoded, toDecoded, ccDecoded, bccDecoded, subjectDecoded, replyToDecoded, returnPathDecoded,
      senderDecoded, mailerDecoded;
  STRVECT headerSpamCause;  // "HeaderSpamCause": causes of earlier scans
  STRVECT ipv6Texts;
  STRVECT toUserId, wordGroup;

  TBLOCK hdrFor, hdrFrom, hdrTo, hdrCc, hdrBcc, hdrSubject, hdrReplyTo, hdrReturnPath, hdrMailer,
      hdrMessageId, hdrSender, hdrDate, hdrContentType, hdrBoundary, hdrThreadIndex, hdrUserAgent, hdrMimeOle,
      hdrMsMailPriority;
  TBLOCK originIp;
  TBLOCK smtpIp, smtpHelo, smtpFrom, smtpAuthUser;  // envelope
  TBLOCKVECT emails, ip, smtpTo, receivedValues;    // "Emails", "Ip", "SmtpTo", "Received"
  TCharset fieldCharset, subjectCharset, fromCharset;
  mailtime_t receivedTime = 0;
  TMAILBOX fromMailbox, replyToMailbox, returnPathMailbox, senderMailbox, firstRecipient;
  TMAILBOXVECT recipients;
  TMIMEOLEBOUND mimeOleBound;
  TMIMEOLEID inReplyToId, messageIdValue;
  TTHREADINDEX threadIndex;

  // ===== Body =====
  bool bodyParsed = false;
  bool answersRemoved = false;
  bool isHtml = false;
  bool emptyBody = false;     // no text, no HTML and no other part
  int32_t receivedCount = 0;  // Received fields
  STRVECT domain, imgDomain, attachDomain;
  HASHTAB cid;
  int32_t bodyCounter = 0;  // attachments that aren't images
  int32_t footersRemoved = 0;
  int32_t linkCounter = 0;  // web links that aren't nested
  int32_t htmlCounter = 0;
  int32_t lineCount = 0;
  int32_t answerPos = 0;  // score of the answers found
  int32_t highCharCount = 0;
  PHONELIST phones;

  STR adnParts, adnText, tags, adnCharCounts, counts, adnDates, adnFrom, adnHtml, adnLines, bodyScratch,
      adnSize, adnTagParam, charCounts, domainPattern, firstLineText, lastLineText, imgSize, imgWeight,
      prevLineText, lineWords, linkTags, loSeHa, qxPattern;
  STRVECT bodyBuffer;  // decoded List-Unsubscribe values
  STRVECT tokens, adnCid, adnAttach, adnFilename, adnUrl2, adnUrl, alphaFilename, answerSep, attachEmailTexts,
      attachEmailDomain, attachHash, attachUrl, emailDomain, imgLink, imgScratch, msofMacro, protoDomain,
      urlScratch, attachText;
  TBLOCK content, firstLine, lastLine, prevLine;
  TBLOCKVECT attachEmail, lines, words, subjectWords, aliasWords, imgEx, urlEx, sender, tld, unsubDomain,
      unsubText, unsub, unsubHeaderUrl, unsubEmail;
  TBLOCKVECT qxgniUrl, qxgniImg;
  TCharset textCharset;
  THTMLCONTEXT htmlContext;
  TTEXTCONTEXT textContext;
  TLINKVECT links;                  // links outside both contexts
  TLINKVECT* linksInUse = nullptr;  // the list that the link checks read
  TMAILBOXVECT attachMailboxes, emailMailboxes;
};

// "Ostrel ", with which the version text begins, and the form that the spam-cause coder gives it, by which
// the cause of an earlier scan is known.
extern const TBLOCK OstrelHeader;
extern const TBLOCK EncryptedOstrelHeader;
