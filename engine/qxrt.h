// QXRT, the live-list client: looks scanned messages up in lists that it keeps fresh from their servers.
//
// QxStartLiveLists gives a context one, which all its scans ask. A host may also have one of its own, from
// the dictionary and configuration of its context: each of its scanning threads registers a lookup context;
// for each message it posts a lookup when the scan is done, then collects the answer, which may replace the
// verdict. One thread of the client answers all lookups, another one fetches the lists. A child of the host
// has no such threads: there the client answers nothing, and a new one is to be made.
#pragma once

#include <unistd.h>

#include <atomic>
#include <chrono>
#include <deque>
#include <memory>
#include <thread>
#include <vector>

#include "core/lasting.h"
#include "core/strvect.h"
#include "dictionary/hstuff.h"
#include "dictionary/qxconfig.h"
#include "engine/clustercounts.h"
#include "engine/livelist.h"
#include "network/httpclient.h"
#include "ostrel.h"

struct QXRT_context {
  // Both sides pass the context on by its state. Whoever waits no longer takes a lookup back, or abandons it
  // when the client is at work: that ends then, and the context is idle again.
  enum State { idle = 1, posted, answered, handedBack, working, abandoned };
  std::atomic<int> state = idle;
  uint32_t slot = 0;
  TQXMSG* message = nullptr;  // only the host's side knows it
  std::chrono::steady_clock::time_point start;

  // What is looked up: values for each list that applies. They are the client's until it has answered.
  struct Question {
    QXRT_list* list;
    STRVECT values;
  };
  std::vector<Question> questions;
  STR pattern;                     // of the message
  const QXRT_list* hit = nullptr;  // the answer
};

class QXRT : public HTTPclientManager {
 public:
  // Lists of the dictionary's section "LiveList"; both may be null.
  OSTREL_EXPORT QXRT(std::shared_ptr<const HSTUFF> dictionary, const QxConfig* config);
  OSTREL_EXPORT explicit QXRT(const RO_CONTEXT& context);  // with what a context has
  OSTREL_EXPORT ~QXRT() override;
  QXRT(const QXRT&) = delete;
  QXRT& operator=(const QXRT&) = delete;

  bool runsHere() const { return process_ == getpid(); }  // not in another process

  // --- Lookups (livelookups.cpp), from any thread, a context each ---

  // A context, or null when there are too many or the client doesn't run. The hint says where to look for a
  // free place.
  OSTREL_EXPORT QXRT_context* Register(uint32_t hint);
  OSTREL_EXPORT void Unregister(QXRT_context* context);
  OSTREL_EXPORT uint32_t GetContextCount() const;
  // Lists that can be asked here.
  uint32_t listCount() const { return contexts_ && runsHere() ? static_cast<uint32_t>(lists_->size()) : 0; }
  // Posts what is to be known of a message.
  OSTREL_EXPORT void Check_async(QXRT_context* context, TQXMSG* message);
  // Waits for the answer, at most 100 ms since then, and applies it to the message.
  OSTREL_EXPORT void Get_result(QXRT_context* context);

  // --- Downloads: what the HTTP client tells (qxrt.cpp) ---

  int Init(HTTP_client_session& session, _http_query& request) override;
  int Log_session(std::string_view bytes, HTTP_client_session& session, bool sent) override;
  int ReceiveResponseHeader(HTTP_client_session& session, const _http_response& response) override;
  int ReceiveResponseData(HTTP_client_session& session, std::string_view bytes) override;
  int ReceiveResponseEnd(HTTP_client_session& session) override;
  int Failure(HTTP_client_session& session, std::string_view bytes) override;
  int Free(HTTP_client_session& session) override;

 private:
  static constexpr uint32_t kContexts = 16384;

  void stop();
  void startDownloads();
  void answerLookups(int64_t now);

  const LastingReader reader_;
  const pid_t process_ = getpid();
  const std::shared_ptr<const HSTUFF> dictionary_;
  STR proxy_;
  std::unique_ptr<std::deque<QXRT_list>> lists_ = std::make_unique<std::deque<QXRT_list>>();
  std::unique_ptr<HTTPclient> http_;

  std::unique_ptr<std::atomic<QXRT_context*>[]> contexts_;  // null: no lookups
  std::atomic<uint32_t> contextsEnd_ = 0;                   // behind the last place that was ever taken
  int64_t lastLookup_ = Poll::Now();

  std::unique_ptr<ClusterCounts> clusters_ = std::make_unique<ClusterCounts>(lastLookup_);

  std::atomic<bool> stop_ = false;
  std::thread lookups_, downloads_;
};
