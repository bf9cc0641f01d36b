#include "shapes/alphatemplate.h"

#include <algorithm>
#include <string>
#include <vector>

#include "content/url.h"
#include "content/wordkind.h"
#include "core/domainname.h"
#include "core/runs.h"
#include "core/scanlimits.h"
#include "mime/maildate.h"
#include "shapes/trigrams.h"

namespace {

constexpr uint32_t betweenParts = bitWordBreak | bitWhiteSpace | bitNonBreaking | bitUseless;

// What a text begins with, up to a byte of these classes.
TBLOCK until(TBLOCK text, uint32_t classes) {
  return cutBefore(text, [=](uint8_t c) { return isAny(c, classes); });
}

TBLOCK withoutEndDigits(TBLOCK text) {
  while (!text.empty() && isAny(text.back(), bitDigit)) --text.len;
  return text;
}

// The parts of the correspondents' addresses and names, in the order in which they are looked for.
class Correspondents {
 public:
  void add(const std::string& macro, const TMAILBOX& box, bool withName) {
    if (box.address.empty()) return;
    const TBLOCK address = shortened(box.address), name = shortened(box.name);
    const TBLOCK local = UserOf(address);
    add(address, "{" + macro + "}", 1);
    add(local, "{" + macro + "_user}");
    TBLOCKVECT parts;
    parts.fillFromBigBlock(local, '.', false);
    addParts(parts, "{" + macro + "_part");
    if (!withName) return;
    add(name, "{" + macro + "_alias}");
    parts.empty();
    TBLOCK::GetBlockWordList(name, parts, betweenParts, maxParts);
    addParts(parts, "{" + macro + "_alias_part");
  }

  // The macro of the part that the text begins with, which is cut off; null without one.
  const std::string* cut(TBLOCK& text) const {
    for (const Part& part : parts_) {
      if (!TBLOCK::EqualFolded(text.first(part.text.len), part.text)) continue;
      text.advance(part.text.len);
      return &part.macro;
    }
    return nullptr;
  }

 private:
  static constexpr uint32_t maxParts = 10, longest = ScanLimits::addressLength;
  struct Part {
    TBLOCK text;
    std::string macro;
  };

  // A template is made for each part of a message: of a text too long to be looked for only so much is read
  // that it stays too long.
  static TBLOCK shortened(TBLOCK text) { return text.first(longest + 1); }
  void add(TBLOCK text, std::string macro, uint32_t shortest = 3) {
    if (text.len >= shortest && text.len <= longest) parts_.push_back({text, std::move(macro)});
  }
  // Numbered by one character: the tenth is ':'.
  void addParts(const TBLOCKVECT& parts, const std::string& macro) {
    for (uint32_t i = 0; i < std::min(parts.count(), maxParts); ++i)
      add(parts[i], macro + static_cast<char>('1' + i) + "}");
  }

  std::vector<Part> parts_;
};

// Of tokens longer than eight bytes; compressed IPv6 addresses stay.
bool cutIpAddress(TBLOCK& text) {
  constexpr uint32_t ends = bitNonBreaking | bitWhiteSpace | bitUseless;
  const TBLOCK token = until(text.first(ScanLimits::addressLength), ends);
  if (token.len <= 8) return false;
  const TBLOCK address = IpAddress(token);
  const auto colons = std::count(address.begin(), address.end(), ':');
  if (address.empty() || (colons && colons != 7)) return false;
  text.advance(until(text, ends).len);
  return true;
}

// Cuts off a token that one of the patterns fits as a whole.
template <size_t N, class InToken>
bool cutDate(TBLOCK& text, const std::string_view (&patterns)[N], InToken inToken) {
  constexpr uint32_t longest = 11;
  TBLOCK rest = text.first(longest + 1);
  const TBLOCK token = cutBefore(rest, [&](uint8_t c) { return !inToken(c); });
  mailtime_t time;
  if (std::none_of(std::begin(patterns), std::end(patterns), [&](std::string_view pattern) {
        return pattern.size() == token.len && DecodeDateBlock(pattern.data(), token, time);
      }))
    return false;
  text.advance(token.len);
  return true;
}

class AlphaWriter {
 public:
  AlphaWriter(const Correspondents& correspondents, const HSTUFF& dico, STR& out)
      : correspondents_(correspondents),
        dico_(dico),
        months_(dico.sectionByName("Months")),
        days_(dico.sectionByName("Days")),
        names_(dico.sectionByName("EmailNames")),
        extensions_(dico.sectionByName("FileExt")),
        out_(out) {}

  // Writes what the text begins with and cuts it off.
  void writeNext(TBLOCK& text) {
    constexpr std::string_view dates[] = {
        "dd/mm/yyyy",  "yyyy/mm/dd", "mm/dd/yyyy", "d/mon/yyyy", "dd/mm/yy", "yy/mm/dd", "mm/dd/yy",
        "dd/mon/yyyy", "dd-mm-yyyy", "yyyy-mm-dd", "mm-dd-yyyy", "dd-mm-yy", "yy-mm-dd", "mm-dd-yy"};
    constexpr std::string_view times[] = {"hh:nn:ss", "h:nn", "hh:nn"};
    constexpr auto inDate = [](uint8_t c) {
      return (ExtBitChars[c] & (extBitDash | extBitDigit | extBitSlash | extBitLower | extBitUpper)) != 0;
    };

    TBLOCK address;
    if (const std::string* macro = correspondents_.cut(text)) {
      out_ += *macro;
    } else if (CheckWordMail(text, address, &dico_)) {
      out_ += "{email}";
    } else if (cutIpAddress(text)) {
      out_ += "{ip}";
    } else if (cutDate(text, dates, inDate)) {
      out_ += "{date}";
    } else if (cutDate(text, times, [](uint8_t c) { return isAny(c, bitTime); })) {
      out_ += "{time}";
    } else {
      writeWord(text);
    }
  }

 private:
  void writeWord(TBLOCK& text);
  // The macro of a word and how much of it that stands for; null for words that are copied.
  const char* wordMacro(TBLOCK& word) const;

  const Correspondents& correspondents_;
  const HSTUFF& dico_;
  const TQKSECTION *const months_, *const days_, *const names_, *const extensions_;
  STR& out_;
};

const char* AlphaWriter::wordMacro(TBLOCK& word) const {
  if (dico_.hashedFind(months_, word)) return "{month}";
  if (dico_.hashedFind(days_, word)) return "{day}";
  if (word.len > 3 && dico_.hashedFind(names_, word)) return "{name}";
  if (!word.empty() && word.all(bitDigit)) {
    const auto first = std::find_if(word.begin(), word.end(), [](uint8_t c) { return c != '0'; });
    return word.end() - first <= 2 ? "#" : "###";
  }
  if (word.len >= 3 && word.all(bitHexa) && word.any(bitDigit) && word.any(bitAlpha)) return "{hex}";

  const TBLOCK stem = withoutEndDigits(word);
  if (word.len - stem.len >= 2) word = stem;
  const auto digits = static_cast<uint32_t>(
      std::count_if(word.begin(), word.end(), [](uint8_t c) { return isAny(c, bitDigit); }));
  const bool isMixed = word.len > 2 && word.all(bitAlpha | bitDigit) && digits > word.len / 5 &&
                       !dico_.hashedFind(extensions_, word);
  return isMixed || BadSeqCount(word) >= 3 ? "{random}" : nullptr;
}

void AlphaWriter::writeWord(TBLOCK& text) {
  TBLOCK word = until(text, betweenParts | bitLocuSep | bitCurrency);
  if (const char* macro = wordMacro(word)) {
    out_ += macro;
  } else {
    word = until(text, betweenParts);
    if (!dico_.hashedFind(extensions_, word)) word = withoutEndDigits(word);
    out_.add(word);
  }
  text.advance(word.len);
}

}  // namespace

void WriteAlphaTemplate(TBLOCK text, const TMAILBOX& sender, bool senderName, const TMAILBOXVECT& recipients,
                        const HSTUFF& dico, STR& out) {
  constexpr uint32_t maxRecipients = 3;
  out.clear();
  Correspondents correspondents;
  correspondents.add("from", sender, senderName);
  for (uint32_t i = 0; i < maxRecipients; ++i) correspondents.add("to", recipients.get(i), true);

  std::string folded;
  for (const uint8_t c : text.first(ScanLimits::templateText))
    if (c && TBLOCK::LowerConvTable[c] != CHUNK) folded += static_cast<char>(TBLOCK::LowerConvTable[c]);
  AlphaWriter writer(correspondents, dico, out);
  for (TBLOCK rest = toBlock(folded); !rest.empty();) {
    if (isAny(rest.front(), betweenParts))
      rest.advance(1);
    else
      writer.writeNext(rest);
  }

  // Of three and more equal letters two are left.
  size_t length = 0;
  for (const char c : out)
    if (length < 2 || c != out[length - 1] || c != out[length - 2] ||
        !isAny(static_cast<uint8_t>(c), bitLetter))
      out[length++] = c;
  out.resize(length);
}
