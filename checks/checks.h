// The checks: each reads the message and adds what it finds to the evidence. None leaves anything for
// another; what two of them need is a fact of the message.
//
// To add one, write it into a file of its own, declare it here and give it its line in filters.cpp.
#pragma once

#include "message/tqxmsg.h"

// --- Filters, by their names in filters.cpp ---

void checkAntiBayes(const TQXMSG& message, Evidence& evidence);
void checkBlackAndWhite(const TQXMSG& message, Evidence& evidence);  // clientlists.cpp
void checkBlackLinks(const TQXMSG& message, Evidence& evidence);
void checkBlackWords(const TQXMSG& message, Evidence& evidence);  // words.cpp
void checkBoundary(const TQXMSG& message, Evidence& evidence);    // boundaries.cpp
void checkDates(const TQXMSG& message, Evidence& evidence);
void checkForgedMailer(const TQXMSG& message, Evidence& evidence);  // clockid.cpp
void checkFrom(const TQXMSG& message, Evidence& evidence);          // sender.cpp
void checkHeader(const TQXMSG& message, Evidence& evidence);        // headerscore.cpp
void checkHeaderRegex(const TQXMSG& message, Evidence& evidence);
void checkHiddenUrl(const TQXMSG& message, Evidence& evidence);  // linktexts.cpp
void checkHtml(const TQXMSG& message, Evidence& evidence);
void checkHtmlContext(const TQXMSG& message, Evidence& evidence);  // html.cpp
void checkJavascript(const TQXMSG& message, Evidence& evidence);   // html.cpp
void checkLinkText(const TQXMSG& message, Evidence& evidence);     // linktexts.cpp
void checkLoSeHa(const TQXMSG& message, Evidence& evidence);       // similarity.cpp
void checkMailSpring(const TQXMSG& message, Evidence& evidence);   // sender.cpp
void checkMessageId(const TQXMSG& message, Evidence& evidence);
void checkMsgStructure(const TQXMSG& message, Evidence& evidence);  // structure.cpp
void checkNonLatin(const TQXMSG& message, Evidence& evidence);      // charsets.cpp
void checkPartsCid(const TQXMSG& message, Evidence& evidence);      // contentids.cpp
void checkPhishing(const TQXMSG& message, Evidence& evidence);      // linktexts.cpp
void checkPhone(const TQXMSG& message, Evidence& evidence);         // words.cpp
void checkReceived(const TQXMSG& message, Evidence& evidence);
void checkRegex(const TQXMSG& message, Evidence& evidence);
void checkSpamCause(const TQXMSG& message, Evidence& evidence);    // earliercause.cpp
void checkSpamDomains(const TQXMSG& message, Evidence& evidence);  // linkdomains.cpp
void checkSpamHdr(const TQXMSG& message, Evidence& evidence);      // headerscore.cpp
void checkSubject(const TQXMSG& message, Evidence& evidence);
void checkSubst(const TQXMSG& message, Evidence& evidence);  // charsets.cpp
void checkThreadIndex(const TQXMSG& message, Evidence& evidence);
void checkTipsWords(const TQXMSG& message, Evidence& evidence);  // words.cpp
void checkTld(const TQXMSG& message, Evidence& evidence);        // linkdomains.cpp
void checkTo(const TQXMSG& message, Evidence& evidence);         // sender.cpp

// --- Checks that the road to the verdict runs by itself (verdict.cpp, filters.cpp) ---

// The lists of senders and recipients that the host gives with a message (callerlists.cpp).
void checkCallerList(const TQXMSG& message, Evidence& evidence, TBLOCK list);
// Whether the recipient's own lists have the sender (mailboxlists.cpp).
bool checkMailboxLists(const TQXMSG& message, const char* mailbox);

// Set the status of what isn't spam (notification.cpp, grades.cpp).
void checkVirus(const TQXMSG& message, Evidence& evidence);
void checkNotification(const TQXMSG& message, Evidence& evidence);
bool checkTransactional(const TQXMSG& message, Evidence& evidence);
bool checkCommunity(const TQXMSG& message, Evidence& evidence);
bool checkCommercial(const TQXMSG& message, Evidence& evidence);
void checkSuspect(const TQXMSG& message, Evidence& evidence);
void checkSpamType(const TQXMSG& message, Evidence& evidence);  // what kind of spam it is

// White checks.
void checkWhiteRecip(const TQXMSG& message, Evidence& evidence);          // senderlists.cpp
void checkEmails(const TQXMSG& message, Evidence& evidence, bool white);  // and black ones; senderlists.cpp
void checkHtmlMeta(const TQXMSG& message, Evidence& evidence, const SectionName& section, bool silent);
void checkAttach(const TQXMSG& message, Evidence& evidence);  // attachments.cpp
void checkResit(const TQXMSG& message, Evidence& evidence);   // grades.cpp
bool checkMailingList(const TQXMSG& message);                 // whether it comes from one
bool IsListBounceAddress(TBLOCK address, TBLOCK listId);      // mailinglist.cpp

// --- Parts of other checks ---

bool knowsRecipients(const TQXMSG& message);  // a recipient has a name that fits (senderlists.cpp)

void checkSliceAndDice(const TQXMSG& message, Evidence& evidence);  // slicedwords.cpp

// --- For hosts: no scan runs these ---

// Many words with runs of one small letter; whether it scored (words.cpp).
OSTREL_EXPORT bool checkDuplicateLetter(const TQXMSG& message, Evidence& evidence);
// Repairs words of the section "GuiltyWords" that are written broken, in the Subject and in the text
// (words.cpp).
OSTREL_EXPORT void checkGuiltyWords(TQXMSG& message);
