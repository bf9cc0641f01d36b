#include "core/transfer.h"

#include <algorithm>
#include <string_view>

#include "core/asciirun.h"
#include "core/compare.h"
#include "core/quotedprintable.h"

namespace {

bool isEncoding(TBLOCK name, const char* letter, const char* prefix) {
  return syntax::isSame(name, letter) || syntax::beginsWith(name, prefix);
}

// An encoded word: =?charset?letter?text?=
struct EncodedWord {
  TBLOCK charset, encoding, text;
};

// Reads the word at the start of rest (just behind "=?") and moves rest behind it; false when it is
// malformed.
bool readWord(TBLOCK& rest, EncodedWord& word) {
  const int64_t mark = rest.find('?');
  if (mark < 1) return false;
  const TBLOCK encoding = rest.from(static_cast<uint32_t>(mark) + 1);
  if (encoding.len < 2 || !std::memchr("qQbB", encoding[0], 4) || encoding[1] != '?') return false;
  const TBLOCK text = encoding.from(2);
  const size_t end = text.view().find("?=");
  if (end == std::string_view::npos) return false;
  word = {rest.first(static_cast<uint32_t>(mark)), encoding.first(1), text.first(static_cast<uint32_t>(end))};
  rest = text.from(static_cast<uint32_t>(end) + 2);
  return true;
}

// Whether characters of the charset may be split between two words. Where escapes change the state, each word
// begins anew.
bool joinsWords(const TCharset& cs) {
  return cs.family == csDoubleByte || (cs.family == csUnicode && cs.index == kUtf8);
}

// Converts the words that are decoded from `start` on.
void convertWords(BLOCK& out, uint32_t start, TCharset& cs) {
  WBLOCK words = out.writable().from(start);
  cs.decode(words, words);
  const uint8_t* const end = std::remove_copy(words.begin(), words.end(), out.data() + start, 0);
  out.removeEnd(static_cast<uint32_t>(out.block().end() - end));
}

// Quotes the name that ends `out` when its commas or quotes would part a list of addresses.
void quoteName(BLOCK& out, uint32_t start, bool isQuoted) {
  const TBLOCK name = out.block().from(start);
  if (!isQuoted && name.findUnquoted(',') < 0 && std::ranges::count(name, '"') % 2 == 0) return;
  std::replace(out.data() + start, out.data() + out.length(), '"', '\'');
  if (isQuoted) return;
  const uint8_t quote = '"';
  out.add(start, &quote, 1);
  out.add(quote);
}

enum class Use { byPrograms, byPeople, asFileName, asAddresses };

// Takes from characters beyond ASCII what would part a list of addresses, or hide one, once they are
// converted.
void maskSyntax(WBLOCK text) {
  constexpr std::string_view syntax = "\"(),:;<>@[\\]";
  const uint8_t* const end = text.end();
  for (const uint8_t* p = text.ptr; (p = skipAscii(p, end)) != end;) {
    uint32_t cp;
    const uint32_t length = Utf8ToUc(TBLOCK::between(p, end), cp);
    if (length > 1 && syntax.find(static_cast<char>(UcToCp1252(cp))) != syntax.npos) {
      uint8_t* const character = text.at(p);
      std::fill_n(character, length, 0);
      *character = '\'';
    }
    p += length;
  }
}

// Appends a text that stands in no encoded word. Characters beyond ASCII are shown all the same.
void addPlain(BLOCK& out, TBLOCK text, TCharset& cs, Use use) {
  const uint32_t start = out.length();
  out.add(text);
  if (use == Use::byPrograms || isAscii(text)) return;
  if (use == Use::asAddresses) maskSyntax(out.writable().from(start));
  TCharset plain;
  plain.directionMarks = cs.directionMarks;
  convertWords(out, start, plain);
  cs.addZoneCounts(plain);
  if (cs.family == csUnknown) cs.family = plain.family;
}

// Decodes words one by one, and adds the texts between them.
class WordDecoder {
 public:
  WordDecoder(TCharset& cs, BLOCK& out, Use use) : cs_(cs), out_(out), use_(use) {}
  bool hasWords() const { return hasWords_; }

  // `gap` is the text before the word.
  void add(TBLOCK gap, const EncodedWord& word) {
    const bool goesOn = out_.length() && gap.trimmed().empty();
    if (!goesOn || !joinsWords(cs_) || !syntax::equal(word.charset, cs_.name)) {
      convertWords(out_, unconverted_, cs_);
      if (!goesOn) beginRun(gap);
      unconverted_ = out_.length();
      cs_.setName(word.charset);
    }
    hasWords_ = true;

    const uint32_t start = out_.length();
    out_.add(word.text);
    WBLOCK decoded = out_.writable().from(start);
    if (use_ != Use::byPrograms && (word.encoding[0] | 0x20) == 'q')
      std::replace(out_.data() + start, out_.data() + out_.length(), '_', ' ');
    DecodeEncoding(decoded, decoded, word.encoding, true);
    out_.removeEnd(static_cast<uint32_t>(out_.block().end() - decoded.end()));
  }

  // `rest` is the text behind the last word.
  void finish(TBLOCK rest) {
    convertWords(out_, unconverted_, cs_);
    const bool isAll = !run_ && rest.trimmed().empty();  // with the address
    if (use_ == Use::asAddresses && hasWords_ && !isAll) quoteName(out_, run_, inQuotes_);
    addPlain(out_, rest, cs_, use_);
  }

 private:
  void beginRun(TBLOCK gap) {
    if (use_ == Use::asAddresses) quoteName(out_, run_, inQuotes_);
    addPlain(out_, gap, cs_, use_);
    run_ = out_.length();
    inQuotes_ ^= std::ranges::count(gap, '"') % 2 != 0;
  }

  TCharset& cs_;
  BLOCK& out_;
  const Use use_;
  bool hasWords_ = false;
  uint32_t run_ = 0;          // where the words begin in `out` that stand side by side
  bool inQuotes_ = false;     // whether these do
  uint32_t unconverted_ = 0;  // where those begin that still have their charset
};

TBLOCK decodeWords(TBLOCK text, TCharset& cs, BLOCK& out, Use use) {
  out.empty();
  if (!text.ptr) return {};
  cs.clear();
  if (use == Use::byPeople) cs.directionMarks = dmObeyed;

  WordDecoder words(cs, out, use);
  TBLOCK rest = text;
  const auto lastEnd = static_cast<int64_t>(text.view().rfind("?="));
  for (size_t from = 0, mark; (mark = rest.view().find("=?", from)) != std::string_view::npos;) {
    TBLOCK behind = rest.from(static_cast<uint32_t>(mark) + 2);
    if (EncodedWord word; readWord(behind, word)) {
      // No word grows when it is decoded, so this is room for everything.
      if (out.capacity() < text.len && !out.addSpace(text.len - out.capacity())) return text;
      words.add(rest.first(static_cast<uint32_t>(mark)), word);
      rest = behind;
      from = 0;
    } else if (use != Use::byPrograms && behind.ptr - text.ptr <= lastEnd) {
      from = mark + 2;  // readers see the words behind it all the same
    } else {
      break;
    }
  }
  if (!words.hasWords() && (use == Use::byPrograms || isAscii(text))) return text;
  words.finish(rest);
  return out.block();
}

}  // namespace

bool DecodeEncoding(WBLOCK src, WBLOCK& out, TBLOCK encoding, bool raw) {
  if (encoding.empty()) {
    out = src;
    return true;
  }
  if (isEncoding(encoding, "q", "quoted-printable")) {
    out.len = static_cast<uint32_t>(decodeQuotedPrintable(src, out.ptr, true) - out.ptr);
    return true;
  }
  if (isEncoding(encoding, "b", "base64")) {
    TBLOCK::BlockUnbase64(TBLOCK(src).withoutLineEnds(), out, raw, false);
    return true;
  }
  return false;
}

bool DecodeCharset(WBLOCK src, WBLOCK& out, TCharset* cs, TBLOCK encoding, bool raw) {
  WBLOCK decoded = src;
  const bool known = DecodeEncoding(src, decoded, encoding, raw);
  if (cs) return cs->decode(decoded, out);
  if (out.ptr != decoded.ptr && !decoded.empty()) std::memmove(out.ptr, decoded.ptr, decoded.len);
  out.len = decoded.len;
  return known;
}

TBLOCK DecodeInlineCharset(TBLOCK text, TCharset& cs, BLOCK& out) {
  return decodeWords(text, cs, out, Use::byPrograms);
}

TBLOCK DecodeHeaderText(TBLOCK text, TCharset& cs, BLOCK& out) {
  return decodeWords(text, cs, out, Use::byPeople);
}

TBLOCK DecodeFileName(TBLOCK text, TCharset& cs, BLOCK& out) {
  return decodeWords(text, cs, out, Use::asFileName);
}

TBLOCK DecodeAddressText(TBLOCK text, TCharset& cs, BLOCK& out) {
  return decodeWords(text, cs, out, Use::asAddresses);
}
