#include "engine/qxgniclient.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>

#include "compiler/qxlzma.h"
#include "core/purse.h"
#include "dictionary/hostfile.h"
#include "message/fieldwriters.h"
#include "network/openssluse.h"
#include "network/sockets.h"
#include "ostrel.h"

const char* qxgniConfig = "/etc/ostrel/qxgni.conf";

namespace {

constexpr int32_t kWholeReport = 100;  // the rate that reports each message once
constexpr int32_t kHighestRate = 10'000;
constexpr int32_t kMostAnnounced = 200;     // recipients that count without being known
constexpr uint32_t kMostRecipients = 1000;  // that count
constexpr uint32_t kRecordSize = 131'054;
constexpr uint32_t kForPacking = 5000;  // is paid beside what copies of the record cost

// Of a line "192.0.2.1:9000".
std::optional<sockaddr_in> addressOf(TBLOCK port) {
  const STR host(TBLOCK::BlockBeforeChar(port, ':').trimmed());
  sockaddr_in server = {};
  server.sin_family = AF_INET;
  const int32_t number = TBLOCK::BlockToInt(port.trimmed().first(9));
  server.sin_port = htons(static_cast<uint16_t>(number));
  if (number <= 0 || number > UINT16_MAX || !inet_aton(host.c_str(), &server.sin_addr)) return {};
  return server;
}

// One of the servers, by the clock. None when it can't be reached by what is written of it.
std::optional<sockaddr_in> chooseServer(const HSTUFF& dictionary, std::vector<std::string>& problems) {
  BLOCK file;
  const HostFile result = qxgniConfig ? loadHostFile(qxgniConfig, false, file) : HostFile::missing;
  if (result != HostFile::loaded && result != HostFile::missing)
    problems.push_back(faultOf(qxgniConfig, result));
  TBLOCKVECT servers;
  for (TBLOCK rest = file.block(); !rest.empty();) {
    const TBLOCK line = TBLOCK::BlockNextLine(rest);
    if (!line.empty() && line.front() != '#' && line.front() != ';') servers.append(line);
  }
  if (!servers.count()) dictionary.sectionToBlockList("QXGNI-Servers", servers);
  if (!servers.count()) return {};

  for (const TBLOCK server : servers)
    if (!addressOf(server))
      problems.push_back("statistics report: no address and port, such as 192.0.2.1:9000: " + STR(server));
  return addressOf(servers[static_cast<uint32_t>(time(nullptr)) % servers.count()]);
}

// The number that hosts and service share; 0 when none is configured, nothing when it can't be read.
std::optional<uint64_t> mixingOf(const STR& text) {
  uint64_t mixing = 0;
  const char* const end = text.data() + text.size();
  const auto [read, error] = std::from_chars(text.data(), end, mixing, 16);
  if (!text.empty() && (error != std::errc() || read != end)) return {};
  return mixing;
}

// The cipher for the reports from now on: its secret key is the one with the highest id.
Crypto newCipher(const HSTUFF& dictionary, uint64_t mixing, std::vector<std::string>& problems) {
  Crypto crypto(mixing, static_cast<uint32_t>(time(nullptr)));

  const TQKLINE* newest = nullptr;
  for (const TQKLINE& line : dictionary.lines(dictionary.sectionByName("QXGNI-AESKey")))
    if (line.score >= (newest ? newest->score : 0)) newest = &line;
  if (newest) {
    const TBLOCK text = dictionary.lineText(*newest);
    STR decoded(text.len, 0);
    WBLOCK key = writable(decoded);
    TBLOCK::BlockUnbase64(text, key, true);
    if (!crypto.setAesDicoKey(key, newest->score))
      problems.push_back("statistics report: the secret key isn't used: it hasn't 32 bytes");
  }
  return crypto;
}

// The number at the start of a text; nine characters can't overflow, and no larger ones are of use.
int32_t numberIn(TBLOCK text, int32_t otherwise) {
  return TBLOCK::BlockToInt(text.first(9), otherwise);
}

// A start that makes no sense is set anew.
int32_t millisecondsSince(WCLK& start) {
  if (!start.tv_sec) return 0;
  WCLK now;
  clock_gettime(CLOCK_REALTIME, &now);
  const auto seconds = static_cast<uint32_t>(now.tv_sec - start.tv_sec);
  if (seconds >= INT32_MAX / 1000) {
    start = now;
    return 0;
  }
  const auto fraction = static_cast<int32_t>((now.tv_nsec - start.tv_nsec) / 1'000'000);
  return std::max(0, static_cast<int32_t>(seconds) * 1000 + fraction);
}

// The lines that all reports of a message have at their end.
BLOCK fieldsOf(const TQXMSG& message) {
  BLOCK fields(kRecordSize);
  KVData lines(fields);
  writeRegexFields(message, "QXGNI-Fields", lines);
  lines.finish();
  return fields;
}

// A report that tells a number of recipients, the first by its index; behind the last comes the first again.
BLOCK reportOf(const TQXMSG& message, TBLOCK source, int32_t milliseconds, uint32_t firstRecipient,
               uint32_t recipients, TBLOCK fields) {
  const MailboxFacts& mailboxes = message.mailboxes;
  const TBLOCK userId = toBlock("UserId");
  BLOCK record(kRecordSize);
  KVData lines(record);
  lines.writeBlock(toBlock("Src"), source);
  lines.writeTime(toBlock("Time"), message.relays.receivedTime);
  lines.writeBlock(toBlock("Version"), message.dicoVersion.block());
  lines.writeTime(toBlock("AnalysisTime"), milliseconds);
  if (message.host.profil.patternStrCount("OUT") && !mailboxes.fromUserId.empty())
    lines.writeBlock(userId, mailboxes.fromUserId.block());
  for (uint32_t i = 0; i < recipients; ++i)
    lines.writeBlock(userId, mailboxes.toUserId[(firstRecipient + i) % mailboxes.toUserId.count()].block());
  lines.finish();
  if (const uint32_t room = record.capacity() - record.length(); fields.len > room)
    for (fields.len = room; !fields.empty() && fields.back() != '\n';) --fields.len;  // whole lines
  record.add(fields.ptr, fields.len);
  return record;
}

}  // namespace

void QxgniClient::init(const HSTUFF& dictionary, const QxConfig& config, std::vector<std::string>& problems) {
  const std::optional<sockaddr_in> server = chooseServer(dictionary, problems);
  const std::optional<uint64_t> mixing = mixingOf(config.qxgniMixing);
  if (!mixing)
    problems.push_back(
        "statistics report: is off, since qxgni_mixing isn't a number of 1 to 16 hexadecimal digits");
  if (!server || !mixing) return close();
  OpensslUse::prepare();
  crypto_ = newCipher(dictionary, *mixing, problems);
  server_ = *server;
  if (socket_ < 0) socket_ = aboveStandardStreams(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
}

void QxgniClient::close() {
  if (socket_ >= 0) ::close(socket_);
  socket_ = -1;
}

void QxgniClient::send(const TQXMSG& message, WCLK start) {
  if (socket_ < 0 || message.rules.hold("No-QXGNI")) return;
  const uint32_t ids = message.mailboxes.toUserId.count();
  uint32_t recipients = 0;  // that count one by one; 0: all are told together
  std::optional<TBLOCK> source = message.paramValue("qxgni=");
  if (!source) {
    source = message.rules.first("QXGNI").name;
    const TBLOCK announced = message.paramValue("nb_rcptto=").value_or(TBLOCK{});
    recipients = static_cast<uint32_t>(std::clamp(numberIn(announced, 0), 0, kMostAnnounced));
    recipients = std::min(std::max(recipients, ids), kMostRecipients);
  }
  if (source->empty()) return;
  TBLOCK rateText = *source;
  const TBLOCK name = TBLOCK::BlockBeforeChar(rateText, '@');
  const int32_t rate = std::clamp(numberIn(rateText, kWholeReport), -kHighestRate, kHighestRate);

  std::optional<BLOCK> fields;
  uint32_t sent = 0, first = 0;
  for (uint32_t left = recipients;; --left) {
    for (uint32_t due = takeDue(rate); due; --due, ++sent) {
      if (!sent && ids) first = left % ids;
      const uint32_t told = left ? sent < ids : ids;
      if (!fields) fields = fieldsOf(message);
      sendReport(
          reportOf(message, name, millisecondsSince(start), left ? first + sent : 0, told, fields->block()),
          message.rules.hold("No-cryptedQXGNI"));
    }
    if (left <= 1) break;
  }
}

// Adds a rate to the counter and takes out the whole reports that it holds then.
uint32_t QxgniClient::takeDue(int32_t rate) {
  int32_t before = counter_, sum;
  do sum = static_cast<int32_t>(std::max<int64_t>(int64_t{before} + rate, INT32_MIN));
  while (!counter_.compare_exchange_weak(before, sum < kWholeReport ? sum : sum % kWholeReport));
  return sum < kWholeReport ? 0 : static_cast<uint32_t>(sum / kWholeReport);
}

void QxgniClient::sendReport(BLOCK record, bool plain) const {
  Purse::pay(kForPacking);
  if (QXLZMA::Encode(record, 1) != QXLZMA::kOk) return;
  const std::optional<STR> datagram = plain ? STR(record.block()) : crypto_.frame(record.block());
  if (!datagram) return;
  sendto(socket_, datagram->data(), datagram->size(), MSG_DONTWAIT,
         reinterpret_cast<const sockaddr*>(&server_), sizeof server_);
}
