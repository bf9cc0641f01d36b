#include "mime/receivedware.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <string_view>
#include <tuple>
#include <vector>

#include "content/url.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"
#include "core/words.h"
#include "mime/received.h"

using namespace std::literals;

namespace {

// By ReceivedKey.
constexpr const char* kKeyTokens[] = {"from", "by", "via", "with", "id", "for", ";", "th"};

constexpr std::string_view kVocabulary[] = {
    "unknown",    "helo",          "ehlo",          "localhost", "smtp",      "http",     "esmtp",
    "dsmtp",      "lsmtp",         "postfix",       "exim",      "qmail",     "version",  "port",
    "unverified", "authenticated", "envelope-from", "linux",     "microsoft", "exchange", "windows",
    "internet",   "sendmail",      "bits",          "check",     "cipher",    "ipv6",     "negative",
    "no",         "positive",      "verify",        "web",       "yes",       "user",     "as",
    "server",     "www",           "hostfix",       "mapi",      "esmtpa",    "esmtpsa",  "asmtp",
    "ngmta",
};

constexpr ByteSet kOpening("=;\"([<"sv);  // no blank follows
constexpr ByteSet kWareEnd(" ;=[(<>)]\""sv);

// Appends a token, behind a blank unless kOpening ends what there is.
void AppendAdnToken(STR& out, std::string_view token) {
  if (token.empty()) return;
  if (!out.empty() && !kOpening.has(static_cast<uint8_t>(out.back()))) out += ' ';
  out.append(token);
}

// Whether a name with a dot and at least two letters behind it stands anywhere in the word.
bool hasHostName(TBLOCK word) {
  const auto isLabel = [](uint8_t c) { return c == '_' || BitChars[c] & (bitAlpha | bitDigit | bitDash); };
  for (uint32_t i = 1; i + 2 < word.len; ++i)
    if (word[i] == '.' && isLabel(word[i - 1]) && word.from(i + 1).first(2).all(bitAlpha)) return true;
  return false;
}

std::string_view wordToken(TBLOCK word) {
  if (const ReceivedKey key = receivedKey(word); key != rkNone) return kKeyTokens[key];
  if (IsIpLiteral(word)) return isReservedIp(word) ? "LIP" : "IP";
  if (IsMailAddress(word)) return "@";
  if (syntax::beginsWith(word, "http://") && word.all(bitUrl)) return "UR";
  if (!hasHostName(word)) {
    if (word.all(bitDigit)) return "NUM";
    const auto known = std::find_if(std::begin(kVocabulary), std::end(kVocabulary), [=](std::string_view w) {
      return w.size() == word.len && syntax::equal(word, toBlock(w));
    });
    return known == std::end(kVocabulary) ? ""sv : *known;
  }
  if (syntax::isSame(word, "localhost.localdomain")) return "lh.ld";
  if (syntax::beginsWith(word, "localhost.")) return "lh.dom";
  return std::count(word.begin(), word.end(), '.') > 1 ? "host" : "dom";
}

// The comments of a text. Their ends are found in one pass, however deep they nest.
class Comments {
 public:
  explicit Comments(TBLOCK text) {
    std::vector<uint32_t> open;
    int32_t depth = 0;
    for (uint32_t i = 0; i < text.len; ++i) {
      const bool escaped = i && text[i - 1] == '\\';
      if (text[i] == '(') {
        depth += !escaped;
        open.push_back(static_cast<uint32_t>(all_.size()));
        all_.push_back({text.from(i + 1), depth});
      } else if (text[i] == ')' && !escaped) {
        for (; !open.empty() && all_[open.back()].depth == depth; open.pop_back()) {
          TBLOCK& inside = all_[open.back()].inside;
          inside = TBLOCK::between(inside.ptr, text.ptr + i);
        }
        --depth;
      }
    }
  }

  // The text in the parentheses that open at a place. Must be asked in rising order.
  TBLOCK inside(const uint8_t* open) {
    while (all_[next_].inside.ptr <= open) ++next_;
    return all_[next_].inside;
  }

 private:
  struct Comment {
    TBLOCK inside;  // to the end of the text when nothing closes it
    int32_t depth;
  };
  std::vector<Comment> all_;
  uint32_t next_ = 0;
};

struct Style {
  const char* name;
  const char* pattern;
};
constexpr Style StdCommentTab[] = {
    {"$exc", REGEXPOOL::_RECEIVEDWARE_EXCHANGE}, {"$lot", REGEXPOOL::_RECEIVEDWARE_LOTUS},
    {"$nst", REGEXPOOL::_RECEIVEDWARE_NETSCAPE}, {"$sm", REGEXPOOL::_RECEIVEDWARE_SENDMAIL},
    {"$sun", REGEXPOOL::_RECEIVEDWARE_SUN_JAVA},
};

// Patterns may take much time for long texts. No server writes longer comments.
constexpr uint32_t kLongestComment = 1024;

}  // namespace

RECEIVEDWARE::RECEIVEDWARE(const REGEXPOOL* pool) : date_(REGEXPOOL::_RECEIVEDWARE_EXPRDATE, pool) {
  static_assert(std::size(StdCommentTab) == std::tuple_size_v<decltype(styles_)>);
  for (size_t i = 0; i < styles_.size(); ++i) styles_[i].set(toBlock(StdCommentTab[i].pattern), pool, true);
}

// Null when no server writes such comments. Inside a comment that wasn't recognised, only patterns for the
// start of a comment can still match.
const char* RECEIVEDWARE::commentStyle(TBLOCK comment, bool nested) const {
  for (size_t i = 0; i < styles_.size(); ++i)
    if (!(nested && styles_[i].pattern().front() != '^') && !styles_[i].match(comment))
      return StdCommentTab[i].name;
  return nullptr;
}

TBLOCK RECEIVEDWARE::getReceivedAdn(TBLOCK text, STR& out, bool single) const {
  if (single) {
    if (!text.empty()) AppendAdnToken(out, wordToken(text));
    return out.block();
  }
  std::optional<Comments> comments;
  const uint8_t* commentsEnd = nullptr;  // of those that the patterns saw
  REGEXDETAILS details;
  bool quoted = false;
  for (text = text.leftTrimmed(); !text.empty(); text = text.leftTrimmed()) {
    const char c = static_cast<char>(text.front());
    switch (c) {
      case ';':
        out += c;
        text = text.from(1).leftTrimmed();
        if (date_.matchWithDetails(text, details)) {
          AppendAdnToken(out, "DATE");
          text.advance(static_cast<uint32_t>(details.pairs[0].end));
        }
        continue;
      case '(': {
        AppendAdnToken(out, "(");
        if (!comments) comments.emplace(text);
        const TBLOCK comment = comments->inside(text.ptr);
        const bool nested = text.ptr < commentsEnd;
        text.advance(1);
        if (comment.len > kLongestComment) continue;
        if (const char* const style = commentStyle(comment, nested)) {
          out += style;
          text.advance(comment.len);
        }
        commentsEnd = std::max(commentsEnd, comment.end());
        continue;
      }
      case '"':
        quoted = !quoted;
        if (!quoted) {
          out += c;
          break;
        }
        [[fallthrough]];
      case '[':
      case '<':
        AppendAdnToken(out, {&c, 1});
        break;
      case '=':
      case ')':
      case ']':
      case '>':
        out += c;
        break;
      default:
        AppendAdnToken(out, wordToken(cutBefore(text, kWareEnd)));
        continue;
    }
    text.advance(1);
  }
  return out.block();
}

bool isPrivateIp(TBLOCK ip) {
  if (syntax::beginsWithAny(ip, {"192.168.", "169.254.", "127.", "10."})) return true;
  if (syntax::beginsWith(ip, "172.")) {
    TBLOCK rest = ip.from(4);
    const TBLOCK group = TBLOCK::BlockBeforeChar(rest, '.');
    const int32_t n = TBLOCK::BlockToInt(group);
    return rest.ptr && group.all(bitDigit) && n >= 16 && n <= 31;
  }
  if (syntax::beginsWith(ip, "ipv6:")) ip.advance(5);
  return syntax::beginsWith(ip, "fe80:") || syntax::beginsWith(ip, "fd") || syntax::isSame(ip, "::1");
}

bool isReservedIp(TBLOCK ip) {
  return isPrivateIp(ip) ||
         syntax::beginsWithAny(ip, {"203.0.113.", "198.51.100.", "192.88.99.", "192.0.2.", "192.0.0.", "0."});
}
