// The facts of one message, in families by what they tell. A family is renewed by value, `header = {}`, so no
// member is listed anywhere to be reset. The names in quotes are the fields by which rules ask for a fact, a
// text or a list of texts. For them an empty STR is no value, an empty TBLOCK is one unless it is null.
//
// Views point into the message, its parsed parts or strings owned here, and last until the next message.
#pragma once

#include <algorithm>
#include <deque>

#include "content/linklist.h"
#include "content/phones.h"
#include "core/block.h"
#include "core/charset.h"
#include "core/hashtab.h"
#include "core/purse.h"
#include "core/scanlimits.h"
#include "core/str.h"
#include "core/strvect.h"
#include "core/tblockvect.h"
#include "mime/blockpart.h"
#include "mime/mailbox.h"
#include "mime/maildate.h"
#include "mime/received.h"
#include "ostrel.h"
#include "shapes/mimeoleid.h"

// What may be judged of a message besides its main text: what other mail programs show of it, and letters
// inside it, which may be the same ones again and again.
class TextBudget {
 public:
  // Pays for so many bytes. False when they are more than is left, and from then on.
  bool pay(uint64_t bytes) {
    isShort_ |= bytes > left_;
    left_ = isShort_ ? 0 : left_ - bytes;
    return !isShort_;
  }
  bool isShort() const { return isShort_; }  // some texts weren't judged
  // For a host that has more than usual looked at.
  void growFor(uint32_t analysed) { left_ = std::max(left_, left_ * analysed / ScanLimits::analysedBody); }

 private:
  uint64_t left_ = ScanLimits::otherTexts;
  bool isShort_ = false;
};

// What the host set for this scan.
struct ScanSettings {
  QXGLOBALSETUP global = {};
  QXUSERSETUP user = {};
  bool fullCheck = false;  // no score ends the checks
  int32_t bailout = 300;   // score at which they end otherwise
  bool endsAt(int32_t score) const { return !fullCheck && score >= bailout; }
  bool isExplained = false;  // somebody may read what groups of words nearly found
  bool isOn(int32_t check) const { return global.switches & user.switches & check; }
  bool headerOnly = false;
  bool pdfEnabled = false, officeEnabled = false, lshEnabled = false;  // the analysers that run
  int32_t embedLevel = 0;                                              // of messages within messages
  int32_t sourceReadings = 0;  // how often the message was written anew, as other programs read it
  bool isReading = false;      // the message is judged again, by what other mail programs show of it
  bool hasAnyScript = false;   // its text may be in scripts that the recipient doesn't read
  // Budgets of the outermost message, for those inside it.
  TextBudget* texts = nullptr;
  Purse* purse = nullptr;
};

// The message as it came.
struct InputFacts {
  BLOCK msgBuffer, plainBuffer;  // its bytes, when it was read from a file, and without SMTP's form
  STR fileName;
  TBLOCK given;             // all of it, perhaps in SMTP's form
  TBLOCK source;            // without that, "Source"
  TBLOCK analysed;          // the header and so much of the body as is looked at
  bool messageCut = false;  // analysed is shorter than source
  mutable TextBudget otherTexts;
};

// What the host tells about the message.
struct HostFacts {
  STR params;                                       // the parameter text
  STR paramsExtra;                                  // a line derived from it
  TBLOCKVECT options;                               // its lines: these alone steer the engine
  TBLOCKVECT param;                                 // and what headers add for rules, "Param"
  STR profiles;                                     // profile words, joined by commas
  TBLOCKVECT profil;                                // and those that rules add, "Profil"
  STR clusterSize;                                  // "ClusterSize"
  TBLOCK smtpIp, smtpHelo, smtpFrom, smtpAuthUser;  // the envelope
  TBLOCKVECT smtpTo;                                // "SmtpTo"
  TBLOCKVECT ip;                                    // of the client and the first relay, "Ip"
  STRVECT ipv6Texts;                                // some of them in their canonical form
};

struct HeaderFacts {
  bool parsed = false;
  bool isMail = false;  // it has one of the fields that mails have
  int32_t mailingListScore = 0;
  TBLOCK hdrFrom, hdrTo, hdrCc, hdrBcc, hdrSubject, hdrReplyTo, hdrReturnPath, hdrMailer, hdrMessageId,
      hdrSender, hdrDate, hdrContentType, hdrBoundary, hdrThreadIndex, hdrUserAgent, hdrMimeOle,
      hdrMsMailPriority;
  STR markedSubject;  // the Subject while letters of other scripts still have their markers
  TCharset fieldCharset, subjectCharset, fromCharset;
  BLOCKDATE hdrDateParsed;
  STRVECT headerSpamCause;  // of earlier scans, "HeaderSpamCause"
};

// Header values that had to be decoded, for the views in HeaderFacts.
struct HeaderTexts {
  BLOCK from, to, cc, bcc, subject, replyTo, returnPath, sender, mailer;
  STR date;
};

// Who writes to whom.
struct MailboxFacts {
  TMAILBOX fromMailbox, replyToMailbox, returnPathMailbox, senderMailbox, firstRecipient;
  TMAILBOXVECT otherSenders;  // whom From names besides: white lists need all, black ones any
  TMAILBOXVECT recipients;
  int32_t recipFlags = 0;  // above 0: the sender's address is a common one, or made of his name
  TBLOCKVECT emails;       // of all senders
  STR fromUserId, senderPattern, recipientBase64;
  STRVECT toUserId;
};

// The way of the message.
struct RelayFacts {
  TBLOCKVECT receivedValues;  // "Received"
  int32_t receivedCount = 0;
  std::deque<BLOCKRECEIVED> received;      // the last header line first: in the order of the way
  const BLOCKRECEIVED* rcvd = nullptr;     // the first relay of those, "Rcvd"
  const BLOCKRECEIVED* labo = nullptr;     // the second, "Labo"
  const BLOCKRECEIVED* rcvdTop = nullptr;  // the last of three and more, else the first
  BLOCKDATE rcvdTopDate, rcvdFirstValidDate, rcvdDate;
  mailtime_t receivedTime = 0;
  TBLOCK originIp;
  TBLOCK hdrFor;           // whom the last relay that names a recipient had it for, or Delivered-To
  bool idFromMta = false;  // a relay gave the Message-ID
};

// Ids that mail programs make from a clock.
struct IdFacts {
  explicit IdFacts(const REGEXPOOL* pool = nullptr)
      : mimeOleBound(pool), inReplyToId(pool), messageIdValue(pool) {}
  TMIMEOLEBOUND mimeOleBound;
  TMIMEOLEID inReplyToId, messageIdValue;
  TTHREADINDEX threadIndex;
};

// The shapes of header values ("Adn"): letters for their letters, digits and words, which tell the program
// that wrote them whatever it wrote about.
struct ShapeFacts {
  STR hdr, rawHdr;  // of the header: "Hdr" until the body is known, "RawHdr"
  STR adnById, adnBound, adnId, adnFrom, adnRecip, adnSubject;
  STR alphaSubject;
};

// All that is known once the header is parsed. Later stages only read it, so other readings of the message
// take a copy over. Its views lead into the first message: what may be rewritten isn't in here.
struct FactsOfHeader {
  HostFacts host;
  HeaderFacts header;
  MailboxFacts mailboxes;
  RelayFacts relays;
  IdFacts ids;
  ShapeFacts shapes;
};

// Latin letters of a text, by where they stand. Counted when it or the Subject has another script, too. A
// link counts as a short word.
struct LatinLetters {
  bool hasForeign = false;  // some word is in another script
  uint32_t above = 0;       // the text in this script, which may have a name before; all letters without one
  uint32_t inWords = 0;     // in words, since single letters may be look-alikes of others
  uint32_t below = 0;       // those of them that stand below
  uint32_t inLinks = 0;     // not counted above
  uint32_t inSubject = 0;   // in its words
};

struct BodyFacts {
  bool parsed = false;
  bool isHtml = false;
  bool emptyBody = false;  // no text, no HTML and no other part
  int32_t answerPos = 0;   // points of the marks behind which answered mails are quoted
  STRVECT answerSep;
  TCharset textCharset;
  LatinLetters latin;             // around words in other scripts
  bool hasFirmSignature = false;  // in one of those, with the sender's domain
  int32_t highCharCount = 0;

  TBLOCK content;  // the text that is analysed, "Content"
  TBLOCK opening;  // of the text, before amounts of money are marked in it
  STR marked;      // the text with these marks
  TBLOCKVECT lines;
  int32_t lineCount = 0;  // that aren't blank
  int32_t footersRemoved = 0;
  STR firstLine, lastLine, prevLine;  // copies, since later stages rewrite the lines
  STRVECT tokens;
  TBLOCKVECT words, subjectWords, aliasWords;
  // Text that isn't surely seen, since its look may hide it. It can speak against the message, never for it.
  STR unsure;
  TBLOCKVECT unsureWords;
  PHONELIST phones;
  STR lineWords, charCounts, adnCharCounts;
};

struct LinkFacts {
  TLINKVECT* linksInUse = nullptr;  // the list that the link checks read
  STR subject;                      // a copy, in which its links are decoded
  int32_t linkCounter = 0;          // web links that aren't nested
  int32_t htmlCounter = 0;          // images
  TBLOCKVECT emails;                // of senders and in links, "Emails"
  TMAILBOXVECT emailMailboxes;
  TBLOCKVECT listUnsubscribe;
  STRVECT unsubscribeDecoded;
  STRVECT domain, imgDomain, protoDomain, emailDomain;
  TBLOCKVECT tld;
  STRVECT imgLink;
  bool anonymised = false;  // reports get no URLs that may name a person
  STR domainPattern, qxPattern;
};

// An attached file, with its digest when later stages rewrite it.
struct AttachedFile {
  BLOCKPART* part;
  STR digest;
};

struct AttachmentFacts {
  mutable Purse purse;      // messages inside have what this one leaves
  int32_t bodyCounter = 0;  // attachments that aren't images
  std::vector<AttachedFile> files;
  HASHTAB cid;
  std::deque<TMIMEOLEID> clockIds;  // content ids made from a clock
  STR adnParts, adnSize, imgSize, imgWeight;
  STRVECT adnCid, adnAttach, adnFilename, alphaFilename, attachText, msofMacro;
  STRVECT attachUrl, attachDomain;
  TLINKVECT links;  // of attachUrl
  STRVECT linkTexts;
  STRVECT attachEmailTexts, attachEmailDomain;
  TBLOCKVECT attachEmail;
  TMAILBOXVECT attachMailboxes;
};

// Yes-or-no facts and counts as letters.
struct MarkFacts {
  STR tags, linkTags, counts;
  STR hdr;  // the shape of the header, with a letter for the body's charset, "Hdr"
  STR adnDates;
};

// --- Facts on demand: TQXMSG works them out when somebody asks ---

// More shapes of header values, which few rules ask for.
struct RareShapes {
  STR adnTab, adnThid, adnRcvdFrom, adnRcvdBy, adnRcvdWith;
};

struct UnsubscribeFacts {
  TBLOCKVECT unsub, unsubText, unsubEmail, unsubDomain, unsubHeaderUrl;
  STRVECT unsubTextUrl, unsubHtmlUrl;
};

// The forms in which rules match the URLs of links and images, and the shapes of links.
struct UrlFacts {
  TBLOCKVECT urlEx, imgEx;
  STRVECT adnUrl, adnUrl2;
  STRVECT store;  // of texts that the forms view
};

// The URLs that reports sample, those of each domain in turn.
struct SampleFacts {
  TBLOCKVECT qxgniUrl, qxgniImg;
  STRVECT store;
};
