// How HTTPclient reads responses.
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <utility>

#include "network/httpclient.h"

void HTTPclient::ReadyToRead(int, void* user, Poll&, _poll_el&) {
  auto& session = *static_cast<Session*>(user);
  if (session.state == HttpState::handshake)
    shakeHands(session);
  else
    receive(session, false);
}

void HTTPclient::Down(int, void* user, Poll&, _poll_el&) {
  auto& session = *static_cast<Session*>(user);
  if (session.state == HttpState::awaitHeader || session.state == HttpState::receiveBody)
    receive(session, true);  // the end may be there already
  else
    end(session, [&] { manager_.Down(session); });
}

void HTTPclient::Timeout(int, void* user, Poll&, _poll_el& slot, int64_t) {
  auto& session = *static_cast<Session*>(user);
  end(session, [&] { manager_.Timeout(session, slot.idleTimeout); });
}

void HTTPclient::receive(Session& session, bool hungUp) {
  constexpr int kReads = 16;  // then other sessions get their turn
  for (int reads = 0; session.descriptor >= 0; ++reads) {
    if (reads >= kReads && !hungUp && !(session.tls && session.tls->pending())) return;
    char* const window = session.window.data();
    std::memmove(window, window + session.begin, session.end - session.begin);
    session.end -= std::exchange(session.begin, 0);
    const size_t room = session.window.size() - session.end;
    const ssize_t n = session.tls ? session.tls->recv(window + session.end, room)
                                  : recv(session.descriptor, window + session.end, room, 0);
    if (n > 0) {
      session.end += static_cast<size_t>(n);
      Update(session);
      continue;
    }
    const int error = n < 0 ? errno : 0;
    if (error == EAGAIN && !hungUp) return;
    if (!error && session.state == HttpState::receiveBody && !session.chunked && !session.remaining)
      end(session, [&] { manager_.ReceiveResponseEnd(session); });
    else if (!error || hungUp || error == ECONNRESET)
      end(session, [&] { manager_.Down(session); });
    else
      end(session, [&] { manager_.RecvFailure(error, session); });
    return;
  }
}

void HTTPclient::Update(Session& session) {
  while (session.begin < session.end && consume(session)) continue;
}

// Takes the next item of what was received; false when more must come first or nothing more is wanted.
bool HTTPclient::consume(Session& session) {
  switch (session.state) {
    case HttpState::awaitTunnel:
    case HttpState::awaitHeader:
      return readHeader(session);
    case HttpState::receiveBody:
      return session.chunked ? readChunk(session) : readBody(session, session.remaining);
    case HttpState::idle:
      session.begin = session.end;
      return false;
    default:
      return fail(session, session.held());
  }
}

bool HTTPclient::readHeader(Session& session) {
  // The line end behind an earlier chunked body may come late.
  session.begin += std::min(session.held().find_first_not_of("\r\n"), session.held().size());
  const std::string_view held = session.held();
  const size_t end = held.find("\r\n\r\n");
  if (end == held.npos) return held.size() == session.window.size() && fail(session, held);
  const std::string_view header = held.substr(0, end + 4);
  session.begin += header.size();  // its bytes stay until more are received

  manager_.Log_session(header, session, false);
  if (!http_parseResponse(header, session.response) || session.response.version == HTTP_none)
    return fail(session, header);
  if (session.state == HttpState::awaitTunnel) {
    if (session.response.code() / 100 != 2) return fail(session, header);
    session.state = HttpState::handshake;
    reactor.SetMode(*session.slot, poll_write);
    return false;
  }
  if (manager_.ReceiveResponseHeader(session, session.response)) {
    Close(session);
    return false;
  }
  session.state = HttpState::receiveBody;
  session.chunked = http_isChunked(session.response.transferEncoding);
  return session.chunked || !session.response.contentLength || readLength(session, header);
}

bool HTTPclient::readLength(Session& session, std::string_view header) {
  std::string_view digits = *session.response.contentLength;
  digits = digits.substr(0, digits.find_last_not_of(" \t") + 1);
  const auto [end, error] = std::from_chars(digits.begin(), digits.end(), session.remaining);
  if (error != std::errc() || end != digits.end() || session.remaining > longestBody)
    return fail(session, header);
  if (!session.remaining) finish(session);
  return true;
}

bool HTTPclient::readChunk(Session& session) {
  constexpr std::string_view lineEnd = "\r\n";
  const std::string_view held = session.held();
  if (session.remaining > lineEnd.size()) return readBody(session, session.remaining - lineEnd.size());
  if (session.remaining) {
    const std::string_view behind = held.substr(0, lineEnd.size());
    if (!lineEnd.starts_with(behind)) return fail(session, held);
    if (behind.size() < lineEnd.size()) return false;
    session.begin += lineEnd.size();
    session.remaining = 0;
    return true;
  }
  uint32_t size;
  const int line = http_chunkSize(held, size);
  if (line < 0) return fail(session, held);
  session.begin += static_cast<size_t>(line);
  if (!line) return false;
  if (size)
    session.remaining = size + lineEnd.size();
  else
    finish(session);
  return true;
}

// Passes on at most so many bytes; 0: all that there are.
bool HTTPclient::readBody(Session& session, uint64_t most) {
  std::string_view bytes = session.held();
  if (most) bytes = bytes.substr(0, static_cast<size_t>(std::min<uint64_t>(most, bytes.size())));
  session.received += bytes.size();
  if (session.received > longestBody) return fail(session, "the body is too long");
  session.begin += bytes.size();
  if (manager_.ReceiveResponseData(session, bytes)) {
    Close(session);
    return false;
  }
  if (session.remaining && !(session.remaining -= bytes.size())) finish(session);
  return true;
}

void HTTPclient::finish(Session& session) {
  session.state = HttpState::idle;
  session.begin = session.end;
  if (manager_.ReceiveResponseEnd(session)) Close(session);
}
