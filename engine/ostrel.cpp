// The exported functions. No exception leaves them: a call that runs out of memory answers with an error and
// leaves contexts as they were.
#include <cstring>
#include <exception>

#include "checks/scoring.h"
#include "engine/context.h"
#include "engine/judge.h"
#include "engine/scan.h"
#include "engine/trial.h"

namespace {

// The type of failure fixes Result, so callers write int{QX_ERROR} or cast nullptr to the pointer
// type that they return. What the call owned is destroyed while the exception unwinds, before
// failure is returned.
template <class Call, class Result>
Result guarded(Result failure, Call call) {
  try {
    return call();
  } catch (const std::exception&) {
    return failure;
  }
}

int scan(QXSCANPARAMS* record, RO_CONTEXT* context, TQXMSG* message) {
  return guarded(int{QX_ERROR}, [&] { return QxScanMessageInternal(record, context, message); });
}

// Scans a message without any context.
Scoring scanAlone(const char* text, uint32_t length, const char* firstList, const char* secondList,
                  int32_t switches) {
  // The verdict is preset to spam, and callers get just that unless the second callback reaches
  // its last line, which copies the evidence out of the message.
  Scoring verdict;
  verdict.score = kSpamScore;
  verdict.spamState = QX_SPAM;
  TQXMSG own;
  Judge::run(
      own, UINT64_MAX,
      [&](TQXMSG& message) {
        message.Init(&builtInPatterns(), nullptr, nullptr);
        message.setDictionary(HSTUFF::embedded());
        message.scan.global = defaultGlobalSetup;
        message.scan.user = defaultUserSetup;
        // The switches must follow the default setups, which would overwrite them, and they are in
        // place before the text is loaded.
        message.scan.global.switches = message.scan.user.switches = switches;
        message.loadFromBlock(toBlock({text, length}));
      },
      [&](TQXMSG& message, Judge& judge) {
        // A null list is judged as an empty one.
        judge.check(message, toBlock(firstList ? firstList : ""), toBlock(secondList ? secondList : ""));
        verdict = message.evidence;
      });
  return verdict;
}

}  // namespace

RO_CONTEXT* QxCreateSpeedupContext() {
  return QxUpdateSpeedupContextWithConfig(nullptr, nullptr, nullptr);
}

RO_CONTEXT* QxCreateSpeedupContextWith(const char* directory) {
  return QxUpdateSpeedupContextWithConfig(nullptr, directory, nullptr);
}

RO_CONTEXT* QxCreateSpeedupContextWithConfig(const char* directory, const char* config) {
  return QxUpdateSpeedupContextWithConfig(nullptr, directory, config);
}

// A null context makes a new one; any other is updated in place and the same pointer comes back.
// Null means failure, and a context that was passed in still belongs to the caller then.
RO_CONTEXT* QxUpdateSpeedupContextWithConfig(RO_CONTEXT* context, const char* directory, const char* config) {
  return guarded(static_cast<RO_CONTEXT*>(nullptr), [&] {
    std::unique_ptr<RO_CONTEXT> made;
    // Only a new context is owned here: when update throws, it is deleted on the way out, while
    // the caller's is not. On success, release hands it over.
    if (!context) made = std::make_unique<RO_CONTEXT>();
    (context ? context : made.get())->update(directory, config);
    return context ? context : made.release();
  });
}

RO_CONTEXT* createTrialContext(const char* directory) {
  return guarded(static_cast<RO_CONTEXT*>(nullptr), [&] {
    auto context = std::make_unique<RO_CONTEXT>();
    context->update(directory, nullptr, true);
    return context.release();
  });
}

std::string groupNotes(const TQXMSG* message) {
  return message->evidence.groupNotes;
}

std::vector<std::string> groupFindings(const TQXMSG* message, const std::string& group, uint32_t opening) {
  return checkEachBlock(*message, toBlock(group), opening);
}

// Deleting null does nothing, so the result of a failed creation may be passed too.
void QxReleaseSpeedupContext(RO_CONTEXT* context) {
  delete context;
}

void QxContextStatus(RO_CONTEXT* context, char* buffer, uint32_t size) {
  if (!context || !buffer || !size) return;
  *buffer = 0;
  // The buffer is already an empty string here, which is what remains if status throws. copy
  // returns how many characters it wrote, at most size - 1, so the zero lands right behind them:
  // for a size of 256 at index 255 at the latest.
  guarded(0, [&] {
    buffer[context->status().copy(buffer, size - 1)] = 0;
    return 0;
  });
}

int QxStartLiveLists(RO_CONTEXT* context) {
  if (!context) return QX_ERROR;
  return guarded(int{QX_ERROR}, [&] { return context->startLiveLists(); });
}

TQXMSG* QxCreateMessageContext() {
  return guarded(static_cast<TQXMSG*>(nullptr), [] { return new TQXMSG; });
}

void QxReleaseMessageContext(TQXMSG* message) {
  delete message;
}

int QxScanMessage(QXSCANPARAMS* record) {
  return scan(record, nullptr, nullptr);
}

int QxScanMessageWithContext(QXSCANPARAMS* record, RO_CONTEXT* context) {
  return scan(record, context, nullptr);
}

int QxScanMessageWithContexts(QXSCANPARAMS* record, RO_CONTEXT* context, TQXMSG* message) {
  return scan(record, context, message);
}

// The third parameter is ignored. The second list comes before the first here, but scanAlone takes
// the first one first; both are plain pointers, so the compiler wouldn't notice a swap. The score
// is written only after the scan has returned, so a failure leaves it as it was.
int qxStandaloneScan(const char* message, uint32_t length, const char*, const char* secondList,
                     const char* firstList, int* score) {
  if (!message || !score) return QX_ERROR;
  return guarded(int{QX_ERROR}, [&] {
    const Scoring judged = scanAlone(message, length, firstList, secondList, 0);
    *score = judged.score;
    return judged.spamState;
  });
}

int qxStandaloneScanWithCause(const char* message, uint32_t length, const char*, const char* secondList,
                              const char* firstList, int* score, char* cause, uint32_t causeSize) {
  if (!message || !score) return QX_ERROR;
  return guarded(int{QX_ERROR}, [&] {
    const Scoring judged =
        scanAlone(message, length, firstList, secondList, QX_CHECK_VIRUS | QX_CHECK_NOTIFICATION);
    *score = judged.score;
    // The cause is optional. Clearing the whole buffer and then copying at most causeSize - 1
    // characters keeps a zero at the end even when a long cause is cut.
    if (cause && causeSize) {
      std::memset(cause, 0, causeSize);
      judged.cause.copy(cause, causeSize - 1);
    }
    return judged.spamState;
  });
}

// Returns the score itself, where the two functions above return the spam state. An empty message
// gets 0 without a scan.
int OstrelNotes(const char* message, uint32_t length, const char*, const char* secondList,
                const char* firstList) {
  if (!message) return QX_ERROR;
  if (!length) return 0;
  return guarded(int{QX_ERROR}, [&] {
    return scanAlone(message, length, firstList, secondList, QX_CHECK_VIRUS | QX_CHECK_NOTIFICATION).score;
  });
}
