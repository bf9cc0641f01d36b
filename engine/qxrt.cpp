/*
 * Two threads serve the client: one answers posted lookups, the other starts downloads and runs
 * the HTTP reactor. The reactor calls back into the methods below, which find their list through
 * the session; Free is the last of them. The flags of a list steer this: startDownloads takes
 * those that are used and not busy, and Free clears busy. Without a dictionary, or when a thread
 * can't be started, there are no contexts and so no lookups.
 */
#include "engine/qxrt.h"

#include <fcntl.h>

#include <ctime>
#include <system_error>

#include "core/ascii.h"
#include "mime/header.h"

namespace {

// Valid for the sessions of startDownloads, which passes Send the list's address. The deque is
// filled before the threads start, so no list moves later.
QXRT_list& listOf(HTTP_client_session& session) {
  return *static_cast<QXRT_list*>(session.user);
}

// For logs: queries may hold secrets, so addresses end at their '?'.
std::string withoutQueries(std::string_view text) {
  std::string shown;
  bool inQuery = false;
  for (const char c : text) {
    // A query lasts until the next white space, then text is shown again: "GET /l?key=secret
    // HTTP/1.1" becomes "GET /l HTTP/1.1".
    inQuery = c == '?' || (inQuery && !(BitChars[static_cast<uint8_t>(c)] & bitWhiteSpace));
    if (!inQuery) shown += c;
  }
  return shown;
}

// Begins the log of a download; false when there is none.
bool openLog(QXRT_list& list) {
  if (list.cachePath.empty()) return false;
  const std::string path = list.cachePath + ".log";
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600);
  if (file >= 0) list.log.reset(fdopen(file, "w"));
  return list.log != nullptr;
}

// Adds to the log of the session's list, if there is one.
void writeLog(HTTP_client_session& session, const char* what, std::string_view bytes) {
  FILE* const log = listOf(session).log.get();
  if (!log) return;
  fprintf(log, "%p:%s %s", static_cast<void*>(&session), what, withoutQueries(bytes).c_str());
  fflush(log);
}

}  // namespace

QXRT::QXRT(std::shared_ptr<const HSTUFF> dictionary, const QxConfig* config)
    : dictionary_(std::move(dictionary)) {
  if (!dictionary_) return;
  const STR directory = config ? config->livelistDir : STR();
  if (config) proxy_ = config->livelistProxy;
  const int32_t timestamp = TBLOCK::BlockToInt(dictionary_->stringValue("param", "timestamp"));
  for (const TQKLINE& line : dictionary_->lines(dictionary_->sectionByName("LiveList")))
    lists_->emplace_back(dictionary_->lineText(line), directory, timestamp);
  const auto sessions = std::max<size_t>(lists_->size(), 1);
  http_ = std::make_unique<HTTPclient>(*this, sessions, config ? config->opensslCerts : STR());

  contexts_ = std::make_unique<std::atomic<QXRT_context*>[]>(kContexts);
  // bad_alloc is caught inside the loop, so that a failed step is tried again; if it left the
  // thread's function, the process would end.
  const auto repeat = [this](auto step) {
    return std::thread([this, step] {
      while (!stop_) try {
          step();
        } catch (const std::bad_alloc&) {  // later there may be memory again
          std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    });
  };
  try {
    lookups_ = repeat([this] {
      const int64_t now = Poll::Now();
      answerLookups(now);
      clusters_->publish(now);
      // Wakes about 100 times a second when idle, but up to 1000 times shortly after a lookup.
      std::this_thread::sleep_for(std::chrono::milliseconds(now - lastLookup_ < 6 ? 1 : 10));
    });
    downloads_ = repeat([this] {  // apart, since the names of servers may take long to find
      startDownloads();
      http_->reactor.Select(10);
    });
  } catch (const std::system_error&) {
    // The first thread may run already; it must be joined before the contexts that it reads are
    // freed.
    stop();
    contexts_.reset();  // nobody would answer
  }
}

void QXRT::stop() {
  stop_ = true;
  for (std::thread* thread : {&lookups_, &downloads_})
    if (thread->joinable()) thread->join();
}

QXRT::~QXRT() {
  if (!runsHere()) {  // the other process's threads may have been at work in all of this
    // A forked child lacks these threads, but the copied objects still count as joinable, and
    // destroying such a std::thread ends the process. So empty ones are built over them.
    for (std::thread* thread : {&lookups_, &downloads_}) std::construct_at(thread);
    static_cast<void>(lists_.release());
    static_cast<void>(clusters_.release());
    static_cast<void>(contexts_.release());
    static_cast<void>(http_.release());
    return;
  }
  stop();
  for (uint32_t i = 0; i < contextsEnd_; ++i) delete contexts_[i].load();
  http_.reset();  // tells of the sessions that are open
}

// Lists that nobody has looked into since the last time stay as they are.
void QXRT::startDownloads() {
  const int64_t now = Poll::Now();
  for (QXRT_list& list : *lists_) {
    // With a frequency of 60, a turn at 500 sets idleUntil to 560, so the next can come at 561;
    // with -1 it is 499, which holds nothing back.
    if (!list.used || list.busy || now <= list.idleUntil) continue;
    list.asked = time(nullptr);
    const char* proxy = proxy_.empty() ? nullptr : proxy_.c_str();
    if (http_->Send(list.request().c_str(), HTTP_GET, &list, nullptr, proxy)) {
      // Cleared at the start, so a further download needs a further use. When Send fails it stays
      // set, and the list is tried again after idleUntil.
      list.used = false;
      list.busy = true;
    } else if (openLog(list)) {
      fprintf(list.log.get(), "NOK no way to %s\n", withoutQueries(proxy ? proxy : list.url).c_str());
      list.log.reset();
    }
    list.idleUntil = now + list.updateFrequency;
  }
}

int QXRT::Init(HTTP_client_session& session, _http_query& request) {
  request.accept = "text/plain";
  QXRT_list& list = listOf(session);
  // Stays false unless the whole answer arrives and update() finds no fault, so Free reports a
  // broken session as NOK.
  list.complete = false;
  openLog(list);
  return 0;
}

int QXRT::Log_session(std::string_view bytes, HTTP_client_session& session, bool sent) {
  writeLog(session, sent ? ">>" : "<<", bytes);
  return 0;
}

int QXRT::ReceiveResponseHeader(HTTP_client_session& session, const _http_response& response) {
  if (response.code() != 200) return 1;
  if (response.contentEncoding && !response.contentEncoding->starts_with("identity")) {
    writeLog(session, " Failure:", "the list is packed, which nobody asked for\n");
    return 1;
  }
  QXRT_list& list = listOf(session);
  list.download.empty();
  list.answered = time(nullptr);
  const std::string_view type = response.contentType.value_or("");
  list.isHtml = startsWithNoCase(type, "text/html");
  const TBLOCK charset = HeaderParam(toBlock(type), "charset");
  if (!charset.empty()) {
    list.charset.setName(charset);
    list.charset.name = {};  // its bytes go away
  }
  return 0;
}

int QXRT::ReceiveResponseData(HTTP_client_session& session, std::string_view bytes) try {
  return !listOf(session).download.add(toBlock(bytes));
} catch (const std::bad_alloc&) {  // the list stays as it is
  return 1;
}

int QXRT::ReceiveResponseEnd(HTTP_client_session& session) {
  QXRT_list& list = listOf(session);
  // Only here, with the whole answer in, is the list updated; after an earlier failure it keeps
  // its old entries.
  const char* fault = list.update();
  if (fault) writeLog(session, " Failure:", std::string(fault) + '\n');
  list.complete = !fault;
  return 1;
}

int QXRT::Failure(HTTP_client_session& session, std::string_view bytes) {
  writeLog(session, " Failure:", std::string(bytes) + '\n');
  return 0;
}

int QXRT::Free(HTTP_client_session& session) {
  QXRT_list& list = listOf(session);
  if (list.log) {
    fprintf(list.log.get(), "%p %s in %llds, l:%u s:%u %s\n", static_cast<void*>(&list),
            list.complete ? "OK" : "NOK", static_cast<long long>(time(nullptr) - list.asked), list.count(),
            list.size() ? list.size() : list.download.length(), withoutQueries(session.url).c_str());
    list.log.reset();
  }
  // The pause counts anew from the end of the download. Were busy left set, startDownloads would
  // pass the list over for good.
  list.idleUntil = Poll::Now() + list.updateFrequency;
  list.busy = false;
  return 0;
}
