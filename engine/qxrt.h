// QXRT, the live-list client: looks scanned messages up in lists that it keeps fresh from their servers.
//
// A host that wants live lists makes one, from the dictionary and configuration of its context. Each of its
// scanning threads registers a lookup context; for each message it posts a lookup when the scan is done, then
// collects the answer, which may replace the verdict. One thread of the client owns the lists, answers all
// lookups and does the downloads, so every answer comes from whole lists. A host that forks makes its client
// afterwards: children have no such thread.
#pragma once

#include <atomic>
#include <chrono>
#include <deque>
#include <memory>
#include <thread>

#include "core/lasting.h"
#include "dictionary/hstuff.h"
#include "dictionary/qxconfig.h"
#include "engine/clustercounts.h"
#include "engine/livelist.h"
#include "message/tqxmsg.h"
#include "network/httpclient.h"

struct QXRT_context {
  // Both sides pass the context on by its state. Whoever posted may take a lookup back until it is worked on.
  enum State { idle = 1, posted, answered, handedBack, working };
  std::atomic<int> state = idle;
  uint32_t slot = 0;
  TQXMSG* message = nullptr;
  std::chrono::steady_clock::time_point start;
  const QXRT_list* hit = nullptr;  // the answer
};

class QXRT : public HTTPclientManager {
 public:
  // Lists of the dictionary's section "LiveList"; both may be null.
  OSTREL_EXPORT QXRT(std::shared_ptr<const HSTUFF> dictionary, const QxConfig* config);
  OSTREL_EXPORT ~QXRT() override;
  QXRT(const QXRT&) = delete;
  QXRT& operator=(const QXRT&) = delete;

  // --- Lookups (livelookups.cpp), from any thread, a context each ---

  // A context, or null when there are too many or the client doesn't run. The hint says where to look for a
  // free place.
  OSTREL_EXPORT QXRT_context* Register(uint32_t hint);
  OSTREL_EXPORT void Unregister(QXRT_context* context);
  OSTREL_EXPORT uint32_t GetContextCount() const;
  // Posts a message, which must stay as it is until the result is there.
  OSTREL_EXPORT void Check_async(QXRT_context* context, TQXMSG* message);
  // Waits for the answer, at most about 100 ms, and applies it to the message.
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

  // On the client's thread.
  void Run();
  void startDownloads(int64_t now);
  void answerLookups(int64_t now);
  const QXRT_list* find(const TQXMSG& message);

  const LastingReader reader_;
  const std::shared_ptr<const HSTUFF> dictionary_;
  STR proxy_;
  std::deque<QXRT_list> lists_;
  std::unique_ptr<HTTPclient> http_;

  std::unique_ptr<std::atomic<QXRT_context*>[]> contexts_;  // null: no lookups
  std::atomic<uint32_t> contextsEnd_ = 0;                   // behind the last place that was ever taken
  int64_t lastLookup_ = Poll::Now();

  ClusterCounts clusters_{lastLookup_};

  std::atomic<bool> stop_ = false;
  std::thread thread_;
};
