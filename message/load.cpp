// Takes a message in and parses it.
#include <algorithm>
#include <charconv>
#include <cstring>
#include <new>

#include "core/compare.h"
#include "core/scanlimits.h"
#include "message/stages.h"

namespace {

// Takes the form off that SMTP gives a message on its way: a dot line at the end, and a second dot before
// each line that begins with one.
void undoSmtpForm(InputFacts& input) {
  if (!input.given.view().ends_with("\r\n.\r\n")) return;
  input.given.len -= 3;
  if (!input.plainBuffer.add(input.given)) throw std::bad_alloc();
  TBLOCK rest = input.plainBuffer.block();
  uint8_t* out = input.plainBuffer.data();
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
  input.source = TBLOCK::between(input.plainBuffer.data(), out);
}

// Where the empty line behind the header begins; 0 without one.
uint32_t headerEnd(TBLOCK message) {
  const std::string_view text = message.first(ScanLimits::headerSearch).view();
  const bool hasCrs = text.find('\r') != text.npos;
  size_t end = hasCrs ? text.find("\n\r\n") : text.npos;
  if (end == text.npos) end = text.find("\n\n");
  return end == text.npos ? 0 : static_cast<uint32_t>(end);
}

// How many bytes behind the header are looked at.
int64_t bodyLimit(const TQXMSG& message) {
  TBLOCK value = message.paramValue("maxmsgsize=").value_or(TBLOCK{});
  const bool negative = !value.empty() && value.front() == '-';
  if (negative || (!value.empty() && value.front() == '+')) value.advance(1);
  const std::string_view digits = value.view();
  uint32_t limit = UINT32_MAX;  // what is larger counts as this
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), limit);
  if (error == std::errc::invalid_argument) return ScanLimits::analysedBody;
  return negative ? -int64_t{limit} : limit;
}

}  // namespace

bool TQXMSG::hasParam(const char* word) const {
  return std::ranges::any_of(host.options, [&](TBLOCK p) { return syntax::equal(p, toBlock(word)); });
}

std::optional<TBLOCK> TQXMSG::paramValue(const char* key) const {
  for (const TBLOCK word : host.options)
    if (syntax::beginsWith(word, key)) return word.from(word.find('=') + 1).trimmed();
  return {};
}

void TQXMSG::loadFromBlock(TBLOCK message) {
  input.given = input.source = message;
  buildParams(host, shapes.hdr);
  if (hasParam("mode=proxy")) undoSmtpForm(input);

  const uint32_t headerLength = headerEnd(input.source);
  const int64_t length = scan.headerOnly && headerLength ? headerLength - 1 : input.source.len;
  const int64_t limit = std::clamp<int64_t>(headerLength + bodyLimit(*this), 0, length);
  input.analysed = input.source.first(static_cast<uint32_t>(limit));
  input.messageCut = input.analysed.len < length;
  input.otherTexts.growFor(input.analysed.len);
}

bool TQXMSG::loadFromFile(const char* path) {
  input.fileName = path;
  if (!input.msgBuffer.loadFrom(path)) return false;
  loadFromBlock(input.msgBuffer.block());
  return true;
}

void TQXMSG::loadReading(const TQXMSG& message, const ShownTexts& texts) {
  static_cast<FactsOfHeader&>(*this) = message;
  input.source = message.input.source;
  input.messageCut = message.input.messageCut;
  msg.takeTexts(message.msg, texts);
  settleFacts();
}

void TQXMSG::parse() {
  parseHeader();
  parseBody();
}
