#include "engine/scan.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <optional>

#include "checks/checks.h"
#include "checks/verdict.h"
#include "core/compare.h"
#include "core/spamcause.h"
#include "engine/context.h"
#include "engine/debugcopy.h"
#include "engine/judge.h"
#include "message/fieldwriters.h"
#include "mime/header.h"

namespace {

// Where the groups of a record end: a caller's record holds those that its size covers.
#define END_OF(field) (offsetof(QXSCANPARAMS, field) + sizeof(QXSCANPARAMS::field))
constexpr uint32_t groupEnds[] = {END_OF(versionSize), END_OF(profile), END_OF(auxiliarySize),
                                  END_OF(fieldsSize)};
#undef END_OF
constexpr bool isWide = sizeof(void*) == 8;
static_assert(groupEnds[0] == (isWide ? 164 : 100) && groupEnds[1] == (isWide ? 176 : 108) &&
              groupEnds[2] == (isWide ? 196 : 120) && groupEnds[3] == (isWide ? 212 : 128));

// The record with the fields that the caller doesn't have left zero.
QXSCANPARAMS knownFields(const QXSCANPARAMS& record) {
  QXSCANPARAMS known = {};
  uint32_t size = 0;
  for (const uint32_t end : groupEnds)
    if (record.size >= end) size = end;
  std::memcpy(&known, &record, size);
  return known;
}

void writeText(char* buffer, int32_t size, const STR& text) {
  if (!buffer || size <= 0) return;
  std::memset(buffer, 0, static_cast<size_t>(size));
  text.copy(buffer, static_cast<size_t>(size) - 1);
}

// Makes the message object ready for this scan. False when the caller's keyword file can't be loaded.
bool prepare(TQXMSG& message, const QXSCANPARAMS& in, const RO_CONTEXT* context) {
  std::shared_ptr<const HSTUFF> own = context ? nullptr : HSTUFF::embedded();
  if (in.keywordFile && *in.keywordFile) {
    const auto keywords = HSTUFF::loadFile(in.keywordFile);
    if (!keywords || keywords->image().hasPatches()) return false;
    keywords->precompile();
    own = keywords;
  }
  message.Init(&builtInPatterns(), context ? context->dictionary : nullptr,
               context ? context->config.get() : nullptr);
  if (own) message.setDictionary(own);
  if (context) {
    message.host.profiles = context->profiles;
    message.scan.pdfEnabled = context->pdfReady;
    message.scan.officeEnabled = context->officeReady;
    message.scan.lshEnabled = true;
  }
  message.scan.fullCheck = in.flags & QX_FULL_CHECK;
  message.scan.isExplained = in.fields;
  message.setProfileInfo(in.bailout, in.profile);
  message.setParams(in.params);
  return true;
}

// A live list that holds the message may replace the verdict, but for the recipient's own white lists.
void askLiveLists(QXRT& lists, TQXMSG& message, const char* mailbox) {
  const Scoring before = message.evidence;
  const auto unregister = [&](QXRT_context* context) { lists.Unregister(context); };
  const std::unique_ptr<QXRT_context, decltype(unregister)> lookup(lists.Register(0), unregister);
  lists.Check_async(lookup.get(), &message);
  lists.Get_result(lookup.get());
  const bool worse = message.evidence.spamState != before.spamState && message.evidence.spamState != QX_CLEAN;
  if (worse && mailbox && checkMailboxLists(message, mailbox)) message.evidence.restore(before);
}

void writeCause(TQXMSG& message, const QXSCANPARAMS& in) {
  STR text;
  message.getQXVersion(text);
  text += "; ";
  text += message.evidence.cause;
  if (!message.rules.hold("No-CryptSpamCause")) {
    if (message.rules.hold("ExtendedSpamCause"))
      writeRegexFieldsInline(message, "ExtendedSpamCauseFields", text);
    STR coded;
    QMSpamCause::Crypt(text.block(), coded);
    text.swap(coded);
  }
  writeText(in.cause, in.causeSize, text);
}

// The header as it came, with its empty line. What is analysed may end before it does, and lacks the dots
// that SMTP needs.
TBLOCK headerOf(const TQXMSG& message) {
  int unused;
  return TBLOCK::GetBlockHeader(message.input.given, unused);
}

void writeHeader(const TQXMSG& message, TBLOCK original, const QXSCANPARAMS& in, QXSCANPARAMS& out) {
  HEADER header(original);
  header.removeEntry("X-ANTISPAM-AGENT");
  header.removeEntry("X-SPAM-SCORE");
  if (in.versionSize > 0) header.appendEntry("X-ANTISPAM-AGENT", in.version);
  header.appendEntry("X-SPAM-SCORE", std::to_string(message.evidence.score).c_str());
  // Without a prefix the Subject stays byte for byte: signatures may depend on it.
  if (message.evidence.spamState != QX_CLEAN && in.subjectPrefix && *in.subjectPrefix) {
    STR subject;
    header.getEntryValue("Subject", subject);
    header.setEntryValue("Subject", subject.insert(0, in.subjectPrefix).c_str());
  }

  const auto length = static_cast<int32_t>(header.length());
  const bool fits = in.header && in.headerSize > length;
  if (fits)
    header.copyTo(in.header, static_cast<uint32_t>(in.headerSize));
  else
    out.headerSize = length + 1;
  out.headerLength = fits ? length : 0;
}

// Appends the methods of the calendars in the message, whole lines only.
void writeCalendarMethods(const TQXMSG& message, WBLOCK& text, uint32_t size) {
  for (const BLOCKPART* part : message.msg.parts) {
    if (!syntax::beginsWith(part->contentType, "text/calendar")) continue;
    const TBLOCK method = HeaderParam(part->contentType, "method").firstWord();
    if (method.empty()) continue;
    const std::string line = "ical=" + std::string(method.view()) + "\r\n";
    if (line.size() >= size - text.len) continue;
    std::memcpy(text.end(), line.c_str(), line.size() + 1);
    text.len += static_cast<uint32_t>(line.size());
  }
}

void writeFields(TQXMSG& message, const QXSCANPARAMS& in) {
  if (!in.fields || in.fieldsSize <= 1) return;
  const auto size = static_cast<uint32_t>(in.fieldsSize);
  WBLOCK text{0, reinterpret_cast<uint8_t*>(in.fields)};
  writeRegexFields(message, "InternalParamsFields", text, size);
  if (message.hasParam("get-iCal-method")) writeCalendarMethods(message, text, size);
}

TBLOCK bytes(const char* text, uint32_t length) {
  return {length, reinterpret_cast<const uint8_t*>(text)};
}

// Makes the object ready and takes the message in. The status when that's all: an error, or an empty message.
std::optional<int> load(TQXMSG& message, const QXSCANPARAMS& in, const RO_CONTEXT* context) {
  if (!prepare(message, in, context)) return QX_ERROR_KEYWORDS;
  STR version;
  message.getQXVersion(version);
  writeText(in.version, in.versionSize, version);

  if (in.flags & QX_FROM_FILE) {
    if (!in.messageFile || !message.loadFromFile(in.messageFile)) return QX_ERROR_FILE;
  } else {
    if (!in.message) return QX_ERROR;
    message.loadFromBlock(bytes(in.message, in.messageLength));
  }
  if (message.input.given.empty()) return QX_CLEAN;
  message.scan.global = in.globalSetup ? *in.globalSetup : defaultGlobalSetup;
  message.scan.user = in.userSetup ? *in.userSetup : defaultUserSetup;
  return {};
}

// Judges the message, and tells the host.
void tell(TQXMSG& message, Judge& judge, const QXSCANPARAMS& in, RO_CONTEXT* context, QXSCANPARAMS& record) {
  std::optional<DebugCopy> copy;
  if (message.host.profiles.hasin("DEBUG-TmpFile", 0, true) >= 0)
    copy.emplace(message.input.source, "/tmp/ostrel");
  judge.check(message, bytes(in.firstList, in.firstListLength), bytes(in.secondList, in.secondListLength),
              in.mailbox);
  if (context && context->liveLists && context->liveLists->runsHere() && !judge.isCostly())
    askLiveLists(*context->liveLists, message, in.mailbox);
  if (message.evidence.spamState == QX_SPAM) checkSpamType(message, message.evidence);

  const TBLOCK header = headerOf(message);
  record.headerBlockLength = static_cast<int32_t>(header.len);
  if (in.flags & QX_WANT_CAUSE) writeCause(message, in);
  if (in.flags & QX_WANT_HEADER) writeHeader(message, header, in, record);
  writeFields(message, in);
  record.status = message.evidence.spamState;
  record.score = message.evidence.score;
}

// What goes wrong here, or takes too much, costs the report and not the verdict.
void report(QxgniClient& client, const TQXMSG& message, const WCLK& start) {
  try {
    Purse::forText(Purse::kForText / 10).spendOn([&] { client.send(message, start); });
  } catch (const std::bad_alloc&) {
  }
}

}  // namespace

int QxScanMessageInternal(QXSCANPARAMS* record, RO_CONTEXT* context, TQXMSG* reused, uint64_t mostWork) {
  WCLK start;
  clock_gettime(CLOCK_REALTIME, &start);
  if (!record || record->size < groupEnds[0]) return QX_ERROR;
  const QXSCANPARAMS in = knownFields(*record);
  if (in.flags & QX_WANT_CAUSE) writeText(in.auxiliary, in.auxiliarySize, {});

  std::unique_ptr<TQXMSG> own;
  if (!reused) own = std::make_unique<TQXMSG>();
  std::optional<int> early;
  const bool isTold = Judge::run(
      reused ? *reused : *own, mostWork, [&](TQXMSG& message) { early = load(message, in, context); },
      [&](TQXMSG& message, Judge& judge) {
        if (early) return;
        tell(message, judge, in, context, *record);
        if (context) report(context->report, message, start);
      });
  if (early) return *early;
  if (!isTold) {
    // What was told until then may be of another verdict, or half a line.
    if (in.flags & QX_WANT_CAUSE) writeText(in.cause, in.causeSize, {});
    if (in.flags & QX_WANT_HEADER) record->headerLength = 0;
    if (in.fieldsSize > 1) writeText(in.fields, 1, {});
    record->status = QX_SPAM;
    record->score = kSpamScore;
  }
  return record->status;
}
