// Facts that don't stand in the message: the envelope and the host's parameters, and the fields that the
// dictionary takes from headers or that the cause of an earlier scan hands on.
#include <arpa/inet.h>

#include <optional>

#include "content/url.h"
#include "core/compare.h"
#include "core/enclosed.h"
#include "core/runs.h"
#include "dictionary/regexfields.h"
#include "message/stages.h"

namespace {

// The text in the angle brackets that begin an SMTP path; options may follow them. None without brackets.
std::optional<TBLOCK> bracketed(TBLOCK path) {
  path = path.leftTrimmed();
  // A '>' inside quotes is part of the address, so the search skips it. An opening bracket that is
  // never closed counts as no brackets.
  const int64_t end = path.empty() || path.front() != '<' ? -1 : path.findUnquoted('>');
  if (end < 0) return std::nullopt;
  return path.first(static_cast<uint32_t>(end)).from(1).trimmed();
}

// The address at the start of an SMTP path, without its brackets and what follows.
TBLOCK smtpAddress(TBLOCK path) {
  if (const auto address = bracketed(path)) return *address;
  // '<', '>' and ':' don't end the address here, so that Unenclosed still finds a pair of brackets
  // to take off.
  const auto ends = [](uint8_t c) { return !(BitChars[c] & bitEmail) && c != '<' && c != '>' && c != ':'; };
  return Unenclosed(cutBefore(path, ends), '<', '>');
}

// An address as hosts write it, without prefix, brackets and port; empty when it is none.
TBLOCK clientAddress(TBLOCK text) {
  TBLOCK address = IpAddress(text);
  constexpr std::string_view v4 = "ipv4";
  if (address.empty() && syntax::beginsWith(text, v4.data()))
    address = IpAddress(text.from(v4.size()).trimmed());
  constexpr std::string_view mapped = "::ffff:";  // IPv4 in IPv6
  return syntax::beginsWith(address, mapped.data()) ? address.from(mapped.size()) : address;
}

void addClientAddresses(TBLOCK list, TBLOCKVECT& out) {
  const auto separates = [](uint8_t c) {
    return c == ';' || c == ',' || c == '=' || BitChars[c] & bitWhiteSpace;
  };
  constexpr uint32_t kMost = 100;  // lists with thousands of entries ask for all of them
  list = Unenclosed(list, '[', ']');
  // The limit is on what `out` holds, so several lists added to the same vector share it.
  while (!list.empty() && out.count() < kMost) {
    out.addName(clientAddress(Unenclosed(cutBefore(list, separates), '[', ']')));
    // Skips the whole run of separators, so "; " between two addresses makes no empty piece.
    cutBefore(list, [=](uint8_t c) { return !separates(c); });
  }
}

// The host's parameters, a line each. When they name recipients but not their number, it is added.
void readParams(HostFacts& host) {
  constexpr const char* countKey = "nb_rcptto=";
  uint32_t recipientCount = 0, firstRecipientLine = 0;
  bool counted = false;
  for (TBLOCK rest = host.params.block(); !rest.empty();) {
    const TBLOCK line = TBLOCK::BlockNextLine(rest).trimmed();
    if (line.empty()) continue;
    counted = counted || syntax::beginsWith(line, countKey);
    // Remembers where the first recipient stands, because the number is inserted before it. With
    // inet, helo and mailfrom ahead of two recipients this is 3, and "nb_rcptto=2" becomes entry
    // 3.
    if (syntax::beginsWith(line, "rcptto=") && !recipientCount++) firstRecipientLine = host.options.count();
    host.options.append(line);
  }
  if (counted || !recipientCount) return;
  // host.options holds views, so the derived line needs an owner that lasts as long as they do:
  // paramsExtra, not a local string.
  host.paramsExtra = countKey + std::to_string(recipientCount);
  host.options.ins(host.paramsExtra.block(), firstRecipientLine);
}

}  // namespace

// Needs at least one value, since values[0] is read at once; the callers check this. Without
// `force` a value already there stays, except that "Ip" adds to its list and "ClusterSize" is
// replaced in either case. An id without a case here changes nothing.
void defineRegexFields(HostFacts& host, STR& hdr, int id, const TBLOCKVECT& values, bool force) {
  const TBLOCK first = values[0];
  const auto replace = [first](STR& text) {
    text.clear();
    TBLOCK::AppendBlockToStr(first, text);
  };
  const auto mayReplace = [force](TBLOCK value) { return force || value.empty(); };

  switch (id) {
    case regexField("Hdr"):
      if (force || hdr.empty()) replace(hdr);
      break;
    case regexField("ClusterSize"):
      replace(host.clusterSize);
      break;
    case regexField("Ip"):
      for (const TBLOCK value : values) addClientAddresses(value, host.ip);
      break;
    case regexField("Param"):
      if (!force && host.param.count()) break;
      for (const TBLOCK value : values) host.param.append(value);
      // The new lines may hold envelope keys such as "helo=", so the envelope is read again.
      // buildParams calls back into this function, but its table has no "Param", so that ends
      // after one level. As host.param has entries by now, the host's own text isn't read a second
      // time.
      buildParams(host, hdr);
      break;
    case regexField("SmtpHelo"):
      if (mayReplace(host.smtpHelo)) host.smtpHelo = first;
      break;
    case regexField("SmtpFrom"):
      // The empty path "<>" gives an empty address, which an unforced value may still replace.
      if (mayReplace(host.smtpFrom)) host.smtpFrom = smtpAddress(first);
      break;
    case regexField("SmtpAuthUser"):
      if (mayReplace(host.smtpAuthUser)) host.smtpAuthUser = smtpAddress(first);
      break;
    case regexField("SmtpTo"):
      if (!force && host.smtpTo.count()) break;
      host.smtpTo.empty();
      // Without brackets the whole trimmed value is kept, options included, unlike in the sender
      // fields.
      for (const TBLOCK value : values) host.smtpTo.addName(bracketed(value).value_or(value.trimmed()));
      break;
    case regexField("SmtpIp"):
      // Text that is no address leaves the old one in place, even when forced.
      if (const TBLOCK address = clientAddress(first); mayReplace(host.smtpIp) && !address.empty())
        host.smtpIp = address;
      break;
  }
}

// Collects values in the order of `names`, not of the header lines. They are unforced, so what the
// host said about the envelope wins over what a header claims.
void defineRegexFieldsFromHeader(const TQXMSG& message, HostFacts& host, STR& hdr, int id, TBLOCK names) {
  if (!id) return;
  TBLOCKVECT values;
  while (!names.empty()) message.readAllHeaderField(TBLOCK::BlockBeforeChar(names, ',').trimmed(), values);
  if (values.count()) defineRegexFields(host, hdr, id, values, false);
}

// Reads items of the form key=value,value that are separated by ';'. The first item with the key
// counts and later ones are ignored. Its values are forced, so they override what is set.
void defineRegexFieldsFromSpamCause(HostFacts& host, STR& hdr, int id, TBLOCK causeText, TBLOCK key) {
  // Cuts off what stands before the next separator outside quotes.
  const auto cut = [](TBLOCK& text, uint8_t separator) {
    const int64_t at = text.findUnquoted(separator);
    const TBLOCK piece = at < 0 ? text : text.first(static_cast<uint32_t>(at));
    text.advance(piece.len + 1);
    return piece;
  };
  TBLOCKVECT values;
  for (TBLOCK rest = causeText.leftTrimmed(); !rest.empty(); rest = rest.leftTrimmed()) {
    TBLOCK item = cut(rest, ';');
    bool found = false;
    // The '=' must follow the key: with key "Hdr", "Hdrs=no" leaves "s=no" and is passed over. An
    // empty key is ruled out because it would match without advancing, and the loop might not end.
    while (!found && !key.empty() && syntax::equal(item.first(key.len), key)) {
      item.advance(key.len);
      found = !item.empty() && item.front() == '=';
    }
    if (!found) continue;
    item.advance(1);
    while (!item.empty()) values.append(cut(item, ','));
    break;
  }
  if (values.count()) defineRegexFields(host, hdr, id, values, true);
}

void buildParams(HostFacts& host, STR& hdr) {
  // Lines that are already in host.param are used as they are; the host's text is read when there
  // are none.
  if (!host.param.count()) {
    readParams(host);
    for (const TBLOCK line : host.options) host.param.append(line);
  }
  // "inet=" stands twice since it feeds two fields: the list "Ip" and the single "SmtpIp".
  constexpr struct {
    int field;
    const char* key;
  } envelope[] = {{regexField("Ip"), "inet="},       {regexField("SmtpIp"), "inet="},
                  {regexField("SmtpHelo"), "helo="}, {regexField("SmtpFrom"), "mailfrom="},
                  {regexField("SmtpTo"), "rcptto="}, {regexField("SmtpAuthUser"), "auth_user="}};
  for (const auto& [field, key] : envelope) {
    const TBLOCK prefix = toBlock(key);
    TBLOCKVECT values;
    for (const TBLOCK line : host.param)
      if (syntax::equal(line.first(prefix.len), prefix)) values.append(line.from(prefix.len).trimmed());
    // Keys without a line are skipped, so their fields keep what they had. Of several "helo="
    // lines the first counts, while "rcptto=" lines all go to the list.
    if (values.count()) defineRegexFields(host, hdr, field, values, true);
  }
}

// Rewrites IPv6 addresses in place, so that "2001:DB8:0:0:0:0:0:1" and "2001:db8::1" compare equal
// as text. Entries without a colon, among them IPv4, and those that inet_pton refuses stay as they
// are.
void unifyAddresses(HostFacts& host) {
  constexpr uint32_t longest = 46;
  for (uint32_t i = 0; i < host.ip.count(); ++i) {
    if (host.ip[i].len > longest || host.ip[i].find(':') < 0) continue;
    in6_addr address;
    char text[INET6_ADDRSTRLEN];
    // inet_pton wants a string that ends in NUL, which a view needn't have, hence the copy.
    if (inet_pton(AF_INET6, STR(host.ip[i]).c_str(), &address) != 1 ||
        !inet_ntop(AF_INET6, &address, text, sizeof text) || syntax::isSame(host.ip[i], text))
      continue;
    // `text` is gone after this round, so ipv6Texts takes a copy for the view in host.ip.
    host.ip.set(host.ipv6Texts.append(STR(text)).block(), i);
  }
}
