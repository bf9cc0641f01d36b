/*
 * Cleans a plain text body and collects its links. ParseText first sends the text through
 * TextRewriter, which drops quote marks and control bytes, puts short marks in place of inline
 * data and counts tags, and then looks for URLs in what remains. All this happens in the buffer of
 * the caller: the rewriter reads ahead of where it writes, and kept text is moved down once
 * something before it has been dropped.
 */
#include "content/textparse.h"

#include <algorithm>
#include <string_view>

#include "content/htmllexer.h"
#include "content/url.h"
#include "core/byteset.h"
#include "core/compare.h"
#include "core/runs.h"

using namespace std::literals;

namespace {

constexpr uint32_t kTagHead = 64;    // enough of a tag to know it
constexpr uint32_t kDataScheme = 6;  // length of "(data:"
constexpr std::string_view kImage = "!%IMG%!"sv, kData = "!%DATA%!"sv;

constexpr auto isWhite = [](uint8_t c) { return (BitChars[c] & bitWhiteSpace) != 0; };
constexpr auto isGreater = [](uint8_t c) { return c == '>'; };
constexpr auto isAt = [](uint8_t c) { return c == '@'; };

// The place behind inline data, given from its media type on, and behind the bracket that closes it. What
// can't be part of the data is text that readers see.
const uint8_t* behindData(TBLOCK rest, uint8_t close) {
  constexpr ByteSet params("+-./;=_"sv);
  const auto isAlphaNum = [](uint8_t c) { return (BitChars[c] & (bitAlpha | bitDigit)) != 0; };
  const auto isBase64 = [](uint8_t c) { return (ExtBitChars[c] & extBitBase64) != 0 || c == '='; };
  const auto isLineEnd = [](uint8_t c) { return c == '\r' || c == '\n'; };
  const auto behind = [&](TBLOCK text) { return text.ptr + (!text.empty() && text.front() == close); };

  // A copy, since rest must still begin at the media type when this turns out not to be base64.
  TBLOCK data = rest;
  const TBLOCK head = cutBefore(data, [&](uint8_t c) { return !isAlphaNum(c) && !params.has(c); });
  // Without ";base64," only the media type is dropped, with the closing bracket if that follows at
  // once, as in "image/png)".
  if (!syntax::endsWith(head, ";base64") || data.empty() || data.front() != ',') {
    TBLOCK::BlockBeforeChar(rest, '/');
    cutBefore(rest, [&](uint8_t c) { return !isAlphaNum(c) && c != '+' && c != '-'; });
    return behind(rest);
  }
  data.advance(1);
  // Data may run over several lines, but that reading only counts when the bracket or the end of
  // the text stops it. "AAAA\r\nBBBB)" goes as a whole, while of "AAAA\r\nHello, you" only the
  // first line does.
  TBLOCK lines = data;
  cutBefore(lines, [&](uint8_t c) { return !isBase64(c) && !isLineEnd(c); });
  if (lines.empty() || lines.front() == close) return behind(lines);
  cutBefore(data, [&](uint8_t c) { return !isBase64(c); });  // nothing closes it: the next lines may be text
  return data.ptr;
}

// Drops quote marks and inline data from a text, in place.
class TextRewriter {
 public:
  TextRewriter(WBLOCK text, TTEXTCONTEXT& context)
      : context_(context), text_(text), begin_(text.ptr), end_(text.end()), out_(text.ptr), kept_(begin_) {}

  TBLOCK run();

 private:
  // These look at the text from p on and return where to go on.
  const uint8_t* angleBracket(const uint8_t* p);
  const uint8_t* parenthesis(const uint8_t* p);
  const uint8_t* image(const uint8_t* p);

  TBLOCK from(const uint8_t* p) const { return TBLOCK::between(p, end_); }
  // True while nothing that stays lies before p. Dropped quote marks don't count, so a tag behind
  // "> " can still be the first.
  bool isFirst(const uint8_t* p) const { return out_ == begin_ && kept_ == p; }
  void keepUntil(const uint8_t* p) {
    const auto n = static_cast<size_t>(p - kept_);
    // The two ranges may overlap, which memcpy wouldn't allow.
    if (out_ != kept_) std::memmove(out_, kept_, n);
    out_ += n;
    kept_ = p;
  }
  // The new text must not be longer than the old, or out_ would pass kept_ and overwrite what is
  // still unread. The shortest start replaced by kImage, "<data:image/", has 12 bytes against its
  // 7.
  const uint8_t* replace(const uint8_t* first, const uint8_t* last, std::string_view by) {
    keepUntil(first);
    out_ = std::copy(by.begin(), by.end(), out_);
    return kept_ = last;
  }

  TTEXTCONTEXT& context_;
  const WBLOCK text_;
  // These must stay declared before kept_, which is initialised from begin_.
  const uint8_t *const begin_, *const end_;
  uint8_t* out_;         // end of what has been written
  const uint8_t* kept_;  // from here on the text read so far stays, but has still to be moved
  NextByte<decltype(isGreater)> nextGreater_{isGreater};
  NextByte<decltype(isWhite)> nextWhite_{isWhite};
  NextByte<decltype(isAt)> nextAt_{isAt};
};

TBLOCK TextRewriter::run() {
  // Class 1 needs a closer look and class 2 is dropped. The default case below runs over all other
  // bytes at once.
  constexpr auto marks = chartab::classes<uint8_t>(
      {{1, {'>', '|', '\r', '\n', 0xA0, '<', '(', ';'}}, {2, {{1, 8}, {0x0E, 0x1F}, 0x7F}}});
  bool atLineStart = true;
  for (const uint8_t* p = begin_; p != end_;) {
    if (marks[*p] == 2) {  // nobody sees it
      // This goes on without touching atLineStart, so a quote mark behind a dropped byte is still
      // recognised.
      p = replace(p, p + 1, {});
      continue;
    }
    switch (*p) {
      case '\r':
      case '\n':
        atLineStart = true;
        ++p;
        continue;
      case 0xA0:
        // The byte before p is the last one written if p is the first still to be moved, else its
        // neighbour in the text. Behind a byte from 0x80 on, 0xA0 may be the rest of a character,
        // as in C3 A0, the UTF-8 form of "à", so it stays.
        if (!isFirst(p) && (p == kept_ ? out_ : p)[-1] < 0x80) *text_.at(p) = ' ';
        ++p;
        continue;
      case '>':
      // atLineStart stays true behind a dropped mark, so nested ones go as well: "> > a" leaves
      // "a". Elsewhere in a line the sign is ordinary text.
      case '|':
        if (atLineStart)
          p = replace(p, std::find_if(p + 1, end_, [](uint8_t c) { return c != ' '; }), {});
        else
          ++p;
        continue;
      case '<':
        p = angleBracket(p);
        break;
      case '(':
        p = parenthesis(p);
        break;
      case ';':
        p = image(p);
        break;
      default:
        p = std::find_if(p + 1, end_, [&](uint8_t c) { return marks[c]; });
    }
    atLineStart = false;
  }
  keepUntil(end_);
  return TBLOCK::between(begin_, out_);
}

const uint8_t* TextRewriter::angleBracket(const uint8_t* p) {
  const TBLOCK rest = from(p);
  constexpr char attachedMessage[] = "<<message.txt>>";
  // sizeof also counts the null at the end, hence the 1.
  if (syntax::beginsWith(rest, attachedMessage)) return p + sizeof attachedMessage - 1;
  if (syntax::beginsWith(rest, "<data:image/"))
    return replace(p, behindData(rest.from(kDataScheme), '>'), kImage);

  const uint8_t* const close = nextGreater_(p, end_);
  if (nextAt_(p, end_) < close && nextWhite_(p, end_) >= close) {
    if (close != end_) return close + 1;
    keepUntil(end_);
    // The missing '>' is added only when something has been dropped before, since otherwise there
    // is no free byte in front of end_.
    if (out_ != end_) *out_++ = '>';
    return end_;
  }

  const THTMLTAG tag = HtmlTagAt(rest.first(kTagHead));
  if (tag != htUnknown && tag != htPrefixed) {
    ++context_.tagCount;
    context_.beginsWithTag |= isFirst(p);
  }
  // Only the '<' is passed, so data inside the tag is still found.
  return p + 1;
}

const uint8_t* TextRewriter::parenthesis(const uint8_t* p) {
  const TBLOCK rest = from(p);
  if (syntax::beginsWith(rest, "(data:image/"))
    return replace(p, behindData(rest.from(kDataScheme), ')'), kImage);
  if (syntax::beginsWith(rest, "(data:application/"))
    return replace(p, behindData(rest.from(kDataScheme), ')'), kData);
  return p + 1;
}

// "image/png;base64,..." without brackets, from its ";" on: an "i" would stand in each other word.
const uint8_t* TextRewriter::image(const uint8_t* p) {
  constexpr std::string_view type = "image/";
  if (!syntax::beginsWith(from(p), ";base64,")) return p + 1;
  // In "image/png;base64," this goes back over "png" to the slash, then by the six bytes of
  // "image/". It stops at kept_, because what lies before that has been written or dropped
  // already.
  const uint8_t* start = p;
  while (start != kept_ && isAny(start[-1], bitAlpha)) --start;
  if (start - kept_ < static_cast<std::ptrdiff_t>(type.size())) return p + 1;
  start -= type.size();
  if (*start != 'i' || !syntax::beginsWith(from(start), type)) return p + 1;
  // No bracket closes this form, so the data reaches to the next white space or the end of the
  // text.
  return replace(start, std::find_if(p, end_, isWhite), kImage);
}

}  // namespace

void TTEXTCONTEXT::clear() {
  beginsWithTag = false;
  links.clear();
  links.dico = nullptr;
  nestedUrls.empty();
  unsubs.clear();
  tagCount = 0;
  urlDecodeCount = 0;
  text = {};
  dico = nullptr;
}

TLINKITEM* TTEXTCONTEXT::addUrl(WBLOCK url, TBLOCK before) {
  // unsubs gets the URL as found, before its end is trimmed and its blanks are taken out below.
  unsubs.add(url, before);
  if (url.empty()) return nullptr;

  while (!url.empty() && "\"<=>"sv.find(static_cast<char>(url[url.len - 1])) != std::string_view::npos)
    --url.len;
  // The other bytes close up and spaces fill the end, so the length stays the same: "a\nb c"
  // becomes "abc" and two spaces.
  std::fill(std::remove_if(url.begin(), url.end(), [](uint8_t c) { return c <= ' '; }), url.end(), ' ');
  url = DecodeUrl(url, urlDecodeCount, false);
  return links.add(url, {}, &nestedUrls);
}

uint32_t QxTextParse(TBLOCK text, TTEXTCONTEXT& context, TQXDICO* dico) {
  // The text is changed although a TBLOCK comes in, so its buffer must be writable.
  return ParseText(asWritable(text), context, dico);
}

uint32_t ParseText(WBLOCK text, TTEXTCONTEXT& context, TQXDICO* dico) {
  context.dico = dico;
  // dico must not be null, even for an empty text.
  context.links.dico = &dico->index();
  if (text.empty()) return 0;
  // Only the count starts anew here. Links and beginsWithTag add up, so context has to be cleared
  // before another text.
  context.tagCount = 0;
  context.text = TextRewriter(text, context).run();

  WBLOCK rest = text.at(context.text);
  const uint8_t* behindLast = rest.begin();
  // addUrl gets a copy of the block, so its trimming doesn't shift url.end(), where the text
  // before the next URL begins.
  for (WBLOCK url; !(url = TBLOCKURL::FindUrl(rest, context.links.dico)).empty(); behindLast = url.end())
    context.addUrl(url, TBLOCK::between(behindLast, url.begin()));
  return context.text.len;
}
