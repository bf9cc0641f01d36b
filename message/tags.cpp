// Yes-or-no facts and counts as letters, so that one rule can ask for many at once.
#include <algorithm>
#include <cstdlib>
#include <ctime>

#include "core/compare.h"
#include "core/domainname.h"
#include "core/runs.h"
#include "core/scanlimits.h"
#include "message/stages.h"

namespace {

constexpr uint32_t kShortestSign = 4;  // of the sender, looked for in the body

// Whether a body names its sender: by address, by user name with "@" or by a word of the display name.
bool namesSender(TBLOCK text, const TMAILBOX& sender) {
  const auto has = [=](TBLOCK b) { return TBLOCK::FindFolded(text, b) >= 0; };
  if (has(sender.address)) return true;
  // Without "@", rfind's npos plus 1 wraps to 0: the user is empty and fails the length test. The
  // "@" counts towards that length, so "bob@" is long enough.
  const TBLOCK user = sender.address.first(static_cast<uint32_t>(sender.address.view().rfind('@') + 1));
  if (user.len >= kShortestSign && has(user)) return true;
  const auto isLetter = [](uint8_t c) { return (BitChars[c] & (bitUpper | bitLowerA)) != 0; };
  TBLOCK name = sender.name;
  for (uint32_t looked = 0; !name.empty() && looked < ScanLimits::nameWords;) {
    cutBefore(name, isLetter);
    const TBLOCK word = cutBefore(name, [=](uint8_t c) { return !isLetter(c); });
    // Short words are passed over without using up the limit on words looked for.
    if (word.len < kShortestSign) continue;
    if (has(word)) return true;
    ++looked;
  }
  return false;
}

// Whether an id ends with the sender's address, and it isn't just the end of a longer one.
bool endsWithAddress(TBLOCK id, TBLOCK address) {
  if (address.empty() || !syntax::endsWith(id, address.view())) return false;
  const int64_t at = syntax::find(id, address);
  return at > 0 && id[static_cast<uint32_t>(at) - 1] != '.' && id[static_cast<uint32_t>(at) - 1] != '%';
}

// Whether an id holds the sender's wall-clock time.
bool hasLocalTime(TBLOCK id, const BLOCKDATE& date) {
  if (id.empty() || date.utc <= 0 || !date.zone) return false;
  const time_t local = date.local;
  tm clock;
  // Fourteen digits, as in 20240131235959, and the closing null.
  char text[15];
  // The local time has its zone applied already, so gmtime_r is used, which adds none of its own.
  return gmtime_r(&local, &clock) && std::strftime(text, sizeof text, "%Y%m%d%H%M%S", &clock) &&
         syntax::contains(id, text);
}

// The tags for a Message-ID whose time isn't that of the Date header.
void addClockTags(const TMIMEOLEID& id, const BLOCKDATE& date, STR& tags) {
  // A clock can be compared only if the id carries a time stamp and the date was understood.
  if (!id.isMimeOle || date.utc <= 0) return;
  const int64_t gap = int64_t{id.stamp} - date.utc, size = std::abs(gap);
  const int64_t beyondZone = gap - 2 * int64_t{date.zoneSeconds};  // the zone was applied the wrong way round
  // For a zone of +2 hours the id must be 1 to 119 seconds more than 4 hours ahead of the date. A
  // zone of zero can't give '8', since a gap below 120 fails the first test.
  if (size > 7079 && beyondZone > 0 && beyondZone < 120) tags += '8';
  // A whole number of hours, give or take a second: 3599, 3600 and 3601 all pass. The first test
  // keeps out clocks that simply agree. A message can get both tags, as with a gap of 14401
  // seconds and a zone of +2 hours.
  if (size > 60 && (size + 1) % kHour <= 2) tags += '6';
}

// One index over the entries of a serves all lookups, which end at the first entry of b found
// there. If either list is empty, nothing is shared.
bool shareEntry(const STRVECT& a, const STRVECT& b) {
  UniqueIndex index;
  return std::ranges::any_of(b, [&](const STR& entry) {
    return index.find(entry.block(), TBLOCK::NoConvTable, a.count(),
                      [&](uint32_t i) { return a[i].block(); }) >= 0;
  });
}

// Unlisted protocols become 'U', so setLinkTags writes a letter for every link.
char protocolLetter(uint32_t protocol) {
  switch (protocol) {
    case upNews:
      return 'N';
    case upHttp:
      return 'H';
    case upHttps:
      return 'S';
    case upFtp:
      return 'F';
    case upCid:
      return 'C';
    case upMailto:
      return 'M';
    case upFile:
      return 'L';
    case upJavascript:
      return 'J';
    case upTel:
      return 'T';
    default:
      return 'U';
  }
}

// 'a' when nothing follows the domain of a link, 'b' for "/", 'c' for "/?"; 0 for anything else.
char endLetter(const TBLOCKURL& url) {
  // A domain that isn't found in the link's text is treated like one with nothing behind it and
  // gives 'a'.
  const int64_t at = syntax::find(url.url, url.domain);
  const TBLOCK rest = at < 0 ? TBLOCK{} : url.url.from(static_cast<uint32_t>(at) + url.domain.len);
  if (rest.empty()) return 'a';
  if (rest.equals(toBlock("/"))) return 'b';
  return syntax::beginsWith(rest, "/?") ? 'c' : 0;
}

// Whether all links lead to the sender's site, whatever its top-level domain.
bool leadsToSender(const TLINKVECT& links, TBLOCK domain) {
  // The count is asked for because all_of is true for an empty list, and a message without links
  // leads nowhere.
  return !domain.empty() && links.count() &&
         std::ranges::all_of(links, [site = WithoutTld(domain)](const TLINKITEM& link) {
           // Phone numbers have no site to compare, so they don't spoil the answer.
           return link.url.protocol == upTel || syntax::equal(WithoutTld(link.url.domain), site);
         });
}

// The file name's ending counts as well, so an image sent under another content kind is still
// recognised.
bool isImage(const BLOCKPART& part) {
  return part.contentKind == pcImage ||
         std::ranges::any_of(std::initializer_list<std::string_view>{".gif", ".jpg", ".jpeg", ".png"},
                             [&](std::string_view end) { return syntax::endsWith(part.fileName, end); });
}

}  // namespace

// Appends a letter for each fact that holds, in the order of the calls and not of the alphabet. It
// only reads, so header, mailboxes, body and links must have been worked out before, and
// linksInUse must point to a list.
void setTags(const TQXMSG& message, STR& tags) {
  const auto tag = [&](char letter, bool holds) {
    if (holds) tags += letter;
  };
  const auto anyPart = [&](auto test) {
    return std::ranges::any_of(message.msg.parts, [&](const BLOCKPART* part) { return test(*part); });
  };
  const TBLOCK address = message.mailboxes.fromMailbox.address, user = UserOf(address);
  const TBLOCK idHost = DomainOf(message.header.hdrMessageId);

  tag('E', anyPart([](const BLOCKPART& p) { return !p.contentId.empty() || !p.contentLocation.empty(); }));
  tag('B', anyPart([](const BLOCKPART& p) { return p.flags & pfBase64; }));
  tag('P', message.msg.contentKind == pcMultipart && !(message.msg.flags & pfMultipartText));
  tag('Q', message.msg.flags & pfUnquotedName);
  // May add '8' and '6', which thus stand between 'Q' and 'H'.
  addClockTags(message.ids.messageIdValue, message.header.hdrDateParsed, tags);
  tag('H', message.body.isHtml);
  tag('D', message.header.hdrDateParsed.invalid);
  tag('F', message.mailboxes.recipFlags > 0);
  tag('A', std::ranges::any_of(message.mailboxes.recipients,
                               [](const TMAILBOX& box) { return !box.name.empty(); }));
  // From a score of 10 on.
  tag('M', message.header.mailingListScore > 9);
  tag('m', message.relays.idFromMta);
  tag('U', syntax::isSame(idHost, user));
  tag('u', syntax::isSame(idHost, message.mailboxes.fromMailbox.host));
  tag('G', message.htmlContext.flags & hcfBodyBackground);
  tag('L', message.htmlContext.isOverfull);
  tag('S', message.body.answerPos > 0);
  tag('T', message.body.content.empty());
  // 'f' and 'T' exclude each other: an empty body isn't searched for the sender.
  tag('f', !message.body.content.empty() && namesSender(message.body.content, message.mailboxes.fromMailbox));
  tag('9', syntax::isSame(message.header.hdrUserAgent, message.header.hdrMailer));
  tag('t', endsWithAddress(message.header.hdrMessageId, address));
  tag('Z', hasLocalTime(message.header.hdrMessageId, message.header.hdrDateParsed));
  // Both lists must have entries, or a message without images would seem to take them from
  // elsewhere.
  tag('I', !message.links.domain.isEmpty() && !message.links.imgDomain.isEmpty() &&
               !shareEntry(message.links.domain, message.links.imgDomain));
  tag('p', leadsToSender(*message.links.linksInUse, message.mailboxes.fromMailbox.domain));
  tag('V', message.body.footersRemoved);
  tag('%', message.input.messageCut);
}

void setLinkTags(const TQXMSG& message, STR& tags) {
  const TBLOCK address = message.mailboxes.fromMailbox.address, user = UserOf(address);
  // Compares pointers: which list is in use tells whether the links come from the plain text.
  const bool fromText = message.links.linksInUse == &message.textContext.links;
  if (fromText) tags += '#';
  for (const TLINKITEM& link : *message.links.linksInUse) {
    const TBLOCKURL& url = link.url;
    tags += protocolLetter(url.protocol);
    // The letters below describe a host and what follows it; a phone number gets its 'T' alone.
    if (url.protocol == upTel) continue;
    if (url.host.empty())
      tags += 'h';
    else if (!syntax::beginsWith(url.host, "www"))
      tags += 'w';
    // The host need only begin with the user name: joe matches "joe2" as well.
    if (!url.host.empty() && address.find('@') >= 0 && syntax::equal(url.host.first(user.len), user))
      tags += 'F';
    if (const char letter = endLetter(url)) tags += letter;
    const ComparableUrl comparable(url.url);
    // 't' when a text shown for the link is the beginning of its real target.
    if (std::ranges::any_of(link.texts, [&](TBLOCK b) { return comparable.beginsWith(ComparableUrl(b)); }))
      tags += 't';
    // Only links in HTML can lack a text worth noting, so those from plain text get no 'e'.
    if (!fromText && !link.texts.count()) tags += 'e';
  }
}

// Writes each count as a letter and one character, so every count has a fixed place in the string.
// Two links and twelve recipients show as "H2" and "R+".
void getAdnCounts(const TQXMSG& message, STR& counts) {
  const auto count = [&](char letter, int64_t n) {
    counts += letter;
    // One character has room for 0 to 9; whatever lies outside, negative numbers included, becomes
    // '+'.
    counts += n >= 0 && n <= 9 ? static_cast<char>('0' + n) : '+';
  };
  const auto countParts = [&](char letter, auto test) {
    count(letter,
          std::ranges::count_if(message.msg.parts, [&](const BLOCKPART* part) { return test(*part); }));
  };
  count('H', message.links.linkCounter);
  count('I', message.links.htmlCounter);
  // Keeps its place, so that the counts behind it don't move.
  count('C', 0);  // always
  // Containers are left out: a multipart with two plain parts counts as 2, not 3.
  countParts('P', [](const BLOCKPART& p) { return p.contentKind != pcMultipart; });
  count('R', message.mailboxes.recipients.count());
  countParts('B', [](const BLOCKPART& p) { return p.flags & pfBase64; });
  countParts('G', isImage);
  countParts('Z', [](const BLOCKPART& p) { return p.fileKind == fkZip; });
  count('A', message.attachments.bodyCounter);
}
