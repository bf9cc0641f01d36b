// Takes a message in and parses it.
#include <algorithm>
#include <charconv>
#include <cstring>
#include <new>

#include "message/scanlimits.h"
#include "message/tqxmsg.h"

namespace {

// Takes the form off that SMTP gives a message on its way: a dot line at the end, and a second dot before
// each line that begins with one. `buffer` holds the message or is empty.
void undoSmtpForm(TBLOCK& message, BLOCK& buffer) {
  if (!message.view().ends_with("\r\n.\r\n")) return;
  if (!buffer.length() && !buffer.add(message)) throw std::bad_alloc();
  TBLOCK rest{message.len - 3, buffer.data()};
  uint8_t* out = buffer.data();
  const auto keep = [&](size_t n) {
    std::memmove(out, rest.ptr, n);
    out += n;
    rest.advance(static_cast<uint32_t>(n));
  };
  for (size_t i; (i = rest.view().find("\r\n..")) != std::string_view::npos;) {
    keep(i + 3);
    rest.advance(1);
  }
  keep(rest.len);
  message = TBLOCK::between(buffer.data(), out);
}

// Where the empty line behind the header begins; 0 without one.
uint32_t headerEnd(TBLOCK message) {
  const std::string_view text = message.first(ScanLimits::headerSearch).view();
  size_t end = text.find("\n\r\n");
  if (end == text.npos) end = text.find("\n\n");
  return end == text.npos ? 0 : static_cast<uint32_t>(end);
}

// How many bytes behind the header are looked at.
int64_t bodyLimit(const TBLOCKVECT& params) {
  for (const TBLOCK word : params) {
    if (!TBLOCK::IsBlockPrefixedByStr(word, "maxmsgsize=")) continue;
    TBLOCK value = word.from(word.find('=') + 1).trimmed();
    const bool negative = !value.empty() && value.front() == '-';
    if (negative || (!value.empty() && value.front() == '+')) value.advance(1);
    const std::string_view digits = value.view();
    uint32_t limit = UINT32_MAX;  // what is larger counts as this
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), limit);
    if (error == std::errc::invalid_argument) break;
    return negative ? -int64_t{limit} : limit;
  }
  return ScanLimits::analysedBody;
}

}  // namespace

bool TQXMSG::hasParam(const char* word) const {
  return std::ranges::any_of(param, [&](TBLOCK p) { return TBLOCK::EqualFolded(p, toBlock(word)); });
}

void TQXMSG::loadFromBlock(TBLOCK message, const char* mailbox, bool parseNow) {
  source = message;
  if (mailbox) paramBuffer.add(toBlock(mailbox));
  paramText = paramBuffer.block();
  buildParams();
  if (hasParam("mode=proxy")) undoSmtpForm(source, msgBuffer);

  const uint32_t header = headerEnd(source);
  const int64_t length = headerOnly && header ? header - 1 : source.len;
  analysed = source.first(static_cast<uint32_t>(std::clamp<int64_t>(header + bodyLimit(param), 0, length)));
  messageCut = analysed.len < length;
  if (parseNow) parse(false);
}

bool TQXMSG::loadFromFile(const char* path, const char* mailbox, bool parseNow) {
  fileName = path;
  if (!msgBuffer.loadFrom(path)) return false;
  loadFromBlock(msgBuffer.block(), mailbox, parseNow);
  return true;
}

void TQXMSG::parse(bool withFilters) {
  parseHeader();
  if (withFilters) {
    checkHeaderFilter();
    if (bailedOut()) return;
  }
  parseBody();
}
