// Lookups of messages in the live lists: the side of the host's threads, then that of the client's.
#include <algorithm>
#include <new>

#include "engine/qxrt.h"

namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

constexpr milliseconds kPatience{100};

// Whether the verdict of a list may replace that of a message.
bool overrides(int32_t status, const Evidence& evidence) {
  if (status == evidence.spamState) return false;
  switch (evidence.spamState) {
    case QX_VIRUS:
      return status == QX_CLEAN;
    case QX_SPAM:
      return status != QX_COMMERCIAL_DCE;
    case QX_CLEAN:
      return evidence.score >= -999;
    default:
      return true;
  }
}

// Whether the dictionary forbids a status for a message.
bool isForbidden(int32_t status, const Rules& rules) {
  return (status == QX_SPAM && rules.hold("No-Spam")) || (status == QX_VIRUS && rules.hold("No-Virus")) ||
         (status == QX_COMMERCIAL_DCE && rules.hold("No-CE"));
}

bool anyMatches(const TBLOCKVECT& words, const TBLOCKVECT& patterns) {
  return std::ranges::any_of(words, [&](TBLOCK word) {
    return std::ranges::any_of(patterns,
                               [=](TBLOCK pattern) { return TBLOCK::BlockMatchBuf(word, pattern); });
  });
}

bool appliesTo(const QXRT_list& list, const TBLOCKVECT& words) {
  return (!list.profiles.count() || anyMatches(words, list.profiles)) &&
         !anyMatches(words, list.excludedProfiles);
}

bool holdsAny(const QXRT_list& list, const TQXMSG& message) {
  TBLOCKVECT values;
  STR buffer;
  for (const QXRT_variable& variable : list.variables) {
    values.empty();
    message.setRegexFields(variable.field, {}, values);
    for (const TBLOCK value : values) {
      const TBLOCK part = variable.part(value);
      if (!part.empty() &&
          list.holds(TQEXPR::ApplyFunc(part, variable.function, buffer, &message.dico.index())))
        return true;
    }
  }
  return false;
}

}  // namespace

QXRT_context* QXRT::Register(uint32_t hint) {
  if (!contexts_) return nullptr;
  auto context = std::make_unique<QXRT_context>();
  for (uint32_t i = 0; i < kContexts; ++i) {
    const uint32_t slot = (hint + i) % kContexts;
    QXRT_context* none = nullptr;
    context->slot = slot;
    if (!contexts_[slot].compare_exchange_strong(none, context.get())) continue;
    uint32_t end = contextsEnd_;
    while (end <= slot && !contextsEnd_.compare_exchange_weak(end, slot + 1)) continue;
    return context.release();
  }
  return nullptr;
}

void QXRT::Unregister(QXRT_context* context) {
  if (!contexts_ || !context) return;
  if (contexts_[context->slot] != context) {
    delete context;
    return;
  }
  int state = context->state;
  while (state == QXRT_context::working ||
         !context->state.compare_exchange_weak(state, QXRT_context::handedBack)) {
    std::this_thread::sleep_for(milliseconds(1));
    state = context->state;
  }
}

uint32_t QXRT::GetContextCount() const {
  uint32_t count = 0;
  for (uint32_t i = 0; i < contextsEnd_; ++i) count += contexts_[i] != nullptr;
  return count;
}

void QXRT::Check_async(QXRT_context* context, TQXMSG* message) {
  if (!contexts_ || !context || !message) return;
  const int state = context->state;
  if (state == QXRT_context::posted || state == QXRT_context::working) return;
  context->message = message;
  context->hit = nullptr;
  context->start = steady_clock::now();
  if (message->host.clusterSize.empty())
    message->host.clusterSize = std::to_string(clusters_.size(message->links.qxPattern.block()));
  const bool registered = contexts_[context->slot] == context;
  context->state = registered ? QXRT_context::posted : QXRT_context::answered;
}

void QXRT::Get_result(QXRT_context* context) {
  if (!context || !context->message) return;
  TQXMSG& message = *context->message;
  while (context->state != QXRT_context::answered) {
    int state = QXRT_context::posted;
    if (steady_clock::now() - context->start > kPatience &&
        context->state.compare_exchange_strong(state, QXRT_context::idle)) {
      context->message = nullptr;
      return;
    }
    std::this_thread::sleep_for(milliseconds(1));
  }
  const QXRT_list* hit = context->hit;
  if (hit && overrides(hit->spamState, message.evidence) && !isForbidden(hit->spamState, message.rules)) {
    Scoring verdict;
    verdict.score = hit->spamScore;
    verdict.spamState = hit->spamState;
    verdict.cause = hit->cause;
    message.evidence.restore(verdict);
  }
  context->message = nullptr;
  context->state = QXRT_context::idle;
}

// --- On the client's thread ---

void QXRT::answerLookups(int64_t now) {
  for (uint32_t i = 0; i < contextsEnd_; ++i) {
    QXRT_context* context = contexts_[i];
    if (!context) continue;
    int state = context->state;
    if (state == QXRT_context::handedBack) {
      contexts_[i] = nullptr;
      delete context;
    } else if (state == QXRT_context::posted &&
               context->state.compare_exchange_strong(state, QXRT_context::working)) {
      try {
        context->hit = find(*context->message);
        clusters_.add(context->message->links.qxPattern.block());
      } catch (const std::bad_alloc&) {  // no hit is an answer, too
      }
      lastLookup_ = now;
      context->state = QXRT_context::answered;
    }
  }
}

// The first list that holds a value of the message.
const QXRT_list* QXRT::find(const TQXMSG& message) {
  for (QXRT_list& list : lists_) {
    if (!appliesTo(list, message.host.profil)) continue;
    list.used = true;
    if (holdsAny(list, message)) return &list;
  }
  return nullptr;
}
