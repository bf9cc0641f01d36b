// QxgniClient: tells a report service about a sample of the scanned messages, a UDP datagram each. It is off
// until a server is named; which messages are told, and how often, the host or the dictionary says.
#pragma once

#include <netinet/in.h>

#include <atomic>
#include <ctime>
#include <string>
#include <vector>

#include "dictionary/hstuff.h"
#include "dictionary/qxconfig.h"
#include "engine/crypto.h"

struct TQXMSG;

using WCLK = timespec;  // when a scan began, by the real-time clock

class QxgniClient {
 public:
  QxgniClient() = default;
  ~QxgniClient() { close(); }
  QxgniClient(const QxgniClient&) = delete;
  QxgniClient& operator=(const QxgniClient&) = delete;

  // Chooses a server and makes new keys. Not while messages are sent. Adds what is of no use to the problems.
  // When it throws, nothing has changed.
  void init(const HSTUFF& dictionary, const QxConfig& config, std::vector<std::string>& problems);
  void close();
  // Sends the reports that are due for a message, if any. Any number of threads may call it at once.
  void send(const TQXMSG& message, WCLK start);

 private:
  uint32_t takeDue(int32_t rate);
  void sendReport(BLOCK record, bool plain) const;

  int socket_ = -1;
  sockaddr_in server_ = {};
  std::atomic<int32_t> counter_ = 0;  // of hundredths of a report
  Crypto crypto_;
};
