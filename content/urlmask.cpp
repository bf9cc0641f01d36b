#include "content/urlmask.h"

#include <algorithm>
#include <cstdlib>

#include "content/url.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"
#include "core/words.h"

using namespace std::literals;

namespace {

// The numbers that rand() gives after srand(), without touching the state that the host may use.
class Random {
 public:
  explicit Random(uint32_t seed) : seed_(seed) {}
  Random(const Random&) = delete;
  Random& operator=(const Random&) = delete;
  uint32_t below(uint32_t n) {
    // Late, since it takes longer than all else and most URLs need no number.
    if (!data_.state) initstate_r(seed_, state_, sizeof state_, &data_);
    int32_t number = 0;
    random_r(&data_, &number);
    return static_cast<uint32_t>(number) % n;
  }

 private:
  uint32_t seed_;
  char state_[128];
  random_data data_{};
};

// Another character of the same kind. The shape tells hexadecimal digits: 'x' small, 'h' capital ones.
char randomLike(char c, uint8_t shape, Random& random) {
  const uint32_t classes = BitChars[static_cast<uint8_t>(c)];
  if (classes & bitLower) return static_cast<char>('a' + random.below(shape == 'x' ? 6 : 26));
  if (classes & bitUpper) return static_cast<char>('A' + random.below(shape == 'h' ? 6 : 26));
  if (classes & bitDigit) return static_cast<char>('0' + random.below(10));
  return c;
}

// --- Passes of the masking: each returns whether it replaced anything ---

bool hideUser(TBLOCK url, STR& out) {
  const TBLOCK user = UrlUser(url);
  if (user.empty()) {
    TBLOCK::AppendBlockToStr(url, out);
    return false;
  }
  TBLOCK::AppendBlockToStr(TBLOCK::between(url.begin(), user.begin()), out);
  out += "{{user}}@";
  TBLOCK::AppendBlockToStr(TBLOCK::between(user.end(), url.end()), out);
  return true;
}

bool hidesEmail(TBLOCK base64) {
  STR decoded(base64);
  WBLOCK text = writable(decoded);
  TBLOCK::BlockUnbase64(base64, text, true);
  TBLOCK rest = text, before, email;
  return FindEmail(rest, before, email);
}

bool hideEncodedEmails(TBLOCK url, STR& out) {
  const auto isBase64 = [](uint8_t c) { return c != '/' && ExtBitChars[c] & extBitBase64; };
  bool any = false;
  while (!url.empty()) {
    out.add(cutBefore(url, isBase64));
    TBLOCK run = cutBefore(url, [&](uint8_t c) { return !isBase64(c); });
    if (run.len < kShortestBase64 || !hidesEmail(run)) {
      out.add(run);
      continue;
    }
    out += "{{emailb64}}";
    any = true;
    for (; run.len % 4 && !url.empty() && url.front() == '='; ++run.len) url.advance(1);
  }
  return any;
}

bool hideEmailParameters(TBLOCK url, STR& out) {
  bool any = false;
  out.add(cutBefore(url, [](uint8_t c) { return c == '?'; }));
  while (!url.empty()) {
    out.add(url.first(1));  // "?" or "&"
    url.advance(1);
    TBLOCK value = cutBefore(url, [](uint8_t c) { return c == '&'; });
    const TBLOCK name = cutBefore(value, [](uint8_t c) { return c == '='; });
    out.add(name);
    const bool hide = value.len > 1 && syntax::isAnyOf(name, {"email", "mail", "login"});
    if (hide)
      out += "={{email}}";
    else
      out.add(value);
    any |= hide;
  }
  return any;
}

bool hidePlainEmails(TBLOCK url, STR& out) {
  constexpr ByteSet separators("=/&?"sv);
  const auto isNoSeparator = [&](uint8_t c) { return !separators.has(c); };
  bool any = false;
  TBLOCK scheme = url;
  cutBefore(scheme, [&](uint8_t c) { return c == ':' || separators.has(c); });
  if (!scheme.empty() && scheme.front() == ':') {
    out.add(url.first(url.len - scheme.len + 1));
    url = scheme.from(1);
  }
  out.add(cutBefore(url, isNoSeparator));
  for (bool host = true; !url.empty(); host = false) {
    bool quoted = false;
    TBLOCK token = cutBefore(url, [&](uint8_t c) {
      quoted ^= c == '"';
      return !quoted && separators.has(c);
    });
    TBLOCK before = token, email;
    while (!host && FindEmail(token, before, email)) {
      out.add(before);
      out += "{{email}}";
      any = true;
    }
    out.add(before);
    out.add(cutBefore(url, isNoSeparator));
  }
  return any;
}

}  // namespace

bool AnonymizeUrl(TBLOCK url, TBLOCK mask, STR& out) {
  out.clear();
  TBLOCK::AppendBlockToStr(url, out);
  TBLOCK rest = out.block();
  if (TBLOCKURL::ParseBlockUrlProtocol(rest) > upHttps) return false;

  uint32_t seed = 0;
  for (uint32_t i = 0; i < rest.len; ++i) seed += rest[i] * i;
  Random random(seed);
  bool any = false;
  char *c = out.data() + (out.size() - rest.len), *const end = out.data() + out.size();
  const auto replace = [&](uint8_t shape) {
    *c = randomLike(*c, shape, random);
    any = true;
  };

  const TBLOCK user = UrlUser(out.block());
  for (uint32_t i = 0; i < user.len; ++i, ++c) replace(0);
  mask.advance(user.len);
  const auto isHost = [](uint8_t b) { return (BitChars[b] & bitHost) != 0; };
  c = std::find_if_not(c, end, isHost);
  cutBefore(mask, [&](uint8_t b) { return !isHost(b); });

  constexpr ByteSet replaced("dhmsvx"sv);
  for (; c != end && !mask.empty() && *c != '?'; ++c, mask.advance(1))
    if (replaced.has(mask.front())) replace(mask.front());
  bool inValue = false;
  for (; c != end && !mask.empty(); ++c, mask.advance(1)) {
    if (*c == '=' || *c == '&')
      inValue = *c == '=';
    else if (inValue)
      replace(mask.front());
  }
  return any;
}

bool HideUrlPII(TBLOCK url, STR& out) {
  STR text;
  bool any = hideUser(url, text);
  for (const auto pass : {hideEncodedEmails, hideEmailParameters, hidePlainEmails}) {
    out.clear();
    any |= pass(text.block(), out);
    text.swap(out);
  }
  out.swap(text);
  return any;
}
