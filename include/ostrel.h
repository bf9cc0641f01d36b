/* Ostrel: the interface for mail hosts, usable from C and C++.
 *
 * A host builds one shared context, then scans each message with it, from as many threads as it likes:
 *
 *   RO_CONTEXT* context = QxCreateSpeedupContext();
 *   QXSCANPARAMS scan = {0};
 *   scan.size = sizeof scan;
 *   scan.message = bytes;
 *   scan.messageLength = length;
 *   int status = QxScanMessageWithContext(&scan, context);
 *   ...
 *   QxReleaseSpeedupContext(context);
 *
 * So it looks for spam alone: `userSetup` and `globalSetup` say what else to look for, such as viruses, and
 * which scripts the users read; `params` tells the envelope.
 *
 * The engine keeps no pointer into the record after a call. All texts that it writes end in NUL and are cut
 * to the size of their buffer: `fields` at whole lines, `header` is written whole or not at all. Set the
 * record anew for each message: a call leaves in it what it doesn't write. An empty message, in memory or in
 * a file, is QX_CLEAN without a scan. */
#ifndef OSTREL_H
#define OSTREL_H

#include <stddef.h>
#include <stdint.h>

#include "ostrel_export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Of the library; QxContextStatus tells that of a dictionary. */
OSTREL_EXPORT extern const char* const ostrel_engine_version; /* "01.423.00" */

typedef struct RO_CONTEXT RO_CONTEXT; /* what the scans of a host share */
typedef struct TQXMSG TQXMSG;         /* one thread's buffers, see below */

/* The status of a message. A matching "SpamType" line may replace QX_SPAM by a value of its own. */
enum {
  QX_CLEAN = 0,
  QX_SPAM = 1,
  QX_VIRUS = 2,
  QX_NOTIFICATION = 3,
  QX_SUSPECT = 6,
  QX_COMMERCIAL = 10, /* three grades */
  QX_COMMERCIAL_MCE = 11,
  QX_COMMERCIAL_DCE = 12,
  QX_COMMUNITY = 13,
  QX_TRANSACTIONAL = 14,

  QX_ERROR = -1,          /* no usable record, message or dictionary, or no memory */
  QX_ERROR_KEYWORDS = -2, /* keywordFile can't be loaded */
  QX_ERROR_FILE = -3      /* messageFile can't be read */
};

/* Bits of QXSCANPARAMS.flags. */
enum {
  QX_WANT_CAUSE = 0x1,
  QX_FROM_FILE = 0x2, /* read messageFile in place of message */
  QX_WANT_HEADER = 0x4,
  QX_FULL_CHECK = 0x8 /* don't stop at the bail-out threshold */
};

/* Bits of the `switches` words. A check runs only when its bit is set in both records. By default none is: a
 * scan looks for no viruses, tells no notifications from other mail and gives no grades.
 *
 * Mail in scripts that nobody expects is spam: by default in all but Latin. QX_ALLOW_EASTERN or
 * QX_ALLOW_ASIAN in either record lets the scripts that they name pass, and those that neither names (Arabic,
 * Hebrew, Thai ...).
 *
 * For one message alone profile words do what these bits do: "CheckCE" (commercial), "CheckSuspect",
 * "CheckSN" (notices), "CheckSpamType", "CheckTR" (transactional) and "CheckCO" (community). */
enum {
  QX_CHECK_VIRUS = 1 << 0,
  QX_CHECK_NOTIFICATION = 1 << 1,
  QX_ALLOW_EASTERN = 1 << 2, /* Cyrillic and Greek */
  QX_ALLOW_ASIAN = 1 << 3,   /* Chinese, Japanese and Korean */
  QX_FORBID_LATIN = 1 << 4,
  QX_CHECK_COMMERCIAL = 1 << 5,
  QX_CHECK_SUSPECT = 1 << 6,
  QX_CHECK_NOTICES = 1 << 7, /* of communities only what they send by themselves: rules of 10 points */
  QX_CHECK_SPAM_TYPE = 1 << 8,
  QX_CHECK_TRANSACTIONAL = 1 << 9,
  QX_CHECK_COMMUNITY = QX_CHECK_NOTICES | 1 << 10
};

typedef struct QXUSERSETUP {
  int32_t reserved[4]; /* 20, -100, 200, 0 */
  int32_t switches;
} QXUSERSETUP;

typedef struct QXGLOBALSETUP {
  int32_t reserved; /* 8 */
  int32_t switches;
} QXGLOBALSETUP;

/* A scan: what the host asks and what it is told. `size` is the size of the record and tells which of its
 * groups it holds. */
typedef struct QXSCANPARAMS {
  uint32_t size;
  uint32_t flags;
  uint32_t messageLength;
  const char* message;
  const char* messageFile;
  const char* mailbox; /* the recipient, in small letters, see below */
  uint32_t firstListLength;
  const char* firstList; /* "-" and a black sender, "+" a white one, "=" a white recipient, a line each */
  uint32_t secondListLength;
  const char* secondList;
  const char* keywordFile; /* a compiled dictionary for this scan alone */
  char* header;            /* out: the header, rewritten with the verdict, see below */
  int32_t headerSize;      /* in and out: set it before every scan; receives the size needed when too small */
  const QXUSERSETUP* userSetup;     /* null for the defaults */
  const QXGLOBALSETUP* globalSetup; /* likewise */
  int32_t headerBlockLength;        /* out: length of the message's own header, with its empty line */
  int32_t headerLength;             /* out: length of `header`; 0 when it didn't fit and is as before */
  const char* subjectPrefix;        /* put before the Subject when the status isn't QX_CLEAN */
  int32_t status;                   /* out: this, score and cause only when a message was scanned: */
  int32_t score;                    /* not after an error or for an empty one. Above 99 is spam */
  char* cause;                      /* out: the version and the evidence, see below */
  int32_t causeSize;
  uint32_t reserved;
  char* version; /* out */
  int32_t versionSize;
  /* group 2 */
  int32_t bailout;     /* score at which the checks stop; taken when above 99 */
  const char* profile; /* profile words, joined by commas */
  /* group 3 */
  const char* params; /* words, a line each, see below */
  char* auxiliary;    /* out: zeroes */
  int32_t auxiliarySize;
  /* group 4 */
  char* fields; /* out: the fields that the dictionary's section "InternalParamsFields" chooses */
  int32_t fieldsSize;
} QXSCANPARAMS;

/* The cause comes coded, fit for a header that strangers see. With the profile word "PlainCause" it is plain
 * text; a dictionary of your own decides by its section "No-CryptSpamCause".
 *
 * Entries of the lists are addresses, IPv4 addresses of clients, or, without "@", displayed names:
 * "+*@b.example", not "+b.example". A "*" at an end stands for any text. White senders don't count when From,
 * Reply-To, Return-Path and Sender all name the recipient, those with a "*" neither for one recipient in the
 * sender's own domain: forgers like both. The second list is read after the first and in the same way, such
 * as a user's own behind that of his domain. All entries that fit count: a white one of the user and a black
 * one of his domain cancel each other out.
 *
 * The mailbox, "jo@own.example", selects two files in /etc/fenmor/Mail/own.example/jo, with an entry a line:
 * domains in "whitedomains", addresses in "whiteaddresses". Mail from these senders is clean, whatever it
 * holds, unless the header alone or the configuration's lists have decided before. The folders' names are
 * compared letter by letter, so write both in small ones.
 *
 * With QX_WANT_HEADER a host delivers `header` in place of the first headerBlockLength bytes. It has the
 * fields of the message, then "X-ANTISPAM-AGENT: " with the version, when there is a buffer for it, and
 * "X-SPAM-SCORE: " with the score; fields of these names that the message brought are left out. Lines end in
 * CR LF. The Subject changes only when it gets the prefix. A milter adds these two fields itself, and
 * replaces the Subject.
 *
 * The params tell the envelope: "inet=" the client's address, "helo=", "mailfrom=", "rcptto=" (one for each
 * recipient) and "auth_user=". While SMTP is under way the message has no Return-Path yet: without
 * "mailfrom=" some spam passes. There are options too:
 *   mode=proxy       the message is as SMTP transmits it, with doubled dots and its last line a dot; in
 *                    `header` dots are doubled, too
 *   maxmsgsize=N     look at N bytes of the body, not at 1 MiB
 *   ForceWhiteList   white senders always count
 *   get-iCal-method  list the methods of calendars in `fields`
 *   qxgni=NAME@RATE  send RATE per cent of the messages to the statistics report, as from NAME */

/* The file that names the servers of the statistics report, "192.0.2.1:9000" a line. A host may point this to
 * another one before it creates or updates a context. */
OSTREL_EXPORT extern const char* qxgniConfig; /* "/etc/ostrel/qxgni.conf" */

/* The directory holds a list of dictionaries, the text configuration lines; both may be null. An update
 * replaces what a context holds (null makes a new one) and must not overlap with scans that use it: while
 * others scan, build a new context, change over to it and release the old one when its last scan has ended.
 * Without memory they give null, and a context to update stays as it was.
 *
 * The list is "qxpatch.list" or "qxpatchonly.list" in the directory, in /etc/ostrel or in the working
 * directory; the first that makes a dictionary replaces the built-in one. Each line names an image beside the
 * list, whole or of patches, as ostrel-keywords makes them. The configuration is read from "profile" and
 * "current.conf" in /etc/ostrel and in the working directory, then from the text. In the working directory a
 * file only counts when it belongs to root or the process's user and not everybody may write it. */
OSTREL_EXPORT RO_CONTEXT* QxCreateSpeedupContext(void);
OSTREL_EXPORT RO_CONTEXT* QxCreateSpeedupContextWith(const char* directory);
OSTREL_EXPORT RO_CONTEXT* QxCreateSpeedupContextWithConfig(const char* directory, const char* config);
OSTREL_EXPORT RO_CONTEXT* QxUpdateSpeedupContextWithConfig(RO_CONTEXT* context, const char* directory,
                                                           const char* config);
OSTREL_EXPORT void QxReleaseSpeedupContext(RO_CONTEXT* context);

/* Live lists are fetched from servers while the host runs; the dictionary's section "LiveList" names them.
 * After this call, which must not overlap with scans, each scan with the context asks them, too: a message
 * that is on one gets its status, score and cause. That takes some 2 ms of waiting, at most 100. Answers how
 * many lists there are, or QX_ERROR.
 *
 * Two threads of the context keep the lists, also through updates, until it is released. A child of the host
 * doesn't have them: until it makes this call, too, its scans ask no lists. */
OSTREL_EXPORT int QxStartLiveLists(RO_CONTEXT* context);

/* Writes "dictionary_version = " and "context_memory = " lines, and a "warning = " line for each file,
 * section or line that couldn't be used. The configuration's "internal_compile_log" names a file that gets
 * them too. */
OSTREL_EXPORT void QxContextStatus(RO_CONTEXT* context, char* buffer, uint32_t size);

/* Between messages buffers keep about 1 MB by usual mail, up to 5 when its largest letters come together, and
 * 50 by hostile. What is known of a message stays until the next one, and so do the bytes of a messageFile.
 */
OSTREL_EXPORT TQXMSG* QxCreateMessageContext(void);
OSTREL_EXPORT void QxReleaseMessageContext(TQXMSG* message);

/* Scan one message: the status, or an error below 0. */
OSTREL_EXPORT int QxScanMessage(QXSCANPARAMS* scan);
OSTREL_EXPORT int QxScanMessageWithContext(QXSCANPARAMS* scan, RO_CONTEXT* context);
OSTREL_EXPORT int QxScanMessageWithContexts(QXSCANPARAMS* scan, RO_CONTEXT* context, TQXMSG* message);

/* Scans without any context; slower. To the first two an empty message is spam. */
OSTREL_EXPORT int qxStandaloneScan(const char* message, uint32_t length, const char* mailbox,
                                   const char* secondList, const char* firstList, int* score);
OSTREL_EXPORT int qxStandaloneScanWithCause(const char* message, uint32_t length, const char* unused,
                                            const char* secondList, const char* firstList, int* score,
                                            char* cause, uint32_t causeSize);
OSTREL_EXPORT int OstrelNotes(const char* message, uint32_t length, const char* mailbox,
                              const char* secondList, const char* firstList); /* the score */

#ifdef __cplusplus
}
#endif
#endif
