#include "checks/tracking.h"

#include <algorithm>

#include "core/compare.h"
#include "core/domainname.h"
#include "core/scanlimits.h"

namespace {

constexpr uint32_t kNameLength = 20;       // of an image that may be a mark, at least
constexpr uint32_t kIdLength = 22;         // of a Message-ID that may be one, before its "@"
constexpr uint32_t kLongestNumber = 20;    // in base64, that a parameter may hold for other reasons
constexpr uint32_t kLinksOfPlainText = 3;  // at most, for a mark in base64

// A text that links may hold. "~" in it stands for any byte.
class Mark {
 public:
  explicit Mark(STR text) : text_(std::move(text)) {
    for (size_t start = 0, end; start < text_.size(); start = end + 1) {
      end = std::min(text_.find('~', start), text_.size());
      if (end - start <= literalLength_) continue;
      literalStart_ = static_cast<uint32_t>(start);
      literalLength_ = static_cast<uint32_t>(end - start);
    }
  }

  bool isIn(TBLOCK link) const {
    constexpr int kTries = 64;  // a hostile link may hold the literal everywhere
    const TBLOCK literal = text_.block().from(literalStart_).first(literalLength_);
    uint32_t place = 0;
    for (int i = 0; i < kTries; ++i, ++place) {
      const int64_t found = syntax::find(link.from(place), literal);
      if (found < 0) return false;
      place += static_cast<uint32_t>(found);
      if (place >= literalStart_ && fits(link.from(place - literalStart_))) return true;
    }
    return false;
  }

 private:
  bool fits(TBLOCK link) const {
    return link.len >= text_.size() &&
           std::ranges::equal(text_.block(), link.first(static_cast<uint32_t>(text_.size())),
                              [](uint8_t wanted, uint8_t c) {
                                return wanted == '~' || syntax::fold[wanted] == syntax::fold[c];
                              });
  }

  STR text_;
  uint32_t literalStart_ = 0, literalLength_ = 0;  // the longest piece without "~"
};

// Ciphers in which mailing programs write addresses: what "a" to "y" and the signs become. What has no letter
// becomes "~".
struct Cipher {
  char letters[26];
  char dot, at, dash;
};
constexpr Cipher kFirstCipher = {"jihgfedcbaZYXWVUTSRQPONML", ',', '.', '~'};
constexpr Cipher kSecondCipher = {"NMLKJIHGFEDCBAzyxwvutsrqp", 'b', 'd', 'a'};

STR encipher(TBLOCK address, const Cipher& cipher) {
  STR text;
  for (const uint8_t c : address)
    text += c == '.'               ? cipher.dot
            : c == '@'             ? cipher.at
            : c == '-'             ? cipher.dash
            : c >= 'a' && c <= 'y' ? cipher.letters[c - 'a']
                                   : '~';
  return text;
}

// Nothing when most of it would be unknown.
STR encipherMostly(TBLOCK address, const Cipher& cipher) {
  STR text = encipher(address, cipher);
  if (std::ranges::count(text, '~') > static_cast<std::ptrdiff_t>(text.size() / 2)) text.clear();
  return text;
}

// The last piece of a URL's path.
TBLOCK fileOf(const TBLOCKURL& url) {
  return url.path.empty() ? TBLOCK{} : url.file;
}

STR joined(TBLOCK first, const char* sign, TBLOCK second) {
  STR text(first);
  text += sign;
  text.add(second);
  return text;
}

// --- The address or the Message-ID as a part of a link; the code of what is found ---

int32_t findInLinks(const TLINKVECT& links, TBLOCK address, TBLOCK id) {
  if (!links.count()) return 0;
  const TBLOCK user = UserOf(address), domain = DomainOf(address);
  const Mark plain(joined(user, "!", domain)), turned(joined(domain, ".-", user));
  const Mark first(encipher(address, kFirstCipher)), second(encipherMostly(address, kSecondCipher));
  const bool mayHoldId = id.find('@') == kIdLength;
  for (const TLINKITEM& link : links) {
    const TBLOCKURL& url = link.url;
    const TBLOCK end = url.query.empty() ? fileOf(url) : url.query;
    if (plain.isIn(end)) return 1;
    if (first.isIn(end)) return 2;
    if (second.isIn(end)) return 3;
    if (turned.isIn(url.url)) return 7;
    if (mayHoldId && syntax::isSame(url.domain, id.from(kIdLength + 1)) &&
        syntax::contains(url.url, id.first(kIdLength)))
      return 8;
  }
  return 0;
}

// --- Parameters made for a recipient ---

// The address with a digit in front, and check characters, chosen by that digit, where its last signs stand.
bool hasCheckCharacters(TBLOCK value, uint32_t at, uint32_t dot) {
  if (!(BitChars[value.front()] & bitDigit) || value.all(bitDigit)) return false;
  const uint32_t digit = value.front() - '0';
  return value[at + 1] == "9JRnDNNI9Y"[digit] && value[dot + 1] == "U48YK9Po77"[digit];
}

bool isNumberInBase64(TBLOCK value) {
  if (value.len <= kLongestNumber ||
      std::ranges::any_of(value, [](uint8_t c) { return TBLOCK::Base64DecodeTable[c] == 0xFF; }))
    return false;
  BLOCK buffer(value.len);
  WBLOCK decoded{value.len, buffer.data()};
  TBLOCK::BlockUnbase64(value, decoded, true);
  return TBLOCK(decoded).all(bitDigit | bitSemicolon);
}

bool isMixedWithNumber(TBLOCK value) {
  return value.any(bitLower) && value.any(bitUpper) && value.from(value.len - 4).all(bitDigit);
}

bool checkUrlTracking(const TBLOCKURL& url, TBLOCK address) {
  const size_t at = address.view().rfind('@'), dot = address.view().rfind('.');
  const bool hasSigns = at != std::string_view::npos && dot != std::string_view::npos;
  for (TBLOCK rest = url.query; !rest.empty();) {
    const TBLOCK name = TBLOCK::BlockBeforeChar(rest, '='), value = TBLOCK::BlockBeforeChar(rest, '&');
    if (name.empty() || value.empty()) continue;
    if (hasSigns && value.len == address.len + 1) {
      const auto i = static_cast<uint32_t>(at), j = static_cast<uint32_t>(dot);
      if (hasCheckCharacters(value, i, j)) return true;
      if (value[i] == '_' && value[j + 1] == '.' && value.front() == address.front() + 1) return true;
    }
    if (isNumberInBase64(value)) return true;
    if (value.len == address.len + 4 && syntax::isSame(name, "me") && isMixedWithNumber(value)) return true;
  }
  return false;
}

}  // namespace

int32_t checkTracking(const TQXMSG& message) {
  const TBLOCK address = message.mailboxes.firstRecipient.address;
  const TBLOCK id = message.header.hdrMessageId;
  if (address.empty() || address.len > ScanLimits::addressLength || !message.links.linksInUse ||
      message.mailboxes.recipients.count() != 1)
    return 0;
  const TLINKVECT& links = *message.links.linksInUse;
  const TIMGVECT& images = message.htmlContext.images;
  if (const int32_t code = findInLinks(links, address, id)) return code;

  const TBLOCK idStart = id.first(ScanLimits::messageId),
               boundaryStart = message.header.hdrBoundary.first(ScanLimits::messageId);
  for (const TIMGITEM& item : images) {
    TBLOCK file = fileOf(item.image);
    const TBLOCK name = TBLOCK::BlockBeforeChar(file, '.');
    if (name.len >= kNameLength && syntax::contains(idStart, name) && syntax::contains(boundaryStart, name))
      return 4;
  }

  if (std::ranges::any_of(links, [=](const auto& link) { return checkUrlTracking(link.url, address); }) ||
      std::ranges::any_of(images, [=](const auto& item) { return checkUrlTracking(item.image, address); }))
    return 5;

  if (!message.body.isHtml && links.count() <= kLinksOfPlainText) {
    const STR dashed = joined(UserOf(address), "--", DomainOf(address)),
              &base64 = message.mailboxes.recipientBase64;
    if (!base64.empty() && std::ranges::any_of(links, [&](const TLINKITEM& link) {
          return syntax::contains(link.url.url, base64.block()) ||
                 syntax::contains(link.url.url, dashed.block());
        }))
      return 6;
  }
  return 0;
}
