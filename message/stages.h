// The stages that turn a message into facts. Each reads the message and writes what its other parameters
// name. parseheader.cpp and parsebody.cpp run them; their order counts.
#pragma once

#include "message/tqxmsg.h"

// --- What the host tells (envelope.cpp) ---

// Reads the host's parameters once, and the envelope from them.
void buildParams(HostFacts& host, STR& hdr);
// Set one of the nine fields that come from outside the message's text, from values found in a list behind a
// prefix, in the headers of these names, or behind "key=" in the cause of an earlier scan. What is set
// already stays, unless `force`.
void defineRegexFields(HostFacts& host, STR& hdr, int id, const TBLOCKVECT& values, bool force);
void defineRegexFieldsFromHeader(const TQXMSG& message, HostFacts& host, STR& hdr, int id, TBLOCK names);
void defineRegexFieldsFromSpamCause(HostFacts& host, STR& hdr, int id, TBLOCK causeText,
                                    TBLOCK key);    // forces
void unifyAddresses(HostFacts& host);               // writes IPv6 addresses in their one canonical form
void addProfile(STR& profiles, const char* words);  // profiles.cpp
void buildProfils(const TQXMSG& message, HostFacts& host);  // after each part of the parse; profiles.cpp

// --- Header ---

void readHeaderValues(const TQXMSG& message, HeaderFacts& header, HeaderTexts& texts);  // parseheader.cpp
void cleanSubjectTag(TBLOCK& subject);                                                  // subjecttag.cpp
// Fields that the dictionary takes from headers: "SmtpFrom:X-Envelope-From,Return-Path".
void defineFieldsFromHeaders(const TQXMSG& message, HostFacts& host, STR& hdr);
void noteHeaderLines(const TQXMSG& message, HeaderFacts& header, RelayFacts& relays);
void parseReceivedFields(const TQXMSG& message, RelayFacts& relays);  // relays.cpp
void parseDates(HeaderFacts& header, RelayFacts& relays);
void parseMailboxes(const TQXMSG& message, MailboxFacts& mailboxes);
bool checkIdFromMTA(const TQXMSG& message, TBLOCK& hdrMessageId);  // relays.cpp; may shorten the id
void buildHeaderAdn(const TQXMSG& message, STR& hdr);              // headershape.cpp
void buildRecipAdn(const TQXMSG& message, MailboxFacts& mailboxes, STR& adnRecip);  // fieldshapes.cpp
void readEarlierCauses(const TQXMSG& message, HeaderFacts& header, HostFacts& host, STR& hdr);
void sortHeaderShape(const STR& hdr, STR& sortHdr);  // headershape.cpp
void identifySender(const HostFacts& host, MailboxFacts& mailboxes);
void addCharsetToHdr(const TQXMSG& message, STR& hdr);  // headershape.cpp; when the body is known

// --- Body ---

void readBodyText(TQXMSG& message);    // bodytext.cpp; interpreters rewrite the parts
WBLOCK writableText(TQXMSG& message);  // the text of the body, until parseWords copies it
void collectLinks(TQXMSG& message);    // bodylinks.cpp
void listContacts(const TQXMSG& message, BodyFacts& body, LinkFacts& links);
TBLOCK extractUrlTld(const HSTUFF& dico, TBLOCK text);  // urls.cpp
void readImages(const TQXMSG& message, LinkFacts& links, HASHTAB& cid);

void parseLines(BodyFacts& body);  // bodylines.cpp
void removeFooters(const TQXMSG& message, BodyFacts& body);
void noteOuterLines(BodyFacts& body);
void parseBodyTokens(BodyFacts& body);
void countCharZones(TQXMSG& message);  // bodycharsets.cpp

void parseAttachments(const TQXMSG& message, AttachmentFacts& attachments);  // attachments.cpp
bool hasEmptyBody(const TQXMSG& message);
void readContentIds(const TQXMSG& message, AttachmentFacts& attachments);
void setTags(const TQXMSG& message, STR& tags);  // tags.cpp
void setLinkTags(const TQXMSG& message, STR& tags);
void getAdnCounts(const TQXMSG& message, STR& counts);
void getDatesAdn(const TQXMSG& message, STR& adnDates);                     // dategaps.cpp
void parseWords(const TQXMSG& message, BodyFacts& body, LinkFacts& links);  // words.cpp
TBLOCKVECT outerWords(const TBLOCKVECT& words);  // of a long text the first and the last ones

// Those of attachments' links, of addresses and of the envelope (bodydomains.cpp).
void parseAttachedLinks(const TQXMSG& message, AttachmentFacts& attachments, LinkFacts& links);
void writeDomainPatterns(const TQXMSG& message, LinkFacts& links);
void listDomains(const TQXMSG& message, AttachmentFacts& attachments, LinkFacts& links);

// --- Facts on demand (ondemand.cpp) ---

void getTabAdn(const TQXMSG& message, STR& adnTab);                   // headershape.cpp
void writeLineLetters(const TQXMSG& message, STR& adnLines);          // words.cpp
void findHiddenTexts(const TQXMSG& message, TBLOCKVECT& out);         // readings.cpp
void findSenderEchoes(const TQXMSG& message, TBLOCKVECT& out);        // words.cpp
void readUrls(const TQXMSG& message, UrlFacts& out);                  // urls.cpp
void sampleUrls(const TQXMSG& message, SampleFacts& out);             // urls.cpp
void readUnsubscribes(const TQXMSG& message, UnsubscribeFacts& out);  // unsubscribes.cpp
