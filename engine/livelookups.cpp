// Lookups of messages in the live lists: the side of the host's threads, then that of the client's.
#include <algorithm>
#include <new>
#include <utility>

#include "engine/qxrt.h"
#include "message/tqxmsg.h"

namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

// Counted from Check_async on, so work that the host does in between uses it up.
constexpr milliseconds kPatience{100};

// Whether the verdict of a list may replace that of a message.
bool overrides(int32_t status, const Evidence& evidence) {
  if (status == evidence.spamState) return false;
  // A virus gives way only to clean, spam to all but QX_COMMERCIAL_DCE. A clean message with a
  // score of -999 can still be overruled, one with -1000 can't.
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

// No profiles means that the list is for all; an excluded one wins over a wanted one.
bool appliesTo(const QXRT_list& list, const TBLOCKVECT& words) {
  return (!list.profiles.count() || anyMatches(words, list.profiles)) &&
         !anyMatches(words, list.excludedProfiles);
}

// The values of a message that a list is asked for.
void collect(const QXRT_list& list, const TQXMSG& message, STRVECT& out) {
  TBLOCKVECT values;
  STR buffer;
  for (const QXRT_variable& variable : list.variables) {
    values.empty();
    message.setRegexFields(variable.field, {}, values);
    for (const TBLOCK value : values) {
      const TBLOCK part = variable.part(value);
      if (part.empty()) continue;
      out.addUnique(TQEXPR::ApplyFunc(part, variable.function, buffer, &message.dico.index()));
    }
  }
}

// On the client's thread: the first list that holds one of its values. None when nobody waits any more.
const QXRT_list* find(QXRT_context& context) {
  for (QXRT_context::Question& question : context.questions) {
    question.list->used = true;
    for (const STR& value : question.values) {
      // Asked before each value, since Get_result may give up or Unregister hand the context back
      // meanwhile.
      if (context.state != QXRT_context::working) return nullptr;
      if (question.list->holds(value.block())) return question.list;
    }
  }
  return nullptr;
}

}  // namespace

// Claims the first free slot from hint on, going round the table; null when none is free.
QXRT_context* QXRT::Register(uint32_t hint) {
  if (!contexts_) return nullptr;
  auto context = std::make_unique<QXRT_context>();
  for (uint32_t i = 0; i < kContexts; ++i) {
    const uint32_t slot = (hint + i) % kContexts;
    QXRT_context* none = nullptr;
    // Must precede the exchange: from then on the client's thread can see the context.
    context->slot = slot;
    if (!contexts_[slot].compare_exchange_strong(none, context.get())) continue;
    // Raises the end to slot + 1 if it is lower and never lowers it; answerLookups looks at no
    // slot behind it.
    uint32_t end = contextsEnd_;
    while (end <= slot && !contextsEnd_.compare_exchange_weak(end, slot + 1)) continue;
    return context.release();
  }
  return nullptr;
}

void QXRT::Unregister(QXRT_context* context) {
  if (!contexts_ || !context) return;
  // Not in the table, so the client's thread can't find it and it can go at once.
  if (contexts_[context->slot] != context) {
    delete context;
    return;
  }
  context->state = QXRT_context::handedBack;  // the client may be at work: it deletes it
}

uint32_t QXRT::GetContextCount() const {
  uint32_t count = 0;
  // Includes contexts handed back that the client hasn't deleted yet.
  for (uint32_t i = 0; i < contextsEnd_; ++i) count += contexts_[i] != nullptr;
  return count;
}

void QXRT::Check_async(QXRT_context* context, TQXMSG* message) try {
  if (!contexts_ || !context || !message || !runsHere()) return;
  const int state = context->state;
  // In any other state the client's thread may still be reading the questions that are about to be
  // replaced.
  if (state != QXRT_context::idle && state != QXRT_context::answered) return;
  context->start = steady_clock::now();
  context->hit = nullptr;
  context->pattern = message->links.qxPattern;
  // The count is from before this message, whose pattern is added in answerLookups.
  if (message->host.clusterSize.empty())
    message->host.clusterSize = std::to_string(clusters_->size(context->pattern.block()));
  context->questions.clear();
  for (QXRT_list& list : *lists_) {
    if (!appliesTo(list, message->host.profil)) continue;
    context->questions.push_back({&list, {}});
    collect(list, *message, context->questions.back().values);
  }
  context->message = message;
  const bool registered = contexts_[context->slot] == context;
  // The state goes last, as it hands the context to the client's thread. One without a slot would
  // never be served: it counts as answered with no hit, so that Get_result needn't wait.
  context->state = registered ? QXRT_context::posted : QXRT_context::answered;
} catch (const std::bad_alloc&) {  // the message keeps its verdict
}

void QXRT::Get_result(QXRT_context* context) {
  if (!context || !context->message) return;
  TQXMSG& message = *std::exchange(context->message, nullptr);
  for (int state; (state = context->state) != QXRT_context::answered;) {
    if (steady_clock::now() - context->start <= kPatience) {
      std::this_thread::sleep_for(milliseconds(1));
      continue;
    }
    // Still posted, the question is withdrawn; in work, the context is left as abandoned and the
    // client makes it idle. If the exchange fails, the state has just moved on and the loop looks
    // again, so an answer at the last moment counts.
    const int left = state == QXRT_context::posted ? QXRT_context::idle : QXRT_context::abandoned;
    if (context->state.compare_exchange_strong(state, left)) return;
  }
  const QXRT_list* const hit = context->hit;
  if (hit && overrides(hit->spamState, message.evidence) && !isForbidden(hit->spamState, message.rules)) {
    Scoring verdict;
    verdict.score = hit->spamScore;
    verdict.spamState = hit->spamState;
    verdict.cause = hit->cause;
    message.evidence.restore(verdict);
  }
  context->state = QXRT_context::idle;
}

// --- On the client's thread for lookups ---

void QXRT::answerLookups(int64_t now) {
  for (uint32_t i = 0; i < contextsEnd_; ++i) {
    QXRT_context* context = contexts_[i];
    if (!context) continue;
    int state = context->state;
    if (state == QXRT_context::handedBack) {
      // The slot is cleared before the delete, so that nobody finds a dead context in it.
      contexts_[i] = nullptr;
      delete context;
    } else if (state == QXRT_context::posted &&
               context->state.compare_exchange_strong(state, QXRT_context::working)) {
      context->hit = find(*context);
      try {
        clusters_->add(context->pattern.block());
      } catch (const std::bad_alloc&) {  // costs a count
      }
      lastLookup_ = now;
      state = QXRT_context::working;
      // Fails when the host gave up or handed the context back. Abandoned becomes idle, ready for
      // Check_async; handedBack stays, and the next round deletes it.
      if (!context->state.compare_exchange_strong(state, QXRT_context::answered) &&
          state == QXRT_context::abandoned)
        context->state.compare_exchange_strong(state, QXRT_context::idle);
    }
  }
}
